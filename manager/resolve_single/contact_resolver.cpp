// Places curves and surfaces that are known by evaluation. One constraint has a closed form: the place where
// it ends on the geometry is put to where the known geometry wants it, and the geometry moves along as one
// body.

#include "model/geometry.h"
#include "resolve_single/contact.h"
#include "resolve_single/placing_cases.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;

// A circle counts as the curve that it is when the constraint says on which side; by its axis it says nothing
// about the place on a curve.
char letter_of(const HXL3_fixed_constraint& to) {
  if (to.fixed_kind() != HXL3_g_node_type::circle) return HXL3_letter_of(to);
  return to.type != HXL3_COINCIDENT && to.fixed_side_given() ? 'C' : '?';
}

HXL3_dir_3d across(const HXL3_dir_3d& axis, const HXL3_dir_3d& direction) {
  return parallel(axis, direction) ? any_perpendicular(axis) : unit(cross(cross(axis, direction), axis));
}

// What the known geometry is at the contact: a point, a line or the tangent of a curve, or a plane or the
// tangent plane of a surface. On a line and on a ruling the contact is free to slide.
struct known_contact {
  enum class form { none, point, line, plane };

  known_contact(const HXL3_fixed_constraint& to, const HXL3_vec_3d& now) {
    std::optional<HXL3_ray_3d> found;
    const char letter = letter_of(to);
    switch (letter) {
      case 'P': found = HXL3_ray_3d(to.point(), {}); break;
      case 'L': found = HXL3_ray_3d(to.ray().project(now), to.ray().direction); break;
      case 'C': found = HXL3_tangent_at_contact(to); break;
      case 'F': found = HXL3_ray_3d(to.plane().project(now), to.plane().normal); break;
      default: found = HXL3_normal_at_contact(to); break;
    }
    if (!found) return;
    if (letter == 'W') found->point = HXL3_ray_3d(found->point, to.fixed_geometry->direction()).project(now);
    place = *found;
    shape = letter == 'P' ? form::point : letter == 'L' || letter == 'C' ? form::line : form::plane;
  }

  form shape = form::none;
  HXL3_ray_3d place;  // with its tangent or normal
};

double distance_asked(const HXL3_fixed_constraint& to) {
  return to.fixed_kind() == HXL3_g_node_type::circle ? to.alternate_value : to.value;
}

// --- The place on the moving geometry, with its tangent or normal, after it is put to the contact ---

std::optional<HXL3_ray_3d> place_curve(HXL3_ray_3d tangent, const HXL3_fixed_constraint& to) {
  const known_contact known(to, tangent.point);
  const HXL3_vec_3d& place = known.place.point;
  const HXL3_dir_3d& direction = known.place.direction;
  const double distance = distance_asked(to);
  switch (known.shape) {
    case known_contact::form::none: return std::nullopt;
    case known_contact::form::point: {
      const HXL3_dir_3d away = unit_or(tangent.project(place) - place, any_perpendicular(tangent.direction));
      return HXL3_ray_3d(place + distance * away, tangent.direction);
    }
    case known_contact::form::line: {
      if (to.type == HXL3_TANGENT && to.fixed_kind() != HXL3_g_node_type::cylinder)
        tangent.direction = oriented(dot(tangent.direction, direction) < 0.0, direction);
      HXL3_vec_3d near, foot;
      tangent.closest_points(near, foot, known.place);
      const HXL3_dir_3d away = unit_or(near - foot, common_normal(tangent.direction, direction));
      const bool slides = letter_of(to) == 'L';
      return HXL3_ray_3d((slides ? foot : place) + distance * away, tangent.direction);
    }
    case known_contact::form::plane: break;
  }
  return HXL3_ray_3d(place + to.alignment.sign2() * distance * direction,
                     across(direction, tangent.direction));
}

std::optional<HXL3_ray_3d> place_surface(HXL3_ray_3d normal, const HXL3_fixed_constraint& to) {
  const known_contact known(to, normal.point);
  const HXL3_vec_3d& place = known.place.point;
  const HXL3_dir_3d& direction = known.place.direction;
  const double distance = distance_asked(to);
  switch (known.shape) {
    case known_contact::form::none: return std::nullopt;
    case known_contact::form::point: break;
    case known_contact::form::line:
      if (!perpendicular(normal.direction, direction)) normal.direction = across(direction, normal.direction);
      break;
    case known_contact::form::plane:
      return HXL3_ray_3d(place + to.alignment.sign2() * distance * direction,
                         oriented(to.alignment.relative_sign() < 0, direction));
  }
  return HXL3_ray_3d(place - to.alignment.sign1() * distance * normal.direction, normal.direction);
}

class contact_resolver final : public HXL3_single_resolver {
 public:
  explicit contact_resolver(bool is_curve) : is_curve_(is_curve) {}

  HXL3_freedom_status freedom_status(constraints& list) const override {
    const double determined = measure(list);
    if (HXL3_measure_is_unsolvable(determined)) return HXL3_freedom_status().set(HXL3_TOO_MANY_CONSTRAINTS);
    list.freedoms_left = HXL3_count_freedoms_left(list);
    const bool is_free = freedoms_taken(list) == 0;
    if (!is_free && !HXL3_measure_is_placeable(determined))
      return HXL3_freedom_status().set(HXL3_NO_CLOSED_FORM);
    list.is_parametric_case = !is_free;
    return {};
  }
  double measure(constraints& list) const override {
    if (freedoms_taken(list) > list.moving.n_dof()) return HXL3_unplaceable_measure;
    const bool is_known_case = list.count() == 1 && letter_of(list[0]) != '?';
    return is_known_case ? HXL3_surely_placeable : HXL3_not_placeable_as_it_stands;
  }
  closed_form solve(constraints& list) const override {
    if (!HXL3_measure_is_placeable(measure(list))) return closed_form::needs_iteration;
    const HXL3_fixed_constraint& to = list[0];
    const std::optional<HXL3_ray_3d> now =
        is_curve_ ? HXL3_tangent_at_contact(to, &list.moving) : HXL3_normal_at_contact(to, &list.moving);
    if (!now) return closed_form::failed;
    const std::optional<HXL3_ray_3d> placed = is_curve_ ? place_curve(*now, to) : place_surface(*now, to);
    if (!placed) return closed_form::failed;
    HXL3_move_along(list, *now, *placed);
    return closed_form::placed;
  }
  bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const override {
    return HXL3_constraint_goes_before(letter_of(a), a, letter_of(b), b);
  }

 private:
  static int freedoms_taken(const constraints& list) {
    int taken = 0;
    for (int i = 0; i < list.count(); ++i) taken += list[i].freedoms;
    return taken;
  }

  bool is_curve_;
};

}  // namespace

const HXL3_single_resolver* HXL3_curve_resolver() {
  static const contact_resolver resolver(true);
  return &resolver;
}
const HXL3_single_resolver* HXL3_surface_resolver() {
  static const contact_resolver resolver(false);
  return &resolver;
}
