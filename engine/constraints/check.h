#pragma once

// Whether a dimension holds where its elements are now. Reports, records and traces all ask here.

#include "engine/host.h"

struct measurement;

// Why it doesn't hold; see eng_d::isnotchecked.
enum dimension_fault : int {
  DIMENSION_HOLDS = 0,
  WRONG_GEOMETRY = 1,
  WRONG_DIRECTION = 2,
  WRONG_VALUE = 3,
  WRONG_DISTANCE_TO_ROUND = 4,
};

struct dimension_check {
  int fault = DIMENSION_HOLDS;
  double asked = -1;
  double measured = -1;
  int direction = 9;  // 1, -1, or 9 when it doesn't matter; so is the side
  int side = 9;
  bool is_converted = false;
};
dimension_check check(eng_d& dimension);

// What types are judged by, for the table of them (constraint_type.h).
dimension_fault check_length(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_angle(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_sense(eng_d& dimension, const measurement& m, dimension_check& result);
dimension_fault check_tangency(eng_d& dimension, const measurement& m, dimension_check& result);

inline bool holds(eng_d* dimension) { return check(*dimension).fault == DIMENSION_HOLDS; }
