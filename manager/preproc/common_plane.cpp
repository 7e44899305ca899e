/*
 * Finds the planes in which constraints hold geometry, and writes into the record of a distance or
 * tangency which one holds both ends. The planes of a node are collected once, together with those
 * that coincide with them, and then kept in known_, so constraints must not change between
 * questions to the same object. Where both a node and a plane are fixed, their positions are
 * compared instead.
 */
#include "preproc/common_plane.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

// Also the planes that are coincident with these.
const std::vector<HXL3_g_node*>& HXL3_common_planes::planes_through(const HXL3_g_node& node) {
  const auto [entry, is_new] = known_.try_emplace(&node);
  std::vector<HXL3_g_node*>& planes = entry->second;
  // An entry also exists while its list is still being filled, which ends the recursion where
  // planes coincide in a ring. References stay valid meanwhile, as an unordered_map doesn't move
  // its elements.
  if (!is_new) return planes;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    HXL3_g_node* other = half.partner()->owner();
    // For a circle, concentric would only put its centre on the plane.
    if (other->geometry->is_plane() && (node.type == kind::circle ? d.is_coincident() : d.is_concentric()))
      planes.push_back(other);
  }
  // The list grows while it is read, so it needs an index.
  for (std::size_t i = 0; i < planes.size(); ++i)
    for (HXL3_g_node* identical : planes_through(*planes[i]))
      if (identical != &node && std::ranges::count(planes, identical) == 0) planes.push_back(identical);
  return planes;
}

// Fixed geometry lies in a plane without a constraint.
HXL3_g_node* HXL3_common_planes::find_common_plane(const HXL3_d_node& d) {
  const HXL3_g_node *end = d.g_node_1(), *other = d.g_node_2();
  // A free end comes first if there is one, since its planes come from constraints alone.
  if (end->is_fixed()) std::swap(end, other);
  const auto holds_other = [&](const HXL3_g_node* plane) {
    return other->is_fixed() && plane->is_fixed() &&
           HXL3_lies_on(*other->geometry, other->type != kind::circle, *plane->geometry, true);
  };
  const std::vector<HXL3_g_node*>& planes = planes_through(*end);
  if (planes.empty()) return nullptr;
  if (const auto known = std::ranges::find_if(planes, holds_other); known != planes.end()) return *known;
  const std::vector<HXL3_g_node*>& others = planes_through(*other);
  const auto common = std::ranges::find_first_of(planes, others);
  return common != planes.end() ? *common : nullptr;
}

bool HXL3_common_planes::lies_in(const HXL3_g_node& node, const HXL3_g_node& plane) {
  if (node.is_fixed() && plane.is_fixed())
    return HXL3_lies_on(*node.geometry, node.type != kind::circle, *plane.geometry, true);
  return std::ranges::count(planes_through(node), &plane) > 0;
}

void HXL3_common_planes::note(HXL3_d_node& d) {
  constexpr std::uint32_t flat = HXL3_axial_kinds | HXL3_kind_bit(kind::point) | HXL3_kind_bit(kind::sphere) |
                                 HXL3_kind_bit(kind::circle);
  HXL3_dimension_data* record = d.dimension_data();
  if (!record || d.source() != &d || d.joins_points()) return;
  if (const HXL3_g_node* mirror = d.symmetry_plane())
    record->images_coincide = lies_in(*d.g_node_1(), *mirror) || lies_in(*d.g_node_2(), *mirror);
  const bool can_lie_flat = (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) &&
                            d.g_node_1()->has_type(flat) && d.g_node_2()->has_type(flat);
  HXL3_g_node* plane = can_lie_flat ? find_common_plane(d) : nullptr;
  record->common_plane = plane ? plane->reference() : nullptr;
  record->runs_side_by_side = !plane && can_lie_flat && heights_.make_parallel(d);
  // Without a common plane there are no sides to tell apart, so a stored one is dropped.
  if (!plane) record->flat_side = HXL3_flat_side::none;
}
