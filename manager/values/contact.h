#pragma once

#include <array>

// A contact of two values: a pair of points with a common normal, by the parameters of their cores
// (HXL3_moving_shape).
struct HXL3_contact {
  std::array<std::array<double, 2>, 2> at{};
  // Where the boundary touches: 1 between the core and the other value, -1 beyond the core.
  std::array<int, 2> sides{1, 1};
  bool is_at_end = false;  // the values have a common normal there only once they touch
  double distance = 0.0;   // when it was found
};
