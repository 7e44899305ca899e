#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "foundation/undoable_transform.h"

class HXL3_basic_g_node;
class HXL3_changes;
class HXL3_g_node;

// Where the last evaluation has moved something. When a value is changed back, all that went for it returns.
class HXL3_way_back {
 public:
  void forget() { gone_.clear(); }
  void remember(const std::vector<HXL3_g_node*>& bodies);

  // Answers those that have returned: where they came from, all that is asked of them holds now. None when
  // it doesn't, or something else has moved them since; then they stay.
  std::vector<HXL3_g_node*> go(const HXL3_changes& changes,
                               const std::function<void(HXL3_basic_g_node&)>& prepare);

 private:
  struct way {
    HXL3_g_node* body;
    HXL3_geometry_change change;
    std::uint32_t revision;
  };
  std::vector<way> gone_;
};
