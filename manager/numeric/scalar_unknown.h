#pragma once

#include <limits>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// A number that a group is solved for, next to the motions of its bodies: a radius, a variable, the common
// value of a group of equal sizes, or a parameter of the place where a dimension ends on a curve or surface.
struct HXL3_scalar_unknown {
  double start = 0.0;  // its value when the iteration began
  double value = 0.0;
  int column = -1;    // none while it is held
  double unit = 1.0;  // a step x in its column adds x * unit, so that all columns are lengths

  // Where it may go. A parameter that leaves a periodic range comes in again at the other end.
  static constexpr double unlimited = std::numeric_limits<double>::infinity();
  HXL3_parameter_range range{-unlimited, unlimited, false};
  HXL3_discontinuity_side side = HXL3_DS_UPPER;  // from which the curve or surface is evaluated

  double change_by(const double* columns) const { return column < 0 ? 0.0 : columns[column] * unit; }
  void take_step(const double* columns);
  void change(double by);
  // The part of the step that leads to the end of a bounded range; 1 or more if it stays inside.
  double part_within_range(const double* columns) const;
};
