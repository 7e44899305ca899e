#include <algorithm>
#include <optional>

#include "foundation/tolerance.h"
#include "model/curve_contact.h"
#include "model/dimension_data.h"
#include "model/dimension_help_points.h"
#include "model/geometry.h"
#include "model/nearest_ends.h"
#include "model/tangency.h"
#include "values/pla_3d.h"

// A dimension has solutions on both sides of a plane, and with one axis passing another on either side. These
// functions read the side from the geometry at the start of an evaluation, unless the application specifies
// it.

namespace {

using kind = HXL3_g_node_type;

HXL3_side inferred_side(int sign) {
  return sign > 0 ? HXL3_side::inferred_positive : sign < 0 ? HXL3_side::inferred_negative : HXL3_side::none;
}

HXL3_side opposite(HXL3_side side) {
  return HXL3_is_positive(side) ? HXL3_side::inferred_negative : inferred_side(HXL3_is_negative(side));
}

bool is_point_like(const HXL3_geometry& g) {
  return g.solving_kind() == kind::point || g.solving_kind() == kind::sphere;
}

bool is_curve(const HXL3_geometry& g) {
  return g.solving_kind() == kind::parametric_curve || g.solving_kind() == kind::spline_curve;
}

// The side of a cylinder or sphere follows from the distance to its axis or centre, not from a tangent plane.
bool is_radial_surface(const HXL3_geometry& g) {
  return g.solving_kind() == kind::cylinder || g.solving_kind() == kind::sphere;
}

bool has_tangent_plane(const HXL3_geometry& g) { return g.is_surface() && !is_radial_surface(g); }

// --- Position and direction of an end ---

HXL3_vec_3d reference_point(const HXL3_dimension_data& dimension, const HXL3_geometry& g) {
  const HXL3_dd_help_point* place = dimension.help_point_for(g);
  if (!place || g.n_parameters() == 0) return g.position();
  const HXL3_surface_parameters at = place->uv_parameters();
  return place->has_uv() ? g.evaluate_surface(at.u, at.v).point : g.evaluate(at.u).point;
}

std::optional<HXL3_pla_3d> reference_plane(const HXL3_dimension_data& dimension, const HXL3_geometry& g) {
  if (g.is_plane() || g.solving_kind() == kind::circle) return HXL3_pla_3d(g);
  const HXL3_dd_help_point* place = dimension.help_point_for(g);
  if (!place || !has_tangent_plane(g)) return std::nullopt;

  HXL3_vec_3d point, normal;
  if (place->has_uv()) {
    const HXL3_surface_evaluation at = g.evaluate_surface(place->uv_parameters().u, place->uv_parameters().v);
    point = at.point;
    normal = cross(at.u, at.v);
    if (is_zero(at.u) != is_zero(at.v)) {  // at a pole, one of the derivatives vanishes
      HXL3_help_point there(g);
      place->copy_to_help_point(there);
      normal = g.surface_normal(there);
    }
  } else {
    const HXL3_curve_evaluation profile = g.evaluate(place->parameter());
    point = profile.point;
    normal = cross(profile.first, g.direction());
  }
  if (length(normal) < HXL3_current_globals().numeric_length_tolerance) return std::nullopt;
  return HXL3_pla_3d(point, unit(normal));
}

std::optional<HXL3_ray_3d> reference_line(const HXL3_dimension_data& dimension, const HXL3_geometry& g) {
  if (!is_curve(g)) return HXL3_ray_3d(g);
  const HXL3_dd_help_point* place = dimension.help_point_for(g);
  if (!place) return std::nullopt;
  const HXL3_curve_evaluation at = g.evaluate(place->parameter());
  return HXL3_ray_3d(at.point, unit(at.first));
}

HXL3_side side_towards(const HXL3_dimension_data& dimension, const std::optional<HXL3_pla_3d>& plane,
                       const HXL3_geometry& other) {
  if (!plane) return HXL3_side::none;
  return inferred_side(HXL3_length_sign(plane->height_of(reference_point(dimension, other))));
}

// --- Sides ---

HXL3_side end_side(const HXL3_dimension_data& dimension, const HXL3_geometry& g, const HXL3_geometry& other) {
  const HXL3_half_space given =
      dimension.type() == HXL3_DISTANCE ? dimension.half_space(g) : HXL3_HALF_SPACE_NOT_SPECIFIED;
  return given ? static_cast<HXL3_side>(given)
               : side_towards(dimension, reference_plane(dimension, g), other);
}

// If two planes aren't parallel, the reference point of each may lie on a side of the other that doesn't
// match. So the offset is projected on the mean of both normals, which doesn't depend on their order.
HXL3_half_space_pair sides_of_planes(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2) {
  const HXL3_half_space_pair sides{end_side(dimension, g1, g2), end_side(dimension, g2, g1)};
  if (HXL3_is_given(sides.end1) || HXL3_is_given(sides.end2)) return sides;
  const bool are_opposite = dimension.are_opposite(g1, g2);
  const HXL3_vec_3d offset = reference_point(dimension, g2) - reference_point(dimension, g1);
  const HXL3_side side =
      inferred_side(HXL3_length_sign(dot(offset, g1.direction() + oriented(are_opposite, g2.direction()))));
  return {side, are_opposite ? side : opposite(side)};
}

// The side on which the first of two skew lines passes the second.
HXL3_side passing_side(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                       const HXL3_geometry& g2) {
  const std::optional<HXL3_ray_3d> line1 = reference_line(dimension, g1);
  const std::optional<HXL3_ray_3d> line2 = reference_line(dimension, g2);
  if (!line1 || !line2 || parallel(line1->direction, line2->direction)) return HXL3_side::none;
  return inferred_side(HXL3_length_sign(line1->signed_distance_to_line(*line2)));
}

HXL3_alignment_value surface_alignment(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                       const HXL3_geometry& g2) {
  const std::int32_t type = dimension.type();
  if (dimension.type_class() != HXL3_DISTANCE_LIKE || type == HXL3_CONCENTRIC || !g1.is_surface() ||
      !g2.is_surface())
    return HXL3_side::none;
  const bool is_radial1 = is_radial_surface(g1), is_radial2 = is_radial_surface(g2);
  const bool is_coincident = type == HXL3_COINCIDENT;
  const bool are_sweeps =
      g1.solving_kind() == kind::sweep_surface && g2.solving_kind() == kind::sweep_surface;
  if (is_coincident && (is_radial1 || is_radial2 || are_sweeps)) return HXL3_side::none;
  if (type == HXL3_DISTANCE && is_radial1 && is_radial2) return HXL3_side::none;

  const std::optional<HXL3_pla_3d> plane1 = reference_plane(dimension, g1),
                                   plane2 = reference_plane(dimension, g2);
  if ((!is_radial1 && !plane1) || (!is_radial2 && !plane2)) return HXL3_side::none;
  if (const HXL3_surface_orientation given = dimension.surface_orientation())
    return static_cast<HXL3_side>(given);

  if (plane1 && plane2) {
    const double cosine = dot(plane1->normal, plane2->normal);
    return HXL3_is_zero_angle(cosine) ? HXL3_side::none : inferred_side(cosine > 0.0 ? 1 : -1);
  }
  if (plane1) return opposite(side_towards(dimension, plane1, g2));
  if (plane2) return opposite(side_towards(dimension, plane2, g1));
  // Aligned if one contains the other, opposite if they are side by side.
  HXL3_vec_3d centre1, centre2;
  HXL3_closest_points(centre1, centre2, g1, g2, true, true);
  const double between_centres = distance(centre1, centre2);
  const int sign1 = HXL3_length_sign(between_centres - g1.radius());
  const int sign2 = HXL3_length_sign(between_centres - g2.radius());
  return sign1 == sign2 ? inferred_side(-sign1) : HXL3_side::none;
}

}  // namespace

bool HXL3_dimension_data::are_opposite(const HXL3_geometry& plane1, const HXL3_geometry& plane2) const {
  return alignment() ? alignment() == HXL3_ALIGNMENT_ANTI_ALIGN
                     : dot(plane1.direction(), plane2.direction()) <= HXL3_angular_resolution();
}

HXL3_half_space_pair HXL3_dimension_half_spaces(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2) {
  if (dimension.type_class() != HXL3_DISTANCE_LIKE) return {};
  // Coincident geometry without radii has no side.
  const bool lies_together = dimension.type() == HXL3_COINCIDENT || dimension.type() == HXL3_CONCENTRIC;
  if (lies_together && !g1.has_radius() && !g2.has_radius()) return {};
  if (has_tangent_plane(g1) && g2.solving_kind() == kind::sweep_surface &&
      dimension.type() == HXL3_COINCIDENT)
    return {};
  if (dimension.type() == HXL3_DISTANCE && g1.is_plane() && g2.is_plane())
    return sides_of_planes(dimension, g1, g2);
  if (has_tangent_plane(g1) || has_tangent_plane(g2))
    return {end_side(dimension, g1, g2), end_side(dimension, g2, g1)};
  if (is_point_like(g1) || is_point_like(g2)) return {};
  const HXL3_side side = passing_side(dimension, g1, g2);
  return {side, side};
}

HXL3_flat_side HXL3_find_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                   const HXL3_dir_3d& normal, bool is_second_fixed) {
  const HXL3_vec_3d offset = g2.position() - g1.position();
  const bool is_first_line = g1.solving_kind() == kind::line,
             is_second_line = g2.solving_kind() == kind::line;
  if (is_first_line || is_second_line) {
    HXL3_dir_3d along = (is_first_line ? g1 : g2).direction();
    // If the lines aren't parallel yet, the side depends on the point at which it is read: that of the free
    // line, along the direction of the fixed one.
    if (is_first_line && is_second_line && is_second_fixed)
      along = oriented(dot(along, g2.direction()) < 0.0, g2.direction());
    const int sign = HXL3_length_sign(dot(is_first_line ? offset : -offset, cross(normal, along)));
    return sign > 0 ? HXL3_flat_side::left : sign < 0 ? HXL3_flat_side::right : HXL3_flat_side::none;
  }
  if (g1.solving_kind() != kind::circle || g2.solving_kind() != kind::circle) return HXL3_flat_side::none;
  const bool is_beside =
      length(offset) > std::max(g1.radius(), g2.radius()) || HXL3_equal_lengths(g1.radius(), g2.radius());
  return is_beside ? HXL3_flat_side::beside : HXL3_flat_side::within;
}

void HXL3_dimension_data::update_flat_side(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                           const HXL3_dir_3d& normal, bool is_second_fixed) {
  const HXL3_flat_side now = HXL3_find_flat_side(g1, g2, normal, is_second_fixed);
  if (now != HXL3_flat_side::none) flat_side = now;  // geometry on the line keeps its last side
}

namespace {

// Geometry in the plane keeps its last side.
void keep_side(HXL3_side& now, HXL3_side before, const HXL3_geometry& of) {
  if (of.is_plane() && now == HXL3_side::none && !HXL3_is_assumed(before)) now = before;
}

}  // namespace

// At the application's help points, two curves may intersect instead of touching. The evaluation would then
// move the curves until they touch there. A contact elsewhere is a better start.
void HXL3_dimension_data::start_at_curve_contact(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  HXL3_help_point place1(g1), place2(g2);
  HXL3_help_point_location(g1, *this, place1);
  HXL3_help_point_location(g2, *this, place2);
  if (HXL3_find_curve_contact(g1, place1, g2, place2) || !HXL3_find_any_curve_contact(g1, place1, g2, place2))
    return;
  if (HXL3_dd_help_point* end = help_point_for(g1); end && end->has_parameter()) end->start_at(place1);
  if (HXL3_dd_help_point* end = help_point_for(g2); end && end->has_parameter()) end->start_at(place2);
}

void HXL3_dimension_data::start_at_contact(const HXL3_vec_3d& point, const HXL3_geometry& g1,
                                           const HXL3_geometry& g2) {
  contact = std::nullopt;
  for (const HXL3_geometry* end : {&g1, &g2}) {
    HXL3_help_point there(*end);
    there.set_point(point);
    set_help_parameters_for(*end, there);
  }
  alignment_value = surface_alignment(*this, g1, g2);
  store_position_code(g1, g2, true);
}

void HXL3_dimension_data::update(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (n_help_points() > 0) {
    reload_free_help_points();
    if (type() == HXL3_TANGENT && !has_parameter_nodes && g1.is_curve() && g2.is_curve())
      start_at_curve_contact(g1, g2);
  }
  keeps_places = HXL3_has_given_extremum(*this, g1, g2);
  contact = type() == HXL3_TANGENT && !has_parameter_nodes ? HXL3_contact_of(*this, g1, g2) : std::nullopt;
  if (type() == HXL3_DISTANCE) sides_to_face = HXL3_find_sides_to_face(*this, g1, g2);
  if (n_help_points() > 0) HXL3_initialise_help_points(*this, g1, g2);

  const HXL3_half_space_pair before = half_space_pair;
  half_space_pair = HXL3_dimension_half_spaces(*this, g1, g2);
  if (type() == HXL3_DISTANCE) {
    keep_side(half_space_pair.end1, before.end1, g1);
    keep_side(half_space_pair.end2, before.end2, g2);
  }
  alignment_value = surface_alignment(*this, g1, g2);
}
