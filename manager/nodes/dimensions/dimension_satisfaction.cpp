#include <algorithm>
#include <cmath>
#include <numbers>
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

double linear_resolution() { return HXL3_linear_resolution(); }
double angular_resolution() { return HXL3_angular_resolution(); }

double angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  double angle = 0.0;
  HXL3_angle_between(g1, g2, angle);
  return angle;
}

// A point, line or plane.
bool is_even(const HXL3_geometry& g) { return !g.has_radius() && g.n_parameters() == 0; }

// By constraints between them, or with a third.
bool share_axis(const HXL3_g_node& a, const HXL3_g_node& b) {
  const auto with_concentric = [](const HXL3_g_node& node) {
    std::vector<const HXL3_g_node*> found{&node};
    for (const HXL3_h_node& half : node.h_nodes)
      if (half.d_node().is_concentric()) found.push_back(half.partner()->owner());
    return found;
  };
  const auto of_a = with_concentric(a), of_b = with_concentric(b);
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
  const HXL3_g_node &g1 = *given_g_node_1(), &g2 = *given_g_node_2();
  const end_places places(*this, g1, g2, &expected);
  const double cosine =
      dot(g1.geometry->surface_normal(places.first), g2.geometry->surface_normal(places.second));
  if (HXL3_is_zero_angle(cosine)) return false;
  return asked == (cosine > 0.0 ? HXL3_SURFACE_ORIENTATION_ALIGN : HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
}

bool HXL3_d_node::sides_ok() const {
  if (!is_dimension(HXL3_DISTANCE) || !dimension_data()) return true;
  const HXL3_g_node &end1 = *given_g_node_1(), &end2 = *given_g_node_2();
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
  const HXL3_flat_side now = HXL3_find_flat_side(*given_g_node_1()->geometry, *given_g_node_2()->geometry,
                                                 plane->geometry->direction());
  return now == HXL3_flat_side::none || now == dimension_data()->flat_side;
}

bool HXL3_d_node::evaluated_axes_ok() const {
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  return is_dimension(HXL3_CONCENTRIC) ? HXL3_are_concentric(g1, g2) : HXL3_lies_on(g1, false, g2, false);
}

// --- The whole of it ---

bool HXL3_d_node::can_be_checked() const {
  if (substitute || !dimension_data()) return false;
  const auto is_sweep = [](const HXL3_g_node* g) { return g->type == HXL3_g_node_type::sweep_surface; };
  return !is_dimension(HXL3_COINCIDENT) || !is_sweep(g_node_1()) || !is_sweep(g_node_2());
}

// Unless it depends on more than where these are.
void HXL3_d_node::remember_met(bool in_all) {
  const HXL3_g_node &g1 = *given_g_node_1(), &g2 = *given_g_node_2();
  if (&g1 != g_node_1() || &g2 != g_node_2() || !can_be_checked() || type_class() > HXL3_ANGLE_LIKE ||
      variable_link || angle_axis() || g1.geometry->n_parameters() > 0 || g2.geometry->n_parameters() > 0 ||
      data_->n_help_points() > 0)
    return;
  met_at_ = given_revisions();
  is_met_in_all_ = in_all;
}

HXL3_satisfaction HXL3_d_node::check_satisfied(HXL3_g_node* g1, HXL3_g_node* g2) const {
  if (!g1 || !g2) {
    g1 = g_node_1();
    g2 = g_node_2();
  }
  if (g1 == given_g_node_1() && g2 == given_g_node_2() && has_stayed_met())
    return HXL3_satisfaction::satisfied;
  if (!can_be_checked()) return HXL3_satisfaction::not_checkable;
  if (joins_points() && type_class() == HXL3_DISTANCE_LIKE)
    return HXL3_grade_error(
        distance(g1->geometry->position(), g2->geometry->position()) - std::abs(asked_between_ends()),
        linear_resolution());
  const auto is_related = [this](const HXL3_g_node& a, const HXL3_g_node& b) {
    return is_purely_angular() ? a.is_parallel(b) : HXL3_g_node::same_centre(a, b);
  };
  if (!is_related(*g1, *g_node_1()) && is_related(*g1, *g_node_2())) std::swap(g1, g2);

  // A redundant parallel constraint between two classes of directions holds in either sense.
  const bool joins_classes = is_dimension(HXL3_PARALLEL) && is_set_aside() && !g1->is_parallel(*g2);
  if (joins_classes && HXL3_directions_parallel(*g1->geometry, *g2->geometry))
    return HXL3_satisfaction::satisfied;

  const HXL3_satisfaction found = is_angle_like() ? check_angle(*g1, *g2) : check_size(*g1, *g2);
  const bool has_open_value = variable_link && !variable_node()->is_told;
  if (has_open_value || found == HXL3_satisfaction::violated) return found;
  const bool is_between_given = g1 == given_g_node_1() && g2 == given_g_node_2();
  const bool is_right_solution =
      (is_between_given ? sense_ok() && sides_ok() && flat_side_ok() : planes_on_sides(*g1, *g2)) &&
      directions_in_sense(*g1, *g2);
  return is_right_solution ? found : HXL3_satisfaction::violated;
}

bool HXL3_d_node::is_met_as_given() const {
  if (is_met_in_all_ && has_stayed_met()) return true;
  return check_satisfied(given_g_node_1(), given_g_node_2()) != HXL3_satisfaction::violated &&
         directions_ok();
}

HXL3_satisfaction HXL3_d_node::check_angle(const HXL3_g_node& g1, const HXL3_g_node& g2) const {
  double asked;
  required_value(asked, false);
  if (is_dimension(HXL3_ANGLE) && ends_reversed() != is_reversed_between(g1, g2)) asked += pi;
  const bool have_senses = is_dimension(HXL3_ANGLE) && are_senses_known(g1, g2);
  const double error = angle_error(asked, *g1.geometry, *g2.geometry, have_senses);
  return HXL3_grade_error(error, angular_resolution());
}

// About an axis an angle has a sense of turning. Else it is that of two directions, or, without their senses,
// of two lines.
double HXL3_d_node::angle_error(double asked, const HXL3_geometry& g1, const HXL3_geometry& g2,
                                bool have_senses) const {
  double measured;
  measure(measured, &g1, &g2);
  const auto within = [](double angle, double half_period) {
    return HXL3_wrap_periodic(angle, -half_period, half_period, angular_resolution());
  };
  if (is_planar_angle()) return within(asked - measured, pi);
  if (turns_beyond_half()) return pi;
  const double half_period = have_senses ? pi : pi / 2.0;
  return std::abs(within(asked, half_period)) - std::abs(within(measured, half_period));
}

// Where round geometry has left its end, its radius is taken into what is asked.
double HXL3_d_node::asked_between_ends() const {
  double asked;
  if (radius_end_moved())
    required_value(asked, false);
  else
    stated_value(asked);
  return asked;
}

HXL3_satisfaction HXL3_d_node::check_size(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const double tolerance = linear_resolution();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  if (const auto error = HXL3_dimension_type::of(dimension_type()).error) {
    double asked = 0.0;
    stated_value(asked);
    return HXL3_grade_error(error(g1, g2, asked), tolerance);
  }
  if (type_class() != HXL3_DISTANCE_LIKE) return HXL3_satisfaction::satisfied;
  if (joins_evaluated_axes())
    return evaluated_axes_ok() ? HXL3_satisfaction::satisfied : HXL3_satisfaction::violated;
  if (is_circle_on_plane_or_sphere()) {
    const bool is_plane_first = g1.is_plane();
    if (is_plane_first || g2.is_plane())
      return HXL3_grade_error(height_above(is_plane_first ? g1 : g2, (is_plane_first ? g2 : g1).position()),
                              tolerance);
    return HXL3_grade_error(circle_on_plane_or_sphere_distance(), tolerance);
  }

  // The given geometry is measured as it is, whatever has taken its place since.
  const bool is_between_given = &end1 == given_g_node_1() && &end2 == given_g_node_2();
  const bool has_moved = !is_between_given && radius_end_moved();
  double asked = asked_between_ends();
  if (is_between_given) stated_value(asked);
  double measured = 0.0;
  HXL3_help_point place1, place2;
  bool is_measured;
  if (is_radius_coincidence() || is_curved_coincidence() || has_moved) {
    // Radii don't matter, or have been taken into what is asked.
    is_measured =
        radius_coincidence_ok() && HXL3_dimension_centre_distance(*dimension_data(), measured, g1, g2);
  } else {
    is_measured = measure(measured, &g1, &g2, true, asked, &place1, &place2);
  }
  if (!is_measured) return HXL3_satisfaction::violated;

  // A distance against the direction of measuring is still measured as one.
  const double error = std::min(std::abs(asked - measured), std::abs(std::abs(asked) - measured));
  const HXL3_satisfaction found = HXL3_grade_error(error, tolerance);
  if (!is_dimension(HXL3_TANGENT) || has_moved || found == HXL3_satisfaction::violated) return found;
  // Drawn on each other, surfaces touch, but curves only where they can't part.
  const bool can_part = g1.is_curve() && g2.is_curve() && HXL3_same_place(g1, g2) && !share_axis(end1, end2);
  return !can_part && HXL3_tangency_direction_test(g1, g2, place1, place2) ? found
                                                                           : HXL3_satisfaction::violated;
}

// What has taken the place of a given end may look the other way, as long as no mark tells.
bool HXL3_d_node::are_senses_known(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const auto is_known = [](const HXL3_g_node& end, const HXL3_g_node* given) {
    return &end == given || end.geometry->geometry_mark() != 0;
  };
  return is_known(end1, given_g_node_1()) && is_known(end2, given_g_node_2());
}

bool HXL3_d_node::planes_on_sides(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const int code = half_space_code();
  if (code == 0) return true;
  const HXL3_geometry& plane = *(code <= 2 ? end1 : end2).geometry;
  const HXL3_geometry& other = *(code <= 2 ? end2 : end1).geometry;
  if (!plane.is_plane() || plane.geometry_mark() == 0) return true;

  double ahead = dot(plane.direction(), other.position() - plane.position());
  if (asked_between_ends() < -linear_resolution()) ahead = -ahead;
  const bool is_positive = code % 2 == 1;
  return (is_positive ? ahead : -ahead) > -linear_resolution();
}

bool HXL3_d_node::directions_in_sense(const HXL3_g_node& end1, const HXL3_g_node& end2) const {
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  const HXL3_alignment asked = dimension_data()->alignment();
  if (!asked || !are_senses_known(end1, end2)) return true;
  if (!fixes_direction() && !implies_parallel()) return true;
  const bool is_aligned = (HXL3_direction_cosine(g1, g2) > 0.0) != is_reversed_between(end1, end2);
  return is_aligned == (asked == HXL3_ALIGNMENT_ALIGN);
}

// Axes that cross have the distance 0, like axes that coincide: only their directions tell them apart.
bool HXL3_d_node::directions_ok() const {
  if (joins_points()) return true;
  const bool is_perpendicular = implies_perpendicular();
  if (!is_perpendicular && !implies_parallel()) return true;
  const double angle = angle_between(*given_g_node_1()->geometry, *given_g_node_2()->geometry);
  const double from_parallel = std::min(angle, pi - angle);
  return HXL3_is_zero_angle(is_perpendicular ? pi / 2.0 - from_parallel : from_parallel);
}
