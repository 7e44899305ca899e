#pragma once

#include "model/bs_curve.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"

// A spline curve: the only kind whose shape the manager stores. Motions are reported to the application and
// applied to the stored shape, so that both agree.
class HXL3_spline_curve : public HXL3_geometry {
 public:
  explicit HXL3_spline_curve(void* app_pointer)
      : HXL3_geometry(app_pointer, HXL3_g_node_type::spline_curve) {}

  const HXL3_bs_curve& shape() const { return shape_; }
  void set_shape(HXL3_bs_curve shape, bool is_periodic);
  void join_ends();  // if the ends coincide, and stay together when the shape changes
  void set_control_points(std::vector<HXL3_vec_3d> points) { shape_.set_points(std::move(points)); }

  bool update_cache() override { return false; }
  void output_to_application() override;

  HXL3_parameter_range parameter_limits() const override { return interval_.range(); }
  const HXL3_parameter_interval* discontinuity_record() const override { return &interval_; }
  HXL3_curve_evaluation source_curve(double t, HXL3_discontinuity_side side) const override;
  // Writes the point and its first derivatives, as many as `values` can hold.
  void evaluate_source(double t, HXL3_discontinuity_side side, std::span<HXL3_vec_3d> values) const;

 private:
  HXL3_bs_curve shape_;
  bool is_periodic_ = false;  // as declared by the application
  HXL3_parameter_interval interval_;
};
