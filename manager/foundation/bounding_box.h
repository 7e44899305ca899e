#pragma once

#include <algorithm>

#include "foundation/globals.h"
#include "foundation/main_axes.h"
#include "foundation/vec_3d.h"

// A box along some axes, by default the coordinate axes. It grows point by point.
class HXL3_bounding_box {
 public:
  HXL3_bounding_box() = default;
  explicit HXL3_bounding_box(const HXL3_main_axes& axes) : axes_(axes) {}

  // The bounds stay readable until the next point.
  void start_again(const HXL3_main_axes& axes) { axes_ = axes, count = 0; }

  void extend(const HXL3_vec_3d& point) { extend_along_axes(axes_.coordinates_of(point)); }
  void extend_by_ball(const HXL3_vec_3d& centre, double radius) {
    const HXL3_vec_3d at = axes_.coordinates_of(centre), corner = radius * HXL3_vec_3d(1.0, 1.0, 1.0);
    extend_along_axes(at + corner);
    extend_along_axes(at - corner);
  }

  bool is_valid() const { return count > 1; }  // false for a single point
  double largest_extent() const { return std::max({high.x - low.x, high.y - low.y, high.z - low.z}); }
  double greatest_coordinate() const { return std::max({high.x, high.y, high.z, -low.x, -low.y, -low.z}); }

 private:
  void extend_along_axes(const HXL3_vec_3d& at) {
    if (count++ == 0) low = high = at;
    low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
  }

  HXL3_main_axes axes_;
  int count = 0;
  HXL3_vec_3d low;
  HXL3_vec_3d high;
};

// The length that makes rotations comparable with translations: the size of the box, or a thousandth of the
// model size for a smaller one.
inline double HXL3_characteristic_length(const HXL3_bounding_box& box) {
  return std::max(box.largest_extent(), 1e-3 * HXL3_current_globals().model_size);
}
