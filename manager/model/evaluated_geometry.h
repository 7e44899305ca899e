#pragma once

#include "model/evaluation_cache.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"

// Geometry of the application that is evaluated by parameter.

// --- Evaluated by the application ---

// The callbacks for a curve or for the profile of a sweep (model/frustum.h).
struct HXL3_curve_questions {
  HXL3_parameter_range (*limits)(void* geometry);
  HXL3_curve_evaluation (*evaluate)(void* geometry, double t);
  std::vector<double> (*discontinuities)(void* geometry);
  HXL3_curve_evaluation (*evaluate_beside)(void* geometry, int discontinuity, double t,
                                           HXL3_discontinuity_side side);
};

class HXL3_evaluated_curve : public HXL3_geometry {
 public:
  bool update_cache() override;  // always true: the shape may have changed
  void output_to_application() override;
  void read_discontinuities() override;

  HXL3_parameter_range parameter_limits() const override { return interval_.range(); }
  const HXL3_parameter_interval* discontinuity_record() const override { return &interval_; }
  HXL3_curve_evaluation source_curve(double t, HXL3_discontinuity_side side) const override;

 protected:
  HXL3_evaluated_curve(void* app_pointer, HXL3_g_node_type kind, const HXL3_curve_questions& application)
      : HXL3_geometry(app_pointer, kind), application_(application) {}

 private:
  const HXL3_curve_questions& application_;
  HXL3_parameter_interval interval_;
  mutable HXL3_evaluation_cache<HXL3_curve_evaluation, 1> evaluations_;
};

class HXL3_parametric_curve : public HXL3_evaluated_curve {
 public:
  explicit HXL3_parametric_curve(void* app_pointer);
};

// The parameter is that of the profile.
class HXL3_sweep_surface : public HXL3_evaluated_curve {
 public:
  explicit HXL3_sweep_surface(void* app_pointer);
};

class HXL3_para_surface : public HXL3_geometry {
 public:
  explicit HXL3_para_surface(void* app_pointer)
      : HXL3_geometry(app_pointer, HXL3_g_node_type::parametric_surface) {}

  bool update_cache() override;
  void output_to_application() override;
  void read_discontinuities() override;

  void parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const override;
  const HXL3_parameter_interval* discontinuity_record_u() const override { return &interval_u_; }
  const HXL3_parameter_interval* discontinuity_record_v() const override { return &interval_v_; }
  HXL3_surface_evaluation source_surface(double u, double v, HXL3_discontinuity_side side_u,
                                         HXL3_discontinuity_side side_v) const override;

 private:
  void join_ends();

  HXL3_parameter_interval interval_u_;
  HXL3_parameter_interval interval_v_;
  mutable HXL3_evaluation_cache<HXL3_surface_evaluation, 2> evaluations_;
};

// --- Evaluated in closed form, but solved like general curves and surfaces ---

// u is the angle about the axis, v the angle about the tube. Both are 0 at the outermost point along the
// reference direction.
class HXL3_torus : public HXL3_geometry {
 public:
  explicit HXL3_torus(void* app_pointer) : HXL3_geometry(app_pointer, HXL3_g_node_type::torus) {}

  void parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const override;
  HXL3_surface_evaluation source_surface(double u, double v, HXL3_discontinuity_side,
                                         HXL3_discontinuity_side) const override;
  HXL3_surface_parameters source_parameters(const HXL3_vec_3d& point) const override;
};

// u is the distance from the base point along the axis, v the angle about the axis, clockwise so that the
// normal points outwards.
class HXL3_cone : public HXL3_geometry {
 public:
  explicit HXL3_cone(void* app_pointer) : HXL3_geometry(app_pointer, HXL3_g_node_type::cone) {}

  void parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const override;
  HXL3_surface_evaluation source_surface(double u, double v, HXL3_discontinuity_side,
                                         HXL3_discontinuity_side) const override;
  // of the point at the same height
  HXL3_surface_parameters source_parameters(const HXL3_vec_3d& point) const override;
};

// The parameter is the eccentric angle from the major axis.
class HXL3_ellipse : public HXL3_geometry {
 public:
  explicit HXL3_ellipse(void* app_pointer) : HXL3_geometry(app_pointer, HXL3_g_node_type::ellipse) {}

  HXL3_parameter_range parameter_limits() const override;
  HXL3_curve_evaluation source_curve(double t, HXL3_discontinuity_side) const override;
  HXL3_surface_parameters source_parameters(const HXL3_vec_3d& point) const override;
};
