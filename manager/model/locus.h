#pragma once

#include <cstdint>

#include "values/ray_3d.h"

class HXL3_geometry;

// Groups of rigid motions, named after the geometry that they map onto itself.
enum class HXL3_locus_kind : std::int32_t {
  point = 0,   // rotations about the position
  line = 1,    // translation along the line and rotation about it
  circle = 2,  // rotation about the line
  plane = 4,   // translations in the plane and rotation about its normal
  curve = 9,   // unknown, of a single parametric curve or surface, which may be a straight line or circle
  sweep = 12,  // translation along the direction
  set = 14,    // no motion
  none = 16,   // all motions
};

// The rigid motions that map one or several fixed geometries onto themselves.
class HXL3_locus {
 public:
  HXL3_locus() = default;  // no geometry is fixed
  HXL3_locus(HXL3_locus_kind kind, const HXL3_vec_3d& position,
             const HXL3_dir_3d& direction = HXL3_dir_3d::z_axis())
      : line_(position, direction), kind_(kind) {}
  HXL3_locus(const HXL3_geometry& fixed);  // implicit, for locus.reduce(geometry)

  HXL3_locus_kind kind() const { return kind_; }
  const HXL3_vec_3d& position() const { return line_.point; }
  const HXL3_dir_3d& direction() const { return line_.direction; }

  // Keeps only the motions that also map `fixed` onto itself.
  void reduce(const HXL3_locus& fixed);

  int freedoms_left() const;

 private:
  HXL3_locus common_with(const HXL3_locus& other) const;

  HXL3_ray_3d line_{{0, 0, 0}, HXL3_dir_3d::z_axis()};
  HXL3_locus_kind kind_ = HXL3_locus_kind::none;
};
