#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "foundation/vec_3d.h"
#include "interface/enumerations.h"

// B-spline curves as plain values. The methods are those of Piegl and Tiller, The NURBS Book.

// The functions that a curve of this degree weighs its control points with, one for each.
struct HXL3_bs_basis {
  int degree = 0;
  std::vector<double> knots;  // never decreasing

  int count() const { return static_cast<int>(knots.size()) - degree - 1; }
  double low() const { return knots[degree]; }
  double high() const { return knots[count()]; }

  // The index of the knot at which the span begins that t lies in. At a knot, the span on the given side.
  int find_span(double t, HXL3_discontinuity_side side) const;
  // The nth derivatives at t of the functions that aren't zero in the span: degree + 1 values, of which the
  // last belongs to the function with the number of the span.
  void evaluate(int span, double t, int n, double* values) const;
  // Knots inside the range that stand there at least so many times, each once.
  std::vector<double> repeated_knots(int times) const;
};

class HXL3_bs_curve {
 public:
  HXL3_bs_curve() = default;
  // One for each function of the basis. Without weights, all points count alike.
  HXL3_bs_curve(HXL3_bs_basis basis, std::vector<HXL3_vec_3d> points, std::vector<double> weights);

  const HXL3_bs_basis& basis() const { return basis_; }
  const std::vector<HXL3_vec_3d>& points() const { return points_; }
  bool has_weights() const { return !weights_.empty(); }
  double weight(int i) const { return has_weights() ? weights_[i] : 1.0; }
  void set_points(std::vector<HXL3_vec_3d> points) { points_ = std::move(points); }

  // Writes the point at t, and as many derivatives as there is room for.
  void evaluate(double t, HXL3_discontinuity_side side, std::span<HXL3_vec_3d> values) const;
  // Moved by any matrix, in four rows. None when it takes a control point to infinity or beyond.
  std::optional<HXL3_bs_curve> transformed(const double (*matrix)[4]) const;

 private:
  HXL3_bs_basis basis_;
  std::vector<HXL3_vec_3d> points_;
  std::vector<double> weights_;
};

// Where the control points lie for a curve of the basis to be at given points at these parameters. Each point
// is an equation for about degree + 1 neighbours in a ring or a row of control points. They are solved once
// for all places to which the points may go.
class HXL3_interpolation {
 public:
  HXL3_interpolation(const HXL3_bs_basis& basis, bool is_periodic, std::span<const double> parameters);
  // None when the points don't determine them.
  std::vector<HXL3_vec_3d> control_points(std::span<const HXL3_vec_3d> points) const;

 private:
  struct rotation {
    double cosine = 1.0, sine = 0.0;

    void turn(auto& a, auto& b) const {
      const auto turned = cosine * a + sine * b;
      b = cosine * b - sine * a;
      a = turned;
    }
  };
  struct given_point {
    explicit given_point(int first) : lead(first) {}

    int lead;                         // the control point whose equation is the first to turn with its own
    std::vector<rotation> rotations;  // with that one and the next
  };

  void add(int first, const std::vector<double>& shares);
  int index(int point, int lead) const { return point < border_ ? point - lead : order_ + point - border_; }

  int order_;
  int count_;
  int border_;
  int all_;  // control points, with those of a ring that are the first again
  std::vector<given_point> given_;
  // The equation for each control point: the factors of the points from that one on, then of the border.
  std::vector<std::vector<double>> for_point_;
};

// The curve of the basis that is at each of the given points at its parameter. Of a periodic one, the last
// control points are the first again, and its parameters are the knots that its range is made up of. None
// when there is no such curve, or more than one.
std::optional<HXL3_bs_curve> HXL3_spline_interpolate(const HXL3_bs_basis& basis, bool is_periodic,
                                                     std::span<const double> parameters,
                                                     std::span<const HXL3_vec_3d> points);
// A basis that can do it. A periodic curve has one parameter more than points: the end of its period.
HXL3_bs_basis HXL3_spline_knots_from_parameters(int degree, bool is_periodic,
                                                std::span<const double> parameters);
