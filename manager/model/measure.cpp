/*
 * Measures distances, offsets and angles by converting each geometry to a value, either of its
 * shape or of its centre or axis, and asking for the closest pair of points on the two values.
 * Pairs with a point or with two planes are computed directly. A result is written to the output
 * argument even where the function returns false, so callers have to look at the returned flag
 * first.
 */
#include "model/measure.h"

#include <cmath>
#include <numbers>

#include "foundation/parameter.h"
#include "foundation/tolerance.h"
#include "model/dimension_type.h"
#include "model/relations.h"
#include "values/geo_3d.h"

using kind = HXL3_g_node_type;

namespace {

// Whether a plane intersects another plane, line or cylinder, because they aren't parallel. Then they have no
// distance.
bool is_cut(const HXL3_geo_3d& a, const HXL3_geo_3d& b) {
  // Puts the plane first. The recursion ends after one step, because it is entered only if b is a
  // plane.
  if (!a.pla()) return b.pla() && is_cut(b, a);
  if (b.pla()) return !parallel(*a.dir(), *b.dir());
  const bool is_straight = b.solve_type() == kind::line || b.solve_type() == kind::cylinder;
  // A line runs parallel to a plane when it is perpendicular to the plane's normal, hence the
  // opposite test to the one for two planes.
  return is_straight && !perpendicular(*a.dir(), *b.dir());
}

bool has_centre(const HXL3_geometry& g) {
  const kind centre = g.centre_kind();
  return centre == kind::point || centre == kind::line || centre == kind::plane;
}

// The point, line or plane from which the distance to the other geometry is measured.
HXL3_geo_3d centre_towards(const HXL3_geometry& g, const HXL3_geometry& other) {
  // The axis of such a circle is normal to the plane and would count as cutting it, so the centre
  // point takes its place.
  const bool lies_flat =
      g.solving_kind() == kind::circle && other.is_plane() && HXL3_directions_parallel(g, other);
  return lies_flat ? HXL3_geo_3d(g.position()) : HXL3_new_geo_3d(g, true);
}
HXL3_geo_3d value_towards(const HXL3_geometry& g, const HXL3_geometry& other, bool to_centre) {
  return to_centre ? centre_towards(g, other) : HXL3_new_geo_3d(g);
}

// The offset between the closest points. The distance from a plane is measured at the reference point of the
// other geometry, so that it needn't be exactly parallel.
HXL3_vec_3d offset_between(const HXL3_geo_3d& a, const HXL3_geo_3d& b) {
  if (b.pla()) return b.project(*a.vec()) - *a.vec();
  // The swapped call measures from b to a, and the sign turns the offset round again.
  if (a.pla()) return -offset_between(b, a);
  HXL3_vec_3d on_a, on_b;
  a.pair_solve_2(on_a, on_b, b);
  return on_b - on_a;
}

}  // namespace

HXL3_vec_3d HXL3_offset_between(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (!has_centre(g1) || !has_centre(g2)) return {};
  return offset_between(centre_towards(g1, g2), centre_towards(g2, g1));
}

bool HXL3_closest_points(HXL3_vec_3d& on_a, HXL3_vec_3d& on_b, const HXL3_geometry& a, const HXL3_geometry& b,
                         bool centre_of_a, bool centre_of_b) {
  return value_towards(a, b, centre_of_a).pair_solve_2(on_a, on_b, value_towards(b, a, centre_of_b));
}

bool HXL3_closest_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance, bool centre1,
                           bool centre2) {
  distance = 0.0;
  // Geometries with parameters aren't measured here: the distance stays 0 and the result is false.
  if (g1.n_parameters() > 0 || g2.n_parameters() > 0) return false;
  const auto measure_from = [&distance](const HXL3_geometry& point, const HXL3_geometry& other, bool centre) {
    distance = length(other.closest_point_to(point.position(), centre) - point.position());
    return true;
  };
  // The flag passed on is that of the other geometry; a point needs none for itself.
  if (g1.solving_kind() == kind::point) return measure_from(g1, g2, centre2);
  if (g2.solving_kind() == kind::point) return measure_from(g2, g1, centre1);
  if (g1.is_plane() && g2.is_plane()) {  // faster than below: most constraints of an assembly join faces
    const HXL3_pla_3d plane1(g1), plane2(g2);
    if (!parallel(plane1.normal, plane2.normal)) return false;
    distance = std::abs(plane2.height_of(plane1.point));
    return true;
  }
  const HXL3_geo_3d value1 = value_towards(g1, g2, centre1), value2 = value_towards(g2, g1, centre2);
  HXL3_vec_3d on_first, on_second;
  value1.pair_solve_2(on_first, on_second, value2);
  distance = length(on_second - on_first);
  // Checked last, so a cut pair still leaves the distance of its closest points in the output.
  return !is_cut(value1, value2);
}

bool HXL3_touching_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance) {
  const kind kind1 = g1.solving_kind(), kind2 = g2.solving_kind();
  // The search for parallel tangents starts from a circle, so a line in first place is swapped
  // with it.
  if (kind1 == kind::line && kind2 == kind::circle) return HXL3_touching_distance(g2, g1, distance);
  if (kind1 != kind::circle || (kind2 != kind::line && kind2 != kind::circle))
    return HXL3_closest_distance(g1, g2, distance);
  HXL3_vec_3d on_first, on_second;
  const bool run_alike = HXL3_cir_3d(g1).parallel_tangent_pair(on_first, on_second, HXL3_new_geo_3d(g2));
  distance = length(on_second - on_first);
  return run_alike;
}

bool HXL3_distance_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance) {
  if (!has_centre(g1) || !has_centre(g2)) return false;
  const HXL3_geo_3d centre1 = centre_towards(g1, g2), centre2 = centre_towards(g2, g1);
  const bool is_measured = !is_cut(centre1, centre2);
  distance = is_measured ? length(offset_between(centre1, centre2)) : 0.0;
  return is_measured;
}

bool HXL3_angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& angle,
                        const HXL3_geometry* axis) {
  const HXL3_vec_3d normal = cross(g1.direction(), g2.direction());
  const double cosine = HXL3_direction_cosine(g1, g2), sine = length(normal);
  if (!axis) {
    // The sine is a length and never negative, which keeps this angle between 0 and π.
    angle = std::atan2(sine, cosine);
    return true;
  }
  const double resolution = HXL3_angular_resolution();
  // The sign of the sine tells on which side of the axis the turn goes. With the axis along z, x
  // to y has the normal +z and gives π/2; y to x has -z, gives -π/2 and is wrapped to 3π/2. For
  // parallel or opposite directions the normal vanishes, and the cosine decides.
  const bool turns_about_axis = dot(normal, axis->direction()) > resolution;
  angle = HXL3_wrap_periodic(std::atan2(turns_about_axis ? sine : -sine, cosine), 0.0, 2.0 * std::numbers::pi,
                             resolution);
  return HXL3_directions_perpendicular(*axis, g1) && HXL3_directions_perpendicular(*axis, g2);
}
