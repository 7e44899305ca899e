#include "order/joint_placement.h"

#include <algorithm>
#include <vector>

#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "judge/certain_contradiction.h"
#include "linked/linked_blocks.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/joint_search.h"
#include "place/shift_across.h"

static void place_failed(const HXL3_linked_nodes& nodes, bool one_by_one) {
  if (std::ranges::all_of(nodes.constraints, HXL3_does_hold)) return;
  const HXL3_linked_bodies linked = nodes.with_numbers();
  const bool has_numbers = !linked.numbers.empty();
  if (!has_numbers && !linked.can_be_placed()) return;
  const auto place = [one_by_one](const HXL3_linked_bodies& block) {
    const auto can_never_hold = [&block] {
      return !HXL3_do_most_of_many_fit(block) && HXL3_certainly_contradict(block);
    };
    return HXL3_shift_across(block) || (!can_never_hold() && HXL3_search_joint_place(block)) ||
           (one_by_one && HXL3_place_one_by_one(block));
  };
  if (has_numbers ? HXL3_search_joint_place(linked) : HXL3_place_by_blocks(linked, place))
    HXL3_current_globals().statistics->add_group(static_cast<int>(linked.bodies.size()));
}

void HXL3_place_failed_together(const HXL3_node_lists& lists, const HXL3_known_nodes& do_stand,
                                bool one_by_one) {
  for (const HXL3_linked_nodes& each : HXL3_find_linked_nodes(lists, do_stand))
    place_failed(each, one_by_one);
  if (!do_stand) return;
  for (const HXL3_linked_nodes& each : HXL3_find_linked_nodes(lists))
    if (std::ranges::any_of(each.nodes, [&](HXL3_basic_g_node* node) { return do_stand(*node); }))
      place_failed(each, one_by_one);
}
