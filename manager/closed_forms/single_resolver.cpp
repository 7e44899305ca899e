/*
 * Passes a list of constraints on to the resolver for the kind of geometry that moves. All three
 * questions of the list take the same path: an empty list is answered at once, otherwise the
 * solving kind selects the resolver, and a kind without one gets the answer that it can't be
 * placed.
 */
#include "closed_forms/single_resolver.h"

#include "model/geometry.h"
#include "nodes/g_node.h"

const HXL3_single_resolver* HXL3_single_resolver_for(HXL3_g_node_type solving_kind) {
  switch (solving_kind) {
    case HXL3_g_node_type::point: return HXL3_point_resolver();
    case HXL3_g_node_type::line: return HXL3_line_resolver();
    case HXL3_g_node_type::circle: return HXL3_circle_resolver();
    case HXL3_g_node_type::plane: return HXL3_plane_resolver();
    case HXL3_g_node_type::cylinder: return HXL3_cylinder_resolver();
    case HXL3_g_node_type::sphere: return HXL3_sphere_resolver();
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return HXL3_curve_resolver();
    case HXL3_g_node_type::sweep_surface: return HXL3_sweep_resolver();
    case HXL3_g_node_type::parametric_surface: return HXL3_surface_resolver();
    default: return nullptr;
  }
}

HXL3_freedom_status HXL3_fixed_constraint_list::freedom_status() {
  // Resolvers count on at least one constraint, so an empty list must not get to them.
  if (is_empty()) return {};
  const HXL3_single_resolver* resolver = HXL3_single_resolver_for(moving.solving_kind());
  return resolver ? resolver->freedom_status(*this) : HXL3_freedom_status().set(HXL3_UNKNOWN_CASE);
}

double HXL3_fixed_constraint_list::measure() {
  if (is_empty()) return HXL3_surely_placeable;
  const HXL3_single_resolver* resolver = HXL3_single_resolver_for(moving.solving_kind());
  // This is -3.0, below the limit of -2.5, so HXL3_measure_is_unsolvable holds for it.
  return resolver ? resolver->measure(*this) : HXL3_unplaceable_measure;
}

HXL3_closed_form HXL3_fixed_constraint_list::solve() {
  if (is_empty()) return HXL3_closed_form::placed;
  const HXL3_single_resolver* resolver = HXL3_single_resolver_for(moving.solving_kind());
  return resolver ? resolver->solve(*this) : HXL3_closed_form::unknown_case;
}

