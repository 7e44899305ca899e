#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/constraints/group.h"
#include "engine/elements/curve.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/package/package.h"

namespace {

constexpr double pi = std::numbers::pi;

bool is_cone(eng_n* element) { return element->identify() == ZYR_CONE; }
bool is_evaluated(eng_n* element) { return element->class_elem() == ZYR_EVALUATED; }

// The host object of a piece, or else its second object.
void* object_of(eng_n* element, int piece) {
  void* const app = element->getAPP(piece);
  return app == nullptr ? element->getZYRI() : app;
}

// Asks the host for the closest parameters. In a chain, the nearest piece counts.
void find_parameters(eng_d::dimension_data& dimension) {
  // The first end must be a curve or surface, since on_first[0] is used below. The two degrees are
  // packed into one number: a surface (4) and a curve (2) give 2 + 10 * 4 = 42. Half a degree is
  // the number of parameters.
  eng_n *const first = dimension.first, *const second = dimension.second;
  const int degrees = second->degre() + 10 * first->degre();
  std::vector<double> on_first(first->degre() / 2), on_second(is_evaluated(second) ? second->degre() / 2 : 0);
  double nearest = 9999999;
  // An element without pieces is still tried once, with its second object. If the host finds
  // nothing, the parameters stay empty and parameters_on falls back to the middle.
  for (int i = 0; i < std::max(first->nAPP(), 1); ++i)
    for (int j = 0; j < std::max(second->nAPP(), 1); ++j) {
      const auto distance =
          host::nearest_parameters(degrees, on_first.data(), on_second.empty() ? nullptr : on_second.data(),
                                   object_of(first, i), object_of(second, j));
      // Written as a negated comparison, so that a distance that isn't a number is rejected too.
      if (!distance || !(*distance < nearest)) continue;
      nearest = *distance;
      dimension.first_parameters = on_first;
      dimension.second_parameters = on_second;
      // Only the first parameter depends on the piece. The vectors are copied for each better
      // pair, because the next call overwrites the buffers.
      dimension.first_parameters[0] = parameter_in_chain(first, i, on_first[0]);
      if (!on_second.empty()) dimension.second_parameters[0] = parameter_in_chain(second, j, on_second[0]);
    }
}

void trace_parameters(eng_d::dimension_data& dimension) {
  if (TRACE_ON == nullptr) return;
  const auto write = [](const char* text, eng_n* element, std::vector<double>& parameters) {
    passage(text, element, nullptr, parameters.data(), parameters.size() > 1 ? &parameters[1] : nullptr);
  };
  if (dimension.first_parameters.empty())
    passage("-> param non initialise a la creation d ", dimension.first, nullptr, nullptr, nullptr);
  else
    write("-> init param a la creation eng_d ", dimension.first, dimension.first_parameters);
  if (!dimension.second_parameters.empty())
    write("-> init param a la creation d ", dimension.second, dimension.second_parameters);
}

// The distance of two surfaces with this distance of axes or centres. The inverse of value_for_check.
double distance_of_surfaces(eng_d& dimension, double of_axes) {
  // The offset that value_for_check adds is found by trying it on a distance beyond both radii. If
  // it adds radii of 3 and 2, axes 12 apart give far_away = 29, a check value of 34 and an offset
  // of 5, so the surfaces are 7 apart. Axes 4 apart give 0.
  const double far_away = 2 * of_axes + round_surface_of(dimension.as_dimension->first)->radius() +
                          round_surface_of(dimension.as_dimension->second)->radius();
  const double radii = dimension.value_for_check(far_away) - far_away;
  return std::max({of_axes - radii, -of_axes - radii, 0.0});  // 0 when they intersect
}

// Constraints on cylinders and spheres end on their axes and centres.
void set_end(eng_d& dimension, eng_n*& end, eng_n* element) {
  // The constraint is listed by the axis or centre, not by the cylinder or sphere, and the
  // destructor removes it from the same element.
  end = element != nullptr && is_round(element) ? static_cast<eng_cd*>(element)->get_elem(0) : element;
  add_to_element(&dimension, end);
}
void set_ends(eng_d& dimension, eng_n* first, eng_n* second) {
  set_end(dimension, dimension.as_dimension->first, first);
  set_end(dimension, dimension.as_dimension->second, second);
}

}  // namespace

// --- Construction and destruction ---

// The delegated constructor has finished: when a callback throws below, the destructor runs.
eng_d::eng_d(void* app, int host_code, eng_n* first, eng_n* second)
    : eng_d(constraint_type::with_code(host_code).type, first, second, 0) {
  // The host object is stored only after it has been reserved. If the reservation throws, ~eng_c
  // doesn't release an object that was never reserved.
  host::reserve_constraint(app);
  setAPP(app);
  if (first == nullptr || second == nullptr) return;
  // The ends can simply be swapped, as both elements list the constraint already. This has to
  // happen before find_parameters, which relies on the order.
  if (is_evaluated(first) || is_evaluated(second)) {
    // A curve or surface is always the first end.
    if (!is_evaluated(first)) std::swap(as_dimension->first, as_dimension->second);
    if (host::functions.init_param != nullptr) find_parameters(*as_dimension);
    trace_parameters(*as_dimension);
  }
  if (!constraint_type::of(type()).has_value) return;
  // The value of a dimension with an external element stays at -1, which is_measured rejects,
  // until it is set.
  if (first->de_type_extern() == 0 && second->de_type_extern() == 0)
    set_measured_value(*this);
  else
    as_dimension->value = not_measured;
}
eng_d::eng_d(ZYR_type_cst type, eng_n* first, eng_n* second, double value)
    : eng_c(nullptr, constraint_type::of(type).code), as_dimension(new dimension_data()) {
  set_ends(*this, first, second);
  as_dimension->value = value;
}

eng_d::~eng_d() {
  while (!as_dimension->stand_ins.empty()) delete as_dimension->stand_ins.back();
  // These steps still read the ends, the hinge and the group, so the data is deleted last. Leaving
  // the group may delete it, if this was its last member.
  unregister(this);
  if (as_dimension->hinge != nullptr) as_dimension->hinge->remove_hinge(this);
  leave_group(this);
  remove_from_element(this, as_dimension->first);
  remove_from_element(this, as_dimension->second);
  delete as_dimension;
}

int eng_d::non_de_type_fixe() { return 1; }
void eng_d::lread(ZYR_type_cst& type, eng_n*& first, eng_n*& second) {
  type = get_UserType();
  first = as_dimension->first;
  second = as_dimension->second;
}

// --- Values ---

void set_measured_value(eng_d& dimension) {
  eng_d::dimension_data& data = *dimension.as_dimension;
  eng_n *const first = data.first, *const second = data.second;
  if (first == nullptr || second == nullptr) return;
  // This plain measurement stands for curves, surfaces and hinged dimensions, or without an
  // engine. Otherwise distances and the angles of two cones are calculated anew below.
  // is_specified isn't touched, so a later hinge may measure again.
  data.value = measure(dimension).measured;
  if (is_evaluated(first) || is_evaluated(second) || data.hinge != nullptr || REFENGINE == nullptr) return;
  if (dimension.type() == ZYR_DISTANCE) {
    data.value = REFENGINE->calcul_dim_value(ZYR_DISTANCE, first, second);
    if (is_round(first->user(3, &dimension)) || is_round(second->user(3, &dimension)))
      data.value = distance_of_surfaces(dimension, data.value);
  } else if (dimension.type() == ZYR_ANGLE && is_cone(composite_of(first)) && is_cone(composite_of(second))) {
    dimension.value(static_cast<eng_cn*>(composite_of(first)), static_cast<eng_cn*>(composite_of(second)));
  }
}

// A present contact is kept. Otherwise the distance of the points by which the elements were defined decides:
// leaning axes may intersect anywhere.
ZYR_orientation_cst nearest_orientation(eng_d& dimension) {
  // Both selected ends must be cylinders or spheres, since their radii are read below.
  const int present = check(dimension).direction;
  if (present == ZYR_ORIENTATION_ANTI_ALIGNED) return ZYR_ORIENTATION_ANTI_ALIGNED;
  const auto [first, second] = selected_ends(&dimension);
  const auto distance_to = [](const dimension_end& end, const HXL3_vec_3d& point) {
    const HXL3_vec_3d offset = point - end.point;
    // For an axis, the cross product with its unit direction gives the distance at right angles to
    // it, wherever its point lies.
    return length(end.kind == ZYR_LINE ? cross(offset, unit(end.direction)) : offset);
  };
  const measurement m = measure(dimension);
  const double distance =
      std::min(distance_to(m.first, m.second.point), distance_to(m.second, m.first.point));
  const auto [thinner, thicker] = std::minmax({first->radius(), second->radius()});
  // A present contact from inside gets some tolerance. With radii 2 and 5 the limit is 5, but 6 if
  // the two touch from inside now: at a distance of 5.5 they then stay aligned, and would be
  // anti-aligned otherwise.
  const double inside = present == ZYR_ORIENTATION_ALIGNED ? thicker + 0.5 * thinner : thicker;
  return distance > inside ? ZYR_ORIENTATION_ANTI_ALIGNED : ZYR_ORIENTATION_ALIGNED;
}

// Records whether two cylinders or spheres touch from inside or outside, if the host hasn't specified it.
static void set_drawn_orientation(eng_d& dimension) {
  const auto [first, second] = selected_ends(&dimension);
  if (dimension.get_UserType() != ZYR_TANGENCY || first == nullptr || second == nullptr || !is_round(first) ||
      !is_round(second) || dimension.get_orientation() != ZYR_ORIENTATION_NOT_SPECIFIED)
    return;
  // The flag below marks the orientation as a guess that may be reversed, unlike one from the
  // host.
  dimension.as_dimension->orientation = nearest_orientation(dimension);
  dimension.as_dimension->has_drawn_orientation = true;
}

std::optional<double> host_value(eng_d& dimension) {
  return host::value(constraint_of_host(&dimension)->getAPP());
}
double value_for_solver(eng_d& dimension) {
  const std::optional<double> known = host_value(dimension);
  // A value from the host is already one between axes and needs no conversion. Otherwise the
  // orientation is settled before value_for_check converts the value.
  if (!known) set_drawn_orientation(dimension);
  return known ? *known : dimension.value_for_check(dimension.value());
}

void invalidate_if_unsatisfied(eng_d& changed) {
  eng_s* const package = changed.inpaq();
  // The flag is tested first, so nothing is measured for a package that is due to be solved
  // anyway.
  if (package != nullptr && package->as_package->is_up_to_date && !is_satisfied(&changed))
    package->setuptodate(0);
}

double eng_d::value() { return as_dimension->value; }
void eng_d::value(double value) {
  // Setting the same value again doesn't count as a change, so a conflict isn't attributed to it,
  // but the value becomes specified all the same.
  if (value != as_dimension->value) record_change(this);
  as_dimension->value = value;
  as_dimension->is_specified = true;
  for (eng_d* stand_in : as_dimension->stand_ins)
    if (stand_in->de_type_extra1() == 0) stand_in->value(value);
  invalidate_if_unsatisfied(*this);
}
void eng_d::value(eng_cn* first, eng_cn* second) {
  // With cone angles 0.5 and 0.3, the result is 0.2 if the orientation is aligned and 0.8
  // otherwise. For opposite directions pi is added and the result folded back below pi: 0.5 + pi +
  // 0.3 = 3.94 becomes 2.34, and 0.5 + pi - 0.3 = 3.34 becomes 2.94. If a cone is null, only the
  // folding applies, to the value already there.
  const int side = get_orientation() == ZYR_ORIENTATION_ALIGNED ? 1 : -1;
  const bool is_opposite = get_aligned() == ZYR_ANTI_ALIGN;
  double& angle = as_dimension->value;
  if (first != nullptr && second != nullptr)
    angle = std::abs(first->angle() + (is_opposite ? pi + side * second->angle() : -side * second->angle()));
  if (angle > pi) angle = 2 * pi - angle;
}
double eng_d::setvalue(double value) {
  // Returns the value without storing it. Angles are brought into one turn from 0: -pi/2 has the
  // floor -1 and becomes 3/2 pi.
  return type() == ZYR_ANGLE ? value - std::floor(value / (2 * pi)) * 2 * pi : value;
}
int eng_d::specified_value() {
  return as_dimension->is_specified || (constraint_type::of(type()).has_value && is_measured(value()));
}
int eng_d::has_a_value() { return constraint_type::of(UTexceptCone()).has_value; }

int eng_d::get_rigidity() { return as_dimension->is_rigid; }
void eng_d::set_rigidity(int is_rigid) { as_dimension->is_rigid = is_rigid != 0; }

void eng_d::set_hinge(eng_ln* line) {
  if (as_dimension->hinge != nullptr) as_dimension->hinge->remove_hinge(this);
  as_dimension->hinge = line;
  if (line == nullptr) return;
  line->add_hinge(this);
  // An active constraint is already in the solver, which therefore needs a node for the new line
  // at once.
  if (as_constraint->is_active && !inpaq()->as_package->is_busy)
    inpaq()->as_package->solver->require_node(line);
  // The hinge has to be set by now, because it decides how set_measured_value gets its result. A
  // value that was specified is kept.
  if (!as_dimension->is_specified) set_measured_value(*this);
  invalidate_if_unsatisfied(*this);
}
eng_ln* eng_d::get_hinge() { return as_dimension->hinge; }

// --- Its parameters on curves and surfaces ---

std::array<double, 2> parameters_on(eng_d* dimension, eng_n* element) {
  if (dimension != nullptr) {
    const eng_d::dimension_data& ends = *dimension->as_dimension;
    // An element that isn't the second end is taken for the first. A curve has one parameter, and
    // the other is returned as 0.
    const std::vector<double>& known =
        element == ends.second ? ends.second_parameters : ends.first_parameters;
    if (!known.empty()) return {known[0], known.size() > 1 ? known[1] : 0};
  }
  double limits[9] = {};
  // The limits start as zeros, so ranges that aren't filled in give 0. Limits of 0, 10, -1 and 3
  // give the parameters 5 and 1.
  element->getbmat(limits);
  return {(limits[0] + limits[1]) / 2, (limits[2] + limits[3]) / 2};
}

double* eng_d::getpoon(int end) {
  std::vector<double>& parameters =
      end == 1 ? as_dimension->first_parameters : as_dimension->second_parameters;
  // The pointer leads into the vector itself: writing through it changes the dimension, and a
  // later setpoon may make it invalid.
  return parameters.empty() ? nullptr : parameters.data();
}
void eng_d::setpoon(eng_n* element, double* t, double* u) {
  if (element != as_dimension->first && element != as_dimension->second) return;
  std::vector<double>& parameters =
      element == as_dimension->second ? as_dimension->second_parameters : as_dimension->first_parameters;
  // A curve gets two entries as well, the second being 0 if it is new. A null pointer leaves its
  // parameter as it was.
  parameters.resize(2);
  if (t != nullptr) parameters[0] = *t;
  if (u != nullptr) parameters[1] = *u;
}
int eng_d::anchorpoints(double* p1, double* p2) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  const auto has_point = [](eng_n* element) {
    return element->identify() == ZYR_POINT || is_evaluated(element);
  };
  const auto read = [](eng_n* element, double* parameters, double* out) {
    if (!is_evaluated(element) || parameters != nullptr) element->evaluator_onlyp(out, parameters);
  };
  read(first, getpoon(1), p1);
  read(second, getpoon(2), p2);
  // The points may have been written even if the result is 0, as for a line. Without both ends
  // nothing is written.
  return has_point(first) && has_point(second);
}

// --- Groups and copies of cones ---

eng_md* eng_d::defined_with() { return as_dimension->group; }
// Sets only the pointer. The list of members is kept by the group, so use make_group and
// leave_group to change membership.
void eng_d::defined_with(eng_md* group) { as_dimension->group = group; }
int eng_d::is_leader() { return as_dimension->is_leader; }
void eng_d::unset_leader() { as_dimension->is_leader = false; }

eng_d* eng_d::get_sister(eng_d*& third) {
  third = nullptr;
  if (as_dimension->group == nullptr) return nullptr;
  const std::vector<eng_d*>& members = as_dimension->group->list();
  if (members.size() < 2) return nullptr;
  const bool is_first = members[0] == this;
  // For members A, B and C, A gets B and C, B gets A and C, and C gets A and B, the latter in
  // `third`. In a group of two, `third` stays null.
  if (members.size() > 2) third = members[2] == this ? members[1] : members[2];
  return is_first ? members[1] : members[0];
}

int eng_d::de_type_extra() { return 0; }
eng_n* eng_d::get_extracone1() { return as_dimension->first_cone; }
eng_n* eng_d::get_extracone2() { return as_dimension->second_cone; }
void eng_d::set_extracone1(eng_n* copy) { as_dimension->first_cone = copy; }
void eng_d::set_extracone2(eng_n* copy) { as_dimension->second_cone = copy; }
