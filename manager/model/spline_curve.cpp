/*
 * Holds a spline's control points, basis and parameter interval together and evaluates the curve
 * from them. set_shape rebuilds the interval from the basis and so drops an earlier join, which
 * means join_ends has to be called after it. output_to_application moves the stored points along
 * with the geometry.
 */
#include "model/spline_curve.h"

#include <array>
#include <utility>

void HXL3_spline_curve::set_shape(HXL3_bs_curve shape, bool is_periodic) {
  shape_ = std::move(shape);
  is_periodic_ = is_periodic;
  const HXL3_bs_basis& basis = shape_.basis();
  interval_ = {{basis.low(), basis.high(), is_periodic}, basis.repeated_knots(basis.degree)};
}

void HXL3_spline_curve::join_ends() {
  const HXL3_parameter_range range = interval_.range();
  const HXL3_curve_evaluation low = source_curve(range.low, HXL3_DS_UPPER),
                              high = source_curve(range.high, HXL3_DS_LOWER);
  if (!is_periodic_ && coincident(low.point, high.point)) interval_.join_ends(low.first, high.first);
}

void HXL3_spline_curve::output_to_application() {
  // Taken before the base class reports, so that the points below move by the motion as it stood
  // then.
  const HXL3_transform_3d motion = current_transform();
  HXL3_geometry::output_to_application();
  if (motion.is_identity(HXL3_strict)) return;
  std::vector<HXL3_vec_3d> points = shape_.points();
  for (HXL3_vec_3d& point : points) point = motion.apply_to_point(point);
  shape_.set_points(std::move(points));
}

void HXL3_spline_curve::evaluate_source(double t, HXL3_discontinuity_side side,
                                        std::span<HXL3_vec_3d> values) const {
  const HXL3_parameter_range range{shape_.basis().low(), shape_.basis().high(), is_periodic_};
  t = HXL3_clamp_or_wrap_parameter(range, t);
  // At the seam, the side below belongs to the end of the range: for 0 to 1, t = 0 from below is
  // evaluated at 1.
  if (range.periodic && side == HXL3_DS_LOWER && t == range.low) t = range.high;
  shape_.evaluate(t, side, values);
}

HXL3_curve_evaluation HXL3_spline_curve::source_curve(double t, HXL3_discontinuity_side side) const {
  std::array<HXL3_vec_3d, 3> at;
  // A periodic curve needs no question to the interval, because evaluate_source wraps t itself.
  evaluate_source(is_periodic_ ? t : interval_.question_for(t, side).t, side, at);
  return {at[0], at[1], at[2]};
}
