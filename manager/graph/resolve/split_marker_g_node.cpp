/*
 * Puts a separately solved piece of the graph back in place by fitting its split copies onto their
 * parents. compute_position gathers one pair of geometries per end, finds a single rigid motion
 * for all of them, and applies it to what can be walked from the copies. close_resolution then
 * marks the copies as done, whether or not the move succeeded. The ends, the ties and the piece
 * are the state these steps share, and dissolve uses up the last two before it destroys the
 * marker.
 */
#include "graph/resolve/split_marker_g_node.h"

#include <algorithm>
#include <utility>

#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "graph/resolve/node_tests.h"
#include "model/relations.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/set_g_node.h"
#include "search/piece_visitors.h"

HXL3_split_marker_g_node::HXL3_split_marker_g_node(std::vector<HXL3_split_end> where_it_hung,
                                                   HXL3_split_piece cut_off, HXL3_g_node_list& list)
    : HXL3_marker_g_node(list), ends(std::move(where_it_hung)), piece(std::move(cut_off)) {
  ++HXL3_current_globals().statistics->markers;
}

int HXL3_split_marker_g_node::component_number() const {
  if (piece.reference_node) return piece.reference_node->component_number();
  // With neither a reference node nor a copy to ask, the number is 0.
  return piece.split_copies.empty() ? 0 : piece.split_copies.front()->component_number();
}

// --- Cutting it off ---

HXL3_renormalise_d_node& HXL3_split_marker_g_node::tie(const HXL3_split_end& a, const HXL3_split_end& b,
                                                       std::int32_t tie_type, HXL3_node_list& dimensions) {
  auto& outside = HXL3_make_renormalise_d_node(a.outside(), b.outside(), dimensions, tie_type);
  auto& inside = HXL3_make_renormalise_d_node(*a.node, *b.node, dimensions, tie_type);
  // Only the inside member goes into ties. leads_on and dissolve reach the outside one through
  // next_renormalised(), so the two must share a ring.
  outside.join_ring(inside);
  outside.marker = inside.marker = this;
  ties.push_back(&inside);
  return inside;
}

bool HXL3_split_marker_g_node::leads_on() {
  // Only the first tie is passed to the tests; without ties both pointers are null. A copy is
  // tested with the inside tie, its parent with the outside one.
  HXL3_renormalise_d_node* inside = ties.empty() ? nullptr : ties.front();
  HXL3_renormalise_d_node* outside = inside ? inside->next_renormalised() : nullptr;
  return std::ranges::any_of(ends, [&](const HXL3_split_end& end) {
    return end.is_split &&
           (HXL3_resolvable_with(*end.node, inside) || HXL3_resolvable_with(end.outside(), outside));
  });
}

void HXL3_split_marker_g_node::dissolve() {
  for (HXL3_renormalise_d_node* inside : ties) {
    // Both members are read into the list before the first is destroyed, as the ring can't be
    // followed afterwards.
    for (HXL3_d_node* member : {inside->next_renormalised(), inside}) {
      member->set_quiet();
      member->destroy();
    }
  }
  for (HXL3_g_node* copy : piece.split_copies) copy->merge_split_copy(copy->split_parent());
  destroy();
}

// --- Placing the piece ---

namespace {

bool is_on_parent(HXL3_g_node& copy) {
  const HXL3_geometry &here = *copy.geometry, &there = *copy.split_parent()->geometry;
  // A copy made for the direction alone is compared by direction only; its position may differ
  // from the parent's.
  return copy.angular_source() ? equal(here.direction(), there.direction())
                               : HXL3_lies_on(here, true, there, true);
}

bool has_place(const HXL3_g_node& node) { return node.is_placed() || node.level_not_0(); }

}  // namespace

bool HXL3_split_marker_g_node::compute_position(bool) {
  bool is_moved = move_piece(ends);
  if (!is_moved) {
    // What a contradiction keeps from being placed can't say where the piece is.
    std::vector<HXL3_split_end> placed = ends;
    // Ends that weren't split stay in. With three split ends and one parent without a place, the
    // second try fits two pairs; if nothing was dropped, it would only repeat the first.
    std::erase_if(placed,
                  [](const HXL3_split_end& end) { return end.is_split && !has_place(end.outside()); });
    is_moved = placed.size() < ends.size() && move_piece(placed);
  }
  close_resolution();
  return is_moved;
}

bool HXL3_split_marker_g_node::move_piece(const std::vector<HXL3_split_end>& held) {
  std::vector<HXL3_placing_pair> pairs;
  for (const HXL3_split_end& end : held) {
    // An end that wasn't split pairs the reference node with itself, which asks the motion to
    // leave it where it is. Such an end therefore needs a reference node.
    HXL3_g_node* moving = end.is_split ? end.node : piece.reference_node;
    HXL3_g_node* fixed = end.is_split ? end.node->split_parent() : piece.reference_node;
    pairs.push_back({moving->geometry.get(), fixed->geometry.get(), moving->angular_source() != nullptr});
  }
  HXL3_transform_3d motion;
  if (!HXL3_find_placing_transform(motion, pairs) || !is_allowed(motion)) return false;

  HXL3_ptr_array<HXL3_g_node> nodes;
  HXL3_g_node* const reference = piece.reference_node;
  const auto reference_of = [&](HXL3_split_kind kind) { return piece.kind == kind ? reference : nullptr; };
  // Relies on the order of the enumerators: direction_set and axial_set come last, and both must
  // keep the direction.
  HXL3_g_node* const direction = piece.kind >= HXL3_split_kind::direction_set ? reference : nullptr;
  HXL3_two_point_data walk(motion, only_translates(), direction, reference_of(HXL3_split_kind::line_set),
                           reference_of(HXL3_split_kind::axial_set), true, nodes);
  // Walks from all split ends, not just the held ones, so an end left out of the fit still moves
  // with the piece. Nodes are collected before any is moved, so a refused walk changes nothing.
  for (const HXL3_split_end& end : ends)
    if (end.is_split) end.node->walk_connected(walk);
  if (!walk.ok) return false;

  if (!motion.is_identity(HXL3_strict))
    for (HXL3_g_node* node : nodes) node->geometry->apply_current(motion);
  // Checks every copy, also those that gave no pair. A false here comes after the motion was
  // applied, and doesn't take it back.
  return std::ranges::all_of(piece.split_copies, [](HXL3_g_node* copy) {
    return !has_place(*copy->split_parent()) || is_on_parent(*copy);
  });
}

bool HXL3_split_marker_g_node::is_allowed(const HXL3_transform_3d& motion) const {
  if (only_translates() && !motion.rotation_is_identity()) return false;
  if (!piece.reference_node || piece.kind < HXL3_split_kind::direction_set) return true;
  const HXL3_dir_3d direction = piece.reference_node->geometry->direction();
  return parallel(direction, motion.apply_to_direction(direction));
}

// --- What came of it ---

void HXL3_split_marker_g_node::close_resolution() {
  for (HXL3_g_node* copy : piece.split_copies) copy->set_split_done();
  for (const HXL3_split_end& end : ends)
    if (end.is_split) end.node->set_split_done();
  if (solve_state == HXL3_solve_state::solved) solve_state = HXL3_solve_state::placed;
}

bool HXL3_split_marker_g_node::split_done() const {
  // The first split end answers for all, since close_resolution marks them together. Without a
  // split end the answer is false.
  const auto split = std::ranges::find(ends, true, &HXL3_split_end::is_split);
  return split != ends.end() && split->node->split_done();
}

void HXL3_split_marker_g_node::mark_not_changed() {
  for (HXL3_g_node* copy : piece.split_copies) {
    copy->mark_not_changed();
    copy->split_parent()->mark_not_changed();
  }
  discard_change();
}

void HXL3_split_marker_g_node::move_ends_to_list(HXL3_g_node_list& list) {
  for (const HXL3_split_end& end : ends) {
    if (!end.is_split) continue;
    for (HXL3_g_node* side : {end.node, end.node->split_parent()}) {
      // The group is moved as a whole, so one node already on the list stands for the rest.
      if (side->list() == &list) continue;  // another marker has moved them
      HXL3_ptr_array<HXL3_g_node> group;
      side->collect_identity_made(group);
      for (HXL3_g_node* node : group) {
        node->move_to_list(&list);
        if (HXL3_set_g_node* set = node->rigid_set(); set && !set->is_taken_out()) set->move_to_list(&list);
      }
    }
  }
}
