#include "preproc/common_plane.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <utility>

#include "foundation/tolerance.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

// With those that lie on these.
const std::vector<HXL3_g_node*>& HXL3_common_planes::planes_through(const HXL3_g_node& node) {
  const auto [entry, is_new] = known_.try_emplace(&node);
  std::vector<HXL3_g_node*>& planes = entry->second;
  if (!is_new) return planes;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    HXL3_g_node* other = half.partner()->owner();
    if (other->geometry->is_plane() && (node.type == kind::circle ? d.is_coincident() : d.is_concentric()))
      planes.push_back(other);
  }
  for (std::size_t i = 0; i < planes.size(); ++i)
    for (HXL3_g_node* identical : planes_through(*planes[i]))
      if (identical != &node && std::ranges::count(planes, identical) == 0) planes.push_back(identical);
  return planes;
}

// Where known geometry lies needs no constraint.
HXL3_g_node* HXL3_common_planes::find(const HXL3_d_node& d) {
  const HXL3_g_node *end = d.g_node_1(), *other = d.g_node_2();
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

namespace {

// Over planes that it is parallel to.
struct height {
  const HXL3_g_node* over;
  double size;
};
std::vector<height> heights_of(const HXL3_g_node& axis) {
  std::vector<height> found;
  for (const HXL3_h_node& half : axis.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    const HXL3_g_node* plane = half.partner()->owner();
    double size = 0.0;
    if (!plane->geometry->is_plane() || d.variable_link) continue;
    if (d.is_concentric() || (d.is_dimension(HXL3_DISTANCE) && d.can_solve_end(axis) && d.stated_value(size)))
      found.push_back({plane, std::abs(size)});
  }
  return found;
}
// On the side where it was drawn. Where known geometry lies needs no constraint.
std::optional<double> height_over(const HXL3_g_node& axis, const HXL3_g_node& plane,
                                  const std::vector<height>& asked) {
  const double drawn =
      dot(axis.geometry->position() - plane.geometry->position(), plane.geometry->direction());
  const auto found = std::ranges::find(asked, &plane, &height::over);
  if (found != asked.end()) return std::copysign(found->size, drawn);
  const bool is_known =
      axis.is_fixed() && plane.is_fixed() && HXL3_directions_perpendicular(*axis.geometry, *plane.geometry);
  return is_known ? std::optional(drawn) : std::nullopt;
}

}  // namespace

// Axes that cross each other over a plane are as far apart as their heights are.
bool HXL3_common_planes::runs_side_by_side(const HXL3_d_node& d) {
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  double apart = 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || !end1.has_type(HXL3_axial_kinds) ||
      !end2.has_type(HXL3_axial_kinds) || d.variable_link || !d.can_solve_end(end1) ||
      !d.can_solve_end(end2) || !d.stated_value(apart))
    return false;
  const std::vector<height> heights1 = heights_of(end1), heights2 = heights_of(end2);
  const auto tells = [&](const height& each) {
    const std::optional<double> a = height_over(end1, *each.over, heights1),
                                b = height_over(end2, *each.over, heights2);
    return a && b && !HXL3_equal_lengths(std::abs(apart), std::abs(*a - *b));
  };
  return std::ranges::any_of(heights1, tells) || std::ranges::any_of(heights2, tells);
}

void HXL3_common_planes::note(HXL3_d_node& d) {
  constexpr std::uint32_t flat = HXL3_axial_kinds | HXL3_kind_bit(kind::point) | HXL3_kind_bit(kind::sphere) |
                                 HXL3_kind_bit(kind::circle);
  HXL3_dimension_data* record = d.dimension_data();
  if (!record || d.source() != &d || d.joins_points()) return;
  const bool can_lie_flat = (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) &&
                            d.g_node_1()->has_type(flat) && d.g_node_2()->has_type(flat);
  HXL3_g_node* plane = can_lie_flat ? find(d) : nullptr;
  record->common_plane = plane ? plane->reference() : nullptr;
  record->runs_side_by_side = !plane && can_lie_flat && runs_side_by_side(d);
  if (!plane) record->flat_side = HXL3_flat_side::none;
}
