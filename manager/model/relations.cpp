/*
 * Decides geometric relations by comparing values built from the geometries at their present
 * positions. HXL3_lies_on is the core: it reduces each geometry to a kind, sorts the pair and
 * picks one comparison for the combination, and HXL3_same_place builds on it for lines, planes and
 * cylinders. Parametric and spline geometry is compared by application object and relative motion,
 * and ellipses, tori and cones also by their dimensions.
 */
#include "model/relations.h"

#include "foundation/tolerance.h"
#include "model/curve_contact.h"
#include "model/dimension_type.h"
#include "model/measure.h"
#include "values/geo_3d.h"

using kind = HXL3_g_node_type;

namespace {

// The relative motion of two geometries of the same application object.
HXL3_transform_3d motion_between(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return g2.current_transform() * g1.current_transform().inverse();
}

// Whether both are the same application object at the same position. Evaluated geometry can't be compared
// otherwise.
bool are_same(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return g1.app_pointer() == g2.app_pointer() && motion_between(g1, g2).is_identity();
}

// A sweep is infinite, so a translation along its direction doesn't change it.
bool are_same_sweep(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  // With a direction along z, a shift by (0, 0, 5) gives the same sweep and one by (1, 0, 0)
  // another. A rotation is ruled out first.
  return g1.app_pointer() == g2.app_pointer() && motion_between(g1, g2).rotation_is_identity() &&
         HXL3_ray_3d(g1).contains_point(g2.position());
}

bool are_equal(const HXL3_ell_3d& a, const HXL3_ell_3d& b) {
  // Ellipses in one plane can still be shifted, so the centres are compared too. The major axis
  // may point either way.
  return a.plane.coincides(b.plane) && coincident(a.plane.point, b.plane.point) &&
         parallel(a.major_axis.direction, b.major_axis.direction) &&
         HXL3_equal_lengths(a.major_radius, b.major_radius) &&
         HXL3_equal_lengths(a.minor_radius, b.minor_radius);
}
bool are_equal(const HXL3_tor_3d& a, const HXL3_tor_3d& b) {
  return a.circle.equals(b.circle) && HXL3_equal_lengths(a.minor_radius, b.minor_radius);
}
// Cones are compared by apex, axis and angle, since the base point can be anywhere on the axis.
bool are_equal(const HXL3_cone_3d& a, const HXL3_cone_3d& b) {
  // sin a cos b - cos a sin b is the sine of a - b, so equal angles give 0. The axis directions
  // have to agree in sense too, unlike the major axes of ellipses.
  return coincident(a.apex(), b.apex()) && equal(a.circle.axis.direction, b.circle.axis.direction) &&
         HXL3_is_zero_angle(a.sin_alpha * b.cos_alpha - a.cos_alpha * b.sin_alpha);
}
template <typename Value>
bool are_equal(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_pla_3d* mirror) {
  const Value value(g1);
  return are_equal(mirror ? value.reflect(*mirror) : value, Value(g2));
}
// With a mirror, whether the mirror image of the first equals the second.
bool have_equal_shapes(const HXL3_geometry& g1, const HXL3_geometry& g2,
                       const HXL3_pla_3d* mirror = nullptr) {
  if (g1.declared_kind() != g2.declared_kind()) return false;
  switch (g1.declared_kind()) {
    case kind::ellipse: return are_equal<HXL3_ell_3d>(g1, g2, mirror);
    case kind::torus: return are_equal<HXL3_tor_3d>(g1, g2, mirror);
    case kind::cone: return are_equal<HXL3_cone_3d>(g1, g2, mirror);
    default: return false;
  }
}

// Forms one switch label from two kinds: 3 and 7 give 307. The labels stay distinct as long as the
// kinds are numbered below 100.
constexpr int pair(kind lower, kind higher) {
  return 100 * static_cast<int>(lower) + static_cast<int>(higher);
}

}  // namespace

// --- Incidence and identity ---

bool HXL3_lies_on(const HXL3_geometry& g1, bool by_centre1, const HXL3_geometry& g2, bool by_centre2) {
  const kind kind1 = by_centre1 ? g1.centre_kind() : g1.solving_kind();
  const kind kind2 = by_centre2 ? g2.centre_kind() : g2.solving_kind();
  // The cases below list the lower kind first, in the order of the enumeration. A new case with
  // its kinds the other way round would never be reached.
  if (kind1 > kind2) return HXL3_lies_on(g2, by_centre2, g1, by_centre1);

  using point = HXL3_vec_3d;
  using line = HXL3_ray_3d;
  using circle = HXL3_cir_3d;
  using plane = HXL3_pla_3d;
  using cylinder = HXL3_cyl_3d;
  using sphere = HXL3_sph_3d;
  switch (pair(kind1, kind2)) {
    case pair(kind::point, kind::point): return coincident(point(g1), point(g2));
    case pair(kind::point, kind::line): return line(g2).contains_point(point(g1));
    case pair(kind::point, kind::circle): return circle(g2).contains_point(point(g1));
    case pair(kind::point, kind::plane): return plane(g2).contains_point(point(g1));
    case pair(kind::point, kind::cylinder): return cylinder(g2).contains_point(point(g1));
    case pair(kind::point, kind::sphere): return sphere(g2).contains_point(point(g1));

    case pair(kind::line, kind::line): return line(g1).coincides(line(g2));
    case pair(kind::line, kind::plane): return line(g1).lies_in_plane(plane(g2));
    case pair(kind::line, kind::cylinder): return line(g1).lies_on_cylinder(cylinder(g2));

    case pair(kind::circle, kind::circle): return circle(g1).equals(circle(g2));
    case pair(kind::circle, kind::plane): return circle(g1).lies_in_plane(plane(g2));
    case pair(kind::circle, kind::cylinder): return circle(g1).lies_on_cylinder(cylinder(g2));
    case pair(kind::circle, kind::sphere): return circle(g1).lies_on_sphere(sphere(g2));

    case pair(kind::plane, kind::plane): return plane(g1).coincides(plane(g2));
    case pair(kind::cylinder, kind::cylinder): return cylinder(g1).equals(cylinder(g2));
    case pair(kind::sphere, kind::sphere): return sphere(g1).equals(sphere(g2));

    case pair(kind::sweep_surface, kind::sweep_surface): return are_same_sweep(g1, g2);
    case pair(kind::parametric_curve, kind::parametric_curve):
    case pair(kind::spline_curve, kind::spline_curve):
    case pair(kind::parametric_surface, kind::parametric_surface):
      return are_same(g1, g2) || have_equal_shapes(g1, g2);
    // A pair without a case counts as not incident, for instance a point and a spline curve, even
    // if they touch.
    default: return false;
  }
}

bool HXL3_has_evaluated_axis(const HXL3_geometry& g) {
  return g.declared_kind() == kind::ellipse || g.declared_kind() == kind::torus ||
         g.declared_kind() == kind::cone;
}

bool HXL3_joins_evaluated_axes(std::int32_t type, const HXL3_geometry& a, const HXL3_geometry& b) {
  switch (type) {
    case HXL3_COINCIDENT: return HXL3_has_evaluated_axis(a) && a.declared_kind() == b.declared_kind();
    case HXL3_CONCENTRIC: return HXL3_has_evaluated_axis(a) || HXL3_has_evaluated_axis(b);
    default: return false;
  }
}

bool HXL3_are_concentric(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const auto has_axis = [](const HXL3_geometry& g) { return g.has_axis() || HXL3_has_evaluated_axis(g); };
  // Swapped so that g1 has the axis; the second call then can't swap again. Two geometries without
  // axes are compared by their positions.
  if (!has_axis(g1))
    return has_axis(g2) ? HXL3_are_concentric(g2, g1) : coincident(g1.position(), g2.position());
  const HXL3_ray_3d axis(g1);
  // Without an axis of its own, g2 only needs its position on this one, such as a sphere with its
  // centre there.
  return axis.contains_point(g2.position()) && (!has_axis(g2) || HXL3_directions_parallel(g1, g2));
}

bool HXL3_same_place(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (g1.solving_kind() != g2.solving_kind()) return false;
  switch (g1.solving_kind()) {
    case kind::point:
    case kind::sphere: return coincident(g1.position(), g2.position());
    case kind::circle: return coincident(g1.position(), g2.position()) && HXL3_directions_parallel(g1, g2);
    // The reference points of coinciding lines or planes can differ, so the positions aren't
    // compared here.
    case kind::line:
    case kind::plane:
    case kind::cylinder: return HXL3_lies_on(g1, false, g2, false);
    default: return false;
  }
}

bool HXL3_symmetric_about(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_geometry& mirror) {
  const HXL3_pla_3d plane(mirror);
  if (HXL3_has_evaluated_axis(g1)) return have_equal_shapes(g1, g2, &plane);
  const HXL3_geo_3d value = HXL3_new_geo_3d(g1);
  const bool has_value = value.solve_type() == g1.solving_kind();  // false for a rigid set
  return has_value && value.is_mirror_image(g2, plane);
}

// --- Contact ---

HXL3_surface_orientation HXL3_tangency_side(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (g1.n_parameters() > 0 || g2.n_parameters() > 0) return HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  // Leaves two cases with a plane: both are planes, or only g1 is.
  if (g2.is_plane() && !g1.is_plane()) return HXL3_tangency_side(g2, g1);
  double alignment,  // positive if the normals point the same way
      resolution = HXL3_linear_resolution();
  if (g2.is_plane()) {
    alignment = HXL3_direction_cosine(g1, g2);
    resolution = HXL3_angular_resolution();
  } else if (g1.is_plane()) {
    // A plane z = 0 with normal (0, 0, 1) and a sphere centred at z = -5 give 5: where they touch,
    // the normal of the sphere points up as well. A centre at z = 5 gives -5.
    alignment = dot(g1.direction(), g1.position() - g2.position());
  } else {
    double between_centres = 0.0;
    HXL3_distance_between(g1, g2, between_centres);
    // A ball of radius 2 that touches a shell of radius 5 from inside has its centre 3 away, so 5
    // - 3 = 2 and the normals align. From outside the centres are 7 apart and the result is -2.
    alignment = std::max(g1.radius(), g2.radius()) - between_centres;
  }
  // A value within the resolution counts as anti-aligned.
  return alignment > resolution ? HXL3_SURFACE_ORIENTATION_ALIGN : HXL3_SURFACE_ORIENTATION_ANTI_ALIGN;
}

bool HXL3_curves_touch(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  HXL3_vec_3d point1, point2;
  HXL3_closest_points(point1, point2, g1, g2);
  HXL3_help_point place1(g1), place2(g2);
  // The closest points serve as the places at which contact is examined.
  place1.set_point(point1);
  place2.set_point(point2);
  return HXL3_find_curve_contact(g1, place1, g2, place2);
}

double HXL3_radius_difference(const HXL3_geometry& g1, const HXL3_geometry& g2, double) {
  // Signed: radii 5 and 3 give 2, and -2 the other way round.
  return g1.radius() - g2.radius();
}
