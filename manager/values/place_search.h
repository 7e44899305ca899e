#pragma once

#include <optional>
#include <vector>

#include "values/alignment_code.h"
#include "values/endless_cone.h"
#include "values/moving_place.h"

// Searches for the nearest places of two values, whose shapes it samples once, until they change.
//
// Each value is cut into cells, so small that the derivatives at its middle tell where a cell runs. From
// those that may hold the nearest places Newton's method descends to where the distance is least.
class HXL3_place_search {
 public:
  struct found_place {
    HXL3_vec_3d point;
    HXL3_moving_place::parameters at{};
  };
  struct result {
    std::array<found_place, 2> places;
    HXL3_vec_3d gap;
    double apart;
  };

  HXL3_place_search(const HXL3_geo_3d& first, const HXL3_geo_3d& second, HXL3_moving_place::taken_by how,
                    bool lie_along);

  const HXL3_moving_place& place_of(int end) const { return ends_[end].place; }
  void move(int end, const HXL3_transform_3d& motion, double radius);
  void change_shape(int end);

  // How the second one has to turn before any shift can take it to the asked sides of both: out of a cone, or
  // into a tube.
  std::optional<HXL3_endless_cone::turn> turn_for_way_out(const HXL3_asked_sides& sides);
  // If the second one is shifted. What is near enough needn't be the nearest.
  result nearest(const HXL3_vec_3d& shift = {}, double near_enough = 0.0);
  // The nearest ones around these parameters.
  using places_at = std::array<HXL3_moving_place::parameters, 2>;
  result nearest_around(const places_at& at, const HXL3_vec_3d& shift = {});
  // The same once the second one has gone that way, past the first one; none when it is endless.
  std::optional<result> parted_around(const places_at& at, const HXL3_dir_3d& way);
  // Those that are nearest next to each other may be missed where it is taken roughly.
  enum class care { everywhere, roughly, around_the_last };
  void look(care how) { care_ = how; }
  void look_around(const places_at& at) {
    last_places_ = at;
    care_ = care::around_the_last;
  }
  const places_at& last_places() const { return last_places_; }
  // From where a common normal of the two may be found, those first that are the nearest to one.
  std::vector<places_at> facing_places();
  bool are_beside(const places_at& a, const places_at& b) const;
  // What counts of a direction.
  HXL3_vec_3d across(const HXL3_vec_3d& v);
  // Some directions in which the second one gets out the soonest, if all of it goes past the first one.
  std::vector<HXL3_dir_3d> ways_past(double apart);

 private:
  struct cell {
    HXL3_moving_place::parameters at, half;  // its middle, and how far it reaches
    HXL3_moving_place::pieces_at on;
    HXL3_surface_evaluation middle;          // at the start
    HXL3_moving_place::parameters extent{};  // to which its places count: at an end only that one
    // Across all free directions: where it is now, and how it runs from there to its ends.
    HXL3_vec_3d now = {};
    std::array<HXL3_vec_3d, 2> along = {}, bend = {};
    HXL3_vec_3d twist = {};
    double radius = 0.0;
  };
  struct member {
    HXL3_moving_place place;
    std::vector<cell> cells = {};
    bool is_cut_up = false;
  };
  struct start {
    double apart;
    double least;  // that may be found around it
    std::array<const cell*, 2> cells;
  };
  class descent;
  class facing;

  static bool is_touch(double apart);  // nearer places needn't be looked for
  result settled(result found, const HXL3_vec_3d& shift);
  static void cut_up(member& whole);
  void see();
  void see_cells();
  std::optional<result> nearest_on_round(const HXL3_vec_3d& shift) const;
  template <typename Farthest, typename Visit>
  void visit_starts(const HXL3_vec_3d& shift, const Farthest& farthest_for, const Visit& visit) const;
  HXL3_vec_3d middle_of(int end) const;
  double extent(int end, const HXL3_dir_3d& direction) const;
  struct reach {
    HXL3_vec_3d way;
    double length;
  };
  static reach reach_against(const HXL3_vec_3d& direction, const cell& within);
  bool is_beside(const start& from, const result& found) const;
  bool may_be_nearer(const start& from, const HXL3_vec_3d& shift, double apart) const;
  HXL3_endless_cone::nearest_place next_on_cone(const HXL3_vec_3d& other, const HXL3_vec_3d& shift) const;

  std::array<member, 2> ends_;
  const bool lie_along_;                      // see HXL3_free_directions
  std::optional<HXL3_free_directions> free_;  // unless something has moved
  bool are_cells_seen_ = false;               // where they are now
  // Of one end, if it is a cone: no cells are needed for that, its nearest place to any other is known.
  int cone_end_ = -1;
  std::optional<HXL3_endless_cone> cone_;
  std::vector<start> starts_;
  std::optional<start> last_;  // that led to the nearest places
  places_at last_places_{};
  care care_ = care::everywhere;
};
