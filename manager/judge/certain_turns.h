#pragma once

#include <optional>
#include <vector>

#include "foundation/transform_3d.h"
#include "linked/certain_ties.h"

// Where the second body can be, seen from the first one. Both from their places that the ties count from.
struct HXL3_few_ways {
  int first, second;
  std::vector<HXL3_transform_3d> ways;
};
// Bodies on a common axis can only turn about it and slide along it. All turns tell, a small range of them at
// a time, how two of them fit together. Answers those two that do in the fewest ways, which may be none;
// nothing where all have many.
std::optional<HXL3_few_ways> HXL3_find_few_ways(const std::vector<HXL3_certain_tie>& ties);
