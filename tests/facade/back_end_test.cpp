// This program has an alternative solver next to it, so all its packages use that one.

#include "back_end/back_end.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "host/host.h"

namespace {

int n_calls(const char* name) { return static_cast<int>(std::ranges::count(calls_of_back_end(), name)); }

TEST(back_end, replaces_the_built_in_solver) {
  calls_of_back_end().clear();
  {
    host cad;
    object *wall = cad.body(), *lamp = cad.body();
    object *hook = cad.point(wall, {0, 0, 5}), *ring = cad.point(lamp, {3, 0, 1});
    cad.fix(wall);
    cad.coincide(ring, hook);
    EXPECT_TRUE(cad.solve());
    EXPECT_EQ(hook->n_moves, 0);

    eng_s* const assembly = cad.assembly()->package();
    double size = 0;
    EXPECT_EQ(assembly->solved_by(), 2);
    EXPECT_EQ(assembly->GetModelSize(size), 1);
    EXPECT_EQ(size, 123);
  }
  EXPECT_EQ(n_calls("Create"), 1);
  EXPECT_EQ(n_calls("old heuristic"), 1);
  EXPECT_EQ(n_calls("set_option"), 1);
  EXPECT_EQ(n_calls("evaluate"), 1);
  EXPECT_EQ(n_calls("Delete"), 1);
}

// The back-end of this test makes every pair of ends coincide. For a distance from a plane, it needs the
// parallel plane.
TEST(back_end, receives_an_unsatisfied_distance_as_a_coincidence) {
  host cad;
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const lamp = cad.point(cad.body(), {3, 0, 1});
  cad.fix(floor->owner);
  cad.distance(floor, lamp, 5)->side = ZYR_IN_FRONT;
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(lamp->at.z, 5, 1e-9);
  EXPECT_EQ(floor->owner->package()->nelem(), 1);
}

TEST(back_end, is_not_used_when_the_settings_disable_it) {
  char off[] = "1", built_in[] = "0";
  for (char** const setting : {&PQV_MIGRATION_OFF, &SOLVER_FORCED}) {
    *setting = setting == &SOLVER_FORCED ? built_in : off;
    host cad;
    object *wall = cad.body(), *lamp = cad.body();
    cad.coincide(cad.point(lamp, {3, 0, 1}), cad.point(wall, {0, 0, 5}));
    EXPECT_EQ(cad.assembly()->package()->solved_by(), 1);
    *setting = nullptr;
  }
}

}  // namespace
