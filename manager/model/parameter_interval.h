#pragma once

#include <optional>
#include <vector>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// The range of a parameter, with the discontinuities of the curve or surface in it.
class HXL3_parameter_interval {
 public:
  HXL3_parameter_interval() = default;
  HXL3_parameter_interval(const HXL3_parameter_range& range, std::vector<double> discontinuities);
  // Wraps or clamps them to the range. Their order is kept, since the source refers to them by index.
  void set_discontinuities(std::vector<double> values);
  // Called if the ends of a curve coincide, though the source doesn't declare it periodic. If the derivatives
  // at the ends differ, there is a discontinuity.
  void join_ends(const HXL3_vec_3d& low, const HXL3_vec_3d& high);

  const HXL3_parameter_range& range() const { return range_; }
  const std::vector<double>& values() const { return values_; }
  int count() const { return static_cast<int>(values_.size()); }

  std::optional<int> find_value(double t) const;  // the index of the discontinuity at t
  // The arguments for evaluating the source at t: the parameter in its range, and the discontinuity at t if
  // the source has one there. Otherwise the index is the number of discontinuities.
  struct question {
    double t;
    int discontinuity;
    HXL3_discontinuity_side side;
  };
  question question_for(double t, HXL3_discontinuity_side side) const;
  // The fraction of the step at which it reaches the first discontinuity; 2 if it doesn't reach one. A
  // discontinuity at the start of the step counts if the step leads across it from the given side.
  double step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const;

 private:
  HXL3_parameter_range range_;
  std::vector<double> values_;
  bool has_corner_at_ends_ = false;  // the last discontinuity, unknown to the source
};
