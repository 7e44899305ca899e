#pragma once

#include <cstdint>

// How many points (or lines, where two surfaces are cut along lines) two values have in common.
enum class HXL3_meeting : std::int32_t {
  none = -1,  // they don't meet; a point that is written nevertheless is the nearest place
  one = 0,
  many = 2,  // a whole curve: one value lies in the other, or two surfaces cross along it
};
