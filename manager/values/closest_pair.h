#pragma once

#include <array>
#include <limits>
#include <optional>

#include "values/closest_pair_search.h"
#include "values/help_point.h"

// The closest points of two values, ends, edges and corners included, and their distance. Intersecting values
// have distance 0, unless they are required to lie on certain sides: see HXL3_moving_pair.
struct HXL3_closest_pair {
  HXL3_vec_3d first;
  HXL3_vec_3d second;
  HXL3_dir_3d direction;  // from the first to the second
  double distance = 0.0;
  std::array<HXL3_moving_shape::parameters, 2> at = {};  // of both points, where the values have parameters
  // What has to come before any translation, see HXL3_moving_pair::find_separation and radius_deficit.
  HXL3_vec_3d rotation = {};
  double radius_deficit = 0.0;

  void place(HXL3_help_point& on_first, HXL3_help_point& on_second) const;  // at these points
};

// The normal of the gap between the closest points. Where the values touch or intersect, the common normal.
HXL3_dir_3d HXL3_direction_between(const HXL3_closest_pair_search& search,
                                   const HXL3_closest_pair_search::result& closest);

// The signed distance of two moving values of any kinds. It is negative when one of them isn't on its
// required side.
class HXL3_moving_pair {
 public:
  // With `assume_parallel`, an extrusion beside a plane counts as parallel to it, see HXL3_free_directions.
  HXL3_moving_pair(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_required_sides& sides = {},
                   bool assume_parallel = false);

  // The motion of an end, 0 or 1, since construction. The radius is that of a circle, cylinder or sphere.
  void move(int end, const HXL3_transform_3d& motion, double radius);
  void change_shape(int end);  // a curve or surface has been deformed
  const HXL3_moving_shape& shape_of(int end) const { return cores_.shape_of(end); }

  HXL3_closest_pair closest_pair();

  // The shortest translation of the second value that gives the two the required distance. Its length is what
  // the `distance` of the result lacks, its direction is `direction`. So intersecting values have their
  // penetration depth as a negative distance, or NaN when every translation leaves them intersecting.
  //
  // Where a rotation has to come first (out of an infinite cone, or into a tube), `rotation` is its axis
  // times a long lever, and the lacking distance is measured at the end of that lever.
  HXL3_closest_pair find_separation(double required,
                                    double longest_shift = std::numeric_limits<double>::infinity());
  // For a result of find_separation: by how much the radius of the value that shall contain the other one is
  // too small at any translation. Negative for the second value.
  double radius_deficit(double distance, const HXL3_closest_pair& found);

 private:
  HXL3_closest_pair closest_pair(const HXL3_vec_3d& shift);
  HXL3_closest_pair unsigned_pair(const HXL3_vec_3d& shift);
  bool is_on_side(int end, const HXL3_closest_pair& pair, const HXL3_vec_3d& shift) const;
  HXL3_closest_pair pair_of_boundaries(const HXL3_vec_3d& shift);
  static HXL3_closest_pair find_pair(HXL3_closest_pair_search& search, const HXL3_vec_3d& shift);
  HXL3_closest_pair pair_before_plane(int plane, const HXL3_vec_3d& shift);
  HXL3_closest_pair pair_inside(int container, const HXL3_vec_3d& shift);

  // --- Penetration depth (penetration_depth.cpp) ---

  bool find_separating_shift(const HXL3_closest_pair& closest, double distance, double intersecting,
                             double longest);
  double signed_core_distance(const HXL3_vec_3d& shift);
  double separation_along(const HXL3_vec_3d& direction, double distance, double longest);
  struct tracked_pair {  // a local minimum of the distance
    HXL3_closest_pair_search::parameter_pair cores;
    std::optional<HXL3_closest_pair_search::parameter_pair> boundaries;
  };
  void set_scope(HXL3_closest_pair_search::scope value);
  tracked_pair last_pair() const;
  HXL3_closest_pair update(tracked_pair& pair, const HXL3_vec_3d& shift);
  HXL3_vec_3d shorten_shift(const HXL3_vec_3d& from, double distance, double longest, double intersecting,
                            double enough);
  HXL3_closest_pair refine_shift(HXL3_vec_3d shift, double distance, double longest);

  const HXL3_required_sides sides_;
  const bool assume_parallel_;
  HXL3_closest_pair_search cores_;
  const std::array<bool, 2> is_side_by_normal_;  // the normal at the closest point tells the side
  const bool are_solid_;                         // the signed distance is that of the cores less the radii
  std::optional<HXL3_closest_pair_search> boundaries_;  // made when needed
  struct moved {
    HXL3_transform_3d motion;
    double radius;
  };
  std::array<std::optional<moved>, 2> moved_;
  bool is_separable_ = true;  // until a search fails
  std::optional<HXL3_vec_3d> separating_shift_;
  double clearance_ = 0.0;  // a distance from the plane at which the other value lies in front of it
};

inline HXL3_closest_pair HXL3_find_closest_pair(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                                const HXL3_required_sides& sides = {}) {
  return HXL3_moving_pair(first, second, sides).closest_pair();
}
