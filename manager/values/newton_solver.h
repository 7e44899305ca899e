#pragma once

#include <cmath>

// An equation with one unknown.
class HXL3_nr1_data {
 public:
  struct evaluation {
    double residual = 0.0;
    double derivative = 0.0;
  };

  // A residual below the first tolerance is a root. One below the second is accepted where there is no root.
  HXL3_nr1_data(double root_tolerance, double acceptable_tolerance)
      : root_(root_tolerance), acceptable_(acceptable_tolerance) {}
  HXL3_nr1_data(const HXL3_nr1_data&) = delete;
  HXL3_nr1_data& operator=(const HXL3_nr1_data&) = delete;

  // False where the equation isn't defined.
  virtual bool evaluate(evaluation& result, double t) = 0;

  bool is_root(double residual) const { return std::abs(residual) < root_; }
  bool is_acceptable(double residual) const { return std::abs(residual) < acceptable_; }

 protected:
  ~HXL3_nr1_data() = default;

 private:
  const double root_;
  const double acceptable_;
};

// Newton's method with step halving. When it fails, the result is the last iterate, or unchanged where the
// start can't be evaluated.
bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start);
