/*
 * Estimates how thick a moving shape is, as radii of spheres and cylinders, and compares two such
 * sets to tell how deep one shape can lie in another. An ellipse gets its radii from its
 * semi-axes, other shapes with parameters from sampled points. Extrusions then make radii
 * infinite, and the shape's own radius is added last.
 */
#include "values/bounding_radii.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

namespace {

using interval = HXL3_moving_shape::interval;

// Some points, projected along the extrusion direction.
std::vector<HXL3_vec_3d> find_samples(const HXL3_moving_shape& value) {
  constexpr int steps = 8;
  const HXL3_free_directions free(value, value);
  const std::vector<interval> single{{0.0, 0.0, false}};
  std::vector<HXL3_vec_3d> samples;
  for (const interval& u : value.parameter_count() > 0 ? value.intervals_of(0) : single)
    for (const interval& v : value.parameter_count() > 1 ? value.intervals_of(1) : single)
      for (int i = 0; i <= (value.parameter_count() > 0 ? steps : 0); ++i)
        for (int k = 0; k <= (value.parameter_count() > 1 ? steps : 0); ++k) {
          // A missing parameter has one interval of zero width and a single step. One parameter
          // thus yields 9 samples per interval, and two yield 81 per pair of intervals.
          const double part_u = static_cast<double>(i) / steps, part_v = static_cast<double>(k) / steps;
          const HXL3_moving_shape::parameters at{std::lerp(u.low, u.high, part_u),
                                                 std::lerp(v.low, v.high, part_v)};
          samples.push_back(free.perpendicular_part(value.evaluate(at).point));
        }
  return samples;
}

// From three points that are far from each other: the sphere has half their largest distance as its radius,
// the cylinder half the least height of their triangle.
HXL3_bounding_radii find_lower_bounds(const std::vector<HXL3_vec_3d>& points) {
  const auto farthest = [&points](auto measure) { return *std::ranges::max_element(points, {}, measure); };
  const HXL3_vec_3d a = farthest([&](const HXL3_vec_3d& p) { return distance(p, points.front()); });
  const HXL3_vec_3d b = farthest([&](const HXL3_vec_3d& p) { return distance(p, a); });
  const auto twice_area = [&](const HXL3_vec_3d& p) { return length(cross(b - a, p - a)); };
  const HXL3_vec_3d c = farthest(twice_area);
  const double longest = std::max({distance(a, b), distance(b, c), distance(c, a)});
  // For the corners (0,0), (3,0) and (0,4), twice the area is 12 and the longest side 5, so the
  // cylinder gets 1.2 and the sphere 2.5. When all points coincide, the test avoids 0/0.
  return {0.0, longest > 0.0 ? 0.5 * twice_area(c) / longest : 0.0, 0.5 * longest};
}

}  // namespace

HXL3_bounding_radii HXL3_find_bounding_radii(const HXL3_moving_shape& value) {
  constexpr double infinite = std::numeric_limits<double>::infinity();
  if (value.is_cone()) return {0.0, infinite, infinite};
  HXL3_bounding_radii found;
  if (value.is_ellipse()) {
    const auto semi_axis = [&value](double angle) {
      return distance(value.evaluate({angle, 0.0}).point, value.centre());
    };
    const auto [least, most] = std::minmax({semi_axis(0.0), semi_axis(0.5 * std::numbers::pi)});
    found = {0.0, least, most};
  } else if (value.parameter_count() > 0) {
    found = find_lower_bounds(find_samples(value));
    // The samples are flattened along the extrusion, so the sphere around them has the radius of a
    // cylinder that runs along it. This has to come before the sphere becomes infinite below.
    if (value.extrusion_count() > 0) found.cylinder = found.sphere;
  }
  if (value.extrusion_count() > 0) found.sphere = infinite;
  if (value.extrusion_count() > 1) found.cylinder = infinite;
  return {found.inner_sphere + value.radius(), found.cylinder + value.radius(),
          found.sphere + value.radius()};
}

double HXL3_max_containment_depth(const HXL3_bounding_radii& container, const HXL3_bounding_radii& value) {
  double depth = container.inner_sphere - value.inner_sphere;
  // An infinite container radius sets no limit, and taking an infinite value radius from it would
  // give NaN. A finite one less an infinite one gives minus infinity, so the value doesn't fit.
  if (std::isfinite(container.cylinder)) depth = std::min(depth, container.cylinder - value.cylinder);
  if (std::isfinite(container.sphere)) depth = std::min(depth, container.sphere - value.sphere);
  return depth;
}
