/*
 * Builds a small, repeatable motion from fixed uneven factors: a shift, a turn about the given
 * point and, on request, a radius change. Scale 0 still moves the geometry, since t is then 1.
 */
#include "resolve/perturbation.h"

#include <algorithm>
#include <cmath>

HXL3_move_record HXL3_perturbation_transform(const HXL3_vec_3d& about, double scale, bool with_radius) {
  const double angular_resolution = HXL3_angular_resolution();
  const double root = std::sqrt(angular_resolution);
  // Between what the resolution can tell from nothing and what could change the side of anything.
  const double length = HXL3_linear_resolution() / root;
  const double t = scale + 1;

  HXL3_move_record move;
  const HXL3_vec_3d shift =
      length * HXL3_vec_3d(1.23456789 * t, 1.87654321 * (1 - 0.5 * t), 1.29384756 * (1.5 - t));
  // The floor of 0.0001 takes over when the angular resolution is fine: at 1e-12 the root is 1e-6,
  // and 2.95e-6 lies below the floor.
  const double angle = 0.54321 * std::max(0.0001, 2.95 * root) * t;
  const HXL3_dir_3d axis = unit(HXL3_vec_3d(1.987654321, 1.546789324456, 1.87644567654));
  move.transform.rotation = HXL3_rotation_from_axis_angle(axis, std::sin(angle), std::cos(angle));
  move.transform.place_point(about, about + shift);
  if (with_radius) move.radius_change = 1.92837465 * length * t;
  return move;
}
