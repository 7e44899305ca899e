/*
 * Evaluates a curve or surface where a constraint ends on it, and reduces known geometry to a
 * point, line or plane at that place. The two evaluating functions start from the parameters that
 * the constraint holds for the geometry, and return none if it holds none or the tangent or normal
 * is lost there. HXL3_geometry_at_contact chooses by the letter: points, lines and planes need no
 * evaluation, curves and surfaces go through those functions.
 */
#include "closed_forms/contact.h"

#include "closed_forms/placing_cases.h"
#include "model/dimension_help_points.h"
#include "model/geometry.h"
#include "values/geo_3d.h"

namespace {

// The application may answer nonsense about some places.
std::optional<HXL3_ray_3d> if_finite(const HXL3_vec_3d& point, const HXL3_dir_3d& direction) {
  return std::isfinite(length(point)) ? std::optional(HXL3_ray_3d(point, direction)) : std::nullopt;
}

}  // namespace

std::optional<HXL3_ray_3d> HXL3_tangent_at_contact(const HXL3_fixed_constraint& to,
                                                   const HXL3_geometry* end) {
  const HXL3_geometry& curve = end ? *end : *to.fixed_geometry;
  const std::optional<double> t = to.help_parameter(curve);
  if (!t) return std::nullopt;
  const HXL3_curve_tangent at = evaluate_tangent(curve, *t);
  if (!at.is_defined()) return std::nullopt;
  return if_finite(at.point, at.tangent);
}

std::optional<HXL3_ray_3d> HXL3_normal_at_contact(const HXL3_fixed_constraint& to, const HXL3_geometry* end) {
  const HXL3_geometry& surface = end ? *end : *to.fixed_geometry;
  if (surface.solving_kind() == HXL3_g_node_type::sweep_surface) {
    const std::optional<double> t = to.help_parameter(surface);
    const HXL3_swp_3d sweep(surface);
    HXL3_curve_tangent at;
    if (!t || !sweep.profile_tangent(at, *t)) return std::nullopt;
    HXL3_help_point place(surface);
    HXL3_help_point_location(surface, *to.dimension, place);
    // The parameter tells which ruling is touched, and the help point how far along it; projecting
    // takes away what that lies beside the ruling.
    return if_finite(sweep.ruling(*t).project(place.point()), unit(cross(at.tangent, sweep.direction)));
  }
  double u, v;
  if (!to.dimension->help_uv_parameters_for(surface, u, v)) return std::nullopt;
  const HXL3_surface_evaluation at = surface.evaluate_surface(u, v);
  // At the pole of a ball the derivative around the axis is zero. The mixed one still has its
  // direction there, so the normal isn't lost.
  const HXL3_vec_3d along_u = is_zero(at.u) ? at.uv : at.u, along_v = is_zero(at.v) ? at.uv : at.v;
  // Negated so that a length that isn't a number counts as lost, too.
  const auto is_lost = [](const HXL3_vec_3d& tangent) { return !(length(tangent) > HXL3_singular); };
  if (is_lost(along_u) || is_lost(along_v) || is_lost(cross(unit(along_u), unit(along_v))))
    return std::nullopt;
  HXL3_help_point place(surface);
  place.set_uv(u, v);
  return if_finite(at.point, surface.surface_normal(place));
}

char HXL3_contact_letter(const HXL3_fixed_constraint& to) {
  if (to.type_class() == HXL3_ANGLE_LIKE || to.fixed_kind() != HXL3_g_node_type::circle)
    return HXL3_letter_of(to);
  return to.type != HXL3_COINCIDENT && to.fixed_side_given() ? 'C' : '?';
}

HXL3_geometry_at_contact::HXL3_geometry_at_contact(const HXL3_fixed_constraint& to, const HXL3_vec_3d& now) {
  const char letter = HXL3_contact_letter(to);
  std::optional<HXL3_ray_3d> found;
  switch (letter) {
    case 'P': found = HXL3_ray_3d(to.point(), {}); break;
    case 'L': found = HXL3_ray_3d(to.ray().project(now), to.ray().direction); break;
    case 'C': found = HXL3_tangent_at_contact(to); break;
    case 'F': found = HXL3_ray_3d(to.plane().project(now), to.plane().normal); break;
    default: found = HXL3_normal_at_contact(to); break;
  }
  if (!found) return;
  // The contact may slide along the direction of the fixed geometry, so it is put beside `now`.
  if (letter == 'W') found->point = HXL3_ray_3d(found->point, to.fixed_geometry->direction()).project(now);
  point = found->point;
  direction = found->direction;
  shape = letter == 'P' ? form::point : letter == 'L' || letter == 'C' ? form::line : form::plane;
}

HXL3_dir_3d HXL3_turn_across(const HXL3_dir_3d& axis, const HXL3_dir_3d& direction) {
  // Across (0, 0, 1) the direction (0.6, 0, 0.8) first gives (0, 0.6, 0), then (0.6, 0, 0), and so
  // (1, 0, 0).
  return parallel(axis, direction) ? any_perpendicular(axis) : unit(cross(cross(axis, direction), axis));
}
