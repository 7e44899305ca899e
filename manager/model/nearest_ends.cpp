/*
 * Decides where a distance or tangency dimension ends on its geometries: at their closest points,
 * or at a farther extremum that help points pick out, and on which side of each surface. Sides
 * come from the half-spaces of the dimension or, where a surface orientation is set, from the
 * sides stored in it. Extrema are checked numerically, by comparing the distance at a help point
 * with the distances at its neighbours and with the smallest distance of the whole geometries.
 */
#include "model/nearest_ends.h"

#include <limits>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "model/dimension_data.h"
#include "model/geometry.h"

using kind = HXL3_g_node_type;

namespace {

// Whether the direction is normal to the geometry at the help point.
bool is_normal_to(const HXL3_geometry& g, const HXL3_help_point& place, const HXL3_dir_3d& direction) {
  // Scaling the bound by the length saves normalising the derivative. A vanishing derivative
  // passes, as 0 <= 0.
  const auto is_across = [&direction](const HXL3_vec_3d& along) {
    return std::abs(dot(direction, along)) <= HXL3_nearly_parallel * length(along);
  };
  if (place.has_uv()) {
    const HXL3_surface_evaluation at = g.evaluate_surface(place.uv().u, place.uv().v);
    return is_across(at.u) && is_across(at.v);
  }
  // A sweep surface placed by a single parameter is evaluated as a curve here, so its sweep
  // direction has to be tested separately.
  return is_across(g.evaluate(place.parameter()).first) &&
         (g.solving_kind() != kind::sweep_surface || is_across(g.direction()));
}

// Parameters slightly below and above t, within the range.
std::array<double, 2> neighbours(double t, const HXL3_parameter_range& range, const HXL3_vec_3d& along,
                                 double step) {
  // Dividing by the derivative turns a length into a parameter step: a step of 0.01 where the
  // derivative has length 2 gives 0.005. A vanishing derivative gives no step instead of a
  // division by zero.
  const double by = HXL3_vanishes(along, range) ? 0.0 : step / length(along);
  if (range.periodic) return {t - by, t + by};
  // At the end of an open range one neighbour is t itself: t = 1 in [0, 1] with a step of 0.1
  // gives 0.9 and 1. An end can thus be a minimum judged from one side.
  return {std::max(t - by, range.low), std::min(t + by, range.high)};
}

// Whether the distance has a local minimum at the help point, or a local maximum on a closed shape: its far
// side. Other stationary distances, such as at a saddle point, aren't intended by users.
bool is_local_extremum(const HXL3_geometry& g, const HXL3_help_point& place, const HXL3_geo_3d& other,
                       double apart) {
  // Both scale with the distance: 50 apart, the neighbours lie about 0.5 away and changes below
  // 0.00005 count as none.
  const double step = 0.01 * apart, hardly = 1e-6 * apart;
  bool is_minimum = true, is_maximum = true;
  const auto compare_at = [&](const HXL3_help_point& next) {
    const double change = HXL3_find_closest_pair(next.point(), other).distance - apart;
    // The flags start true and are only ever cleared. One neighbour nearer and another farther
    // clears both, which rules out a saddle point.
    is_minimum &= change > -hardly;
    is_maximum &= change < hardly;
  };
  HXL3_help_point next = place;
  if (!place.has_uv()) {
    const HXL3_parameter_range range = g.parameter_limits();
    for (const double t : neighbours(place.parameter(), range, g.evaluate(place.parameter()).first, step)) {
      next.set_parameter(t);
      compare_at(next);
    }
    return is_minimum || (is_maximum && range.periodic);
  }
  const auto [u, v] = place.uv();
  HXL3_parameter_range range_u, range_v;
  g.parametric_surface_limits(range_u, range_v);
  const HXL3_surface_evaluation here = g.evaluate_surface(u, v);
  const auto [u1, u2] = neighbours(u, range_u, here.u, step);
  const auto [v1, v2] = neighbours(v, range_v, here.v, step);
  // The diagonal neighbours are needed too, since a distance may be level along u and along v and
  // change only between them.
  for (const double a : {u1, u, u2})
    for (const double b : {v1, v, v2}) {
      next.set_uv(a, b);
      compare_at(next);
    }
  return is_minimum || (is_maximum && (range_u.periodic || range_v.periodic));
}

HXL3_required_sides half_spaces_of(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                   const HXL3_geometry& g2) {
  const auto side = [&dimension](const HXL3_geometry& g) -> std::int8_t {
    const HXL3_half_space requested =
        g.is_surface() ? dimension.half_space(g) : HXL3_HALF_SPACE_NOT_SPECIFIED;
    // Gives 1 or -1 for a requested side and 0 for no request, which is also what geometries other
    // than surfaces get.
    return requested == HXL3_HALF_SPACE_POSITIVE ? 1 : requested == HXL3_HALF_SPACE_NEGATIVE ? -1 : 0;
  };
  return {side(g1), side(g2)};
}

// Whether a specified side matters for a distance of 0: a point on a surface is on neither side, but any
// other geometry has to lie on one side of it as a whole.
bool touches_on_side(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const auto [side1, side2] = HXL3_requested_sides(dimension, g1, g2);
  return (side1 != 0 && g2.solving_kind() != kind::point) || (side2 != 0 && g1.solving_kind() != kind::point);
}

// A plane that isn't parallel to a generatrix of a cone touches it at the apex. If the apex is outside of the
// model, the plane has to rotate until it is parallel to a generatrix.
bool has_distant_apex(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (g1.is_plane()) return !g2.is_plane() && has_distant_apex(g2, g1);
  // The apex lies radius * cos / sin away along the axis. Multiplying by the sine avoids the
  // division: with radius 30, cosine 0.8 and sine 0.6 the apex is 40 away, so a model size below
  // 40 makes it distant.
  return g1.declared_kind() == kind::cone && g2.is_plane() &&
         g1.radius() * g1.cone_cos_alpha() > HXL3_current_globals().model_size * g1.cone_sin_alpha();
}

}  // namespace

bool HXL3_is_between_closest_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                    const HXL3_geometry& g2) {
  if (dimension.type() == HXL3_TANGENT) return bool(dimension.contact);
  if (dimension.type() != HXL3_DISTANCE || dimension.keeps_places || dimension.has_parameter_nodes)
    return false;
  // A distance of 0 qualifies only where a requested side still has to be kept.
  if (HXL3_is_zero_length(dimension.value()) && !touches_on_side(dimension, g1, g2)) return false;
  if (has_distant_apex(g1, g2)) return false;
  const auto is_searched = [&dimension](const HXL3_geometry& g) {
    return g.n_parameters() > 0 ||
           (g.solving_kind() == kind::circle && dimension.help_status(g) == HXL3_DIM_TO_BOUNDARY);
  };
  const auto is_free = [&dimension](const HXL3_geometry& g) {
    const bool is_at_place =
        g.n_parameters() == 0 && g.has_radius() && dimension.help_status(g) == HXL3_DIM_TO_HELP_POINT;
    return !dimension.help_point_fixed_for(g) && !is_at_place;
  };
  // One geometry that needs a search is enough, but neither may have its end fixed by a help
  // point.
  return (is_searched(g1) || is_searched(g2)) && is_free(g1) && is_free(g2);
}

HXL3_required_sides HXL3_requested_sides(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2) {
  // The stored sides are returned as they are, so with an orientation they must have been
  // determined before this is called.
  if (dimension.surface_orientation()) return dimension.sides_to_face;
  return half_spaces_of(dimension, g1, g2);
}

HXL3_required_sides HXL3_find_sides_to_face(const HXL3_dimension_data& distance, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2) {
  const HXL3_required_sides requested = half_spaces_of(distance, g1, g2);
  const bool is_evaluated = g1.n_parameters() > 0 || g2.n_parameters() > 0;
  const HXL3_surface_orientation facing = distance.surface_orientation();
  if (!facing || !is_evaluated || !g1.is_surface() || !g2.is_surface()) return requested;
  const HXL3_geo_3d value1 = HXL3_new_geo_3d(g1, distance.is_to_centre(g1)),
                    value2 = HXL3_new_geo_3d(g2, distance.is_to_centre(g2));
  // The requested sides remain the result if no candidate fits them.
  HXL3_required_sides best = requested;
  double smallest = std::numeric_limits<double>::infinity();
  constexpr HXL3_required_sides aligned[] = {{1, -1}, {-1, 1}}, opposed[] = {{1, 1}, {-1, -1}};
  for (const HXL3_required_sides& sides : facing == HXL3_SURFACE_ORIENTATION_ALIGN ? aligned : opposed) {
    // A candidate is dropped only if it contradicts a request; 0 contradicts nothing. For aligned
    // faces and a request of {1, 0}, {1, -1} stays and {-1, 1} goes.
    if (requested[0] == -sides[0] || requested[1] == -sides[1]) continue;
    const double value = std::abs(distance.value()),
                 error = std::abs(value -
                                  HXL3_moving_pair(value1, value2, sides).find_separation(value).distance);
    // Of two equally good candidates the first is kept, and an error that isn't a number is passed
    // over.
    if (!(error < smallest)) continue;
    smallest = error;
    best = sides;
  }
  return best;
}

bool HXL3_has_given_extremum(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2) {
  if (dimension.type() != HXL3_DISTANCE) return false;
  const bool is_given1 = dimension.is_place_given(g1) && g1.n_parameters() > 0,
             is_given2 = dimension.is_place_given(g2) && g2.n_parameters() > 0;
  if (!is_given1 && !is_given2) return false;
  const HXL3_geometry &given = is_given1 ? g1 : g2, &other = is_given1 ? g2 : g1;
  const bool to_centre = dimension.is_to_centre(other);
  HXL3_help_point place(given), there(other, to_centre);
  dimension.copy_help_point_for(given, place);
  if (is_given1 && is_given2) {
    dimension.copy_help_point_for(other, there);
  } else {
    // With one place given, the other end is the point closest to it. The search writes both ends,
    // so a copy takes the first and the given parameters stay untouched.
    HXL3_help_point same_place = place;
    HXL3_find_closest_pair(place.point(), HXL3_new_geo_3d(other, to_centre)).place(same_place, there);
  }
  const HXL3_vec_3d offset = there.point() - place.point();
  // The zero test has to come first, because a zero offset has no unit direction.
  if (is_zero(offset) || !is_normal_to(given, place, unit(offset)) ||
      (is_given1 && is_given2 && !is_normal_to(other, there, unit(offset))))
    return false;
  const double smallest = HXL3_find_closest_pair(HXL3_new_geo_3d(g1, dimension.is_to_centre(g1)),
                                                 HXL3_new_geo_3d(g2, dimension.is_to_centre(g2)))
                              .distance;
  // The given place counts only if a nearer pair exists: with an offset of 10, the smallest
  // distance must be below 9.99999 and not zero. The neighbours come last, since they need up to
  // nine more searches.
  return !HXL3_is_zero_length(smallest) && smallest < length(offset) - 1e-6 * length(offset) &&
         is_local_extremum(given, place, HXL3_new_geo_3d(other, to_centre), length(offset));
}
