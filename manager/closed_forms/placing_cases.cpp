/*
 * Sorts the constraints of a list into the word by which a case is looked up, answers the side
 * questions of the kernels, and moves the geometry once a kernel has found its place. Word and
 * list are put in order together, so that a kernel can rely on where a constraint stands in the
 * list. A branch records the present sides as it is asked, and hands out the chosen ones while
 * they last.
 */
#include "closed_forms/placing_cases.h"

#include <algorithm>
#include <optional>

#include "model/geometry.h"
#include "model/relations.h"

HXL3_freedom_status HXL3_branch::next(const HXL3_freedom_status& present) {
  // The present side is recorded even where a chosen one is the answer.
  present_ = HXL3_freedom_status::concatenate(present, present_);
  // A choice is used only if it covers the whole question. With one choice left and two asked for
  // at once, both stay on the present side.
  const bool is_chosen = chosen_.code >= 0 && chosen_.length >= present.length;
  return is_chosen ? chosen_.take_front(present.length) : present;
}

HXL3_freedom_status HXL3_branch::present() const {
  if (HXL3_measure_is_unsolvable(measure)) return HXL3_freedom_status().set(HXL3_TOO_MANY_CONSTRAINTS);
  if (!HXL3_measure_is_placeable(measure)) return HXL3_freedom_status().set(HXL3_NO_CLOSED_FORM);
  return present_;
}

// --- Letters and words ---

char HXL3_letter_of(const HXL3_fixed_constraint& constraint) {
  // The type counts before the geometry: an angle to a plane is 'A', not 'F'.
  switch (constraint.type_class()) {
    case HXL3_ANGLE_LIKE: return 'A';
    case HXL3_SYMMETRY_LIKE: return 'M';
    default: break;
  }
  if (HXL3_joins_evaluated_axes(constraint.type, *constraint.moving_geometry, *constraint.fixed_geometry))
    return '?';  // which has no closed form
  switch (constraint.fixed_kind()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return 'P';
    case HXL3_g_node_type::circle: return 'L';
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return 'L';
    case HXL3_g_node_type::plane: return 'F';
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return 'C';
    case HXL3_g_node_type::sweep_surface: return 'W';
    case HXL3_g_node_type::parametric_surface: return 'S';
    default: return '?';
  }
}

bool HXL3_constraint_goes_before(char letter_a, const HXL3_fixed_constraint& a, char letter_b,
                                 const HXL3_fixed_constraint& b) {
  // The position in this string is the rank. A letter that isn't in it would not be found, and so
  // would come last.
  constexpr std::string_view letters = "?AMSWCFLPD";
  if (letter_a != letter_b) return letters.find(letter_a) < letters.find(letter_b);
  return a.order > b.order;
}

HXL3_case_word::HXL3_case_word(HXL3_fixed_constraint_list& list, char (*letter)(const HXL3_fixed_constraint&))
    : size_(static_cast<std::size_t>(list.count())) {
  // By insertion, so that equal ones keep their order.
  for (int i = 0; i < list.count(); ++i) {
    const char added = letter(list[i]);
    int place = i;
    for (; place > 0; --place) {
      // The list is swapped along with the letters. For "D" followed by "A", the 'A' passes the
      // 'D', which gives "AD" and puts the angle at index 0.
      if (!HXL3_constraint_goes_before(added, list[place], letters_[place - 1], list[place - 1])) break;
      list.swap(place, place - 1);
      letters_[place] = letters_[place - 1];
    }
    letters_[place] = added;
  }
}

// --- Moving ---

namespace {

// Geometry that turns round keeps what lies along the axis of the half turn. That is the axis of an angle, or
// the known direction that is most nearly perpendicular; of one that was itself turned round, the axis of
// that turn.
std::optional<HXL3_dir_3d> half_turn_axis(const HXL3_fixed_constraint_list& list, const HXL3_dir_3d& now) {
  const double resolution = HXL3_angular_resolution();
  const HXL3_geometry* best = nullptr;
  HXL3_dir_3d best_direction;
  // Directions almost parallel to the present one are never taken: nothing of them would be left
  // to make an axis of below.
  double best_cosine = 1.0 - 10.0 * resolution;
  for (int i = 0; i < list.count(); ++i) {
    const HXL3_geometry& known = *list[i].fixed_geometry;
    if (!known.has_direction()) continue;
    if (list[i].direction && perpendicular(*list[i].direction, now)) return list[i].direction;

    HXL3_dir_3d direction = known.direction();
    const HXL3_transform_3d& motion = known.current_transform();
    if (!motion.rotation_is_identity()) {
      const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
      // Of known geometry that was itself turned, only a half turn counts: a sine near zero and a
      // cosine that isn't positive.
      if (turn.sine >= resolution || turn.cosine > 0.0) continue;
      direction = turn.axis;
    }
    const double cosine = std::abs(dot(direction, now));
    const bool is_as_good = best && std::abs(cosine - best_cosine) < resolution;
    // Between directions that are equally good the comparison of geometries decides, not rounding.
    if (is_as_good ? HXL3_compare_geometries(known, *best) < 1 : cosine > best_cosine) continue;
    best = &known;
    best_direction = direction;
    best_cosine = cosine;
  }
  if (!best) return std::nullopt;
  // Only the part across the present direction is kept. For now = (1, 0, 0) and best = (0.6, 0.8,
  // 0) that leaves (0, 0.8, 0), so the axis is (0, 1, 0).
  return unit(best_direction - dot(now, best_direction) * now);
}

// What is there but for rounding stays.
void move(HXL3_geometry& geometry, const HXL3_transform_3d& motion) {
  if (!motion.is_identity(HXL3_strict)) geometry.apply_current(motion);
}

}  // namespace

void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_vec_3d& from, const HXL3_vec_3d& to) {
  move(list.moving, HXL3_transform_3d::translation_between(from, to));
}

void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_ray_3d& from, const HXL3_ray_3d& to) {
  std::optional<HXL3_dir_3d> axis;
  // Opposite directions have a cosine of -1, so the sum is zero. Any axis across them would then
  // do, and one has to be picked.
  if (HXL3_is_zero_angle(1.0 + dot(from.direction, to.direction)))
    axis = half_turn_axis(list, from.direction);
  move(list.moving,
       HXL3_transform_3d::align(from.point, from.direction, to.point, to.direction, axis ? &*axis : nullptr));
}

void HXL3_move_along(HXL3_fixed_constraint_list& list, const HXL3_pla_3d& from, const HXL3_pla_3d& to) {
  HXL3_move_along(list, HXL3_ray_3d(from.point, from.normal), HXL3_ray_3d(to.point, to.normal));
}
