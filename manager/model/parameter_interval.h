#pragma once

#include <optional>
#include <vector>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// The range of a parameter and its discontinuities: the places where the curve or surface isn't smooth there.
class HXL3_parameter_interval {
 public:
  HXL3_parameter_interval() = default;
  // Brings the discontinuities into the range. They stay in their order, by which the source knows them.
  HXL3_parameter_interval(const HXL3_parameter_range& range, std::vector<double> discontinuities);

  const HXL3_parameter_range& range() const { return range_; }
  const std::vector<double>& values() const { return values_; }
  int count() const { return static_cast<int>(values_.size()); }

  std::optional<int> find_value(double t) const;  // the index of the discontinuity at t
  // The fraction of the step that reaches the first discontinuity on its way; 2 when it crosses none. One
  // that the step starts at is crossed when the step leads away from the side given.
  double step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const;

 private:
  HXL3_parameter_range range_;
  std::vector<double> values_;
};
