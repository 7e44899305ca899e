#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;

// Parallel planes whose distances are known lie in a stack: by constraints, in a rigid set, or where they are
// fixed. What lies over one of them, on the side where it was drawn, has a height over them all.
class HXL3_plane_stacks {
 public:
  // Whether the axes can only have their distance side by side: they cross each other over a plane just as
  // far apart as their heights are.
  bool lay_side_by_side(const HXL3_d_node& distance);

 private:
  struct level {
    int stack;
    double at;   // along the stack
    double way;  // 1 where it looks along the stack, or -1
  };

  const level& level_of(const HXL3_g_node& plane);
  void join_fixed(const HXL3_g_node& fixed, const std::vector<const HXL3_g_node*>& stack);
  std::vector<level> heights_of(const HXL3_g_node& axis);
  std::optional<double> height_in(int stack, const HXL3_g_node& axis,
                                  const std::vector<level>& heights) const;

  std::unordered_map<const HXL3_g_node*, level> levels_;
  std::vector<const HXL3_g_node*> fixed_;  // one in each stack, or null
};
