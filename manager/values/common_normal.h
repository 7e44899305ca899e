#pragma once

#include "foundation/vec_3d.h"

// The line on which the distance between two values is stationary, and where it leaves their cores: the axis
// of a cylinder, the centre of a sphere or of a circle in the plane of both, else the value itself. A surface
// offers the two points at its radius from the core.
struct HXL3_common_normal {
  HXL3_vec_3d from;
  HXL3_vec_3d to;
  HXL3_dir_3d direction;  // from the first value to the second where they are apart
  bool is_unique = true;

  // Chooses the pair with the shortest gap; false when another is as short.
  bool nearest_pair(double radius, double other_radius, HXL3_vec_3d& on_this, HXL3_vec_3d& on_other) const;
};

// The first also when both are equally near.
inline HXL3_vec_3d HXL3_nearer_of(const HXL3_vec_3d& hint, const HXL3_vec_3d& first,
                                  const HXL3_vec_3d& second) {
  return distance(second, hint) < distance(first, hint) ? second : first;
}

// The direction or its opposite, whichever points along `span`.
inline HXL3_dir_3d HXL3_facing(const HXL3_dir_3d& direction, const HXL3_vec_3d& span) {
  return oriented(dot(direction, span) < 0.0, direction);
}
