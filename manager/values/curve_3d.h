/*
 * Describes curves whose points come from a geometry that they refer to but don't own. The base
 * forwards evaluation to that geometry. The derived types share this and report a different solve
 * type, by which the pairing in curve_pairing.cpp picks its equations. An ellipse also carries its
 * plane, axis and radii.
 */
#pragma once

#include "interface/enumerations.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;

// A curve that is given by evaluation at a parameter. Its geometry must outlive the value.
struct HXL3_par_3d {
  // Null after default construction. Evaluation and the parameter range read through it without a
  // test, so it has to be set before them.
  const HXL3_geometry* geometry = nullptr;

  HXL3_par_3d() = default;
  explicit HXL3_par_3d(const HXL3_geometry& source) : geometry(&source) {}

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::parametric_curve; }

  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_parameter_range parameter_range() const;
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const;

  // There is no closed form for either.
  static HXL3_vec_3d project(const HXL3_vec_3d&) { return {0.0, 0.0, 0.0}; }
  static bool pair_solve_2(HXL3_vec_3d&, HXL3_vec_3d&, const HXL3_geo_3d&) { return false; }
};

struct HXL3_spl_3d : HXL3_par_3d {
  using HXL3_par_3d::HXL3_par_3d;

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::spline_curve; }
};

struct HXL3_ell_3d : HXL3_par_3d {
  HXL3_pla_3d plane;       // through the centre
  HXL3_ray_3d major_axis;  // from the centre
  double major_radius = 0.0;
  double minor_radius = 0.0;

  HXL3_ell_3d() = default;
  explicit HXL3_ell_3d(const HXL3_geometry& source);
  // Leaves the geometry null: such an ellipse is described by its plane, axis and radii alone.
  HXL3_ell_3d(const HXL3_pla_3d& ellipse_plane, const HXL3_ray_3d& major, double major_size,
              double minor_size)
      : plane(ellipse_plane), major_axis(major), major_radius(major_size), minor_radius(minor_size) {}

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::ellipse; }
  const HXL3_vec_3d* vec() const { return &plane.point; }
  const HXL3_pla_3d* pla() const { return &plane; }
  const HXL3_dir_3d* dir() const { return &plane.normal; }

  // A reflection keeps lengths, so the radii carry over. The result has no geometry, since the
  // source describes the curve before the reflection.
  HXL3_ell_3d reflect(const HXL3_pla_3d& mirror) const {
    return {plane.reflect(mirror), major_axis.reflect(mirror), major_radius, minor_radius};
  }
};
