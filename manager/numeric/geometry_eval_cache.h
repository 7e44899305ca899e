#pragma once

#include <array>

#include "model/geometry.h"
#include "values/curve_tangent.h"

class HXL3_body;

// Where a geometry stands at present in the iteration of its group. The geometry itself still stands where it
// was at the start; ask it for its ranges and classes, not for its place.
class HXL3_geometry_eval_cache {
 public:
  explicit HXL3_geometry_eval_cache(const HXL3_geometry& geometry);

  const HXL3_geometry& geometry() const { return *geometry_; }
  HXL3_g_node_type kind() const { return geometry_->solving_kind(); }

  HXL3_dir_3d direction;  // or the axis, or the normal
  // Two directions across it, which turn with the geometry and complete a right-handed frame. A circle's
  // parameter starts at the first, the longer axis of an ellipse is the first, and the profile of a sweep
  // runs along the second.
  std::array<HXL3_dir_3d, 2> across;
  double radius = 0.0;  // 0 for geometry without one
  // Or the centre, or a point of the axis or plane. Of curves, profiles and surfaces it is where they start.
  HXL3_vec_3d point;

  // A curve, a circle or the profile of a sweep.
  HXL3_curve_tangent curve_at(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_surface_evaluation surface_at(double u, double v, HXL3_discontinuity_side side_u = HXL3_DS_UPPER,
                                     HXL3_discontinuity_side side_v = HXL3_DS_UPPER) const;

  // Goes to where the body has moved that carries the geometry.
  void follow(const HXL3_body& carrier);

 private:
  void set_frame(const HXL3_dir_3d& first_across);

  const HXL3_geometry* geometry_;
  const HXL3_body* carrier_ = nullptr;
  HXL3_vec_3d start_point_;
  HXL3_dir_3d start_direction_;
  std::array<HXL3_dir_3d, 2> start_across_;
};
