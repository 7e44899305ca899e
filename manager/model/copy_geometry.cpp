/*
 * Answers the queries for source data through the master, so that a copy has the shape of its
 * original wherever it is moved.
 */
#include "model/copy_geometry.h"

HXL3_copy_geometry::HXL3_copy_geometry(HXL3_geometry& source) : HXL3_geometry(source) {
  // Takes the master of the source and not the source itself: a copy of a copy then refers to the
  // original directly.
  master_ = source.master();
}

HXL3_curve_evaluation HXL3_copy_geometry::source_curve(double t, HXL3_discontinuity_side side) const {
  return master_->source_curve(t, side);
}

HXL3_surface_evaluation HXL3_copy_geometry::source_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                           HXL3_discontinuity_side side_v) const {
  return master_->source_surface(u, v, side_u, side_v);
}

HXL3_surface_parameters HXL3_copy_geometry::source_parameters(const HXL3_vec_3d& point) const {
  return master_->source_parameters(point);
}

void HXL3_copy_geometry::parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  master_->parametric_surface_limits(u, v);
}
