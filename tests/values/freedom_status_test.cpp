/*
 * Checks a record that packs binary choices, a mask of the kept ones and their number, with
 * negative codes for failure. Parts are joined, taken off again and stepped through.
 */
#include "values/freedom_status.h"

#include <gtest/gtest.h>

namespace {

bool operator==(const HXL3_freedom_status& a, const HXL3_freedom_status& b) {
  return a.code == b.code && a.kept_mask == b.kept_mask && a.length == b.length;
}

TEST(freedom_status, a_composite_gives_its_parts_back) {
  // The low part has three bits, so the high one shifts by 3: code 1 * 8 + 5 = 13, mask 2 * 8 + 1
  // = 17.
  const HXL3_freedom_status high{1, 2, 2}, low{5, 1, 3};
  HXL3_freedom_status whole = HXL3_freedom_status::concatenate(high, low);
  EXPECT_TRUE((whole == HXL3_freedom_status{13, 17, 5}));
  EXPECT_TRUE(whole.take_front(3) == low);
  EXPECT_TRUE(whole == high);
}

TEST(freedom_status, the_worse_failure_survives) {
  const HXL3_freedom_status placed{1, 0, 1}, failed{-2, 0, 1}, worse{-3, 0, 1};
  EXPECT_EQ(HXL3_freedom_status::concatenate(placed, failed).code, -2);
  EXPECT_EQ(HXL3_freedom_status::concatenate(failed, placed).code, -2);
  HXL3_freedom_status whole = HXL3_freedom_status::concatenate(worse, failed);
  EXPECT_EQ(whole.take_front(1).code, -3);
  // A failure has no bits to split, so it stays in the rest even at length 0.
  EXPECT_TRUE((whole == HXL3_freedom_status{-3, 0, 0}));
}

TEST(freedom_status, steps_through_the_free_choices) {
  HXL3_freedom_status status{4, 5, 4};  // positions 1 and 3 are free, the others keep their bits
  EXPECT_EQ(status.n_free_bits(), 2);
  // Counts in the free bits, worth 2 and 8, then wraps to the start.
  for (const int code : {4 + 2, 4 + 8, 4 + 8 + 2, 4}) {
    const int number = status.next_choice();
    EXPECT_EQ(status.code, code);
    EXPECT_EQ(status.choice_index() + 1, number);
  }
}

}  // namespace
