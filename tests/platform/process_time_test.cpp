/*
 * Spins until the clock has gained 20, then sleeps for 200 ms, in which it must gain less than
 * 100.
 */
#include "platform/process_time.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

TEST(process_time, does_not_include_the_time_of_sleeping) {
  const std::int64_t start = HXL3_process_time();
  while (HXL3_process_time() < start + 20) {
  }
  const std::int64_t worked = HXL3_process_time();
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  EXPECT_LT(HXL3_process_time(), worked + 100);
}
