#pragma once

#include <vector>

#include "resolve/placing_transform.h"

class HXL3_g_node;
class HXL3_minimum_d_node;
class HXL3_set_g_node;

// Where minimum distances draw a rigid set to others that have their place.
class HXL3_minimum_pairs {
 public:
  HXL3_minimum_pairs(HXL3_set_g_node& set, std::size_t most);

  // A motion that keeps what is held, and closes the first distances rather than the others. Says of each
  // distance what came of it. False when none can be made shorter.
  bool find_motion(HXL3_transform_3d& motion, const std::vector<HXL3_placing_pair>& held = {}) const;

 private:
  struct pair {
    HXL3_minimum_d_node* dimension;
    HXL3_g_node* own;
    HXL3_g_node* other;
  };

  std::vector<pair> pairs_;
};
