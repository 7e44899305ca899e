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

// Whether the present geometry meets a dimension.

namespace {

using std::numbers::pi;

double angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  double angle = 0.0;
  HXL3_angle_between(g1, g2, angle);
  return angle;
}

// A point, line or plane.
bool is_even(const HXL3_geometry& g) { return !g.has_radius() && g.n_parameters() == 0; }

// By constraints between them or with a third geometry. Both may be its images in one mirror.
bool share_axis(const HXL3_g_node& a, const HXL3_g_node& b) {
  using partner = std::pair<const HXL3_g_node*, const HXL3_g_node*>;  // with the mirror between
  const auto with_partners = [](const HXL3_g_node& node) {
    std::vector<partner> found{{&node, nullptr}};
    for (const HXL3_h_node& half : node.h_nodes)
      if (half.d_node().brings_axes_together())
        found.emplace_back(half.partner()->owner(), nullptr);
      else if (const HXL3_g_node* mirror = half.d_node().symmetry_plane())
        found.emplace_back(half.partner()->owner(), mirror);
    return found;
  };
  const auto of_a = with_partners(a), of_b = with_partners(b);
  return std::ranges::find_first_of(of_a, of_b) != of_a.end();
}

double height_above(const HXL3_geometry& plane, const HXL3_vec_3d& point) {
  return distance(point, plane.closest_point_to(point));
}

}  // namespace

// --- Sides and senses at the places where the dimension ends ---

bool HXL3_d_node::sense_ok() const {
  if (!has_surface_orientation()) return true;
  const HXL3_surface_orientation asked = dimension_data()->surface_orientation();  // of the given ends
  if (!asked) return true;
  double expected;
  stated_value(expected);
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  const end_places places(*this, g1, g2, &expected);
  const double cosine =
      dot(g1.geometry->surface_normal(places.first), g2.geometry->surface_normal(places.second));
  if (HXL3_is_zero_angle(cosine)) return false;
  return asked == (cosine > 0.0 ? HXL3_SURFACE_ORIENTATION_ALIGN : HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
}

bool HXL3_d_node::sides_ok() const {
  if (!is_dimension(HXL3_DISTANCE) || !dimension_data()) return true;
  const HXL3_g_node &end1 = *g_node_1(), &end2 = *g_node_2();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  const auto side_of = [this](const HXL3_g_node& end, HXL3_side drawn) {
    const HXL3_half_space asked =
        end.geometry->is_surface() ? half_space_of(end) : HXL3_HALF_SPACE_NOT_SPECIFIED;
    if (asked || !end.geometry->is_plane() || HXL3_is_assumed(drawn) || drawn == HXL3_side::none)
      return asked;
    return HXL3_is_positive(drawn) ? HXL3_HALF_SPACE_POSITIVE : HXL3_HALF_SPACE_NEGATIVE;
  };
  // Who cuts into round geometry ends on the far side of its own: there only what is asked counts.
  const auto is_cut = [this](const HXL3_g_node& end) {
    return end.geometry->has_radius() && half_space_of(end) == HXL3_HALF_SPACE_NEGATIVE;
  };
  const HXL3_half_space side1 =
      side_of(end1, is_cut(end2) ? HXL3_side::none : dimension_data()->half_space_pair.end1);
  const HXL3_half_space side2 =
      side_of(end2, is_cut(end1) ? HXL3_side::none : dimension_data()->half_space_pair.end2);
  if (!side1 && !side2) return true;

  const auto is_beyond = [](HXL3_half_space asked, double ahead) {
    return asked && !HXL3_is_zero_length(ahead) && (ahead > 0.0) != (asked == HXL3_HALF_SPACE_POSITIVE);
  };
  const auto are_kept = [&](const HXL3_vec_3d& offset, const HXL3_dir_3d& normal1,
                            const HXL3_dir_3d& normal2) {
    return !is_beyond(side1, dot(offset, normal1)) && !is_beyond(side2, -dot(offset, normal2));
  };
  if (is_even(g1) && is_even(g2)) {  // then any places tell
    if (!are_kept(g2.position() - g1.position(), g1.direction(), g2.direction())) return false;
  } else {
    const end_places places(*this, end1, end2);
    if (!are_kept(places.second.point() - places.first.point(), g1.surface_normal(places.first),
                  g2.surface_normal(places.second)))
      return false;
  }
  // Surfaces that touch have no sides there, but each in front of the other they face one another.
  if (!side1 || !side2) return true;
  const HXL3_surface_orientation facing = HXL3_tangency_side(g1, g2);
  return !facing || (side1 == side2) == (facing == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
}

bool HXL3_d_node::flat_side_ok() const {
  const HXL3_g_node* plane = common_plane();
  if (!plane || dimension_data()->flat_side == HXL3_flat_side::none) return true;
  const HXL3_flat_side now =
      HXL3_find_flat_side(*g_node_1()->geometry, *g_node_2()->geometry, plane->geometry->direction());
  return now == HXL3_flat_side::none || now == dimension_data()->flat_side;
}

bool HXL3_d_node::evaluated_axes_ok() const {
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  return is_dimension(HXL3_CONCENTRIC) ? HXL3_are_concentric(g1, g2) : HXL3_lies_on(g1, false, g2, false);
}

// --- The whole of it ---

bool HXL3_d_node::can_be_checked() const {
  if (!dimension_data()) return false;
  const auto is_sweep = [](const HXL3_g_node* g) { return g->type == HXL3_g_node_type::sweep_surface; };
  return !is_dimension(HXL3_COINCIDENT) || !is_sweep(g_node_1()) || !is_sweep(g_node_2());
}

// Sides in a plane turn with that. Revisions only grow, so their sum is the same where none has changed.
HXL3_d_node::situation HXL3_d_node::present_situation() const {
  const std::uint32_t revision1 = g_node_1()->geometry->revision(),
                      revision2 = g_node_2()->geometry->revision();
  const HXL3_dimension_data* data = joins_points() ? nullptr : dimension_data();  // of a copy, the original's
  if (!data) return {revision1, revision2};
  const HXL3_g_node* plane = data->flat_side != HXL3_flat_side::none ? common_plane() : nullptr;
  return {revision1, revision2 + (plane ? plane->geometry->revision() : 0), data->sides()};
}

// Unless it depends on more than that.
void HXL3_d_node::remember(bool is_met) const {
  const HXL3_dimension_data* const data = dimension_data();
  const auto depends_on_more = [&] {
    return data->angle_axis() || data->n_help_points() > 0 ||
           std::ranges::any_of(ends_,
                               [](const HXL3_g_node* end) { return end->geometry->n_parameters() > 0; });
  };
  if (!data || type_class() > HXL3_ANGLE_LIKE || variable_link || (!joins_points() && depends_on_more()))
    return;
  last_seen_ = present_situation();
  was_met_ = is_met;
}

void HXL3_d_node::mark_satisfied_by_ends() {
  if (dimension_data()->n_help_points() > 0) return;
  last_seen_ = present_situation();
  was_met_ = true;
}

// What it implies about directions isn't looked at.
bool HXL3_d_node::is_value_met() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (!can_be_checked()) return true;
  if (joins_points() && type_class() == HXL3_DISTANCE_LIKE) {
    double asked = 0.0;
    stated_value(asked);
    return HXL3_equal_lengths(distance(g1.geometry->position(), g2.geometry->position()), std::abs(asked));
  }
  if (!(is_angle_like() ? is_angle_met() : is_size_met(g1, g2))) return false;
  const bool has_open_value = variable_link && !variable_node()->is_determined;
  return has_open_value || (sense_ok() && sides_ok() && flat_side_ok() && directions_in_sense());
}

bool HXL3_d_node::is_satisfied() const {
  if (last_seen_ == present_situation()) return was_met_;
  const bool is_met = is_value_met() && directions_ok();
  if (!is_dimension(HXL3_TANGENT)) remember(is_met);  // which may touch elsewhere by now
  return is_met;
}

// About an axis an angle has a sense of turning. Else it is that of two directions, or of two lines.
bool HXL3_d_node::is_angle_met() const {
  double asked, measured;
  required_value(asked, false);
  measure(measured);
  const auto within = [](double angle, double half_period) {
    return HXL3_wrap_periodic(angle, -half_period, half_period, HXL3_angular_resolution());
  };
  if (is_planar_angle()) return HXL3_is_zero_angle(within(asked - measured, pi));
  if (turns_beyond_half()) return false;
  const double half_period = is_dimension(HXL3_ANGLE) ? pi : pi / 2.0;
  return HXL3_is_zero_angle(std::abs(within(asked, half_period)) - std::abs(within(measured, half_period)));
}

bool HXL3_d_node::is_size_met(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  if (const auto error = HXL3_dimension_type::of(dimension_type()).error) {
    double asked = 0.0;
    stated_value(asked);
    return HXL3_is_zero_length(error(g1, g2, asked));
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

  double asked = 0.0;
  stated_value(asked);
  double measured = 0.0;
  HXL3_help_point place1, place2;
  bool is_measured;
  if (is_radius_coincidence() || is_curved_coincidence()) {
    is_measured =
        radius_coincidence_ok() && HXL3_dimension_centre_distance(*dimension_data(), measured, g1, g2);
  } else {
    is_measured = HXL3_dimension_measured_distance(*dimension_data(), measured, g1, g2, position_code(),
                                                   &asked, &place1, &place2);
  }

  // A distance against the direction of measuring is still measured as one.
  const double error = std::min(std::abs(asked - measured), std::abs(std::abs(asked) - measured));
  if (!is_measured || !HXL3_is_zero_length(error)) return false;
  if (!is_dimension(HXL3_TANGENT)) return true;
  // Drawn on each other, surfaces touch, but curves only where they can't part.
  const bool can_part = g1.is_curve() && g2.is_curve() && HXL3_same_place(g1, g2) && !share_axis(end1, end2);
  return !can_part && HXL3_tangency_direction_test(g1, g2, place1, place2);
}

bool HXL3_d_node::directions_in_sense() const {
  const HXL3_alignment asked = dimension_data()->alignment();
  if (!asked || (!fixes_direction() && !implies_parallel())) return true;
  const bool is_aligned = HXL3_direction_cosine(*g_node_1()->geometry, *g_node_2()->geometry) > 0.0;
  return is_aligned == (asked == HXL3_ALIGNMENT_ALIGN);
}

// Axes that cross have the distance 0, like axes that coincide: only their directions tell them apart.
bool HXL3_d_node::directions_ok() const {
  if (joins_points()) return true;
  const HXL3_implied_directions implied = implied_directions();
  if (implied == HXL3_implied_directions::free) return true;
  const double angle = angle_between(*g_node_1()->geometry, *g_node_2()->geometry);
  const double from_parallel = std::min(angle, pi - angle);
  return HXL3_is_zero_angle(implied == HXL3_implied_directions::perpendicular ? pi / 2.0 - from_parallel
                                                                              : from_parallel);
}
