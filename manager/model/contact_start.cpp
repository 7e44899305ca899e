/*
 * Finds the place on a geometry from which a dimension starts, by solving from several starts and
 * ranking what comes out. starts_on spreads the starts, and HXL3_find_first_contact refines each
 * by sliding or by solving for a help point pair, then offers the place with its gap.
 * HXL3_lies_across stands apart from that search and judges a place that exists already.
 */
#include "model/contact_start.h"

#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "model/dd_help_point.h"
#include "model/geometry.h"
#include "model/help_point_pair.h"
#include "model/slide_together.h"

bool HXL3_lies_across(const HXL3_geometry& g, const HXL3_dd_help_point& place, const HXL3_vec_3d& point) {
  constexpr double nearly = 0.1;
  const HXL3_vec_3d offset = point - place.position();
  HXL3_vec_3d sideways;
  if (place.has_uv()) {
    const HXL3_surface_evaluation at = g.evaluate_surface(place.uv_parameters().u, place.uv_parameters().v);
    const HXL3_dir_3d normal = unit(cross(at.u, at.v));
    // Taking away the part along the normal leaves what lies in the tangent plane. On a curve it
    // is the part along the tangent that counts.
    sideways = offset - dot(offset, normal) * normal;
  } else {
    const HXL3_dir_3d tangent = unit(g.evaluate(place.parameter()).first);
    sideways = dot(offset, tangent) * tangent;
  }
  // The radius keeps the limit from vanishing when the point is close to the place. With an offset
  // of 50 and a radius of 20, up to 5 sideways is accepted.
  return length(sideways) < nearly * std::max(length(offset), g.major_radius());
}

namespace {

// Around the axis, and around the tube of a torus, near enough to each other to lead to every place where the
// distance is stationary.
std::vector<HXL3_surface_parameters> starts_on(const HXL3_geometry& g, const HXL3_vec_3d& hint) {
  constexpr int around_axis = 6, around_tube = 4;
  // The shift by 0.1 keeps the starts off angle zero: six parts begin at 6, 66 and 126 degrees.
  const auto part_of_turn = [](int i, int count) { return (i + 0.1) * 2.0 * std::numbers::pi / count; };
  const HXL3_surface_parameters near_hint = g.parameters_of_point(hint);
  // The hint goes first and therefore wins ties. A torus gets 1 + 6 * 4 = 25 starts, other
  // geometry 7.
  std::vector<HXL3_surface_parameters> starts{near_hint};
  for (int i = 0; i < around_axis; ++i) {
    const double angle = part_of_turn(i, around_axis);
    if (g.declared_kind() != HXL3_g_node_type::torus)
      starts.push_back({g.n_parameters() == 2 ? near_hint.u : angle, angle});  // a cone turns by v
    else
      for (int k = 0; k < around_tube; ++k) starts.push_back({angle, part_of_turn(k, around_tube)});
  }
  return starts;
}

}  // namespace

HXL3_vec_3d HXL3_find_first_contact(const HXL3_geometry& g, const HXL3_geometry& other, bool to_centre,
                                    const HXL3_vec_3d& hint, double value, int side) {
  const double tolerance = 1e-3 * g.major_radius();
  HXL3_vec_3d best = hint;
  constexpr double infinity = std::numeric_limits<double>::infinity();
  double least = infinity;
  const auto offer = [&](const HXL3_help_point& place, double gap) {
    // A gap that matches the value ranks below everything, so the first match is final. With a
    // radius of 100 the tolerance is 0.1: for a value of 10, a gap of 10.05 wins over one of 2.
    const double rank = std::abs(gap - value) < tolerance ? -infinity : gap;
    if (rank >= least) return;
    least = rank;
    best = place.point();
  };
  for (const HXL3_surface_parameters& start : starts_on(g, hint)) {
    HXL3_help_point here(g), there(other, to_centre);
    here.has_uv() ? here.set_uv(start.u, start.v) : here.set_parameter(start.u);
    if (side == 0 && !to_centre) {
      // Slides copies, so that the pair below still begins at the untouched start.
      HXL3_help_point nearest = here, across = there;
      across.set_point(other.closest_point_to(here.point()));
      HXL3_slide_together(g, nearest, other, across);
      offer(nearest, distance(nearest.point(), across.point()));
    }
    if (!HXL3_help_point_pair(g, &here, other, nullptr, here, there, false, to_centre)) continue;
    // With a side the gap is a signed height above the plane, and a place 4 beyond it, at -4,
    // ranks before one at 1.
    const double gap = side == 0 ? distance(here.point(), there.point())
                                 : side * dot(here.point() - other.position(), other.direction());
    offer(here, gap);
  }
  return best;
}
