#pragma once

#include <algorithm>

#include "foundation/globals.h"
#include "foundation/vec_3d.h"

// An axis-aligned box that grows point by point.
class HXL3_bounding_box {
 public:
  void clear() { count = 0; }  // the bounds stay readable until the next point

  void extend(const HXL3_vec_3d& point) {
    if (count++ == 0) low = high = point;
    low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
  }

  bool is_valid() const { return count > 1; }  // false for a single point
  double largest_extent() const { return std::max({high.x - low.x, high.y - low.y, high.z - low.z}); }
  double greatest_coordinate() const { return std::max({high.x, high.y, high.z, -low.x, -low.y, -low.z}); }

 private:
  int count = 0;
  HXL3_vec_3d low;
  HXL3_vec_3d high;
};

// The length that makes rotations comparable with translations: the size of the box, or a thousandth of the
// model size for a smaller one.
inline double HXL3_characteristic_length(const HXL3_bounding_box& box) {
  return std::max(box.largest_extent(), 1e-3 * HXL3_current_globals().model_size);
}
