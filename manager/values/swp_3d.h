#pragma once

#include <optional>

#include "interface/enumerations.h"
#include "values/curve_tangent.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"
#include "values/ray_3d.h"

class HXL3_geo_3d;
class HXL3_geometry;
class HXL3_help_point;

// The surface of a profile curve that is extruded along a direction, to infinity both ways. Its straight
// lines are called rulings. The parameter is that of the profile. The geometry must outlive the value.
struct HXL3_swp_3d {
  const HXL3_geometry* geometry = nullptr;
  HXL3_dir_3d direction;

  HXL3_swp_3d() = default;
  explicit HXL3_swp_3d(const HXL3_geometry& source);

  static constexpr HXL3_g_node_type solve_type() { return HXL3_g_node_type::sweep_surface; }
  const HXL3_swp_3d* swp() const { return this; }
  const HXL3_dir_3d* dir() const { return &direction; }

  // --- The profile ---

  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_parameter_range parameter_range() const;
  HXL3_ray_3d ruling(double t) const { return {evaluate(t).point, direction}; }
  bool has_normal(double t) const;  // false where the profile is parallel to the direction
  // One of a few samples of the profile that doesn't coincide with its start, if any.
  HXL3_vec_3d reference_point() const;
  // The second derivative of the profile. On a straight segment, it is interpolated between the closest
  // curved points on both sides. None when there are none.
  std::optional<HXL3_vec_3d> curvature_vector(double t) const;

  // --- Closest points ---

  // There is no closed form for either.
  static HXL3_vec_3d project(const HXL3_vec_3d&) { return {0.0, 0.0, 0.0}; }
  static bool pair_solve_2(HXL3_vec_3d&, HXL3_vec_3d&, const HXL3_geo_3d&) { return false; }
};
