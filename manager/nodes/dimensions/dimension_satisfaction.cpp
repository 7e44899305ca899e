#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "foundation/parameter.h"
#include "foundation/tolerance.h"
#include "model/dimension_help_points.h"
#include "model/measure.h"
#include "model/relations.h"
#include "model/tangency.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"

// Whether the present geometry satisfies a dimension.

namespace {

using std::numbers::pi;

double angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  double angle = 0.0;
  HXL3_angle_between(g1, g2, angle);
  return angle;
}

// Points, lines and planes have neither a radius nor parameters.
bool is_linear(const HXL3_geometry& g) { return !g.has_radius() && g.n_parameters() == 0; }

// Whether constraints make the two concentric, directly or with a third geometry, or whether both are mirror
// images of the same geometry in the same plane.
bool share_axis(const HXL3_g_node& a, const HXL3_g_node& b) {
  // the other geometry, and the mirror plane of a symmetry
  using partner = std::pair<const HXL3_g_node*, const HXL3_g_node*>;
  const auto with_concentric = [](const HXL3_g_node& node) {
    std::vector<partner> found{{&node, nullptr}};
    for (const HXL3_h_node& half_edge : node.h_nodes)
      if (half_edge.d_node().brings_axes_together())
        found.emplace_back(half_edge.partner()->owner(), nullptr);
      else if (const HXL3_g_node* mirror = half_edge.d_node().symmetry_plane())
        found.emplace_back(half_edge.partner()->owner(), mirror);
    return found;
  };
  const auto around_a = with_concentric(a), around_b = with_concentric(b);
  return std::ranges::find_first_of(around_a, around_b) != around_a.end();
}

double height_above(const HXL3_geometry& plane, const HXL3_vec_3d& point) {
  return distance(point, plane.closest_point_to(point));
}

}  // namespace

// --- Sides and orientations at the help points ---

bool HXL3_d_node::sense_ok() const {
  if (!has_surface_orientation()) return true;
  // as specified by the application
  const HXL3_surface_orientation requested = dimension_data()->surface_orientation();
  if (!requested) return true;
  double expected;
  stated_value(expected);
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  const help_point_pair places(*this, g1, g2, &expected);
  const double cosine =
      dot(g1.geometry->surface_normal(places.first), g2.geometry->surface_normal(places.second));
  if (HXL3_is_zero_angle(cosine)) return false;
  return requested == (cosine > 0.0 ? HXL3_SURFACE_ORIENTATION_ALIGN : HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
}

bool HXL3_d_node::sides_ok() const {
  if (!is_dimension(HXL3_DISTANCE) || !dimension_data()) return true;
  const HXL3_g_node &end1 = *g_node_1(), &end2 = *g_node_2();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  const auto side_of = [this](const HXL3_g_node& end, HXL3_side drawn) {
    const HXL3_half_space requested =
        end.geometry->is_surface() ? half_space_of(end) : HXL3_HALF_SPACE_NOT_SPECIFIED;
    if (requested || !end.geometry->is_plane() || HXL3_is_assumed(drawn) || drawn == HXL3_side::none)
      return requested;
    return HXL3_is_positive(drawn) ? HXL3_HALF_SPACE_POSITIVE : HXL3_HALF_SPACE_NEGATIVE;
  };
  // If the negative side of round geometry is specified, the other end may intersect it, and lie on the far
  // side of its own surface. Then only specified sides of the other end count.
  const auto is_intersected = [this](const HXL3_g_node& end) {
    return end.geometry->has_radius() && half_space_of(end) == HXL3_HALF_SPACE_NEGATIVE;
  };
  const HXL3_half_space side1 =
      side_of(end1, is_intersected(end2) ? HXL3_side::none : dimension_data()->half_space_pair.end1);
  const HXL3_half_space side2 =
      side_of(end2, is_intersected(end1) ? HXL3_side::none : dimension_data()->half_space_pair.end2);
  if (!side1 && !side2) return true;

  const auto is_beyond = [](HXL3_half_space requested, double ahead) {
    return requested && !HXL3_is_zero_length(ahead) &&
           (ahead > 0.0) != (requested == HXL3_HALF_SPACE_POSITIVE);
  };
  const auto are_kept = [&](const HXL3_vec_3d& offset, const HXL3_dir_3d& normal1,
                            const HXL3_dir_3d& normal2) {
    return !is_beyond(side1, dot(offset, normal1)) && !is_beyond(side2, -dot(offset, normal2));
  };
  if (is_linear(g1) && is_linear(g2)) {  // any two points show the side
    if (!are_kept(g2.position() - g1.position(), g1.direction(), g2.direction())) return false;
  } else {
    const help_point_pair places(*this, end1, end2);
    if (!are_kept(places.second.point() - places.first.point(), g1.surface_normal(places.first),
                  g2.surface_normal(places.second)))
      return false;
  }
  // The sides can't be seen where surfaces touch. But two surfaces on the same side of each other must face
  // each other.
  if (!side1 || !side2) return true;
  const HXL3_surface_orientation facing = HXL3_tangency_side(g1, g2);
  return !facing || (side1 == side2) == (facing == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
}

bool HXL3_d_node::flat_side_ok() const {
  const HXL3_g_node* plane = common_plane();
  if (!plane || dimension_data()->flat_side == HXL3_flat_side::none) return true;
  const HXL3_flat_side now = HXL3_find_flat_side(*g_node_1()->geometry, *g_node_2()->geometry,
                                                 plane->geometry->direction(), g_node_2()->is_fixed());
  return now == HXL3_flat_side::none || now == dimension_data()->flat_side;
}

bool HXL3_d_node::evaluated_axes_ok() const {
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  return is_dimension(HXL3_CONCENTRIC) ? HXL3_are_concentric(g1, g2) : HXL3_lies_on(g1, false, g2, false);
}

// --- Satisfaction ---

bool HXL3_d_node::can_be_checked() const {
  if (!dimension_data()) return false;
  const auto is_sweep = [](const HXL3_g_node* g) { return g->type == HXL3_g_node_type::sweep_surface; };
  return !is_dimension(HXL3_COINCIDENT) || !is_sweep(g_node_1()) || !is_sweep(g_node_2());
}

// The revision of the common plane counts too, since sides in a plane rotate with it. Revisions only
// increase, so their sum is unchanged only if both are.
HXL3_d_node::checked_state HXL3_d_node::present_state() const {
  const std::uint32_t revision1 = g_node_1()->geometry->revision(),
                      revision2 = g_node_2()->geometry->revision();
  // a copy uses the data of its original
  const HXL3_dimension_data* data = joins_points() ? nullptr : dimension_data();
  if (!data) return {revision1, revision2};
  const HXL3_g_node* plane = data->flat_side != HXL3_flat_side::none ? common_plane() : nullptr;
  return {revision1, revision2 + (plane ? plane->geometry->revision() : 0), data->sides()};
}

// Stores the result of a check, unless the dimension depends on more than the positions of its ends.
void HXL3_d_node::store_result(bool result) const {
  const HXL3_dimension_data* const data = dimension_data();
  const auto depends_on_more = [&] {
    return data->angle_axis() || data->n_help_points() > 0 ||
           std::ranges::any_of(ends_,
                               [](const HXL3_g_node* end) { return end->geometry->n_parameters() > 0; });
  };
  if (!data || type_class() > HXL3_ANGLE_LIKE || variable_link || (!joins_points() && depends_on_more()))
    return;
  checked_state_ = present_state();
  last_result_ = result;
}

void HXL3_d_node::mark_satisfied_by_ends() {
  if (dimension_data()->n_help_points() > 0) return;
  checked_state_ = present_state();
  last_result_ = true;
}

// Checks everything except implied relations between the directions.
bool HXL3_d_node::is_value_satisfied() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (!can_be_checked()) return true;
  if (joins_points() && type_class() == HXL3_DISTANCE_LIKE) {
    double target = 0.0;
    stated_value(target);
    return HXL3_equal_lengths(distance(g1.geometry->position(), g2.geometry->position()), std::abs(target));
  }
  if (!(is_angle_like() ? is_angle_satisfied() : is_distance_satisfied(g1, g2))) return false;
  const bool has_free_value = variable_link && !variable_node()->is_determined;
  return has_free_value || is_on_its_sides();
}

bool HXL3_d_node::is_on_its_sides() const {
  return sense_ok() && sides_ok() && flat_side_ok() && directions_in_sense();
}

bool HXL3_d_node::is_satisfied() const {
  if (checked_state_ == present_state()) return last_result_;
  const bool result = is_value_satisfied() && directions_ok();
  if (!is_dimension(HXL3_TANGENT)) store_result(result);  // its contact can move to another place
  return result;
}

// An angle about an axis is directed. Any other angle is between two directions, or between two undirected
// lines.
bool HXL3_d_node::is_angle_satisfied() const {
  double target, measured;
  required_value(target, false);
  measure(measured);
  const auto within = [](double angle, double half_period) {
    return HXL3_wrap_periodic(angle, -half_period, half_period, HXL3_angular_resolution());
  };
  if (is_planar_angle()) return HXL3_is_zero_angle(within(target - measured, pi));
  if (turns_beyond_half()) return false;
  const double half_period = is_dimension(HXL3_ANGLE) ? pi : pi / 2.0;
  return HXL3_is_zero_angle(std::abs(within(target, half_period)) - std::abs(within(measured, half_period)));
}

bool HXL3_d_node::is_distance_satisfied(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  if (const auto error = HXL3_dimension_type::of(dimension_type()).error) {
    double target = 0.0;
    stated_value(target);
    return HXL3_is_zero_length(error(g1, g2, target));
  }
  if (type_class() != HXL3_DISTANCE_LIKE) return true;
  if (joins_evaluated_axes()) return evaluated_axes_ok();
  if (is_circle_on_plane_or_sphere()) {
    const bool is_plane_first = g1.is_plane();
    if (is_plane_first || g2.is_plane())
      return HXL3_is_zero_length(
          height_above(is_plane_first ? g1 : g2, (is_plane_first ? g2 : g1).position()));
    return HXL3_is_zero_length(circle_on_plane_or_sphere_distance());
  }

  double target = 0.0;
  stated_value(target);
  double measured = 0.0;
  HXL3_help_point place1, place2;
  bool is_measured;
  if (is_radius_coincidence() || is_curved_coincidence()) {
    is_measured =
        radius_coincidence_ok() && HXL3_dimension_centre_distance(*dimension_data(), measured, g1, g2);
  } else {
    is_measured = HXL3_dimension_measured_distance(*dimension_data(), measured, g1, g2, position_code(),
                                                   &target, &place1, &place2);
  }

  // The measured distance is negative if the geometry lies on the opposite side.
  const double error = std::min(std::abs(target - measured), std::abs(std::abs(target) - measured));
  if (!is_measured || !HXL3_is_zero_length(error)) return false;
  if (!is_dimension(HXL3_TANGENT)) return true;
  // Identical surfaces are tangent. Identical curves only count as tangent if other constraints make them
  // concentric.
  const bool can_part = g1.is_curve() && g2.is_curve() && HXL3_same_place(g1, g2) && !share_axis(end1, end2);
  return !can_part && HXL3_tangency_direction_test(g1, g2, place1, place2);
}

bool HXL3_d_node::directions_in_sense() const {
  const HXL3_alignment requested = dimension_data()->alignment();
  if (!requested || (!fixes_direction() && !implies_parallel())) return true;
  const bool is_aligned = HXL3_direction_cosine(*g_node_1()->geometry, *g_node_2()->geometry) > 0.0;
  return is_aligned == (requested == HXL3_ALIGNMENT_ALIGN);
}

// Intersecting axes have the distance 0, like coincident axes. Only their directions differ.
bool HXL3_d_node::directions_ok() const {
  if (joins_points()) return true;
  const HXL3_implied_directions implied = implied_directions();
  if (implied == HXL3_implied_directions::free) return true;
  const double angle = angle_between(*g_node_1()->geometry, *g_node_2()->geometry);
  const double from_parallel = std::min(angle, pi - angle);
  return HXL3_is_zero_angle(implied == HXL3_implied_directions::perpendicular ? pi / 2.0 - from_parallel
                                                                              : from_parallel);
}
