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

bool HXL3_swp_3d::profile_tangent(HXL3_curve_tangent& result, double t, HXL3_discontinuity_side side) const {
  const HXL3_curve_tangent at = evaluate_tangent(*this, t, side);
  HXL3_dir_3d normal;
  if (HXL3_is_zero_angle(unit_normal(at.tangent, direction, normal))) return false;
  result = at;
  return true;
}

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

// --- Straight stretches of the profile ---

bool HXL3_swp_3d::is_negligible(const HXL3_vec_3d& second_derivative) const {
  const double size = parameter_range().length();
  return length(second_derivative) < HXL3_angular_resolution() / (size * size);
}

bool HXL3_swp_3d::next_curved_parameter(double& curved, double t, double step) const {
  constexpr int finest = 10000;
  const HXL3_parameter_range range = parameter_range();
  const double size = range.length();
  const auto is_straight = [this](double at) { return is_negligible(evaluate(at).second); };

  const auto end_of_stretch = [&](double straight, double beyond) {
    const double tolerance = range.tolerance();
    while (std::abs(beyond - straight) > tolerance) {
      const double middle = (straight + beyond) / 2.0;
      (is_straight(middle) ? straight : beyond) = middle;
    }
    return beyond;
  };

  // A periodic profile is searched once around, then with finer strides for an arc that was stepped over.
  double at = t;
  int strides = std::max(1, static_cast<int>(std::min<double>(finest, std::ceil(size / std::abs(step)))));
  while (true) {
    const double stride = std::copysign(size / strides, step);
    for (int k = 0; k <= strides; ++k) {
      at += stride;
      if (!is_straight(at)) {
        curved = end_of_stretch(at - stride, at);
        return true;
      }
      if (!range.periodic && (at < range.low || at > range.high)) {
        curved = at < range.low ? range.low : range.high;
        return false;
      }
    }
    if (strides == finest) return false;
    strides = std::min(10 * strides, finest);
  }
}

bool HXL3_swp_3d::curvature_vector(HXL3_vec_3d& curvature, double t) const {
  const HXL3_globals& settings = HXL3_current_globals();
  const double size = parameter_range().length();
  const double next_to = 10.0 * parameter_range().tolerance();
  const HXL3_vec_3d after = evaluate(t + next_to).second;
  const HXL3_vec_3d before = evaluate(t - next_to).second;
  if (!is_negligible(after) && !is_negligible(before)) {
    const HXL3_vec_3d both = after + before;
    curvature = is_negligible(both) ? after / 2.0 : both;  // they cancel at an inflection
    return true;
  }

  double t1, t2;
  if (!next_curved_parameter(t1, t, 0.1 * size) || !next_curved_parameter(t2, t, -0.1 * size)) return false;
  const HXL3_curve_evaluation ahead = evaluate(t1);
  const HXL3_curve_evaluation behind = evaluate(t2);
  curvature = ahead.second;
  const HXL3_vec_3d chord = ahead.point - behind.point;
  HXL3_dir_3d normal;
  if (length(chord) < settings.linear_resolution ||
      unit_normal(unit(chord), direction, normal) < HXL3_singular ||
      dot(normal, ahead.second) * dot(normal, behind.second) < 0.0)
    return true;

  // Both ends bend to one side: the stretch passes for an arc about a far centre.
  if (dot(normal, ahead.second) < 0.0) normal = -normal;
  const double far = 0.5 * settings.numeric_length_tolerance / HXL3_singular;
  const HXL3_vec_3d centre = (ahead.point + behind.point) / 2.0 + far * normal;
  const double fraction = (t - t2) / (t1 - t2);
  const double bend = std::lerp(length(behind.second), length(ahead.second), fraction);
  curvature = bend * unit(behind.point + fraction * chord - centre);
  return true;
}
