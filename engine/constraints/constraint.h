#pragma once

// Private data of constraints.

#include <array>
#include <optional>
#include <vector>

#include "engine/host.h"

struct eng_c::constraint_data {
  ZYR_type_cst type = ZYR_DISTANCE;
  ZYR_type_cst user_type = ZYR_NO_CONSTRAINT;  // when it isn't set, `type` counts
  eng_s* package = nullptr;
  eng_a* registry = nullptr;  // that lists it
  int priority = 2;
  bool is_ignored = false;
  int id = 0;
  eng_n* fixed = nullptr;      // the element of a fix constraint
  bool has_specified = false;  // the element wasn't fixed before
  int last_change = 0;         // the count of changes at its latest one
  int created_at = 0;          // the count of changes at its construction

  // In the solver of its package. An attached constraint has nodes for its ends, an active one also a node of
  // its own. In a sequential package, a constraint is active only during its step.
  bool is_attached = false;
  bool is_active = false;
  d_node* node = nullptr;
  bool is_released = false;  // until the solve ends: see conflicts.h
};

// Changes of constraints are counted, so that a conflict can be attributed to the latest one.
void record_change(eng_c* constraint);
int last_change(eng_c* constraint);
int latest_change();  // of any constraint

// A dimension without a value yet. Conversions may have rounded it.
inline constexpr double not_measured = -1;
inline bool is_measured(double value) { return value >= 0.9 * not_measured; }

struct eng_d::dimension_data {
  eng_n* first = nullptr;
  eng_n* second = nullptr;
  double value = 0;
  bool is_specified = false;
  bool is_rigid = false;
  bool is_temporarily_rigid = false;  // see eng_s::modification
  eng_ln* hinge = nullptr;

  // The alignment and sides that are known; the host is asked for the others. 1, -1, or 0 for "not
  // specified"; an orientation may also be 2.
  std::optional<int> alignment;
  std::optional<int> first_side;
  std::optional<int> second_side;
  std::optional<int> orientation;
  // Whether the orientation was taken from the drawing, since the host hasn't specified it. If other
  // constraints contradict it, the opposite one is tried: see contact_reversal.cpp.
  bool has_drawn_orientation = false;
  bool is_reversed = false;
  int reversal_tried_at = 0;  // the latest change of a constraint when it was tried

  // The parameters of its ends on a curve (one) or surface (two).
  std::vector<double> first_parameters;
  std::vector<double> second_parameters;

  eng_md* group = nullptr;
  bool is_leader = true;
  eng_n* first_cone = nullptr;  // the copies of cones that carry its construction elements
  eng_n* second_cone = nullptr;
  std::vector<eng_d*> stand_ins;  // which it owns
};

// The elements that the user has selected: a cylinder or sphere instead of its axis or centre, unless the
// constraint refers to the axis or centre itself. A fix constraint has one end.
struct constraint_ends {
  eng_n* first = nullptr;
  eng_n* second = nullptr;
};
constraint_ends selected_ends(eng_c* constraint);

// The constraint that the host knows: the original of a stand-in.
eng_c* constraint_of_host(eng_c* constraint);

// The target value, if only the host knows it. For cylinders and spheres, it is the distance of axes and
// centres.
std::optional<double> host_value(eng_d& dimension);
// The target value for the solver, between axes and centres. Cylinders and spheres that touch then keep the
// orientation of the drawing.
double value_for_solver(eng_d& dimension);
// The orientation that is nearer to the present positions of two cylinders or spheres.
ZYR_orientation_cst nearest_orientation(eng_d& dimension);

// The parameters of an end on a curve (one) or surface (two). The default is the middle.
std::array<double, 2> parameters_on(eng_d* dimension, eng_n* element);

// Sets the value to the measured length or angle.
void set_measured_value(eng_d& dimension);

// To be called when the host has changed a dimension. If it is unsatisfied now, its package is solved again.
void invalidate_if_unsatisfied(eng_d& changed);

// Removes a constraint from its package and registry. To be called by the destructor of the derived class.
void unregister(eng_c* constraint);

// Elements list the constraints that end on them.
void add_to_element(eng_c* constraint, eng_n* element);
void remove_from_element(eng_c* constraint, eng_n* element);
// Called when an element is deleted before the constraint, which counts as satisfied from then on.
void detach_end(eng_c* constraint, eng_n* element);
