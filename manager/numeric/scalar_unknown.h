#pragma once

#include <limits>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// An unknown that isn't a motion: a radius, a variable, the common value of a group of equal sizes, or a
// parameter of a help point on a curve or surface.
struct HXL3_scalar_unknown {
  double start = 0.0;  // before the first step
  double value = 0.0;
  int column = -1;    // -1 while it is held
  double unit = 1.0;  // a step x in the column changes it by x * unit: so all unknowns are lengths

  // Its bounds. A parameter that leaves a periodic range comes in again at the other end.
  static constexpr double unlimited = std::numeric_limits<double>::infinity();
  HXL3_parameter_range range{-unlimited, unlimited, false};
  // A value beyond a bound is reflected there instead of stopping: an unsigned angle that passes 0 or π.
  bool is_reflected = false;
  HXL3_discontinuity_side side = HXL3_DS_UPPER;  // from which the curve or surface is evaluated

  double change_by(const double* columns) const { return column < 0 ? 0.0 : columns[column] * unit; }
  void take_step(const double* columns);
  void change(double by);
  // The part of the step that leads to a bound; 1 or more if it leads to none.
  double part_within_range(const double* columns) const;
};
