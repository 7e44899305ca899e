// Places a plane.

#include <cmath>

#include "closed_forms/contact.h"
#include "closed_forms/held_plane.h"
#include "model/dimension_data.h"
#include "model/geometry.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;

// A circle that lies in the plane is as good as its own plane.
bool is_in_plane(const HXL3_fixed_constraint& to) {
  return to.fixed_kind() == HXL3_g_node_type::circle && to.type == HXL3_COINCIDENT;
}

char letter_of(const HXL3_fixed_constraint& to) {
  if (is_in_plane(to)) return 'D';
  const char letter = HXL3_letter_of(to);
  return letter == 'F' || letter == 'L' || letter == 'P' ? 'D' : letter;
}

closed_form place(HXL3_held_plane&& held, HXL3_pla_3d& plane, HXL3_branch& branch) {
  const closed_form result = held.place(branch);
  plane = held.plane;
  return result;
}

// --- At angles, and at distances from planes, lines and points ---

HXL3_held_plane held_by(const HXL3_pla_3d& now, const constraints& to, HXL3_branch& branch) {
  const auto comes_at = [](const HXL3_fixed_constraint& each) {
    if (each.type_class() == HXL3_ANGLE_LIKE) return 0;
    if (each.fixed_kind() == HXL3_g_node_type::plane || is_in_plane(each)) return 1;
    return each.fixed_geometry->has_axis() ? 2 : 3;
  };
  HXL3_held_plane held(now);
  for (int turn = 0; turn <= 3; ++turn)
    for (int i = 0; i < to.count(); ++i)
      if (comes_at(to[i]) == turn) held.hold(to[i], branch);
  return held;
}

closed_form hold(HXL3_pla_3d& plane, const constraints& to, HXL3_branch& branch) {
  HXL3_held_plane held = held_by(plane, to, branch);
  branch.measure = held.measure();
  return place(std::move(held), plane, branch);
}

// --- Beside curves and surfaces, at the place where the constraint ends on them ---

// A plane that went past the centre of the circle is nearer to the far side of the rim: it goes on until all
// of the circle is that far ahead.
void leave_circle(HXL3_pla_3d& plane, const HXL3_cir_3d& circle, double ahead) {
  const double centre = plane.height_of(circle.axis.point);
  if (centre * ahead <= 0.0 || std::abs(centre) >= std::abs(ahead)) return;
  const double reach = circle.radius * length(cross(circle.axis.direction, plane.normal));
  plane.point += (centre - ahead - std::copysign(reach, ahead)) * plane.normal;
}

closed_form beside_curve(HXL3_pla_3d& plane, const constraints& to, HXL3_branch& branch) {
  const std::optional<HXL3_ray_3d> tangent = HXL3_tangent_at_contact(to[0]);
  if (!tangent) return closed_form::failed;
  const double ahead = to[0].alignment.sign1() * to[0].value_to_curve();
  HXL3_held_plane held(plane);
  held.hold_across(tangent->direction);
  held.hold_before_point(tangent->point, ahead);
  const closed_form result = place(std::move(held), plane, branch);
  if (to[0].fixed_kind() == HXL3_g_node_type::circle) leave_circle(plane, to[0].circle(), ahead);
  return result;
}

closed_form beside_surface(HXL3_pla_3d& plane, const constraints& to, HXL3_branch& branch) {
  const std::optional<HXL3_ray_3d> normal = HXL3_normal_at_contact(to[0]);
  if (!normal) return closed_form::failed;
  const int sense = to[0].alignment.relative_sign();
  const bool faces_it = sense != 0 ? sense < 0 : HXL3_is_turned(dot(plane.normal, normal->direction));
  HXL3_held_plane held(plane);
  held.hold_at_angle(oriented(faces_it, normal->direction), 0.0);
  held.hold_ahead_of_plane({normal->point, normal->direction}, to[0].value_ahead());
  return place(std::move(held), plane, branch);
}

// All of the circle lies on one side: that of its centre.
closed_form beside_whole_circle(HXL3_held_plane&& turned, HXL3_pla_3d& plane, const HXL3_fixed_constraint& to,
                                HXL3_branch& branch) {
  const HXL3_cir_3d circle = to.circle();
  const double from_centre =
      to.value_to_curve() + circle.radius * length(cross(circle.axis.direction, turned.plane.normal));
  const HXL3_pla_3d now(plane.point, turned.plane.normal);
  const bool is_behind = branch.is_behind(to.alignment.end1(), now.height_of(circle.axis.point));
  turned.hold_before_point(circle.axis.point, is_behind ? -from_centre : from_centre);
  return place(std::move(turned), plane, branch);
}

// An angle says how the plane is turned. It then touches the curve or sweep somewhere else.
closed_form at_angle_beside_curve(HXL3_pla_3d& plane, const constraints& to, HXL3_branch& branch) {
  const HXL3_fixed_constraint& curve = to[1];
  HXL3_held_plane turned(plane);
  turned.hold(to[0], branch);
  turned.place(branch);
  if (curve.fixed_kind() == HXL3_g_node_type::circle)
    return beside_whole_circle(std::move(turned), plane, curve, branch);

  const std::optional<double> t = curve.help_parameter(*curve.fixed_geometry);
  if (!t) return closed_form::failed;
  const HXL3_geo_3d known = HXL3_new_geo_3d(*curve.fixed_geometry), partner = turned.plane;
  HXL3_help_point contact(known), on_plane(partner);
  contact.set_parameter(*t);
  contact.set_point(contact.point());
  if (!known.pair_solve(contact, partner, on_plane, contact, on_plane)) return closed_form::needs_iteration;

  const bool is_behind =
      curve.alignment.end1() != 0
          ? curve.alignment.sign1() > 0
          : branch.next(HXL3_is_behind(dot(plane.point - contact.point(), turned.plane.normal)));
  turned.hold_before_point(contact.point(), is_behind ? curve.value : -curve.value);
  return place(std::move(turned), plane, branch);
}

// --- As a mirror image, or as the mirror ---

// The normal that mirrors one direction onto the other, in the wanted sense. Of parallel directions it may
// also lie anywhere across them.
HXL3_dir_3d mirror_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b, const HXL3_dir_3d& now) {
  if (!equal(a, b)) return unit(a - b);
  return parallel(now, a) ? any_perpendicular(a) : unit(now - dot(now, a) * a);
}

// Halfway between two geometries of one kind, and looking to the side to which it looks now.
HXL3_pla_3d mirror_between(const HXL3_pla_3d& now, const HXL3_fixed_constraint& pair) {
  const HXL3_geometry &first = *pair.fixed_geometry, &second = *pair.third_geometry;
  const HXL3_vec_3d p = first.position(), q = second.position();
  const auto facing = [&now](const HXL3_vec_3d& through, const HXL3_dir_3d& normal) {
    return HXL3_pla_3d(through, oriented_like(now.normal, normal));
  };
  if (!first.has_direction() || !second.has_direction())
    return facing(0.5 * (p + q), unit_or(q - p, now.normal));

  const HXL3_dir_3d a = first.direction();
  const HXL3_dir_3d b = oriented(pair.alignment.symmetric_direction_sign() < 0, second.direction());
  if (first.is_plane()) {
    const HXL3_pla_3d one(first), other(second);
    if (parallel(a, b)) {
      const bool is_one_plane = one.contains_point(q);
      return is_one_plane && equal(a, b) ? facing(now.point, mirror_normal(a, b, now.normal))
                                         : facing(0.5 * (p + other.project(p)), a);
    }
    HXL3_ray_3d edge;
    one.intersect_plane(edge, other);
    return facing(edge.point, mirror_normal(a, b, now.normal));
  }
  const HXL3_ray_3d one(first), other(second);
  if (parallel(a, b)) {
    const HXL3_vec_3d foot = one.project(q);
    if (!coincident(foot, q)) return facing(0.5 * (foot + q), unit(q - foot));
    return facing(equal(a, b) ? p : now.point, mirror_normal(a, b, now.normal));
  }
  HXL3_vec_3d here, there;
  one.closest_points(here, there, other);
  return facing(0.5 * (here + there), mirror_normal(a, b, now.normal));
}

// An angle says which way the plane looks, if there is one.
closed_form mirrored(HXL3_pla_3d& plane, const constraints& to, HXL3_branch& branch) {
  const HXL3_fixed_constraint& pair = to[to.count() - 1];
  HXL3_pla_3d found;
  if (pair.type == HXL3_STAR_PLANE) {
    found = mirror_between(plane, pair);
  } else {
    found = pair.plane().reflect(HXL3_pla_3d(*pair.third_geometry));
    const double sense = pair.alignment.symmetric_direction_sign() * pair.value;
    found.normal = oriented(sense < 0.0, found.normal);
  }
  HXL3_held_plane held(plane);
  if (to.count() > 1) {
    held.hold(to[0], branch);
    held.place(branch);
    found.normal = oriented_like(held.plane.normal, found.normal);
    if (!parallel(found.normal, held.plane.normal)) return closed_form::contradiction;
  }
  plane = {found.project(plane.point), found.normal};
  return closed_form::placed;
}

constexpr HXL3_placing_case<HXL3_pla_3d> cases[] = {
    {"A", hold},
    {"AA", hold},
    {"AAD", hold},
    {"AADD", hold},
    {"AD", hold},
    {"ADD", hold},
    {"D", hold},
    {"DD", hold},
    {"DDD", hold},
    {"C", beside_curve},
    {"S", beside_surface},
    {"AC", at_angle_beside_curve},
    {"AW", at_angle_beside_curve},
    {"M", mirrored},
    {"AM", mirrored},
};

}  // namespace

const HXL3_single_resolver* HXL3_plane_resolver() {
  static const HXL3_table_resolver<HXL3_pla_3d> resolver({cases, letter_of});
  return &resolver;
}
