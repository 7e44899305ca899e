/*
 * Moves geometry, evaluates it at parameters and fills in the details of dimensions. Curves and
 * surfaces are functions in their own coordinates, and the accumulated `placement` carries their
 * points and derivatives into space. Splines differ: a move changes their control points directly.
 * The dimension methods return the dimension itself, so that calls can be chained.
 */
#include "application/model.h"

#include <algorithm>
#include <cmath>

namespace in_memory {

void geometry::move(const motion& by) {
  at = by(at);
  along = by.turn(along);
  major = by.turn(major);
  // The new motion is on the left because it applies after the earlier ones.
  if (curve || surface || as_spline) placement = by * placement;
  if (as_spline)
    for (vec& each : as_spline->points) each = by(each);
}

// De Boor's algorithm.
vec spline::at(double t) const {
  const auto n = static_cast<std::ptrdiff_t>(points.size()), p = std::ptrdiff_t{degree};
  const double low = knots[p], high = knots[n];
  // Wraps t into one period: with a range of 0 to 2, -0.5 becomes 1.5.
  if (is_periodic) t -= (high - low) * std::floor((t - low) / (high - low));
  const auto inside = knots.begin() + p + 1;
  // The search stops before knots[n], so the span stays within p to n - 1 even at the upper end.
  // With degree 3, 5 points and knots 0 0 0 0 1 2 2 2 2, t = 2 gives span 4, from 1 to 2.
  const std::ptrdiff_t span = std::upper_bound(inside, knots.begin() + n, t) - knots.begin() - 1;
  std::vector<std::pair<vec, double>> row;  // weighted
  for (std::ptrdiff_t i = span - p; i <= span; ++i) {
    const double w = weights.empty() ? 1.0 : weights[i];
    row.emplace_back(w * points[i], w);
  }
  for (std::ptrdiff_t r = 1; r <= p; ++r)
    for (std::ptrdiff_t i = p; i >= r; --i) {
      const double from = knots[span - p + i], to = knots[span + 1 + i - r];
      const double part = (t - from) / (to - from);
      row[i].first = (1 - part) * row[i - 1].first + part * row[i].first;
      row[i].second = (1 - part) * row[i - 1].second + part * row[i].second;
    }
  return (1 / row[p].second) * row[p].first;
}

curve_point geometry::evaluate(double t) const {
  // The points have already been moved, so applying `placement` would move them twice. The
  // derivatives are left zero.
  if (as_spline) return {as_spline->at(t), {}, {}};
  const curve_point own = curve(t);
  return {placement(own.point), placement.turn(own.first), placement.turn(own.second)};
}

surface_point geometry::evaluate(double s, double t) const {
  const surface_point own = surface(s, t);
  return {placement(own.point),   placement.turn(own.u),  placement.turn(own.v),
          placement.turn(own.uu), placement.turn(own.uv), placement.turn(own.vv)};
}

dimension* dimension::meeting(HXL3_help_points how) {
  first.meets = second.meets = how;
  return this;
}

dimension* dimension::to_point(const geometry* on, const vec& point) {
  // `end` falls back to the first end if the geometry isn't that of the second.
  end(on).meets = HXL3_DIM_TO_HELP_POINT;
  end(on).point = point;
  return this;
}

dimension* dimension::to_parameter(const geometry* on, double u, double v) {
  end(on).u = u;
  end(on).v = v;
  end(on).is_given = true;
  return this;
}

dimension* dimension::on_side(const geometry* of, HXL3_half_space side) {
  end(of).half_space = side;
  return this;
}

dimension* dimension::aligned(HXL3_alignment how) {
  alignment = how;
  return this;
}

dimension* dimension::oriented(HXL3_surface_orientation how) {
  orientation = how;
  return this;
}

dimension* dimension::about(geometry* axis) {
  hinge = axis;
  return this;
}

}  // namespace in_memory
