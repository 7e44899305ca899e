/*
 * Splits a string of two-way choices, and steps through the combinations of its free bits by
 * packing them into an ordinary number and spreading them out again.
 */
#include "values/freedom_status.h"

HXL3_freedom_status HXL3_freedom_status::take_front(int count) {
  if (code < 0) {
    length = 0;
    return {code, 0, count};
  }
  const std::uint32_t front = low_bits(count);
  const HXL3_freedom_status part{static_cast<std::int32_t>(code & front), kept_mask & front, count};
  const int shift = count & 31;
  *this = {code >> shift, kept_mask >> shift, length - count};
  return part;
}

int HXL3_freedom_status::choice_index() const {
  int index = 0;
  int place = 0;
  for (std::uint32_t rest = free_mask(); rest != 0; rest &= rest - 1, ++place)
    index |= (code >> std::countr_zero(rest) & 1) << place;
  return index;
}

int HXL3_freedom_status::next_choice() {
  // Counts up and wraps: with free positions 0 and 2, index 3 is followed by 0, and the answer is
  // 1.
  const std::uint32_t next = (choice_index() + 1) & low_bits(n_free_bits());
  std::uint32_t bits = code & kept_mask;
  int place = 0;
  for (std::uint32_t rest = free_mask(); rest != 0; rest &= rest - 1, ++place)
    bits |= (next >> place & 1) << std::countr_zero(rest);
  code = static_cast<std::int32_t>(bits);
  return static_cast<int>(next) + 1;
}
