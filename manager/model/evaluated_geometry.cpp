#include "model/evaluated_geometry.h"

#include "foundation/tolerance.h"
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
  HXL3_parameter_range range = application_.limits(app_pointer());
  HXL3_geometry::update_cache();
  evaluations_.clear();
  const HXL3_curve_evaluation low = evaluations_.add({range.low},
                                                     application_.evaluate(app_pointer(), range.low)),
                              high = evaluations_.add({range.high},
                                                      application_.evaluate(app_pointer(), range.high));
  // Not every application tells that a curve is closed.
  const bool comes_back =
      !range.periodic && range.length() > 0.0 && HXL3_is_zero_length(distance(low.point, high.point));
  has_corner_at_ends_ = comes_back && distance(low.first, high.first) > 1e-6 * length(low.first);
  range.periodic |= comes_back;
  interval_ = {range, {}};
  read_discontinuities();
  note_other_source();
  return true;
}

void HXL3_evaluated_curve::output_to_application() {
  HXL3_geometry::output_to_application();
  evaluations_.clear();
}

void HXL3_evaluated_curve::read_discontinuities() {
  std::vector<double> values = application_.discontinuities(app_pointer());
  if (has_corner_at_ends_) values.push_back(interval_.range().low);
  interval_ = {interval_.range(), std::move(values)};
}

HXL3_curve_evaluation HXL3_evaluated_curve::source_curve(double t, HXL3_discontinuity_side side) const {
  const HXL3_parameter_range& range = interval_.range();
  t = HXL3_clamp_or_wrap_parameter(range, t);
  const auto discontinuity = interval_.find_value(t);
  if (discontinuity && has_corner_at_ends_ && *discontinuity == interval_.count() - 1)
    return application_.evaluate(app_pointer(), side == HXL3_DS_LOWER ? range.high : range.low);
  if (discontinuity) return application_.evaluate_beside(app_pointer(), *discontinuity, t, side);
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
