#pragma once

#include <array>
#include <span>

#include "foundation/vec_3d.h"

// The three orthogonal axes that are parallel to most of the given directions. If no two of these are
// perpendicular, the coordinate axes.
class HXL3_main_axes {
 public:
  HXL3_main_axes() = default;  // the coordinate axes
  explicit HXL3_main_axes(std::span<const HXL3_dir_3d> of_geometry);

  const std::array<HXL3_dir_3d, 3>& axes() const { return axes_; }
  bool are_known() const { return are_known_; }
  HXL3_vec_3d coordinates_of(const HXL3_vec_3d& point) const {
    return {dot(point, axes_[0]), dot(point, axes_[1]), dot(point, axes_[2])};
  }
  // Of all perpendicular directions, the one nearest to a main axis.
  HXL3_dir_3d perpendicular_to(const HXL3_dir_3d& direction) const;

 private:
  std::array<HXL3_dir_3d, 3> axes_{HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()};
  bool are_known_ = false;
};
