/*
 * Collects geometry that may have become resolvable into a list, after something near it has
 * changed. HXL3_requeue_neighbours goes through the pending constraints first, then what is linked
 * to values and radius, then the ends of the open constraints, and last the dependent copies. Ends
 * are passed to requeue_with_relatives, which adds not only the node but also its rigid set, the
 * representatives of its groups and its mirror images. The kinds of constraint seen in the graph
 * serve to skip searches that could find nothing.
 */
#include "graph/resolve/requeue.h"

#include "graph/resolve/resolving_trees.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

namespace {

const HXL3_kinds_seen& seen() { return HXL3_current_graph().seen; }

void requeue_with_set(HXL3_g_node& node, HXL3_g_node_list& list) {
  node.requeue(list);
  if (node.is_in_rigid_set()) node.rigid_set()->requeue(list);
}

// A rigid set that only one direction ties to the node may follow.
void requeue_parallel_member(HXL3_g_node& node, HXL3_g_node_list& list) {
  HXL3_g_node* found = nullptr;
  HXL3_reached_nodes group(node, HXL3_joins_parallel, HXL3_h_state::open);
  for (HXL3_g_node& reached : group) {
    if (!reached.is_in_rigid_set()) continue;
    // With a second member of a rigid set in the group, none is queued. Turning back at the first
    // keeps the search from going on through it.
    if (found) return;
    found = &reached;
    group.turn_back();
  }
  if (found) requeue_with_set(*found, list);
}

// Geometry that can be placed as one waits for the node that represents it.
void requeue_representatives(HXL3_g_node& node, HXL3_g_node_list& list) {
  if (seen().has_identity()) {
    HXL3_resolving_sctree centre_tree(node);
    centre_tree.take_group();
    // A group of one holds just the node, which requeue_with_relatives adds by itself.
    if (!centre_tree.is_too_large && centre_tree.member_list.count() > 1)
      requeue_with_set(*HXL3_choose_representative(centre_tree.member_list, true), list);
  }

  if (!node.geometry->has_direction()) return;
  HXL3_resolving_partree parallel_tree(node);
  if (parallel_tree.is_valid() && parallel_tree.member_list.count() > 1)
    requeue_with_set(*HXL3_choose_representative(parallel_tree.member_list, false), list);
  if (parallel_tree.in_set) requeue_parallel_member(node, list);
}

void requeue_mirror_images(HXL3_g_node& node, HXL3_g_node_list& list) {
  if (!seen().has_dimension(HXL3_STAR_ARM)) return;
  const auto is_arm = [](const HXL3_h_node& half) { return half.d_node().is_dimension(HXL3_STAR_ARM); };
  // The search runs over open mirror constraints and may take several steps, so images of images
  // are found too. The node is left out, as the caller adds it.
  for (HXL3_g_node& image : HXL3_reached_nodes(node, is_arm, HXL3_h_state::open))
    if (&image != &node) image.requeue(list);
}

// Copies that were split off a curve or surface whose shape follows the node.
void requeue_dependent_copies(HXL3_g_node& node, HXL3_g_node_list& list) {
  // Goes down the tree of copies until it meets the first one of a dependence on each branch; what
  // lies below that one is not visited.
  for (HXL3_g_node* copy : node.children)
    if (copy->is_first_of_dependence())
      copy->move_to_list(&list);
    else
      requeue_dependent_copies(*copy, list);
}

}  // namespace

void HXL3_g_node::requeue_with_relatives(HXL3_g_node_list& list) {
  if (is_taken_out()) return;
  // For known geometry, and for geometry with too many constraints, the search for groups is
  // spared; the node and its rigid set are queued all the same.
  if (!level_not_0() && h_count <= HXL3_most_open_constraints) {
    requeue_representatives(*this, list);
    requeue_mirror_images(*this, list);
  }
  requeue_with_set(*this, list);
}

void HXL3_g_node::requeue_pending_neighbours(HXL3_g_node_list& list, resolved_together excluded) {
  for (const HXL3_h_node* half = first_pending(); half && half->state() == HXL3_h_state::pending;) {
    HXL3_d_node& d = half->d_node();
    HXL3_g_node& end = *half->partner()->owner();
    // The halves form a ring, so coming back to the first one has to end the loop. If all of them
    // were pending, it would otherwise go round for ever.
    half = half->next() == h_nodes.first() ? nullptr : static_cast<HXL3_h_node*>(half->next());
    d.requeue_linked(list);
    // What was resolved together with the node needs no second look, unless it belongs to a rigid
    // set: the set has to be asked again, so the exception is made below.
    const bool went_along =
        (excluded == resolved_together::same_centre && !end.as_star_node() && same_centre(*this, end)) ||
        (excluded == resolved_together::parallel && is_parallel(end));
    if (end.is_in_rigid_set() || !went_along) end.requeue_with_relatives(list);
  }
}

void HXL3_requeue_links(HXL3_g_node& node, HXL3_g_node_list& list) {
  for (HXL3_hr_node& entry : HXL3_removable(node.radius_entries)) entry.r_node.requeue_linked(list);
  for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(node))) half.d_node().requeue_linked(list);
}

// `excluded` concerns the pending constraints alone. The ends of open ones are requeued without
// regard to it.
void HXL3_requeue_neighbours(HXL3_g_node& node, HXL3_g_node_list& list,
                             HXL3_g_node::resolved_together excluded) {
  node.requeue_pending_neighbours(list, excluded);
  HXL3_requeue_links(node, list);
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_g_node& end = *half.partner()->owner();
    // Known geometry leaves the graph when nothing is tied to it any more.
    if (end.level_not_0() && end.h_count > 0 && !end.is_in_rigid_set()) continue;
    end.requeue_with_relatives(list);
  }
  if (node.n_parameters() > 0 && !node.is_first_of_dependence()) requeue_dependent_copies(node, list);
}
