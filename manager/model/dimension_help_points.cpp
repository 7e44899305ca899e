/*
 * Places, measures and stores the two points between which a dimension is measured. The local
 * function place_pair does the search, choosing among several strategies by what the dimension
 * stores and by the kinds of geometry. The public functions add to it: they restore points fixed
 * by parameter nodes, try the opposite points of round geometry, or look for a requested value.
 * Results pass through the caller's place1 and place2, which are also the working state of
 * placed_pair, so a flip changes them directly. The dimension itself is written only by the two
 * functions at the end, which store the points found.
 */
#include "model/dimension_help_points.h"

#include "foundation/tolerance.h"
#include "model/curve_contact.h"
#include "model/geometry.h"
#include "model/measure.h"
#include "model/nearest_ends.h"
#include "model/relations.h"
#include "model/tangency.h"
#include "values/closest_pair_near.h"
#include "values/contact_search.h"
#include "values/swp_3d.h"

using kind = HXL3_g_node_type;

// Decides from the kinds alone, without looking at geometry or stored data. The result is for the
// first argument's end, so each end needs its own call with the kinds exchanged.
HXL3_help_need HXL3_help_point_class(kind end, std::int32_t dimension_type, kind other_end) {
  if (HXL3_dimension_type_class(dimension_type) != HXL3_DISTANCE_LIKE || dimension_type == HXL3_CONCENTRIC)
    return HXL3_help_need::nothing;
  switch (end) {
    case kind::circle:
    case kind::cylinder:
    case kind::sphere: {
      // The order of these tests matters: after them only a coincidence is left, and for that the
      // other end's kind decides.
      if (dimension_type == HXL3_TANGENT) return HXL3_help_need::contact_point;
      if (dimension_type != HXL3_COINCIDENT) return HXL3_help_need::boundary_point;
      // A point has a single contact with round geometry, and so have a line in a cylinder and a circle on a
      // sphere. Larger geometry is in contact everywhere.
      const bool touches = other_end == kind::point || (end == kind::cylinder && other_end == kind::line) ||
                           (end == kind::sphere && other_end == kind::circle);
      return touches ? HXL3_help_need::contact_point : HXL3_help_need::nothing;
    }
    case kind::parametric_curve:
    case kind::spline_curve:
    case kind::parametric_surface: return HXL3_help_need::parameters;
    case kind::sweep_surface: return HXL3_help_need::ruling_point;
    default: return HXL3_help_need::nothing;
  }
}

// Stored help points settle the question at once. Otherwise the type decides, and for a
// coincidence the kinds of both ends.
bool HXL3_dimension_uses_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2) {
  if (dimension.n_help_points() > 0) return true;
  switch (dimension.type()) {
    case HXL3_DISTANCE: {
      // An end counts if its point can move over the geometry: a curve or surface with parameters,
      // or a round boundary. An end measured to its centre doesn't count for its radius.
      const auto counts = [&dimension](const HXL3_geometry& g) {
        return g.n_parameters() > 0 || (g.has_radius() && !dimension.is_to_centre(g));
      };
      return counts(g1) || counts(g2);
    }
    case HXL3_TANGENT: return true;
    case HXL3_COINCIDENT: break;
    default: return false;
  }
  // The test is one-way, with the thinner geometry first, so it is made in both orders below. For
  // example, a line and a cylinder match only when the line is passed as thin.
  const auto lies_on = [](const HXL3_geometry& thin, const HXL3_geometry& other) {
    switch (thin.solving_kind()) {
      case kind::point: return other.solving_kind() != kind::point;
      case kind::line:
        return other.solving_kind() == kind::cylinder || other.solving_kind() == kind::sweep_surface;
      case kind::circle: return other.solving_kind() == kind::sphere;
      default: return false;
    }
  };
  return lies_on(g1, g2) || lies_on(g2, g1);
}

bool HXL3_help_point_location(const HXL3_geometry& g, const HXL3_dimension_data& dimension,
                              HXL3_help_point& place) {
  // Without a stored help point, the caller still gets a usable place, the reference position, but
  // has to look at the result to tell the two cases apart.
  if (!dimension.copy_help_point_for(g, place)) {
    place.set_point(g.position());
    return false;
  }
  // In these cases the copied place is used as it is. For other geometry, the stored position
  // still has to be carried along with the current transform.
  const bool has_own_place =
      g.solving_kind() == kind::circle || (g.n_parameters() > 0 && !place.has_vector());
  if (has_own_place) return true;
  const HXL3_vec_3d point = g.current_transform().apply_to_point(dimension.help_point_position(g));
  // The radius may differ from the one at which the point was stored, so the moved point is
  // projected onto the boundary again.
  place.set_point(g.has_radius() ? g.closest_point_to(point, false) : point);
  return true;
}

// --- Sides ---

namespace {

// One end of a dimension with its help point. A stored help point on a cylinder or sphere has an opposite
// point, across the centre or axis.
struct placed_end {
  const HXL3_geometry& g;
  // A reference to the caller's help point: flip and follow change it in place.
  HXL3_help_point& place;
  HXL3_help_points status;

  bool has_centre() const { return g.solving_kind() == kind::cylinder || g.solving_kind() == kind::sphere; }
  bool has_opposite() const { return has_centre() && status == HXL3_DIM_TO_HELP_POINT; }
  HXL3_vec_3d centre_near(const HXL3_vec_3d& point) const {
    return has_centre() ? g.closest_point_to(point, true) : place.point();
  }
  // At an end with HXL3_DIM_TO_BOUNDARY, the help point is the point closest to the other end.
  void follow(const placed_end& other) {
    if (g.has_radius() && status == HXL3_DIM_TO_BOUNDARY)
      place.set_point(g.closest_point_to(other.place.point()));
  }
  // Reflects the point through the nearest centre: with the centre at 0 and the point at 5, it
  // goes to -5. The other end then follows, because its closest point depends on this one. An end
  // without an opposite point is left alone.
  void flip(placed_end& other) {
    if (!has_opposite()) return;
    place.set_point(2.0 * centre_near(place.point()) - place.point());
    other.follow(*this);
  }
  // Whether the help point is on the side of the position code: 1 outwards along the direction, 2 inwards.
  // Help points that aren't stored are always on the correct side.
  bool is_on_side(int requested, const HXL3_vec_3d& centre, const HXL3_vec_3d& direction) const {
    if (!has_opposite()) return true;
    const double x = dot(place.point() - centre, direction);
    // A point level with the centre gives 0, so it agrees with neither 1 nor 2. With x = 3 the
    // side is 1, with x = -3 it is 2.
    return requested == (HXL3_is_zero_length(x) ? 0 : x > 0.0 ? 1 : 2);
  }
};

// Both ends together, because flipping one can move the other and the direction of measuring
// depends on both.
struct placed_pair {
  placed_end end1;
  placed_end end2;

  placed_pair(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2,
              HXL3_help_point& place1, HXL3_help_point& place2)
      : end1{g1, place1, dimension.help_status(g1)}, end2{g2, place2, dimension.help_status(g2)} {}

  double length_apart() const { return distance(end1.place.point(), end2.place.point()); }

  // Compares the present points with the sides in the position code. Codes without sides, and ends
  // without an opposite point, leave nothing to contradict, so they count as agreed.
  HXL3_help_placement sides(HXL3_position_code code) const {
    if (!code.has_sides() || (!end1.has_opposite() && !end2.has_opposite()))
      return HXL3_help_placement::agreed;
    const HXL3_vec_3d point1 = end1.place.point(), point2 = end2.place.point();
    const HXL3_vec_3d centre1 = end1.centre_near(point1);
    // On an axis, the centre point is taken opposite the first centre, so that the line between
    // the centres runs across the axes and not along them.
    const HXL3_vec_3d centre2 = end2.centre_near(end1.has_centre() ? centre1 : point2);
    HXL3_dir_3d direction = HXL3_dir_3d::x_axis();
    // The last candidate with a usable direction wins. The line between the help points is
    // preferred, then that between the centres, which still works when the points coincide, then
    // the first radius. The x axis is left for when all of these vanish.
    for (const HXL3_vec_3d& candidate : {point1 - centre1, centre1 - centre2, point1 - point2})
      direction = unit_or(candidate, direction);

    // The sides are base-three digits, the first end lowest. For 5, the first end has 5 % 3 = 2,
    // inwards, and the second 5 / 3 % 3 = 1, outwards. A higher digit has no effect here.
    const int requested = code.value - HXL3_position_code::first_of_sides;
    const auto agrees = [&](const HXL3_dir_3d& d) {
      return end1.is_on_side(requested % 3, centre1, d) && end2.is_on_side(requested / 3 % 3, centre2, d);
    };
    if (agrees(direction)) return HXL3_help_placement::agreed;
    return agrees(-direction) ? HXL3_help_placement::reversed : HXL3_help_placement::contrary;
  }

  // Tries all combinations of help points and their opposites until the test is true. If it never is, the
  // help points are unchanged in the end.
  template <typename Test>
  bool find(Test test) {
    // Flipping the ends in turn visits each combination once: neither, first, both, second. The
    // fourth flip turns the second end back, so a failed search ends where it began. The test runs
    // before each flip, so on success the points are those that passed.
    for (const bool is_first : {true, false, true, false}) {
      if (test()) return true;
      if (is_first)
        end1.flip(end2);
      else
        end2.flip(end1);
    }
    return false;
  }
};

}  // namespace

// Starts from the ordinary placement and flips points only if that is on the wrong side. Points
// that are the closest pair by definition are returned as placed, since an opposite point would no
// longer be closest.
HXL3_help_placement HXL3_dimension_place_on_sides(const HXL3_dimension_data& dimension,
                                                  const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                  HXL3_position_code code, HXL3_help_point& place1,
                                                  HXL3_help_point& place2) {
  const HXL3_help_placement placed =
      HXL3_dimension_place_help_points(dimension, g1, g2, code, place1, place2);
  if (placed == HXL3_help_placement::failed || placed == HXL3_help_placement::agreed ||
      HXL3_is_between_closest_points(dimension, g1, g2))
    return placed;
  placed_pair pair(dimension, g1, g2, place1, place2);
  // All combinations are tried for full agreement before a reversed one is accepted. The second
  // pass can rely on the first having put the points back.
  for (const HXL3_help_placement wanted : {HXL3_help_placement::agreed, HXL3_help_placement::reversed})
    if (pair.find([&] { return pair.sides(code) == wanted; })) return wanted;
  return HXL3_help_placement::contrary;
}

// Tries the placed points first, then their opposites or the reversed direction, and finally a
// contact. The sign belongs to the combination that fitted.
int HXL3_dimension_help_points_for_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2, HXL3_position_code code, double value,
                                         HXL3_help_point& place1, HXL3_help_point& place2) {
  // Work on copies, so that the caller's points stay unchanged on each return of 0.
  HXL3_help_point found1 = place1, found2 = place2;
  const HXL3_help_placement placed =
      HXL3_dimension_place_help_points(dimension, g1, g2, code, found1, found2);
  if (placed == HXL3_help_placement::failed) return 0;

  placed_pair pair(dimension, g1, g2, found1, found2);
  // Points on contrary sides start with a positive sign here. The flips below correct it if the
  // value doesn't fit at once.
  int sign = placed == HXL3_help_placement::reversed ? -1 : 1;
  // The distance is never negative, so the sign carries the direction: points 3 apart fit the
  // value -3 only with the sign -1.
  const auto fits = [&] { return HXL3_equal_lengths(sign * pair.length_apart(), value); };
  const auto fits_reversed = [&] {
    sign = -1;
    return fits();
  };
  // The sign is set anew for each combination, because a flip can reverse the direction of
  // measuring.
  const auto fits_on_sides = [&] {
    const HXL3_help_placement sides = pair.sides(code);
    sign = sides == HXL3_help_placement::reversed ? -1 : 1;
    return sides != HXL3_help_placement::contrary && fits();
  };
  // If the geometries touch, their contact is the closest pair of points, however far it is from the stored
  // help points.
  const auto touches = [&] {
    // Only for the value 0 and for geometry without parameters. This overwrites both found points,
    // so it has to be the last attempt.
    if (!HXL3_is_zero_length(value) || g1.n_parameters() > 0 || g2.n_parameters() > 0) return false;
    HXL3_vec_3d point1, point2;
    HXL3_closest_points(point1, point2, g1, g2);
    found1.set_point(point1);
    found2.set_point(point2);
    sign = 1;
    return fits();
  };
  const bool has_sides = g1.has_radius() || g2.has_radius();
  const bool is_found = fits();
  // The closest pair has no alternatives, so if its distance doesn't fit, no other points may be
  // tried.
  if (!is_found && HXL3_is_between_closest_points(dimension, g1, g2)) return 0;
  // Without round geometry there is nothing to flip, and only the direction can differ. The
  // short-circuit order keeps the first attempt that fits.
  if (!is_found && !(has_sides ? pair.find(fits_on_sides) : fits_reversed()) && !touches()) return 0;
  place1 = found1;
  place2 = found2;
  return sign;
}

// --- Computation ---

namespace {

// A line that has to lie on a sweep becomes a ruling of it. The help points are those of the closest ruling,
// whatever the present direction of the line.
bool find_ruling(const HXL3_geometry& sweep, HXL3_help_point& on_sweep, const HXL3_geometry& line,
                 const HXL3_help_point& on_line) {
  // A line already parallel to the sweep is left to the ordinary search.
  const bool is_ruling = line.solving_kind() == kind::line && sweep.solving_kind() == kind::sweep_surface &&
                         !HXL3_directions_parallel(line, sweep);
  if (!is_ruling) return false;
  // The search result places both ends, but the point on the line must stay where it is, so the
  // second one goes to a copy.
  HXL3_help_point same_place = on_line;
  HXL3_find_closest_pair_near(HXL3_new_geo_3d(sweep), on_sweep, on_line.point(), on_line)
      .place(on_sweep, same_place);
  return true;
}

// The present contact of a tangency, close to the last one if possible.
HXL3_moving_contact moving_contact(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                   const HXL3_geometry& g2) {
  return {HXL3_new_geo_3d(g1), HXL3_new_geo_3d(g2),
          HXL3_contact_of(tangency, g1, g2).value_or(*tangency.contact)};
}

// Whether the ends have to coincide at help points that aren't specified.
bool must_coincide(const HXL3_dimension_data& dimension) {
  // All conditions are needed: only a distance of 0 without kept places or parameter nodes leaves
  // the points free to move to wherever the ends meet.
  return dimension.type() == HXL3_DISTANCE && HXL3_is_zero_length(dimension.value()) &&
         !dimension.keeps_places && !dimension.has_parameter_nodes;
}

// The statuses are arguments, and not read from the dimension, so that a caller can measure an end
// to its centre although the dimension doesn't. The strategies are ordered from the most specific
// to the general search, and the first that applies returns. Fixed points are not restored here;
// callers use keep_fixed afterwards.
HXL3_help_placement place_pair(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                               HXL3_help_points status1, const HXL3_geometry& g2, HXL3_help_points status2,
                               HXL3_position_code code, HXL3_help_point& place1, HXL3_help_point& place2) {
  const bool to_centre1 = status1 == HXL3_DIM_TO_CENTRE, to_centre2 = status2 == HXL3_DIM_TO_CENTRE;
  const bool is_kept1 = status1 == HXL3_DIM_TO_HELP_POINT, is_kept2 = status2 == HXL3_DIM_TO_HELP_POINT;

  if (dimension.contact) {
    HXL3_moving_contact contact = moving_contact(dimension, g1, g2);
    const std::optional<HXL3_closest_pair> found = contact.closest_pair();
    // A lost contact leaves both places as the caller passed them.
    if (!found) return HXL3_help_placement::failed;
    found->place(place1, place2);
    return HXL3_help_placement::agreed;
  }
  if (HXL3_is_between_closest_points(dimension, g1, g2)) {
    HXL3_moving_pair pair(HXL3_new_geo_3d(g1, to_centre1), HXL3_new_geo_3d(g2, to_centre2),
                          HXL3_requested_sides(dimension, g1, g2));
    HXL3_closest_pair found = pair.closest_pair();
    // Geometry that intersects a surface also has the distance 0 from it. Closest points that are slightly
    // apart distinguish a contact from an intersection.
    if (HXL3_is_zero_length(dimension.value()) && HXL3_is_zero_length(found.distance))
      found = pair.find_separation(0.0, 1e5 * HXL3_linear_resolution());
    found.place(place1, place2);
    // The distance is signed: below zero by more than the tolerance, the geometry is on the wrong
    // side of what was requested. The points have already been written, even if the result is a
    // failure.
    if (found.distance >= -HXL3_linear_resolution()) return HXL3_help_placement::agreed;
    // If the geometries intersect, no pair of points shows the distance from the specified side.
    const bool do_intersect = HXL3_is_zero_length(distance(found.first, found.second));
    return do_intersect ? HXL3_help_placement::failed : HXL3_help_placement::reversed;
  }
  if (dimension.type() == HXL3_TANGENT && HXL3_find_parallel_places(g1, place1, g2, place2))
    return HXL3_help_placement::agreed;
  // With no stored point to stay close to, the closest points are the answer.
  if (!is_kept1 && !is_kept2) {
    HXL3_vec_3d point1, point2;
    HXL3_closest_points(point1, point2, g1, g2, to_centre1, to_centre2);
    place1.set_point(point1);
    place2.set_point(point2);
    return HXL3_help_placement::agreed;
  }

  // The hints are the start of the search and the fallback if it fails. They are kept apart from
  // place1 and place2 because the results are compared with them later.
  HXL3_help_point hint1(g1, to_centre1), hint2(g2, to_centre2);
  if (is_kept1) HXL3_help_point_location(g1, dimension, hint1);
  if (is_kept2) HXL3_help_point_location(g2, dimension, hint2);
  // At least one end is kept at this point, so at most one of these two lines runs, and the hint
  // it projects from is already located.
  if (!is_kept1) hint1.set_point(g1.closest_point_to(hint2.point(), to_centre1));
  if (!is_kept2) hint2.set_point(g2.closest_point_to(hint1.point(), to_centre2));
  const auto take_hints = [&](HXL3_help_placement placed) {
    place1 = hint1;
    place2 = hint2;
    return placed;
  };
  const auto apart = [](const HXL3_help_point& a, const HXL3_help_point& b) {
    return distance(a.point(), b.point());
  };
  // A search over the whole geometry, independent of the hints. It is a function so that it runs
  // only in the cases that need it.
  const auto find_nearest = [&] {
    return HXL3_find_closest_pair(HXL3_new_geo_3d(g1, to_centre1), HXL3_new_geo_3d(g2, to_centre2));
  };
  if (dimension.type() == HXL3_COINCIDENT) {
    // Both orders are tried, because the sweep can be at either end.
    if (find_ruling(g1, hint1, g2, hint2) || find_ruling(g2, hint2, g1, hint1))
      return take_hints(HXL3_help_placement::agreed);
    // a point can lie anywhere on the geometry
    if (g1.solving_kind() == kind::point || g2.solving_kind() == kind::point) {
      // Hints that already coincide are kept, so the help point doesn't jump to another place
      // without need. Only a point off the geometry gets the nearest pair.
      if (!HXL3_is_zero_length(apart(hint1, hint2))) find_nearest().place(hint1, hint2);
      return take_hints(HXL3_help_placement::agreed);
    }
  }
  const bool touches = dimension.type() == HXL3_TANGENT && g1.is_curve() && g2.is_curve();
  // A contact found from the hints changes the hints themselves, so these are what is taken.
  if (touches && HXL3_find_curve_contact(g1, hint1, g2, hint2))
    return take_hints(HXL3_help_placement::agreed);
  const bool is_found = HXL3_new_geo_3d(g1, to_centre1)
                            .pair_solve(hint1, HXL3_new_geo_3d(g2, to_centre2), hint2, place1, place2);
  if (touches) {
    // If the curves nearly touch, the search above is unreliable.
    if (is_found) HXL3_find_curve_contact(g1, place1, g2, place2);
    // The result must not be worse than its start: if the search ends with points 0.02 apart and
    // the hints are 0.01 apart, the hints are taken.
    if (!is_found || apart(place1, place2) > apart(hint1, hint2)) take_hints(HXL3_help_placement::agreed);
  } else if (!is_found) {
    return take_hints(HXL3_help_placement::failed);
  } else if (must_coincide(dimension) && !HXL3_is_zero_length(apart(place1, place2))) {
    const HXL3_closest_pair nearest = find_nearest();
    if (HXL3_is_zero_length(nearest.distance)) nearest.place(place1, place2);
  }
  return placed_pair(dimension, g1, g2, place1, place2).sides(code);
}

// Restores a help point that a parameter node fixes.
void keep_fixed(const HXL3_dimension_data& dimension, const HXL3_geometry& g, HXL3_help_point& place) {
  if (!dimension.help_point_fixed_for(g)) return;
  // On a sweep only the parameter is put back, which leaves the rest of the found place as it is.
  // Elsewhere the whole stored help point is copied.
  if (g.solving_kind() == kind::sweep_surface)
    place.set_parameter(dimension.help_parameter_for(g));
  else
    dimension.copy_help_point_for(g, place);
}

}  // namespace

HXL3_help_placement HXL3_dimension_place_help_points(const HXL3_dimension_data& dimension,
                                                     const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                     HXL3_position_code code, HXL3_help_point& place1,
                                                     HXL3_help_point& place2) {
  // The result describes the points before the fixed ones are restored. These are restored even
  // after a failure, so a search never moves them.
  const HXL3_help_placement placed = place_pair(dimension, g1, dimension.help_status(g1), g2,
                                                dimension.help_status(g2), code, place1, place2);
  keep_fixed(dimension, g1, place1);
  keep_fixed(dimension, g2, place2);
  return placed;
}

namespace {

// Computes the help points for the present geometry, on whatever side they lie.
bool follow_geometry(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2,
                     HXL3_position_code code, HXL3_help_point& place1, HXL3_help_point& place2,
                     const double* expected) {
  if (dimension.n_help_points() == 0) return false;
  // The expected value has priority over the sides. If no points fit it, the places are still
  // unchanged and serve as the start below.
  if (expected &&
      HXL3_dimension_help_points_for_value(dimension, g1, g2, code, *expected, place1, place2) != 0)
    return true;
  return HXL3_dimension_place_on_sides(dimension, g1, g2, code, place1, place2) !=
         HXL3_help_placement::failed;
}

}  // namespace

void HXL3_update_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2, HXL3_position_code code, HXL3_help_point& place1,
                             HXL3_help_point& place2, const double* expected) {
  // Without an expected value this step is skipped, because follow_geometry would accept points on
  // any side, while the placement below must agree fully.
  if (expected && follow_geometry(dimension, g1, g2, code, place1, place2, expected)) return;
  if (HXL3_dimension_place_on_sides(dimension, g1, g2, code, place1, place2) == HXL3_help_placement::agreed)
    return;
  // The placement has already changed the places, so each end with a stored help point goes back
  // to it, at the present position of the geometry.
  if (dimension.has_help_point_for(g1)) HXL3_help_point_location(g1, dimension, place1);
  if (dimension.has_help_point_for(g2)) HXL3_help_point_location(g2, dimension, place2);
}

// Without stored help points the distance comes directly from the geometry, and place1 and place2
// aren't written. With them, the points are placed first and the distance is taken between them.
bool HXL3_dimension_measured_distance(const HXL3_dimension_data& dimension, double& value,
                                      const HXL3_geometry& g1, const HXL3_geometry& g2,
                                      HXL3_position_code code, const double* expected,
                                      HXL3_help_point* place1, HXL3_help_point* place2) {
  const bool centre1 = dimension.is_to_centre(g1), centre2 = dimension.is_to_centre(g2);
  if (dimension.n_help_points() == 0) {
    // Ends that share a parameter have no distance to measure, so this 0 is their result.
    value = 0.0;
    switch (dimension.type()) {
      case HXL3_SHARED_PARAMETER: return true;
      case HXL3_DISTANCE: {
        const bool is_measured = HXL3_closest_distance(g1, g2, value, centre1, centre2);
        // With a specified side, the dimension may end on the far side of geometry that intersects the other.
        const bool has_side =
            dimension.half_space(g1) || dimension.half_space(g2) || dimension.surface_orientation();
        // Applies only if no side is requested and a round end is measured to its boundary. The
        // distance of the closest pair then replaces the first result.
        if (is_measured && !has_side && ((!centre1 && g1.has_radius()) || (!centre2 && g2.has_radius())))
          value = HXL3_find_closest_pair(HXL3_new_geo_3d(g1, centre1), HXL3_new_geo_3d(g2, centre2)).distance;
        return is_measured;
      }
      case HXL3_CONCENTRIC: return HXL3_closest_distance(g1, g2, value, true, true);
      case HXL3_TANGENT: return HXL3_touching_distance(g1, g2, value);
      default: return HXL3_closest_distance(g1, g2, value, false, false);
    }
  }

  // An end measured to its centre has to start from a help point created with the centre, as the
  // placement requires.
  HXL3_help_point found1(g1, centre1), found2(g2, centre2);
  if (expected &&
      HXL3_dimension_help_points_for_value(dimension, g1, g2, code, *expected, found1, found2) != 0) {
    // The points fit within tolerance, so the expected value is returned exactly, without the
    // small deviation of a new measurement.
    value = *expected;
  } else {
    const HXL3_help_placement placed = HXL3_dimension_place_on_sides(dimension, g1, g2, code, found1, found2);
    if (placed == HXL3_help_placement::failed) return false;
    value = distance(found1.point(), found2.point());
    // Points 4 apart in the reversed direction give -4. Contrary sides keep the positive distance.
    if (placed == HXL3_help_placement::reversed) value = -value;
  }
  if (place1) *place1 = found1;
  if (place2) *place2 = found2;
  return true;
}

// Ends without parameters are switched to their centres, while curves and surfaces keep the status
// from the dimension. If neither end has parameters, no help points are needed at all.
bool HXL3_dimension_centre_distance(const HXL3_dimension_data& dimension, double& value,
                                    const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (dimension.n_help_points() == 0 || (g1.n_parameters() == 0 && g2.n_parameters() == 0))
    return HXL3_closest_distance(g1, g2, value, true, true);
  const auto status = [&dimension](const HXL3_geometry& g) {
    return g.n_parameters() == 0 ? HXL3_DIM_TO_CENTRE : dimension.help_status(g);
  };
  HXL3_help_point place1(g1, true), place2(g2, true);
  // Calls place_pair directly, since HXL3_dimension_place_help_points would use the dimension's
  // own statuses. For the same reason the fixed points have to be restored here.
  if (place_pair(dimension, g1, status(g1), g2, status(g2), {}, place1, place2) ==
      HXL3_help_placement::failed)
    return false;
  keep_fixed(dimension, g1, place1);
  keep_fixed(dimension, g2, place2);
  value = distance(place1.point(), place2.point());
  return true;
}

// --- Stored help points ---

void HXL3_initialise_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                 const HXL3_geometry& g2) {
  const auto is_kept = [&dimension](const HXL3_geometry& g) {
    return dimension.help_status(g) == HXL3_DIM_TO_HELP_POINT;
  };
  // Only ends measured to a help point have anything to store.
  if (!is_kept(g1) && !is_kept(g2)) return;
  HXL3_help_point place1(g1, dimension.is_to_centre(g1)), place2(g2, dimension.is_to_centre(g2));
  // If the search fails, the dimension is left as it was. Both points are found together, because
  // each depends on the other, but only the kept ones are stored.
  if (HXL3_dimension_place_help_points(dimension, g1, g2, dimension.position_code, place1, place2) ==
      HXL3_help_placement::failed)
    return;
  if (is_kept(g1)) dimension.set_help_parameters_for(g1, place1);
  if (is_kept(g2)) dimension.set_help_parameters_for(g2, place2);
}

// Updates the contact first, since the placement below starts from it, and then the help points.
void HXL3_dimension_refresh_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                        const HXL3_geometry& g2, HXL3_position_code code,
                                        const double* expected) {
  if (dimension.contact) {
    HXL3_moving_contact contact = moving_contact(dimension, g1, g2);
    // The contact is replaced only after a successful search, so a failure keeps the last usable
    // one as the next start.
    if (contact.closest_pair()) dimension.contact = contact.contact();
  }
  if (dimension.n_help_points() == 0) return;
  HXL3_help_point place1(g1, dimension.is_to_centre(g1)), place2(g2, dimension.is_to_centre(g2));
  // There are stored help points here, so false means that the search failed. The fallback then
  // normally ends at the stored points on the moved geometry.
  if (!follow_geometry(dimension, g1, g2, code, place1, place2, expected))
    HXL3_update_help_points(dimension, g1, g2, code, place1, place2);
  dimension.set_help_parameters_for(g1, place1, true);
  dimension.set_help_parameters_for(g2, place2, true);
}
