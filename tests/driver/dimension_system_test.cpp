/*
 * Checks that a nested entry scope makes its own system's globals and resolution current, and that
 * leaving it brings back those of the outer one.
 */
#include "driver/dimension_system.h"

#include <gtest/gtest.h>

TEST(dimension_system, an_interrupted_system_is_current_again_after_the_call) {
  const HXL3_dimension_system outer(nullptr, 1e-6, 1000), inner(nullptr, 1e-7, 1000);
  const auto expect_current = [](const HXL3_dimension_system& system, double linear_resolution) {
    EXPECT_EQ(&HXL3_current_globals(), system.globals.get());
    EXPECT_EQ(HXL3_linear_resolution(), linear_resolution);
    EXPECT_EQ(HXL3_current_globals().undo_phase, 1);
  };

  const HXL3_api_entry_scope evaluation(outer);
  {
    const HXL3_api_entry_scope call(inner);
    expect_current(inner, 1e-7);
    // Creating a system doesn't make it current, and neither does its destruction, which comes
    // before the inner scope closes.
    const HXL3_dimension_system short_lived(nullptr, 1e-5, 1000);
    expect_current(inner, 1e-7);
  }
  expect_current(outer, 1e-6);
}
