/*
 * Decides on which side of one end of a tangency the other end should lie. HXL3_find_contact_sides
 * rules out unsuitable pairs, lets HXL3_moving_pair search the nearest places for each side of
 * each end that has sides, and keeps the smallest gap that passes the checks for turn, fit, edges
 * and facing. The answer is still empty if that gap isn't zero and the pair nearly touches where
 * it stands. That last check shares HXL3_tangency_direction_test with outside callers, but sets
 * its own tolerance.
 */
#include "model/contact_sides.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/tolerance.h"
#include "model/dimension_data.h"
#include "model/dimension_help_points.h"
#include "model/geometry.h"

namespace {

using kind = HXL3_g_node_type;

// What has an outside, or a front.
bool has_sides(const HXL3_geometry& g) {
  return g.is_plane() || g.solving_kind() == kind::cylinder || g.solving_kind() == kind::sphere ||
         g.declared_kind() == kind::torus;
}

bool is_searched(const HXL3_geometry& g) { return g.n_parameters() > 0 || g.solving_kind() == kind::circle; }

// A cone and what is as endless touch along a ruling, wherever they are nearest.
bool touch_along_ruling(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const auto is_endless = [](const HXL3_geometry& g) {
    return g.is_plane() || g.solving_kind() == kind::cylinder;
  };
  return (g1.declared_kind() == kind::cone && is_endless(g2)) ||
         (g2.declared_kind() == kind::cone && is_endless(g1));
}

// At an end, an edge or a corner nothing touches.
bool is_at_edge(const HXL3_geo_3d& value, const HXL3_moving_place::parameters& at) {
  // The margin is 1e-9 for ends up to 1 in size and grows with larger ones: at an end of 200 it is
  // 2e-7.
  const auto is_there = [](double t, double end) {
    return std::abs(t - end) < 1e-9 * std::max(1.0, std::abs(end));
  };
  const HXL3_moving_place place(value, HXL3_moving_place::taken_by::core);
  // A closed piece has no ends, so a place on its seam doesn't count as an edge.
  for (int i = 0; i < place.count(); ++i)
    for (const HXL3_moving_place::piece& piece : place.pieces_of(i))
      if (!piece.is_closed && (is_there(at[i], piece.low) || is_there(at[i], piece.high))) return true;
  return false;
}

// All of it, whichever way it is turned.
bool fits_into(const HXL3_geometry& g, const HXL3_geometry& round) {
  // The farthest distance from the centre: an ellipse of radii 5 and 2 reaches 5, a torus surface
  // with the same radii 7. Other kinds count as infinite and so never fit.
  const double reach = g.solving_kind() == kind::circle ? g.radius()
                       : g.declared_kind() == kind::ellipse || g.declared_kind() == kind::torus
                           ? g.major_radius() + (g.is_surface() ? g.minor_radius() : 0.0)
                           : std::numeric_limits<double>::infinity();
  return reach < round.radius();
}

bool face_as_asked(HXL3_surface_orientation asked, const HXL3_geometry& g1, const HXL3_help_point& place1,
                   const HXL3_geometry& g2, const HXL3_help_point& place2) {
  if (!asked || !g1.is_surface() || !g2.is_surface()) return true;
  // Aligned asks for a positive cosine; any other request is met by a cosine of zero or less.
  const double cosine = dot(g1.surface_normal(place1), g2.surface_normal(place2));
  return (cosine > 0.0) == (asked == HXL3_SURFACE_ORIENTATION_ALIGN);
}

// At the places where it ends now, though they cut each other elsewhere: nearer than where they wouldn't.
bool nearly_touch(const HXL3_dimension_data& tangency, const HXL3_geometry& g1, const HXL3_geometry& g2,
                  double way_out) {
  constexpr double nearly = 0.1;
  double gap = 0.0;
  HXL3_help_point place1, place2;
  // If nothing can be measured, the two don't count as nearly touching. With a way out of 20 the
  // present gap must be below 2, and the directions may deviate by 0.1.
  return HXL3_dimension_measured_distance(tangency, gap, g1, g2, tangency.position_code, nullptr, &place1,
                                          &place2) &&
         std::abs(gap) < nearly * way_out && HXL3_tangency_direction_test(g1, g2, place1, place2, nearly);
}

// The normal of a surface or the tangent of a curve, where the other end touches it.
bool contact_direction(const HXL3_geometry& g, const HXL3_help_point& place, HXL3_dir_3d& direction) {
  if (!g.is_surface()) return g.tangent_at(direction, place);
  direction = g.surface_normal(place);
  return true;
}

}  // namespace

bool HXL3_tangency_direction_test(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                  const HXL3_help_point& place1, const HXL3_help_point& place2,
                                  double tolerance) {
  HXL3_dir_3d direction1, direction2;
  // A place or direction that isn't known passes, so the test rejects only what it can compare.
  if (!place1.is_placed() || !place2.is_placed()) return true;
  if (!contact_direction(g1, place1, direction1) || !contact_direction(g2, place2, direction2)) return true;
  // Two surfaces or two curves touch with parallel directions, which make the cross product small.
  // A curve touches a surface at right angles to its normal, which makes the dot product small.
  return tolerance > (g1.is_surface() == g2.is_surface() ? length(cross(direction1, direction2))
                                                         : std::abs(dot(direction1, direction2)));
}

HXL3_asked_sides HXL3_find_contact_sides(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2) {
  // Neither help point may be fixed, because the search chooses both places itself.
  const bool can_close = (is_searched(g1) || is_searched(g2)) && (g1.is_surface() || g2.is_surface()) &&
                         !touch_along_ruling(g1, g2) && !tangency.help_point_fixed_for(g1) &&
                         !tangency.help_point_fixed_for(g2);
  if (!can_close) return {};
  const HXL3_geo_3d value1 = HXL3_new_geo_3d(g1), value2 = HXL3_new_geo_3d(g2);
  HXL3_asked_sides best{};
  double least = std::numeric_limits<double>::infinity();
  for (const int end : {0, 1}) {
    const HXL3_geometry& g = end == 0 ? g1 : g2;
    if (!has_sides(g)) continue;
    for (const int side : {1, -1}) {
      // An end with parameters is tried on side 1 only.
      if (side < 0 && g.n_parameters() > 0) continue;
      HXL3_asked_sides sides{};
      sides[end] = side;
      const HXL3_nearest_places found = HXL3_moving_pair(value1, value2, sides).places_for(0.0);
      // Written as a negation so that a gap that isn't a number is rejected as well. Of equal gaps
      // the earlier trial stays. A place that would need a turn is no candidate.
      if (!(std::abs(found.apart) < least) || !is_zero(found.turn)) continue;
      // An overlap on the inner side can be resolved only if the other end fits inside as a whole:
      // a circle of radius 3 does in a cylinder of radius 5, one of radius 6 doesn't.
      if (side < 0 && !g.is_plane() && found.apart < 0.0 && !fits_into(end == 0 ? g2 : g1, g)) continue;
      HXL3_help_point place1(g1), place2(g2);
      found.place(place1, place2);
      if (is_at_edge(value1, found.at[0]) || is_at_edge(value2, found.at[1]) ||
          !face_as_asked(tangency.surface_orientation(), g1, place1, g2, place2))
        continue;
      // Overlaps have negative gaps, so the size is what ranks: -2 beats 3.
      least = std::abs(found.apart);
      best = sides;
    }
  }
  // If no trial passed, best is still empty and both branches give the same.
  return HXL3_is_zero_length(least) || !nearly_touch(tangency, g1, g2, least) ? best : HXL3_asked_sides{};
}
