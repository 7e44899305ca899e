// Constraints that others make superfluous.

#include <gtest/gtest.h>

#include "graph/preproc/prepared_application.h"

namespace {

class redundant_constraints : public testing::Test, protected prepared_application {
 protected:
  // The constraints that still count, of these.
  std::vector<int> open(const std::vector<in_memory::dimension*>& constraints) {
    std::vector<int> found;
    for (std::size_t i = 0; i < constraints.size(); ++i)
      if (!app.node(constraints[i])->ends_not_open()) found.push_back(static_cast<int>(i));
    return found;
  }
  using numbers = std::vector<int>;
};

TEST_F(redundant_constraints, that_say_the_same_leave_the_one_that_says_most) {
  auto *a = app.line({}, {0, 0, 1}), *b = app.line({1, 0, 0}, {0, 0, 1}), *c = app.line({}, {1, 0, 0});
  const std::vector all{app.parallel(a, b), app.parallel(b, a), app.parallel(a, b), app.perpendicular(a, c)};
  all[1]->aligned();
  prepare().make_multiple_constraints_redundant();
  EXPECT_EQ(open(all), (numbers{1, 3}));
}

}  // namespace
