#pragma once

// Whether a dimension is satisfied at the present positions of its elements.

#include "engine/host.h"

struct measurement;

// Why a dimension is unsatisfied; see eng_d::isnotchecked.
enum dimension_fault : int {
  DIMENSION_SATISFIED = 0,
  WRONG_GEOMETRY = 1,
  WRONG_DIRECTION = 2,
  WRONG_VALUE = 3,
  WRONG_DISTANCE_OF_ROUND = 4,  // with a cylinder or sphere
};

struct dimension_check {
  int fault = DIMENSION_SATISFIED;
  double target = -1;
  double measured = -1;
  int direction = 9;          // alignment of the ends: 1, -1, or 9 when it doesn't matter
  int side = 9;               // half space of the other end: likewise
  bool is_converted = false;  // the value is that of axes and centres
};
dimension_check check(eng_d& dimension);

// One check for each type of constraint: see constraint_type.h.
dimension_fault check_length(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_angle(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_alignment(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_tangency(eng_d& dimension, const measurement& m, dimension_check& result);

inline bool is_satisfied(eng_d* dimension) { return check(*dimension).fault == DIMENSION_SATISFIED; }
