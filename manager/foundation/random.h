#pragma once

#include <cstdint>

// A multiplicative congruential generator (Lehmer), with the same numbers on all platforms.
class HXL3_random {
 public:
  void reset() {
    state = 1;
    discard_first();
  }
  // An invalid state is replaced by a reset.
  void seed(std::int32_t number) {
    state = number;
    if (!is_valid()) reset();
    discard_first();
  }
  bool is_valid() const { return state >= 1 && state < modulus; }

  std::int32_t next() {
    if (!is_valid()) reset();
    return state = static_cast<std::int32_t>(std::int64_t{multiplier} * state % modulus);
  }
  double uniform() { return next() / double{modulus}; }  // in the open interval from 0 to 1

 private:
  static constexpr std::int32_t multiplier = 41358;
  static constexpr std::int32_t modulus = 2147483647;

  // The first numbers after a small state are small too.
  void discard_first() {
    for (int i = 0; i < 16; ++i) next();
  }

  std::int32_t state = 0;
};
