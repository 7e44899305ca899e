// Constraints that others make superfluous.

#include <gtest/gtest.h>

#include "application/application.h"

namespace {

struct redundant_constraints : testing::Test {
  application app;

  using numbers = std::vector<int>;
};

}  // namespace
