#include "foundation/main_axes.h"

#include <algorithm>
#include <cmath>

#include "foundation/globals.h"

void HXL3_main_axes::add(const HXL3_dir_3d& of_geometry) {
  for (std::size_t i = 0; i < straight_.size(); ++i) has_along_[i] |= parallel(of_geometry, straight_[i]);
  if (count_ == 0 || (count_ == 1 && perpendicular(of_geometry, oblique_[0])))
    oblique_[count_++] = of_geometry;
}

void HXL3_main_axes::rotate(const HXL3_rotation& whole_model) {
  for (HXL3_dir_3d& each : straight_) each = HXL3_rotate_direction(whole_model, each);
  for (HXL3_dir_3d& each : oblique_) each = HXL3_rotate_direction(whole_model, each);
}

HXL3_dir_3d HXL3_main_axes::perpendicular_to(const HXL3_dir_3d& direction) const {
  const bool is_oblique = count_ == 2 && std::ranges::count(has_along_, true) < 2;
  const std::array axes =
      is_oblique ? std::array{oblique_[0], oblique_[1], unit(cross(oblique_[0], oblique_[1]))} : straight_;
  constexpr double clearly = 1e-6;  // rounding errors mustn't decide
  HXL3_dir_3d nearest = axes[0];
  for (const HXL3_dir_3d& each : axes)
    if (std::abs(dot(each, direction)) < std::abs(dot(nearest, direction)) - clearly) nearest = each;
  return unit(nearest - dot(nearest, direction) * direction);
}

HXL3_dir_3d HXL3_perpendicular_near_main_axis(const HXL3_dir_3d& direction) {
  const HXL3_main_axes* const axes = HXL3_current_globals().main_axes;
  return (axes ? *axes : HXL3_main_axes()).perpendicular_to(direction);
}
