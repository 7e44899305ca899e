#include "order/joint_placement.h"

#include <algorithm>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_blocks.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/joint_search.h"
#include "place/shift_across.h"

namespace {

// Numbers are found one after the other, too, and may leave a distance less than none.
bool place_failed_numbers(const HXL3_node_lists& lists) {
  bool has_moved = false;
  for (const HXL3_linked_nodes& each : HXL3_find_linked_nodes(lists)) {
    const HXL3_linked_bodies linked = each.with_numbers();
    has_moved |= !linked.numbers.empty() && !std::ranges::all_of(each.constraints, HXL3_does_hold) &&
                 HXL3_search_joint_place(linked, HXL3_look::all);
  }
  return has_moved;
}

}  // namespace

bool HXL3_place_failed_together(const HXL3_node_lists& lists) {
  const std::vector<HXL3_linked_bodies> failed = HXL3_find_failed_bodies(lists);
  for (const HXL3_linked_bodies& linked : failed) {
    if (!linked.can_be_placed() || linked.hold()) continue;
    // It is found out first whether they contradict each other.
    HXL3_place_by_blocks(linked, [](const HXL3_linked_bodies& block) {
      return HXL3_shift_across(block) || HXL3_search_joint_place(block, HXL3_look::first);
    });
  }
  const bool has_numbers = lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable));
  return (has_numbers && place_failed_numbers(lists)) || !failed.empty();
}

namespace {

// Points have nothing that could turn away from the others.
bool has_directions(const HXL3_linked_bodies& linked) {
  return std::ranges::any_of(linked.bodies, [](HXL3_g_node* body) {
    return body->as_set_g_node() || body->geometry->has_direction();
  });
}

}  // namespace

bool HXL3_bring_together_near(const HXL3_node_lists& lists) {
  bool has_moved = false;
  for (const HXL3_linked_bodies& linked : HXL3_find_moved_bodies(lists))
    if (linked.bodies.size() <= HXL3_many && has_directions(linked) && linked.can_be_placed() &&
        linked.hold() && HXL3_search_nearer_place(linked))
      has_moved = true;
  return has_moved;
}

bool HXL3_bring_back(const HXL3_node_lists& lists) {
  bool has_moved = false;
  for (HXL3_linked_bodies& linked : HXL3_find_moved_bodies(lists)) {
    std::erase_if(linked.constraints, [](HXL3_d_node* d) { return !d->is_met_as_given(); });
    has_moved |= linked.can_be_placed() && HXL3_come_back(linked);
  }
  return has_moved;
}
