#include "values/closest_pair_descent.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/globals.h"
#include "foundation/thresholds.h"

namespace {

// Factors of the damping after a step that fails, and after one that succeeds. In the tests of `numeric`, 1.5
// instead of 8 takes a third more evaluations, and from 3 to 100 their number changes by 6 %.
constexpr double more_damping = 8.0, less_damping = 0.1;
// Of the size. A descent ends when a shorter step comes no closer. With 1e-6, the gap at a rounded corner is
// off its normal by 4e-4; with 1e-12, there are a tenth more evaluations.
constexpr double short_step = 1e-9;

// The sum of a geometric series of steps, in lengths of the last one. 0 for ratios from which Newton's method
// converges by itself, or doesn't converge.
double remaining_steps(double ratio) { return ratio > 0.1 && ratio < 1.0 ? ratio / (1.0 - ratio) : 0.0; }

}  // namespace

HXL3_closest_pair_search::descent::descent(const HXL3_closest_pair_search& search, const cell_pair& from,
                                           const HXL3_vec_3d& shift)
    : search_(search), shift_(shift) {
  std::array<HXL3_surface_evaluation, 2> there;
  for (const int end : {0, 1}) {
    if (!from.cells[end]) continue;
    const cell& within = *from.cells[end];
    there[end] = shape(end).moved(within.middle);
    for (int i = 0; i < count(end); ++i) {
      on_[count_] = within.on[i];
      half_width_[count_] = within.half_width[i];
      at_[count_++] = within.at[i];
    }
  }
  region_centre_ = at_;
  set_state(there, now_);
}

void HXL3_closest_pair_search::descent::run_locally() {
  is_region_moving_ = true;
  run({.points = {}, .gap = {}, .distance = std::numeric_limits<double>::infinity()});
}

bool HXL3_closest_pair_search::descent::run(const result& closest) {
  constexpr int most_steps = 100, most_border_steps = 2;
  double damping = 0.0, last_length = 0.0;
  int border_steps = 0;
  const auto damp = [&] { damping = std::max(least_damping(), more_damping * damping); };
  leave_maximum();
  for (; steps_ < most_steps && !is_contact(now_.gap_length) && damping < 1e12; ++steps_) {
    if (is_region_moving_) region_centre_ = at_;
    is_confined_ = is_region_moving_ || now_.gap_length >= closest.distance;
    border_steps = leaves_region() ? border_steps + 1 : 0;
    if (border_steps > most_border_steps) return false;
    numbers next = at_;
    if (!take_step(damping, next)) {
      damp();
      continue;
    }
    if (steps_ > 0 && is_confined_ && !is_region_moving_ && is_near(closest, next)) return false;
    const double length_now = step_length(next),
                 size = now_.gap_length + std::max(length(now_.points[0]), length(now_.points[1]));
    if (length_now <= 1e-15 * size) return true;
    state there;
    evaluate(next, there);
    // Towards a degenerate minimum, where the second derivatives vanish too, convergence is only linear. The
    // series of steps is extrapolated.
    const double remaining = remaining_steps(length_now / last_length);
    last_length = length_now;
    if (damping == 0.0 && remaining > 1.0 && there.gap_length < now_.gap_length) {
      numbers beyond = next;
      for (int k = 0; k < count_; ++k) beyond[k] = clamped(k, next[k] + remaining * (next[k] - at_[k]));
      state farther;
      evaluate(beyond, farther);
      if (farther.gap_length < there.gap_length) {
        next = beyond;
        there = farther;
        last_length = 0.0;
      }
    }
    if (there.gap_length < now_.gap_length) {
      at_ = next;
      now_ = there;
      damping = damping > least_damping() ? less_damping * damping : 0.0;
    } else if (length_now < short_step * size) {
      return true;
    } else {
      damp();
    }
  }
  return true;
}

HXL3_closest_pair_search::result HXL3_closest_pair_search::descent::answer() const {
  result found{.points = {}, .gap = now_.gap, .distance = now_.gap_length};
  int first = 0;
  for (const int end : {0, 1}) {
    found.points[end].point = now_.points[end];
    for (int i = 0; i < count(end); ++i) found.points[end].at[i] = at_[first++];
  }
  return found;
}

void HXL3_closest_pair_search::descent::evaluate(const numbers& at, state& s) const {
  std::array<HXL3_surface_evaluation, 2> there;
  int first = 0;
  for (const int end : {0, 1}) {
    if (end != search_.cone_end_)
      there[end] = shape(end).evaluate({at[first], at[first + 1]}, {on_[first], on_[first + 1]});
    first += count(end);
  }
  set_state(there, s);
}

void HXL3_closest_pair_search::descent::set_state(const std::array<HXL3_surface_evaluation, 2>& there,
                                                  state& s) const {
  const HXL3_free_directions& free = *search_.free_;
  int first = 0;
  for (const int end : {0, 1}) {
    const int n = count(end);
    const HXL3_surface_evaluation& e = there[end];
    const double sign = end == 0 ? -1.0 : 1.0;
    s.points[end] = e.point;
    if (n > 0) {
      s.derivatives[first] = sign * free.perpendicular_part(e.u);
      s.second_derivatives[first][first] = sign * e.uu;
    }
    if (n > 1) {
      s.derivatives[first + 1] = sign * free.perpendicular_part(e.v);
      s.second_derivatives[first + 1][first + 1] = sign * e.vv;
      s.second_derivatives[first + 1][first] = sign * e.uv;
    }
    first += n;
  }
  s.points[1] += shift_;
  s.total_derivatives = s.derivatives;
  if (const int cone = search_.cone_end_; cone >= 0) {
    const HXL3_infinite_cone::closest_point closest = search_.closest_on_cone(s.points[1 - cone], shift_);
    s.points[cone] = closest.point;
    for (HXL3_vec_3d& each : s.total_derivatives) each = closest.gap_derivative(each);
  }
  s.gap = free.perpendicular_part(s.points[1] - s.points[0]);
  s.gap_length = length(s.gap);
}

bool HXL3_closest_pair_search::descent::is_near(const result& other, const numbers& at) const {
  constexpr double near = 0.2;  // in half widths of the cells
  int k = 0;
  for (const int end : {0, 1})
    for (int i = 0; i < count(end); ++i, ++k) {
      const double there = other.points[end].at[i];
      // At a discontinuity, the other descent may have ended in another interval.
      const bool is_at_discontinuity =
          !on_[k]->is_periodic && (there <= on_[k]->low || there >= on_[k]->high);
      double offset = there - at[k];
      if (on_[k]->is_periodic) offset = std::remainder(offset, on_[k]->high - on_[k]->low);
      if (is_at_discontinuity || std::abs(offset) > near * half_width_[k]) return false;
    }
  return true;
}

double HXL3_closest_pair_search::descent::step_length(const numbers& next) const {
  double longest = 0.0;
  for (int k = 0; k < count_; ++k)
    longest = std::max(longest, std::abs(next[k] - at_[k]) * length(now_.derivatives[k]));
  return longest;
}

bool HXL3_closest_pair_search::descent::descends_beyond(int k, double low, double high) const {
  return (at_[k] <= low && gradient(k) >= 0.0) || (at_[k] >= high && gradient(k) <= 0.0);
}

bool HXL3_closest_pair_search::descent::is_at_region_border(int k) const {
  return is_confined_ && descends_beyond(k, region_centre_[k] - region_size * half_width_[k],
                                         region_centre_[k] + region_size * half_width_[k]);
}

bool HXL3_closest_pair_search::descent::leaves_region() const {
  for (int k = 0; k < count_; ++k)
    if (is_at_region_border(k) && !is_at_end(k)) return true;
  return false;
}

// Into the region, and into the interval.
double HXL3_closest_pair_search::descent::clamped(int k, double t) const {
  if (is_confined_)
    t = std::clamp(t, region_centre_[k] - region_size * half_width_[k],
                   region_centre_[k] + region_size * half_width_[k]);
  return on_[k]->is_periodic ? t : std::clamp(t, on_[k]->low, on_[k]->high);
}

// The gradient vanishes at a maximum or saddle, too. From there, the start is perturbed.
void HXL3_closest_pair_search::descent::leave_maximum() {
  numbers next = at_;
  double steepest = 0.0;
  for (int k = 0; k < count_; ++k)
    if (const double speed = length(now_.derivatives[k]); speed > 0.0)
      steepest = std::max(steepest, std::abs(gradient(k)) / speed);
  if (steepest > 1e-6 * now_.gap_length || take_step(0.0, next)) return;
  constexpr numbers perturbation{0.31, -0.23, 0.19, -0.29};  // in half widths
  for (int k = 0; k < count_; ++k) at_[k] = clamped(k, at_[k] + perturbation[k] * half_width_[k]);
  evaluate(at_, now_);
}

// In proportion to the curvature term of the Hessian, which can make it indefinite.
double HXL3_closest_pair_search::descent::least_damping() const {
  double most_curved = 1e-9;
  for (int k = 0; k < count_; ++k) {
    const double square = dot(now_.derivatives[k], now_.derivatives[k]);
    if (square > 0.0)
      most_curved = std::max(most_curved, now_.gap_length * length(now_.second_derivatives[k][k]) / square);
  }
  return 0.1 * std::min(most_curved, 1.0);
}

// A Newton step by Cholesky's method. False where the Hessian isn't positive definite. Parameters that would
// leave their range or region are fixed.
bool HXL3_closest_pair_search::descent::take_step(double damping, numbers& next) const {
  std::array<int, most> free{};
  std::array<double, most> speed{};
  int n = 0;
  for (int k = 0; k < count_; ++k) {
    speed[n] = length(now_.derivatives[k]);
    if (!is_at_end(k) && !is_at_region_border(k) && speed[n] > HXL3_singular) free[n++] = k;
  }
  double h[most][most] = {}, step[most] = {};
  for (int i = 0; i < n; ++i) {
    const HXL3_vec_3d& derivative = now_.derivatives[free[i]];
    step[i] = -dot(now_.gap, derivative) / speed[i];
    for (int k = 0; k <= i; ++k)
      h[i][k] = (dot(derivative, now_.total_derivatives[free[k]]) +
                 dot(now_.gap, now_.second_derivatives[free[i]][free[k]])) /
                (speed[i] * speed[k]);
    h[i][i] += damping;
    for (int k = 0; k <= i; ++k) {
      for (int m = 0; m < k; ++m) h[i][k] -= h[i][m] * h[k][m];
      if (i == k && !(h[i][i] > HXL3_relative_rounding)) return false;
      h[i][k] = i == k ? std::sqrt(h[i][i]) : h[i][k] / h[k][k];
    }
    for (int k = 0; k < i; ++k) step[i] -= h[i][k] * step[k];
    step[i] /= h[i][i];
  }
  for (int i = n - 1; i >= 0; --i) {
    for (int k = i + 1; k < n; ++k) step[i] -= h[k][i] * step[k];
    step[i] /= h[i][i];
    const int k = free[i];
    next[k] = clamped(k, next[k] + step[i] / speed[i]);
  }
  return true;
}
