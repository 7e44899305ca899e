#pragma once

#include <set>
#include <utility>
#include <vector>

#include "linked/linked_nodes.h"
#include "place/joint_search.h"

// Looks for constraints that can't hold together. It takes long to find out that some have no place, so that
// is done for the few alone that are left in the end, and once.
class HXL3_impossible_few {
 public:
  using constraints = std::vector<HXL3_v_node*>;
  static constexpr std::size_t most = 30;  // of more, it takes too long to leave out each by itself

  // Which is known without a search.
  static bool can_never_hold(const constraints& some, const HXL3_linked_nodes& linked);
  // Near to one that doesn't hold. None where it isn't known.
  static constraints find_known(HXL3_v_node& unmet, const HXL3_linked_nodes& linked);
  // Whether they hold together anywhere. Their bodies stay as they are.
  bool have_place(const constraints& some, const HXL3_linked_nodes& linked,
                  HXL3_look descents = HXL3_look::all);

  // What pulls at one place may hold at another, far off or on other sides. Then what forbids that place
  // takes part as well. Where nothing does, it answers false, and they stay there if they may. Goes on as
  // long as they are few.
  bool find(constraints& few, const HXL3_linked_nodes& linked, bool may_move);

  // The same for any number. Those that forbid a place are added all at once, so more than are needed.
  bool find_many(constraints& some, const HXL3_linked_nodes& linked);

  void forget() { proven_.clear(); }

 private:
  bool find_place(const constraints& some, const HXL3_linked_nodes& linked, HXL3_look descents);

  // With the bodies that were free to look for a place.
  std::set<std::pair<std::set<HXL3_v_node*>, std::set<HXL3_g_node*>>> proven_;
};
