#pragma once

#include <optional>
#include <span>

#include "foundation/vec_3d.h"

// What is told of a direction: how far it leads along a known vector. An angle tells that, and so do places:
// where a plane has two of them, its normal leads as far from one to the other as they differ in height.
struct HXL3_told_reach {
  HXL3_vec_3d along;
  double reach;
};

// The direction that two of them tell, those that cross most. Its mirror image in their plane would do as
// well; this is the one that `now` is nearer to, or the other one. None when they don't tell it, or can't
// both be.
std::optional<HXL3_dir_3d> HXL3_find_leaning_direction(std::span<const HXL3_told_reach> leans,
                                                       const HXL3_dir_3d& now, bool is_other = false);

// The nearest of all that a single one allows.
std::optional<HXL3_dir_3d> HXL3_nearest_leaning_direction(const HXL3_told_reach& lean,
                                                          const HXL3_dir_3d& now);
