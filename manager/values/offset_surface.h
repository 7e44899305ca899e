#pragma once

#include <cmath>

#include "foundation/globals.h"
#include "values/pla_3d.h"

// How far a point is from a plane, a line or another point, and which way leads further away. All that
// measures or places by these asks here; for curves and surfaces, or where radii count, see nearest_places.h.
struct HXL3_separation {
  double distance;  // ahead of a plane, and below 0 behind it
  HXL3_dir_3d away;
};

// What has come together is there but for an error, which tells no way.
inline bool HXL3_lies_together(double distance, const HXL3_vec_3d& way_apart) {
  return distance <
         (is_zero(way_apart) ? HXL3_current_globals().numeric_length_tolerance : HXL3_linear_resolution());
}

inline HXL3_separation HXL3_separation_from(const HXL3_pla_3d& plane, const HXL3_vec_3d& point) {
  return {plane.height_of(point), plane.normal};
}
// On the line any way across leads apart: the one that is known, if any is.
inline HXL3_separation HXL3_separation_from(const HXL3_ray_3d& line, const HXL3_vec_3d& point,
                                            const HXL3_vec_3d& way_apart = {}) {
  HXL3_separation found;
  found.distance = normalise(point - line.project(point), found.away);
  if (HXL3_lies_together(found.distance, way_apart))
    found.away = unit_or(way_apart - dot(way_apart, line.direction) * line.direction,
                         any_perpendicular(line.direction));
  return found;
}
// Else one that is in no special position is least likely to be barred.
inline HXL3_separation HXL3_separation_from(const HXL3_vec_3d& centre, const HXL3_vec_3d& point,
                                            const HXL3_vec_3d& way_apart = {}) {
  HXL3_separation found;
  found.distance = normalise(point - centre, found.away);
  if (HXL3_lies_together(found.distance, way_apart))
    found.away = unit_or(way_apart, any_perpendicular(HXL3_dir_3d(0.6, 0.48, 0.64)));
  return found;
}

// All points at a given distance from a plane, a line or another point. At distance 0 from a line or a point
// that is the line or the point itself.
struct HXL3_offset_surface {
  enum class form { plane, cylinder, sphere };

  static HXL3_offset_surface from(const HXL3_vec_3d& centre, double distance) {
    return {form::sphere, {centre, {}}, std::abs(distance)};
  }
  static HXL3_offset_surface from(const HXL3_ray_3d& axis, double distance) {
    return {form::cylinder, axis, std::abs(distance)};
  }
  // Counted along the normal.
  static HXL3_offset_surface from(const HXL3_pla_3d& plane, double distance) {
    return {form::plane, {plane.point, plane.normal}, distance};
  }

  bool is_line() const { return shape == form::cylinder && HXL3_is_zero_length(distance); }
  bool is_point() const { return shape == form::sphere && HXL3_is_zero_length(distance); }
  HXL3_pla_3d plane() const { return {core.point + distance * core.direction, core.direction}; }
  HXL3_separation from_core(const HXL3_vec_3d& point) const {
    switch (shape) {
      case form::plane: return HXL3_separation_from(HXL3_pla_3d(core.point, core.direction), point);
      case form::cylinder: return HXL3_separation_from(core, point, way_apart);
      case form::sphere: break;
    }
    return HXL3_separation_from(core.point, point, way_apart);
  }

  form shape;
  HXL3_ray_3d core;  // of a plane its normal
  double distance;
  HXL3_vec_3d way_apart{};  // from its core, for what lies there
};
