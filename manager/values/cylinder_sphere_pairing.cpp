#include <array>
#include <limits>
#include <span>

#include "values/cir_3d.h"
#include "values/common_normal.h"
#include "values/cyl_3d.h"
#include "values/geo_3d.h"
#include "values/help_point.h"
#include "values/sph_3d.h"

// A cylinder is its axis, a sphere its centre, thickened by the radius. So both pair alike: the distance to
// the other value is stationary along the common normal of the two cores, and each surface offers the two
// points at which that normal pierces it. The hints choose between them, or the shortest gap does.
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

double thickness(const HXL3_geo_3d& value) {
  if (const HXL3_cyl_3d* cylinder = value.cyl()) return cylinder->radius;
  if (const HXL3_sph_3d* sphere = value.sph()) return sphere->radius;
  return 0.0;
}

// Where the two cores meet, the normal may turn about their meeting place: it then runs past `hint`.
HXL3_common_normal normal_from(const HXL3_vec_3d& centre, const HXL3_geo_3d& other, const HXL3_vec_3d& hint) {
  if (const HXL3_pla_3d* plane = other.pla()) {
    const HXL3_vec_3d foot = plane->project(centre);
    return {centre, foot, HXL3_facing(plane->normal, foot - centre)};
  }
  if (const HXL3_ray_3d* line = other.ray()) {
    const HXL3_vec_3d foot = line->project(centre);
    return {centre, foot, unit_or(foot - centre, line->normal_to_point(hint))};
  }
  const HXL3_dir_3d past_hint = unit_or(hint - centre, HXL3_dir_3d::x_axis());
  return {centre, *other.vec(), unit_or(*other.vec() - centre, past_hint)};
}

// The same. Where the two are parallel, the normal stands next to `hint`, for a plane next to `other_hint`. A
// plane that isn't parallel yet is taken as if it were turned so.
HXL3_common_normal normal_from(const HXL3_ray_3d& axis, const HXL3_geo_3d& other, const HXL3_vec_3d& hint,
                               const HXL3_vec_3d& other_hint) {
  if (const HXL3_pla_3d* plane = other.pla()) {
    const HXL3_vec_3d foot = plane->project(axis.project(other_hint));
    const HXL3_vec_3d from = axis.project(foot);
    const HXL3_dir_3d along_plane = common_normal(axis.direction, plane->normal);
    return {from, foot, HXL3_facing(unit(cross(along_plane, axis.direction)), foot - from), false};
  }
  if (const HXL3_ray_3d* line = other.ray()) {
    HXL3_common_normal normal;
    if (axis.closest_points(normal.from, normal.to, *line)) {
      normal.direction = HXL3_facing(unit(cross(axis.direction, line->direction)), normal.to - normal.from);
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

// The surface may be nearest to any of the places where the circle's distance to the core is stationary. Of
// equally near ones the first counts.
template <typename Surface>
void pair_with_circle(const Surface& surface, std::span<const HXL3_vec_3d> stationary,
                      HXL3_vec_3d& on_surface, HXL3_vec_3d& on_circle) {
  double shortest = std::numeric_limits<double>::infinity();
  for (const HXL3_vec_3d& place : stationary) {
    const HXL3_vec_3d opposite = surface.project(place);
    const double gap = distance(opposite, place);
    if (gap >= shortest - HXL3_linear_resolution()) continue;
    shortest = gap;
    on_circle = place;
    on_surface = opposite;
  }
}

}  // namespace

bool HXL3_cyl_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  if (!has_core(other.solve_type())) return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  const HXL3_vec_3d near_this = hint.point();
  const HXL3_vec_3d near_other = other_hint.point();
  place_by_hints(normal_from(axis, other, near_this, near_other), radius, thickness(other), near_this,
                 near_other, on_this, on_other);
  return true;
}

bool HXL3_sph_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  if (!has_core(other.solve_type())) return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  const HXL3_vec_3d near_this = hint.point();
  place_by_hints(normal_from(centre, other, near_this), radius, thickness(other), near_this,
                 other_hint.point(), on_this, on_other);
  return true;
}

bool HXL3_cyl_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  if (other.solve_type() == HXL3_g_node_type::circle) {
    std::array<HXL3_vec_3d, 4> places;
    const int count = other.cir()->stationary_to_line(places, axis);
    pair_with_circle(*this, std::span(places).first(count), on_this, on_other);
    return true;
  }
  if (!has_core(other.solve_type())) return other.pair_solve_2(on_other, on_this, *this);

  if (const HXL3_pla_3d* plane = other.pla(); plane && !perpendicular(axis.direction, plane->normal)) {
    HXL3_vec_3d crossing;
    plane->intersect_line(crossing, axis);
    on_this = on_other = crossing + radius * common_normal(axis.direction, plane->normal);
    return false;
  }
  return normal_from(axis, other, axis.point, axis.point)
      .nearest_pair(radius, thickness(other), on_this, on_other);
}

bool HXL3_sph_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  if (other.solve_type() == HXL3_g_node_type::circle) {
    const HXL3_cir_3d& circle = *other.cir();
    const HXL3_vec_3d nearest = circle.project(centre);
    pair_with_circle(*this, std::array{nearest, 2.0 * circle.axis.point - nearest}, on_this, on_other);
    return true;
  }
  if (!has_core(other.solve_type())) return other.pair_solve_2(on_other, on_this, *this);
  return normal_from(centre, other, centre).nearest_pair(radius, thickness(other), on_this, on_other);
}
