/*
 * Keeps the state of a search for a common normal: the parameters of both shapes as one list of
 * unknowns, the points and tangents at them, and the normal. Everything is measured perpendicular
 * to the free directions, in a basis that spans the rest. A search first chooses a normal, then
 * alternates between evaluating the points and taking a step. The evaluated points and speeds are
 * those of the last evaluation, so a step makes them stale until the next one.
 */
#include "values/common_normal_system.h"

#include <algorithm>
#include <span>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/common_normal_search.h"
#include "values/pole.h"

HXL3_common_normal_system::HXL3_common_normal_system(const moving_shape& first, const moving_shape& second,
                                                     const std::array<moving_shape::parameters, 2>& from,
                                                     bool assume_parallel)
    : shapes_{&first, &second}, free_(first, second, assume_parallel) {
  // The two parameters of a surface become neighbours in the list, which pole_tangent() relies on.
  // The interval is a pointer into the shape, so the shapes must outlive the search.
  for (const int end : {0, 1})
    for (int i = 0; i < shapes_[end]->parameter_count(); ++i)
      unknowns_[count_++] = {end, i, from[end][i], &shapes_[end]->interval_at(i, from[end][i])};
  complete_basis();
}

void HXL3_common_normal_system::complete_basis() {
  const HXL3_vec_3d axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int n = free_.count(); n < 3; ++n) {
    HXL3_vec_3d best;
    for (const HXL3_vec_3d& axis : axes) {
      HXL3_vec_3d rest = free_.perpendicular_part(axis);
      for (int i = 0; i < basis_count_; ++i) rest -= dot(rest, basis_[i]) * basis_[i];
      // Taking the longest remainder avoids normalising a tiny one; it is at least 0.57 long. With
      // z free, x is chosen first and then y.
      if (length(rest) > length(best)) best = rest;
    }
    basis_[basis_count_++] = unit(best);
  }
}

bool HXL3_common_normal_system::evaluate_points() {
  for (const int end : {0, 1}) {
    moving_shape::parameters at{};
    moving_shape::interval_pair on{};
    for (const unknown& u : std::span(unknowns_).first(count_))
      if (u.end == end) {
        at[u.parameter] = u.t;
        // At a joint the parameter belongs to two intervals, and this one tells which side to
        // evaluate.
        on[u.parameter] = u.on;
      }
    now_[end] = shapes_[end]->evaluate(at, on);
  }
  offset_ = free_.perpendicular_part(now_[1].point - now_[0].point);
  bool is_defined = std::isfinite(length(offset_));
  for (unknown& u : std::span(unknowns_).first(count_)) {
    // A reference, so that the tangent found at a pole replaces the zero derivative in now_ for
    // later readers.
    HXL3_vec_3d& along = u.parameter == 0 ? now_[u.end].u : now_[u.end].v;
    if (!(length(along) > HXL3_singular) && shapes_[u.end]->parameter_count() == 2) along = pole_tangent(u);
    // There is no early return, because leave_pole() needs the speed of every unknown, even after
    // a failure.
    u.speed = length(along);
    is_defined = is_defined && u.speed > HXL3_singular;
  }
  return is_defined;
}

// The normal at a smooth pole is perpendicular to all meridians. A second one shows whether it is smooth.
HXL3_vec_3d HXL3_common_normal_system::pole_tangent(const unknown& around) const {
  const int i = around.parameter;
  const unknown& along = *(i == 0 ? &around + 1 : &around - 1);
  const auto meridian = [i](const HXL3_surface_evaluation& at) { return i == 0 ? at.v : at.u; };
  const HXL3_surface_evaluation& now = now_[around.end];
  const HXL3_parameter_range range{along.on->low, along.on->high};
  const HXL3_vec_3d tangent = HXL3_pole_tangent(meridian(now), now.uv, along.t, range).now;

  moving_shape::parameters at{};
  moving_shape::interval_pair on{};
  for (const unknown* u : {&along, &around}) {
    at[u->parameter] = u->t;
    on[u->parameter] = u->on;
  }
  const auto [low, high, is_periodic] = *around.on;
  // Halfway to the farther end, so the second meridian is at least a quarter of the range away.
  // From 0 to 6.28, t = 1 gives 3.64 and t = 5 gives 2.5.
  at[i] = 0.5 * (around.t + (around.t > 0.5 * (low + high) ? low : high));
  const HXL3_vec_3d other = meridian(shapes_[around.end]->evaluate(at, on)),
                    normal = cross(meridian(now), tangent);
  // The pole is smooth when the second meridian lies in the plane of the first one and the
  // tangent. Otherwise the zero result makes evaluate_points() fail.
  const bool is_smooth =
      length(normal) > HXL3_singular && std::abs(dot(unit(normal), unit(other))) <= HXL3_nearly_parallel;
  return is_smooth ? tangent : HXL3_vec_3d();
}

HXL3_vec_3d HXL3_common_normal_system::tangent_derivative(const unknown& of, const unknown& by) const {
  if (of.end != by.end) return {};
  const HXL3_surface_evaluation& e = now_[of.end];
  const HXL3_vec_3d& second = of.parameter != by.parameter ? e.uv : of.parameter == 0 ? e.uu : e.vv;
  // The change of speed would add a part along the tangent. It is left out, as its product with
  // the normal vanishes at the solution.
  return free_.perpendicular_part(second) / (of.speed * by.speed);
}

void HXL3_common_normal_system::store(std::array<moving_shape::parameters, 2>& at,
                                      std::array<HXL3_vec_3d, 2>& points) const {
  for (const unknown& u : std::span(unknowns_).first(count_)) at[u.end][u.parameter] = u.t;
  points = {now_[0].point, now_[1].point};
  free_.align(points[0], points[1]);
}

bool HXL3_common_normal_system::choose_normal() {
  // The result doesn't matter yet: at a sharp pole it is false, and leave_pole() moves away and
  // evaluates again.
  evaluate_points();
  leave_pole();
  const HXL3_vec_3d normal = free_.perpendicular_part(HXL3_surface_normal_of_pair(shapes_, now_));
  const bool has_surface_normal = length(normal) > 1e-6;
  if (has_surface_normal || length(offset_) > HXL3_linear_resolution()) {
    normal_ = unit(has_surface_normal ? normal : offset_);
    return true;
  }
  const auto tangent_of = [this](int end) {
    return shapes_[end]->extrusion_count() > 0 ? shapes_[end]->extrusion(0) : unit(now_[end].u);
  };
  // Two curves that meet have neither a surface normal nor an offset, but their tangents span a
  // plane. Parallel tangents don't, and the search fails.
  const HXL3_vec_3d perpendicular = cross(tangent_of(0), tangent_of(1));
  normal_ = unit(perpendicular);
  return length(perpendicular) > 1e-6;
}

// At a sharp pole, where one derivative vanishes, the other parameter is moved towards its middle.
void HXL3_common_normal_system::leave_pole() {
  constexpr double share = 0.1;  // of the way there
  for (const unknown& singular : std::span(unknowns_).first(count_)) {
    if (singular.speed > HXL3_singular) continue;
    // At 0 in an interval from 0 to 3.14, the other parameter moves to 0.157. An interval without
    // an upper end has no middle, so such a start stays where it is.
    for (unknown& other : std::span(unknowns_).first(count_))
      if (other.end == singular.end && &other != &singular && std::isfinite(other.on->high))
        other.t += share * (0.5 * (other.on->low + other.on->high) - other.t);
  }
  evaluate_points();
}

double HXL3_common_normal_system::take_step(const double* lengths, const double* angles) {
  constexpr double most_of_interval = 0.2, most_radians = 0.5;
  // One factor for all unknowns keeps the direction of the step. If a parameter would cross 0.4 of
  // its interval and the normal turn by 2 radians, the factors are 0.5 and 0.25, and 0.25 is used.
  double factor = 1.0;
  for (int k = 0; k < count_; ++k) {
    const double whole = unknowns_[k].on->high - unknowns_[k].on->low;
    if (const double step = std::abs(lengths[k] / unknowns_[k].speed);
        std::isfinite(whole) && step > most_of_interval * whole)
      factor = std::min(factor, most_of_interval * whole / step);
  }
  for (int i = 0; i < basis_count_; ++i)
    if (const double angle = std::abs(angles[i]); angle > most_radians)
      factor = std::min(factor, most_radians / angle);
  for (int k = 0; k < count_; ++k) move(unknowns_[k], factor * lengths[k] / unknowns_[k].speed);
  HXL3_vec_3d normal = normal_;
  for (int i = 0; i < basis_count_; ++i) normal += factor * angles[i] * basis_[i];
  normal_ = unit(normal);
  return factor;
}

void HXL3_common_normal_system::move(unknown& u, double step) {
  // A step stops at the border of its interval, and only the next one enters the neighbour. With
  // intervals 0 to 1 and 1 to 2, 0.9 + 0.3 ends at 1, and a further 0.1 leads to 1.1. Thus no step
  // relies on derivatives from beyond a joint.
  const bool is_at_high = u.t >= u.on->high, is_at_low = u.t <= u.on->low;
  if ((is_at_high && step > 0.0) || (is_at_low && step < 0.0))
    if (const moving_shape::interval* next = shapes_[u.end]->next_interval(u.parameter, *u.on, step > 0.0)) {
      u.on = next;
      u.t = step > 0.0 ? next->low : next->high;
    }
  u.t += step;
  if (!u.on->is_periodic) u.t = std::clamp(u.t, u.on->low, u.on->high);
}
