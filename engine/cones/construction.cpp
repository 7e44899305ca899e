// Construction elements: planes and lines that are tangent to a cone.

#include <algorithm>
#include <cmath>

#include "engine/cones/cone.h"
#include "engine/host/engine_values.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/vectors.h"
#include "engine/root.h"

namespace {

constexpr double beyond = 10;  // a distance along an axis, for a point other than the apex

// The two tangent planes of a cone that contain a point outside of it.
std::array<cone_construction, 2> tangents_through(const cone_value& cone, const HXL3_vec_3d& point) {
  // The point must not lie on the axis or at the apex: sine_to_axis would be 0, and it is a
  // divisor below. facing_cone rules this out with is_inside before it calls.
  const auto& [apex, axis] = cone.axis;
  const HXL3_dir_3d to_point = unit(point - apex);
  const HXL3_vec_3d normal = cross(to_point, axis);
  // The minimum keeps `down` at -1 or above, so the square root below stays real for a point that
  // lies slightly inside the cone within the tolerance. The two planes then coincide.
  const double sine_to_axis = length(normal), sine = std::min(std::sin(cone.half_angle), sine_to_axis);
  const HXL3_vec_3d across = normal / sine_to_axis, up = cross(across, to_point);
  // A tangent plane's outward normal has a component of minus the sine of the half-angle along the
  // axis. Only `up` contributes to it, as `across` is perpendicular to the axis. For a half-angle
  // of 30 degrees and a point at 90 degrees from the axis, `down` is -0.5 and `aside` about 0.866.
  const double down = -sine / sine_to_axis, aside = std::sqrt(1 - down * down);
  const auto tangent = [&](double to_side) {
    const HXL3_dir_3d outward = unit(to_side * across + down * up);
    // The generator is the projection of the axis onto the plane.
    const HXL3_dir_3d generator = unit(axis - dot(axis, outward) * outward);
    return cone_construction{{apex, outward}, {apex, unit(cross(axis, generator))}, {apex, generator}};
  };
  return {tangent(aside), tangent(-aside)};
}

// The arcsine folds the angle into 0 to 90 degrees, so a direction and its opposite give the same
// result: 150 degrees becomes 30. The minimum guards against a ratio that rounding has pushed
// above 1. A zero vector counts as lying on the axis.
double angle_with_axis(const cone_value& cone, const HXL3_vec_3d& direction) {
  const double size = length(direction);
  return size == 0 ? 0 : std::asin(std::min(length(cross(direction, cone.axis.direction)) / size, 1.0));
}

bool is_anti_aligned(int alignment) { return alignment == ZYR_ANTI_ALIGN || alignment == -1; }

}  // namespace

// The half-angle follows the point and direction, at index 6, so the array needs at least seven
// values.
cone_value read_cone(const double* definition) { return {read_line(definition), definition[6]}; }

cone_sides sides_towards(const cone_value& cone, const HXL3_vec_3d& point) {
  const auto& [apex, axis] = cone.axis;
  HXL3_vec_3d normal = cross(axis, point - apex);
  // For a point on the axis any meridian plane will do, but a fixed one is needed. The x direction
  // is tried first, and y if the axis is itself parallel to x: for the axis (1,0,0) the normal
  // becomes (0,0,1). As the axis has unit length, the length tested first is the point's distance
  // from it.
  for (const HXL3_vec_3d& substitute : {HXL3_vec_3d{1, 0, 0}, {0, 1, 0}})
    if (length(normal) < tolerances().linear) normal = cross(axis, substitute);
  const HXL3_dir_3d meridian = unit(normal);
  // Perpendicular to the axis and pointing towards the side of the point, which is what makes the
  // first result the near one.
  const HXL3_vec_3d outward = cross(meridian, axis);
  const double c = std::cos(cone.half_angle), s = std::sin(cone.half_angle);
  // With a half-angle of 30 degrees, the axis along z and `out` along x, the generator is (0.5, 0,
  // 0.866) and the tangent normal (0.866, 0, -0.5). They are perpendicular, and the normal points
  // away from the cone.
  const auto side = [&](const HXL3_vec_3d& out) {
    return cone_construction{
        {apex, unit(c * out - s * axis)}, {apex, meridian}, {apex, unit(c * axis + s * out)}};
  };
  return {side(outward), side(-outward)};
}

cone_construction facing_point(const cone_value& cone, const HXL3_vec_3d& point, double distance) {
  const auto [near, far] = sides_towards(cone, point);
  const auto error = [&](const cone_construction& side) {
    return std::abs(side.tangent.distance_to_point(point) - distance);
  };
  // The side whose tangent plane best fits the requested distance wins, and the near side wins a
  // tie. With distances of 3 to the near plane and 8 to the far one, a request for 8 gives errors
  // of 5 and 0, so the far side is returned.
  return error(near) > error(far) ? far : near;
}

cone_construction facing_line(const cone_value& cone, const HXL3_ray_3d& line, double distance) {
  // The line is reduced to its point closest to the cone's axis, so its direction plays no further
  // part.
  return facing_point(cone, where_closest(cone.axis, line).on_second, distance);
}

cone_construction alongside_line(const cone_value& cone, const HXL3_ray_3d& line) {
  const auto& [apex, axis] = cone.axis;
  // The direction is reversed if needed so that it points the way the cone opens. A point reached
  // from the apex in this direction then lies on the side of the wanted generator.
  const HXL3_vec_3d ahead = (dot(line.direction, axis) < 0 ? -beyond : beyond) * line.direction;
  // A line parallel to the axis points to no side, so its position has to decide instead.
  if (length(cross(axis, ahead)) < tolerances().linear) return facing_line(cone, line, 0);
  return sides_towards(cone, apex + ahead).near;
}

cone_construction touching_along_line(const cone_value& cone, const HXL3_ray_3d& line, double distance) {
  const auto& [apex, axis] = cone.axis;
  const HXL3_vec_3d aside = line.direction - dot(line.direction, axis) * axis;
  // This is an angular limit: the linear tolerance divided by the model size, with the size taken
  // as at least 1. A line this close to the axis direction has no usable sideways component, and
  // dividing by its length below would fail.
  if (length(aside) < tolerances().linear / std::max(tolerances().size, 1.0))
    return facing_line(cone, line, distance);
  // No tangent plane is parallel to a line that is steeper than the cone.
  const double steepness = std::tan(cone.half_angle) * dot(line.direction, axis) / length(aside);
  // Clamping keeps the square root real. For a line that is too steep, the sine becomes 0 and both
  // candidates are the same generator.
  const double cosine = std::clamp(steepness, -1.0, 1.0), sine = std::sqrt(1 - cosine * cosine);
  const HXL3_dir_3d towards = unit(aside);
  const HXL3_vec_3d across = cross(axis, towards);
  const auto side = [&](double to_side) {
    // Only the direction of this point from the axis matters, as sides_towards derives the
    // generator from it.
    return sides_towards(cone, apex + beyond * (cosine * towards + to_side * sine * across)).near;
  };
  const cone_construction one = side(1), other = side(-1);
  const auto error = [&](const cone_construction& each) {
    // One point of the line is enough, because the candidate planes are parallel to the line.
    return std::abs(each.tangent.distance_to_point(line.point) - distance);
  };
  return error(one) > error(other) ? other : one;
}

HXL3_vec_3d foot_beside_axis(const cone_value& cone, const HXL3_pla_3d& plane) {
  const auto& [apex, axis] = cone.axis;
  const HXL3_vec_3d foot = plane.project(apex);
  // The foot lies on the axis if the plane contains the apex or is perpendicular to the axis. In
  // the first case a point further along an oblique axis gives a usable side. In the second its
  // projection is on the axis again, and sides_towards chooses a fixed direction.
  return cone.axis.distance_to_point(foot) < tolerances().linear ? plane.project(apex + beyond * axis) : foot;
}

cone_construction facing_plane(const cone_value& cone, const HXL3_pla_3d& plane, int alignment) {
  const auto [near, far] = sides_towards(cone, foot_beside_axis(cone, plane));
  const double with_near = dot(plane.normal, near.tangent.normal);
  const double with_far = dot(plane.normal, far.tangent.normal);
  // Directions are compared here, not distances. With cosines of -0.9 for near and 0.5 for far, an
  // unspecified alignment takes near as the more parallel one, ZYR_ALIGN takes far, and the
  // remaining values, -1 included, take near.
  const bool is_far = alignment == ZYR_ALIGNMENT_NOT_SPECIFIED ? std::abs(with_far) > std::abs(with_near)
                      : alignment == ZYR_ALIGN                 ? with_far > with_near
                                                               : with_near > with_far;
  return is_far ? far : near;
}

cone_construction facing_cone(const cone_value& cone, const cone_value& other, int alignment,
                              double distance) {
  const double least = tolerances().linear / std::max(tolerances().size, 1.0);
  const HXL3_vec_3d &apex = cone.axis.point, &other_apex = other.axis.point;
  const double angle = angle_with_axis(cone, other_apex - apex);
  // The limit never falls below `least`, even for a very narrow cone. So an apex on the axis
  // always counts as inside and does not reach tangents_through, which would divide by zero.
  const auto is_inside = [least](double a, const cone_value& c) {
    return a < std::max(c.half_angle - least, least);
  };
  if (is_inside(angle, cone) || is_inside(angle_with_axis(other, other_apex - apex), other)) {
    // No plane contains both apexes and is tangent to both cones.
    const HXL3_vec_3d ahead = angle < least ? beyond * other.axis.direction : HXL3_vec_3d{0, 0, 0};
    return facing_point(cone, other_apex + ahead, distance);
  }

  // Several pairs of planes may match equally well, as in a symmetrical arrangement. The choice must not
  // depend on rounding or on the order of the cones, so an arbitrary fixed direction decides.
  const HXL3_vec_3d preferred{0.61, 0.52, 0.6};
  constexpr double equal = 1e-9;
  cone_construction best;
  // A match is at least -1, so starting at -2 ensures that the first pair is accepted and `best`
  // is always filled.
  double best_match = -2, best_preference = 0;
  for (const cone_construction& here : tangents_through(cone, other_apex))
    for (const cone_construction& there : tangents_through(other, apex)) {
      const double cosine = dot(here.tangent.normal, there.tangent.normal);
      const double match = alignment == ZYR_ALIGNMENT_NOT_SPECIFIED ? std::abs(cosine)
                           : is_anti_aligned(alignment)             ? -cosine
                                                                    : cosine;
      // The sum is the same when the cones are exchanged, so separate calls for each cone settle a
      // tie on the same pair. Only this cone's half of the pair is returned.
      const double preference = dot(here.tangent.normal + there.tangent.normal, preferred);
      // Differences below `equal` count as ties, which the preference decides. A clearly better
      // match wins regardless of the preference.
      if (match < best_match - equal || (match < best_match + equal && preference <= best_preference))
        continue;
      best = here;
      best_match = match;
      best_preference = preference;
    }
  return best;
}

// --- Functions of host.h, with packed definitions ---

namespace {

void write(const HXL3_vec_3d& point, const HXL3_vec_3d& direction, double* out) {
  write_vector(point, out);
  write_vector(direction, out + 3);
}
void write(const cone_construction& c, double* tangent, double* meridian, double* generator) {
  write(c.tangent.point, c.tangent.normal, tangent);
  write(c.meridian.point, c.meridian.normal, meridian);
  write(c.generator.point, c.generator.direction, generator);
}

}  // namespace

void eng_a::possible_constructions_from_cone_and_point(double* cone, double* point, double* near_plane,
                                                       double* meridian_plane, double* near_line,
                                                       double* far_plane, double* far_line) {
  if (!all_given(cone, point, near_plane, meridian_plane, near_line, far_plane, far_line)) return;
  const auto [near, far] = sides_towards(read_cone(cone), read_vector(point));
  // Both calls write the meridian plane, which the two sides share, so the order makes no
  // difference.
  write(far, far_plane, meridian_plane, far_line);
  write(near, near_plane, meridian_plane, near_line);
}
// The unused parameters keep the signature equal to that of the other three functions, so that
// get_construction_elements can choose among them with one pointer type.
void eng_a::cone_construction_elems_from_point(int, int, double value, double* cone, double* point,
                                               double* tangent, double* meridian, double* generator) {
  if (all_given(cone, point, tangent, meridian, generator))
    write(facing_point(read_cone(cone), read_vector(point), value), tangent, meridian, generator);
}
void eng_a::cone_construction_elems_from_line(int, int, double value, double* cone, double* line,
                                              double* tangent, double* meridian, double* generator) {
  if (all_given(cone, line, tangent, meridian, generator))
    write(facing_line(read_cone(cone), read_line(line), value), tangent, meridian, generator);
}
void eng_a::cone_construction_elems_from_plane(int orientation, int, double, double* cone, double* plane,
                                               double* tangent, double* meridian, double* generator) {
  if (all_given(cone, plane, tangent, meridian, generator))
    write(facing_plane(read_cone(cone), read_plane(plane), orientation), tangent, meridian, generator);
}
void eng_a::cone_construction_elems_from_cone(int orientation, int, double value, double* cone, double* other,
                                              double* tangent, double* meridian, double* generator) {
  if (all_given(cone, other, tangent, meridian, generator))
    write(facing_cone(read_cone(cone), read_cone(other), orientation, value), tangent, meridian, generator);
}

void eng_cn::get_construction_elements(eng_n* other, int orientation, int half_space, double value,
                                       double* tangent, double* meridian, double* generator) {
  if (other == nullptr || REFENGINE == nullptr) return;
  // A sphere is handled by its centre and a cylinder by its axis, since their definitions begin
  // with these. Other kinds yield a null pointer, and the outputs then stay unchanged.
  const auto construct = [&] {
    switch (other->identify()) {
      case ZYR_POINT:
      case ZYR_SPHERE: return &eng_a::cone_construction_elems_from_point;
      case ZYR_LINE:
      case ZYR_CYLINDER: return &eng_a::cone_construction_elems_from_line;
      case ZYR_PLANE: return &eng_a::cone_construction_elems_from_plane;
      case ZYR_CONE: return &eng_a::cone_construction_elems_from_cone;
      default: return decltype(&eng_a::cone_construction_elems_from_cone){};
    }
  }();
  if (construct == nullptr) return;
  double cone[9], facing[9];
  getbmat(cone);
  other->getbmat(facing);
  (REFENGINE->*construct)(orientation, half_space, value, cone, facing, tangent, meridian, generator);
}

void construct_for(ZYR_type_cst type, eng_cn* cone, eng_n* other, int alignment, double distance,
                   double* tangent, double* meridian, double* generator) {
  // Lines and cylinders take their own path because their direction has to count, whereas
  // get_construction_elements would reduce them to one point.
  const bool has_axis = other->identify() == ZYR_LINE || other->identify() == ZYR_CYLINDER;
  if (!has_axis)
    return cone->get_construction_elements(other, alignment, 0, distance, tangent, meridian, generator);
  double definition[9], axis[9];
  cone->getbmat(definition);
  other->getbmat(axis);
  const cone_value source = read_cone(definition);
  const HXL3_ray_3d line = read_line(axis);
  // In a tangency the tangent plane lies one radius away from the axis, so the radius serves as
  // the distance: 4 for a cylinder of radius 4. Other types look for the generator along the line.
  write(type == ZYR_TANGENCY ? touching_along_line(source, line, other->radius())
                             : alongside_line(source, line),
        tangent, meridian, generator);
}
