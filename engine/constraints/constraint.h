#pragma once

// What the engine knows about constraints.

#include <array>
#include <optional>
#include <vector>

#include "engine/host.h"

struct eng_c::constraint_data {
  ZYR_type_cst type = ZYR_DISTANCE;
  ZYR_type_cst user_type = ZYR_NO_CONSTRAINT;  // until it is set, the type holds
  eng_s* package = nullptr;
  eng_a* registry = nullptr;  // into which it was entered
  int priority = 2;
  bool is_ignored = false;
  int id = 0;
  eng_n* fixed = nullptr;      // by a fix constraint
  bool has_specified = false;  // that alone has made it stay
  int last_change = 0;         // of what is asked for: the greatest came last
  int made_at = 0;             // the first one

  // In the solver of its package. Its ends have nodes there from when it has entered; in a sequential package
  // it is active only during its step.
  bool has_entered = false;
  bool is_active = false;
  d_node* node = nullptr;
  bool is_released = false;  // for the time of a solve, since it contradicts others
};

// Who asks for something else, and when somebody last did: a later change has a greater number.
void note_change(eng_c* constraint);
int last_change(eng_c* constraint);
int latest_change();  // of all

// The value of a dimension before it is measured, which a conversion may have rounded.
inline constexpr double not_measured = -1;
inline bool is_measured(double value) { return value >= 0.9 * not_measured; }

struct eng_d::dimension_data {
  eng_n* first = nullptr;
  eng_n* second = nullptr;
  double value = 0;
  bool is_specified = false;
  bool is_rigid = false;
  bool is_rigid_for_now = false;  // see eng_s::modification
  eng_ln* hinge = nullptr;

  // Answers that are known; the host is asked for the others. Each is 1, -1 or 0 for "not specified", and an
  // orientation may also be 2.
  std::optional<int> alignment;
  std::optional<int> first_side;
  std::optional<int> second_side;
  std::optional<int> orientation;
  // Nobody has asked for that orientation: it was read off the drawing. The opposite one is taken where
  // others leave only that, as far as they had been changed by then.
  bool is_contact_open = false;
  bool is_turned_around = false;
  int chosen_at = 0;

  // Where it ends on a curve (one parameter) or surface (two).
  std::vector<double> first_parameters;
  std::vector<double> second_parameters;

  eng_md* group = nullptr;
  bool is_leader = true;
  eng_n* first_cone = nullptr;  // copies of cones that carry its construction
  eng_n* second_cone = nullptr;
  std::vector<eng_d*> stand_ins;  // made by the engine; they end with it
};

// What the user sees it end on: the cylinder or sphere behind an axis or centre, unless that is meant itself.
// A fix constraint has one end.
struct constraint_ends {
  eng_n* first = nullptr;
  eng_n* second = nullptr;
};
constraint_ends ends_seen(eng_c* constraint);

// The constraint as the host knows it: what the engine's own stand in for, if there is such a one.
eng_c* told_as(eng_c* constraint);

// The value to solve for: the host may know it alone. That of cylinders and spheres is then the one between
// axes and centres.
std::optional<double> value_of_host(eng_d& dimension);
double value_between_axes(eng_d& dimension);  // from then on, round things that touch keep their contact
// Whether two round things are nearer to touching from inside, as they lie now, than from outside.
ZYR_orientation_cst nearest_contact(eng_d& dimension);

// Where it ends on a curve (one parameter) or surface (two): in the middle until somebody has said more.
std::array<double, 2> parameters_on(eng_d* dimension, eng_n* element);

// Takes the value that the dimension has now: a length or angle, or none.
void take_present_value(eng_d& dimension);

// Takes a constraint that ends out of its package and the registry, as long as it still is what it was.
void leave_everything(eng_c* constraint);

// Elements know the constraints that end on them; these keep both sides in step.
void tie(eng_c* constraint, eng_n* element);
void untie(eng_c* constraint, eng_n* element);
// The element ends before the constraint, which counts as satisfied from then on.
void lose_end(eng_c* constraint, eng_n* element);
