/*
 * Gives the place of a geometry while its body moves, without changing the geometry. The
 * constructor copies direction, point and frame and keeps them as the start; following a body
 * computes the present ones from that start. Circles are evaluated from these present fields,
 * while other curves and surfaces are evaluated where the geometry stood at the start and the
 * result is then moved by the carrier. The carrier is kept as a pointer, so it must outlive the
 * evaluations.
 */
#include "numeric/geometry_eval_cache.h"

#include <algorithm>

#include "nodes/node_lists.h"
#include "numeric/body.h"
#include "values/cir_3d.h"
#include "values/swp_3d.h"

namespace {

std::array<HXL3_dir_3d, 2> across_to(const HXL3_dir_3d& direction) {
  std::array<HXL3_dir_3d, 2> across;
  if (const HXL3_main_axes& axes = HXL3_current_graph().reference_axes; axes.are_known()) {
    across[0] = axes.perpendicular_to(direction);
    across[1] = unit(cross(direction, across[0]));
  } else {
    complete_frame(direction, across[0], across[1]);
  }
  return across;
}

}  // namespace

HXL3_geometry_eval_cache::HXL3_geometry_eval_cache(const HXL3_geometry& geometry)
    : direction(geometry.direction()), point(geometry.position()), geometry_(&geometry) {
  if (geometry.has_radius()) radius = geometry.radius();
  switch (geometry.declared_kind()) {
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::ellipse: set_frame(geometry.reference_direction()); break;
    case HXL3_g_node_type::sweep_surface:
      // The first direction is normal to the plane through the axis direction and the offset of
      // the point. With direction z and an offset along x it is z × x = y, and the second becomes
      // z × y = -x, which lies in that plane.
      set_frame(unit(cross(direction, point - HXL3_swp_3d(geometry).reference_point())));
      break;
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: {
      static const std::array of_all = across_to(HXL3_dir_3d());  // they have no direction of their own
      across = of_all;
      break;
    }
    default: across = across_to(direction);
  }
  start_point_ = point;
  start_direction_ = direction;
  start_across_ = across;
}

void HXL3_geometry_eval_cache::set_frame(const HXL3_dir_3d& first_across) {
  across = {first_across, unit(cross(direction, first_across))};
}

HXL3_vec_3d HXL3_geometry_eval_cache::apex_or_centre() const {
  const bool is_cone = geometry_->declared_kind() == HXL3_g_node_type::cone;
  // Uses the present point and direction, so the apex moves along with them: a point at the
  // origin, direction z and height 5 give (0, 0, -5).
  return is_cone ? point - geometry_->cone_height() * direction : point;
}

void HXL3_geometry_eval_cache::follow(const HXL3_body& carrier) {
  carrier_ = &carrier;
  // Always from the start values, never from the last place, so calling this again for each state
  // adds up no motion or rounding.
  point = carrier.move_point(start_point_);
  if (!carrier.can_turn()) return;
  direction = HXL3_dir_3d(carrier.turn_vector(start_direction_));
  for (int i : {0, 1}) across[i] = HXL3_dir_3d(carrier.turn_vector(start_across_[i]));
}

HXL3_curve_tangent HXL3_geometry_eval_cache::curve_at(double t, HXL3_discontinuity_side side) const {
  // The fields have followed the carrier already, so its motion must not be applied again here. A
  // changed radius counts at once.
  if (kind() == HXL3_g_node_type::circle) {
    const double least = 1e-3 * HXL3_linear_resolution();  // a circle without radius has no tangents
    const HXL3_cir_3d circle({point, direction}, std::max(radius, least), across[0], across[1]);
    return evaluate_tangent(circle, t);
  }
  HXL3_curve_tangent at = evaluate_tangent(*geometry_, t, side);
  if (!carrier_) return at;
  at.point = carrier_->move_point(at.point);
  // Derivatives are only turned; moving them like the point would add the shift of the body to
  // them.
  for (HXL3_vec_3d* vector : {&at.first, &at.second, &at.tangent_change})
    *vector = carrier_->turn_vector(*vector);
  at.tangent = HXL3_dir_3d(carrier_->turn_vector(at.tangent));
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
