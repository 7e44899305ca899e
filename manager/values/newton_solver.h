#pragma once

#include <cmath>

// An equation with one unknown, for as long as it is being solved.
class HXL3_nr1_data {
 public:
  struct evaluation {
    double residual = 0.0;
    double derivative = 0.0;
  };

  // Residuals below the first tolerance are a root; those below the second will do where there is none.
  HXL3_nr1_data(double root_tolerance, double acceptable_tolerance)
      : root_(root_tolerance), acceptable_(acceptable_tolerance) {}
  HXL3_nr1_data(const HXL3_nr1_data&) = delete;
  HXL3_nr1_data& operator=(const HXL3_nr1_data&) = delete;

  // False where the equation can't be stated.
  virtual bool evaluate(evaluation& result, double t) = 0;

  bool is_root(double residual) const { return std::abs(residual) < root_; }
  bool is_acceptable(double residual) const { return std::abs(residual) < acceptable_; }

 protected:
  ~HXL3_nr1_data() = default;

 private:
  const double root_;
  const double acceptable_;
};

// By Newton's method. When it fails, the result is the last place that it reached; but a start that can't be
// evaluated leaves it.
bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start);
