/*
 * Relates an infinite line to points, other lines, planes and cylinders, and to its mirror image.
 * Both line distances rest on closest_points, as do the pair solvers when the other value is a
 * line. Its return value separates parallel lines from the rest, and the callers treat that case
 * differently. Kinds other than points and lines solve the pair themselves, with the roles
 * exchanged.
 */
#include "values/ray_3d.h"

#include "foundation/thresholds.h"
#include "values/cyl_3d.h"
#include "values/geo_3d.h"
#include "values/help_point.h"
#include "values/pla_3d.h"

// The return value can be ignored: for parallel lines the pair is a point and its projection,
// which still gives their distance.
double HXL3_ray_3d::distance_to_line(const HXL3_ray_3d& other) const {
  HXL3_vec_3d on_this, on_other;
  closest_points(on_this, on_other, other);
  return distance(on_this, on_other);
}

double HXL3_ray_3d::signed_distance_to_line(const HXL3_ray_3d& other) const {
  const HXL3_vec_3d offset = point - other.point;
  HXL3_vec_3d here, there;
  // For parallel lines the normal points towards this line, so the result isn't negative there;
  // only other lines can give a sign.
  return dot(offset, closest_points(here, there, other) ? common_normal(direction, other.direction)
                                                        : other.normal_to_point(point));
}

bool HXL3_ray_3d::closest_points(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other,
                                 const HXL3_ray_3d& other) const {
  const HXL3_vec_3d normal = cross(direction, other.direction);
  const double sine = length(normal);
  const HXL3_vec_3d offset = point - other.point;
  const HXL3_vec_3d scaled = normal / (sine * sine);
  // The connection of the closest points has to run along the cross product. For a line along x
  // through (3, 0, 0) and one along y through (0, 0, 5), the offset is (3, 0, -5) and the
  // parameter -3, which leads to the origin. A zero sine spoils the quotient, but the test below
  // returns before it is used.
  const double parameter = -dot(cross(offset, other.direction), scaled);
  // Nearly parallel lines whose closest points lie far outside of the model count as parallel.
  const bool are_parallel_in_model =
      sine < HXL3_nearly_parallel && std::abs(parameter) > 10.0 * HXL3_current_globals().model_size;
  // With a model size of 100, the limit is a parameter of 1000. It counts from `point`, so for
  // nearly parallel lines the outcome depends on which point of the line is stored.
  if (HXL3_is_zero_angle(sine) || are_parallel_in_model) {
    on_this = point;
    on_other = other.project(point);
    return false;
  }
  on_this = point + parameter * direction;
  on_other = other.point - dot(cross(offset, direction), scaled) * other.direction;
  return true;
}

HXL3_dir_3d HXL3_ray_3d::normal_to_point(const HXL3_vec_3d& p) const {
  // The double cross product leaves the part of p - point that is perpendicular to the line. It
  // vanishes for a point on the line.
  const HXL3_vec_3d across = cross(direction, cross(p - point, direction));
  return is_zero(across) ? any_perpendicular(direction) : unit(across);
}

bool HXL3_ray_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
      on_this.set_point(project(*other.vec()));
      on_other.set_point(*other.vec());
      return true;
    case HXL3_g_node_type::line: {
      HXL3_vec_3d here, there;
      // The hint matters only for parallel lines, where it picks one of the many pairs.
      if (!closest_points(here, there, *other.ray())) {
        here = project(hint.point());
        there = other.ray()->project(here);
      }
      on_this.set_point(here);
      on_other.set_point(there);
      return true;
    }
    // The other kind must solve for a line itself: if it passed the pair back, the calls would
    // never end.
    default: return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  }
}

bool HXL3_ray_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
      on_other = *other.vec();
      on_this = project(on_other);
      return true;
    // Without hints nothing picks a pair for parallel lines, so this returns false where
    // pair_solve returns true.
    case HXL3_g_node_type::line: return closest_points(on_this, on_other, *other.ray());
    default: return other.pair_solve_2(on_other, on_this, *this);
  }
}

bool HXL3_ray_3d::lies_in_plane(const HXL3_pla_3d& plane) const {
  return perpendicular(direction, plane.normal) && plane.contains_point(point);
}

bool HXL3_ray_3d::lies_on_cylinder(const HXL3_cyl_3d& cylinder) const {
  return parallel(direction, cylinder.axis.direction) && cylinder.contains_point(point);
}

bool HXL3_ray_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  const HXL3_ray_3d line(image);
  // Within the resolution, a line in the mirror is its own image, and one along it keeps its direction.
  if (lies_in_plane(mirror) && coincides(line)) return true;
  const bool keeps_direction = perpendicular(direction, mirror.normal) && parallel(direction, line.direction);
  // The leading :: is needed, as the member of the same name hides the free functions. Once the
  // directions agree, one reflected point is enough.
  return (keeps_direction || parallel(direction, ::reflect(line.direction, mirror))) &&
         contains_point(::reflect(line.point, mirror));
}
