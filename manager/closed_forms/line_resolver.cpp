// Places a line, and whatever else is placed by its axis.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "closed_forms/contact.h"
#include "closed_forms/held_line.h"
#include "model/geometry.h"
#include "values/place_line.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;

// Distances from planes, lines and points share the letter D, so that one row of the table serves
// them all: A, F and P are read as A, D and D, the row "ADD".
char letter_of(const HXL3_fixed_constraint& to) {
  const char letter = HXL3_letter_of(to);
  return letter == 'F' || letter == 'L' || letter == 'P' ? 'D' : letter;
}

// Works on its own copy of the held line, and writes the line back whatever the result is. Unlike
// hold, it leaves the measure to its callers.
closed_form place(HXL3_held_line held, HXL3_ray_3d& line, HXL3_branch& branch) {
  const closed_form result = held.place(branch);
  line = held.line;
  return result;
}

// Shifts the line across itself and keeps its direction: a line along x through the origin, moved
// onto (3, 4, 0), shifts by (0, 4, 0).
void move_onto(HXL3_ray_3d& line, const HXL3_vec_3d& point) { line.point += point - line.project(point); }

// --- At angles, and at distances from planes, lines and points ---

closed_form hold(HXL3_ray_3d& line, const constraints& to, HXL3_branch& branch) {
  HXL3_held_line held(line);
  for (int i = 0; i < to.count(); ++i) held.hold(to[i]);
  const closed_form result = held.place(branch);
  branch.measure = held.measure();
  line = held.line;
  return result;
}

// --- Beside curves and surfaces, at the place where the constraint ends on them ---

closed_form beside_curve(HXL3_ray_3d& line, const constraints& to, HXL3_branch& branch) {
  // The rows "C" and "AC" put the curve last, so with two constraints the first is the angle.
  const HXL3_fixed_constraint& curve = to[to.count() - 1];
  if (to.count() > 1 && curve.type == HXL3_TANGENT) branch.measure = HXL3_not_placeable_as_it_stands;
  const std::optional<HXL3_ray_3d> tangent = HXL3_tangent_at_contact(curve);
  // Nothing has touched the line yet, so it stays as it was after this failure.
  if (!tangent) return closed_form::failed;

  HXL3_held_line held(line);
  if (to.count() > 1)
    held.hold(to[0]);
  else if (curve.type == HXL3_TANGENT && to.moving.solving_kind() == HXL3_g_node_type::line)
    held.hold_along(tangent->direction, branch);
  // The direction has to be settled first, since the offset and the outward normal below are taken
  // from the placed line.
  const closed_form result = place(held, line, branch);
  if (curve.type == HXL3_DISTANCE && curve.fixed_kind() == HXL3_g_node_type::circle) {
    HXL3_place_line_at_distance_from_circle(line, curve.circle(), curve.value_to_curve());
    return result;
  }

  const HXL3_vec_3d offset = line.project(tangent->point) - tangent->point;
  // Parallel lines have no common normal. Then the way from the contact to the line serves, or any
  // perpendicular if the line already passes through the contact.
  const HXL3_dir_3d outward = parallel(line.direction, tangent->direction)
                                  ? unit_or(offset, any_perpendicular(line.direction))
                                  : common_normal(line.direction, tangent->direction);
  const double gap = curve.value_to_curve();
  move_onto(line,
            tangent->point + (branch.next(HXL3_is_behind(dot(offset, outward))) ? -gap : gap) * outward);
  return result;
}

closed_form beside_surface(HXL3_ray_3d& line, const constraints& to, HXL3_branch& branch) {
  const std::optional<HXL3_ray_3d> normal = HXL3_normal_at_contact(to[0]);
  // Set before the early return, so that a missing normal also leaves a measure.
  branch.measure = normal ? HXL3_surely_placeable : HXL3_unplaceable_measure;
  if (!normal) return closed_form::failed;
  // A contact at height 1 with an upward normal and a value of 2 gives a point at height 3. The
  // line is held in the plane through it across the normal.
  const HXL3_vec_3d above = normal->point + to[0].value_ahead() * normal->direction;
  HXL3_held_line held(line);
  held.hold_in_plane({above, normal->direction});
  const closed_form result = place(held, line, branch);
  // A sweep is met anywhere along its ruling.
  if (to[0].fixed_kind() != HXL3_g_node_type::sweep_surface) move_onto(line, above);
  return result;
}

// --- As a mirror image ---

// An angle says how the line is directed, if there is one.
closed_form mirrored(HXL3_ray_3d& line, const constraints& to, HXL3_branch& branch) {
  const HXL3_fixed_constraint& partner = to[to.count() - 1];
  // The third geometry is the mirror plane and must be set here.
  const HXL3_ray_3d image = partner.ray().reflect(HXL3_pla_3d(*partner.third_geometry));
  HXL3_held_line held(line);
  // Without an angle the line is held parallel to the image, reversed where sign times value is
  // negative: a sign of -1 with a value of 1 reverses it.
  if (to.count() > 1)
    held.hold(to[0]);
  else
    held.hold_at_angle(
        oriented(partner.alignment.symmetric_direction_sign() * partner.value < 0.0, image.direction), 0.0);
  held.hold_on_point(image.point);
  return place(held, line, branch);
}

// --- The cases ---

constexpr HXL3_placing_case<HXL3_ray_3d> cases[] = {
    {"A", hold},           {"AA", hold},          {"AAD", hold},       {"AADD", hold},
    {"AD", hold},          {"ADD", hold},         {"ADDD", hold},      {"D", hold},
    {"DD", hold},          {"DDD", hold},         {"C", beside_curve}, {"AC", beside_curve},
    {"W", beside_surface}, {"S", beside_surface}, {"M", mirrored},     {"AM", mirrored},
};

}  // namespace

const HXL3_single_resolver* HXL3_line_resolver() {
  // Built at the first call and shared by all later ones, so callers must not delete it.
  static const HXL3_table_resolver<HXL3_ray_3d> resolver({cases, letter_of});
  return &resolver;
}

// --- Cylinders ---

namespace {

class cylinder_resolver : public HXL3_table_resolver<HXL3_ray_3d> {
 public:
  using HXL3_table_resolver::HXL3_table_resolver;

  // A cylinder that coincides with round geometry takes over its radius, if it may.
  HXL3_closed_form solve(HXL3_fixed_constraint_list& list) const override {
    // If several constraints qualify while the radius is free, the last one determines it.
    for (int i = 0; list.radius_free && i < list.count(); ++i) {
      const HXL3_geometry& known = *list[i].fixed_geometry;
      if (list[i].type == HXL3_COINCIDENT && known.has_axis() && known.has_radius())
        list.moving.move_radius_to(known.radius());
    }
    // The table's case runs with the radius already taken over, and a failure there doesn't set it
    // back here.
    return HXL3_table_resolver::solve(list);
  }
};

}  // namespace

const HXL3_single_resolver* HXL3_cylinder_resolver() {
  static const cylinder_resolver resolver({cases, letter_of});
  return &resolver;
}
