/*
 * Answers questions about curves, sweep profiles and parametric surfaces by calling the
 * application, and keeps recent answers. update_cache prepares the state: it reads the limits,
 * stores the evaluations at the ends or corners, joins ends that meet, and reads the
 * discontinuities. source_curve and source_surface rely on this. They let the interval settle the
 * parameter and side, then ask about a discontinuity directly or go through the cache. Output to
 * the application empties the cache.
 */
#include "model/evaluated_geometry.h"

#include <algorithm>

#include "model/frustum.h"

// --- Curves ---

namespace {

// The order is that of the members of HXL3_curve_questions. The curves keep a reference to the
// table, so it has to outlive them.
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
  HXL3_geometry::update_cache();
  evaluations_.clear();
  // The ends must be the first two additions after clearing, because the cache doesn't overwrite
  // its first two entries until it is cleared again.
  const HXL3_curve_evaluation low = evaluations_.add({range.low},
                                                     application_.evaluate(app_pointer(), range.low)),
                              high = evaluations_.add({range.high},
                                                      application_.evaluate(app_pointer(), range.high));
  interval_ = {range, {}};
  // A range that is a single value has the same point at both ends without being closed, hence the
  // test of the length.
  if (!range.periodic && range.length() > 0.0 && coincident(low.point, high.point))
    interval_.join_ends(low.first, high.first);
  read_discontinuities();
  note_other_source();
  return true;
}

void HXL3_evaluated_curve::output_to_application() {
  HXL3_geometry::output_to_application();
  evaluations_.clear();
}

void HXL3_evaluated_curve::read_discontinuities() {
  interval_.set_discontinuities(application_.discontinuities(app_pointer()));
}

HXL3_curve_evaluation HXL3_evaluated_curve::source_curve(double t, HXL3_discontinuity_side side) const {
  const auto at = interval_.question_for(t, side);
  // The two sides of a discontinuity share one parameter, and the cache tells places apart by
  // parameter alone, so these answers aren't cached.
  if (at.side != HXL3_DS_NO_DISCONTINUITY)
    return application_.evaluate_beside(app_pointer(), at.discontinuity, at.t, at.side);
  if (const auto* known = evaluations_.find({at.t}, {interval_.range().tolerance()})) return *known;
  return evaluations_.add({at.t}, application_.evaluate(app_pointer(), at.t));
}

// --- Surfaces ---

bool HXL3_para_surface::update_cache() {
  HXL3_parameter_range range_u, range_v;
  HXL3_frustum::HXL3_parametric_surface_limits(range_u, range_v, app_pointer());
  interval_u_ = {range_u, {}};
  interval_v_ = {range_v, {}};
  evaluations_.clear();
  // The corners fill the four entries that the cache keeps for a surface. The intervals have to be
  // set before join_ends, which evaluates through source_surface.
  for (const double v : {range_v.low, range_v.high})
    for (const double u : {range_u.low, range_u.high})
      evaluations_.add({u, v}, HXL3_frustum::HXL3_parametric_surface_evaluator(app_pointer(), u, v));
  join_ends();
  read_discontinuities();
  note_other_source();
  return true;
}

// A surface is closed if two opposite edges coincide everywhere. At a pole or the tip of a lens, only the
// ends of the edges coincide.
void HXL3_para_surface::join_ends() {
  for (const bool is_u : {true, false}) {
    HXL3_parameter_interval& interval = is_u ? interval_u_ : interval_v_;
    if (interval.range().periodic || interval.range().length() <= 0.0) continue;
    const auto at_end = [&](double end, double part) {
      const HXL3_parameter_range &u = interval_u_.range(), &v = interval_v_.range();
      return source_surface(u.low + (is_u ? end : part) * u.length(),
                            v.low + (is_u ? part : end) * v.length(), HXL3_DS_UPPER, HXL3_DS_UPPER);
    };
    // The corners come first: they were just cached, and a mismatch there ends the test at once.
    // For v from 0 to 10, the edges are compared at v = 0, 10, 3 and 6.
    const double parts[] = {0.0, 1.0, 0.3, 0.6};
    if (!std::ranges::all_of(
            parts, [&](double part) { return coincident(at_end(0.0, part).point, at_end(1.0, part).point); }))
      continue;
    // The derivatives across the seam are taken inside the edges, since at a pole they can vanish.
    const HXL3_surface_evaluation low = at_end(0.0, 0.3), high = at_end(1.0, 0.3);
    interval.join_ends(is_u ? low.u : low.v, is_u ? high.u : high.v);
  }
}

void HXL3_para_surface::output_to_application() {
  HXL3_geometry::output_to_application();
  evaluations_.clear();
}

void HXL3_para_surface::read_discontinuities() {
  const auto discontinuities = HXL3_frustum::HXL3_psurf_discon_values(app_pointer());
  interval_u_.set_discontinuities(discontinuities.u);
  interval_v_.set_discontinuities(discontinuities.v);
}

void HXL3_para_surface::parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  u = interval_u_.range();
  v = interval_v_.range();
}

HXL3_surface_evaluation HXL3_para_surface::source_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                          HXL3_discontinuity_side side_v) const {
  const auto at_u = interval_u_.question_for(u, side_u), at_v = interval_v_.question_for(v, side_v);
  // A discontinuity in one direction is enough to bypass the cache.
  if (at_u.side != HXL3_DS_NO_DISCONTINUITY || at_v.side != HXL3_DS_NO_DISCONTINUITY)
    return HXL3_frustum::HXL3_psurf_discon_data(app_pointer(), at_u.discontinuity, at_v.discontinuity, at_u.t,
                                                at_v.t, at_u.side, at_v.side);
  if (const auto* known = evaluations_.find(
          {at_u.t, at_v.t}, {interval_u_.range().tolerance(), interval_v_.range().tolerance()}))
    return *known;
  return evaluations_.add({at_u.t, at_v.t},
                          HXL3_frustum::HXL3_parametric_surface_evaluator(app_pointer(), at_u.t, at_v.t));
}
