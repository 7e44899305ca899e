#include <algorithm>
#include <cmath>
#include <utility>

#include "model/bs_curve.h"

HXL3_bs_basis HXL3_basis_for_interpolation(int degree, bool is_periodic, std::span<const double> parameters) {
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

namespace {

// Equations for a ring or a row of control points, each about degree + 1 neighbours. A rotation takes each
// new equation's first unknown out of it, then the next, until it has become the equation for one of them.
// That spreads no further than to the neighbours, and to the last points of a ring, the border, which are
// neighbours of the first.
class control_point_equations {
 public:
  control_point_equations(int degree, int count, bool is_ring)
      : order_(degree + 1), count_(count), border_(is_ring ? count - degree : count), for_point_(count) {}

  void add(int first, const std::vector<double>& shares, const HXL3_vec_3d& sum) {
    const int lead = first < border_ ? first : 0;  // beyond, it goes round to the first point
    equation next{std::vector<double>(order_ + count_ - border_), sum};
    for (int i = 0; i < order_; ++i) next.factors[index((first + i) % count_, lead)] = shares[i];
    for (int point = lead; point < count_; ++point) {
      equation& known = for_point_[point];
      const int at = index(point, point);
      if (known.factors.empty()) {
        known = std::move(next);
        return;
      }
      eliminate(next, known, at);
      if (point < border_)
        std::rotate(next.factors.begin(), next.factors.begin() + 1, next.factors.begin() + order_);
    }
  }

  // False when they don't determine the points.
  bool solve(std::vector<HXL3_vec_3d>& points) const {
    points.resize(count_);
    for (int i = count_ - 1; i >= 0; --i) {
      const equation& known = for_point_[i];
      if (known.factors.empty() || known.factors[index(i, i)] == 0.0) return false;
      points[i] = known.sum;
      for (int j = i + 1; j < count_; ++j) {
        if (j == i + order_ && j < border_) j = border_;
        if (j < count_) points[i] -= known.factors[index(j, i)] * points[j];
      }
      points[i] /= known.factors[index(i, i)];
    }
    return true;
  }

 private:
  struct equation {
    std::vector<double> factors;  // of the points from the lead on, then of those of the border
    HXL3_vec_3d sum;
  };

  int index(int point, int lead) const { return point < border_ ? point - lead : order_ + point - border_; }

  static void eliminate(equation& next, equation& known, int at) {
    const double size = std::hypot(known.factors[at], next.factors[at]);
    if (size == 0.0) return;
    const double cosine = known.factors[at] / size, sine = next.factors[at] / size;
    const auto rotate = [&](auto& a, auto& b) {
      const auto turned = cosine * a + sine * b;
      b = cosine * b - sine * a;
      a = turned;
    };
    for (std::size_t i = at; i < next.factors.size(); ++i) rotate(known.factors[i], next.factors[i]);
    rotate(known.sum, next.sum);
  }

  int order_;
  int count_;
  int border_;
  std::vector<equation> for_point_;
};

}  // namespace

std::optional<HXL3_bs_curve> HXL3_interpolate(const HXL3_bs_basis& basis, bool is_periodic,
                                              std::span<const double> parameters,
                                              std::span<const HXL3_vec_3d> points) {
  const int count = static_cast<int>(points.size());
  // With control points that alternate between two places, such a ring is at one place at all parameters.
  if (is_periodic && basis.degree % 2 == 0 && count % 2 == 0) return {};
  control_point_equations equations(basis.degree, count, is_periodic);
  std::vector<double> shares(basis.degree + 1);
  for (int i = 0; i < count; ++i) {
    const int span = basis.find_span(parameters[i], HXL3_DS_UPPER);
    basis.evaluate(span, parameters[i], 0, shares.data());
    equations.add(span - basis.degree, shares, points[i]);
  }
  std::vector<HXL3_vec_3d> control_points;
  if (!equations.solve(control_points)) return {};
  for (int i = 0; i < basis.count() - count; ++i) control_points.push_back(control_points[i]);
  HXL3_bs_curve curve(basis, std::move(control_points), {});
  // Where the equations hardly determine the control points, these lie far off, and rounding errors grow.
  for (int i = 0; i < count; ++i) {
    HXL3_vec_3d at[1];
    curve.evaluate(parameters[i], HXL3_DS_UPPER, at);
    if (!coincident(at[0], points[i])) return {};
  }
  return curve;
}
