/*
 * Solves assemblies that contain conflicts and checks what the engine reports, and what state it
 * leaves when a callback of the host throws or interferes. Conflicts come from two different
 * distances between the same elements, from fixed bodies or from random puzzles. Callbacks run in
 * the middle of a solve, so an exception has to pass through the engine to the test, which then
 * looks for constraints left released, converted or removed. Other tests call the engine again
 * from inside a callback and expect a refusal. Settings such as the solving mode are global and
 * are set by the tests that depend on them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <random>
#include <stdexcept>

#include "host/host.h"

namespace {

// Nested bodies with more constraints than can be satisfied.
struct puzzle : host {
  // The seed also chooses the solving mode: 42, 47 and 49 give the modes 0, 2 and 1, so the three
  // seeds used below cover all three.
  explicit puzzle(unsigned seed) : random(seed) {
    setMODE_SOLVE(static_cast<int>(seed % 3));
    std::vector<object*> things, bodies{body(), body(), body()};
    bodies.push_back(body(bodies[2]));
    for (object* each : bodies) {
      things.push_back(point(each, place()));
      // The order in which the two calls are evaluated is unspecified, and distributions differ
      // between standard libraries. A seed may thus give another puzzle elsewhere, so tests should
      // rely on properties and not on positions.
      things.push_back(line(each, place(), place()));
      things.push_back(plane(each, place(), place()));
      things.push_back(sphere(each, place(), 1));
    }
    fix(bodies[0]);
    for (int i = 0; i < 7; ++i) {
      std::ranges::shuffle(things, random);
      // Finds a partner in another body, since a distance within one body could not be changed by
      // moving bodies. The search always succeeds: there are sixteen things, and only four share
      // an owner.
      const auto second =
          std::ranges::find_if(things, [&](object* each) { return each->owner != things[0]->owner; });
      // The values run through 2, 3, 4, 5, 2, 3, 4.
      all.push_back(distance(things[0], *second, 2 + i % 4));
    }
  }
  vec place() {
    std::uniform_real_distribution<> coordinate(-9, 9);
    return {coordinate(random), coordinate(random), coordinate(random)};
  }

  std::mt19937 random;
  std::vector<constraint*> all;
};

// The engine's own judgement, where 0 means satisfied. The measured values are required as outputs
// but not used.
bool is_satisfied(constraint* constraint) {
  double value, measured;
  int direction, side, converted;
  return constraint->dimension->isnotchecked(value, measured, direction, side, converted) == 0;
}

TEST(reports, are_correct_and_repeatable) {
  for (const unsigned seed : {42, 47, 49}) {
    puzzle cad(seed);
    cad.solve();
    for (constraint* each : cad.all) {
      const auto n_reports = std::ranges::count(cad.reported, each);
      const bool is_released = each->dimension->is_ignored() != 0;
      // The right side is 0 or 1, so this also fails if a constraint is reported twice. A released
      // constraint must not be reported even though it is unsatisfied.
      EXPECT_EQ(n_reports, !is_satisfied(each) && !is_released) << "seed " << seed;
    }
    // A copy, because the list of the host describes its last solve and the next one changes it.
    // The order of the reports may differ between the two.
    const std::vector<constraint*> first = cad.reported;
    cad.solve();
    EXPECT_TRUE(std::ranges::is_permutation(cad.reported, first)) << "seed " << seed;
  }
}

// The constraint between a cone and its copy is unknown to the host, so the constraint that needs the copy is
// reported.
TEST(reports, name_the_unsatisfied_constraint_on_a_cone) {
  host cad;
  object *const ground = cad.body(), *const body = cad.body();
  cad.fix(ground);
  cad.fix(body);
  // Both bodies are fixed and the apexes lie apart, so the coincidence cannot be reached. The
  // report must carry the constraint that the host knows.
  constraint* const contact = cad.join(ZYR_COINCIDENCE, cad.cone(ground, {}, {0, 0, 1}, 0.4),
                                       cad.cone(body, {3, 4, 5}, {0, 0, 1}, 0.4));
  cad.solve();
  EXPECT_EQ(cad.reported, std::vector{contact});
}

TEST(reports, allow_the_host_to_delete_the_constraints) {
  static std::vector<constraint*> all;
  for (const bool is_sequential : {false, true}) {
    host cad;
    object *const floor = cad.point(cad.body(), {}), *const lamp = cad.point(cad.body(), {3, 0, 1});
    cad.fix(floor->owner);
    // Filled anew in each round, since the constraints belong to the host of that round and are
    // destroyed with it.
    all = {cad.distance(floor, lamp, 5), cad.distance(floor, lamp, 7)};
    if (is_sequential) cad.assembly()->package()->set_sequential(0);
    // Deletes the reported constraints while the engine is still delivering its report. The engine
    // must not touch them after the callback returns.
    EngineDimStatus([](void*, int& n, void**& dimensions, ZYR_dim_status*&) {
      for (int i = 0; i < n; ++i) static_cast<constraint*>(dimensions[i])->dimension.reset();
      return ZYR_GO_ON;
    });
    int stop;
    delete cad.assembly()->package()->solve(stop);
    // The distances 5 and 7 between the same points exclude each other, so at least one must have
    // been reported and deleted.
    EXPECT_TRUE(std::ranges::any_of(all, [](constraint* each) { return each->dimension == nullptr; }));
  }
}

TEST(reports, of_a_step_do_not_include_later_steps) {
  host cad;
  object* const floor = cad.plane(cad.body(), {}, {0, 0, 1});
  object *const lamp = cad.point(cad.body(), {3, 0, 1}), *const fly = cad.point(cad.body(), {3, 0, 9});
  cad.fix(floor->owner);
  cad.assembly()->package()->set_sequential(0);
  cad.distance(floor, lamp, 5);
  cad.distance(floor, lamp, 7);
  // Can be satisfied wherever the lamp ends up, because the fly is free to follow. It must not
  // appear in the report on the two conflicting distances before it.
  constraint* const last = cad.distance(lamp, fly, 2);
  // Solves twice, so that the state left by the first solve is tested as well.
  for (const char* solve : {"first", "second"}) {
    cad.solve();
    EXPECT_FALSE(cad.reported.empty()) << solve;
    EXPECT_EQ(std::ranges::count(cad.reported, last), 0) << solve;
    EXPECT_LT(last->error(), 1e-6) << solve;
  }
}

TEST(exceptions_of_the_host, leave_no_constraint_released) {
  host cad;
  setMODE_SOLVE(2);  // constraints are released until the others are satisfied
  object* const lamp = cad.point(cad.body(), {3, 0, 1});
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const corner = cad.point(floor->owner, {});
  cad.fix(floor->owner);
  // Two independent conflicts, 5 against 7 and 2 against 3, so constraints have to be released
  // before the solve can move anything.
  constraint* const all[] = {cad.distance(corner, lamp, 5), cad.distance(corner, lamp, 7),
                             cad.distance(floor, lamp, 2), cad.distance(floor, lamp, 3)};
  // Throws at the first motion, when the releases have been made but the solve has not ended. Each
  // constraint must be back in its package and active afterwards.
  cad.when_moved = [](object*) { throw 1; };
  EXPECT_THROW(cad.solve(), int);
  for (const constraint* each : all) {
    EXPECT_EQ(each->dimension->inpaq(), cad.assembly()->package());
    EXPECT_EQ(each->dimension->is_ignored(), 0);
  }
}

// Two distances are in conflict, and a callback throws at any of its calls. Afterwards both distances still
// exist, and the ground has no additional planes.
TEST(exceptions_of_the_host, leave_no_converted_distance) {
  static int until_error = 0;
  // Call number i, counted from 0, throws. If a solve makes 3 calls, rounds 0 to 2 throw, round 3
  // ends with the counter at 0, and round 4 leaves it at 1, which ends the loop.
  for (int i = 0; until_error <= 0; ++i) {
    host cad;
    object *const ground = cad.body(), *const floor = cad.plane(ground, {}, {0, 0, 1});
    object* const ball = cad.sphere(cad.body(), {0, 0, 3}, 1);
    cad.fix(ground);
    EngineHalfSpace([](void*, void*) { return ZYR_IN_FRONT; });
    // A negative counter never reaches 0 by counting down, so calls made while the distances are
    // created do not throw. Counting starts just before the solve.
    until_error = -1;
    EngineDimOrientation([](void*) {
      if (until_error-- == 0) throw 1;
      return ZYR_ORIENTATION_ANTI_ALIGNED;
    });
    cad.distance(floor, ball, 5);
    cad.distance(floor, ball, 9);
    until_error = i;
    try {
      cad.solve();
    } catch (int) {
    }
    eng_d** left;
    const int n_left = cad.assembly()->package()->lecture_cst(left);
    EXPECT_EQ(n_left, 2) << "at call " << i;
    // Each remaining distance must still lead to an object of the host, which a distance made by
    // the engine for its own use would not.
    for (int k = 0; k < n_left; ++k) EXPECT_NE(left[k]->getAPP(), nullptr) << "at call " << i;
    delete[] left;
    EXPECT_EQ(ground->package()->nelem(), 1) << "at call " << i;
  }
}

TEST(exceptions_of_the_host, prevent_changes_during_a_solve) {
  host cad;
  object *const floor = cad.point(cad.body(), {}), *const lamp = cad.point(cad.body(), {3, 0, 1});
  cad.fix(floor->owner);
  cad.distance(floor, lamp, 5);
  int n_moves = 0;
  cad.when_moved = [&](object*) {
    // The calls are refused for the package being solved and for a package inside it. The
    // expectations catch the errors here, so the running solve continues and can succeed.
    int stop;
    eng_pt further(nullptr, nullptr);
    for (const object* each : {cad.assembly(), lamp->owner}) {
      EXPECT_THROW(each->package()->solve(stop), ZYRInputError);
      EXPECT_THROW(each->package()->solvecourant(stop), ZYRInputError);
      EXPECT_THROW(each->package()->defgeom(1, &further, 0), ZYRInputError);
      EXPECT_THROW(each->package()->defcst(0, 0, static_cast<eng_c**>(nullptr)), ZYRInputError);
      EXPECT_THROW(each->package()->remise_a_jour(1), ZYRInputError);
    }
    ++n_moves;
  };
  EXPECT_TRUE(cad.solve());
  // Turns the lamp about the fixed point at the origin, which keeps their distance. The drag is
  // therefore possible and adds one motion to that of the solve.
  cad.drag({lamp->owner}, motion::rotation({}, {0, 0, 1}, 0.1));
  cad.end_drag();
  EXPECT_EQ(n_moves, 2);
}

TEST(exceptions_of_the_host, prevent_a_solve_around_the_solved_package) {
  host cad;
  object* const part = cad.body();
  // Both points are in the same body, so the distance belongs to the package of that body. The
  // callback then tries to solve the assembly around it.
  cad.distance(cad.point(part, {}), cad.point(part, {3, 0, 1}), 5);
  int n_moves = 0;
  cad.when_moved = [&](object*) {
    int stop;
    EXPECT_THROW(cad.assembly()->package()->solvecourant(stop), ZYRInputError);
    ++n_moves;
  };
  EXPECT_TRUE(cad.solve());
  EXPECT_GT(n_moves, 0);
}

// A host cancels a solve by throwing. That must not take longer than the whole solve.
TEST(exceptions_of_the_host, end_a_solve_quickly) {
  int calls = 0, last_call = -1;
  const surface_function bowl = [&](double u, double v) {
    // Both surfaces share the counter. It starts above -1, so the first run is never cancelled.
    if (++calls == last_call) throw std::runtime_error("cancelled");
    return surface_place{
        {u, v, 0.02 * (u * u + v * v)}, {1, 0, 0.04 * u}, {0, 1, 0.04 * v}, {0, 0, 0.04}, {}, {0, 0, 0.04}};
  };
  const auto time_to_solve = [&] {
    host cad;
    object* const below = cad.surface(cad.body(), -30, 30, -30, 30, bowl);
    object* const above = cad.surface(cad.body(), -30, 30, -30, 30, bowl);
    cad.fix(below->owner);
    cad.constrain(ZYR_CODE_TANGENCY, below, above);
    double shift[4][4] = {{1, 0, 0, 20}, {0, 1, 0, 10}, {0, 0, 1, 17}, {0, 0, 0, 1}};
    above->element->move_opt(shift);
    // Counts just the evaluations of the solve. In the second run the counter is still beyond the
    // chosen call during the preparation, so the exception cannot come too early.
    calls = 0;
    const std::clock_t start = std::clock();
    int stop;
    delete cad.assembly()->package()->solve(stop);
    return std::clock() - start;
  };
  const std::clock_t whole = time_to_solve();
  // Cancels late in the solve: after 600 evaluations in the first run, the second would throw at
  // number 500.
  last_call = calls * 5 / 6;
  // The function returns no time when it throws, so this measures from outside and includes the
  // preparation and the clean-up.
  const std::clock_t start = std::clock();
  EXPECT_THROW(time_to_solve(), std::runtime_error);
  EXPECT_LT(std::clock() - start, whole);
}

// The first pair of lines is almost parallel, but their closest points lie in the model. The second pair has
// a greater angle, but its closest points are far outside.
TEST(reports, do_not_include_lines_at_the_right_distance) {
  // The common perpendicular runs along x in both pairs, so the distance is 5. In the second pair
  // it is met where 200 + 0.01 z = 0, at z = -20000, whereas at z = 0 the lines are about 200
  // apart.
  for (const auto& [at, along] :
       {std::pair{vec{5, 0.004, 0}, vec{0, 5e-7, 1}}, {{5, 200, 0}, {0, 0.01, 1}}}) {
    host cad;
    object* const axis = cad.line(cad.body(), {0, 0, 0}, {0, 0, 1});
    object* const other = cad.line(cad.body(), at, unit(along));
    cad.fix(axis->owner);
    // With both lines fixed nothing can move, so success depends only on how the distance is
    // measured.
    cad.fix(other->owner);
    cad.distance(axis, other, 5);
    EXPECT_TRUE(cad.solve()) << at.y;
  }
}

}  // namespace
