#pragma once

#include <memory>
#include <vector>

#include "foundation/transform_3d.h"

class HXL3_g_node;

// How the body of a geometry lay: by two directions, which are known again whatever the body gains or loses.
class HXL3_bearings {
 public:
  HXL3_bearings() = default;
  explicit HXL3_bearings(HXL3_g_node& node);

  HXL3_rotation turn_since(const HXL3_g_node& node) const;  // the same one

 private:
  struct bearing {
    std::shared_ptr<HXL3_g_node* const> member;  // null when it has been erased
    HXL3_dir_3d direction;
  };
  std::vector<bearing> bearings_;
};
