/*
 * Evaluates B-spline curves and their derivatives, and transforms them by their control points.
 * The curve first asks its basis for the span of t, then for the shares of the degree + 1 control
 * points that act there, once for each order of derivative. `evaluate` of the basis divides by
 * knot differences, so it needs a span that isn't empty, as `find_span` selects it.
 */
#include "model/bs_curve.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/work_array.h"

// --- The basis ---

int HXL3_bs_basis::find_span(double t, HXL3_discontinuity_side side) const {
  // Only inner knots are searched, so the result stays between `degree` and `count() - 1`, even if
  // t is outside the curve. With degree 1 and knots 0 0 1 2 2, t = 1 gives span 2, from 1 to 2,
  // but span 1 for the lower side.
  const auto first = knots.begin() + degree + 1, last = knots.begin() + count();
  const bool ends_at_t = t >= high() || (side == HXL3_DS_LOWER && t > low());
  const auto next = ends_at_t ? std::lower_bound(first, last, t) : std::upper_bound(first, last, t);
  return static_cast<int>(next - knots.begin()) - 1;
}

// The recursion of Cox and de Boor: each basis function is a combination of two functions of the next lower
// degree, and so is its derivative.
void HXL3_bs_basis::evaluate(int span, double t, int n, double* values) const {
  std::fill_n(values, degree + 1, 0.0);
  if (n > degree) return;
  values[0] = 1.0;
  for (int d = 1; d <= degree; ++d) {
    // The last n steps differentiate, the earlier ones raise the degree. For degree 1 in the span
    // from 1 to 2, t = 1.25 gives the values 0.75 and 0.25, and the first derivatives -1 and 1.
    const bool is_derived = d > degree - n;
    double from_left = 0.0;
    for (int i = 0; i < d; ++i) {
      const double start = knots[span + 1 - d + i], end = knots[span + 1 + i];
      const double share = values[i] / (end - start);
      values[i] = from_left + (is_derived ? -d * share : (end - t) * share);
      from_left = is_derived ? d * share : (t - start) * share;
    }
    values[d] = from_left;
  }
}

std::vector<double> HXL3_bs_basis::repeated_knots(int times) const {
  std::vector<double> found;
  for (auto run = knots.begin(); run != knots.end();) {
    const auto next = std::upper_bound(run, knots.end(), *run);
    // The length of a run is the multiplicity. Knots 0 0 0 1 1 2 2 2 of degree 2 give only 1 for
    // `times` = 2, as the ends are left out.
    if (next - run >= times && low() < *run && *run < high()) found.push_back(*run);
    run = next;
  }
  return found;
}

// --- The curve ---

HXL3_bs_curve::HXL3_bs_curve(HXL3_bs_basis basis, std::vector<HXL3_vec_3d> points,
                             std::vector<double> weights)
    : basis_(std::move(basis)), points_(std::move(points)), weights_(std::move(weights)) {
  // Weights that are all 1 change nothing, and without them `evaluate` skips the quotient.
  if (std::ranges::all_of(weights_, [](double weight) { return weight == 1.0; })) weights_.clear();
}

// A rational curve is the quotient of two sums. Its derivatives follow from the product rule.
void HXL3_bs_curve::evaluate(double t, HXL3_discontinuity_side side, std::span<HXL3_vec_3d> values) const {
  const int order = basis_.degree + 1, span = basis_.find_span(t, side), first = span + 1 - order;
  const int count = static_cast<int>(values.size());
  HXL3_work_array<double, 8> shares(order);
  HXL3_work_array<double, 4> weight_sums(count);
  for (int k = 0; k < count; ++k) {
    basis_.evaluate(span, t, k, shares.data());
    HXL3_vec_3d sum;
    weight_sums[k] = 0.0;
    for (int i = 0; i < order; ++i) {
      const double share = shares[i] * weight(first + i);
      sum += share * points_[first + i];
      weight_sums[k] += share;
    }
    if (has_weights()) {
      double binomial = 1.0;
      // Subtracts the terms with lower derivatives, which are already in `values` because k
      // increases. For k = 2 the binomials are 2 and 1.
      for (int i = 1; i <= k; ++i) {
        binomial *= (k - i + 1.0) / i;
        sum -= binomial * weight_sums[i] * values[k - i];
      }
      sum /= weight_sums[0];
    }
    values[k] = sum;
  }
}

std::optional<HXL3_bs_curve> HXL3_bs_curve::transformed(const double (*matrix)[4]) const {
  std::vector<HXL3_vec_3d> points;
  std::vector<double> scales, weights;
  for (int i = 0; i < basis_.count(); ++i) {
    const HXL3_vec_3d& p = points_[i];
    const auto row = [&](int r) {
      return matrix[r][0] * p.x + matrix[r][1] * p.y + matrix[r][2] * p.z + matrix[r][3];
    };
    // The fourth row gives the homogeneous coordinate, by which the point is divided and its
    // weight multiplied.
    const double scale = row(3);
    const HXL3_vec_3d& moved = points.emplace_back(HXL3_vec_3d(row(0), row(1), row(2)) / scale);
    scales.push_back(scale);
    weights.push_back(weight(i) * scale);
    // Written as a negation so that NaN is refused too.
    if (!(scale > 0.0) || !std::isfinite(moved.x + moved.y + moved.z + weights.back())) return {};
  }
  // A scale common to all points cancels out in the quotient. The old weights then still apply,
  // and a curve without weights stays that way.
  const bool is_projected = std::ranges::adjacent_find(scales, std::not_equal_to()) != scales.end();
  return HXL3_bs_curve(basis_, std::move(points), is_projected ? std::move(weights) : weights_);
}
