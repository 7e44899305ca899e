/*
 * Finds the closest points of two values near two given points. Parameters that already belong to
 * a common normal are answered at once; otherwise a local descent starts from them, and its end is
 * refined to a common normal if there is one. Where the descent ends in an intersection, a contact
 * or the result for a cross section takes its place. The search works on cores, such as the axis
 * of a cylinder, and answer() brings in the radii at the end.
 */
#include "values/closest_pair_near.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/common_normal.h"
#include "values/common_normal_search.h"

namespace {

using moving_shape = HXL3_moving_shape;
using parameter_pair = HXL3_closest_pair_search::parameter_pair;

moving_shape::parameters parameters_of(const HXL3_help_point& point) {
  if (point.has_uv()) return {point.uv().u, point.uv().v};
  // A point on a curve has one parameter; the zero fills the second place, so that curves and
  // surfaces share one type.
  return {point.parameter(), 0.0};
}

// The point of a line that is nearest to another point, or the sphere in a cylinder there.
HXL3_geo_3d cross_section(const HXL3_geo_3d& line, const HXL3_vec_3d& point) {
  // Needs a value with a ray. run() gets here only for an end with one extrusion and no
  // parameters, which is a line or a cylinder.
  const HXL3_vec_3d foot = line.ray()->project(point);
  return line.cyl() ? HXL3_geo_3d(HXL3_sph_3d(foot, line.cyl()->radius)) : HXL3_geo_3d(foot);
}

// Serves a single call: it keeps pointers to the arguments and must not outlive them. The
// constructor settles the start in from_, run() chooses the case, and the find methods each
// deliver a finished pair.
class local_search {
 public:
  local_search(const HXL3_geo_3d& first, const HXL3_help_point& near_first, const HXL3_geo_3d& second,
               const HXL3_help_point& near_second)
      : values_{&first, &second},
        near_{&near_first, &near_second},
        from_{parameters_of(near_first), parameters_of(near_second)},
        search_(first, second, moving_shape::representation::core, false) {
    // At the apex the point hardly moves with the second parameter, so a descent from there
    // couldn't tell one ruling from another. One unit of the first parameter leads away from it.
    for (const int end : {0, 1})
      if (shape(end).is_cone() && length(shape(end).evaluate(from_[end]).v) < 2.0 * HXL3_linear_resolution())
        ++from_[end][0];
  }

  HXL3_closest_pair run() {
    // Comes before the search because the contact is a whole ruling, not a single point. Both ends
    // are tried, so the order of the values doesn't matter.
    for (const int end : {0, 1})
      if (shape(end).is_cone() && shape(1 - end).value().pla()) return find_beside_ruling(end);
    const found_normal start = find_normal(from_);
    // Such a pair is kept even where it is no minimum, for example on the far side of a circle.
    if (is_at(start, from_)) return answer(*start);
    const HXL3_closest_pair_search::result closest = search_.find_near(from_);
    const parameter_pair at{closest.points[0].at, closest.points[1].at};
    const HXL3_dir_3d direction = HXL3_direction_between(search_, closest);
    // Two cores that are apart need only the refinement. At distance zero the gap has no direction
    // of its own, so the cases below look for a touching position instead.
    if (!HXL3_is_zero_length(closest.distance)) {
      if (const found_normal there = find_normal(at); is_at(there, at)) return answer(*there);
    } else if (shape(0).is_cone() && shape(1).is_cone()) {
      return find_between_cones();
    } else if (const int end = infinite_end(); end >= 0) {
      // A normal found from the given parameters comes first, even if it lies away from them. Only
      // without one are the shapes drawn apart.
      const found_normal contact = start ? start : find_contact_along(direction);
      const bool is_plane = shape(end).extrusion_count() == 2;
      if (contact && (is_plane || !increases_distance(answer(*contact)))) return answer(*contact);
      // An inclined line intersects the surface somewhere. Here, only its cross section counts.
      if (!is_plane) return find_beside_cross_section(end);
    }
    // Remains for pairs without a common normal at this place, such as a closest point at the end
    // of a curve.
    return answer({at, {closest.points[0].point, closest.points[1].point}, direction, closest.distance});
  }

 private:
  using found_normal = std::optional<HXL3_common_normal_pair>;

  const moving_shape& shape(int end) const { return search_.shape_of(end); }
  found_normal find_normal(const parameter_pair& at) const {
    return HXL3_find_common_normal(shape(0), shape(1), at);
  }

  bool is_at(const found_normal& normal, const parameter_pair& at) const {
    if (!normal) return false;
    for (const int end : {0, 1})
      for (int i = 0; i < shape(end).parameter_count(); ++i) {
        const std::vector<moving_shape::interval>& intervals = shape(end).intervals_of(i);
        // Measures the offset both directly and across the seam: on a range from 0 to 6.28, the
        // parameters 0.0 and 6.28 differ by 0. An infinite range has no seam, so the direct offset
        // counts, with an absolute tolerance.
        const double whole = intervals.back().high - intervals.front().low,
                     offset = std::abs(normal->at[end][i] - at[end][i]);
        if (std::min(offset, std::abs(offset - whole)) >
            HXL3_negligible * (std::isfinite(whole) ? whole : 1.0))
          return false;
      }
    return true;
  }

  // The end that is a plane, or a line or cylinder beside a surface. -1 without one: a line beside a curve
  // has no common normal with it where they intersect.
  int infinite_end() const {
    for (const int end : {0, 1}) {
      const moving_shape& other = shape(1 - end);
      // With one extrusion, a line passes beside a surface (1 > 0) but not beside a curve (1 > 1).
      // A plane passes beside both.
      const bool is_surface = other.parameter_count() + other.extrusion_count() == 2;
      if (shape(end).parameter_count() == 0 && shape(end).extrusion_count() > (is_surface ? 0 : 1))
        return end;
    }
    return -1;
  }

  // The contact after a translation in either sense, whichever lies closer to the given points.
  found_normal find_contact_along(const HXL3_vec_3d& direction) {
    found_normal best;
    double shortest = std::numeric_limits<double>::infinity();
    // Only a translation across the free directions can separate the shapes. If less than a tenth
    // of the unit direction is left, its sense is too uncertain to use.
    const HXL3_vec_3d part = search_.perpendicular_part(direction);
    if (length(part) < 0.1) return best;
    for (const HXL3_dir_3d& along : {unit(part), -unit(part)}) {
      const std::optional<HXL3_closest_pair_search::result> separated =
          search_.find_near_separated(from_, along);
      const found_normal found =
          separated ? find_normal({separated->points[0].at, separated->points[1].at}) : std::nullopt;
      if (!found) continue;
      // Sums how far the points travel on their shapes. A shape without parameters has no place to
      // compare and adds nothing.
      double moved = 0.0;
      for (const int end : {0, 1})
        if (shape(end).parameter_count() > 0)
          moved += distance(shape(end).evaluate(from_[end]).point, shape(end).evaluate(found->at[end]).point);
      if (moved >= shortest) continue;
      shortest = moved;
      best = found;
    }
    return best;
  }

  bool increases_distance(const HXL3_closest_pair& found) const {
    return distance(found.first, found.second) >
           distance(near_[0]->point(), near_[1]->point()) + HXL3_linear_resolution();
  }

  // A plane touches a cone all along a ruling. The point is chosen beside the base circle, where it tells the
  // side of the plane.
  HXL3_closest_pair find_beside_ruling(int end) const {
    const moving_shape& plane = shape(1 - end);
    const HXL3_infinite_cone cone(shape(end));
    const HXL3_dir_3d normal = unit(cross(plane.extrusion(0), plane.extrusion(1)));
    const HXL3_vec_3d in_plane = plane.evaluate({}).point;
    const HXL3_ray_3d ruling = cone.touched_ruling({in_plane, normal});
    // Stays at least one unit from the start of the ruling, so that the point doesn't fall on the
    // apex.
    const double from_apex = std::max(1.0, dot(cone.base_centre() - ruling.point, ruling.direction));
    const HXL3_vec_3d on_cone = ruling.point + from_apex * ruling.direction,
                      gap = dot(in_plane - on_cone, normal) * normal;
    // The direction is taken from the normal of the plane rather than from the gap, so it exists
    // even when the gap is zero.
    HXL3_closest_pair found{on_cone, on_cone + gap, oriented(dot(gap, normal) < 0.0, normal), length(gap)};
    found.at[end] = shape(end).parameters_on_cone(on_cone);
    // The pair was built as if the cone came first. For a cone in second place, the points change
    // places and the direction turns round; the parameters were stored by end already.
    if (end == 1) {
      std::swap(found.first, found.second);
      found.direction = -found.direction;
    }
    return found;
  }

  // Intersecting cones have to be rotated until they touch. They do so at the points that face each other
  // now.
  HXL3_closest_pair find_between_cones() const {
    // Each new point depends only on the given point of the other cone, so neither result
    // influences the other.
    const HXL3_closest_pair first = HXL3_find_closest_pair(*values_[0], near_[1]->point()),
                            second = HXL3_find_closest_pair(near_[0]->point(), *values_[1]);
    return {first.first,
            second.second,
            unit(second.second - first.first),
            distance(first.first, second.second),
            {first.at[0], second.at[1]}};
  }

  HXL3_closest_pair find_beside_cross_section(int end) const {
    // The section is a point or a sphere and no longer infinite, so the nested search doesn't cut
    // it again.
    const HXL3_geo_3d section = cross_section(*values_[end], near_[1 - end]->point());
    return end == 0 ? HXL3_find_closest_pair_near(section, *near_[0], *values_[1], *near_[1])
                    : HXL3_find_closest_pair_near(*values_[0], *near_[0], section, *near_[1]);
  }

  // From the cores to the boundaries.
  HXL3_closest_pair answer(HXL3_common_normal_pair found) const {
    // Has to precede the choice of sides below, which compares the given points with the moved
    // cores.
    keep_height(found.points);
    const auto boundary = [&](int end, const HXL3_vec_3d& towards) {
      const HXL3_vec_3d spoke = shape(end).radius() * towards, &core = found.points[end];
      return HXL3_nearer_of(near_[end]->point(), core + spoke, core - spoke);
    };
    // Cores 5 apart with radii 1 and 2 give a distance of 2. Cores 2 apart give -1, which means
    // that the boundaries overlap.
    return {boundary(0, found.normal), boundary(1, -found.normal), found.normal,
            found.distance - shape(0).radius() - shape(1).radius(), found.at};
  }

  // Where both points can be translated along a sweep, they stay at the height of the given one.
  void keep_height(std::array<HXL3_vec_3d, 2>& points) const {
    for (const int end : {0, 1}) {
      const moving_shape &sweep = shape(end), &other = shape(1 - end);
      // More free directions than the other shape has by itself mean that the sweep adds one, so
      // the other point couldn't follow along it.
      if (!sweep.value().swp() || HXL3_free_directions(other, sweep).count() > other.extrusion_count())
        continue;
      const HXL3_vec_3d along = sweep.extrusion(0),
                        offset = dot(near_[end]->point() - points[end], along) * along;
      // Both points move by the same offset, which leaves their gap as it was. One sweep is
      // enough: a second correction could undo the first.
      for (HXL3_vec_3d& point : points) point += offset;
      return;
    }
  }

  const std::array<const HXL3_geo_3d*, 2> values_;
  const std::array<const HXL3_help_point*, 2> near_;
  parameter_pair from_;  // beside the apex of a cone, where all rulings are one point
  HXL3_closest_pair_search search_;
};

}  // namespace

HXL3_closest_pair HXL3_find_closest_pair_near(const HXL3_geo_3d& first, const HXL3_help_point& near_first,
                                              const HXL3_geo_3d& second, const HXL3_help_point& near_second) {
  return local_search(first, near_first, second, near_second).run();
}
