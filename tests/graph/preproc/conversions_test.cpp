// Constraints that say the same in another way.

#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"

namespace {

constexpr double right_angle = std::numbers::pi / 2;

struct conversions : testing::Test {
  application app;

};

}  // namespace
