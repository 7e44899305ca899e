#pragma once

struct HXL3_transform_3d;

// A geometry of a group that is solved numerically, with what its equations need to know of it.
class HXL3_subdiagram_geometry_entry {
 public:
  double parameter_scale(
      int index) const;  // the length that stands for one unit of a curve's or surface's parameter
  void refresh_cache(const HXL3_transform_3d& motion);  // that the geometry has made
};
