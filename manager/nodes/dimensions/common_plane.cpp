/*
 * Collects the planes that concentric dimensions join to one end, and returns the first found to
 * hold the other end too, or null. A known plane is tested by position against a known end;
 * otherwise identity constraints must lead from it to a plane of the other end.
 */
#include <algorithm>
#include <utility>
#include <vector>

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

// Planes that hold both ends of a dimension.

namespace {

std::vector<HXL3_g_node*> planes_through(const HXL3_g_node& node) {
  std::vector<HXL3_g_node*> planes;
  for (const HXL3_h_node& half : node.h_nodes) {
    HXL3_g_node* other = half.partner()->owner();
    if (other->geometry->is_plane() && half.d_node().is_concentric()) planes.push_back(other);
  }
  return planes;
}

}  // namespace

HXL3_g_node* HXL3_d_node::common_coplanar_plane() const {
  // Thousands may hang on what is known. But where it lies needs no constraint.
  const HXL3_g_node *end = g_node_1(), *other = g_node_2();
  if (end->is_known()) std::swap(end, other);
  const std::vector<HXL3_g_node*> planes = planes_through(*end);
  if (planes.empty()) return nullptr;
  const auto is_known = [](const HXL3_g_node* plane) { return plane->is_known(); };
  if (other->is_known()) {
    for (HXL3_g_node* plane : planes)
      if (is_known(plane) && HXL3_lies_on(*other->geometry, true, *plane->geometry, true)) return plane;
    // The positions have settled all known planes; only an unknown one justifies walking the many
    // constraints of a known end.
    if (std::ranges::all_of(planes, is_known)) return nullptr;
  }
  const std::vector<HXL3_g_node*> others = planes_through(*other);
  if (others.empty()) return nullptr;
  const auto is_identity = [](const HXL3_h_node& half) {
    return half.is_open() && half.partner()->is_open() && half.d_node().makes_identical();
  };
  // The result is the plane on the end searched first, not its identical partner.
  for (HXL3_g_node* plane : planes)
    for (const HXL3_g_node& identical : HXL3_reached_nodes(*plane, is_identity))
      if (std::ranges::count(others, &identical) > 0) return plane;
  return nullptr;
}
