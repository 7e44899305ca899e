/*
 * Finds a pair of places on two values near two given ones by working through a chain of cases.
 * The search runs on cores, so radii come in only when the answer is built. A cone next to a plane
 * is solved directly; otherwise a common normal at the given places wins, then the nearest places
 * around them. Where these coincide, their gap gives no direction, and cones, planes and lines are
 * each treated in their own way. One object serves one query: its constructor settles the starting
 * parameters, which run() and its helpers then share.
 */
#include "values/places_around.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "values/common_normal.h"
#include "values/normal_search.h"

namespace {

using moving_place = HXL3_moving_place;
using parameter_pair = std::array<moving_place::parameters, 2>;

// A place with u and v fills both parameters; any other fills the first and leaves the second at
// 0.
moving_place::parameters parameters_of(const HXL3_help_point& place) {
  if (place.has_uv()) return {place.uv().u, place.uv().v};
  return {place.parameter(), 0.0};
}

// Of a line or cylinder, where it is next to the place.
HXL3_geo_3d piece_beside(const HXL3_geo_3d& line, const HXL3_vec_3d& place) {
  const HXL3_vec_3d here = line.ray()->project(place);
  return line.cyl() ? HXL3_geo_3d(HXL3_sph_3d(here, line.cyl()->radius)) : HXL3_geo_3d(here);
}

class search_around {
 public:
  search_around(const HXL3_geo_3d& first, const HXL3_help_point& near_first, const HXL3_geo_3d& second,
                const HXL3_help_point& near_second)
      : values_{&first, &second},
        near_{&near_first, &near_second},
        from_{parameters_of(near_first), parameters_of(near_second)},
        search_(first, second, moving_place::taken_by::core, false) {
    // Near the apex a change of the second parameter hardly moves the place, so that derivative is
    // very short. One unit more of the first parameter gives a start where the rulings can be told
    // apart.
    for (const int end : {0, 1})
      if (place(end).is_cone() && length(place(end).evaluate(from_[end]).v) < 2.0 * HXL3_linear_resolution())
        ++from_[end][0];
  }

  HXL3_nearest_places run() {
    for (const int end : {0, 1})
      if (place(end).is_cone() && place(1 - end).value().pla()) return beside_ruling(end);
    // This normal may lie elsewhere than at the given places. It is no answer then, but is kept,
    // as it may still serve as the contact of an endless value below.
    const found_normal start = normal_from(from_);
    if (is_at(start, from_)) return answer(*start);
    const HXL3_place_search::result nearest = search_.nearest_around(from_);
    const parameter_pair at{nearest.places[0].at, nearest.places[1].at};
    // Taken before the cases split, since contact_along and the last return both need a direction,
    // even where the two places coincide.
    const HXL3_dir_3d way = HXL3_way_between(search_, nearest);
    if (!HXL3_is_zero_length(nearest.apart)) {
      // The normal counts only if it stays at the nearest places. Otherwise that pair itself is
      // returned at the end, as where a curve is nearest at its end and no common normal need
      // exist.
      if (const found_normal there = normal_from(at); is_at(there, at)) return answer(*there);
    } else if (place(0).is_cone() && place(1).is_cone()) {
      return between_cones();
    } else if (const int end = endless_end(); end >= 0) {
      const found_normal contact = start ? start : contact_along(way);
      const bool is_plane = place(end).slide_count() == 2;
      // A plane takes whatever contact is found, and without one falls through to the nearest
      // places. A line takes it only if that pair isn't farther apart than the given one.
      if (contact && (is_plane || !leads_away(answer(*contact)))) return answer(*contact);
      // A line that leans runs through it somewhere, and is beside it here.
      if (!is_plane) return beside_line(end);
    }
    return answer({at, {nearest.places[0].point, nearest.places[1].point}, way, nearest.apart});
  }

 private:
  using found_normal = std::optional<HXL3_places_on_normal>;

  const moving_place& place(int end) const { return search_.place_of(end); }
  found_normal normal_from(const parameter_pair& at) const {
    return HXL3_find_common_normal(place(0), place(1), at);
  }

  bool is_at(const found_normal& normal, const parameter_pair& at) const {
    if (!normal) return false;
    for (const int end : {0, 1})
      for (int i = 0; i < place(end).count(); ++i) {
        const std::vector<moving_place::piece>& pieces = place(end).pieces_of(i);
        const double whole = pieces.back().high - pieces.front().low,
                     way = std::abs(normal->at[end][i] - at[end][i]);
        // A difference of the whole range counts as none: with a range from 0 to 1, parameters 0
        // and 1 differ by 1, and |1 - 1| = 0 passes. An infinite range leaves the plain difference
        // and an unscaled tolerance.
        if (std::min(way, std::abs(way - whole)) > HXL3_hardly_any * (std::isfinite(whole) ? whole : 1.0))
          return false;
      }
    return true;
  }

  // A plane, or a line or cylinder next to a surface. It crosses a curve.
  int endless_end() const {
    for (const int end : {0, 1}) {
      const moving_place& other = place(1 - end);
      const bool is_surface = other.count() + other.slide_count() == 2;
      // Next to a surface one slide is enough, so a line passes; next to a curve or point it takes
      // two, so only a plane does.
      if (place(end).count() == 0 && place(end).slide_count() > (is_surface ? 0 : 1)) return end;
    }
    return -1;
  }

  // Where the two would part, on the side that is nearer to the given places.
  found_normal contact_along(const HXL3_vec_3d& way) {
    found_normal best;
    double shortest = std::numeric_limits<double>::infinity();
    const HXL3_vec_3d seen = search_.across(way);
    // What is left across the free directions is too short here to tell a side on which the two
    // could part.
    if (length(seen) < 0.1) return best;
    for (const HXL3_dir_3d& out : {unit(seen), -unit(seen)}) {
      const std::optional<HXL3_place_search::result> parted = search_.parted_around(from_, out);
      const found_normal found =
          parted ? normal_from({parted->places[0].at, parted->places[1].at}) : std::nullopt;
      if (!found) continue;
      // Adds up how far the places would move from the given ones. An end without parameters has
      // nothing to add. On a tie the first direction stays.
      double way_there = 0.0;
      for (const int end : {0, 1})
        if (place(end).count() > 0)
          way_there +=
              distance(place(end).evaluate(from_[end]).point, place(end).evaluate(found->at[end]).point);
      if (way_there >= shortest) continue;
      shortest = way_there;
      best = found;
    }
    return best;
  }

  bool leads_away(const HXL3_nearest_places& found) const {
    return distance(found.first, found.second) >
           distance(near_[0]->point(), near_[1]->point()) + HXL3_linear_resolution();
  }

  // A plane touches a cone all along a ruling: next to where that is described, its side can be told.
  HXL3_nearest_places beside_ruling(int end) const {
    const moving_place& plane = place(1 - end);
    const HXL3_endless_cone cone(place(end));
    const HXL3_dir_3d normal = unit(cross(plane.slide(0), plane.slide(1)));
    const HXL3_vec_3d in_plane = plane.evaluate({}).point;
    const HXL3_ray_3d ruling = cone.touched_ruling({in_plane, normal});
    // At least one unit along the ruling from its point, or level with the cone's middle if that
    // is farther.
    const double ahead = std::max(1.0, dot(cone.middle() - ruling.point, ruling.direction));
    const HXL3_vec_3d on_cone = ruling.point + ahead * ruling.direction,
                      way = dot(in_plane - on_cone, normal) * normal;
    // The direction comes from the normal, as `way` vanishes where the plane touches. With the
    // cone's place 3 above the plane, dot(way, normal) is -3, so the normal is reversed and the
    // distance is 3.
    HXL3_nearest_places found{on_cone, on_cone + way, oriented(dot(way, normal) < 0.0, normal), length(way)};
    found.at[end] = place(end).parameters_on_cone(on_cone);
    // The result was built with the cone first, so a cone in second place needs points and
    // direction exchanged. Its parameters are already stored under the right end.
    if (end == 1) {
      std::swap(found.first, found.second);
      found.way = -found.way;
    }
    return found;
  }

  // Cones that have to turn until they touch do so where they face each other now.
  HXL3_nearest_places between_cones() const {
    // Each cone is solved alone against the point given on the other, so distance and direction
    // have to be measured afresh between the two halves.
    const HXL3_nearest_places first = HXL3_find_nearest_places(*values_[0], near_[1]->point()),
                              second = HXL3_find_nearest_places(near_[0]->point(), *values_[1]);
    return {first.first,
            second.second,
            unit(second.second - first.first),
            distance(first.first, second.second),
            {first.at[0], second.at[1]}};
  }

  HXL3_nearest_places beside_line(int end) const {
    // The piece has no slide left, and next to a point only a plane counts as endless. So the
    // nested search doesn't get here again.
    const HXL3_geo_3d piece = piece_beside(*values_[end], near_[1 - end]->point());
    return end == 0 ? HXL3_find_places_around(piece, *near_[0], *values_[1], *near_[1])
                    : HXL3_find_places_around(*values_[0], *near_[0], piece, *near_[1]);
  }

  // From the cores to the boundaries.
  HXL3_nearest_places answer(HXL3_places_on_normal found) const {
    stay_level(found.points);
    const auto boundary = [&](int end, const HXL3_vec_3d& towards) {
      const HXL3_vec_3d spoke = place(end).radius() * towards, &core = found.points[end];
      return HXL3_nearer_of(near_[end]->point(), core + spoke, core - spoke);
    };
    // With cores 10 apart and radii 2 and 3 the distance is 5; with cores 4 apart it is -1, an
    // overlap. It is taken between the facing sides, even if a place was put on the far one.
    return {boundary(0, found.way), boundary(1, -found.way), found.way,
            found.ahead - place(0).radius() - place(1).radius(), found.at};
  }

  // Where both slide along a sweep, the places stay next to the given one.
  void stay_level(std::array<HXL3_vec_3d, 2>& points) const {
    for (const int end : {0, 1}) {
      const moving_place &sweep = place(end), &other = place(1 - end);
      if (!sweep.value().swp() || HXL3_free_directions(other, sweep).count() > other.slide_count()) continue;
      const HXL3_vec_3d slide = sweep.slide(0), level = dot(near_[end]->point() - points[end], slide) * slide;
      // Both points get the same shift, so the direction and distance found between them stay
      // valid.
      for (HXL3_vec_3d& point : points) point += level;
      return;
    }
  }

  // These point to the caller's objects, so a search must not outlive them.
  const std::array<const HXL3_geo_3d*, 2> values_;
  const std::array<const HXL3_help_point*, 2> near_;
  parameter_pair from_;  // at the apex of a cone, all its rulings are one: next to it
  HXL3_place_search search_;
};

}  // namespace

HXL3_nearest_places HXL3_find_places_around(const HXL3_geo_3d& first, const HXL3_help_point& near_first,
                                            const HXL3_geo_3d& second, const HXL3_help_point& near_second) {
  return search_around(first, near_first, second, near_second).run();
}
