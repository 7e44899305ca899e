#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <utility>
#include <vector>

class HXL3_v_node;

// All conditions that decide whether constraints have a common solution. They don't depend on the places of
// bodies.
struct HXL3_conditions {
  HXL3_conditions(const std::vector<HXL3_v_node*>& constraints,
                  const std::function<bool(HXL3_v_node&)>& is_set_aside);

  // Of the constraints: their values and sides, and the shape of each body between their ends. A single NaN
  // if this is unknown, which differs from itself.
  std::vector<double> own;
  // Of other constraints on the same bodies, by their numbers: the value, and how many bodies they join.
  // Constraints that are set aside don't count.
  std::map<int, std::pair<double, std::size_t>> beside;
};

// Whether constraints are still in conflict. If this was proven, other constraints may have been erased.
bool HXL3_are_conditions_kept(const HXL3_conditions& before, const HXL3_conditions& now, bool is_proven);
