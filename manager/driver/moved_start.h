#pragma once

#include <vector>

#include "model/geometry.h"

struct HXL3_node_lists;

// Where a placement starts, if that isn't where the geometry was drawn. In the end both motions count as one
// step, which an undo takes back.
class HXL3_moved_start {
 public:
  explicit HXL3_moved_start(HXL3_node_lists& lists) : lists_(lists) {}
  ~HXL3_moved_start();
  HXL3_moved_start(const HXL3_moved_start&) = delete;
  HXL3_moved_start& operator=(const HXL3_moved_start&) = delete;

  void move_here();  // to where the geometry is now

 private:
  struct motion {
    HXL3_geometry* geometry;
    HXL3_geometry_data source;
    HXL3_geometry_change change;
  };

  HXL3_node_lists& lists_;
  std::vector<motion> motions_;
};
