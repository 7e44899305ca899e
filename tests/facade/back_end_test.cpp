// This program finds an alternative solver beside it, so all its packages use that one.

#include "back_end/back_end.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "host/host.h"

namespace {

int n_calls(const char* name) { return static_cast<int>(std::ranges::count(calls_of_back_end(), name)); }

TEST(back_end, takes_the_place_of_the_manager) {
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

// This one lays all on each other: that does for a distance, where the plane is shifted by it.
TEST(back_end, gets_a_distance_as_a_coincidence_where_it_has_failed) {
  host cad;
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const lamp = cad.point(cad.body(), {3, 0, 1});
  cad.fix(floor->owner);
  cad.distance(floor, lamp, 5)->side = ZYR_IN_FRONT;
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(lamp->at.z, 5, 1e-9);
  EXPECT_EQ(floor->owner->package()->nelem(), 1);
}

TEST(back_end, is_left_out_where_the_settings_say_so) {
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
