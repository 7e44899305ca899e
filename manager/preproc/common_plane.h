#pragma once

#include <unordered_map>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;

// In which plane constraints hold both ends of a distance or tangency. As long as this lives, it knows the
// planes of what thousands may hang on.
class HXL3_common_planes {
 public:
  void note(HXL3_d_node& d);  // in its record

 private:
  HXL3_g_node* find(const HXL3_d_node& d);
  const std::vector<HXL3_g_node*>& planes_through(const HXL3_g_node& node);
  static bool runs_side_by_side(const HXL3_d_node& d);

  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_g_node*>> known_;
};
