#pragma once

#include <array>
#include <limits>
#include <optional>

#include "values/help_point.h"
#include "values/place_search.h"

// How far two values are apart, and where: at the places that are nearest to each other of all, ends, edges
// and corners included. Values that cut each other are 0 apart.
struct HXL3_nearest_places {
  HXL3_vec_3d first;
  HXL3_vec_3d second;
  HXL3_dir_3d way;  // from the first to the second
  double apart = 0.0;
  std::array<HXL3_moving_place::parameters, 2> at = {};  // of the places, where they have any
  HXL3_vec_3d turn = {};  // by which `apart` grows, in place of a shift: see HXL3_moving_pair::places_for
  double growth = 0.0;    // that has to come before any shift: see HXL3_moving_pair::growth_for

  // Takes the help points there.
  void place(HXL3_help_point& on_first, HXL3_help_point& on_second) const;
};

// What leads apart from the nearest places: where the two touch or cut each other, it is perpendicular to
// both.
HXL3_dir_3d HXL3_way_between(const HXL3_place_search& search, const HXL3_place_search::result& nearest);

// Two values that may move, of whatever kinds. What isn't on the sides that are asked for is less than 0
// apart.
class HXL3_moving_pair {
 public:
  // With `lie_along`, a sweep lies along a plane, or will: it isn't cut by that far off.
  HXL3_moving_pair(const HXL3_geo_3d& first, const HXL3_geo_3d& second, const HXL3_asked_sides& sides = {},
                   bool lie_along = false);

  // An end, 0 or 1, from where it was at first. The radius is that of a circle, cylinder or sphere.
  void move(int end, const HXL3_transform_3d& motion, double radius);
  // What is evaluated by parameter may have another shape now.
  void change_shape(int end);

  HXL3_nearest_places nearest_places();
  // Where and which way they have to part or to approach to be so far apart, by the shortest shift: what
  // `apart` lacks of the distance is its length. So it is below 0 for two that cut each other, and not a
  // number when they do so wherever they are shifted. From a cone that runs through what is endless, too, and
  // into a tube, the second one has to turn first: about `turn`, by what is lacking as it is seen from that
  // far off. No shift is longer than the farthest one.
  HXL3_nearest_places places_for(double distance, double farthest = std::numeric_limits<double>::infinity());
  // Where these places were found for that distance: by how much the first one, or below 0 the second, is too
  // small to hold the other one so deep inside, wherever that is shifted.
  double growth_for(double distance, const HXL3_nearest_places& found);
  const HXL3_moving_place& place_of(int end) const { return cores_.place_of(end); }

 private:
  HXL3_nearest_places nearest_places(const HXL3_vec_3d& shift);
  HXL3_nearest_places places_beside(const HXL3_vec_3d& shift);
  bool is_on_side(int end, const HXL3_nearest_places& places, const HXL3_vec_3d& shift) const;
  HXL3_nearest_places by_boundaries(const HXL3_vec_3d& shift);
  HXL3_nearest_places before_plane(int plane, const HXL3_vec_3d& shift);
  HXL3_nearest_places within(int round, const HXL3_vec_3d& shift);
  bool find_way_out(const HXL3_nearest_places& nearest, double distance, double cut, double farthest);
  double way_out(const HXL3_vec_3d& direction, double distance, double longest);
  // The places next to which others are looked for.
  struct places_at {
    HXL3_place_search::places_at cores;
    std::optional<HXL3_place_search::places_at> boundaries;
  };
  void look(HXL3_place_search::care how);
  places_at last_places() const;
  HXL3_nearest_places places_around(places_at& at, const HXL3_vec_3d& shift);
  HXL3_vec_3d shortest_shift(const HXL3_vec_3d& from, double distance, double longest, double cut,
                             double enough);
  HXL3_nearest_places go_on(HXL3_vec_3d shift, double distance, double longest);

  const HXL3_asked_sides sides_;
  const bool lie_along_;
  HXL3_place_search cores_;
  const std::array<bool, 2> by_normal_;          // a side is told by the normal where the two are nearest
  const bool are_solid_;                         // all of one lies outside of the other
  std::optional<HXL3_place_search> boundaries_;  // when they are needed
  struct moved {
    HXL3_transform_3d motion;
    double radius;
  };
  std::array<std::optional<moved>, 2> moved_;
  bool has_way_out_ = true;  // from each other, as far as is known
  std::optional<HXL3_vec_3d> way_out_;
  double ahead_ = 0.0;  // so far in front of a plane all of the other one is clear of it
};

inline HXL3_nearest_places HXL3_find_nearest_places(const HXL3_geo_3d& first, const HXL3_geo_3d& second,
                                                    const HXL3_asked_sides& sides = {}) {
  return HXL3_moving_pair(first, second, sides).nearest_places();
}
