#pragma once

#include <array>

#include "model/geometry.h"
#include "values/curve_tangent.h"

class HXL3_body;

// The position of a geometry at the present state of its subdiagram. The geometry itself is still where it
// was at the start: ask it for its ranges and kinds only.
class HXL3_geometry_eval_cache {
 public:
  explicit HXL3_geometry_eval_cache(const HXL3_geometry& geometry);

  const HXL3_geometry& geometry() const { return *geometry_; }
  HXL3_g_node_type kind() const { return geometry_->solving_kind(); }

  HXL3_dir_3d direction;  // or the axis, or the normal
  // Two directions that complete a right-handed frame, and turn with the geometry. The first one is where the
  // parameter of a circle starts, or the major axis of an ellipse. The second one is that along which the
  // profile of a sweep runs.
  std::array<HXL3_dir_3d, 2> across;
  double radius = 0.0;  // 0 for geometry without one
  // Or the centre, or a point of the axis or plane. Of curves, profiles and surfaces, the point where their
  // parameters start.
  HXL3_vec_3d point;
  HXL3_vec_3d apex_or_centre() const;  // the apex of a cone, or else the point

  // A curve, a circle or the profile of a sweep.
  HXL3_curve_tangent curve_at(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_surface_evaluation surface_at(double u, double v, HXL3_discontinuity_side side_u = HXL3_DS_UPPER,
                                     HXL3_discontinuity_side side_v = HXL3_DS_UPPER) const;

  // Moves it with the body that carries it.
  void follow(const HXL3_body& carrier);

 private:
  void set_frame(const HXL3_dir_3d& first_across);

  const HXL3_geometry* geometry_;
  const HXL3_body* carrier_ = nullptr;
  HXL3_vec_3d start_point_;
  HXL3_dir_3d start_direction_;
  std::array<HXL3_dir_3d, 2> start_across_;
};
