/*
 * Holds a cylinder as an axis and a radius, with the queries that relate it to points and other
 * geometry. Pairing works on the axis first and then steps out by the radius.
 */
#pragma once

#include "values/g_node_type.h"
#include "values/ray_3d.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;
struct HXL3_cir_3d;
struct HXL3_pla_3d;
struct HXL3_sph_3d;

// An infinite cylinder.
struct HXL3_cyl_3d {
  HXL3_ray_3d axis;
  double radius = 0.0;

  HXL3_cyl_3d() = default;
  HXL3_cyl_3d(const HXL3_ray_3d& line, double cylinder_radius) : axis(line), radius(cylinder_radius) {}
  explicit HXL3_cyl_3d(const HXL3_geometry& source);

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::cylinder; }
  // These three pointers lead into this object's axis, so they last no longer than it does.
  const HXL3_vec_3d* vec() const { return &axis.point; }
  const HXL3_ray_3d* ray() const { return &axis; }
  const HXL3_dir_3d* dir() const { return &axis.direction; }

  // --- Closest points ---

  HXL3_vec_3d project(const HXL3_vec_3d& point) const;
  // See HXL3_geo_3d.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  // A plane that isn't parallel to the axis gives one shared point for both and returns false.
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- Mirror images and incidence ---

  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
  bool equals(const HXL3_cyl_3d& other) const;
  bool contains_point(const HXL3_vec_3d& point) const;
};
