#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/thresholds.h"
#include "values/cir_3d.h"
#include "values/closest_pair_near.h"
#include "values/common_normal.h"
#include "values/curve_3d.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

// A circle and a coplanar line or circle are paired on their common normal, also where they intersect: there
// a distance between them is measured. Otherwise they are paired at their closest points.
namespace {

HXL3_common_normal coplanar_normal(const HXL3_cir_3d& circle, const HXL3_ray_3d& line) {
  const HXL3_vec_3d& centre = circle.axis.point;
  const HXL3_vec_3d foot = line.project(centre);
  return {centre, foot,
          HXL3_oriented_along(unit(cross(line.direction, circle.axis.direction)), foot - centre)};
}

// The common normal of concentric circles goes through the point of the first one at parameter 0.
HXL3_common_normal coplanar_normal(const HXL3_cir_3d& a, const HXL3_cir_3d& b) {
  return {a.axis.point, b.axis.point, unit_or(b.axis.point - a.axis.point, a.e1)};
}

// The end of a diameter that is closer to the hint. The first one, against the direction, when both are
// equally close.
HXL3_vec_3d nearer_end(const HXL3_cir_3d& circle, const HXL3_dir_3d& direction, const HXL3_vec_3d& hint) {
  const HXL3_vec_3d spoke = circle.radius * direction;
  return HXL3_nearer_of(hint, circle.axis.point - spoke, circle.axis.point + spoke);
}

// The root of `slope` between `low`, where it is negative, and `high` (bisection).
template <typename Slope>
double minimum_between(const Slope& slope, double low, double high) {
  for (int bit = 0; bit < std::numeric_limits<double>::digits; ++bit) {
    const double middle = 0.5 * (low + high);
    (slope(middle) < 0.0 ? low : high) = middle;
  }
  return high;
}

// The closest or farthest point of a circle from a line.
//
// In the plane of the circle, let x be perpendicular to the line and y along it, both pointing to the side of
// the wanted point. Let s be the sine between the line and the axis. Then the squared distance of the point
// at the angle φ from x is, up to a constant, ∓2r (a cos φ + b sin φ) − r² s² sin² φ with a, b ≥ 0. The
// wanted point is the only stationary one in the first quadrant.
class line_distance {
 public:
  line_distance(const HXL3_cir_3d& circle, const HXL3_ray_3d& line, bool is_nearest) : circle_(circle) {
    const HXL3_vec_3d to_line = line.project(circle.axis.point) - circle.axis.point;
    const HXL3_vec_3d wanted_side = is_nearest ? to_line : -to_line;
    const HXL3_dir_3d across = common_normal(circle.axis.direction, line.direction);
    x_ = HXL3_oriented_along(across, wanted_side);
    y_ = HXL3_oriented_along(HXL3_dir_3d(cross(circle.axis.direction, across)), wanted_side);
    a_ = dot(wanted_side, x_);
    b_ = dot(wanted_side, y_);
    const double sine = dot(line.direction, y_);
    curvature_ = (is_nearest ? 1.0 : -1.0) * circle.radius * sine * sine;
  }

  HXL3_vec_3d wanted_point() const {
    // All points are equally close to a line along the axis.
    const bool is_flat = HXL3_is_zero_length(std::max({a_, b_, std::abs(curvature_)}));
    return point_at(is_flat ? 0.0 : minimum_between([this](double t) { return slope(t); }, 0.0, quarter));
  }

  // The last quadrant may contain a local minimum and a local maximum, counted from the closest point. The
  // slope between them is steepest where tan³ φ = −b / a.
  bool find_local_extrema(HXL3_vec_3d& lowest, HXL3_vec_3d& highest) const {
    const double least = HXL3_relative_rounding * curvature_;  // keeps the angle inside the quadrant
    const double between = -std::atan2(std::cbrt(std::max(b_, least)), std::cbrt(std::max(a_, least)));
    if (HXL3_is_zero_length(curvature_) || slope(between) <= 0.0) return false;
    lowest = point_at(minimum_between([this](double t) { return slope(t); }, -quarter, between));
    highest = point_at(minimum_between([this](double t) { return -slope(t); }, between, 0.0));
    return true;
  }

 private:
  static constexpr double quarter = 0.5 * std::numbers::pi;

  double slope(double angle) const {
    return a_ * std::sin(angle) - (b_ + curvature_ * std::sin(angle)) * std::cos(angle);
  }
  HXL3_vec_3d point_at(double angle) const {
    return circle_.axis.point + circle_.radius * (std::cos(angle) * x_ + std::sin(angle) * y_);
  }

  const HXL3_cir_3d& circle_;
  HXL3_dir_3d x_, y_;
  double a_, b_, curvature_;
};

// The point of a circle closest to a parallel one. Projected along the axis, it lies on the line through both
// centres, or at an intersection of the circles.
HXL3_vec_3d closest_to_parallel(const HXL3_cir_3d& smaller, const HXL3_cir_3d& larger) {
  const HXL3_vec_3d& centre = smaller.axis.point;
  HXL3_dir_3d along;
  const double centre_distance = normalise(HXL3_pla_3d(smaller).project(larger.axis.point) - centre, along);
  const double r = smaller.radius;
  if (HXL3_is_zero_length(centre_distance)) return smaller.evaluate(0.0).point;
  const double cosine =
      std::clamp((r * r + centre_distance * centre_distance - larger.radius * larger.radius) /
                     (2.0 * r * centre_distance),
                 -1.0, 1.0);
  const HXL3_vec_3d middle = centre + r * cosine * along;
  const HXL3_vec_3d offset = r * std::sqrt(1.0 - cosine * cosine) * cross(smaller.axis.direction, along);
  const HXL3_vec_3d first = middle + offset, second = middle - offset;
  return smaller.angle_of(first) < smaller.angle_of(second) ? first : second;
}

// The point of the smaller circle closest to the larger one. Its distance varies slowly along the smaller
// circle, so a sample of points brackets all local minima, which are found by bisection. Of equal ones, the
// first counts.
HXL3_vec_3d closest_point_on(const HXL3_cir_3d& smaller, const HXL3_cir_3d& larger) {
  if (parallel(smaller.axis.direction, larger.axis.direction)) return closest_to_parallel(smaller, larger);
  constexpr int steps = 32;
  const double level = HXL3_linear_resolution() * smaller.radius;
  const auto slope = [&](double t) {
    const HXL3_curve_evaluation here = smaller.evaluate(t);
    return dot(here.point - larger.project(here.point), here.first);
  };
  HXL3_vec_3d nearest = smaller.evaluate(0.0).point;
  double shortest = std::numeric_limits<double>::infinity();
  const double slope_at_start = slope(0.0);
  double low = 0.0;
  double slope_at_low = slope_at_start;
  for (int step = 1; step <= steps; ++step) {
    const double high = step * (2.0 * std::numbers::pi / steps);
    const double slope_at_high = step < steps ? slope(high) : slope_at_start;
    if (slope_at_low < -level && slope_at_high >= -level) {
      const HXL3_vec_3d point = smaller.evaluate(minimum_between(slope, low, high)).point;
      const double gap = larger.distance_to_point(point);
      if (gap < shortest - HXL3_linear_resolution()) {
        nearest = point;
        shortest = gap;
      }
    }
    low = high;
    slope_at_low = slope_at_high;
  }
  return nearest;
}

}  // namespace

HXL3_vec_3d HXL3_cir_3d::closest_to_line(const HXL3_ray_3d& line) const {
  return line_distance(*this, line, true).wanted_point();
}

HXL3_vec_3d HXL3_cir_3d::farthest_from_line(const HXL3_ray_3d& line) const {
  return line_distance(*this, line, false).wanted_point();
}

int HXL3_cir_3d::stationary_to_line(std::array<HXL3_vec_3d, 4>& points, const HXL3_ray_3d& line) const {
  const line_distance from_nearest(*this, line, true);
  points[0] = from_nearest.wanted_point();
  points[1] = farthest_from_line(line);
  return from_nearest.find_local_extrema(points[2], points[3]) ? 4 : 2;
}

namespace {

// The two points of a circle whose tangent has this direction.
std::array<HXL3_vec_3d, 2> points_with_tangent(const HXL3_cir_3d& circle, const HXL3_dir_3d& direction) {
  const HXL3_vec_3d spoke = circle.radius * unit(cross(circle.axis.direction, direction));
  return {circle.axis.point + spoke, circle.axis.point - spoke};
}

}  // namespace

bool HXL3_cir_3d::parallel_tangent_pair(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other,
                                        const HXL3_geo_3d& other) const {
  double nearest = std::numeric_limits<double>::max();
  const auto offer = [&](const HXL3_vec_3d& here, const HXL3_vec_3d& there) {
    const double gap = distance(here, there);
    if (gap >= nearest) return;
    nearest = gap;
    on_this = here;
    on_other = there;
  };
  const HXL3_dir_3d& normal = axis.direction;
  if (other.solve_type() == HXL3_g_node_type::line) {
    const HXL3_ray_3d& line = *other.ray();
    if (!perpendicular(normal, line.direction)) return false;
    for (const HXL3_vec_3d& place : points_with_tangent(*this, line.direction))
      offer(place, line.project(place));
    return true;
  }

  // Coplanar circles have parallel tangents everywhere, and touch on the line through their centres.
  const HXL3_cir_3d& circle = *other.cir();
  const auto offer_places_along = [&](const HXL3_dir_3d& along) {
    if (!perpendicular(normal, along) || !perpendicular(circle.axis.direction, along)) return;
    for (const HXL3_vec_3d& here : points_with_tangent(*this, along))
      for (const HXL3_vec_3d& there : points_with_tangent(circle, along)) offer(here, there);
  };
  if (!parallel(normal, circle.axis.direction))
    offer_places_along(common_normal(normal, circle.axis.direction));
  const HXL3_vec_3d across_centres = cross(normal, circle.axis.point - axis.point);
  offer_places_along(unit_or(across_centres, any_perpendicular(normal)));
  return nearest < std::numeric_limits<double>::max();
}

bool HXL3_cir_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  const HXL3_pla_3d plane(*this);
  const HXL3_vec_3d near_this = hint.point();
  const HXL3_vec_3d near_other = other_hint.point();
  // The distance is stationary at both ends of a diameter.
  const auto place_on_diameter = [&](const HXL3_dir_3d& direction) {
    on_this.set_point(nearer_end(*this, direction, near_this));
  };

  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: {
      const HXL3_vec_3d foot = plane.project(*other.vec());
      place_on_diameter(unit_or(foot - axis.point, unit(project(near_this) - axis.point)));
      const HXL3_vec_3d spoke = on_this.point() - axis.point;
      const HXL3_geo_3d found =
          HXL3_partner_on_curve({on_this.point(), unit(cross(axis.direction, spoke))}, other);
      HXL3_help_point at_found(found);
      return other.pair_solve(other_hint, found, at_found, on_other, at_found);
    }
    case HXL3_g_node_type::line: {
      if (!other.ray()->lies_in_plane(plane)) break;
      const HXL3_common_normal normal = coplanar_normal(*this, *other.ray());
      place_on_diameter(normal.direction);
      on_other.set_point(normal.to);
      return true;
    }
    case HXL3_g_node_type::circle: {
      const HXL3_cir_3d& circle = *other.cir();
      if (!circle.lies_in_plane(plane)) break;
      if (coincident(axis.point, circle.axis.point)) {
        on_this.set_point(project(near_this));
        on_other.set_point(circle.project(on_this.point()));
        return true;
      }
      const HXL3_common_normal normal = coplanar_normal(*this, circle);
      place_on_diameter(normal.direction);
      on_other.set_point(nearer_end(circle, normal.direction, near_other));
      return true;
    }
    case HXL3_g_node_type::plane: {
      const HXL3_pla_3d& partner = *other.pla();
      if (parallel(axis.direction, partner.normal))
        on_this.place_near(hint);
      else
        place_on_diameter(unit(cross(axis.direction, common_normal(partner.normal, axis.direction))));
      on_other.set_point(partner.project(on_this.point()));
      return true;
    }
    default: break;
  }
  HXL3_find_closest_pair_near(*this, hint, other, other_hint).place(on_this, on_other);
  return true;
}

bool HXL3_cir_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  switch (other.solve_type()) {
    case HXL3_g_node_type::point: {
      on_other = *other.vec();
      return closest_point(on_this, on_other);
    }
    case HXL3_g_node_type::line: {
      const HXL3_ray_3d& line = *other.ray();
      if (line.lies_in_plane(HXL3_pla_3d(*this))) {
        coplanar_normal(*this, line).nearest_pair(radius, 0.0, on_this, on_other);
      } else {
        on_this = closest_to_line(line);
        on_other = line.project(on_this);
      }
      return true;
    }
    case HXL3_g_node_type::circle: {
      const HXL3_cir_3d& circle = *other.cir();
      if (circle.lies_in_plane(HXL3_pla_3d(*this))) {
        coplanar_normal(*this, circle).nearest_pair(radius, circle.radius, on_this, on_other);
      } else if (radius < circle.radius + HXL3_linear_resolution()) {
        on_this = closest_point_on(*this, circle);
        on_other = circle.project(on_this);
      } else {
        on_other = closest_point_on(circle, *this);
        on_this = project(on_other);
      }
      return true;
    }
    default: return other.pair_solve_2(on_other, on_this, *this);
  }
}
