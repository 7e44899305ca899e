#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "values/moving_shape.h"

// A solid cone that widens from its apex to infinity. It is convex, so its closest point to other geometry
// has a closed form: the plane that separates the two by the greatest distance is normal to their gap.
class HXL3_infinite_cone {
 public:
  explicit HXL3_infinite_cone(const HXL3_moving_shape& cone);
  explicit HXL3_infinite_cone(const HXL3_cone_3d& cone);

  struct closest_point {
    HXL3_vec_3d point;
    HXL3_dir_3d normal;
    HXL3_vec_3d tangent;  // around the cone; zero where the gap doesn't change that way
    double tangential_ratio = 0.0;
    bool is_apex = false;

    // How the gap changes when the other point moves by v. The closest point follows along the ruling fully,
    // and around the cone in part.
    HXL3_vec_3d gap_derivative(const HXL3_vec_3d& v) const {
      return is_apex ? v : dot(v, normal) * normal + tangential_ratio * dot(v, tangent) * tangent;
    }
  };
  closest_point closest_to_point(const HXL3_vec_3d& point) const;
  // The same for the line or plane that a point is extruded to.
  closest_point closest_to(const HXL3_vec_3d& point, const HXL3_free_directions& extrusions) const;

  // The ruling at the smallest angle to a direction.
  HXL3_ray_3d ruling(const HXL3_vec_3d& towards) const;
  // The centre of a sphere that touches the cone all around from inside.
  HXL3_vec_3d seat(double radius) const { return apex_ + (radius / sine_) * axis_; }
  bool are_opposite(const HXL3_vec_3d& a, const HXL3_vec_3d& b) const {  // across the axis
    return dot(radial_part(a - apex_), radial_part(b - apex_)) < 0.0;
  }

  using point_pair = std::pair<HXL3_vec_3d, HXL3_vec_3d>;
  point_pair closest_to(const HXL3_infinite_cone& other) const;
  // The closest points of the two rulings that touch a common tangent plane, at least `from_apex` from each
  // apex. The cones lie on both sides of the plane, or on one with `is_inside`.
  std::vector<point_pair> facing_points(const HXL3_infinite_cone& other, double from_apex,
                                        bool is_inside = false) const;
  std::vector<closest_point> facing_points(const HXL3_ray_3d& line, double from_apex) const;
  void translate(const HXL3_vec_3d& v) {
    apex_ += v;
    base_centre_ += v;
  }

  // A plane can be rotated until it touches the cone along either of two rulings. The one on its side of the
  // base circle is chosen, unless the plane lies outside of the circle and has clearly less to rotate to the
  // other. Returns the sine between the axis and the tangent plane, along the plane's normal.
  double tangent_plane_sine(const HXL3_pla_3d& plane) const;
  HXL3_ray_3d touched_ruling(const HXL3_pla_3d& plane) const {
    return ruling(tangent_plane_sine(plane) < 0.0 ? plane.normal : -plane.normal);
  }
  const HXL3_vec_3d& base_centre() const { return base_centre_; }

  // An infinite shape that shares a direction with the cone intersects it wherever it is translated. This is
  // the rotation of the other shape after which a translation separates them, with a margin so that they
  // don't meet again far away. None when a translation is enough, or nothing helps. See HXL3_required_sides.
  struct rotation {
    HXL3_dir_3d axis;
    double angle = 0.0;
  };
  std::optional<rotation> separating_rotation(const HXL3_moving_shape& other, int side,
                                              int side_of_other) const;
  // Directions in which another shape may have the shortest way out.
  std::vector<HXL3_vec_3d> separation_directions(const HXL3_moving_shape& other,
                                                 const HXL3_free_directions& extrusions) const;
  double support_distance(const HXL3_vec_3d& direction) const;  // from the origin; may be infinite

 private:
  HXL3_vec_3d radial_part(const HXL3_vec_3d& v) const { return v - dot(v, axis_) * axis_; }
  std::array<HXL3_vec_3d, 2> tangent_normals(const HXL3_vec_3d& direction) const;
  std::array<HXL3_vec_3d, 2> common_tangent_normals(const HXL3_infinite_cone& other,
                                                    bool is_inside = false) const;
  std::optional<rotation> separating_rotation_of(const HXL3_pla_3d& plane) const;
  bool lies_behind(const HXL3_vec_3d& normal) const;
  bool contains(const HXL3_infinite_cone& other) const;
  std::optional<HXL3_vec_3d> intersect_line(const HXL3_ray_3d& line, bool is_half_line) const;
  closest_point closest_to_line(const HXL3_ray_3d& line) const;
  closest_point closest_to_plane(const HXL3_pla_3d& plane) const;

  HXL3_vec_3d apex_;
  HXL3_vec_3d base_centre_;  // of the section that the application gives
  HXL3_dir_3d axis_;
  double sine_, cosine_;  // of the half angle
};
