#include <vector>

#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "preproc/preproc.h"
#include "search/edge_collectors.h"

// A rigid set makes planes of its own, and other geometry may come to be parallel or perpendicular to them.
// In a drag this is asked of geometry that the model has instead, so that the set is free of it.

namespace {

bool is_made_in_set(HXL3_g_node& node) {
  const HXL3_g_node* source = node.copy_source();
  return node.geometry->is_plane() && node.is_in_rigid_set() && node.has_copy_geometry() &&
         (!source || source->has_copy_geometry());
}

// Members that look elsewhere have parallels of their own, which keep the set from turning.
bool is_set_held_without(const HXL3_g_node& plane) {
  int holding = 0;
  for (const HXL3_g_node& member : HXL3_members_to_place(*plane.rigid_set())) {
    if (member.is_parallel(plane) || member.has_copy_geometry()) continue;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(member))
      if (half.d_node().is_dimension(HXL3_PARALLEL)) {
        ++holding;
        break;
      }
  }
  return holding >= 2;
}

// What the plane says of directions; nothing when it says more than that.
std::vector<HXL3_h_node*> orientations_by(const HXL3_g_node& plane) {
  std::vector<HXL3_h_node*> found;
  for (HXL3_h_node& half : plane.h_nodes) {
    if (half.state() > HXL3_h_state::pending) break;
    if (!half.is_open() && !(plane.level_not_0() && half.partner()->owner()->level_not_0())) continue;
    const HXL3_d_node& d = half.d_node();
    const bool is_transferable = d.is_dimension(HXL3_PARALLEL) || d.is_dimension(HXL3_PERPENDICULAR);
    if (!is_transferable && !d.common_rigid_set()) return {};
    found.push_back(&half);
  }
  return found;
}

// The freest of its parallels, and of those the one with the most constraints.
HXL3_g_node* find_successor(const std::vector<HXL3_h_node*>& orientations) {
  HXL3_g_node* best = nullptr;
  for (const HXL3_h_node* half : orientations) {
    HXL3_g_node* other = half->partner()->owner();
    if (!half->d_node().is_dimension(HXL3_PARALLEL)) continue;
    if (!best || other->level() < best->level() ||
        (other->level() == best->level() && other->h_count > best->h_count))
      best = other;
  }
  return best;
}

void hand_over(HXL3_g_node& plane, const std::vector<HXL3_h_node*>& orientations, HXL3_node_list& list) {
  HXL3_g_node* successor = find_successor(orientations);
  if (!successor) return;
  HXL3_half_edges leaving;
  HXL3_collect_edges_across_parallels(plane, leaving);
  std::vector<HXL3_h_node*> perpendiculars;  // on what is parallel to the plane
  for (HXL3_h_node* half : leaving)
    if (half->owner() != &plane && half->d_node().is_dimension(HXL3_PERPENDICULAR))
      perpendiculars.push_back(half);
  const auto find_perpendicular = [&](const HXL3_g_node& other) -> HXL3_d_node* {
    for (const HXL3_h_node* half : perpendiculars)
      if (half->partner()->owner()->is_parallel(other)) return &half->d_node();
    return nullptr;
  };
  for (HXL3_h_node* half : orientations) {
    HXL3_d_node& d = half->d_node();
    HXL3_g_node& other = *half->partner()->owner();
    if (d.is_dimension(HXL3_PARALLEL) && &other != successor) {
      const bool look_alike = successor->same_geometry_mark(other);
      HXL3_make_d_node(*successor, other, HXL3_PARALLEL, list,
                       look_alike ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
    } else if (d.is_dimension(HXL3_PERPENDICULAR)) {
      if (HXL3_d_node* present = find_perpendicular(other))
        present->reset_ends_state();
      else
        perpendiculars.push_back(&HXL3_make_d_node(*successor, other, HXL3_PERPENDICULAR, list).h_node_1());
    }
    d.set_quiet();
    d.destroy();
  }
}

}  // namespace

void HXL3_preproc::transfer_plane_orientations() {
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    if (!is_made_in_set(node) || node.h_count == 0 || !is_set_held_without(node)) continue;
    const std::vector<HXL3_h_node*> orientations = orientations_by(node);
    if (!orientations.empty()) hand_over(node, orientations, node_lists.d_nodes);
  }
}
