/*
 * Reads a matrix as a rigid motion and makes its rotation exactly orthonormal.
 */
#include "drag/rigid_motion.h"

#include <cmath>

std::optional<HXL3_transform_3d> HXL3_read_motion(const double (*matrix)[4]) {
  constexpr double rounding = 1e-6;
  if (!matrix) return {};
  HXL3_transform_3d motion = HXL3_transform_3d::from_4x4(matrix);
  const auto& [x, y, z] = motion.rotation.row;
  const HXL3_dir_3d first = unit(x), second = unit(y - dot(y, first) * first);
  // A reflection fails the test below: with z reversed, the third row is off by 2, far more than
  // the rounding allowed.
  const HXL3_vec_3d third = cross(first, second);
  const bool is_rigid = length(x - first) + length(y - second) + length(z - third) < rounding;
  if (!is_rigid || !std::isfinite(length(motion.translation))) return {};
  motion.rotation = {{first, second, third}};
  return motion;
}
