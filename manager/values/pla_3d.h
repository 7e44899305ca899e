#pragma once

#include "values/ray_3d.h"

struct HXL3_cir_3d;

// An infinite plane.
struct HXL3_pla_3d {
  HXL3_vec_3d point;
  HXL3_dir_3d normal;

  constexpr HXL3_pla_3d() = default;
  constexpr HXL3_pla_3d(const HXL3_vec_3d& p, const HXL3_dir_3d& n) : point(p), normal(n) {}
  explicit HXL3_pla_3d(const HXL3_geometry& geometry);  // through its position, normal to its direction
  explicit HXL3_pla_3d(const HXL3_cir_3d& circle);      // of the circle

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::plane; }
  const HXL3_vec_3d* vec() const { return &point; }
  const HXL3_pla_3d* pla() const { return this; }
  const HXL3_dir_3d* dir() const { return &normal; }

  // --- Closest points ---

  HXL3_vec_3d project(const HXL3_vec_3d& p) const { return p - height_of(p) * normal; }
  double height_of(const HXL3_vec_3d& p) const {
    return dot(p - point, normal);
  }  // negative behind the plane
  double distance_to_point(const HXL3_vec_3d& p) const { return std::abs(height_of(p)); }

  // See HXL3_geo_3d.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- Intersections and incidence ---

  // Both return false for parallel arguments, and leave the result unchanged.
  bool intersect_line(HXL3_vec_3d& meeting, const HXL3_ray_3d& line) const;
  // The point of the line is the one closest to the midpoint of the two planes' points.
  bool intersect_plane(HXL3_ray_3d& line, const HXL3_pla_3d& other) const;
  bool contains_point(const HXL3_vec_3d& p) const { return HXL3_is_zero_length(distance_to_point(p)); }
  bool coincides(const HXL3_pla_3d& other) const {
    return parallel(normal, other.normal) && other.contains_point(point);
  }

  // --- Mirror images ---

  HXL3_pla_3d reflect(const HXL3_pla_3d& mirror) const;
  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
};

inline HXL3_vec_3d reflect(const HXL3_vec_3d& point, const HXL3_pla_3d& mirror) {
  return 2.0 * mirror.project(point) - point;
}
inline HXL3_dir_3d reflect(const HXL3_dir_3d& direction, const HXL3_pla_3d& mirror) {
  return unit(direction - 2.0 * dot(direction, mirror.normal) * mirror.normal);
}
inline HXL3_pla_3d HXL3_pla_3d::reflect(const HXL3_pla_3d& mirror) const {
  return {::reflect(point, mirror), ::reflect(normal, mirror)};
}
inline HXL3_ray_3d HXL3_ray_3d::reflect(const HXL3_pla_3d& mirror) const {
  return {::reflect(point, mirror), ::reflect(direction, mirror)};
}
// Whether the point is the mirror image of the geometry's position.
bool HXL3_is_mirror_image(const HXL3_vec_3d& point, const HXL3_geometry& image, const HXL3_pla_3d& mirror);
