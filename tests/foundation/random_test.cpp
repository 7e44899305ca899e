/*
 * Compares the generator with its recurrence, computed in 64 bits, and counts its hits in ten
 * equal intervals.
 */
#include "foundation/random.h"

#include <gtest/gtest.h>

TEST(random, gives_the_same_numbers_on_all_platforms) {
  HXL3_random generator;
  generator.reset();
  EXPECT_EQ(generator.next(), std::int64_t{901021934} * 41358 % 2147483647);
  // The recurrence would keep 0 and 2147483647 at zero forever, so these seeds must be replaced,
  // here by one common state.
  for (const int no_state : {0, -5, 2147483647}) {
    generator.seed(no_state);
    EXPECT_EQ(generator.next(), std::int64_t{841438868} * 41358 % 2147483647);
  }
}

TEST(random, is_uniform) {
  HXL3_random generator;
  int count[10] = {};
  // uniform() has to stay below 1, or the index would be 10, past the end of the array.
  for (int i = 0; i < 100000; ++i) ++count[static_cast<int>(10 * generator.uniform())];
  for (const int hits : count) EXPECT_NEAR(hits, 10000, 400);
}
