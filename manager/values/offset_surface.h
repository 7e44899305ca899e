#pragma once

#include <cmath>

#include "foundation/globals.h"
#include "values/pla_3d.h"

// The distance of a point from a plane, a line or another point, and its gradient. Equations and closed forms
// both use it. For curves, surfaces and radii, see closest_pair.h.
struct HXL3_separation {
  double distance;  // from a plane it is signed
  HXL3_dir_3d away;
};

// Below this distance, the direction between two points is a rounding error. When the direction in which they
// shall be separated is known, the tolerance is the larger linear resolution.
inline bool HXL3_are_coincident(double distance, const HXL3_vec_3d& known_direction) {
  return distance < (is_zero(known_direction) ? HXL3_current_globals().numeric_length_tolerance
                                              : HXL3_linear_resolution());
}

inline HXL3_separation HXL3_separation_from(const HXL3_pla_3d& plane, const HXL3_vec_3d& point) {
  return {plane.height_of(point), plane.normal};
}
// On the line, the gradient may be any normal: the known direction, if there is one.
inline HXL3_separation HXL3_separation_from(const HXL3_ray_3d& line, const HXL3_vec_3d& point,
                                            const HXL3_vec_3d& separation_direction = {}) {
  HXL3_separation found;
  found.distance = normalise(point - line.project(point), found.away);
  if (HXL3_are_coincident(found.distance, separation_direction))
    found.away = unit_or(separation_direction - dot(separation_direction, line.direction) * line.direction,
                         any_perpendicular(line.direction));
  return found;
}
// Without a known direction, the gradient is one that is unlikely to be blocked by other constraints, since
// it's parallel to no axis.
inline HXL3_separation HXL3_separation_from(const HXL3_vec_3d& centre, const HXL3_vec_3d& point,
                                            const HXL3_vec_3d& separation_direction = {}) {
  HXL3_separation found;
  found.distance = normalise(point - centre, found.away);
  if (HXL3_are_coincident(found.distance, separation_direction))
    found.away = unit_or(separation_direction, any_perpendicular(HXL3_dir_3d(0.6, 0.48, 0.64)));
  return found;
}

// The locus of points at a distance from a plane, a line or another point. At distance 0 it is the line or
// the point itself.
struct HXL3_offset_surface {
  enum class form { plane, cylinder, sphere };

  static HXL3_offset_surface from(const HXL3_vec_3d& centre, double distance) {
    return {form::sphere, {centre, {}}, std::abs(distance)};
  }
  static HXL3_offset_surface from(const HXL3_ray_3d& axis, double distance) {
    return {form::cylinder, axis, std::abs(distance)};
  }
  // Along the normal.
  static HXL3_offset_surface from(const HXL3_pla_3d& plane, double distance) {
    return {form::plane, {plane.point, plane.normal}, distance};
  }

  bool is_line() const { return shape == form::cylinder && HXL3_is_zero_length(distance); }
  bool is_point() const { return shape == form::sphere && HXL3_is_zero_length(distance); }
  HXL3_pla_3d plane() const { return {core.point + distance * core.direction, core.direction}; }
  HXL3_separation from_core(const HXL3_vec_3d& point) const {
    switch (shape) {
      case form::plane: return HXL3_separation_from(HXL3_pla_3d(core.point, core.direction), point);
      case form::cylinder: return HXL3_separation_from(core, point, separation_direction);
      case form::sphere: break;
    }
    return HXL3_separation_from(core.point, point, separation_direction);
  }

  form shape;
  HXL3_ray_3d core;  // the point and normal of a plane
  double distance;
  HXL3_vec_3d separation_direction{};  // the normal for points on the core, if it is known
};
