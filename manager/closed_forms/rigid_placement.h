#pragma once

#include <optional>

#include "closed_forms/placed.h"
#include "foundation/transform_3d.h"

class HXL3_body_conditions;
class HXL3_branch_record;

struct HXL3_rigid_placement {
  std::optional<HXL3_placed> found;  // none where rotation and translation have to be found together
  HXL3_transform_3d motion = {};
  // The motion satisfies all conditions, but leads far although little is missing. A rotation may lead to a
  // nearer place.
  bool is_far = false;
};

// Finds first the rotation, from directions, and then the translation, from planes, lines and distances. With
// a branch record it takes the branches of that, else the nearest solution.
HXL3_rigid_placement HXL3_find_rigid_placement(const HXL3_body_conditions& conditions,
                                               HXL3_branch_record* branches = nullptr);
