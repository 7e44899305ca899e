#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

// How a geometry was placed among the mirror solutions of its case, as a string of two-way choices; or, when
// the code is negative, why it can't be placed.
struct HXL3_freedom_status {
  std::int32_t code = 0;        // choice bits, the first choice lowest; or the failure
  std::uint32_t kept_mask = 0;  // positions whose bit must stay as it is
  std::int32_t length = 0;      // number of positions

  constexpr HXL3_freedom_status& set(int new_code, int new_length = 1) {
    return *this = {new_code, 0, new_length};
  }

  static constexpr HXL3_freedom_status unique(int code) { return {code, 0, 0}; }

  constexpr int choice() const { return code & 1; }  // 0 takes the first solution, 1 the other

  // The choices of a case made of two: those of `low` come first. A failure wins, and the worse of two.
  static constexpr HXL3_freedom_status concatenate(const HXL3_freedom_status& high,
                                                   const HXL3_freedom_status& low) {
    const auto join = [&low](std::uint32_t a, std::uint32_t b) { return a << (low.length & 31) | b; };
    const bool has_failed = high.code < 0 || low.code < 0;
    return {has_failed ? std::min(high.code, low.code) : static_cast<std::int32_t>(join(high.code, low.code)),
            join(high.kept_mask, low.kept_mask), high.length + low.length};
  }
  // Takes the first choices away and answers them. A failure goes to both parts.
  HXL3_freedom_status take_front(int count);

  // --- Enumeration of the solutions: one for each combination of the free bits ---

  int n_free_bits() const { return std::popcount(free_mask()); }
  int choice_index() const;  // the number of the present combination
  int next_choice();  // steps to the next one, after the last to the first, and answers its number plus one

 private:
  // A record has a few positions at the most: `& 31` only keeps the shifts defined.
  static constexpr std::uint32_t low_bits(int count) { return (1u << (count & 31)) - 1; }
  constexpr std::uint32_t free_mask() const { return low_bits(length) & ~kept_mask; }
};
