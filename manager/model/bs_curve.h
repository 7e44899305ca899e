#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "foundation/vec_3d.h"
#include "interface/enumerations.h"

// B-spline curves. The methods are those of Piegl and Tiller, The NURBS Book.

// The basis functions of a B-spline curve, one for each control point.
struct HXL3_bs_basis {
  int degree = 0;
  std::vector<double> knots;  // non-decreasing

  int count() const { return static_cast<int>(knots.size()) - degree - 1; }
  double low() const { return knots[degree]; }
  double high() const { return knots[count()]; }

  // The span that contains t, as the index of its first knot. If t is a knot, `side` selects the span.
  int find_span(double t, HXL3_discontinuity_side side) const;
  // Writes the nth derivatives at t of the degree + 1 functions that don't vanish in the span. The last of
  // them is the function with the index `span`.
  void evaluate(int span, double t, int n, double* values) const;
  // The inner knots with at least this multiplicity, without duplicates.
  std::vector<double> repeated_knots(int times) const;
};

class HXL3_bs_curve {
 public:
  HXL3_bs_curve() = default;
  // Takes one control point for each basis function. Without weights, the curve isn't rational.
  HXL3_bs_curve(HXL3_bs_basis basis, std::vector<HXL3_vec_3d> points, std::vector<double> weights);

  const HXL3_bs_basis& basis() const { return basis_; }
  const std::vector<HXL3_vec_3d>& points() const { return points_; }
  bool has_weights() const { return !weights_.empty(); }
  double weight(int i) const { return has_weights() ? weights_[i] : 1.0; }
  void set_points(std::vector<HXL3_vec_3d> points) { points_ = std::move(points); }

  // Writes the point at t and its first derivatives, as many as `values` can hold.
  void evaluate(double t, HXL3_discontinuity_side side, std::span<HXL3_vec_3d> values) const;
  // The curve transformed by a matrix with four rows, which may be projective. None if a control point would
  // be at infinity or beyond.
  std::optional<HXL3_bs_curve> transformed(const double (*matrix)[4]) const;

 private:
  HXL3_bs_basis basis_;
  std::vector<HXL3_vec_3d> points_;
  std::vector<double> weights_;
};

// Computes the control points of a curve that interpolates given points at given parameters. The basis
// functions are local, so the matrix is banded, and cyclic for a periodic curve. It is factorised once by
// Givens rotations, and then solved for any positions of the points.
class HXL3_interpolation {
 public:
  HXL3_interpolation(const HXL3_bs_basis& basis, bool is_periodic, std::span<const double> parameters);
  // Empty if the system is singular.
  std::vector<HXL3_vec_3d> control_points(std::span<const HXL3_vec_3d> points) const;

 private:
  struct rotation {
    double cosine = 1.0, sine = 0.0;

    void apply(auto& a, auto& b) const {
      const auto rotated = cosine * a + sine * b;
      b = cosine * b - sine * a;
      a = rotated;
    }
  };
  struct equation {
    explicit equation(int first) : first_row(first) {}

    int first_row;                    // row of the matrix with which the first rotation combines the equation
    std::vector<rotation> rotations;  // with this row and the following ones
  };

  void add(int first, const std::vector<double>& shares);
  int index(int point, int first_row) const {
    return point < border_ ? point - first_row : order_ + point - border_;
  }

  int order_;
  int count_;
  int border_;
  int control_point_count_;  // number of control points, including the repeated ones of a periodic curve
  std::vector<equation> equations_;
  // The rows of the triangular matrix: the coefficients of the band from the diagonal on, then those of the
  // border.
  std::vector<std::vector<double>> rows_;
};

// The curve that interpolates the given points at the given parameters. The last control points of a periodic
// curve are copies of the first, and its parameters have to be the knots of one period. None if there is no
// unique curve.
std::optional<HXL3_bs_curve> HXL3_spline_interpolate(const HXL3_bs_basis& basis, bool is_periodic,
                                                     std::span<const double> parameters,
                                                     std::span<const HXL3_vec_3d> points);
// A suitable basis for interpolation. A periodic curve has one parameter more than points: the end of its
// period.
HXL3_bs_basis HXL3_spline_knots_from_parameters(int degree, bool is_periodic,
                                                std::span<const double> parameters);
