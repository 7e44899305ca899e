#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "values/moving_place.h"

// A cone that widens endlessly from its apex. It is convex, so that there are closed forms for what is
// nearest to it: the farthest of all planes that part the two tells.
class HXL3_endless_cone {
 public:
  explicit HXL3_endless_cone(const HXL3_moving_place& cone);
  explicit HXL3_endless_cone(const HXL3_cone_3d& cone);

  // The place next to a point, or to the line or plane that this slides along. When the point moves, its
  // distance changes as it does along the normal, and sideways by a part of that.
  struct nearest_place {
    HXL3_vec_3d point;
    HXL3_dir_3d normal;
    HXL3_vec_3d sideways;  // around the cone
    double part = 0.0;
    bool is_apex = false;

    // What of a way counts, for the second derivatives.
    HXL3_vec_3d counted(const HXL3_vec_3d& way) const {
      return is_apex ? way : dot(way, normal) * normal + part * dot(way, sideways) * sideways;
    }
  };
  nearest_place nearest_to(const HXL3_vec_3d& point, const HXL3_free_directions& slides) const;

  HXL3_ray_3d ruling(const HXL3_vec_3d& towards) const;  // that leads there the straightest way
  // The centre of a ball that touches it all around.
  HXL3_vec_3d seat(double radius) const { return apex_ + (radius / sine_) * axis_; }
  // Whether the axis runs between the two.
  bool is_across(const HXL3_vec_3d& a, const HXL3_vec_3d& b) const {
    return dot(aside(a - apex_), aside(b - apex_)) < 0.0;
  }

  using place_pair = std::pair<HXL3_vec_3d, HXL3_vec_3d>;
  place_pair nearest_to(const HXL3_endless_cone& other) const;
  // On the rulings along which one plane would touch both, and at least that far from an apex: from outside,
  // or with one cone within the other.
  std::vector<place_pair> facing_places(const HXL3_endless_cone& other, double from_apex,
                                        bool is_within = false) const;
  std::vector<nearest_place> facing_places(const HXL3_ray_3d& line, double from_apex) const;
  void shift(const HXL3_vec_3d& way) {
    apex_ += way;
    middle_ += way;
  }

  // A plane can turn until it touches the cone along either of two rulings. One beside the section that
  // describes it does so there, unless it has clearly less to turn to the other one. The answer is how far
  // its normal leads along the axis then.
  double lean_of_tangent_plane(const HXL3_pla_3d& plane) const;
  HXL3_ray_3d touched_ruling(const HXL3_pla_3d& plane) const {
    return ruling(lean_of_tangent_plane(plane) < 0.0 ? plane.normal : -plane.normal);
  }
  const HXL3_vec_3d& middle() const { return middle_; }

  // By how much what slides, or another cone, has to turn until a shift can take it out, and about which
  // axis: as long as they have a way in common, they cut each other somewhere. It is a bit more than it has
  // to be, so that they don't meet again far off. None when a shift is enough, or nothing helps. The sides
  // are those on which each shall have the other, see HXL3_asked_sides.
  struct turn {
    HXL3_dir_3d axis;
    double angle = 0.0;
  };
  std::optional<turn> turn_for_way_out(const HXL3_moving_place& other, int side, int side_of_other) const;
  // The directions in which another value may get out the soonest.
  std::vector<HXL3_vec_3d> ways_out(const HXL3_moving_place& other, const HXL3_free_directions& slides) const;
  double extent(const HXL3_vec_3d& direction) const;  // from the origin; infinite where it is endless

 private:
  HXL3_vec_3d aside(const HXL3_vec_3d& v) const { return v - dot(v, axis_) * axis_; }
  std::array<HXL3_vec_3d, 2> normals_across(const HXL3_vec_3d& line) const;
  std::array<HXL3_vec_3d, 2> common_normals(const HXL3_endless_cone& other, bool is_within = false) const;
  std::optional<turn> turn_beside(const HXL3_pla_3d& plane) const;
  bool is_behind(const HXL3_vec_3d& normal) const;
  bool holds(const HXL3_endless_cone& other) const;
  std::optional<HXL3_vec_3d> crossing(const HXL3_ray_3d& line, bool is_half) const;
  nearest_place nearest_to_point(const HXL3_vec_3d& point) const;
  nearest_place nearest_to_line(const HXL3_ray_3d& line) const;
  nearest_place nearest_to_plane(const HXL3_pla_3d& plane) const;

  HXL3_vec_3d apex_;
  HXL3_vec_3d middle_;  // of the section that describes it
  HXL3_dir_3d axis_;
  double sine_, cosine_;  // of the half angle
};
