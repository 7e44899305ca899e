// What the passes do for rigid sets.

#include <gtest/gtest.h>

#include "application/application.h"

namespace {

struct rigid_sets : testing::Test {
  application app;
};

}  // namespace
