#include "model/tangency.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/thresholds.h"
#include "model/dimension_data.h"
#include "model/geometry.h"
#include "model/relations.h"
#include "values/contact_search.h"

namespace {

using kind = HXL3_g_node_type;

bool is_searched(const HXL3_geometry& g) { return g.n_parameters() > 0 || g.solving_kind() == kind::circle; }

// Whether the geometries can't touch by a translation alone. A plane has to rotate until it is tangent to a
// cone. Two cones that open in similar directions have no common normal if the angle between their axes is
// less than the difference of their opening angles.
bool must_rotate(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const auto is_cone = [](const HXL3_geometry& g) { return g.declared_kind() == kind::cone; };
  if (!is_cone(g1) || !is_cone(g2)) return (is_cone(g1) && g2.is_plane()) || (is_cone(g2) && g1.is_plane());
  const double cosine_of_difference =
      g1.cone_cos_alpha() * g2.cone_cos_alpha() + g1.cone_sin_alpha() * g2.cone_sin_alpha();
  return dot(g1.direction(), g2.direction()) > cosine_of_difference;
}

// The distance to the position where a line or cylinder that is nearly parallel to a sweep lies along it. If
// this is closer than a contact at a single point, it is preferred. Infinite for other geometry.
double distance_to_lie_along(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (g2.solving_kind() == kind::sweep_surface && g1.solving_kind() != kind::sweep_surface)
    return distance_to_lie_along(g2, g1);
  const bool are_straight = g1.solving_kind() == kind::sweep_surface &&
                            (g2.solving_kind() == kind::line || g2.solving_kind() == kind::cylinder);
  if (!are_straight || HXL3_directions_parallel(g1, g2) || HXL3_direction_sine(g1, g2) > HXL3_small_fraction)
    return std::numeric_limits<double>::infinity();
  const HXL3_sph_3d cross_section(g2.position(), g2.radius_or_none());
  return std::abs(HXL3_find_closest_pair(HXL3_new_geo_3d(g1), cross_section).distance);
}

// Two cones whose axes enclose a little less than the sum of the half angles touch from outside after a small
// rotation. That may be nearer than a contact inside, to which a translation leads. Infinite for other
// surfaces.
double distance_to_lie_beside(const HXL3_geometry& g1, const HXL3_geometry& g2,
                              HXL3_surface_orientation facing) {
  constexpr double never = std::numeric_limits<double>::infinity();
  const auto is_cone = [](const HXL3_geometry& g) { return g.declared_kind() == kind::cone; };
  if (!is_cone(g1) || !is_cone(g2) || facing == HXL3_SURFACE_ORIENTATION_ALIGN) return never;
  const auto half_angle = [](const HXL3_geometry& g) {
    return std::atan2(g.cone_sin_alpha(), g.cone_cos_alpha());
  };
  const double between = std::atan2(HXL3_direction_sine(g1, g2), dot(g1.direction(), g2.direction())),
               excess = half_angle(g1) + half_angle(g2) - between;
  return excess > 0.0 ? excess * std::max(g1.cone_height(), g2.cone_height()) : never;
}

// The normal of a surface or the tangent of a curve at the contact.
bool contact_direction(const HXL3_geometry& g, const HXL3_help_point& place, HXL3_dir_3d& direction) {
  if (!g.is_surface()) return g.tangent_at(direction, place);
  direction = g.surface_normal(place);
  return true;
}

}  // namespace

bool HXL3_tangency_direction_test(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                  const HXL3_help_point& place1, const HXL3_help_point& place2) {
  HXL3_dir_3d direction1, direction2;
  if (!place1.is_placed() || !place2.is_placed()) return true;
  if (!contact_direction(g1, place1, direction1) || !contact_direction(g2, place2, direction2)) return true;
  return std::sqrt(HXL3_angular_resolution()) > (g1.is_surface() == g2.is_surface()
                                                     ? length(cross(direction1, direction2))
                                                     : std::abs(dot(direction1, direction2)));
}

std::optional<HXL3_contact> HXL3_contact_of(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2) {
  const bool can_close = (is_searched(g1) || is_searched(g2)) && (g1.is_surface() || g2.is_surface()) &&
                         !must_rotate(g1, g2) && !tangency.help_point_fixed_for(g1) &&
                         !tangency.help_point_fixed_for(g2);
  if (!can_close) return std::nullopt;
  const HXL3_geo_3d value1 = HXL3_new_geo_3d(g1), value2 = HXL3_new_geo_3d(g2);
  if (tangency.contact) {
    HXL3_moving_contact last(value1, value2, *tangency.contact);
    const std::optional<HXL3_closest_pair> now = last.closest_pair();
    const bool is_unchanged = now && (HXL3_is_zero_length(now->distance) ||
                                      HXL3_equal_lengths(now->distance, tangency.contact->distance));
    if (is_unchanged) return last.contact();
  }
  const HXL3_surface_orientation facing = tangency.surface_orientation();
  const double longest = std::min(distance_to_lie_along(g1, g2), distance_to_lie_beside(g1, g2, facing)) +
                         HXL3_linear_resolution();
  return HXL3_find_contact(value1, value2, [&](const HXL3_closest_pair& places) {
    if (std::abs(places.distance) > longest) return false;
    if (!facing || !g1.is_surface() || !g2.is_surface()) return true;
    HXL3_help_point place1(g1), place2(g2);
    places.place(place1, place2);
    return (dot(g1.surface_normal(place1), g2.surface_normal(place2)) > 0.0) ==
           (facing == HXL3_SURFACE_ORIENTATION_ALIGN);
  });
}
