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

namespace {

// Numbers are found one after the other, too, and may leave a distance less than none.
void place_failed_numbers(const HXL3_node_lists& lists) {
  for (const HXL3_linked_nodes& each : HXL3_find_linked_nodes(lists)) {
    const HXL3_linked_bodies linked = each.with_numbers();
    if (!linked.numbers.empty() && !std::ranges::all_of(each.constraints, HXL3_does_hold))
      HXL3_search_joint_place(linked);
  }
}

}  // namespace

void HXL3_place_failed_together(const HXL3_node_lists& lists) {
  for (const HXL3_linked_bodies& linked : HXL3_find_failed_bodies(lists)) {
    if (!linked.can_be_placed() || linked.hold()) continue;
    const bool is_placed = HXL3_place_by_blocks(linked, [](const HXL3_linked_bodies& block) {
      return HXL3_shift_across(block) ||
             (!HXL3_certainly_contradict(block) && HXL3_search_joint_place(block));
    });
    if (is_placed) HXL3_current_globals().statistics->add_group(static_cast<int>(linked.bodies.size()));
  }
  if (lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable))) place_failed_numbers(lists);
}
