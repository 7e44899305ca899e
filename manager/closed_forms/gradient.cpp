/*
 * Rates how independently constraints act on a point, from the direction that each surface gives
 * there. Results run from 0, dependent, to 1, perpendicular, and a gradient without direction
 * makes the result 0.
 */
#include "closed_forms/gradient.h"

#include <algorithm>
#include <utility>

#include "closed_forms/single_resolver.h"

using form = HXL3_gradient::form;

HXL3_gradient HXL3_gradient_of(const HXL3_offset_surface& surface, const HXL3_vec_3d& point) {
  if (surface.is_line()) return {surface.core.direction, form::along};
  const auto [distance, away] = surface.from_core(point);
  // On the core itself no direction leads away: a cylinder then acts as its axis line, and what
  // remains gives none.
  if (surface.shape == HXL3_offset_surface::form::plane || !HXL3_is_zero_length(distance)) return {away};
  if (surface.shape == HXL3_offset_surface::form::cylinder) return {surface.core.direction, form::along};
  return {away, form::none};
}

double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b) {
  if (a.shape == form::none || b.shape == form::none) return 0.0;
  return a.shape == b.shape ? length(cross(a.direction, b.direction))
                            : std::abs(dot(a.direction, b.direction));
}

double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b, const HXL3_gradient& c) {
  if (a.shape == form::none || b.shape == form::none || c.shape == form::none) return 0.0;
  // What is held on a line takes only one of the others.
  const auto cross_line = [](const HXL3_gradient& line, const HXL3_gradient& one,
                             const HXL3_gradient& other) {
    if (line.shape != form::along) return 0.0;
    return std::max(HXL3_gradient_independence(line, one), HXL3_gradient_independence(line, other));
  };
  if (a.shape == form::along || b.shape == form::along || c.shape == form::along)
    return std::max({cross_line(a, b, c), cross_line(b, a, c), cross_line(c, a, b)});
  // The triple product is 0 once the three normals lie in one plane, even if no two are parallel.
  return std::abs(dot(cross(a.direction, b.direction), c.direction));
}

double HXL3_independence_of_angles(const HXL3_dir_3d& directed, const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  const HXL3_vec_3d seen_a = cross(directed, a), seen_b = cross(directed, b);
  // A direction parallel to the directed one leaves nothing to normalise, so this comes before
  // unit.
  if (HXL3_is_zero_angle(length(seen_a)) || HXL3_is_zero_angle(length(seen_b))) return 0.0;
  return length(cross(unit(seen_a), unit(seen_b)));
}
