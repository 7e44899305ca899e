#pragma once

#include <optional>

#include "closed_forms/placed.h"
#include "foundation/transform_3d.h"

class HXL3_body_conditions;
class HXL3_branch_record;

struct HXL3_rigid_placement {
  std::optional<HXL3_placed> found;  // none if rotation and translation depend on each other
  HXL3_transform_3d motion = {};
  // The motion satisfies all conditions, but is long although the errors are small. Another rotation may lead
  // to a nearer place.
  bool is_far = false;
};

// Finds first the rotation, from directions, and then the translation, from planes, lines and distances. A
// branch record selects the solution. Without one, it is the nearest.
HXL3_rigid_placement HXL3_find_rigid_placement(const HXL3_body_conditions& conditions,
                                               HXL3_branch_record* branches = nullptr);
