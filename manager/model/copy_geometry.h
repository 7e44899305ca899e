#pragma once

#include "model/geometry.h"

// A copy of a geometry with a motion of its own. It shares the source data of the original, which is called
// its master. Used to try a motion without changing the original, or to keep a second position.
//
// A master is never a copy itself, and outlives its copies.
class HXL3_copy_geometry : public HXL3_geometry {
 public:
  explicit HXL3_copy_geometry(HXL3_geometry& source);  // starts at the present position
  bool update_cache() override { return master_->update_cache(); }
  // The master reports the motion.
  void output_to_application() override { take_in_change(); }

  HXL3_curve_evaluation source_curve(double t, HXL3_discontinuity_side side) const override;
  HXL3_surface_evaluation source_surface(double u, double v, HXL3_discontinuity_side side_u,
                                         HXL3_discontinuity_side side_v) const override;
  HXL3_surface_parameters source_parameters(const HXL3_vec_3d& point) const override;

  HXL3_parameter_range parameter_limits() const override { return master_->parameter_limits(); }
  void parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const override;
  const HXL3_parameter_interval* discontinuity_record() const override {
    return master_->discontinuity_record();
  }
  const HXL3_parameter_interval* discontinuity_record_u() const override {
    return master_->discontinuity_record_u();
  }
  const HXL3_parameter_interval* discontinuity_record_v() const override {
    return master_->discontinuity_record_v();
  }
};
