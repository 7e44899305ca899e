#pragma once

#include <vector>

#include "values/moving_place.h"

// Searches for the nearest places of two values, whose shapes it samples once.
//
// Samples tell where to begin. They lie in boxes, so that most pairs of them needn't be looked at. From the
// most promising ones Newton's method descends to where the distance is least.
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

  // If the second one is shifted.
  result nearest(const HXL3_vec_3d& shift = {});
  // What counts of a direction.
  HXL3_vec_3d across(const HXL3_vec_3d& v);
  // The shortest way by which it can be shifted in the direction to be so far apart, as the samples tell;
  // infinite when it is no shorter than the longest one that is asked for.
  double way_out(const HXL3_vec_3d& direction, double apart, double longest);

 private:
  struct sample {
    HXL3_vec_3d point;  // at the start, and
    HXL3_vec_3d now;    // across all free directions
    HXL3_moving_place::parameters at;
    HXL3_moving_place::pieces_at on;
  };
  struct sample_box {
    std::size_t first, end;
    double spacing;  // of the samples
    HXL3_vec_3d low, high;
  };
  struct member {
    HXL3_moving_place place;
    std::vector<sample> samples = {};
    std::vector<sample_box> boxes = {};
    bool is_sampled = false;
  };
  struct steps {
    const HXL3_moving_place::piece* on;
    double low, high;
  };
  struct sample_pair {
    double apart;
    double least;  // that may be found around it
    const sample *first, *second;
  };
  class descent;

  std::vector<steps> steps_along(const member& sampled, int parameter, const member& other) const;
  std::vector<steps> steps_along_cone(const member& cone, const member& other) const;
  void take_samples(member& sampled, const member& other);
  void see_samples();
  std::vector<sample_pair> promising_pairs(const HXL3_vec_3d& shift) const;
  double sampled_gap(const HXL3_vec_3d& shift, double little) const;

  std::array<member, 2> ends_;
  const bool lie_along_;                      // see HXL3_free_directions
  std::optional<HXL3_free_directions> free_;  // unless something has moved
};
