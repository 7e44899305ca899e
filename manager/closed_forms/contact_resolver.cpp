// Places curves and surfaces that are known by evaluation. One constraint has a closed form: the place where
// it ends on the geometry is put to where the known geometry wants it, and the geometry moves along as one
// body. The rulings of a sweep may be directed by angles besides.

#include <numbers>

#include "closed_forms/contact.h"
#include "closed_forms/gradient.h"
#include "closed_forms/placing_cases.h"
#include "foundation/short_list.h"
#include "model/geometry.h"
#include "values/geo_3d.h"
#include "values/help_point.h"
#include "values/place_point.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;

// --- The place on the moving geometry, with its tangent or normal, after it is put to the contact ---

std::optional<HXL3_ray_3d> place_curve(HXL3_ray_3d tangent, const HXL3_fixed_constraint& to) {
  const HXL3_geometry_at_contact known(to, tangent.point);
  const HXL3_vec_3d& place = known.point;
  const HXL3_dir_3d& direction = known.direction;
  const double distance = to.value_to_curve();
  switch (known.shape) {
    case HXL3_geometry_at_contact::form::none: return std::nullopt;
    case HXL3_geometry_at_contact::form::point: {
      // The curve keeps its direction here; it is shifted until its tangent passes the point at
      // the distance. With the point at the origin, a tangent along z through (3, 4, 7) and
      // distance 2, the contact comes to (1.2, 1.6, 0). A tangent that leads through the point has
      // no side, so one is picked.
      const HXL3_dir_3d away = unit_or(tangent.project(place) - place, any_perpendicular(tangent.direction));
      return HXL3_ray_3d(place + distance * away, tangent.direction);
    }
    case HXL3_geometry_at_contact::form::line: {
      // Tangency to a cylinder leaves the direction alone: a curve may pass across the axis, and
      // what counts is the distance between the two.
      if (to.type == HXL3_TANGENT && to.fixed_kind() != HXL3_g_node_type::cylinder)
        tangent.direction = oriented_like(tangent.direction, direction);
      HXL3_vec_3d near, foot;
      tangent.closest_points(near, foot, {place, direction});
      const HXL3_dir_3d away = unit_or(near - foot, common_normal(tangent.direction, direction));
      const bool slides = HXL3_contact_letter(to) == 'L';
      // Along a line the contact may slide to the foot. The tangent of a curve holds just at its
      // own place, so the contact has to go there.
      return HXL3_ray_3d((slides ? foot : place) + distance * away, tangent.direction);
    }
    case HXL3_geometry_at_contact::form::plane: break;
  }
  // The tangent loses its part along the normal, so the curve lies along the plane where it
  // touches, shifted to the side that the alignment names.
  return HXL3_ray_3d(place + to.alignment.sign2() * distance * direction,
                     HXL3_turn_across(direction, tangent.direction));
}

// A ruling that is directed already stays so.
std::optional<HXL3_ray_3d> place_surface(HXL3_ray_3d normal, const HXL3_fixed_constraint& to,
                                         const HXL3_dir_3d* ruling = nullptr) {
  const HXL3_geometry_at_contact known(to, normal.point);
  const HXL3_dir_3d& direction = known.direction;
  const double distance = to.value_to_curve();
  switch (known.shape) {
    case HXL3_geometry_at_contact::form::none: return std::nullopt;
    case HXL3_geometry_at_contact::form::point: break;
    case HXL3_geometry_at_contact::form::line:
      if (!ruling) {
        // A surface that is free to turn takes the line into its tangent plane by the smallest
        // turn of its normal.
        normal.direction = HXL3_turn_across(direction, normal.direction);
      } else if (!parallel(*ruling, direction)) {
        // With the ruling directed, the normal has to be across both it and the line. If these two
        // are parallel, the normal is across the line already and stays.
        normal.direction = oriented_like(normal.direction, common_normal(*ruling, direction));
      }
      break;
    case HXL3_geometry_at_contact::form::plane: {
      // The ruling lies in the tangent plane, so no shift helps one that is directed out of the
      // known plane.
      if (ruling && !perpendicular(*ruling, direction)) return std::nullopt;
      const int sense = to.alignment.relative_sign();
      // Where the alignment leaves the sense open, the way the normals face now decides.
      const bool is_turned = sense != 0 ? sense < 0 : HXL3_is_turned(dot(normal.direction, direction));
      return HXL3_ray_3d(known.point + to.alignment.sign2() * distance * direction,
                         oriented(is_turned, direction));
    }
  }
  // With normal (0, 0, 1), distance 5 and a positive sign, the contact goes 5 below the known
  // point, which then lies ahead of the surface.
  return HXL3_ray_3d(known.point - to.alignment.sign1() * distance * normal.direction, normal.direction);
}

// Takes the contact, with its tangent or normal, to the wanted place by one motion of the whole
// geometry. Just one constraint is handled; a longer list goes to iteration.
class contact_resolver final : public HXL3_single_resolver {
 public:
  explicit contact_resolver(bool is_curve) : is_curve_(is_curve) {}

  HXL3_freedom_status freedom_status(constraints& list) const override {
    const double determined = measure(list);
    if (HXL3_measure_is_unsolvable(determined)) return HXL3_freedom_status().set(HXL3_TOO_MANY_CONSTRAINTS);
    // Without a constraint that takes freedom there is nothing to solve and nothing wrong, though
    // measure() knows no closed form for an empty list.
    const bool is_free = freedoms_taken(list) == 0;
    if (!is_free && !HXL3_measure_is_placeable(determined))
      return HXL3_freedom_status().set(HXL3_NO_CLOSED_FORM);
    return {};
  }
  double measure(constraints& list) const override {
    // Comes before the number of constraints: 7 freedoms taken from a geometry with 6 are too
    // many, which is a stronger answer than that there is no closed form.
    if (freedoms_taken(list) > list.moving.n_dof()) return HXL3_unplaceable_measure;
    const bool is_known_case = list.count() == 1 && HXL3_contact_letter(list[0]) != '?';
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
    return HXL3_constraint_goes_before(HXL3_contact_letter(a), a, HXL3_contact_letter(b), b);
  }

 private:
  static int freedoms_taken(const constraints& list) {
    int taken = 0;
    for (int i = 0; i < list.count(); ++i) taken += list[i].freedoms;
    return taken;
  }

  bool is_curve_;
};

// --- Sweeps ---

class sweep_resolver final : public HXL3_single_resolver {
 public:
  HXL3_freedom_status freedom_status(constraints& list) const override {
    const held_sweep held(list);
    // With angles alone the sweep has just its direction to settle, as a plane has.
    if (!held.contact) return HXL3_plane_resolver()->freedom_status(list);
    const double determined = measure(list);
    if (HXL3_measure_is_unsolvable(determined)) return HXL3_freedom_status().set(HXL3_TOO_MANY_CONSTRAINTS);
    if (!HXL3_measure_is_placeable(determined)) return HXL3_freedom_status().set(HXL3_NO_CLOSED_FORM);
    HXL3_branch branch;
    // A trial on a copy: the sweep stays where it is, while the branch learns which solutions
    // there are.
    HXL3_dir_3d ruling = list.moving.direction();
    held.direct(ruling, branch);
    return branch.present();
  }
  double measure(constraints& list) const override {
    const held_sweep held(list);
    if (!held.contact) return HXL3_plane_resolver()->measure(list);
    if (!held.has_closed_form) return HXL3_not_placeable_as_it_stands;
    if (held.angles.size() < 2) return HXL3_surely_placeable;
    return HXL3_independence_of_angles(list.moving.direction(), held.angles[0].to, held.angles[1].to);
  }
  closed_form solve(constraints& list) const override {
    const held_sweep held(list);
    if (!held.contact) return HXL3_plane_resolver()->solve(list);
    if (!held.has_closed_form) return closed_form::needs_iteration;
    const HXL3_transform_3d start = list.moving.current_transform();
    const closed_form result = place(list, held);
    // place() turns the sweep before it knows whether the rest works out, so a failure has to take
    // that back.
    if (result != closed_form::placed) list.moving.set_transform(start);
    return result;
  }
  bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const override {
    return HXL3_constraint_goes_before(HXL3_contact_letter(a), a, HXL3_contact_letter(b), b);
  }

 private:
  // Two angles at the most direct the rulings; one contact places the surface.
  struct held_sweep {
    explicit held_sweep(const constraints& list) {
      int contacts = 0;
      for (int i = 0; i < list.count(); ++i) {
        const HXL3_fixed_constraint& to = list[i];
        if (to.type_class() != HXL3_ANGLE_LIKE) {
          ++contacts;
          // Points into the list, so a held_sweep mustn't outlive it. With several contacts this
          // is the last, and the count below refuses them.
          contact = &to;
        } else if (angles.size() < 2) {
          angles.add({to.normal(), to.value});
        } else {
          has_closed_form = false;
        }
      }
      if (contacts != 1) {
        has_closed_form = has_closed_form && contacts == 0;
        return;
      }
      const char letter = HXL3_contact_letter(*contact);
      const bool is_surface = letter == 'F' || letter == 'W' || letter == 'S';
      // Touching a surface already tells one angle of the ruling, so two others besides would be
      // one too many.
      if (letter == '?' || letter == 'M' || (is_surface && angles.size() == 2)) has_closed_form = false;
      if (!has_closed_form || !is_surface || angles.is_empty()) return;
      // Rulings run along the surface that is touched.
      const HXL3_geometry_at_contact known(*contact, list.moving.position());
      // The touched plane becomes a second angle of 90 degrees to its normal, unless the first
      // says just that. The same direction twice would leave the ruling open.
      if (known.shape == HXL3_geometry_at_contact::form::plane && !is_across(known.direction))
        angles.add({known.direction, 0.5 * std::numbers::pi});
    }
    bool is_across(const HXL3_dir_3d& normal) const {
      return HXL3_is_zero_angle(std::cos(angles[0].size)) && parallel(angles[0].to, normal);
    }

    bool direct(HXL3_dir_3d& ruling, HXL3_branch& branch) const {
      if (angles.is_empty()) return true;
      const auto& [a, a_size] = angles[0];
      if (angles.size() == 1) return HXL3_place_direction_at_angle(ruling, a, a_size) != HXL3_no_placement;
      const auto& [b, b_size] = angles[1];
      // Two angles leave up to two rulings: at 90 degrees to both x and y it may run along z or
      // against it. The current side is handed to the branch, which settles it.
      const HXL3_freedom_status side = branch.next(HXL3_direction_side(ruling, a, b));
      return HXL3_place_direction_at_two_angles(ruling, a, b, a_size, b_size, side) != HXL3_no_placement;
    }

    struct held_angle {
      HXL3_dir_3d to;
      double size = 0.0;
    };
    HXL3_short_list<held_angle, 2> angles;
    const HXL3_fixed_constraint* contact = nullptr;
    bool has_closed_form = true;
  };

  static closed_form place(constraints& list, const held_sweep& held) {
    HXL3_geometry& sweep = list.moving;
    std::optional<HXL3_ray_3d> now = HXL3_normal_at_contact(*held.contact, &sweep);
    if (!now) return closed_form::failed;
    const bool is_directed = !held.angles.is_empty();
    HXL3_dir_3d ruling = sweep.direction();
    if (is_directed) {
      HXL3_branch branch(list.chosen);
      const HXL3_dir_3d before = ruling;
      if (!held.direct(ruling, branch)) return closed_form::failed;
      // Turns about the contact, so that this stays put while the ruling takes its direction.
      sweep.apply_current(HXL3_transform_3d::align(now->point, before, now->point, ruling));
      // That turn has changed the normal, and on a plane even the ruling that touches, so the
      // contact is found again before the surface is placed.
      now = held.contact->fixed_kind() == HXL3_g_node_type::plane
                ? touch_plane(sweep, *held.contact)
                : HXL3_normal_at_contact(*held.contact, &sweep);
      if (!now) return closed_form::needs_iteration;
    }
    const std::optional<HXL3_ray_3d> placed =
        place_surface(*now, *held.contact, is_directed ? &ruling : nullptr);
    if (!placed) return closed_form::failed;
    sweep.apply_current(
        HXL3_transform_3d::align(now->point, now->direction, placed->point, placed->direction, &ruling));
    return closed_form::placed;
  }

  // The turned surface touches the plane along another ruling.
  static std::optional<HXL3_ray_3d> touch_plane(const HXL3_geometry& sweep, const HXL3_fixed_constraint& to) {
    const std::optional<double> start = to.help_parameter(sweep);
    if (!start) return std::nullopt;
    const HXL3_geo_3d surface = HXL3_swp_3d(sweep), plane = to.plane();
    HXL3_help_point on_surface(surface), on_plane(plane);
    on_surface.set_parameter(*start);
    if (!surface.pair_solve(on_surface, plane, on_plane, on_surface, on_plane)) return std::nullopt;
    HXL3_curve_tangent profile;
    // Along a ruling the tangent plane is the same, so the point on the profile does for the whole
    // of it.
    if (!HXL3_swp_3d(sweep).profile_tangent(profile, on_surface.parameter())) return std::nullopt;
    return HXL3_ray_3d(profile.point, unit(cross(profile.tangent, sweep.direction())));
  }
};

}  // namespace

const HXL3_single_resolver* HXL3_curve_resolver() {
  // Keeps nothing of a placement between calls, so one serves the whole program; the caller
  // doesn't own it.
  static const contact_resolver resolver(true);
  return &resolver;
}
const HXL3_single_resolver* HXL3_surface_resolver() {
  static const contact_resolver resolver(false);
  return &resolver;
}
const HXL3_single_resolver* HXL3_sweep_resolver() {
  static const sweep_resolver resolver;
  return &resolver;
}
