/*
 * Answers the queries for points of curves and surfaces from a std::function, so that a test can
 * state a shape in a few lines. The formula has to return the derivatives along with the point,
 * since nothing here differentiates. A curve takes its limits and its discontinuities from one
 * interval; a sweep uses the same path for its profile and adds a direction.
 */
#pragma once

#include <functional>
#include <utility>

#include "application/model.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"

// Curves, sweep surfaces and surfaces given by formulas. The object of the application in memory only hears
// what becomes of them.

class formula_curve : public HXL3_geometry {
 public:
  using formula = std::function<HXL3_curve_evaluation(double)>;

  formula_curve(formula f, const HXL3_parameter_range& range)
      : formula_curve(std::move(f), range, HXL3_g_node_type::parametric_curve) {}

  // t reaches the formula unclamped, so a curve can be evaluated beyond its range. Both sides of a
  // discontinuity give the same value.
  HXL3_curve_evaluation source_curve(double t, HXL3_discontinuity_side) const override { return formula_(t); }
  HXL3_parameter_range parameter_limits() const override { return interval_.range(); }
  const HXL3_parameter_interval* discontinuity_record() const override { return &interval_; }
  // Keeps the range and replaces the discontinuities set before.
  void set_discontinuities(const std::vector<double>& at) { interval_ = {interval_.range(), at}; }

 protected:
  formula_curve(formula f, const HXL3_parameter_range& range, HXL3_g_node_type kind)
      : HXL3_geometry(&object_, kind), formula_(std::move(f)), interval_(range, {}) {}

 private:
  in_memory::geometry object_;
  formula formula_;
  HXL3_parameter_interval interval_;
};

class formula_sweep : public formula_curve {
 public:
  formula_sweep(formula profile, const HXL3_parameter_range& range,
                const HXL3_dir_3d& direction = HXL3_dir_3d::z_axis())
      : formula_curve(std::move(profile), range, HXL3_g_node_type::sweep_surface) {
    data_.direction = direction;
  }
};

class formula_surface : public HXL3_geometry {
 public:
  using formula = std::function<HXL3_surface_evaluation(double, double)>;

  formula_surface(formula f, const HXL3_parameter_range& u, const HXL3_parameter_range& v)
      : HXL3_geometry(&object_, HXL3_g_node_type::parametric_surface), formula_(std::move(f)), u_(u), v_(v) {}

  HXL3_surface_evaluation source_surface(double u, double v, HXL3_discontinuity_side,
                                         HXL3_discontinuity_side) const override {
    return formula_(u, v);
  }
  void parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const override {
    u = u_;
    v = v_;
  }

 private:
  in_memory::geometry object_;
  formula formula_;
  HXL3_parameter_range u_, v_;
};

// The circle lies in a plane of constant z and starts in the direction of x. With centre (9, 0, 0)
// and radius 1.5, t = 0 gives the point (10.5, 0, 0), the first derivative (0, 1.5, 0) and the
// second (-1.5, 0, 0). The lambda copies its arguments, so it may outlive them.
inline formula_curve::formula circle_formula(const HXL3_vec_3d& centre, double radius) {
  return [=](double t) {
    const HXL3_vec_3d spoke{radius * std::cos(t), radius * std::sin(t), 0};
    return HXL3_curve_evaluation{centre + spoke, {-spoke.y, spoke.x, 0}, -spoke};
  };
}
