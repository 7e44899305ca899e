#include "numeric/geometry_eval_cache.h"

#include "numeric/body.h"
#include "values/cir_3d.h"

namespace {

bool has_closed_form(const HXL3_geometry& g) {
  return g.has_direction() || g.has_radius() || g.solving_kind() == HXL3_g_node_type::point;
}

}  // namespace

HXL3_geometry_eval_cache::HXL3_geometry_eval_cache(const HXL3_geometry& geometry)
    : direction(geometry.direction()), geometry_(&geometry) {
  if (has_closed_form(geometry) && kind() != HXL3_g_node_type::sweep_surface) point = geometry.position();
  if (geometry.has_radius()) radius = geometry.radius();
  if (kind() == HXL3_g_node_type::circle)
    across = {geometry.reference_direction(), unit(cross(direction, geometry.reference_direction()))};
  else
    complete_frame(direction, across[0], across[1]);
  start_point_ = point;
  start_direction_ = direction;
  start_across_ = across;
}

void HXL3_geometry_eval_cache::follow(const HXL3_body& carrier) {
  carrier_ = &carrier;
  point = carrier.move_point(start_point_);
  direction = {carrier.turn_vector(start_direction_), start_direction_.class_id};
  for (int i : {0, 1}) across[i] = {carrier.turn_vector(start_across_[i]), start_across_[i].class_id};
}

HXL3_curve_tangent HXL3_geometry_eval_cache::curve_at(double t, HXL3_discontinuity_side side) const {
  if (kind() == HXL3_g_node_type::circle)
    return evaluate_tangent(HXL3_cir_3d({point, direction}, radius, across[0], across[1]), t);
  HXL3_curve_tangent at = evaluate_tangent(*geometry_, t, side);
  if (!carrier_) return at;
  at.point = carrier_->move_point(at.point);
  for (HXL3_vec_3d* vector : {&at.first, &at.second, &at.tangent_change})
    *vector = carrier_->turn_vector(*vector);
  at.tangent = {carrier_->turn_vector(at.tangent), -1};
  return at;
}

HXL3_surface_evaluation HXL3_geometry_eval_cache::surface_at(double u, double v,
                                                             HXL3_discontinuity_side side_u,
                                                             HXL3_discontinuity_side side_v) const {
  HXL3_surface_evaluation at = geometry_->evaluate_surface(u, v, side_u, side_v);
  if (!carrier_) return at;
  at.point = carrier_->move_point(at.point);
  for (HXL3_vec_3d* vector : {&at.u, &at.v, &at.uu, &at.uv, &at.vv}) *vector = carrier_->turn_vector(*vector);
  return at;
}
