/*
 * Keeps the discontinuities of a curve or surface within a parameter range, and answers at which
 * one a parameter lies and how far a step can go before it meets one. Values are wrapped or
 * clamped on entry, and question_for and step_to_discontinuity do the same with the parameter they
 * are asked about, so both can be compared directly. The geometry methods at the end pass their
 * steps on to these records.
 */
#include "model/parameter_interval.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "model/geometry.h"

namespace {

constexpr double crosses_none = 2.0;

}  // namespace

HXL3_parameter_interval::HXL3_parameter_interval(const HXL3_parameter_range& range,
                                                 std::vector<double> discontinuities)
    : range_(range) {
  set_discontinuities(std::move(discontinuities));
}

void HXL3_parameter_interval::set_discontinuities(std::vector<double> values) {
  values_ = std::move(values);
  // The corner comes last, so that the indices of the source's own values stay as they are.
  if (has_corner_at_ends_) values_.push_back(range_.low);
  for (double& value : values_) value = HXL3_clamp_or_wrap_parameter(range_, value);
}

void HXL3_parameter_interval::join_ends(const HXL3_vec_3d& low, const HXL3_vec_3d& high) {
  range_.periodic = true;
  has_corner_at_ends_ = distance(low, high) > 1e-6 * length(low);
  if (has_corner_at_ends_) values_.push_back(range_.low);
}

std::optional<int> HXL3_parameter_interval::find_value(double t) const {
  const auto is_at = [this, t](double value) {
    // With a periodic range from 0 to 10, a value at 10 and t at 0 have a gap of 10, which counts
    // as 0.
    const double gap = std::abs(value - t);
    return std::min(gap, range_.periodic ? std::abs(range_.length() - gap) : gap) < range_.tolerance();
  };
  const auto found = std::ranges::find_if(values_, is_at);
  if (found == values_.end()) return std::nullopt;
  return static_cast<int>(found - values_.begin());
}

HXL3_parameter_interval::question HXL3_parameter_interval::question_for(double t,
                                                                        HXL3_discontinuity_side side) const {
  t = HXL3_clamp_or_wrap_parameter(range_, t);
  const int n_known = count() - has_corner_at_ends_;
  const auto found = find_value(t);
  // With three values of the source and a corner, n_known is 3. Index 3 is the corner, which the
  // source doesn't know, so t selects the end of the range on the wanted side instead.
  if (found && *found < n_known) return {t, *found, side};
  if (found) t = side == HXL3_DS_LOWER ? range_.high : range_.low;
  return {t, n_known, HXL3_DS_NO_DISCONTINUITY};
}

double HXL3_parameter_interval::step_to_discontinuity(double t, double step,
                                                      HXL3_discontinuity_side side) const {
  t = HXL3_clamp_or_wrap_parameter(range_, t);
  // A discontinuity at t lies ahead of its lower side, and behind its upper side.
  const double shift = (side == HXL3_DS_LOWER ? 2.0 : -2.0) * range_.tolerance();
  double nearest = crosses_none;
  for (const double value : values_) {
    double distance = value + shift - t;
    // In a periodic range from 0 to 10, with t = 9 and a step of 2, a value at 0.5 seems to be 8.5
    // behind. Adding the length puts it 1.5 ahead, at a fraction of 0.75.
    if (range_.periodic && distance * step < 0.0) distance += std::copysign(range_.length(), step);
    // A step of 0 crosses nothing, so the division below isn't reached with it.
    const bool is_crossed = distance * step > 0.0 && std::abs(distance) < std::abs(step);
    if (is_crossed) nearest = std::min(nearest, std::max(0.0, (distance - shift) / step));
  }
  return nearest;
}

// --- HXL3_geometry ---

double HXL3_geometry::curve_step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const {
  const HXL3_parameter_interval* interval = discontinuity_record();
  return interval ? interval->step_to_discontinuity(t, step, side) : crosses_none;
}

double HXL3_geometry::surface_step_to_discontinuity(double u, double v, double du, double dv,
                                                    HXL3_discontinuity_side side_u,
                                                    HXL3_discontinuity_side side_v) const {
  const HXL3_parameter_interval* along_u = discontinuity_record_u();
  const HXL3_parameter_interval* along_v = discontinuity_record_v();
  return std::min(along_u ? along_u->step_to_discontinuity(u, du, side_u) : crosses_none,
                  along_v ? along_v->step_to_discontinuity(v, dv, side_v) : crosses_none);
}
