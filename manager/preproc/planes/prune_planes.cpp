/*
 * Takes the open constraints off planes that tie nothing together, and destroys the planes later.
 * prune_planes gathers planes into identity groups, judges each group as a whole and records the
 * members of those that pass in pruned_planes. delete_pruned_planes works from that list and
 * empties it, so it has to run second.
 */
#include "foundation/mark.h"
#include "foundation/timer.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"
#include "search/trees.h"

namespace {

bool is_made_plane(const HXL3_g_node& node) { return node.geometry->is_plane() && node.has_copy_geometry(); }

// It relates no two geometries: what it would carry over ends here.
bool carries_nothing(const HXL3_identity_tree& group) {
  int lines = 0, perpendiculars = 0;
  for (const HXL3_g_node* node : group.member_list)
    if (!is_made_plane(*node)) return false;
  for (const HXL3_h_node* half : group.open_list) {
    const HXL3_d_node& d = half->d_node();
    if (!d.is_internal() || d.is_dimension(HXL3_PARALLEL)) return false;
    // One line in the plane and one perpendicular pass; with two lines the count fails, since the
    // plane holds both in itself.
    lines += d.is_coincident() && half->partner()->owner()->type == HXL3_g_node_type::line;
    perpendiculars += d.is_dimension(HXL3_PERPENDICULAR);
  }
  return lines <= 1 && perpendiculars <= 1;
}

bool holds_asked_constraint(const HXL3_g_node& plane) {
  for (const HXL3_h_node& half : plane.h_nodes)
    if (!half.d_node().is_internal()) return true;
  return false;
}

}  // namespace

void HXL3_preproc::prune_planes() {
  const HXL3_timer timer("HXL3_preproc::prune_planes");
  if (!node_lists.seen.has_plane()) return;
  const HXL3_mark seen;
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    if (!is_made_plane(node) || node.is_marked(seen)) continue;
    HXL3_identity_tree group;
    group.grow(node);
    // Marking all members keeps the same group from being grown and appended again from another of
    // its planes.
    for (HXL3_g_node* member : group.member_list) member->set_mark(seen);
    if (carries_nothing(group))
      for (HXL3_g_node* member : group.member_list) pruned_planes.append(member);
  }
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) node.clear_mark(seen);

  // Constraints go only after all groups are judged, because carries_nothing counts them.
  for (HXL3_g_node* plane : pruned_planes)
    while (!plane->h_nodes.is_empty() && plane->h_nodes.first()->is_open()) {
      HXL3_d_node& d = plane->h_nodes.first()->d_node();
      d.set_quiet();
      d.destroy();
    }
}

void HXL3_preproc::delete_pruned_planes() {
  // A plane that still has constraints stays, though it leaves the list.
  for (HXL3_g_node* plane : pruned_planes)
    if (plane->h_count == 0 && !holds_asked_constraint(*plane)) plane->destroy();
  pruned_planes.clear();
}
