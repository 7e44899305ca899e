/*
 * Finds places where two curves touch, working with arc length so that both curves are measured
 * alike. HXL3_find_curve_contact refines one pair of places step by step.
 * HXL3_find_any_curve_contact samples both curves, picks pairs of samples that are close and
 * nearly parallel, and passes them on to it until one converges. HXL3_find_parallel_places doesn't
 * iterate but compares extreme points of two round curves. The caller's places are written only on
 * success.
 */
#include "model/curve_contact.h"

#include <cmath>
#include <limits>
#include <vector>

#include "foundation/thresholds.h"
#include "model/geometry.h"
#include "model/relations.h"
#include "values/curve_tangent.h"

namespace {

// A point of a curve with its derivatives by arc length.
struct curve_point {
  HXL3_vec_3d point;
  HXL3_dir_3d tangent;
  HXL3_vec_3d curvature;  // curvature vector: derivative of the tangent
  // Length per unit of parameter; a line keeps 1.
  double speed = 1.0;

  curve_point(const HXL3_geometry& g, const HXL3_help_point& place) {
    if (g.solving_kind() == HXL3_g_node_type::line) {
      point = HXL3_ray_3d(g).project(place.point());
      tangent = g.direction();
      return;
    }
    const HXL3_curve_tangent at = evaluate_tangent(g, place.parameter());
    point = at.point;
    tangent = at.tangent;
    speed = at.speed;
    // The change is given by parameter, and the division makes it one by arc length. Without a
    // defined tangent it is left out, since the speed may be zero there.
    if (at.is_defined()) curvature = at.tangent_change / speed;
  }

  bool is_defined() const { return speed > HXL3_singular && std::isfinite(length(point)); }
  // At speed 3 a length of 6 changes the parameter by 2. Without a parameter the place moves
  // straight along the tangent.
  void move(HXL3_help_point& place, double length) const {
    if (place.has_parameter())
      place.set_parameter(place.parameter() + length / speed);
    else
      place.set_point(point + length * tangent);
  }
};

}  // namespace

bool HXL3_find_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                             HXL3_help_point& place2) {
  HXL3_help_point here = place1, there = place2;
  for (int step = 0; step < HXL3_max_newton_steps; ++step) {
    const curve_point on1(g1, here), on2(g2, there);
    if (!on1.is_defined() || !on2.is_defined()) return false;
    // Both are needed: where curves merely cross, the points coincide but the tangents differ.
    if (coincident(on1.point, on2.point) && parallel(on1.tangent, on2.tangent)) {
      place1 = here;
      place2 = there;
      return true;
    }
    // Moves the second point next to the first one, and then both along the curves until the difference of
    // the tangents is smallest.
    const double sense = dot(on1.tangent, on2.tangent) < 0.0 ? -1.0 : 1.0;
    // How far the second point is behind the first, measured along the first tangent.
    const double lag = dot(on1.point - on2.point, on1.tangent);
    // Needs no sense: a curvature vector stays the same when a curve is run through backwards.
    const HXL3_vec_3d curvature_difference = on1.curvature - on2.curvature;
    // The last term foresees how the second tangent turns while its point catches up by the lag.
    const HXL3_vec_3d difference = on1.tangent - sense * on2.tangent - lag * on2.curvature;
    const double squared_curvature = dot(curvature_difference, curvature_difference);
    // The least squares solution for a common advance: a difference of 0.2 and a curvature
    // difference of 0.4 in the same direction give -0.5. With equal curvatures no advance improves
    // the tangents, and only the lag is made up.
    const double advance =
        squared_curvature > HXL3_singular ? -dot(difference, curvature_difference) / squared_curvature : 0.0;
    on1.move(here, advance);
    // If the curves run in opposite senses, the second goes backwards to stay beside the first.
    on2.move(there, sense * (lag + advance));
  }
  return false;
}

namespace {

struct sample {
  HXL3_help_point place;
  curve_point at;
  // Zero marks a line for the search below.
  double reach = 0.0;  // distance to the next sample
};
// A line has a single sample: its point is the projection of a point on the other curve.
std::vector<sample> samples_of(const HXL3_geometry& g, const HXL3_help_point& any) {
  if (g.solving_kind() == HXL3_g_node_type::line) return {{any, curve_point(g, any)}};
  constexpr int count = 24;
  const HXL3_parameter_range range = g.parameter_limits();
  std::vector<sample> found;
  for (int i = 0; i < count; ++i) {
    HXL3_help_point place = any;
    // Samples lie in the middle of their parts, away from the ends of the range: from 0 to 48 they
    // are at 1, 3, 5 and so on.
    place.set_parameter(range.low + (i + 0.5) / count * range.length());
    const curve_point at(g, place);
    if (at.is_defined()) found.push_back({place, at, range.length() / count * at.speed});
  }
  return found;
}

}  // namespace

bool HXL3_find_any_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                                 HXL3_help_point& place2) {
  const std::vector<sample> on1 = samples_of(g1, place1), on2 = samples_of(g2, place2);
  const auto is_next = [](const sample& a, const sample& b) {
    // The sample of a line may slide along it, so only the distance across the line counts.
    HXL3_vec_3d offset = b.at.point - a.at.point;
    for (const sample* each : {&a, &b})
      if (each->reach == 0.0) offset -= dot(offset, each->at.tangent) * each->at.tangent;
    const double reach = a.reach + b.reach;
    // Reaches of 2 and 3 admit points less than 5 apart, and 0.5 admits tangents within 30 degrees
    // of parallel, in either sense. Two lines have no reach at all and are never paired.
    return dot(offset, offset) < reach * reach && length(cross(a.at.tangent, b.at.tangent)) < 0.5;
  };
  for (const sample& first : on1)
    for (const sample& second : on2) {
      if (!is_next(first, second)) continue;
      HXL3_help_point here = first.place, there = second.place;
      // The line's own sample needn't be anywhere near this pair, so it starts at the point of the
      // other curve, which the iteration projects onto it.
      if (first.reach == 0.0) here.set_point(second.at.point);
      if (second.reach == 0.0) there.set_point(first.at.point);
      // A start that fails only leads on to the next pair, of which there are at most 24 * 24 =
      // 576.
      if (!HXL3_find_curve_contact(g1, here, g2, there)) continue;
      place1 = here;
      place2 = there;
      return true;
    }
  return false;
}

namespace {

bool is_round(const HXL3_geometry& g) {
  return g.solving_kind() == HXL3_g_node_type::circle || g.declared_kind() == HXL3_g_node_type::ellipse;
}

// The vector from the centre of a circle or ellipse to its extreme point in a direction of its plane.
HXL3_vec_3d extreme_vector(const HXL3_geometry& g, const HXL3_vec_3d& along) {
  if (g.declared_kind() != HXL3_g_node_type::ellipse) return g.radius() * unit(along);
  const HXL3_dir_3d major = g.reference_direction(), minor = unit(cross(g.direction(), major));
  const HXL3_vec_3d by_major = g.major_radius() * dot(along, major) * major,
                    by_minor = g.minor_radius() * dot(along, minor) * minor;
  // The point of the ellipse whose tangent is perpendicular to the given direction. For radii 2
  // and 1 and the direction (1, 1) it is (4, 1) / sqrt(5), about (1.79, 0.45), and not the point
  // at 45 degrees.
  return (g.major_radius() * by_major + g.minor_radius() * by_minor) / length(by_major + by_minor);
}

struct point_pair {
  HXL3_vec_3d first, second;
  double apart = std::numeric_limits<double>::infinity();
};

// Among the extreme points of both in these directions and in the opposite ones: the closest pair.
point_pair nearest_along(const HXL3_geometry& g1, const HXL3_vec_3d& along1, const HXL3_geometry& g2,
                         const HXL3_vec_3d& along2) {
  const HXL3_vec_3d extreme1 = extreme_vector(g1, along1), extreme2 = extreme_vector(g2, along2);
  point_pair nearest;
  for (const double side1 : {1.0, -1.0})
    for (const double side2 : {1.0, -1.0}) {
      const HXL3_vec_3d first = g1.position() + side1 * extreme1, second = g2.position() + side2 * extreme2;
      if (const double apart = distance(first, second); apart < nearest.apart)
        nearest = {first, second, apart};
    }
  return nearest;
}

}  // namespace

bool HXL3_find_parallel_places(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                               HXL3_help_point& place2) {
  // With parallel planes the cross product of the normals vanishes, and there would be no common
  // direction to work with.
  if (!is_round(g1) || !is_round(g2) || HXL3_directions_parallel(g1, g2)) return false;
  const HXL3_dir_3d &n1 = g1.direction(), &n2 = g2.direction();
  // The direction in which the two planes cut each other, the only one that lies in both.
  const HXL3_vec_3d tangent = cross(n1, n2), between_axes = HXL3_offset_between_axes(g1, g2);
  // At the extreme points across that direction both curves run parallel to it, so a mere
  // translation makes them touch.
  const point_pair translated = nearest_along(g1, cross(tangent, n1), g2, cross(tangent, n2));
  // For the rotation, the extreme points are sought along the offset between the axes, flattened
  // into each plane.
  const point_pair in_plane = nearest_along(g1, between_axes - dot(between_axes, n1) * n1, g2,
                                            between_axes - dot(between_axes, n2) * n2);
  // An estimate of how far the rotation carries things: the sine of the angle between the planes
  // times the distance of the centres. A sine of 0.1 and centres 50 apart give 5.
  const double rotation_length = length(tangent) * distance(g1.position(), g2.position());
  // The rotation has to win by the given factor; otherwise the translation stays.
  const point_pair& nearest =
      in_plane.apart + rotation_length < HXL3_clearly_less * translated.apart ? in_plane : translated;
  place1.set_point(nearest.first);
  place2.set_point(nearest.second);
  return true;
}
