#pragma once

#include <cstdint>

#include "foundation/globals.h"
#include "platform/fatal_error.h"

// A private bit for a walk to mark the nodes it has seen, held as long as the object lives. There are 32 for
// each dimension system. Giving a mark back leaves it on the nodes: a walk clears what it has marked.
class HXL3_mark {
 public:
  HXL3_mark() : bits(lowest_free_bit()) { HXL3_current_globals().marks_in_use |= bits; }
  ~HXL3_mark() { HXL3_current_globals().marks_in_use &= ~bits; }
  HXL3_mark(const HXL3_mark&) = delete;
  HXL3_mark& operator=(const HXL3_mark&) = delete;

  operator std::uint32_t() const { return bits; }

 private:
  static std::uint32_t lowest_free_bit() {
    const std::uint32_t in_use = HXL3_current_globals().marks_in_use;
    if (in_use == UINT32_MAX) HXL3_fatal_error("HXL3: more than 32 marks in use");
    return ~in_use & (in_use + 1);
  }

  const std::uint32_t bits;
};
