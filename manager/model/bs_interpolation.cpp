#include <algorithm>
#include <cmath>
#include <utility>

#include "model/bs_curve.h"

HXL3_bs_basis HXL3_spline_knots_from_parameters(int degree, bool is_periodic,
                                                std::span<const double> parameters) {
  const int last = static_cast<int>(parameters.size()) - 1;
  HXL3_bs_basis basis{degree, std::vector<double>(degree, parameters[0])};
  std::vector<double>& knots = basis.knots;
  if (is_periodic) {
    knots.insert(knots.end(), parameters.begin(), parameters.end());
    const double period = parameters[last] - parameters[0];
    for (int i = 1; i <= degree; ++i) {  // before it and after it the period goes on
      knots[degree - i] = parameters[last - i] - period;
      knots.push_back(parameters[i] + period);
    }
    return basis;
  }
  knots.push_back(parameters[0]);
  for (int i = 1; i + degree <= last; ++i) {  // the mean of the parameters around each knot
    double sum = 0.0;
    for (int j = i; j < i + degree; ++j) sum += parameters[j];
    knots.push_back(sum / degree);
  }
  knots.insert(knots.end(), degree + 1, parameters[last]);
  return basis;
}

HXL3_interpolation::HXL3_interpolation(const HXL3_bs_basis& basis, bool is_periodic,
                                       std::span<const double> parameters)
    : order_(basis.degree + 1),
      count_(static_cast<int>(parameters.size()) - is_periodic),
      border_(is_periodic ? count_ - basis.degree : count_),
      all_(basis.count()),
      for_point_(count_) {
  std::vector<double> shares(order_);
  for (int i = 0; i < count_; ++i) {
    const int span = basis.find_span(parameters[i], HXL3_DS_UPPER);
    basis.evaluate(span, parameters[i], 0, shares.data());
    add(span - basis.degree, shares);
  }
}

// A rotation takes each new equation's first unknown out of it, then the next, until it has become the
// equation for one of them. That spreads no further than to the neighbours, and to the last points of a ring,
// the border, which are neighbours of the first.
void HXL3_interpolation::add(int first, const std::vector<double>& shares) {
  const int lead = first < border_ ? first : 0;  // beyond, it goes round to the first point
  std::vector<double> next(order_ + count_ - border_);
  for (int i = 0; i < order_; ++i) next[index((first + i) % count_, lead)] = shares[i];
  std::vector<rotation>& rotations = given_.emplace_back(lead).rotations;
  for (int point = lead; point < count_; ++point) {
    std::vector<double>& known = for_point_[point];
    if (known.empty()) {
      known = std::move(next);
      return;
    }
    const int at = index(point, point);
    const double size = std::hypot(known[at], next[at]);
    rotations.push_back(size == 0.0 ? rotation() : rotation{known[at] / size, next[at] / size});
    for (std::size_t i = at; i < next.size(); ++i) rotations.back().turn(known[i], next[i]);
    if (point < border_) std::rotate(next.begin(), next.begin() + 1, next.begin() + order_);
  }
}

std::vector<HXL3_vec_3d> HXL3_interpolation::control_points(std::span<const HXL3_vec_3d> points) const {
  std::vector<HXL3_vec_3d> found(count_);
  for (int i = 0; i < count_; ++i) {
    HXL3_vec_3d next = points[i];
    int point = given_[i].lead;
    for (const rotation& each : given_[i].rotations) each.turn(found[point++], next);
    if (point < count_) found[point] = next;
  }
  for (int i = count_ - 1; i >= 0; --i) {
    const std::vector<double>& known = for_point_[i];
    if (known.empty() || known[index(i, i)] == 0.0) return {};
    for (int j = i + 1; j < count_; ++j) {
      if (j == i + order_ && j < border_) j = border_;
      if (j < count_) found[i] -= known[index(j, i)] * found[j];
    }
    found[i] /= known[index(i, i)];
  }
  for (int i = 0; i < all_ - count_; ++i) found.push_back(found[i]);
  return found;
}

std::optional<HXL3_bs_curve> HXL3_spline_interpolate(const HXL3_bs_basis& basis, bool is_periodic,
                                                     std::span<const double> parameters,
                                                     std::span<const HXL3_vec_3d> points) {
  const int count = static_cast<int>(points.size());
  // With control points that alternate between two places, such a ring is at one place at all parameters.
  if (is_periodic && basis.degree % 2 == 0 && count % 2 == 0) return {};
  std::vector<HXL3_vec_3d> control_points =
      HXL3_interpolation(basis, is_periodic, parameters).control_points(points);
  if (control_points.empty()) return {};
  HXL3_bs_curve curve(basis, std::move(control_points), {});
  // Where the equations hardly determine the control points, these lie far off, and rounding errors grow.
  for (int i = 0; i < count; ++i) {
    HXL3_vec_3d at[1];
    curve.evaluate(parameters[i], HXL3_DS_UPPER, at);
    if (!coincident(at[0], points[i])) return {};
  }
  return curve;
}
