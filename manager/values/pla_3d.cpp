/*
 * Finds closest points, intersections and mirror images for an infinite plane. The two pair
 * functions choose by the other value's solve type: points, lines and planes are answered here
 * with `project`, and a type without its own case goes to the other value with both sides swapped.
 * The intersections test the angle first, so arguments that are almost parallel give no result.
 */
#include "values/pla_3d.h"

#include "values/geo_3d.h"
#include "values/help_point.h"

HXL3_pla_3d::HXL3_pla_3d(const HXL3_cir_3d& circle)
    : point(circle.axis.point), normal(circle.axis.direction) {}

// Lines and planes have to run parallel to this plane. Where they are inclined, false comes back
// before either result is set.
bool HXL3_pla_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other) const {
  switch (other.solve_type()) {
    case HXL3_g_node_type::point: break;
    case HXL3_g_node_type::line:
      if (!perpendicular(other.ray()->direction, normal)) return false;
      break;
    case HXL3_g_node_type::plane:
      if (!parallel(other.pla()->normal, normal)) return false;
      break;
    default: return other.pair_solve(other_hint, *this, hint, on_other, on_this);
  }
  on_other.set_point(*other.vec());
  on_this.set_point(project(*other.vec()));
  return true;
}

bool HXL3_pla_3d::pair_solve_2(HXL3_vec_3d& on_this, HXL3_vec_3d& on_other, const HXL3_geo_3d& other) const {
  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
      on_other = *other.vec();
      on_this = project(on_other);
      return true;
    case HXL3_g_node_type::line:
      if (intersect_line(on_this, *other.ray())) {
        on_other = on_this;
      } else {
        // A parallel line is equally close everywhere, so its own point stands for it.
        on_other = *other.vec();
        on_this = project(on_other);
      }
      return false;
    case HXL3_g_node_type::circle: {
      const HXL3_cir_3d& circle = *other.cir();
      const HXL3_vec_3d& centre = circle.axis.point;
      if (parallel(circle.axis.direction, normal)) {
        on_other = circle.evaluate(0.0).point;
      } else {
        // The end of the steepest diameter towards the plane, also when the circle intersects it.
        const HXL3_vec_3d uphill = cross(circle.axis.direction, common_normal(normal, circle.axis.direction));
        // `uphill` is a unit vector in the circle's plane. For radius 2 and a circle at right
        // angles to this plane, a centre at height 5 gives the end at height 3, one at -5 the end
        // at -3, and one at 1 the end at -1.
        const bool is_above = height_of(centre) > HXL3_linear_resolution();
        on_other = centre + (is_above ? -circle.radius : circle.radius) * uphill;
      }
      on_this = project(on_other);
      return true;
    }
    case HXL3_g_node_type::plane: {
      HXL3_ray_3d line;
      const bool meet = intersect_plane(line, *other.pla());
      on_this = meet ? project(line.point) : point;
      on_other = other.pla()->project(on_this);
      return false;
    }
    default: return other.pair_solve_2(on_other, on_this, *this);
  }
}

bool HXL3_pla_3d::intersect_line(HXL3_vec_3d& meeting, const HXL3_ray_3d& line) const {
  const double slope = dot(line.direction, normal);
  if (HXL3_is_zero_angle(slope)) return false;
  // With height 6 and slope -0.5, the way is 12 along the direction, which sinks by 12 * 0.5 = 6
  // and ends in the plane.
  meeting = line.point - (height_of(line.point) / slope) * line.direction;
  return true;
}

bool HXL3_pla_3d::intersect_plane(HXL3_ray_3d& line, const HXL3_pla_3d& other) const {
  const HXL3_vec_3d along = cross(normal, other.normal);
  const double sine = length(along);
  if (HXL3_is_zero_angle(sine)) return false;
  const HXL3_vec_3d offset = point - other.point;
  // The first term runs within this plane and corrects the height over the other one; the second
  // does the reverse. So neither spoils what the other has reached.
  const HXL3_vec_3d from_middle =
      dot(offset, other.normal) * cross(normal, along) + dot(offset, normal) * cross(other.normal, along);
  line.point = 0.5 * (point + other.point + from_middle / (sine * sine));
  line.direction = common_normal(normal, other.normal);
  return true;
}

bool HXL3_is_mirror_image(const HXL3_vec_3d& point, const HXL3_geometry& image, const HXL3_pla_3d& mirror) {
  const HXL3_vec_3d partner(image);
  // Within the resolution, a point in the mirror is its own image.
  const bool is_own_image = mirror.contains_point(point) && coincident(point, partner);
  // A partner at 0.8 of the resolution above the mirror has its reflection 1.6 away, so this
  // comparison alone could reject a point in the mirror.
  return is_own_image || coincident(point, reflect(partner, mirror));
}

bool HXL3_pla_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  // The reflected point may be anywhere in the image's plane.
  return reflect(mirror).coincides(HXL3_pla_3d(image));
}
