/*
 * Rebuilds the rotation from its first two rows, and accepts the motion only if the given rows
 * barely differ from the result.
 */
#include "foundation/read_motion.h"

#include <cmath>

#include "foundation/thresholds.h"

std::optional<HXL3_transform_3d> HXL3_read_motion(const double (*matrix)[4]) {
  if (!matrix) return {};
  HXL3_transform_3d motion = HXL3_transform_3d::from_4x4(matrix);
  const auto& [x, y, z] = motion.rotation.row;
  const HXL3_dir_3d first = unit(x), second = unit(y - dot(y, first) * first);
  const HXL3_vec_3d third = cross(first, second);
  // A mirrored third row is off by 2, and NaN fails the comparison, so both are refused.
  const bool is_rigid = length(x - first) + length(y - second) + length(z - third) < HXL3_negligible;
  if (!is_rigid || !std::isfinite(length(motion.translation))) return {};
  motion.rotation = {{first, second, third}};
  return motion;
}
