#pragma once

// What a dimension measures where its elements are now. Cylinders and spheres are measured by their axes and
// centres, curves and surfaces by what stands for them where the dimension touches them.

#include "engine/host.h"
#include "foundation/vec_3d.h"

struct dimension_end {
  ZYR_type_elem kind = ZYR_NO_ELEMENT;  // point, line or plane
  HXL3_vec_3d point;
  HXL3_vec_3d direction;
  bool stands_for_round = false;  // for a cylinder or sphere
  bool is_bent = false;           // a curve or surface, which runs that way only there
};

struct measurement {
  ZYR_type_cst kind = ZYR_NO_CONSTRAINT;
  double asked = -1;         // the value of the dimension, where its kind has one
  double measured = -1;      // a length or an angle
  bool is_possible = false;  // the elements lie to each other as the kind demands, whatever the value is
  dimension_end first;
  dimension_end second;
  bool is_special = false;  // a cylinder, sphere, curve or surface takes part
  bool is_contact = false;  // with a curve or surface
};
measurement measure(eng_d& dimension);
double least_turn(const measurement& m);  // by which its directions may differ

// What types measure, for the table of them (constraint_type.h).
bool measure_length(eng_d& dimension, measurement& m);
bool measure_coincidence(eng_d& dimension, measurement& m);
bool measure_angle(eng_d& dimension, measurement& m);
bool measure_right_angle(eng_d& dimension, measurement& m);
bool measure_parallelism(eng_d& dimension, measurement& m);
