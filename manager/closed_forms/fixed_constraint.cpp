/*
 * Turns one half-edge of the graph into a constraint as seen from the moving geometry, then
 * answers questions about it. The constructor first hands both geometries and the type to the
 * simpler constructor, whose defaults stand wherever the body sets nothing. Values are read last,
 * and the later questions work from the stored fields and the two geometries.
 */
#include "closed_forms/fixed_constraint.h"

#include "foundation/parameter.h"
#include "model/dimension_help_points.h"
#include "nodes/dimensions/d_node.h"

// --- From the graph ---

HXL3_fixed_constraint::HXL3_fixed_constraint(const HXL3_g_node& moving, const HXL3_h_node& half)
    : HXL3_fixed_constraint(*moving.geometry, *half.partner()->owner()->geometry,
                            half.d_node().dimension_type()) {
  HXL3_d_node& d = half.d_node();
  HXL3_g_node& known = *half.partner()->owner();

  dimension = d.dimension_data();
  order = known.sequence_number;
  freedoms = d.dof();
  fixed_is_end1 = half.partner() == &d.h_node_1();
  ends_fixed_or_in_one_set = d.is_between_fixed_or_set();
  // has_value keeps its default of true here, so a list that requires values still accepts the
  // constraint.
  if (type == HXL3_CONCENTRIC) return;  // without sides or a value

  alignment = d.alignment_code_for(known);
  if (known.type == HXL3_g_node_type::circle) second_alignment = d.centre_alignment_code_for(known);
  position_code = d.position_code();
  wall = d.wall_on(known);
  if (type == HXL3_ANGLE && d.angle_axis())
    direction = d.angle_axis()->geometry->direction();
  has_value = read_value(d);
}

bool HXL3_fixed_constraint::read_value(const HXL3_d_node& d) {
  if (!d.required_value(value, false)) return false;
  // An angle is the smaller one: resolvers that turn about an axis have its sense from the freedom status.
  if (d.is_angle_like()) value = HXL3_unsigned_angle(value);
  // The two values part only where an end is a circle: an alternate of -5 becomes 5, while value
  // keeps its sign.
  alternate_value = value;
  const auto is_circle = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::circle; };
  if (is_circle(d.g_node_1()) || is_circle(d.g_node_2())) {
    d.required_value(alternate_value, true);
    alternate_value = std::abs(alternate_value);  // a curve has no inside
  }
  return true;
}

// --- What is asked for ---

HXL3_g_node_type HXL3_fixed_constraint::fixed_kind() const { return fixed_geometry->solving_kind(); }

bool HXL3_fixed_constraint::is_coincidence_type() const {
  return type == HXL3_CONCENTRIC || type == HXL3_COINCIDENT;
}

bool HXL3_fixed_constraint::is_reference_coincidence() const {
  if (!is_coincidence_type()) return false;
  const HXL3_geometry &moving = *moving_geometry, &fixed = *fixed_geometry;
  const bool is_circle = moving.solving_kind() == HXL3_g_node_type::circle;
  // Known geometry with parameters counts only for a circle concentric to it.
  if (fixed.n_parameters() > 0) return is_circle && type != HXL3_COINCIDENT;
  if (type != HXL3_COINCIDENT) return true;
  // What lies on round geometry isn't in its centre.
  const bool is_ruling = moving.solving_kind() == HXL3_g_node_type::cylinder && fixed.is_plane();
  // A point on a plane passes, a point on a cylinder doesn't. A moving cylinder passes on a plane
  // in spite of its radius.
  return !fixed.has_radius() && (!moving.has_radius() || is_ruling);
}

// Needs dimension, which is null when the constraint was built from two bare geometries. The end
// must be one of the two geometries held here, as it is told apart by address.
std::optional<double> HXL3_fixed_constraint::help_parameter(const HXL3_geometry& end) const {
  if (end.solving_kind() != HXL3_g_node_type::circle) {
    double t;
    return dimension->help_parameters_for(end, t) ? std::optional(t) : std::nullopt;
  }
  const auto place_on = [this](const HXL3_geometry& g) {
    return HXL3_help_point(g, dimension->help_status(g) == HXL3_DIM_TO_CENTRE);
  };
  // Both places are set up even though one is asked for, because the update works on the pair.
  HXL3_help_point moving_place = place_on(*moving_geometry), fixed_place = place_on(*fixed_geometry);
  // The ends go in the order of the dimension, since position_code is stored in that order.
  if (fixed_is_end1)
    HXL3_update_help_points(*dimension, *fixed_geometry, *moving_geometry, position_code, fixed_place,
                            moving_place);
  else
    HXL3_update_help_points(*dimension, *moving_geometry, *fixed_geometry, position_code, moving_place,
                            fixed_place);
  return (&end == moving_geometry ? moving_place : fixed_place).parameter();
}
