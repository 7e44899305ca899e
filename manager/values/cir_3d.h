#pragma once

#include <array>

#include "interface/enumerations.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"
#include "values/ray_3d.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;
struct HXL3_cyl_3d;
struct HXL3_pla_3d;
struct HXL3_sph_3d;

// A circle: its centre and axis, its radius, and the frame in its plane that says where the parameter starts.
struct HXL3_cir_3d {
  const HXL3_geometry* geometry = nullptr;  // from which it was constructed, if any
  HXL3_ray_3d axis;
  HXL3_dir_3d e1 = HXL3_dir_3d::x_axis();  // from the centre to the point at parameter 0,
  HXL3_dir_3d e2 = HXL3_dir_3d::y_axis();  // and to the one at π/2; e1 × e2 is the axis
  double radius = 0.0;

  HXL3_cir_3d() = default;
  HXL3_cir_3d(const HXL3_vec_3d& centre, const HXL3_dir_3d& direction, double circle_radius);
  HXL3_cir_3d(const HXL3_ray_3d& line, double circle_radius)
      : HXL3_cir_3d(line.point, line.direction, circle_radius) {}
  HXL3_cir_3d(const HXL3_ray_3d& line, double circle_radius, const HXL3_dir_3d& first,
              const HXL3_dir_3d& second);
  explicit HXL3_cir_3d(const HXL3_geometry& source);

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::circle; }
  const HXL3_vec_3d* vec() const { return &axis.point; }
  const HXL3_ray_3d* ray() const { return &axis; }
  const HXL3_cir_3d* cir() const { return this; }
  const HXL3_dir_3d* dir() const { return &axis.direction; }

  // --- Closest points ---

  // False when `point` lies on the axis, so that all points of the circle are equally close.
  bool closest_point(HXL3_vec_3d& on_circle, const HXL3_vec_3d& point) const;
  HXL3_vec_3d project(const HXL3_vec_3d& point) const;
  double distance_to_point(const HXL3_vec_3d& point) const;
  HXL3_vec_3d closest_to_line(const HXL3_ray_3d& line) const;
  HXL3_vec_3d farthest_from_line(const HXL3_ray_3d& line) const;
  // All points where the distance to the line is stationary: the closest, the farthest, and on a circle
  // around the line two more. Returns their number.
  int stationary_to_line(std::array<HXL3_vec_3d, 4>& points, const HXL3_ray_3d& line) const;
  // The closest pair of points with parallel tangents, on this circle and a line or another circle. False
  // when there is none.
  bool parallel_tangent_pair(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // See HXL3_geo_3d.
  bool pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                  HXL3_help_point& on_this, HXL3_help_point& on_other) const;
  bool pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const;

  // --- By parameter ---

  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_parameter_range parameter_range() const;
  double angle_of(const HXL3_vec_3d& point) const;  // in [0, 2π)
  // The tangent in the sense of decreasing parameters. False when the help point isn't on the circle.
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const;

  // --- Mirror images and incidence ---

  HXL3_cir_3d reflect(const HXL3_pla_3d& mirror) const;
  bool is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const;
  bool equals(const HXL3_cir_3d& other) const;
  bool lies_in_plane(const HXL3_pla_3d& plane) const;
  bool lies_on_cylinder(const HXL3_cyl_3d& cylinder) const;
  bool lies_on_sphere(const HXL3_sph_3d& sphere) const;
  bool contains_point(const HXL3_vec_3d& point) const;
};
