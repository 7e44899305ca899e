#pragma once

struct HXL3_transform_3d;

// A geometry of a group that is solved numerically, with what its equations need to know of it.
class HXL3_subdiagram_geometry_entry {
 public:
  // The length that stands for one unit of a parameter of a curve or surface.
  double parameter_scale(int index) const;
  // After the geometry has made this motion.
  void refresh_cache(const HXL3_transform_3d& motion);
};
