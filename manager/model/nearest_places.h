#pragma once

#include <vector>

#include "values/help_point.h"

class HXL3_dimension_data;

// A distance is measured where it is stationary. On curves and surfaces that wind, that may be a saddle: then
// other places nearby are nearer to each other, though the equations hold.

// Slides the places down to the nearest ones around them. Round geometry counts by its axis or centre.
void HXL3_slide_together(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                         HXL3_help_point& place2);

// The distances that have started at nearest places when something is placed. They shall end at such places:
//
//   while (distances.leave_saddles(it)) place it again
class HXL3_nearest_distances {
 public:
  // Passes over what isn't a distance from the boundary of a curve or surface, or hasn't started so.
  void add(HXL3_dimension_data& dimension, HXL3_geometry& g1, HXL3_geometry& g2);

  // Slides those that aren't at the nearest places to there, and moves the geometry to and fro until these
  // are as far apart as is asked. False when there was nothing to do.
  bool leave_saddles(HXL3_geometry& moving);
  void restore_places();  // to where they were before

 private:
  struct distance_between {
    HXL3_dimension_data* dimension;
    HXL3_geometry *g1, *g2;
    HXL3_help_point last1, last2;
  };
  std::vector<distance_between> distances_;
};
