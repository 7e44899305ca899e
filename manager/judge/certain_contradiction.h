#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Whether the constraints have no place at all, wherever these bodies go and on whichever side of each other
// their ends are. That is told without a search, by shared directions and by lengths on the way round from
// one end of a constraint to the other. False also where these don't tell.
bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked);
// As few of the constraints as do so. Among many, near to one that doesn't hold.
std::vector<HXL3_d_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked,
                                                          const HXL3_v_node& unmet);

// What the others contradict each other without has no part in it. Of many, several are left out at once: it
// takes far longer to find no place than to find one.
template <class T>
void HXL3_leave_out_innocent(std::vector<T>& few, auto do_contradict) {
  for (std::size_t some = few.size(); some > 0; some /= 2)
    for (std::size_t i = 0; i < few.size();) {
      std::vector<T> others = few;
      others.erase(others.begin() + i, others.begin() + std::min(i + some, few.size()));
      if (do_contradict(others))
        few.swap(others);
      else
        i += some;
    }
}
