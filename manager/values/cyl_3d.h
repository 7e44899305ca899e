#pragma once

#include "values/g_node_type.h"
#include "values/meeting.h"
#include "values/ray_3d.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;
struct HXL3_cir_3d;
struct HXL3_freedom_status;
struct HXL3_pla_3d;
struct HXL3_sph_3d;

// An infinite cylinder.
//
// Where a meeting has two points, the choice record chooses between them, else the incoming value of `point`;
// the chosen one overwrites it.
struct HXL3_cyl_3d {
  HXL3_ray_3d axis;
  double radius = 0.0;

  HXL3_cyl_3d() = default;
  HXL3_cyl_3d(const HXL3_ray_3d& line, double cylinder_radius) : axis(line), radius(cylinder_radius) {}
  explicit HXL3_cyl_3d(const HXL3_geometry& source);

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::cylinder; }
  const HXL3_vec_3d* vec() const { return &axis.point; }
  const HXL3_ray_3d* ray() const { return &axis; }
  const HXL3_dir_3d* dir() const { return &axis.direction; }

  // --- Nearest places ---

  HXL3_vec_3d project(const HXL3_vec_3d& point) const;
  // See HXL3_geo_3d.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- Meetings ---

  HXL3_meeting intersect_line(HXL3_vec_3d& point, const HXL3_ray_3d& line,
                              const HXL3_freedom_status* choice = nullptr) const;
  HXL3_meeting intersect_sphere(HXL3_vec_3d& point, const HXL3_sph_3d& sphere,
                                const HXL3_freedom_status* choice = nullptr) const;
  // The rulings in a plane that is parallel to the axis.
  HXL3_meeting intersect_plane(HXL3_ray_3d& first, HXL3_ray_3d& second, const HXL3_pla_3d& plane) const;
  // The rulings shared with a parallel cylinder. The first is on the right, seen from this axis with its
  // direction upwards.
  HXL3_meeting intersect_cylinder(HXL3_ray_3d& first, HXL3_ray_3d& second, const HXL3_cyl_3d& other) const;
  // The circle cut by a sphere around a point of the axis; of the two, the one further along the axis unless
  // the choice record says otherwise.
  HXL3_meeting sphere_section(HXL3_cir_3d& circle, const HXL3_sph_3d& sphere,
                              const HXL3_freedom_status* choice = nullptr) const;

  // --- Mirror images and incidence ---

  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
  bool equals(const HXL3_cyl_3d& other) const;
  bool contains_point(const HXL3_vec_3d& point) const;
};
