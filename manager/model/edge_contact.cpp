/*
 * Decides whether a distance that ends at the edge of an open curve or surface points off that
 * edge. The end on the geometry comes from the help parameters of the dimension. The vector from
 * there to the other geometry is then compared with the derivative at that place. Without help
 * parameters the answer is no.
 */
#include "model/edge_contact.h"

#include "foundation/tolerance.h"
#include "model/dimension_data.h"
#include "model/geometry.h"

namespace {

bool is_beyond(double t, const HXL3_parameter_range& range, const HXL3_vec_3d& offset,
               const HXL3_vec_3d& tangent) {
  if (range.periodic) return false;
  // With a range from 0 to 10 and t = 10, an offset along the tangent leads beyond the edge, while
  // one against it leads back inside.
  const bool is_at_high = t > range.high - range.tolerance(), is_at_low = t < range.low + range.tolerance();
  const int ahead = HXL3_length_sign(dot(offset, unit(tangent)));
  return (is_at_high && ahead > 0) || (is_at_low && ahead < 0);
}

}  // namespace

bool HXL3_leads_beyond_edge(const HXL3_dimension_data& dimension, const HXL3_geometry& g,
                            const HXL3_geometry& other) {
  const bool is_point =
      other.solving_kind() == HXL3_g_node_type::point || other.solving_kind() == HXL3_g_node_type::sphere;
  if (dimension.type() != HXL3_DISTANCE || g.n_parameters() == 0 || (g.is_surface() && !is_point))
    return false;
  const auto offset_from = [&](const HXL3_vec_3d& here) {
    HXL3_help_point there(other);
    // The help point of the other geometry is preferred. Without one, the offset goes to the
    // closest point.
    if (other.n_parameters() == 0 || !dimension.copy_help_point_for(other, there))
      there.set_point(other.closest_point_to(here, !other.is_curve()));
    return there.point() - here;
  };

  double u = 0.0, v = 0.0;
  if (g.n_parameters() == 2) {
    if (!dimension.help_uv_parameters_for(g, u, v)) return false;
    HXL3_parameter_range range_u, range_v;
    g.parametric_surface_limits(range_u, range_v);
    const HXL3_surface_evaluation edge = g.evaluate_surface(u, v);
    const HXL3_vec_3d offset = offset_from(edge.point);
    return is_beyond(u, range_u, offset, edge.u) || is_beyond(v, range_v, offset, edge.v);
  }
  if (!dimension.help_parameters_for(g, u)) return false;
  const HXL3_curve_evaluation end = g.evaluate(u);
  HXL3_vec_3d offset = offset_from(end.point);
  if (g.is_surface()) offset -= dot(offset, g.direction()) * g.direction();  // a sweep is endless that way
  return is_beyond(u, g.parameter_limits(), offset, end.first);
}
