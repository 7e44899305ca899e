/*
 * Derives points, lines and planes from up to three given geometries. define() stores them and
 * calls measure(), which tries combinations of kinds in turn, writes value_ on success and returns
 * a quality. Zero means that the geometries determine nothing, and the earlier value stays. In
 * several cases the quality is the sine of an angle between them, so it falls as they near the
 * position where the result is undetermined.
 */
#include "model/internal_geometry.h"

#include <algorithm>

namespace {

bool is_point(const HXL3_geometry* g) { return g && g->centre_kind() == HXL3_g_node_type::point; }
bool is_line(const HXL3_geometry* g) { return g && g->centre_kind() == HXL3_g_node_type::line; }
bool is_plane(const HXL3_geometry* g) { return g && g->is_plane(); }

bool is_negligible(double sine) { return sine < HXL3_angular_resolution(); }

}  // namespace

double HXL3_internal_geometry::define(const HXL3_geometry* first, const HXL3_geometry* second,
                                      const HXL3_geometry* third) {
  first_ = first;
  second_ = second;
  third_ = third;
  return measure();
}

// Passes quality through, so that a case can set the value and return in one statement. Of the old
// value just the radius is kept.
double HXL3_internal_geometry::set_value(const HXL3_ray_3d& axis, double quality) {
  value_ = HXL3_geometry_data(axis, value_.radius);
  return quality;
}

// --- Points ---

double HXL3_internal_point::measure() {
  if (!first_) return 0.0;
  HXL3_vec_3d point = first_->position();
  double quality = 1.0;
  if (first_->solving_kind() == HXL3_g_node_type::circle) {
    // Its centre: what else is given lies on its axis or in its plane.
  } else if (is_line(first_) && is_line(second_)) {
    const HXL3_ray_3d a(*first_), b(*second_);
    HXL3_vec_3d on_b;
    if (!a.closest_points(point, on_b, b)) return 0.0;
    // The sine of the angle between the lines: 0.5 at 30 degrees, 1 when they are perpendicular.
    quality = length(cross(a.direction, b.direction));
  } else if ((is_line(first_) && is_plane(second_)) || (is_plane(first_) && is_line(second_))) {
    const HXL3_pla_3d plane(is_plane(first_) ? *first_ : *second_);
    const HXL3_ray_3d line(is_plane(first_) ? *second_ : *first_);
    if (plane.intersect_line(point, line) != HXL3_meeting::one) return 0.0;
    // The cosine to the normal is the sine of the line's angle to the plane.
    quality = std::abs(dot(plane.normal, line.direction));
  } else if (is_plane(first_) && is_plane(second_) && is_plane(third_)) {
    const HXL3_pla_3d a(*first_), b(*second_), c(*third_);
    HXL3_ray_3d line;
    if (a.intersect_plane(line, b) != HXL3_meeting::one || c.intersect_line(point, line) != HXL3_meeting::one)
      return 0.0;
    // The volume spanned by the three unit normals: 1 if they are perpendicular to each other,
    // near 0 if they almost lie in one plane.
    quality = std::abs(dot(a.normal, cross(b.normal, c.normal)));
  } else if (second_ && !is_point(first_)) {
    return 0.0;  // these don't meet in a single point
  }
  value_.point = point;
  return quality;
}

// --- Lines ---

double HXL3_internal_line::measure() {
  if (!first_) return 0.0;
  const HXL3_ray_3d a(*first_);
  if (!second_) return is_line(first_) ? set_value(a) : 0.0;
  const HXL3_ray_3d b(*second_);

  if (is_point(first_) && is_point(second_))
    return coincident(a.point, b.point) ? 0.0 : set_value({a.point, unit(a.point - b.point)});
  // Parallel to a line or square to a plane, since the direction of a plane is its normal.
  if (is_point(first_)) return set_value({a.point, b.direction});
  if (is_point(second_)) return set_value({b.point, a.direction});

  if (is_line(first_) && is_line(second_)) {
    if (a.coincides(b)) return 0.0;
    // Parallel directions have a zero cross product, so their direction comes from the offset
    // between the lines instead.
    const bool are_parallel = parallel(a.direction, b.direction);
    return set_value(are_parallel ? HXL3_ray_3d(a.point, b.normal_to_point(a.point))
                                  : HXL3_ray_3d(a.project(b.point), unit(cross(a.direction, b.direction))));
  }
  HXL3_ray_3d cut;
  const bool do_cross = is_plane(first_) && is_plane(second_) &&
                        HXL3_pla_3d(*first_).intersect_plane(cut, HXL3_pla_3d(*second_)) == HXL3_meeting::one;
  return do_cross ? set_value(cut, length(cross(a.direction, b.direction))) : 0.0;
}

// --- Planes ---

double HXL3_internal_plane::define(const HXL3_geometry* first, const HXL3_geometry* second,
                                   const HXL3_geometry* third, variant how) {
  // Has to come before the base define(), which calls measure() at once, and that reads how_.
  how_ = how;
  return HXL3_internal_geometry::define(first, second, third);
}

double HXL3_internal_plane::measure() {
  if (!first_) return 0.0;
  const HXL3_ray_3d a(*first_), b = second_ ? HXL3_ray_3d(*second_) : HXL3_ray_3d();
  const bool is_normal_given = how_ == variant::normal && second_ && second_->has_direction();
  if (is_normal_given && (is_point(first_) || is_line(first_))) {
    // A plane with this normal can pass through any point, but it holds a line only if the line is
    // perpendicular to the normal.
    const bool contains_first = is_point(first_) || perpendicular(a.direction, b.direction);
    return contains_first ? set_value({a.point, b.direction}) : 0.0;
  }

  // Through a point and two more, two directions, or a line.
  if (is_point(first_) && is_point(second_) && is_point(third_)) {
    const HXL3_vec_3d to_a = a.point - b.point, to_c = third_->position() - b.point;
    if (is_zero(to_a) || is_zero(to_c)) return 0.0;
    // Both are made unit vectors first, so that the length of the product is a sine and can be
    // compared with the angular resolution.
    const HXL3_vec_3d normal = cross(unit(to_a), unit(to_c));
    return is_negligible(length(normal)) ? 0.0 : set_value({a.point, unit(normal)});
  }
  if (is_point(first_) && is_line(second_) && is_line(third_)) {
    const HXL3_vec_3d normal = cross(b.direction, third_->direction());
    return is_negligible(length(normal)) ? 0.0 : set_value({a.point, unit(normal)}, length(normal));
  }
  if ((is_point(first_) && is_line(second_)) || (is_line(first_) && is_point(second_))) {
    const HXL3_ray_3d& line = is_line(first_) ? a : b;
    // Its length is the distance of the point from the line, so zero means that the point lies on
    // it. Which of a and b is the point just changes the sign.
    const HXL3_vec_3d normal = cross(a.point - b.point, line.direction);
    return is_zero(normal) ? 0.0 : set_value({line.point, unit(normal)});
  }

  if (is_line(first_) && is_line(second_)) return measure_lines(a, b);
  if (first_->has_direction() && second_ && second_->has_direction()) {
    const HXL3_vec_3d normal = cross(a.direction, b.direction);
    return is_negligible(length(normal))
               ? 0.0
               : set_value({(a.point + b.point) / 2.0, unit(normal)}, length(normal));
  }
  const bool has_plane = is_plane(first_) || first_->solving_kind() == HXL3_g_node_type::circle;
  return has_plane ? set_value(a) : 0.0;
}

double HXL3_internal_plane::measure_lines(const HXL3_ray_3d& a, const HXL3_ray_3d& b) {
  const HXL3_vec_3d middle = (a.point + b.point) / 2.0;
  const HXL3_vec_3d normal = cross(a.direction, b.direction);
  // Lines along x at z = 0 and along y at z = 2 give the plane z = 1, parallel to both.
  if (!is_negligible(length(normal))) return set_value({middle, unit(normal)});

  const HXL3_vec_3d across = a.point - b.project(a.point);
  if (is_zero(across)) return 0.0;
  // A little less than lines that cross, so that these are preferred.
  const double quality = 1.0 - 2.0 * HXL3_linear_resolution();
  // For parallel lines along x at y = 0 and y = 4, beside gives the plane y = 2 between them, and
  // the other variants the plane that holds both.
  if (how_ == variant::beside) return set_value({middle, unit(across)}, quality);
  return set_value({a.point, common_normal(unit(across), b.direction)}, quality);
}
