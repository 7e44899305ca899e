#pragma once

#include <span>

#include "foundation/transform_3d.h"

class HXL3_geometry;

// A geometry to be moved onto another.
struct HXL3_placing_pair {
  HXL3_geometry* moving = nullptr;
  const HXL3_geometry* fixed = nullptr;
  bool direction_only = false;
  bool* is_apart = nullptr;      // given: two points may stay apart, which is then written here
  bool is_turned_round = false;  // they end up looking opposite ways
};

// The one motion that moves up to three geometries onto their partners. What they leave free is as in the
// preferred motion; beyond that, the body moves no more than it must. False when there is none.
bool HXL3_find_placing_transform(HXL3_transform_3d& motion, std::span<const HXL3_placing_pair> pairs,
                                 const HXL3_transform_3d& preferred = {});
