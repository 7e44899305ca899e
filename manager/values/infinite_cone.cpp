/*
 * Treats a cone as an infinite solid that opens from its apex along its axis, and finds closest
 * points, contacts and separating movements between it and points, lines, planes or other cones.
 * Most queries reduce to one ruling: a direction selects the ruling that leans farthest towards
 * it, and tangent planes supply the directions to try. For two cones, candidate pairs are
 * collected first and then tested for a separating plane, before containment and intersection are
 * considered. The rotation queries compare angles between axes with the half angles, and return
 * the turn that the other shape still lacks.
 */
#include "values/infinite_cone.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "foundation/thresholds.h"
#include "model/geometry.h"

HXL3_infinite_cone::HXL3_infinite_cone(const HXL3_cone_3d& cone)
    : apex_(cone.apex()),
      base_centre_(cone.circle.axis.point),
      axis_(cone.circle.axis.direction),
      sine_(cone.sin_alpha),
      cosine_(cone.cos_alpha) {}

// The shape must have a geometry that is a cone, since the pointer is dereferenced unchecked. The
// cone is read at rest and then moved; its sine and cosine stay, as a rigid motion keeps angles.
HXL3_infinite_cone::HXL3_infinite_cone(const HXL3_moving_shape& cone)
    : HXL3_infinite_cone(HXL3_cone_3d(*cone.value().geometry())) {
  apex_ = cone.motion().apply_to_point(apex_);
  base_centre_ = cone.motion().apply_to_point(base_centre_);
  // A direction takes the rotation without the translation. Normalising removes the rounding of
  // the product.
  axis_ = unit(cone.motion().rotation * axis_);
}

HXL3_ray_3d HXL3_infinite_cone::ruling(const HXL3_vec_3d& towards) const {
  const HXL3_vec_3d across = radial_part(towards);
  // A direction along the axis favours no ruling, so an arbitrary one is taken instead of
  // normalising a vector that is nearly zero.
  const HXL3_dir_3d out =
      length(across) > HXL3_singular * length(towards) ? unit(across) : any_perpendicular(axis_);
  return {apex_, unit(cosine_ * axis_ + sine_ * out)};
}

HXL3_infinite_cone::closest_point HXL3_infinite_cone::closest_to(
    const HXL3_vec_3d& point, const HXL3_free_directions& extrusions) const {
  // Free extrusions turn the point into a line or a plane, and the distance is measured to that.
  // With three directions it reaches all of space, so the apex serves as well as another point.
  switch (extrusions.count()) {
    case 0: return closest_to_point(point);
    case 1: return closest_to_line({point, unit(extrusions[0])});
    case 2: return closest_to_plane({point, unit(cross(extrusions[0], extrusions[1]))});
    default: return {.point = apex_, .normal = {}, .tangent = {}, .is_apex = true};
  }
}

HXL3_infinite_cone::closest_point HXL3_infinite_cone::closest_to_point(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d offset = point - apex_;
  const HXL3_dir_3d along = ruling(offset).direction;
  // The distance from the apex to the foot of the perpendicular on the ruling. When it isn't
  // positive, the foot would lie behind the apex, so the apex itself is closest.
  const double height = dot(offset, along);
  if (height <= 0.0) return {.point = apex_, .normal = unit(offset), .tangent = {}, .is_apex = true};
  const HXL3_dir_3d tangent = unit(cross(axis_, along)), normal = unit(cross(tangent, along));
  // The gap is positive outside the cone and negative inside. Across the ruling, the surface
  // curves with a radius of height times the tangent of the half angle: with sine 0.6, cosine 0.8
  // and height 4 it is 3, and a gap of 1 gives the ratio 1 / (1 + 3) = 0.25. On the axis the gap
  // cancels the radius, and the lower bound keeps the divisor from zero.
  const double gap = dot(offset, normal), curvature_radius = height * sine_ / cosine_;
  return {.point = apex_ + height * along,
          .normal = normal,
          .tangent = tangent,
          .tangential_ratio = gap / std::max(gap + curvature_radius, HXL3_singular * height)};
}

// The first intersection of a half line, or that of a whole line which is closest to the apex.
std::optional<HXL3_vec_3d> HXL3_infinite_cone::intersect_line(const HXL3_ray_3d& line,
                                                              bool is_half_line) const {
  // The parameter t counts from the point of the line that is closest to the apex.
  const double start = dot(line.point - apex_, line.direction);
  const HXL3_vec_3d foot = line.point - start * line.direction - apex_;
  // A point is on the cone when the square of its height is c times its squared distance from the
  // apex. With t inserted, this is a quadratic equation with the coefficients `leading`, 2 h0 h1
  // and h0 * h0 - c * square_distance; `root` is a quarter of its discriminant. Example: cosine
  // 0.8 and a line across the axis at height 4 give leading = -0.64, root = 3.6864 and t = 3 or
  // -3, the radius there.
  const double h0 = dot(foot, axis_), h1 = dot(line.direction, axis_), c = cosine_ * cosine_,
               leading = h1 * h1 - c, square_distance = dot(foot, foot),
               root = c * (h0 * h0 + square_distance * leading);
  if (root < 0.0) return std::nullopt;
  std::optional<HXL3_vec_3d> best;
  double lowest = 0.0;
  // Both roots of the quadratic equation, without cancellation.
  const double sum = -h0 * h1 - std::copysign(std::sqrt(root), h0 * h1);
  for (const double t : {sum / leading, sum == 0.0 ? 0.0 : (h0 * h0 - c * square_distance) / sum}) {
    // Squaring admits the mirrored cone behind the apex too, whose points have a negative height
    // and are skipped.
    const double height = h0 + t * h1, order = is_half_line ? t - start : height;
    // A line parallel to a ruling makes `leading` vanish and sends one root to infinity. The
    // negated comparison also rejects a NaN from 0 / 0.
    const bool is_at_infinity = !(std::abs(t) * HXL3_singular <= std::sqrt(square_distance));
    if (is_at_infinity || HXL3_is_behind(height) || HXL3_is_behind(order) || (best && lowest <= order))
      continue;
    best = apex_ + foot + t * line.direction;
    lowest = order;
  }
  return best;
}

// The normals of the two tangent planes that contain a direction. Zero vectors when it points into the cone.
std::array<HXL3_vec_3d, 2> HXL3_infinite_cone::tangent_normals(const HXL3_vec_3d& direction) const {
  const HXL3_vec_3d radial = radial_part(direction);
  // A normal has the radial length cosine_ and the axial part -sine_. Its product with the
  // direction vanishes when its radial part has the cosine height / largest to that of the
  // direction. Beyond 1 there is no solution, because the direction is steeper than the rulings.
  const double largest = cosine_ * length(radial), height = sine_ * dot(direction, axis_);
  if (largest == 0.0 || std::abs(height) > largest) return {};
  const HXL3_vec_3d along = height / largest * unit(radial),
                    sideways =
                        std::sqrt(1.0 - height * height / (largest * largest)) * unit(cross(axis_, radial));
  const HXL3_vec_3d axial = sine_ * axis_;
  return {cosine_ * (along + sideways) - axial, cosine_ * (along - sideways) - axial};
}

HXL3_infinite_cone::closest_point HXL3_infinite_cone::closest_to_line(const HXL3_ray_3d& line) const {
  const HXL3_vec_3d offset = line.point - apex_;
  const auto [first, second] = tangent_normals(line.direction);
  // Of the two tangent planes parallel to the line, the one with the line farther in front
  // decides. If the line is behind both, it cuts the cone.
  const HXL3_vec_3d normal = dot(first, offset) > dot(second, offset) ? first : second;
  if (length(normal) > 0.0 && dot(normal, offset) >= 0.0) {
    const HXL3_dir_3d along = ruling(normal).direction;
    // Seen along the line, the line is a point and the ruling a half line. Projecting one onto the
    // other gives the distance from the apex along the ruling.
    const HXL3_vec_3d beside_line = offset - dot(offset, line.direction) * line.direction,
                      beside_ruling = along - dot(along, line.direction) * line.direction;
    const double along_ruling = dot(beside_line, beside_ruling);
    // This also takes a line parallel to the ruling, whose `beside_ruling` is zero, before the
    // division below.
    if (along_ruling <= 0.0)
      return {.point = apex_, .normal = unit(beside_line), .tangent = {}, .is_apex = true};
    return {.point = apex_ + along_ruling / dot(beside_ruling, beside_ruling) * along,
            .normal = unit(normal),
            .tangent = {}};
  }
  // A line that cuts the cone has no gap. The normal and tangent then belong to the line's own
  // point, while the point moves to the intersection if one is found.
  closest_point intersection = closest_to_point(line.point);
  if (const auto place = intersect_line(line, false)) intersection.point = *place;
  return intersection;
}

HXL3_infinite_cone::closest_point HXL3_infinite_cone::closest_to_plane(const HXL3_pla_3d& plane) const {
  const double height = dot(plane.point - apex_, plane.normal);
  const HXL3_dir_3d towards = oriented(height < 0.0, plane.normal);
  const HXL3_dir_3d along = ruling(towards).direction;
  // The ruling approaches the plane by this much per unit of length: at slope 0.6, a plane at
  // distance 3 is met 5 from the apex. If no ruling approaches it, the apex is closest.
  const double slope = dot(along, towards);
  return {.point = slope > HXL3_angular_resolution() ? apex_ + std::abs(height) / slope * along : apex_,
          .normal = towards,
          .tangent = {}};
}

// Returns the product that the plane's normal should have with the axis for the plane to be
// tangent: -sine_ with the cone behind the plane, sine_ with the cone in front. The side of the
// base centre is preferred.
double HXL3_infinite_cone::tangent_plane_sine(const HXL3_pla_3d& plane) const {
  const double offset = dot(plane.point - base_centre_, plane.normal);
  // True when the plane is farther from the base centre than the base radius. The other side must
  // then need a clearly smaller rotation to be chosen, not just a smaller one.
  const bool is_outside = std::abs(offset) * cosine_ > distance(base_centre_, apex_) * sine_;
  const double own_side = offset > 0.0 ? -sine_ : sine_;
  const double angle = std::asin(std::clamp(dot(plane.normal, axis_), -1.0, 1.0));
  const auto rotation_to = [angle](double sine) { return std::abs(std::asin(sine) - angle); };
  const double worth = is_outside ? HXL3_clearly_less : 1.0;
  return rotation_to(-own_side) < worth * rotation_to(own_side) ? -own_side : own_side;
}

// --- Two cones ---

// Whether the cone lies behind the plane with this normal through the apex.
bool HXL3_infinite_cone::lies_behind(const HXL3_vec_3d& normal) const {
  // Of the rulings, this one reaches farthest along the normal, so the others lie behind if it
  // does. A zero normal passes, which lets closest_to accept a pair of coinciding points.
  return dot(normal, ruling(normal).direction) <= HXL3_angular_resolution() * length(normal);
}

bool HXL3_infinite_cone::contains(const HXL3_infinite_cone& other) const {
  // The ruling of the other cone that leans farthest from this axis. An offset of zero counts as
  // inside, so cones with a common apex can contain one another.
  const HXL3_dir_3d outermost = other.ruling(-axis_).direction;
  const HXL3_vec_3d offset = other.apex_ - apex_;
  const auto is_inside = [&](const HXL3_vec_3d& v) {
    return dot(v, axis_) >= (cosine_ - HXL3_angular_resolution()) * length(v);
  };
  return is_inside(offset) && is_inside(outermost) && is_inside(other.axis_);
}

// The normals of the common tangent planes after both apexes were brought together. This cone lies behind the
// plane, the other one in front of it, or behind it with `is_inside`. Zero vectors when there are none.
std::array<HXL3_vec_3d, 2> HXL3_infinite_cone::common_tangent_normals(const HXL3_infinite_cone& other,
                                                                      bool is_inside) const {
  const double cosine = dot(axis_, other.axis_), squared_sine = 1.0 - cosine * cosine;
  // Parallel axes don't determine a common tangent plane, and the division below would fail.
  if (squared_sine < HXL3_angular_resolution()) return {};
  // Their products with both axes are known.
  const double other_sine = is_inside ? -other.sine_ : other.sine_;
  // Solves for the combination of both axes whose products with them are -sine_ and other_sine.
  // For perpendicular axes and sines of 0.6 it is -0.6 and 0.6 times the axes, with squared length
  // 0.72. The remaining 0.28 is the squared part across both axes, which makes a unit normal. A
  // negative remainder means that no such plane exists.
  const HXL3_vec_3d in_plane =
      ((-sine_ - cosine * other_sine) * axis_ + (other_sine + cosine * sine_) * other.axis_) / squared_sine;
  const double squared_height = 1.0 - dot(in_plane, in_plane);
  if (squared_height < (is_inside ? -HXL3_angular_resolution() : 0.0)) return {};
  const HXL3_vec_3d out_of_plane = std::sqrt(std::max(0.0, squared_height)) * unit(cross(axis_, other.axis_));
  return {in_plane + out_of_plane, in_plane - out_of_plane};
}

namespace {

HXL3_ray_3d start_later(const HXL3_ray_3d& half_line, double offset) {
  return {half_line.point + offset * half_line.direction, half_line.direction};
}

HXL3_infinite_cone::point_pair closest_of_half_lines(const HXL3_ray_3d& first, const HXL3_ray_3d& second) {
  const auto parameter_of = [](const HXL3_ray_3d& line, const HXL3_vec_3d& point) {
    return dot(point - line.point, line.direction);
  };
  HXL3_infinite_cone::point_pair pair;
  first.closest_points(pair.first, pair.second, second);
  // If the closest points of the whole lines fall before a start, the minimum lies at the start of
  // one of the half lines. Each start is therefore projected onto the other half line, and the
  // shorter gap wins.
  if (parameter_of(first, pair.first) >= 0.0 && parameter_of(second, pair.second) >= 0.0) return pair;
  const auto project = [&](const HXL3_ray_3d& line, const HXL3_vec_3d& point) {
    return line.point + std::max(0.0, parameter_of(line, point)) * line.direction;
  };
  const HXL3_vec_3d on_first = project(first, second.point), on_second = project(second, first.point);
  if (distance(on_first, second.point) < distance(first.point, on_second)) return {on_first, second.point};
  return {first.point, on_second};
}

}  // namespace

std::vector<HXL3_infinite_cone::point_pair> HXL3_infinite_cone::facing_points(const HXL3_infinite_cone& other,
                                                                              double from_apex,
                                                                              bool is_inside) const {
  std::vector<point_pair> pairs;
  // A common tangent plane touches each cone along one ruling. The other cone lies in front of the
  // plane, so its ruling is found with the reversed normal, unless both lie behind it.
  for (const HXL3_vec_3d& normal : common_tangent_normals(other, is_inside))
    if (length(normal) > 0.0)
      pairs.push_back(
          closest_of_half_lines(start_later(ruling(normal), from_apex),
                                start_later(other.ruling(is_inside ? normal : -normal), from_apex)));
  return pairs;
}

std::vector<HXL3_infinite_cone::closest_point> HXL3_infinite_cone::facing_points(const HXL3_ray_3d& line,
                                                                                 double from_apex) const {
  std::vector<closest_point> points;
  for (const HXL3_vec_3d& normal : tangent_normals(line.direction)) {
    if (length(normal) == 0.0) continue;
    const HXL3_ray_3d along = start_later(ruling(normal), from_apex);
    HXL3_vec_3d on_ruling, on_line;
    along.closest_points(on_ruling, on_line, line);
    // Before the start of the shortened ruling, its starting point takes the place of the closest
    // one.
    const bool is_ahead = dot(on_ruling - along.point, along.direction) > 0.0;
    points.push_back({.point = is_ahead ? on_ruling : along.point, .normal = unit(normal), .tangent = {}});
  }
  return points;
}

// Of disjoint cones, the candidates are pairs with an apex or with two rulings on a common tangent plane. The
// closest pair is the one whose gap is normal to a separating plane. Else they intersect, and any common
// point will do.
HXL3_infinite_cone::point_pair HXL3_infinite_cone::closest_to(const HXL3_infinite_cone& other) const {
  // The order of these two matters: a contained cone is answered below with the pair that holds
  // its own apex.
  std::vector<point_pair> pairs{{apex_, other.closest_to_point(apex_).point},
                                {closest_to_point(other.apex_).point, other.apex_}};
  std::vector<HXL3_vec_3d> towards{axis_, other.axis_, -axis_, -other.axis_};  // rulings that may intersect
  for (const point_pair& pair : facing_points(other, 0.0)) pairs.push_back(pair);
  for (const HXL3_vec_3d& normal : common_tangent_normals(other))
    if (length(normal) > 0.0) towards.insert(towards.end(), {normal, -normal});
  for (const point_pair& pair : pairs) {
    const HXL3_vec_3d gap = pair.second - pair.first;
    if (lies_behind(gap) && other.lies_behind(-gap) && dot(pair.first - apex_, axis_) >= 0.0 &&
        dot(pair.second - other.apex_, other.axis_) >= 0.0)
      return pair;
  }
  // Containment comes before the search for intersections, since the surfaces of nested cones need
  // not meet.
  if (contains(other)) return pairs[1];
  if (other.contains(*this)) return pairs[0];
  for (const HXL3_vec_3d& direction : towards) {
    if (const auto point = intersect_line(other.ruling(direction), true)) return {*point, *point};
    if (const auto point = other.intersect_line(ruling(direction), true)) return {*point, *point};
  }
  // Reached when rounding or the choice of rulings left no clear case; the shortest candidate then
  // stands in.
  return *std::ranges::min_element(pairs, {},
                                   [](const point_pair& pair) { return distance(pair.first, pair.second); });
}

namespace {

// The axis of the shortest rotation between two directions.
HXL3_dir_3d rotation_axis(const HXL3_dir_3d& from, const HXL3_dir_3d& to) {
  const HXL3_vec_3d normal = cross(from, to);
  // For parallel or opposite directions the cross product vanishes, and an arbitrary perpendicular
  // axis does.
  return length(normal) > HXL3_singular ? unit(normal) : any_perpendicular(from);
}

}  // namespace

// The plane rotates until it is parallel to the ruling on its side. No rotation when it has a shorter way
// past the apex, where a translation separates the two.
std::optional<HXL3_infinite_cone::rotation> HXL3_infinite_cone::separating_rotation_of(
    const HXL3_pla_3d& plane) const {
  // The margin turns the plane slightly beyond parallel. Half of the half angle bounds it for
  // slender cones.
  const double half = std::atan2(sine_, cosine_), margin = std::min(HXL3_noticeable, 0.5 * half);
  const auto rotation_for = [&](const HXL3_dir_3d& inwards) {
    // The plane clears the rulings when the axis rises from it by at least the half angle. With a
    // half angle of 30 degrees, a margin of 1 and a rise of 10, the plane turns by 21.
    const double angle = half + margin - std::asin(std::clamp(dot(axis_, inwards), -1.0, 1.0));
    return rotation{oriented(angle > 0.0, rotation_axis(axis_, inwards)), std::abs(angle)};
  };
  const double offset = dot(plane.point - base_centre_, plane.normal),
               radius = distance(base_centre_, apex_) * sine_ / cosine_;
  const rotation on_its_side = rotation_for(oriented(offset > 0.0, plane.normal));
  // A plane exactly parallel to the ruling still yields the margin as its angle, so the limit
  // includes it.
  if (on_its_side.angle <= margin + HXL3_angular_resolution()) return std::nullopt;  // it is parallel already
  // Compares the way past the base, lengthened by the rotation, with the way past the apex. For
  // radius 3, angle 0.5 and offset 1 the first is 3.5, so the plane rotates if the apex is farther
  // away than that.
  if (radius * (1.0 + on_its_side.angle) - std::abs(offset) < plane.distance_to_point(apex_))
    return on_its_side;
  // Holds when the axis rises from the plane by less than the half angle, so that a parallel plane
  // through the apex enters the cone.
  const bool cuts_all_rulings = std::abs(dot(plane.normal, axis_)) < sine_ - HXL3_angular_resolution();
  if (!cuts_all_rulings) return std::nullopt;
  return rotation_for(oriented(tangent_plane_sine(plane) < 0.0, plane.normal));
}

std::optional<HXL3_infinite_cone::rotation> HXL3_infinite_cone::separating_rotation(
    const HXL3_moving_shape& other, int side, int side_of_other) const {
  const bool is_plane = other.extrusion_count() == 2;
  // A shape without extrusions has no direction to turn, and a line or plane can't be asked to lie
  // inside the cone, which a negative `side` means.
  if (!other.is_cone() && (other.extrusion_count() == 0 || side < 0)) return std::nullopt;
  if (is_plane && side_of_other == 0)
    return separating_rotation_of(
        {other.evaluate({}).point, unit(cross(other.extrusion(0), other.extrusion(1)))});
  const HXL3_vec_3d own = other.is_cone() ? HXL3_infinite_cone(other).axis_
                          : is_plane      ? cross(other.extrusion(0), other.extrusion(1))
                                          : other.extrusion(0);
  const HXL3_vec_3d towards =
      is_plane ? side_of_other * (other.motion().rotation * other.value().pla()->normal) : HXL3_vec_3d(axis_);
  // A line has no sense, so it is turned towards this axis, and a plane's normal to the requested
  // side. A cone's axis keeps its sense.
  const HXL3_dir_3d along = other.is_cone() ? unit(own) : oriented(dot(own, towards) < 0.0, unit(own));
  const double between = std::atan2(length(cross(axis_, along)), dot(axis_, along)),
               half = std::atan2(sine_, cosine_);
  // A line must be at least the half angle from the axis: at 20 degrees, with a half angle of 30,
  // it lacks 10. For a plane, the angle to its normal plus the half angle may not exceed 90
  // degrees.
  double missing = half - between;  // angle between the axes
  if (is_plane) missing = between + half - 0.5 * std::numbers::pi;
  bool is_inwards = is_plane;  // towards the axis of this cone
  if (other.is_cone()) {
    constexpr double never = std::numeric_limits<double>::infinity();
    const HXL3_infinite_cone second(other);
    const double other_half = std::atan2(second.sine_, second.cosine_);
    const bool may_contain = other_half < half ? side <= 0 && side_of_other >= 0  // the wider cone the other
                                               : side >= 0 && side_of_other <= 0;
    // Nested cones need axes no farther apart than the difference of the half angles, separate
    // ones at least their sum. With 40 and 10 degrees and axes 35 apart, nesting lacks 5 and
    // separation 15, so the cone turns inwards if both are allowed.
    const double inwards = may_contain ? between - std::abs(half - other_half) : never;
    const double outwards = side >= 0 && side_of_other >= 0 ? half + other_half - between : never;
    is_inwards = inwards < outwards;
    missing = std::min(outwards, inwards);
    if (missing == never) return std::nullopt;
  }
  if (missing <= HXL3_angular_resolution()) return std::nullopt;
  // A positive turn about this axis moves the other shape away from the cone's axis; inwards
  // reverses it. The addition carries it a little past the limit.
  return rotation{oriented(is_inwards, rotation_axis(axis_, along)), missing + HXL3_noticeable};
}

std::vector<HXL3_vec_3d> HXL3_infinite_cone::separation_directions(
    const HXL3_moving_shape& other, const HXL3_free_directions& extrusions) const {
  std::vector<HXL3_vec_3d> directions{-axis_, axis_};  // out of the cone past its apex, and farther in
  const auto add = [&directions](const std::array<HXL3_vec_3d, 2>& normals) {
    // Testing the first normal is enough, because both are zero or neither is.
    if (length(normals[0]) > 0.0) directions.insert(directions.end(), normals.begin(), normals.end());
  };
  if (other.is_cone()) {
    const HXL3_infinite_cone second(other);
    add(common_tangent_normals(second));
    directions.insert(directions.end(), {second.axis_, -second.axis_});
  } else if (extrusions.count() == 1) {
    add(tangent_normals(extrusions[0]));
  } else {
    // Without a direction to derive tangent planes from, outward normals at steps of 60 degrees
    // sample the cone.
    constexpr int around = 6;  // normals of the cone
    HXL3_dir_3d e1, e2;
    complete_frame(axis_, e1, e2);
    for (int i = 0; i < around; ++i) {
      const double angle = 2.0 * std::numbers::pi * i / around;
      directions.push_back(cosine_ * (std::cos(angle) * e1 + std::sin(angle) * e2) - sine_ * axis_);
    }
  }
  return directions;
}

double HXL3_infinite_cone::support_distance(const HXL3_vec_3d& direction) const {
  // The cone extends without bound along a direction unless it lies behind the plane through its
  // apex; then the apex is its farthest point.
  return lies_behind(direction) ? dot(apex_, direction) : std::numeric_limits<double>::infinity();
}
