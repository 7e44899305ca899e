#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "closed_forms/told_turns.h"
#include "foundation/thresholds.h"
#include "values/turn_and_shift.h"

// Where a geometry of the body meets a known one: on the wider of the two, or at a distance from that, which
// counts along the normal of a plane.
struct HXL3_meeting {
  HXL3_held_place place;
  bool turns = false;  // its direction, since the wider one belongs to the body
  double distance = 0.0;
  HXL3_vec_3d from{}, to{};
  HXL3_vec_3d way_apart{};  // of the body
  // The direction of the narrower one, where the place follows from how it leans: on a line that passes the
  // wider one, or on the rim of a circle, so far from the centre along the normal of a plane.
  std::optional<HXL3_dir_3d> leaning = {};
  double rim = 0.0;
  double growth = 0.0, rim_growth = 0.0;  // of the distance and of the rim, with the radius of the body
  // Of a circle on a ball, whose distance and radius are the sides of a right-angled triangle: 1 where the
  // ball grows, else -1. Then `growth` is that of half of the square.
  double squared = 0.0;

  struct reach {
    double distance, growth;
  };
  reach with_larger_radius(double by) const {
    if (squared == 0.0) return {distance + by * growth, growth};
    const double squares = distance * distance + by * (2.0 * growth + by * squared),
                 there = std::sqrt(std::max(squares, HXL3_only_rounding));
    return {there, (growth + by * squared) / there};
  }

  bool is_on(HXL3_g_node_type wider) const {
    return place.on == wider && !leaning && HXL3_is_zero_length(distance);
  }
  // How far it is depends on a direction that has to be known first.
  bool is_on_rim() const { return place.on == HXL3_g_node_type::plane && leaning; }
  bool is_along(const HXL3_direction_pair& turn) const {
    return parallel(place.direction, turns ? turn.from : turn.to);
  }
  // The shortest one, of a body that needn't turn and is held by nothing else.
  HXL3_vec_3d shift() const {
    HXL3_shift found(HXL3_hardly_crossing);
    found.go_to({place.on, place.direction, to - from});
    return found.way();
  }
};

// Shorter ones tell no direction.
inline bool HXL3_is_lever(const HXL3_vec_3d& way) {
  return length(way) > HXL3_hardly_any * HXL3_current_globals().model_size;
}

// What the places of a body tell of how it is turned.
void HXL3_tell_leans(std::span<const HXL3_meeting> places, bool is_single, HXL3_told_turns& turns);
