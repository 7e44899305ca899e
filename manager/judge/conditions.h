#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <utility>
#include <vector>

class HXL3_v_node;

// All that decides whether constraints can hold together. It is the same wherever a body is moved.
struct HXL3_conditions {
  HXL3_conditions(const std::vector<HXL3_v_node*>& constraints,
                  const std::function<bool(HXL3_v_node&)>& is_set_aside);

  // What they ask, the shape of each body at their ends, which are fixed, and on which sides all lies. Where
  // that can't be told, it isn't equal to itself.
  std::vector<double> own;
  // What other constraints ask of the same bodies, by their numbers: the value, and how many bodies they
  // join. What is set aside doesn't count.
  std::map<int, std::pair<double, std::size_t>> beside;
};

// Whether constraints still can't hold. If that was proven, others may have gone since then.
bool HXL3_are_conditions_kept(const HXL3_conditions& before, const HXL3_conditions& now, bool is_proven);
