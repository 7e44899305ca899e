#pragma once

#include <cstdint>

// The same random numbers on every platform: each is the one before it times a constant, modulo a prime
// (Lehmer's method).
class HXL3_random {
 public:
  void reset() {
    state = 1;
    discard_first();
  }
  // A number that can't be a state is replaced by a reset.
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
  double uniform() { return next() / double{modulus}; }  // between 0 and 1, never either

 private:
  static constexpr std::int32_t multiplier = 41358;
  static constexpr std::int32_t modulus = 2147483647;

  // The first numbers after a small state are small too.
  void discard_first() {
    for (int i = 0; i < 16; ++i) next();
  }

  std::int32_t state = 0;
};
