#include "model/evaluated_geometry.h"

#include "model/frustum.h"

// --- Curves ---

namespace {

constexpr HXL3_curve_questions about_curve = {
    HXL3_frustum::HXL3_parametric_curve_limits, HXL3_frustum::HXL3_parametric_curve_evaluator,
    HXL3_frustum::HXL3_pcurve_discon_values, HXL3_frustum::HXL3_pcurve_discon_data};
constexpr HXL3_curve_questions about_sweep = {
    HXL3_frustum::HXL3_sweep_limits, HXL3_frustum::HXL3_sweep_evaluator,
    HXL3_frustum::HXL3_sweep_discon_values, HXL3_frustum::HXL3_sweep_discon_data};

}  // namespace

HXL3_parametric_curve::HXL3_parametric_curve(void* app_pointer)
    : HXL3_evaluated_curve(app_pointer, HXL3_g_node_type::parametric_curve, about_curve) {}

HXL3_sweep_surface::HXL3_sweep_surface(void* app_pointer)
    : HXL3_evaluated_curve(app_pointer, HXL3_g_node_type::sweep_surface, about_sweep) {}

bool HXL3_evaluated_curve::update_cache() {
  const HXL3_parameter_range range = application_.limits(app_pointer());
  interval_ = {range, {}};
  HXL3_geometry::update_cache();
  evaluations_.clear();
  for (const double end : {range.low, range.high})
    evaluations_.add({end}, application_.evaluate(app_pointer(), end));
  read_discontinuities();
  note_other_source();
  return true;
}

void HXL3_evaluated_curve::output_to_application() {
  HXL3_geometry::output_to_application();
  evaluations_.clear();
}

void HXL3_evaluated_curve::read_discontinuities() {
  interval_ = {interval_.range(), application_.discontinuities(app_pointer())};
}

HXL3_curve_evaluation HXL3_evaluated_curve::source_curve(double t, HXL3_discontinuity_side side) const {
  const HXL3_parameter_range& range = interval_.range();
  t = HXL3_clamp_or_wrap_parameter(range, t);
  if (const auto discontinuity = interval_.find_value(t))
    return application_.evaluate_beside(app_pointer(), *discontinuity, t, side);
  if (const auto* known = evaluations_.find({t}, {range.tolerance()})) return *known;
  return evaluations_.add({t}, application_.evaluate(app_pointer(), t));
}

// --- Surfaces ---

bool HXL3_para_surface::update_cache() {
  HXL3_parameter_range range_u, range_v;
  HXL3_frustum::HXL3_parametric_surface_limits(range_u, range_v, app_pointer());
  interval_u_ = {range_u, {}};
  interval_v_ = {range_v, {}};
  evaluations_.clear();
  for (const double v : {range_v.low, range_v.high})
    for (const double u : {range_u.low, range_u.high})
      evaluations_.add({u, v}, HXL3_frustum::HXL3_parametric_surface_evaluator(app_pointer(), u, v));
  read_discontinuities();
  note_other_source();
  return true;
}

void HXL3_para_surface::output_to_application() {
  HXL3_geometry::output_to_application();
  evaluations_.clear();
}

void HXL3_para_surface::read_discontinuities() {
  const auto discontinuities = HXL3_frustum::HXL3_psurf_discon_values(app_pointer());
  interval_u_ = {interval_u_.range(), discontinuities.u};
  interval_v_ = {interval_v_.range(), discontinuities.v};
}

void HXL3_para_surface::parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  u = interval_u_.range();
  v = interval_v_.range();
}

HXL3_surface_evaluation HXL3_para_surface::source_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                          HXL3_discontinuity_side side_v) const {
  const HXL3_parameter_range &range_u = interval_u_.range(), &range_v = interval_v_.range();
  u = HXL3_clamp_or_wrap_parameter(range_u, u);
  v = HXL3_clamp_or_wrap_parameter(range_v, v);
  const auto at_u = interval_u_.find_value(u), at_v = interval_v_.find_value(v);
  if (at_u || at_v)
    return HXL3_frustum::HXL3_psurf_discon_data(
        app_pointer(), at_u.value_or(interval_u_.count()), at_v.value_or(interval_v_.count()), u, v,
        at_u ? side_u : HXL3_DS_NO_DISCONTINUITY, at_v ? side_v : HXL3_DS_NO_DISCONTINUITY);
  if (const auto* known = evaluations_.find({u, v}, {range_u.tolerance(), range_v.tolerance()}))
    return *known;
  return evaluations_.add({u, v}, HXL3_frustum::HXL3_parametric_surface_evaluator(app_pointer(), u, v));
}
