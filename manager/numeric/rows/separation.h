#pragma once

#include "foundation/vec_3d.h"

class HXL3_geometry_eval_cache;

// What a distance is measured to: a point or centre, a line or axis, a plane.
struct HXL3_distance_end {
  enum class extent { point, line, plane };

  HXL3_vec_3d point;
  HXL3_dir_3d direction;  // or the normal
  extent kind = extent::point;

  HXL3_distance_end(const HXL3_vec_3d& p) : point(p) {}
  HXL3_distance_end(const HXL3_vec_3d& p, const HXL3_dir_3d& d, extent k) : point(p), direction(d), kind(k) {}
  // The centre, axis or plane of a geometry.
  explicit HXL3_distance_end(const HXL3_geometry_eval_cache& geometry);

  bool is_line() const { return kind == extent::line; }
  bool is_plane() const { return kind == extent::plane; }
};

// How far two loci are apart. A distance from a plane, or between crossing lines, has a sign.
struct HXL3_separation {
  double distance = 0.0;
  HXL3_vec_3d at;     // on the second, where it is measured
  HXL3_dir_3d apart;  // where the distance grows when the second moves
  bool has_sides = false;

  // The side is 1 or -1: where the second shall lie in front of a plane, or the plane of the second in front
  // of the first; or how two lines pass one another.
  HXL3_separation(const HXL3_distance_end& first, const HXL3_distance_end& second, int side);
};
