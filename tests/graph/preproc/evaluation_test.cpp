// All passes together.

#include <gtest/gtest.h>

#include <set>
#include <tuple>

#include "application/application.h"

namespace {

struct preprocessing : testing::Test {
  application app;
};

}  // namespace
