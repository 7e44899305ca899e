#include "values/swp_3d.h"

#include <algorithm>
#include <cmath>

#include "model/geometry.h"

bool HXL3_sweep_normal_frame(HXL3_sweep_frame& frame, const HXL3_dir_3d& tangent,
                             const HXL3_dir_3d& sweep_direction, const HXL3_vec_3d& tangent_change) {
  HXL3_dir_3d normal;
  if (HXL3_is_zero_angle(unit_normal(tangent, sweep_direction, normal))) return false;
  frame.normal = normal;
  frame.across = unit(cross(sweep_direction, normal));
  frame.normal_change = cross(tangent_change, sweep_direction);
  frame.across_change = tangent_change - dot(tangent_change, sweep_direction) * sweep_direction;
  return true;
}

// --- The profile ---

HXL3_swp_3d::HXL3_swp_3d(const HXL3_geometry& source) : geometry(&source), direction(source.direction()) {}

HXL3_curve_evaluation HXL3_swp_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  return geometry->evaluate(t, side);
}

HXL3_parameter_range HXL3_swp_3d::parameter_range() const { return geometry->parameter_limits(); }

bool HXL3_swp_3d::surface_frame(HXL3_sweep_frame& frame, double t, HXL3_discontinuity_side side) const {
  const HXL3_curve_tangent at = evaluate_tangent(*this, t, side);
  return HXL3_sweep_normal_frame(frame, at.tangent, direction, at.tangent_change);
}

HXL3_vec_3d HXL3_swp_3d::reference_point(bool away_from_start) const {
  const HXL3_parameter_range range = parameter_range();
  const HXL3_vec_3d start = evaluate(range.low).point;
  HXL3_vec_3d point = start;
  for (int k = 1; away_from_start && k <= 9 && coincident(point, start); ++k)
    point = evaluate(range.low + k / 12.0 * range.length()).point;
  return point;
}
