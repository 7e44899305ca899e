#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_bodies;

// Whether the constraints have no place at all, wherever these bodies go, and on whichever side of each other
// their ends are where none is asked for. That is told without a search, by shared directions, by lengths on
// the way round from one end of a constraint to the other, and by what is too large for its place. False also
// where these don't tell.
bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked);
// As few of the constraints as do so. The first ones leave first.
std::vector<HXL3_v_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked);
// The same of one and some others, where lengths tell it, also of many: the fewest are found at once.
std::vector<HXL3_v_node*> HXL3_find_shorter_round(const HXL3_linked_bodies& linked, const HXL3_v_node& one);

// What the others contradict each other without has no part in it. The first ones leave first, whoever else
// is there. Several are left out at once: it takes far longer to find no place than to find one.
template <class T>
void HXL3_leave_out_innocent(std::vector<T>& few, auto do_contradict) {
  std::size_t kept = 0, some = few.size();
  while (kept < few.size()) {
    some = std::clamp<std::size_t>(some, 1, few.size() - kept);
    std::vector<T> others = few;
    others.erase(others.begin() + kept, others.begin() + kept + some);
    if (do_contradict(others)) {
      few.swap(others);
      some *= 2;
    } else if (some > 1) {
      some /= 2;
    } else {
      ++kept;
    }
  }
}
