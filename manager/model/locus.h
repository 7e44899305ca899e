#pragma once

#include <cstdint>

#include "values/ray_3d.h"

class HXL3_geometry;

// The rigid motions that a body has left. Each is named after the fixed geometry that leaves them.
enum class HXL3_locus_kind : std::int32_t {
  point = 0,   // turns about the position
  line = 1,    // slides along the line and turns about it
  circle = 2,  // turns about the line
  plane = 4,   // slides in the plane and turns about its normal
  curve = 9,   // a parametric curve or surface alone: unknown, for it may be a straight or round one
  sweep = 12,  // slides along the direction
  set = 14,    // none
  none = 16,   // all
};

// The rigid motions that leave some fixed geometry where it is.
class HXL3_locus {
 public:
  HXL3_locus() = default;  // nothing is fixed yet
  HXL3_locus(HXL3_locus_kind kind, const HXL3_vec_3d& position,
             const HXL3_dir_3d& direction = HXL3_dir_3d::z_axis())
      : line_(position, direction), kind_(kind) {}
  HXL3_locus(const HXL3_geometry& fixed);  // implicit: locus.reduce(geometry)

  HXL3_locus_kind kind() const { return kind_; }
  const HXL3_vec_3d& position() const { return line_.point; }
  const HXL3_dir_3d& direction() const { return line_.direction; }

  // Leaves the motions that keep `fixed` in place too.
  void reduce(const HXL3_locus& fixed);

  int freedoms_left() const;

 private:
  HXL3_locus common_with(const HXL3_locus& other) const;

  HXL3_ray_3d line_{{0, 0, 0}, HXL3_dir_3d::z_axis()};
  HXL3_locus_kind kind_ = HXL3_locus_kind::none;
};
