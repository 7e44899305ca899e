/*
 * Descends from a pair of cells to a local minimum of the distance between two places, by damped
 * Newton steps. The constructor starts in the middle of the cells; `run` then repeats take_step
 * and evaluate, accepts a step only if it brings the places closer, and `answer` reads the result.
 * The parameters of both ends are numbered in one row, the first end's before the second's, and
 * the arrays follow this order. `now_` has to belong to `at_`, so a change of one must renew the
 * other.
 */
#include "values/place_descent.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/globals.h"
#include "foundation/thresholds.h"

namespace {

// How many times the last step is still to come, when each is the same part of the one before. 0 when they
// don't get shorter, or are about to end by themselves.
double steps_to_come(double part) { return part > 0.1 && part < 1.0 ? part / (1.0 - part) : 0.0; }

}  // namespace

// A cell's middle comes with its evaluation, so `see` can fill the state directly.
HXL3_place_search::descent::descent(const HXL3_place_search& search, const start& from,
                                    const HXL3_vec_3d& shift)
    : search_(search), shift_(shift) {
  std::array<HXL3_surface_evaluation, 2> there;
  for (const int end : {0, 1}) {
    if (!from.cells[end]) continue;
    const cell& within = *from.cells[end];
    there[end] = place(end).moved(within.middle);
    for (int i = 0; i < count(end); ++i) {
      on_[count_] = within.on[i];
      half_[count_] = within.half[i];
      at_[count_++] = within.at[i];
    }
  }
  middle_ = at_;
  see(there, now_);
}

// The bounds move along with the place here: they limit the length of a step, not where the
// descent ends.
void HXL3_place_search::descent::walk() {
  walks_ = true;
  run({.places = {}, .gap = {}, .apart = std::numeric_limits<double>::infinity()});
}

// False means that the way keeps leading out of the cell, or arrives next to `nearest`. True also
// covers running out of steps or damping, so it doesn't promise convergence.
bool HXL3_place_search::descent::run(const result& nearest) {
  constexpr int most_steps = 100;
  double damping = 0.0, last_way = 0.0;
  int times_at_border = 0;
  // With a least damping of 0.1, failures give 0.1, 0.8 and 6.4; successes then give 0.64, 0.064
  // and 0, which is the plain Newton step again.
  const auto damp = [&] { damping = std::max(least_damping(), 8.0 * damping); };
  leave_top();
  for (; steps_ < most_steps && !is_touch(now_.apart) && damping < 1e12; ++steps_) {
    if (walks_) middle_ = at_;
    // A descent that is already closer than the nearest result may leave its cell.
    stays_ = walks_ || now_.apart >= nearest.apart;
    times_at_border = leads_out() ? times_at_border + 1 : 0;
    if (times_at_border > 2) return false;
    numbers next = at_;
    if (!take_step(damping, next)) {
      damp();
      continue;
    }
    if (steps_ > 0 && stays_ && !walks_ && is_next_to(nearest, next)) return false;
    // This has to precede the change of `at_`, because the lengths come from the derivatives
    // there. The size includes the coordinates, since their rounding grows with them.
    const double way = way_to(next),
                 size = now_.apart + std::max(length(now_.points[0]), length(now_.points[1]));
    if (way <= 1e-15 * size) return true;
    state there;
    evaluate(next, there);
    // Where they touch along more than their tangents, each step is the same part of the one before.
    const double to_come = steps_to_come(way / last_way);
    last_way = way;
    // After steps of 0.3 and 0.2, the part is 2/3, and (2/3) / (1/3) = 2 more such steps are tried
    // at once.
    if (damping == 0.0 && to_come > 1.0 && there.apart < now_.apart) {
      numbers beyond = next;
      for (int k = 0; k < count_; ++k) beyond[k] = confined(k, next[k] + to_come * (next[k] - at_[k]));
      state farther;
      evaluate(beyond, farther);
      if (farther.apart < there.apart) {
        next = beyond;
        there = farther;
        // The jump is no regular step. With 0, the next quotient is infinite and gives no steps to
        // come.
        last_way = 0.0;
      }
    }
    if (there.apart < now_.apart) {
      at_ = next;
      now_ = there;
      damping = damping > least_damping() ? 0.1 * damping : 0.0;
    } else if (way < 1e-9 * size) {
      // So short a step fails by rounding, and damping would only shorten it further.
      return true;
    } else {
      damp();
    }
  }
  return true;
}

HXL3_place_search::result HXL3_place_search::descent::answer() const {
  result found{.places = {}, .gap = now_.gap, .apart = now_.apart};
  int first = 0;
  for (const int end : {0, 1}) {
    // The second point includes the shift.
    found.places[end].point = now_.points[end];
    for (int i = 0; i < count(end); ++i) found.places[end].at[i] = at_[first++];
  }
  return found;
}

void HXL3_place_search::descent::evaluate(const numbers& at, state& s) const {
  std::array<HXL3_surface_evaluation, 2> there;
  int first = 0;
  for (const int end : {0, 1}) {
    if (end != search_.cone_end_)
      there[end] = place(end).evaluate({at[first], at[first + 1]}, {on_[first], on_[first + 1]});
    first += count(end);
  }
  see(there, s);
}

void HXL3_place_search::descent::see(const std::array<HXL3_surface_evaluation, 2>& there, state& s) const {
  const HXL3_free_directions& free = *search_.free_;
  int first = 0;
  for (const int end : {0, 1}) {
    const int n = count(end);
    const HXL3_surface_evaluation& e = there[end];
    // The gap runs from the first point to the second, so the first one's derivatives count
    // negatively.
    const double sign = end == 0 ? -1.0 : 1.0;
    s.points[end] = e.point;
    if (n > 0) {
      s.ways[first] = sign * free.across(e.u);
      s.bends[first][first] = sign * e.uu;
    }
    if (n > 1) {
      s.ways[first + 1] = sign * free.across(e.v);
      s.bends[first + 1][first + 1] = sign * e.vv;
      // Only the lower triangle is filled, which is all that take_step reads. Numbers of different
      // ends have no mixed derivative, as each moves only its own point.
      s.bends[first + 1][first] = sign * e.uv;
    }
    first += n;
  }
  s.points[1] += shift_;
  s.counted = s.ways;
  // This has to follow the shift, because the cone's place depends on where the other point
  // finally is.
  if (const int cone = search_.cone_end_; cone >= 0) {
    const HXL3_endless_cone::nearest_place nearest = search_.next_on_cone(s.points[1 - cone], shift_);
    s.points[cone] = nearest.point;
    for (HXL3_vec_3d& way : s.counted) way = nearest.counted(way);
  }
  s.gap = free.across(s.points[1] - s.points[0]);
  s.apart = length(s.gap);
}

bool HXL3_place_search::descent::is_next_to(const result& other, const numbers& at) const {
  constexpr double nearly = 0.2;  // of the halves of its cells
  int k = 0;
  for (const int end : {0, 1})
    for (int i = 0; i < count(end); ++i, ++k) {
      const double there = other.places[end].at[i];
      // It may only have ended there on another piece.
      const bool is_at_joint = !on_[k]->is_closed && (there <= on_[k]->low || there >= on_[k]->high);
      double way = there - at[k];
      // With limits 0 and 6, places at 5.9 and 0.1 are 0.2 apart and not 5.8.
      if (on_[k]->is_closed) way = std::remainder(way, on_[k]->high - on_[k]->low);
      if (is_at_joint || std::abs(way) > nearly * half_[k]) return false;
    }
  return true;
}

double HXL3_place_search::descent::way_to(const numbers& next) const {
  double way = 0.0;
  for (int k = 0; k < count_; ++k) way = std::max(way, std::abs(next[k] - at_[k]) * length(now_.ways[k]));
  return way;
}

bool HXL3_place_search::descent::leads_beyond(int k, double low, double high) const {
  // The way down goes against the slope. A slope of exactly 0 at a limit counts as leading beyond,
  // so that number is held.
  return (at_[k] <= low && slope(k) >= 0.0) || (at_[k] >= high && slope(k) <= 0.0);
}

bool HXL3_place_search::descent::is_at_border(int k) const {
  return stays_ && leads_beyond(k, middle_[k] - slack * half_[k], middle_[k] + slack * half_[k]);
}

bool HXL3_place_search::descent::leads_out() const {
  // A number at the end of the value has nowhere further to go, so it doesn't count as leaving the
  // cell.
  for (int k = 0; k < count_; ++k)
    if (is_at_border(k) && !is_at_end(k)) return true;
  return false;
}

// To its cell, and to the value.
double HXL3_place_search::descent::confined(int k, double t) const {
  if (stays_) t = std::clamp(t, middle_[k] - slack * half_[k], middle_[k] + slack * half_[k]);
  // The value's limits come last and win over the cell's. A closed value may run past them and
  // come round.
  return on_[k]->is_closed ? t : std::clamp(t, on_[k]->low, on_[k]->high);
}

// Where it is farthest around there, no way leads down.
void HXL3_place_search::descent::leave_top() {
  numbers next = at_;
  double steepest = 0.0;
  for (int k = 0; k < count_; ++k)
    if (const double speed = length(now_.ways[k]); speed > 0.0)
      steepest = std::max(steepest, std::abs(slope(k)) / speed);
  // If the undamped step exists, the second derivatives are positive and this is no top. The step
  // itself is dropped.
  if (steepest > 1e-6 * now_.apart || take_step(0.0, next)) return;
  constexpr numbers aside{0.31, -0.23, 0.19, -0.29};
  for (int k = 0; k < count_; ++k) at_[k] = confined(k, at_[k] + aside[k] * half_[k]);
  evaluate(at_, now_);
}

// What the bends can take away from the second derivatives.
double HXL3_place_search::descent::least_damping() const {
  double most_bent = 1e-9;
  for (int k = 0; k < count_; ++k) {
    const double square = dot(now_.ways[k], now_.ways[k]);
    // A distance of 2, a bend of 3 and a way of length 4 give 2 * 3 / 16 = 0.375, hence a damping
    // of 0.0375.
    if (square > 0.0) most_bent = std::max(most_bent, now_.apart * length(now_.bends[k][k]) / square);
  }
  return 0.1 * std::min(most_bent, 1.0);
}

// Of Newton's method for half the square of the distance. What is at its end, and would go on, stays.
bool HXL3_place_search::descent::take_step(double damping, numbers& next) const {
  std::array<int, most> free{};
  std::array<double, most> speed{};
  int n = 0;
  for (int k = 0; k < count_; ++k) {
    speed[n] = length(now_.ways[k]);
    if (!is_at_end(k) && !is_at_border(k) && speed[n] > HXL3_singular) free[n++] = k;
  }
  double h[most][most] = {}, step[most] = {};
  for (int i = 0; i < n; ++i) {
    const HXL3_vec_3d& way = now_.ways[free[i]];
    // Dividing by the speeds measures steps as lengths, so the damping weighs equally on fast and
    // slow parameters.
    step[i] = -dot(now_.gap, way) / speed[i];
    for (int k = 0; k <= i; ++k)
      h[i][k] = (dot(way, now_.counted[free[k]]) + dot(now_.gap, now_.bends[free[i]][free[k]])) /
                (speed[i] * speed[k]);
    h[i][i] += damping;
    for (int k = 0; k <= i; ++k) {
      for (int m = 0; m < k; ++m) h[i][k] -= h[i][m] * h[k][m];
      // The matrix is factored in place by Cholesky's method, which needs positive pivots. One of
      // -0.5 fails with damping 0 and 0.1, and passes with 0.8 as 0.3.
      if (i == k && !(h[i][i] > HXL3_only_rounding)) return false;
      h[i][k] = i == k ? std::sqrt(h[i][i]) : h[i][k] / h[k][k];
    }
    for (int k = 0; k < i; ++k) step[i] -= h[i][k] * step[k];
    step[i] /= h[i][i];
  }
  // Solves backwards through the transposed factor. `next` is written only here, so a failed step
  // leaves it unchanged.
  for (int i = n - 1; i >= 0; --i) {
    for (int k = i + 1; k < n; ++k) step[i] -= h[k][i] * step[k];
    step[i] /= h[i][i];
    const int k = free[i];
    next[k] = confined(k, next[k] + step[i] / speed[i]);
  }
  return true;
}
