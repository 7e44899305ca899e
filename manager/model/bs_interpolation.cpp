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
    for (int i = 1; i <= degree; ++i) {  // periodic continuation on both sides
      knots[degree - i] = parameters[last - i] - period;
      knots.push_back(parameters[i] + period);
    }
    return basis;
  }
  knots.push_back(parameters[0]);
  for (int i = 1; i + degree <= last; ++i) {  // knots by averaging the parameters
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
      control_point_count_(basis.count()),
      rows_(count_) {
  std::vector<double> coefficients(order_);
  for (int i = 0; i < count_; ++i) {
    const int span = basis.find_span(parameters[i], HXL3_DS_UPPER);
    basis.evaluate(span, parameters[i], 0, coefficients.data());
    add(span - basis.degree, coefficients);
  }
}

// Adds a row to the triangular matrix. Givens rotations eliminate its coefficients one after the other. The
// fill-in is limited to the band, and for a periodic curve to the border: the last columns, which are
// neighbours of the first.
void HXL3_interpolation::add(int first, const std::vector<double>& coefficients) {
  const int first_row = first < border_ ? first : 0;  // a row in the border wraps around to the first column
  std::vector<double> next(order_ + count_ - border_);
  for (int i = 0; i < order_; ++i) next[index((first + i) % count_, first_row)] = coefficients[i];
  std::vector<rotation>& rotations = equations_.emplace_back(first_row).rotations;
  for (int point = first_row; point < count_; ++point) {
    std::vector<double>& known = rows_[point];
    if (known.empty()) {
      known = std::move(next);
      return;
    }
    const int at = index(point, point);
    const double size = std::hypot(known[at], next[at]);
    rotations.push_back(size == 0.0 ? rotation() : rotation{known[at] / size, next[at] / size});
    for (std::size_t i = at; i < next.size(); ++i) rotations.back().apply(known[i], next[i]);
    if (point < border_) std::rotate(next.begin(), next.begin() + 1, next.begin() + order_);
  }
}

std::vector<HXL3_vec_3d> HXL3_interpolation::control_points(std::span<const HXL3_vec_3d> points) const {
  std::vector<HXL3_vec_3d> found(count_);
  for (int i = 0; i < count_; ++i) {
    HXL3_vec_3d next = points[i];
    int point = equations_[i].first_row;
    for (const rotation& each : equations_[i].rotations) each.apply(found[point++], next);
    if (point < count_) found[point] = next;
  }
  for (int i = count_ - 1; i >= 0; --i) {
    const std::vector<double>& known = rows_[i];
    if (known.empty() || known[index(i, i)] == 0.0) return {};
    for (int j = i + 1; j < count_; ++j) {
      if (j == i + order_ && j < border_) j = border_;
      if (j < count_) found[i] -= known[index(j, i)] * found[j];
    }
    found[i] /= known[index(i, i)];
  }
  for (int i = 0; i < control_point_count_ - count_; ++i) found.push_back(found[i]);
  return found;
}

std::optional<HXL3_bs_curve> HXL3_spline_interpolate(const HXL3_bs_basis& basis, bool is_periodic,
                                                     std::span<const double> parameters,
                                                     std::span<const HXL3_vec_3d> points) {
  const int count = static_cast<int>(points.size());
  // The matrix is singular: control points that alternate between two positions give a constant value at all
  // parameters.
  if (is_periodic && basis.degree % 2 == 0 && count % 2 == 0) return {};
  std::vector<HXL3_vec_3d> control_points =
      HXL3_interpolation(basis, is_periodic, parameters).control_points(points);
  if (control_points.empty()) return {};
  HXL3_bs_curve curve(basis, std::move(control_points), {});
  // If the matrix is ill-conditioned, rounding errors are large: the curve has to be checked.
  for (int i = 0; i < count; ++i) {
    HXL3_vec_3d at[1];
    curve.evaluate(parameters[i], HXL3_DS_UPPER, at);
    if (!coincident(at[0], points[i])) return {};
  }
  return curve;
}
