/*
 * Holds the state of a search for a normal that two places share, and moves it on. The constructor
 * lists the parameters of both ends as unknowns, start finds a first normal, and take_step changes
 * parameters and normal together. The evaluations, the offset and the speeds are only renewed by
 * locate, so it has to run after a step before tangent, bend or tell are used again.
 */
#include "values/shared_normal.h"

#include <algorithm>
#include <span>

#include "foundation/globals.h"
#include "values/normal_search.h"

// Only the addresses of the places and of their pieces are kept, so both places must outlive this
// object.
HXL3_shared_normal::HXL3_shared_normal(const moving_place& first, const moving_place& second,
                                       const std::array<moving_place::parameters, 2>& from, bool lie_along)
    : places_{&first, &second}, free_(first, second, lie_along) {
  for (const int end : {0, 1})
    for (int i = 0; i < places_[end]->count(); ++i)
      unknowns_[count_++] = {end, i, from[end][i], &places_[end]->piece_at(i, from[end][i])};
  add_across();
}

void HXL3_shared_normal::add_across() {
  const HXL3_vec_3d axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // Completes the free directions to three. Each round takes the coordinate axis of which most is
  // left, which keeps the division in unit away from tiny lengths. With z free, x is taken first
  // and then y.
  for (int n = free_.count(); n < 3; ++n) {
    HXL3_vec_3d best;
    for (const HXL3_vec_3d& axis : axes) {
      HXL3_vec_3d rest = free_.across(axis);
      for (int i = 0; i < across_count_; ++i) rest -= dot(rest, across_[i]) * across_[i];
      if (length(rest) > length(best)) best = rest;
    }
    across_[across_count_++] = unit(best);
  }
}

bool HXL3_shared_normal::locate() {
  for (const int end : {0, 1}) {
    moving_place::parameters at{};
    moving_place::pieces_at on{};
    for (const unknown& u : std::span(unknowns_).first(count_))
      if (u.end == end) {
        at[u.parameter] = u.t;
        on[u.parameter] = u.on;
      }
    now_[end] = places_[end]->evaluate(at, on);
  }
  offset_ = free_.across(now_[1].point - now_[0].point);
  bool is_defined = std::isfinite(length(offset_));
  // The speeds are renewed for all unknowns even after one has failed, because leave_pole reads
  // them to see which one stands still.
  for (unknown& u : std::span(unknowns_).first(count_)) {
    u.speed = length(u.parameter == 0 ? now_[u.end].u : now_[u.end].v);
    is_defined = is_defined && u.speed > HXL3_singular;
  }
  return is_defined;
}

HXL3_vec_3d HXL3_shared_normal::bend(const unknown& of, const unknown& by) const {
  // The tangents of one end don't depend on the parameters of the other.
  if (of.end != by.end) return {};
  const HXL3_surface_evaluation& e = now_[of.end];
  const HXL3_vec_3d& bend = of.parameter != by.parameter ? e.uv : of.parameter == 0 ? e.uu : e.vv;
  // Both derivatives are turned from parameters to lengths. That the speed changes too is left
  // out; it would only add something along the tangent itself.
  return free_.across(bend) / (of.speed * by.speed);
}

void HXL3_shared_normal::tell(std::array<moving_place::parameters, 2>& at,
                              std::array<HXL3_vec_3d, 2>& points) const {
  for (const unknown& u : std::span(unknowns_).first(count_)) at[u.end][u.parameter] = u.t;
  points = {now_[0].point, now_[1].point};
  free_.settle(points[0], points[1]);
}

bool HXL3_shared_normal::start() {
  locate();
  leave_pole();
  const HXL3_vec_3d normal = free_.across(HXL3_normal_across(places_, now_));
  const bool is_told = length(normal) > 1e-6;
  // The offset serves as normal only where the tangents tell none, and only if it is long enough
  // to have a direction.
  if (is_told || length(offset_) > HXL3_linear_resolution()) {
    normal_ = unit(is_told ? normal : offset_);
    return true;
  }
  // Curves that cross each other have one across both.
  const auto way_of = [this](int end) {
    return places_[end]->slide_count() > 0 ? places_[end]->slide(0) : unit(now_[end].u);
  };
  const HXL3_vec_3d across = cross(way_of(0), way_of(1));
  normal_ = unit(across);
  return length(across) > 1e-6;
}

// Where one parameter stands still, the other one goes on a bit.
void HXL3_shared_normal::leave_pole() {
  constexpr double a_bit = 0.1;
  for (const unknown& still : std::span(unknowns_).first(count_)) {
    if (still.speed > HXL3_singular) continue;
    for (unknown& other : std::span(unknowns_).first(count_))
      if (other.end == still.end && &other != &still && std::isfinite(other.on->high))
        other.t += a_bit * (0.5 * (other.on->low + other.on->high) - other.t);
  }
  locate();
}

// All unknowns and turns are shortened by the same part, so that the step keeps its direction. On
// a piece of length 2, a step of 1 exceeds the limit of 0.4, and everything is scaled by 0.4; a
// turn of 2 would scale it by 0.25.
double HXL3_shared_normal::take_step(const double* ways, const double* turns) {
  double part = 1.0;
  for (int k = 0; k < count_; ++k) {
    const double whole = unknowns_[k].on->high - unknowns_[k].on->low;
    if (const double step = std::abs(ways[k] / unknowns_[k].speed);
        std::isfinite(whole) && step > 0.2 * whole)
      part = std::min(part, 0.2 * whole / step);
  }
  for (int i = 0; i < across_count_; ++i)
    if (const double turn = std::abs(turns[i]); turn > 0.5) part = std::min(part, 0.5 / turn);
  for (int k = 0; k < count_; ++k) move(unknowns_[k], part * ways[k] / unknowns_[k].speed);
  HXL3_vec_3d normal = normal_;
  for (int i = 0; i < across_count_; ++i) normal += part * turns[i] * across_[i];
  normal_ = unit(normal);
  return part;
}

void HXL3_shared_normal::move(unknown& u, double step) {
  const bool is_at_high = u.t >= u.on->high, is_at_low = u.t <= u.on->low;
  // Only a step that begins at the end of a piece goes over to the next. One that would run past
  // the end is stopped there by the clamp below, so no boundary is skipped. Without a next piece
  // the parameter stays at the end.
  if ((is_at_high && step > 0.0) || (is_at_low && step < 0.0))
    if (const moving_place::piece* next = places_[u.end]->next_piece(u.parameter, *u.on, step > 0.0)) {
      u.on = next;
      u.t = step > 0.0 ? next->low : next->high;
    }
  u.t += step;
  if (!u.on->is_closed) u.t = std::clamp(u.t, u.on->low, u.on->high);
}
