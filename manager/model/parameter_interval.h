#pragma once

#include <optional>
#include <vector>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// The range of a parameter and its discontinuities: the places where the curve or surface isn't smooth there.
class HXL3_parameter_interval {
 public:
  HXL3_parameter_interval() = default;
  HXL3_parameter_interval(const HXL3_parameter_range& range, std::vector<double> discontinuities);
  // Brings them into the range. They stay in their order, by which the source knows them.
  void set_discontinuities(std::vector<double> values);
  // Not every source tells that it comes back to its start. Where its derivatives at the ends differ, that is
  // a corner.
  void join_ends(const HXL3_vec_3d& low, const HXL3_vec_3d& high);

  const HXL3_parameter_range& range() const { return range_; }
  const std::vector<double>& values() const { return values_; }
  int count() const { return static_cast<int>(values_.size()); }

  std::optional<int> find_value(double t) const;  // the index of the discontinuity at t
  // How the source is asked for t: in its range, and beside a discontinuity only where it knows one. Else the
  // index is their number.
  struct question {
    double t;
    int discontinuity;
    HXL3_discontinuity_side side;
  };
  question question_for(double t, HXL3_discontinuity_side side) const;
  // The fraction of the step that reaches the first discontinuity on its way; 2 when it crosses none. One
  // that the step starts at is crossed when the step leads away from the side given.
  double step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const;

 private:
  HXL3_parameter_range range_;
  std::vector<double> values_;
  bool has_corner_at_ends_ = false;  // the last discontinuity, which the source doesn't know
};
