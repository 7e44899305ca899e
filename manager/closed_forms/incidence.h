#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "foundation/thresholds.h"
#include "values/rigid_motion.h"

class HXL3_orientation;

// A geometry of the body lies on a known one, or at a distance from it. Of the two, the wider one is the
// locus: a plane, a line or a point. It may belong to the body.
struct HXL3_incidence {
  HXL3_g_node_type locus;
  HXL3_dir_3d direction{};  // of the line, or the normal of the plane
  bool is_locus_on_body = false;
  double distance = 0.0;  // of a plane along its normal
  HXL3_vec_3d own{}, known{};
  HXL3_vec_3d separation_direction{};  // from where the body has come, if both geometries now coincide
  // The direction of the narrower geometry, where the distance depends on it: of a line that passes a line,
  // or of a circle that touches a plane with its rim, so far from the centre.
  std::optional<HXL3_dir_3d> other_direction = {};
  double rim = 0.0;
  double growth = 0.0, rim_growth = 0.0;  // derivatives by the radius of the body
  // Of a circle on a sphere, whose distance and radius are the legs of a right-angled triangle: 1 where the
  // sphere grows, else -1. Then `growth` is half the derivative of the squared distance.
  double squared = 0.0;

  struct offset {
    double distance, growth;
  };
  offset with_larger_radius(double by) const {
    if (squared == 0.0) return {distance + by * growth, growth};
    const double squares = distance * distance + by * (2.0 * growth + by * squared),
                 there = std::sqrt(std::max(squares, HXL3_relative_rounding));
    return {there, (growth + by * squared) / there};
  }

  bool is_on(HXL3_g_node_type kind) const {
    return locus == kind && !other_direction && HXL3_is_zero_length(distance);
  }
  bool is_on_rim() const { return locus == HXL3_g_node_type::plane && other_direction; }
  bool is_parallel_to(const HXL3_direction_pair& pair) const {
    return parallel(direction, is_locus_on_body ? pair.from : pair.to);
  }
  // Of a body that needn't turn, and has no other constraints.
  HXL3_vec_3d shortest_translation() const {
    HXL3_translation found(HXL3_nearly_parallel);
    found.move_onto({locus, direction, known - own});
    return found.vector();
  }
};

// The shortest arm that determines a direction. Two bores of a shaft are only aligned within the resolution,
// which mustn't keep the shaft from turning.
inline double HXL3_shortest_lever() { return HXL3_negligible * HXL3_current_globals().model_size; }
inline bool HXL3_is_lever(const HXL3_vec_3d& arm) { return length(arm) > HXL3_shortest_lever(); }

// Two incidences may imply a condition on a direction of the body: the normal of a plane through two known
// points is perpendicular to the line between these. Adds the conditions that follow from all pairs.
void HXL3_add_directions_of_pairs(std::span<const HXL3_incidence> incidences, bool is_single,
                                  HXL3_orientation& orientation);
