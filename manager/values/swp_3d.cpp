/*
 * Answers questions about the profile by evaluating the geometry that the sweep refers to.
 */
#include "values/swp_3d.h"

#include "model/geometry.h"

// --- The profile ---

HXL3_swp_3d::HXL3_swp_3d(const HXL3_geometry& source) : geometry(&source), direction(source.direction()) {}

HXL3_curve_evaluation HXL3_swp_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  return geometry->evaluate(t, side);
}

HXL3_parameter_range HXL3_swp_3d::parameter_range() const { return geometry->parameter_limits(); }

bool HXL3_swp_3d::has_normal(double t) const {
  HXL3_dir_3d normal;
  return !HXL3_is_zero_angle(unit_normal(evaluate_tangent(*this, t).tangent, direction, normal));
}

HXL3_vec_3d HXL3_swp_3d::reference_point() const {
  const HXL3_parameter_range range = parameter_range();
  const HXL3_vec_3d start = evaluate(range.low).point;
  HXL3_vec_3d point = start;
  // Samples at 1/12 to 9/12 of the range stay clear of the end, where a closed profile is back at
  // its start. If all coincide with it, the last one is returned.
  for (int k = 1; k <= 9 && coincident(point, start); ++k)
    point = evaluate(range.low + k / 12.0 * range.length()).point;
  return point;
}
