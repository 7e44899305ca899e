#pragma once

#include <vector>

#include "model/geometry.h"

struct HXL3_node_lists;

// An evaluation that goes on from where it has led, as if all had been drawn there. In the end the whole way
// counts as one step.
class HXL3_later_start {
 public:
  explicit HXL3_later_start(HXL3_node_lists& lists) : lists_(lists) {}
  ~HXL3_later_start();
  HXL3_later_start(const HXL3_later_start&) = delete;
  HXL3_later_start& operator=(const HXL3_later_start&) = delete;

  void go_on();

 private:
  struct way {
    HXL3_geometry* geometry;
    HXL3_geometry_data source;
    HXL3_geometry_change change;
  };

  HXL3_node_lists& lists_;
  std::vector<way> gone_;
};
