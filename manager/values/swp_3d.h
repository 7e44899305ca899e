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

// The normal of a surface that is swept along a direction, and the direction across the sweep in its tangent
// plane.
struct HXL3_sweep_frame {
  HXL3_dir_3d normal;
  HXL3_dir_3d across;
  // How the two change along the profile, taken before they were brought to unit length.
  HXL3_vec_3d normal_change;
  HXL3_vec_3d across_change;
};

// The frame where the profile's unit tangent is `tangent`; false when that runs along the sweep.
bool HXL3_sweep_normal_frame(HXL3_sweep_frame& frame, const HXL3_dir_3d& tangent,
                             const HXL3_dir_3d& sweep_direction, const HXL3_vec_3d& tangent_change = {});

// The surface that a profile curve leaves when it is swept along a direction, endlessly both ways. Each point
// of the profile leaves a straight line on it, a ruling.
//
// The parameter of the value is that of the profile. The geometry evaluates it and outlives the value.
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
  // Both are false where the profile runs along the sweep direction.
  bool surface_frame(HXL3_sweep_frame& frame, double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  // The start of the profile, or the next of a few sample points that doesn't coincide with it.
  HXL3_vec_3d reference_point(bool away_from_start = false) const;

  // --- Nearest places ---

  // There is no closed form for either.
  static HXL3_vec_3d project(const HXL3_vec_3d&) { return {0.0, 0.0, 0.0}; }
  static bool pair_solve_2(HXL3_vec_3d&, HXL3_vec_3d&, const HXL3_geo_3d&) { return false; }
};
