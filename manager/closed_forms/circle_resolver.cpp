// Places a circle.
//
// In its plane a circle is held by its axis, which is a line: a distance from the circle is one from its
// axis, the radius included. So a circle that lies in a known plane is placed as a line, and then moved along
// it. So is one that is only held by its axis. Of the constraints that meet the curve elsewhere in space, one
// alone has a closed form, and those along a known axis.

#include <algorithm>
#include <cmath>
#include <optional>

#include "closed_forms/held_line.h"
#include "foundation/short_list.h"
#include "model/dimension_help_points.h"
#include "model/geometry.h"
#include "model/help_point_pair.h"
#include "values/place_line.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;
using kind = HXL3_g_node_type;

// --- What a constraint means to the circle ---

bool is_coincidence_with(const HXL3_fixed_constraint& to, kind known) {
  return to.type == HXL3_COINCIDENT && to.fixed_kind() == known;
}
bool meets_curve(const HXL3_fixed_constraint& to) {
  return to.type == HXL3_COINCIDENT || to.type == HXL3_TANGENT ||
         (to.type == HXL3_DISTANCE && to.moving_side_given());
}
// By its centre, and not beside it, where it counts as its axis.
bool lies_over_plane(const HXL3_fixed_constraint& to) {
  if (to.type != HXL3_DISTANCE || to.fixed_kind() != kind::plane || meets_curve(to)) return false;
  const HXL3_dir_3d axis = to.moving_geometry->direction(), normal = to.normal();
  return parallel(axis, normal);
}
// Then the circle lies in a known plane, or in one that is parallel to it.
bool gives_plane(const HXL3_fixed_constraint& to) {
  return is_coincidence_with(to, kind::plane) || is_coincidence_with(to, kind::circle) || lies_over_plane(to);
}

bool directs_axis(const HXL3_fixed_constraint& to) {
  return to.type_class() == HXL3_ANGLE_LIKE || to.type_class() == HXL3_SYMMETRY_LIKE;
}

// The known geometry meets the circle as its section with the plane does.
bool is_seen_in_plane(const HXL3_fixed_constraint& to, const HXL3_pla_3d& plane) {
  if (!meets_curve(to)) return true;
  const HXL3_ray_3d axis = to.ray();
  switch (to.fixed_kind()) {
    case kind::point: return to.type == HXL3_COINCIDENT || plane.contains_point(axis.point);
    case kind::sphere: return plane.contains_point(axis.point);
    case kind::line:
    case kind::cylinder:
      return parallel(axis.direction, plane.normal) ||
             (to.fixed_kind() == kind::line && to.type == HXL3_TANGENT) || axis.lies_in_plane(plane);
    case kind::circle: return parallel(axis.direction, plane.normal) && plane.contains_point(axis.point);
    case kind::plane:
      return perpendicular(axis.direction, plane.normal);
    case kind::sweep_surface: return parallel(axis.direction, plane.normal);
    default: return false;
  }
}

// --- How they hold it together ---

class held_circle {
 public:
  explicit held_circle(const constraints& list) {
    for (int i = 0; i < list.count(); ++i)
      if (gives_plane(list[i])) find_plane(list[i]);
    is_in_plane = plane && std::ranges::all_of(list_of(list), [&](const HXL3_fixed_constraint* each) {
                    return gives_plane(*each) || is_seen_in_plane(*each, *plane);
                  });
    for (const HXL3_fixed_constraint* each : list_of(list)) {
      const bool is_met = meets_curve(*each) && !is_in_plane;
      if (is_in_plane && gives_plane(*each)) continue;
      (directs_axis(*each) ? directions : is_met ? contacts : axis_places).add(each);
    }
  }

  // A curve that is met in space has a closed form alone, or at a place along a known axis.
  bool has_closed_form() const {
    if (directions.size() > 2 || axis_places.size() > 3) return false;
    if (contacts.is_empty()) return true;
    if (contacts.size() > 1) return false;
    const HXL3_fixed_constraint& met = *contacts[0];
    if (is_along_axis(met)) return true;
    const bool is_touched =
        met.type == HXL3_TANGENT && (met.fixed_kind() == kind::circle || met.fixed_kind() == kind::cylinder);
    return axis_places.is_empty() && !is_touched;
  }
  // A sphere around a point of the axis, or a circle around the same axis.
  bool is_along_axis(const HXL3_fixed_constraint& met) const {
    if (is_coincidence_with(met, kind::sphere)) return true;
    return met.type == HXL3_DISTANCE && met.fixed_kind() == kind::circle && axis_places.size() == 1 &&
           axis_places[0]->type == HXL3_CONCENTRIC;
  }

  HXL3_held_line axis(const HXL3_cir_3d& circle) const {
    HXL3_held_line held(circle.axis);
    for (const HXL3_fixed_constraint* each : directions)
      if (each->type_class() == HXL3_ANGLE_LIKE) held.hold(*each);
    if (directions.is_empty() && is_in_plane)
      held.hold_at_angle(oriented_like(circle.axis.direction, plane->normal), 0.0);
    for (const HXL3_fixed_constraint* each : axis_places) held.hold(*each);
    return held;
  }
  const HXL3_fixed_constraint* mirrored() const {
    const auto found = std::ranges::find_if(directions, [](const HXL3_fixed_constraint* each) {
      return each->type_class() == HXL3_SYMMETRY_LIKE;
    });
    return found == directions.end() ? nullptr : *found;
  }

  // The plane that the circle will lie in, on one side of a known one.
  std::optional<HXL3_pla_3d> plane_of(const HXL3_cir_3d& circle, HXL3_branch& branch) const {
    if (!over) return plane;
    const HXL3_pla_3d known = over->plane();
    const bool is_behind = !HXL3_is_zero_length(over->value) &&
                           branch.is_behind(over->alignment.end2(), known.height_of(circle.axis.point));
    return HXL3_pla_3d(known.point + (is_behind ? -over->value : over->value) * known.normal, known.normal);
  }

  std::optional<HXL3_pla_3d> plane;
  const HXL3_fixed_constraint* over = nullptr;  // at a distance from which the circle lies flat
  bool planes_agree = true;
  bool is_in_plane = false;
  const HXL3_fixed_constraint* same_circle = nullptr;

  using constraint_list = HXL3_short_list<const HXL3_fixed_constraint*, constraints::room>;
  constraint_list directions;   // of the axis
  constraint_list axis_places;  // that hold it at a distance
  constraint_list contacts;     // with the curve, in space

 private:
  static constraint_list list_of(const constraints& list) {
    constraint_list result;
    for (int i = 0; i < list.count(); ++i) result.add(&list[i]);
    return result;
  }
  void find_plane(const HXL3_fixed_constraint& to) {
    if (lies_over_plane(to)) {
      if (plane) return;  // it has to be that far away already
      over = &to;
      HXL3_branch as_it_is;
      plane = plane_of(HXL3_cir_3d(*to.moving_geometry), as_it_is);
      return;
    }
    if (plane && !over && !plane->coincides(to.plane())) planes_agree = false;
    if (!plane || over) plane = to.plane();
    over = nullptr;
    if (to.fixed_kind() == kind::circle) same_circle = &to;
  }
};

// --- The place along the axis, and the place of a single contact ---

closed_form place_along_axis(HXL3_cir_3d& circle, const HXL3_fixed_constraint& met, HXL3_branch& branch) {
  const HXL3_vec_3d centre = met.point();
  const double radius = met.fixed_geometry->radius();
  const HXL3_dir_3d& along = circle.axis.direction;
  // On a sphere: its radius and the circle's are sides of a right-angled triangle. From a circle: what is
  // asked and the difference of the radii.
  const bool is_sphere = met.fixed_kind() == kind::sphere;
  const double slope = is_sphere ? radius : met.alternate_value;
  const double level = is_sphere ? circle.radius : circle.radius - radius;
  const bool is_behind = branch.next(HXL3_is_behind(dot(circle.axis.point - centre, along)));
  if (std::abs(level) > std::abs(slope) + HXL3_linear_resolution()) return closed_form::failed;
  const double height = std::sqrt(std::max(0.0, (slope - level) * (slope + level)));
  circle.set_centre(centre + (is_behind ? -height : height) * along);
  return closed_form::placed;
}

// All of the circle lies on one side: the one that is asked for, or that of its centre.
HXL3_vec_3d offset_from_plane(const HXL3_cir_3d& circle, const HXL3_fixed_constraint& met, double distance) {
  const HXL3_pla_3d known = met.plane();
  const double height = known.height_of(circle.axis.point);
  const double wanted = distance + circle.radius * length(cross(circle.axis.direction, known.normal));
  const bool is_behind = met.alignment.end2() != 0 ? met.alignment.sign2() < 0 : height < 0.0;
  return ((is_behind ? -wanted : wanted) - height) * known.normal;
}

// Curves can be that far apart in several places: any that the dimension may end in will do.
bool is_met_at_contact(const HXL3_geometry& circle, const HXL3_fixed_constraint& met, double distance) {
  const HXL3_geometry &first = met.fixed_is_end1 ? *met.fixed_geometry : circle,
                      &second = met.fixed_is_end1 ? circle : *met.fixed_geometry;
  HXL3_help_point place1(first), place2(second);
  return met.dimension && HXL3_dimension_help_points_for_value(*met.dimension, first, second,
                                                               met.position_code, distance, place1, place2);
}

// Moves the circle straight away from a place on the known geometry, or towards it. Where the two places have
// a common normal, they keep it.
bool approach(HXL3_geometry& circle, const HXL3_fixed_constraint& met, double distance,
              const HXL3_vec_3d& here, const HXL3_vec_3d& there) {
  const HXL3_dir_3d away = unit_or(here - there, unit_or(circle.position() - here, circle.direction()));
  circle.apply_current(HXL3_transform_3d::translation_between(here, there + distance * away));
  return is_met_at_contact(circle, met, distance);
}

// Between the places where the dimension ends now.
bool approach_where_measured(HXL3_geometry& circle, const HXL3_fixed_constraint& met, double distance) {
  const HXL3_geometry& known = *met.fixed_geometry;
  HXL3_help_point on_circle(circle), on_known(known);
  const HXL3_help_placement placed =
      !met.dimension      ? HXL3_help_placement::failed
      : met.fixed_is_end1 ? HXL3_dimension_place_help_points(*met.dimension, known, circle, met.position_code,
                                                             on_known, on_circle)
                          : HXL3_dimension_place_help_points(*met.dimension, circle, known, met.position_code,
                                                             on_circle, on_known);
  return placed != HXL3_help_placement::failed &&
         approach(circle, met, distance, on_circle.point(), on_known.point());
}

// Along the shortest way between the two.
bool approach(HXL3_geometry& circle, const HXL3_fixed_constraint& met, double distance) {
  const HXL3_geometry& known = *met.fixed_geometry;
  HXL3_help_point on_circle(circle), on_known(known);
  return HXL3_help_point_pair(circle, nullptr, known, nullptr, on_circle, on_known, false,
                              met.fixed_kind() != kind::circle) &&
         approach(circle, met, distance, on_circle.point(), on_known.point());
}

// Moves the circle along the shortest way between it and the known geometry.
closed_form place_by_contact(constraints& list, const HXL3_fixed_constraint& met) {
  const double distance = std::abs(met.alternate_value);
  const kind known = met.fixed_kind();
  if (known == kind::point || known == kind::sphere) {
    HXL3_vec_3d wanted = met.point();
    HXL3_place_point_at_distance_from_circle(wanted, HXL3_cir_3d(list.moving), distance);
    list.moving.apply_current(HXL3_transform_3d::translation_between(wanted, met.point()));
    return closed_form::placed;
  }
  if (known == kind::plane) {
    const HXL3_vec_3d offset = offset_from_plane(HXL3_cir_3d(list.moving), met, distance);
    list.moving.apply_current(HXL3_transform_3d::translation_by(offset));
    return closed_form::placed;
  }
  if (known == kind::line || known == kind::cylinder || (known == kind::circle && !met.fixed_side_given())) {
    HXL3_ray_3d wanted = met.ray();
    HXL3_place_line_at_distance_from_circle(wanted, HXL3_cir_3d(list.moving), distance);
    list.moving.apply_current(HXL3_transform_3d::translation_between(wanted.point, met.ray().point));
    return closed_form::placed;
  }
  if (is_met_at_contact(list.moving, met, distance)) return closed_form::placed;
  const HXL3_transform_3d start = list.moving.current_transform();
  if (approach_where_measured(list.moving, met, distance)) return closed_form::placed;
  list.moving.set_transform(start);
  if (approach(list.moving, met, distance)) return closed_form::placed;
  if (known != kind::circle) return closed_form::needs_iteration;
  // Circles that are linked have no room for a large distance. From outside there is always a way.
  const HXL3_vec_3d centre = list.moving.position();
  const HXL3_dir_3d outward = unit_or(centre - met.point(), list.moving.direction());
  const double far = list.moving.radius() + met.fixed_geometry->radius() + 2.0 * distance;
  list.moving.apply_current(HXL3_transform_3d::translation_between(centre, met.point() + far * outward));
  return approach(list.moving, met, distance) ? closed_form::placed : closed_form::needs_iteration;
}

class circle_resolver final : public HXL3_single_resolver {
 public:
  HXL3_freedom_status freedom_status(constraints& list) const override {
    if (is_axis_beside_curve(list)) return HXL3_line_resolver()->freedom_status(list);
    return as_it_is(list).present();
  }
  double measure(constraints& list) const override {
    if (is_axis_beside_curve(list)) return HXL3_line_resolver()->measure(list);
    return as_it_is(list).measure;
  }
  closed_form solve(constraints& list) const override {
    if (is_axis_beside_curve(list)) return HXL3_line_resolver()->solve(list);
    const held_circle held(list);
    if (!held.has_closed_form()) return closed_form::needs_iteration;
    if (!held.planes_agree) return closed_form::contradiction;
    if (held.same_circle && !take_radius(list, held.same_circle->fixed_geometry->radius()))
      return closed_form::contradiction;

    const HXL3_cir_3d now(list.moving);
    HXL3_cir_3d circle = now;
    HXL3_branch branch(list.chosen);
    const closed_form result = place(circle, held, branch);
    list.determined = branch.measure;
    if (result != closed_form::placed && result != closed_form::contradiction) return result;
    HXL3_move_along(list, now.axis, circle.axis);
    if (held.contacts.is_empty() || held.is_along_axis(*held.contacts[0])) return result;
    return place_by_contact(list, *held.contacts[0]);
  }
  bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const override {
    return HXL3_constraint_goes_before(HXL3_letter_of(a), a, HXL3_letter_of(b), b);
  }

 private:
  static HXL3_branch as_it_is(const constraints& list) {
    HXL3_branch branch;
    HXL3_cir_3d circle(list.moving);
    const held_circle held(list);
    if (held.has_closed_form())
      place(circle, held, branch);
    else
      branch.measure = HXL3_not_placeable_as_it_stands;
    return branch;
  }
  static bool is_axis_beside_curve(const constraints& list) {
    if (list.count() != 1 || meets_curve(list[0]) || directs_axis(list[0])) return false;
    return HXL3_letter_of(list[0]) == 'C';
  }
  static bool take_radius(constraints& list, double radius) {
    if (list.radius_free) list.moving.move_radius_to(radius);
    return HXL3_equal_lengths(list.moving.radius(), radius);
  }

  // But for a single contact in space.
  static closed_form place(HXL3_cir_3d& circle, const held_circle& held, HXL3_branch& branch) {
    HXL3_held_line axis = held.axis(circle);
    const closed_form result = axis.place(branch);
    branch.measure = axis.measure();
    HXL3_vec_3d centre = axis.line.project(circle.axis.point);
    if (const HXL3_fixed_constraint* pair = held.mirrored()) {
      const HXL3_pla_3d mirror(*pair->third_geometry);
      centre = reflect(pair->point(), mirror);
      const bool is_turned = pair->alignment.symmetric_direction_sign() * pair->value < 0.0;
      if (held.directions.size() == 1)
        axis.line.direction = oriented(is_turned, reflect(pair->normal(), mirror));
    }
    if (held.same_circle) centre = held.same_circle->point();
    circle.set_axis({centre, axis.line.direction});
    if (result != closed_form::placed) return result;

    if (held.is_in_plane) {
      HXL3_vec_3d meeting;
      if (held.plane_of(circle, branch)->intersect_line(meeting, circle.axis) == HXL3_meeting::none)
        return closed_form::contradiction;
      circle.set_centre(meeting);
      return parallel(circle.axis.direction, held.plane->normal) ? result : closed_form::contradiction;
    }
    const bool is_along_axis = !held.contacts.is_empty() && held.is_along_axis(*held.contacts[0]);
    return is_along_axis ? place_along_axis(circle, *held.contacts[0], branch) : result;
  }
};

}  // namespace

const HXL3_single_resolver* HXL3_circle_resolver() {
  static const circle_resolver resolver;
  return &resolver;
}
