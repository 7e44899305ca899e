#pragma once

#include <array>

#include "foundation/transform_3d.h"

// The orthogonal axes along which most bodies of a model lie: coordinate axes, which turn with the whole
// model, or two perpendicular directions of its geometry if it was drawn oblique.
class HXL3_main_axes {
 public:
  void forget_geometry() { count_ = 0, has_along_ = {}; }
  void add(const HXL3_dir_3d& of_geometry);
  void rotate(const HXL3_rotation& whole_model);

  // The one nearest to a main axis. A body that was drawn straight still is after half a turn about it.
  HXL3_dir_3d perpendicular_to(const HXL3_dir_3d& direction) const;

 private:
  std::array<HXL3_dir_3d, 3> straight_{HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()};
  std::array<bool, 3> has_along_{};     // whether geometry lies along these
  std::array<HXL3_dir_3d, 2> oblique_;  // the first perpendicular directions of geometry
  int count_ = 0;                       // of these
};

// With the main axes of the current model.
HXL3_dir_3d HXL3_perpendicular_near_main_axis(const HXL3_dir_3d& direction);
