#pragma once

#include "foundation/vec_3d.h"
#include "values/g_node_type.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;
struct HXL3_cyl_3d;
struct HXL3_pla_3d;

// An infinite line, or an axis. The point may be any point of the line.
struct HXL3_ray_3d {
  HXL3_vec_3d point;
  HXL3_dir_3d direction;

  constexpr HXL3_ray_3d() = default;
  constexpr HXL3_ray_3d(const HXL3_vec_3d& p, const HXL3_dir_3d& d) : point(p), direction(d) {}
  explicit HXL3_ray_3d(const HXL3_geometry& geometry);  // through its position along its direction

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::line; }
  const HXL3_vec_3d* vec() const { return &point; }
  const HXL3_ray_3d* ray() const { return this; }
  const HXL3_dir_3d* dir() const { return &direction; }

  // --- Closest points ---

  HXL3_vec_3d project(const HXL3_vec_3d& p) const { return point + dot(p - point, direction) * direction; }
  double distance_to_point(const HXL3_vec_3d& p) const { return length(cross(p - point, direction)); }
  double distance_to_line(const HXL3_ray_3d& other) const;
  // Along the common normal, from the other line to this one.
  double signed_distance_to_line(const HXL3_ray_3d& other) const;
  // False for parallel lines, where the result is one of many pairs.
  bool closest_points(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_ray_3d& other) const;
  // Perpendicular to the line, towards the point.
  HXL3_dir_3d normal_to_point(const HXL3_vec_3d& p) const;

  // See HXL3_geo_3d.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- Incidence and mirror images ---

  bool contains_point(const HXL3_vec_3d& p) const { return HXL3_is_zero_length(distance_to_point(p)); }
  bool coincides(const HXL3_ray_3d& other) const {
    return parallel(direction, other.direction) && other.contains_point(point);
  }
  bool lies_in_plane(const HXL3_pla_3d& plane) const;
  bool lies_on_cylinder(const HXL3_cyl_3d& cylinder) const;

  HXL3_ray_3d reflect(const HXL3_pla_3d& mirror) const;
  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point&) const {
    tangent = direction;
    return true;
  }
};
