#include <gtest/gtest.h>

#include <numbers>

#include "host/host.h"

namespace {

constexpr double pi = std::numbers::pi;

TEST(host, a_lamp_is_put_on_a_table) {
  host cad;
  object *table = cad.body(), *lamp = cad.body();
  object* top = cad.plane(table, {0, 0, 1}, {0, 0, 1});
  object* foot = cad.plane(lamp, {3, 0, 5}, {0, 0.3, -1});
  cad.fix(table);
  cad.coincide(top, foot);
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(top->n_moves, 0);
  EXPECT_EQ(foot->n_moves, 1);
}

}  // namespace
