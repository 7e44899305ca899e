#pragma once

// Measures a dimension at the present positions of its elements. Cylinders and spheres are measured by their
// axes and centres, curves and surfaces by a point, line or plane at the parameters of the dimension.

#include "engine/host.h"
#include "foundation/vec_3d.h"

struct dimension_end {
  ZYR_type_elem kind = ZYR_NO_ELEMENT;  // point, line or plane
  HXL3_vec_3d point;
  HXL3_vec_3d direction;
  bool represents_round = false;  // for a cylinder or sphere
  bool is_curved = false;         // of a curve or surface, whose direction is only valid at this point
};

struct measurement {
  ZYR_type_cst kind = ZYR_NO_CONSTRAINT;
  double target = -1;        // when this kind has a value
  double measured = -1;      // a length or an angle
  bool is_possible = false;  // the geometry fits, whatever the value is
  dimension_end first;
  dimension_end second;
  bool is_special = false;  // an end is a cylinder, sphere, curve or surface
  bool is_contact = false;  // a tangency with a curve or surface
};
measurement measure(eng_d& dimension);
double angular_tolerance(const measurement& m);  // for the angle between the directions

// One measurement for each type of constraint: see constraint_type.h.
bool measure_length(eng_d& dimension, measurement& m);
bool measure_coincidence(eng_d& dimension, measurement& m);
bool measure_angle(eng_d& dimension, measurement& m);
bool measure_right_angle(eng_d& dimension, measurement& m);
bool measure_parallelism(eng_d& dimension, measurement& m);
