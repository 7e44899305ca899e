#include "preproc/plane_stacks.h"

#include <cmath>
#include <cstddef>
#include <optional>
#include <utility>

#include "foundation/tolerance.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

using level = HXL3_certain_tie::end;
using shape = HXL3_certain_tie::shape;

// As the constraint asks, where that is known.
std::optional<double> gap_of(const HXL3_d_node& d) {
  double size = 0.0;
  if (d.variable_link) return {};
  if (d.is_coincident() || d.is_concentric()) return 0.0;
  return d.is_dimension(HXL3_DISTANCE) && d.stated_value(size) ? std::optional(std::abs(size)) : std::nullopt;
}

level read(HXL3_g_node& node) {
  const HXL3_g_node* body = HXL3_free_body_of(node);
  return {body ? body->number : 0, node.geometry->is_plane() ? shape::plane : shape::line,
          node.geometry->position(), node.geometry->direction()};
}
// So far over the plane, on the side where the other one was drawn.
level read_height(HXL3_g_node& plane, double gap, const HXL3_g_node& other) {
  level found = read(plane);
  found.at += std::copysign(gap, dot(other.geometry->position() - found.at, found.along)) * found.along;
  return found;
}

}  // namespace

void HXL3_plane_stacks::take_up(HXL3_g_node& axis) {
  std::vector<HXL3_g_node*> found;
  const auto reach = [&](HXL3_g_node& node) {
    if (known_.insert(&node).second) found.push_back(&node);
  };
  reach(axis);
  for (std::size_t i = 0; i < found.size(); ++i) {
    HXL3_g_node& here = *found[i];
    for (const HXL3_h_node& half : here.h_nodes) {
      HXL3_g_node& next = *half.partner()->owner();
      const std::optional<double> gap = next.geometry->is_plane() ? gap_of(half.d_node()) : std::nullopt;
      if (!gap) continue;
      reach(next);
      if (!here.geometry->is_plane() || &here != half.d_node().g_node_1()) continue;
      HXL3_common_place common{read_height(here, *gap, next), read(next)};
      common.there.along = oriented(dot(common.here.along, common.there.along) < 0.0, common.there.along);
      if (common.here.on != common.there.on) classes_.add(common);
    }
    HXL3_set_g_node* set = here.rigid_set();
    if (!set || !known_.insert(set).second) continue;
    for (HXL3_g_node* member : set->own_members())
      if (member->geometry->is_plane()) reach(*member);
  }
}

// Its own place on its body is one, too.
std::vector<level> HXL3_plane_stacks::heights_of(HXL3_g_node& axis) {
  take_up(axis);
  std::vector<level> found{read(axis)};
  for (const HXL3_h_node& half : axis.h_nodes) {
    HXL3_g_node& plane = *half.partner()->owner();
    if (!plane.geometry->is_plane() || !half.d_node().can_solve_end(axis)) continue;
    if (const std::optional<double> gap = gap_of(half.d_node()))
      found.push_back(read_height(plane, *gap, axis));
  }
  return found;
}

bool HXL3_plane_stacks::lay_side_by_side(const HXL3_d_node& distance) {
  HXL3_g_node &end1 = *distance.g_node_1(), &end2 = *distance.g_node_2();
  double apart = 0.0;
  if (!distance.is_dimension(HXL3_DISTANCE) || !end1.has_type(HXL3_axial_kinds) ||
      !end2.has_type(HXL3_axial_kinds) || distance.variable_link || !distance.can_solve_end(end1) ||
      !distance.can_solve_end(end2) || !distance.stated_value(apart))
    return false;
  const std::vector<level> heights1 = heights_of(end1), heights2 = heights_of(end2);
  const auto tells = [&](const level& a, const level& b) {
    auto [plane, other] = a.is == shape::plane ? std::pair(a, b) : std::pair(b, a);
    if (plane.is != shape::plane) {
      const std::optional<HXL3_dir_3d> normal = classes_.find_common_normal(plane, other);
      if (!normal) return false;
      plane.is = shape::plane;
      plane.along = *normal;
    }
    const std::optional<level> seen = classes_.find_image_on(other.on, plane, true);
    const std::optional<double> gap = seen ? HXL3_way_between(other, *seen) : std::nullopt;
    return gap && !HXL3_equal_lengths(std::abs(apart), *gap);
  };
  for (const level& a : heights1)
    for (const level& b : heights2)
      if (tells(a, b)) return true;
  return false;
}
