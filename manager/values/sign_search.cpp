/*
 * Finds the root of a condition nearest to a start by walking both ways from it. nearest_to lets
 * the two walks take turns with steps of equal length, advance moves one of them by a step or up
 * to the next discontinuity, and root_between narrows down a change of sign that it has met. A
 * value that isn't a number fails every comparison and so never counts as a root.
 */
#include "values/sign_search.h"

#include <algorithm>
#include <cmath>

#include "values/tangent_search.h"

std::optional<double> HXL3_sign_search::nearest_to(double start) const {
  constexpr double first_step = 1.0 / 1024, longest_step = 1.0 / 32;
  const double around = 0.5 * range_.length();
  walk up{start, value(start, HXL3_DS_UPPER), 1, range_.periodic ? around : range_.high - start};
  walk down{start, value(start, HXL3_DS_LOWER), -1, range_.periodic ? around : start - range_.low};
  const auto holds_within = [&](double tolerance) {
    return std::abs(up.value) < tolerance || std::abs(down.value) < tolerance;
  };
  if (holds_within(root_)) return start;
  const bool nearly_holds = holds_within(acceptable_);
  for (double step = first_step; up.way_left > 0 || down.way_left > 0;
       step = std::min(2 * step, longest_step)) {
    for (walk* each : {&up, &down})
      if (const auto found = advance(*each, step * range_.length())) return found;
    // A start that nearly holds is given up only for something better within the first step,
    // 1/1024 of the range to either side.
    if (step == first_step && nearly_holds) return start;
  }
  return up.greatest ? up.greatest : down.greatest;
}

std::optional<double> HXL3_sign_search::advance(walk& w, double longest) const {
  if (w.way_left <= 0) return end_for_what_lies_beyond(w);
  const double step = w.sense * std::min(longest, w.way_left);
  HXL3_nr_unknown unknown;
  unknown.side = w.far_side();
  const double part = HXL3_step_to_discontinuity({&curve_}, &w.t, &step, &unknown);
  const walk before = w;
  w.t += std::min(part, 1.0) * step;
  w.way_left -= std::min(part, 1.0) * std::abs(step);
  // Seen from the side the walk comes from, so that a jump at the discontinuity isn't taken for a
  // change of sign. Below, the value is taken again from the far side, as the start of the next
  // piece.
  w.value = value(w.t, w.near_side());

  const bool changes_sign = before.value * w.value < 0;
  const bool is_clear = std::max(std::abs(before.value), std::abs(w.value)) > acceptable_;
  const bool ends_piece = part <= 1 || w.way_left <= 0;
  std::optional<double> found;
  if (changes_sign && is_clear) found = root_between(before, w);
  // The condition may fade to nearly zero at the end of a piece without changing its sign.
  if (!found && ends_piece && is_clear && std::abs(w.value) < acceptable_) found = w.t;
  // If the target lay ahead before the place was reached, the distance is least here. If it lay
  // behind, the distance is greatest, and the place is only remembered.
  if (found && (!tells_what_is_ahead_ || w.sense * before.value > 0)) return found;
  if (found && !w.greatest) w.greatest = found;
  if (w.way_left <= 0) return end_for_what_lies_beyond(w);
  if (part <= 1) w.value = value(w.t, w.far_side());
  return std::nullopt;
}

std::optional<double> HXL3_sign_search::end_for_what_lies_beyond(const walk& w) const {
  return accepts_end_ && w.sense * w.value > 0 ? std::optional(w.t) : std::nullopt;
}

// Regula falsi. An end that stays counts half each time, so that it goes too (the Illinois method); when that
// isn't quick, bisection. Nothing is found where the condition jumps: there it changes by more than the last
// digits of the parameter make up.
std::optional<double> HXL3_sign_search::root_between(walk a, walk b) const {
  const double slope = (b.value - a.value) / (b.t - a.t);
  // On a steep condition the last digits of the parameter matter more: a slope of 2000 and a
  // tolerance of 1e-9 allow 2e-4.
  const double near_zero = std::max(acceptable_, 100 * range_.tolerance() * std::abs(slope));
  for (int i = 0; i < 80; ++i) {
    // Values of -1 and 3 give a part of 0.25. Bisection only needs the signs, which the halving
    // below leaves as they are.
    const double part = i < 10 ? a.value / (a.value - b.value) : 0.5;
    const double t = std::lerp(a.t, b.t, part);
    const double at_t = value(t, HXL3_DS_UPPER);
    if (std::abs(at_t) < root_) return t;
    if (std::abs(b.t - a.t) < range_.tolerance())
      return std::abs(at_t) < near_zero ? std::optional(t) : std::nullopt;
    if (at_t * b.value < 0)
      a = b;
    else
      a.value *= 0.5;
    b.t = t;
    b.value = at_t;
  }
  return std::nullopt;
}
