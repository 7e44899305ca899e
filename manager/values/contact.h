#pragma once

#include <array>

// Where two values touch: next to these parameters of their cores, see HXL3_moving_place, they have a common
// normal. On which sides of the cores their boundaries touch is told along it: 1 towards the other.
struct HXL3_contact {
  std::array<std::array<double, 2>, 2> at{};
  std::array<int, 2> sides{1, 1};
  bool is_at_end = false;  // there they have a common normal only once they touch
  double apart = 0.0;      // when it was found
};
