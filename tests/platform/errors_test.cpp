/*
 * Throws a derived error, catches it by its base class and asks it for its classes by name.
 */
#include "platform/errors.h"

#include <gtest/gtest.h>

TEST(errors, are_caught_as_their_base_class_and_know_their_classes) {
  try {
    throw ZYRInputError();
  } catch (const ZYRError& error) {
    EXPECT_TRUE(error.IsAKindOf(ZYRInputError::ClassName()));
    EXPECT_TRUE(error.IsAKindOf("ZYRError"));
    EXPECT_FALSE(error.IsAKindOf("ZYROtherError"));
  }
}
