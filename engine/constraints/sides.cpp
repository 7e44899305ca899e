// Half spaces, alignment and orientation of a dimension: the known ones, and those that the host specifies.

#include <cmath>
#include <utility>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/mathematics/vectors.h"
#include "engine/root.h"

namespace {

bool has_sides(eng_n* element) {
  return element != nullptr &&
         (element->identify() == ZYR_PLANE || is_round(element) || element->identify() == ZYR_CONE);
}
bool is_plane(eng_n* element) { return element->identify() == ZYR_PLANE; }
bool is_simple(eng_n* element) {
  const ZYR_type_elem kind = composite_of(element)->identify();
  return kind == ZYR_POINT || kind == ZYR_LINE;
}
bool is_specified(const std::optional<int>& answer) { return answer == 1 || answer == -1; }

// Two cones that touch form a group. The angle between their axes has the alignment and orientation.
eng_d* angle_of_cones(eng_d* dimension) {
  eng_n *const first = dimension->as_dimension->first, *const second = dimension->as_dimension->second;
  if (composite_of(first)->identify() != ZYR_CONE || composite_of(second)->identify() != ZYR_CONE)
    return nullptr;
  eng_d* third = nullptr;
  eng_d* const sister = dimension->get_sister(third);
  return sister != nullptr && sister->type() == ZYR_ANGLE ? sister : nullptr;
}

// A sphere or circle lies on the side to which the cone opens, not beyond the apex. The plane is that of the
// apex, or of the circle. A circle may turn over during a solve, and then has the apex on its other side. So
// its half space is only specified when it has its distance already.
ZYR_HALF_SPACE side_of_opening(eng_d& dimension, eng_n* plane, eng_n* point) {
  eng_n *const first = composite_of(plane), *const second = composite_of(point);
  if (first->identify() == ZYR_CONE && second->identify() == ZYR_SPHERE) return ZYR_IN_FRONT;
  if (first->identify() != ZYR_CIRCLE || second->identify() != ZYR_CONE) return ZYR_HALF_SPACE_NOT_SPECIFIED;
  double circle[7], cone[7];
  first->getbmat(circle);
  second->getbmat(cone);
  const HXL3_vec_3d to_circle = read_vector(circle) - read_vector(cone);
  const HXL3_vec_3d circle_normal = read_vector(circle + 3), cone_axis = read_vector(cone + 3);
  const double target = host_value(dimension).value_or(dimension.value());
  const bool has_distance = std::abs(std::abs(dot(to_circle, circle_normal)) - target) <= tolerances().linear;
  if (!has_distance) return ZYR_HALF_SPACE_NOT_SPECIFIED;
  return dot(circle_normal, cone_axis) > 0 ? ZYR_BEHIND : ZYR_IN_FRONT;
}

}  // namespace

// --- Half spaces ---

ZYR_HALF_SPACE eng_a::get_space(eng_d* dimension, eng_n* element) {
  if (dimension == nullptr || element == nullptr) return ZYR_HALF_SPACE_NOT_SPECIFIED;
  eng_s* const owner = element->getinv(nullptr);
  if (dimension->de_type_extradimcone() != 0) {
    if (owner != nullptr && owner->de_type_extra_cone() != 0)
      element = static_cast<extracone*>(owner)->source_elem_of(element);
    return get_space(dimension->get_duplique(), element);
  }

  const auto [first, second] = selected_ends(dimension);
  const eng_d::dimension_data& known = *dimension->as_dimension;
  std::optional<int> side;
  if (element == first) side = known.first_side;
  // A point has no half space to record, so the host is asked each time.
  if (element == second) side = has_sides(first) ? known.second_side : known.first_side;
  const ZYR_HALF_SPACE specified =
      side ? ZYR_HALF_SPACE(*side) : host::half_space(dimension->getAPP(), element->getAPP());
  const bool is_open = specified == ZYR_HALF_SPACE_NOT_SPECIFIED && element->identify() == ZYR_PLANE;
  return is_open ? side_of_opening(*dimension, element, element == first ? second : first) : specified;
}

ZYR_HALF_SPACE eng_a::get_space_hxl(eng_d* dimension, eng_n* element) {
  if (dimension == nullptr || element == nullptr) return ZYR_HALF_SPACE_NOT_SPECIFIED;
  const auto [first, second] = selected_ends(dimension);
  if (first == nullptr || second == nullptr) return ZYR_HALF_SPACE_NOT_SPECIFIED;
  if (!is_round(first) && !is_round(second)) return get_space(dimension, element);

  // The solver receives axes and centres. With aligned surfaces, they lie behind.
  const ZYR_orientation_cst orientation = dimension->get_orientation();
  if (dimension->get_UserType() == ZYR_TANGENCY)
    return orientation == ZYR_ORIENTATION_ALIGNED        ? ZYR_BEHIND
           : orientation == ZYR_ORIENTATION_ANTI_ALIGNED ? ZYR_IN_FRONT
                                                         : ZYR_HALF_SPACE_NOT_SPECIFIED;
  const ZYR_HALF_SPACE side = get_space(dimension, element);
  const double radii = round_surface_of(first)->radius() + round_surface_of(second)->radius();
  const bool is_beyond_centre = int{orientation} * int{side} == 1 && radii > dimension->value();
  return is_beyond_centre ? ZYR_HALF_SPACE(-side) : side;
}

namespace {

// A change by the host takes effect in the next solve.
void invalidate(eng_d* dimension) {
  record_change(dimension);
  if (dimension->inpaq() != nullptr) dimension->inpaq()->setuptodate(0);
}
void record(eng_d* dimension, std::optional<int>& answer, int value) {
  const bool is_changed = answer && *answer != value;
  answer = value;
  if (is_changed) invalidate(dimension);
}

}  // namespace

void eng_d::set_halfspace(int side, int end) {
  if (end != 1 && end != 2) return;
  dimension_data& known = *as_dimension;
  std::optional<int>& here = end == 1 ? known.first_side : known.second_side;
  std::optional<int>& there = end == 1 ? known.second_side : known.first_side;
  record(this, here, side);
  // Two aligned surfaces lie on opposite sides of each other.
  if (is_specified(known.alignment) && !there && has_sides(end == 1 ? known.second : known.first))
    there = -*known.alignment * side;
  else if (is_specified(there) && !known.alignment)
    known.alignment = -*there * side;
}

void eng_d::set_align(int alignment) {
  dimension_data& known = *as_dimension;
  record(this, known.alignment, alignment);
  if (is_specified(known.first_side) && !known.second_side && has_sides(known.second))
    known.second_side = -*known.first_side * alignment;
  else if (is_specified(known.second_side) && !known.first_side && has_sides(known.first))
    known.first_side = -*known.second_side * alignment;
}

// --- Alignment and orientation ---

ZYR_ALIGNED eng_d::get_aligned() {
  eng_d* const original = get_duplique();
  // Coinciding cones and axis systems are aligned.
  if (type() == ZYR_PARALLELISM && get_UserType() == ZYR_COINCIDENCE) return ZYR_ALIGN;
  if (de_type_extra1() != 0) return original->get_aligned();
  if (de_type_extradimcone() != 0) {
    if (original == nullptr) return type() == ZYR_PARALLELISM ? ZYR_ALIGN : ZYR_ALIGNMENT_NOT_SPECIFIED;
    if (eng_d* const angle = get_UserType() == ZYR_TANGENCY ? angle_of_cones(this) : nullptr)
      return angle->get_aligned();
    return original->get_aligned();
  }
  if (!as_dimension->alignment) return host::alignment(getAPP());
  const int known = *as_dimension->alignment;
  return known == 1 ? ZYR_ALIGN : known == -1 ? ZYR_ANTI_ALIGN : ZYR_ALIGNMENT_NOT_SPECIFIED;
}

ZYR_orientation_cst eng_d::get_orientation() {
  if (de_type_extradimcone() != 0) {
    eng_d* const original = get_duplique();
    const bool may_ask_sister = get_UserType() == ZYR_TANGENCY && type() != ZYR_ANGLE;
    if (eng_d* const angle = may_ask_sister ? angle_of_cones(this) : nullptr) return angle->get_orientation();
    return original == nullptr ? ZYR_ORIENTATION_NOT_SPECIFIED : original->get_orientation();
  }
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return ZYR_ORIENTATION_NOT_SPECIFIED;
  if (type() != ZYR_ANGLE && (is_simple(first) || is_simple(second))) return ZYR_ORIENTATION_ANTI_ALIGNED;
  return as_dimension->orientation ? ZYR_orientation_cst(*as_dimension->orientation)
                                   : host::orientation(getAPP());
}
void eng_d::set_orientation(int orientation) {
  as_dimension->has_drawn_orientation = false;
  // Unlike the alignment, it isn't recorded when the solver asks for it. So the first call is a change, too.
  if (std::exchange(as_dimension->orientation, orientation) != orientation) invalidate(this);
}

// One decimal digit each; 0 when it isn't known.
int eng_d::get_cb_info() {
  const auto digit = [](const std::optional<int>& answer) { return answer ? *answer + 2 : 0; };
  const dimension_data& known = *as_dimension;
  return digit(known.alignment) + 10 * digit(known.first_side) + 100 * digit(known.second_side) +
         1000 * digit(known.orientation);
}

// --- Which of them apply to a dimension ---

int eng_d::has_a_halfspace() {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  return UTexceptCone() == ZYR_DISTANCE && !(is_simple(first) && is_simple(second));
}

int eng_d::has_an_alignment() {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  const auto is_line = [](eng_n* element) {
    return element->identify() == ZYR_LINE || element->identify() == ZYR_CYLINDER;
  };
  const ZYR_type_cst requested = UTexceptCone();
  const bool is_parallel_kind = requested == ZYR_PARALLELISM || requested == ZYR_COINCIDENCE;
  if (is_plane(first) && is_plane(second)) return is_parallel_kind || requested == ZYR_DISTANCE;
  if (is_line(first) && is_line(second)) return is_parallel_kind;
  return requested == ZYR_PERPENDICULARITY &&
         ((is_plane(first) && is_line(second)) || (is_line(first) && is_plane(second)));
}

int eng_d::has_an_orientation() {
  const ZYR_type_cst requested = UTexceptCone();
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr || (requested != ZYR_DISTANCE && requested != ZYR_TANGENCY))
    return 0;
  eng_n *const a = round_surface_of(first), *const b = round_surface_of(second);
  return (is_round(a) && (is_round(b) || is_plane(b))) || (is_round(b) && is_plane(a));
}
