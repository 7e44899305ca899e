#pragma once

#include "interface/enumerations.h"
#include "values/cir_3d.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;
struct HXL3_pla_3d;

// A surface that is given by evaluation at (u, v). Its geometry must outlive the value.
struct HXL3_sur_3d {
  const HXL3_geometry* geometry = nullptr;

  HXL3_sur_3d() = default;
  explicit HXL3_sur_3d(const HXL3_geometry& source) : geometry(&source) {}

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::parametric_surface; }
  const HXL3_sur_3d* sur() const { return this; }

  HXL3_surface_evaluation evaluate_surface(double u, double v, HXL3_discontinuity_side side_u = HXL3_DS_UPPER,
                                           HXL3_discontinuity_side side_v = HXL3_DS_UPPER) const;
  void surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const;

  // There is no closed form for either.
  static HXL3_vec_3d project(const HXL3_vec_3d&) { return {0.0, 0.0, 0.0}; }
  static bool pair_solve_2(HXL3_vec_3d&, HXL3_vec_3d&, const HXL3_geo_3d&) { return false; }
};

// A torus and a cone are solved as parametric surfaces, and have their own data for closed forms.
struct HXL3_tor_3d : HXL3_sur_3d {
  HXL3_cir_3d circle;  // in the middle of the tube
  double minor_radius = 0.0;

  HXL3_tor_3d() = default;
  explicit HXL3_tor_3d(const HXL3_geometry& source);
  HXL3_tor_3d(const HXL3_cir_3d& centre_circle, double tube_radius)
      : circle(centre_circle), minor_radius(tube_radius) {}

  static constexpr HXL3_g_node_type g_type() { return HXL3_g_node_type::torus; }
  const HXL3_vec_3d* vec() const { return circle.vec(); }
  const HXL3_ray_3d* ray() const { return circle.ray(); }
  const HXL3_cir_3d* cir() const { return &circle; }
  const HXL3_dir_3d* dir() const { return circle.dir(); }

  HXL3_tor_3d reflect(const HXL3_pla_3d& mirror) const { return {circle.reflect(mirror), minor_radius}; }
};

struct HXL3_cone_3d : HXL3_sur_3d {
  HXL3_cir_3d circle;      // the section at the base point
  double sin_alpha = 0.0;  // of the half angle; the cone widens along the axis
  double cos_alpha = 1.0;

  HXL3_cone_3d() = default;
  explicit HXL3_cone_3d(const HXL3_geometry& source);
  HXL3_cone_3d(const HXL3_cir_3d& base, double half_angle_sine, double half_angle_cosine)
      : circle(base), sin_alpha(half_angle_sine), cos_alpha(half_angle_cosine) {}

  static constexpr HXL3_g_node_type g_type() { return HXL3_g_node_type::cone; }
  const HXL3_vec_3d* vec() const { return circle.vec(); }
  const HXL3_ray_3d* ray() const { return circle.ray(); }
  const HXL3_dir_3d* dir() const { return circle.dir(); }

  HXL3_vec_3d apex() const {
    return circle.axis.point - circle.radius * cos_alpha / sin_alpha * circle.axis.direction;
  }
  HXL3_cone_3d reflect(const HXL3_pla_3d& mirror) const {
    return {circle.reflect(mirror), sin_alpha, cos_alpha};
  }
};
