#pragma once

#include <compare>
#include <set>
#include <vector>

#include "linked/linked_nodes.h"
#include "place/joint_search.h"

// Looks for constraints that can't hold together. It takes long to find out that some have no place, so that
// is done for few alone, and once.
class HXL3_impossible_few {
 public:
  using constraints = std::vector<HXL3_v_node*>;
  static constexpr std::size_t most = 30;  // of more, it takes too long to leave out each by itself

  // Which is known without a search.
  static bool can_never_hold(const constraints& some, const HXL3_linked_nodes& linked);
  // As few as possible, mostly around one that doesn't hold. None where it isn't known.
  static constraints find_certain(HXL3_v_node& unmet, const HXL3_linked_nodes& linked);
  // Whether they hold together anywhere. Their bodies stay as they are.
  bool have_place(const constraints& some, const HXL3_linked_nodes& linked);

  // A few around one that doesn't hold, where all others do. None where they have a place with it: then all
  // have gone there. For one of many it would take too long to look for places further off in a large ring.
  constraints find(HXL3_v_node& unmet, const HXL3_linked_nodes& linked, bool is_one_of_many);

  void forget() { failed_.clear(); }

 private:
  bool find_place(const constraints& some, const HXL3_linked_nodes& linked, HXL3_look descents);
  bool find_place_beside(constraints& some, const HXL3_linked_nodes& linked, HXL3_look descents,
                         std::size_t one_by_one);
  constraints find_in_ring(HXL3_v_node& unmet, const HXL3_linked_nodes& ring, constraints few,
                           bool is_one_of_many);
  constraints find_shortest_ring(HXL3_v_node& unmet, const HXL3_linked_nodes& linked);
  void leave_out_needless(constraints& few, HXL3_v_node& unmet, const HXL3_linked_nodes& linked);

  struct search {
    std::set<HXL3_v_node*> constraints;
    std::set<HXL3_g_node*> bodies;  // that were free to look for a place
    HXL3_look descents;
    auto operator<=>(const search&) const = default;
  };
  std::set<search> failed_;  // none runs twice
};
