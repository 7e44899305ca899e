#pragma once

#include "values/moving_place.h"

// How large a value is: the radii of the largest ball in it, and of the narrowest tube and the smallest ball
// around it. Of what is taken by its core, exactly; of evaluated shapes, at least. Whatever lies in another
// one is larger in none of them.
struct HXL3_extent {
  double ball_in_it = 0.0;
  double tube = 0.0;
  double ball = 0.0;
};
HXL3_extent HXL3_find_extent(const HXL3_moving_place& value);
// How deep the other one can lie in what is round at most, wherever it goes. Below 0 it doesn't fit.
double HXL3_most_depth(const HXL3_extent& round, const HXL3_extent& other);
