#include <array>
#include <limits>
#include <span>

#include "values/cir_3d.h"
#include "values/common_normal.h"
#include "values/cyl_3d.h"
#include "values/geo_3d.h"
#include "values/help_point.h"
#include "values/sph_3d.h"

// A cylinder is the offset surface of its axis, a sphere that of its centre. So both are paired in one way:
// the distance is stationary along the common normal of the cores, which intersects each surface in two
// points. The hints choose between them, or the smallest distance.
namespace {

bool has_core(HXL3_g_node_type kind) {
  switch (kind) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::plane:
    case HXL3_g_node_type::cylinder:
    case HXL3_g_node_type::sphere: return true;
    default: return false;
  }
}

double radius_of(const HXL3_geo_3d& value) {
  if (const HXL3_cyl_3d* cylinder = value.cyl()) return cylinder->radius;
  if (const HXL3_sph_3d* sphere = value.sph()) return sphere->radius;
  return 0.0;
}

// The common normal of a centre and another core. Where the cores intersect, the normal is chosen towards
// `hint`.
HXL3_common_normal find_common_normal(const HXL3_vec_3d& centre, const HXL3_geo_3d& other,
                                      const HXL3_vec_3d& hint) {
  if (const HXL3_pla_3d* plane = other.pla()) {
    const HXL3_vec_3d foot = plane->project(centre);
    return {centre, foot, HXL3_oriented_along(plane->normal, foot - centre)};
  }
  if (const HXL3_ray_3d* line = other.ray()) {
    const HXL3_vec_3d foot = line->project(centre);
    return {centre, foot, unit_or(foot - centre, line->normal_to_point(hint))};
  }
  const HXL3_dir_3d past_hint = unit_or(hint - centre, HXL3_dir_3d::x_axis());
  return {centre, *other.vec(), unit_or(*other.vec() - centre, past_hint)};
}

// The common normal of an axis and another core. That of parallel lines goes past `hint`, that of an axis and
// a plane past `other_hint`. A plane that isn't parallel to the axis is treated as if it were rotated to be
// so.
HXL3_common_normal find_common_normal(const HXL3_ray_3d& axis, const HXL3_geo_3d& other,
                                      const HXL3_vec_3d& hint, const HXL3_vec_3d& other_hint) {
  if (const HXL3_pla_3d* plane = other.pla()) {
    const HXL3_vec_3d foot = plane->project(axis.project(other_hint));
    const HXL3_vec_3d from = axis.project(foot);
    const HXL3_dir_3d along_plane = common_normal(axis.direction, plane->normal);
    return {from, foot, HXL3_oriented_along(unit(cross(along_plane, axis.direction)), foot - from), false};
  }
  if (const HXL3_ray_3d* line = other.ray()) {
    HXL3_common_normal normal;
    if (axis.closest_points(normal.from, normal.to, *line)) {
      normal.direction =
          HXL3_oriented_along(unit(cross(axis.direction, line->direction)), normal.to - normal.from);
      return normal;
    }
    normal.from = axis.project(hint);
    normal.to = line->project(normal.from);
    normal.direction = unit_or(normal.to - normal.from, axis.normal_to_point(hint));
    normal.is_unique = false;
    return normal;
  }
  const HXL3_vec_3d foot = axis.project(*other.vec());
  return {foot, *other.vec(), unit_or(*other.vec() - foot, axis.normal_to_point(hint))};
}

void place_by_hints(const HXL3_common_normal& normal, double radius, double other_radius,
                    const HXL3_vec_3d& hint, const HXL3_vec_3d& other_hint, HXL3_help_point& on_this,
                    HXL3_help_point& on_other) {
  const HXL3_vec_3d spoke = radius * normal.direction;
  const HXL3_vec_3d other_spoke = other_radius * normal.direction;
  on_this.set_point(HXL3_nearer_of(hint, normal.from + spoke, normal.from - spoke));
  on_other.set_point(HXL3_nearer_of(other_hint, normal.to - other_spoke, normal.to + other_spoke));
}

// The closest pair is at one of the points where the distance from the circle to the core is stationary. Of
// equally close ones, the first counts.
template <typename Surface>
void pair_with_circle(const Surface& surface, std::span<const HXL3_vec_3d> stationary,
                      HXL3_vec_3d& on_surface, HXL3_vec_3d& on_circle) {
  double shortest = std::numeric_limits<double>::infinity();
  for (const HXL3_vec_3d& point : stationary) {
    const HXL3_vec_3d foot = surface.project(point);
    const double gap = distance(foot, point);
    if (gap >= shortest - HXL3_linear_resolution()) continue;
    shortest = gap;
    on_circle = point;
    on_surface = foot;
  }
}

}  // namespace

bool HXL3_cyl_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  if (!has_core(other.solve_type())) return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  const HXL3_vec_3d near_this = hint.point();
  const HXL3_vec_3d near_other = other_hint.point();
  place_by_hints(find_common_normal(axis, other, near_this, near_other), radius, radius_of(other), near_this,
                 near_other, on_this, on_other);
  return true;
}

bool HXL3_sph_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  if (!has_core(other.solve_type())) return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  const HXL3_vec_3d near_this = hint.point();
  place_by_hints(find_common_normal(centre, other, near_this), radius, radius_of(other), near_this,
                 other_hint.point(), on_this, on_other);
  return true;
}

bool HXL3_cyl_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  if (other.solve_type() == HXL3_g_node_type::circle) {
    std::array<HXL3_vec_3d, 4> points;
    const int count = other.cir()->stationary_to_line(points, axis);
    pair_with_circle(*this, std::span(points).first(count), on_this, on_other);
    return true;
  }
  if (!has_core(other.solve_type())) return other.pair_solve_2(on_other, on_this, *this);

  if (const HXL3_pla_3d* plane = other.pla(); plane && !perpendicular(axis.direction, plane->normal)) {
    HXL3_vec_3d crossing;
    plane->intersect_line(crossing, axis);
    on_this = on_other = crossing + radius * common_normal(axis.direction, plane->normal);
    return false;
  }
  return find_common_normal(axis, other, axis.point, axis.point)
      .nearest_pair(radius, radius_of(other), on_this, on_other);
}

bool HXL3_sph_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  if (other.solve_type() == HXL3_g_node_type::circle) {
    const HXL3_cir_3d& circle = *other.cir();
    const HXL3_vec_3d nearest = circle.project(centre);
    pair_with_circle(*this, std::array{nearest, 2.0 * circle.axis.point - nearest}, on_this, on_other);
    return true;
  }
  if (!has_core(other.solve_type())) return other.pair_solve_2(on_other, on_this, *this);
  return find_common_normal(centre, other, centre).nearest_pair(radius, radius_of(other), on_this, on_other);
}
