// Places a sphere: by its centre as a point, unless a circle lies on it.

#include <cmath>

#include "closed_forms/placing_cases.h"
#include "model/geometry.h"

namespace {

using constraints = HXL3_fixed_constraint_list;

// The circle alone tells where the centre is, on one of the two sides of its plane. That leaves nothing for a
// second constraint to say.
const HXL3_fixed_constraint* circle_on_sphere(const constraints& list) {
  // In a longer or shorter list a circle gets no special treatment, and the point resolver has to
  // deal with it.
  if (list.count() != 2) return nullptr;
  for (int i = 0; i < 2; ++i)
    if (list[i].type == HXL3_COINCIDENT && list[i].fixed_kind() == HXL3_g_node_type::circle) return &list[i];
  return nullptr;
}

bool is_above(const HXL3_vec_3d& centre, const HXL3_cir_3d& circle) {
  // A centre in the plane, within the tolerance, has sign 0 and counts as not above.
  return HXL3_length_sign(HXL3_pla_3d(circle).height_of(centre)) > 0;
}

class sphere_resolver final : public HXL3_single_resolver {
 public:
  HXL3_freedom_status freedom_status(constraints& list) const override {
    const HXL3_fixed_constraint* through = circle_on_sphere(list);
    if (!through) return centre(list)->freedom_status(list);
    // The only choice is the side of the circle's plane. put_on_circle offers its branch the
    // result of the same test, so both mean the same side by true.
    return HXL3_freedom_status().set(is_above(list.moving.position(), through->circle()));
  }
  double measure(constraints& list) const override {
    return circle_on_sphere(list) ? HXL3_surely_placeable : centre(list)->measure(list);
  }
  HXL3_closed_form solve(constraints& list) const override {
    // Has to come first, since put_on_circle works out the height of the centre from the radius.
    if (list.radius_free) take_radius_of_coincident_sphere(list);
    const HXL3_fixed_constraint* through = circle_on_sphere(list);
    return through ? put_on_circle(list, through->circle()) : centre(list)->solve(list);
  }
  bool goes_before(const HXL3_fixed_constraint& a, const HXL3_fixed_constraint& b) const override {
    return HXL3_point_resolver()->goes_before(a, b);
  }

 private:
  // A point on the sphere is at a distance from the centre.
  static const HXL3_single_resolver* centre(constraints& list) {
    // This changes the list itself, so later calls find distances there. Doing it again changes
    // nothing more, and circles keep their type.
    for (int i = 0; i < list.count(); ++i)
      if (list[i].type == HXL3_COINCIDENT && list[i].fixed_kind() == HXL3_g_node_type::point)
        list[i].type = HXL3_DISTANCE;
    return HXL3_point_resolver();
  }

  static void take_radius_of_coincident_sphere(constraints& list) {
    for (int i = 0; i < list.count(); ++i)
      if (list[i].type == HXL3_COINCIDENT && list[i].fixed_kind() == HXL3_g_node_type::sphere)
        list.moving.move_radius_to(list[i].fixed_geometry->radius());
  }

  static HXL3_closed_form put_on_circle(constraints& list, const HXL3_cir_3d& circle) {
    double radius = list.moving.radius();
    // A sphere smaller than the circle can't contain it. A free radius grows just to that of the
    // circle, which puts the centre in the circle's middle; a radius that is large enough stays.
    if (radius < circle.radius - HXL3_linear_resolution()) {
      if (!list.radius_free) return HXL3_closed_form::failed;
      radius = circle.radius;
      list.moving.move_radius_to(radius);
    }
    const HXL3_vec_3d now = list.moving.position();
    HXL3_branch branch(list.chosen);
    const double side = branch.next(is_above(now, circle)) ? 1.0 : -1.0;
    // By Pythagoras: radius 5 and circle radius 3 give 2 * 8 = 16, so height 4. A radius that is
    // too small by less than the tolerance makes the product negative, and the maximum turns that
    // into height 0.
    const double height = std::sqrt(std::max(0.0, (radius - circle.radius) * (radius + circle.radius)));
    HXL3_move_along(list, now, circle.axis.point + side * height * circle.axis.direction);
    return HXL3_closed_form::placed;
  }
};

}  // namespace

const HXL3_single_resolver* HXL3_sphere_resolver() {
  // Made at the first call and then shared by all lists, which works because it has no fields.
  static const sphere_resolver resolver;
  return &resolver;
}
