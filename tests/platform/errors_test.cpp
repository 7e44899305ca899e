#include "platform/errors.h"

#include <gtest/gtest.h>

TEST(errors, are_caught_as_what_they_derive_from_and_say_what_they_are) {
  try {
    throw ZYRInputError();
  } catch (const ZYRError& error) {
    EXPECT_TRUE(error.IsAKindOf(ZYRInputError::ClassName()));
    EXPECT_TRUE(error.IsAKindOf("ZYRError"));
    EXPECT_FALSE(error.IsAKindOf("ZYROtherError"));
  }
}
