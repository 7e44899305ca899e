#pragma once

#include <memory>
#include <vector>

#include "foundation/transform_3d.h"

class HXL3_g_node;

// The orientation of a body, as the directions of up to two of its features that aren't parallel. It can be
// compared later, also when other geometry has joined or left the body.
class HXL3_orientation_record {
 public:
  HXL3_orientation_record() = default;
  explicit HXL3_orientation_record(HXL3_g_node& node);

  HXL3_rotation rotation_since(const HXL3_g_node& node) const;  // for the node that the record was made of

 private:
  struct feature {
    std::shared_ptr<HXL3_g_node* const> member;  // leads to null once the member is erased
    HXL3_dir_3d direction;
  };
  std::vector<feature> features_;
};
