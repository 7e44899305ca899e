/*
 * Builds small models of points, lines, planes and bodies, evaluates them and compares places,
 * statuses and counts of moves with what the numbers allow. The fixture holds four fixed planes
 * and a post, a beam and a ring that depend on them. Its tests change a value or a constraint,
 * evaluate again and look at what has followed and what has stayed. The other tests build models
 * of their own, among them nets and frames that need a simultaneous solution and new parts that
 * have several places to go. An undo() leads to where the last evaluate() began, also across later
 * calls of re_evaluate().
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numeric>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::dimension, in_memory::geometry;

// A post stands on the floor, a beam leads from its top to the wall, and a ring hangs on the beam. Each is
// determined by the geometry before it.
class outward_evaluation : public testing::Test {
 protected:
  // The body runs after the member initialisers, so all geometry and the numeric distances exist
  // by now. Together they leave one solution near the drawing: the foot at (20, 30, 0), the top at
  // (20, 30, 40) and the hook at (0, 10, 50).
  outward_evaluation() {
    app.coincident(top, post);
    app.coincident(post, foot);
    app.parallel(post, floor);
    app.coincident(beam, top);
    app.coincident(beam, hook);
    app.coincident(ring, slope);
    app.concentric(ring, hook);
    app.radius(ring, 2);
  }
  // The fixed planes are left out, since only the six dependent pieces can lose their definition.
  // A test that frees one of them has to check statuses itself.
  void expect_solved() {
    EXPECT_TRUE(app.satisfied());
    for (geometry* each : {foot, post, top, hook, beam, ring})
      EXPECT_EQ(app.status(each), HXL3_G_WELL_DEFINED);
  }

  // Has to stay the first member: the initialisers below call it, and members are initialised in
  // the order of their declaration.
  application app;
  // The planes are z = 0, x = 0, y = 0 and y + z = 0, all through the origin.
  geometry *floor = app.fixed(app.plane({}, {0, 0, 1})), *wall = app.fixed(app.plane({}, {1, 0, 0})),
           *side = app.fixed(app.plane({}, {0, 1, 0})), *slope = app.fixed(app.plane({}, {0, 1, 1}));
  // Everything is drawn slightly off its solution, so that the first evaluation has to move it.
  // The ring lies in the slope with its axis through the hook. From (0, 10, 50) that leads 30 back
  // in y and in z, to a centre at (0, -20, 20).
  geometry *foot = app.point({20.1, 30, 0.1}), *top = app.point({20, 30.2, 40}),
           *hook = app.point({0.1, 10, 50}), *post = app.line({20, 30, 0}, {0, 0.01, 1}),
           *beam = app.line({0, 10, 50}, {20, 20.1, -10}),
           *ring = app.circle({0, -20, 20}, {0.01, 1, 1}, 2.1);
  // These need the geometry above and so come after it. Tests change the values through these
  // pointers, and erase one of the constraints to get a loose foot.
  dimension *height = app.distance(top, floor, 40), *reach = app.distance(foot, wall, 20),
            *depth = app.distance(foot, side, 30), *on_floor = app.coincident(foot, floor),
            *on_wall = app.coincident(hook, wall), *hook_height = app.distance(hook, floor, 50),
            *hook_depth = app.distance(hook, side, 10);
};

// The height reaches the top, and the beam through it. The ring depends on the hook and the slope
// alone, so its count of moves must stay the same.
TEST_F(outward_evaluation, moves_only_geometry_that_depends_on_a_changed_value) {
  app.evaluate();
  expect_solved();
  const int moves_before = ring->n_moves;
  height->value = 41;
  // Even when a full evaluation is allowed, a mere change of value has to be followed
  // incrementally.
  EXPECT_EQ(app.re_evaluate(true), HXL3_INCREMENTAL);
  expect_solved();
  EXPECT_NEAR(top->at.z, 41, 1e-7);
  EXPECT_EQ(ring->n_moves, moves_before);

  // Only geometry goes back. The height still asks for 41, so the next evaluation has work to do.
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_NEAR(top->at.z, 40, 1e-7);
  app.re_evaluate();  // the value is still there
  expect_solved();
}

// Neither the point apart nor the free variable is bound by any constraint or equation, so they
// must not disturb how the rest is placed.
TEST_F(outward_evaluation, keeps_its_plan_beside_unconstrained_geometry_and_variables) {
  geometry* apart = app.point({90, 0, 0});
  app.free_variable(3);
  for (const double value : {41, 42, 43}) {
    height->value = value;
    app.evaluate();
    expect_solved();
    // Runs in the first round only, since the exchange leaves a null pointer. The values 42 and 43
    // are thus evaluated in a graph that has lost a node.
    if (apart) app.erase(std::exchange(apart, nullptr));
  }
}

// The first equation reads number - 7 = 0, the second one driven - 6 * number = 0. So the number 7
// puts the top at 42, and 8 puts it at 48.
TEST_F(outward_evaluation, is_driven_by_variables_that_equations_determine) {
  in_memory::variable *number = app.free_variable(1), *driven = app.value_of(height);
  auto* told = app.linear({{1, number}}, -7);
  app.linear({{1, driven}, {-6, number}});
  for (const double value : {7, 8}) {
    // The constant stands on the same side as the number, hence the minus sign.
    told->constant = -value;
    app.evaluate();
    expect_solved();
    EXPECT_NEAR(number->value, value, 1e-8);
    EXPECT_NEAR(top->at.z, 6 * value, 1e-7);
  }
  // The constant is still -8, but the variable goes back together with the geometry, to 7 and 42
  // from before the last evaluation.
  app.undo();
  EXPECT_NEAR(number->value, 7, 1e-8);
  EXPECT_NEAR(top->at.z, 6 * 7, 1e-7);
}

// Gaps and boards have to be solved for simultaneously.
TEST(outward_evaluation_of_loose_geometry, keeps_gaps_equal_between_loose_boards) {
  // No gap has a length of its own, only equality with the first one. So no board can be placed
  // before the others: the width of the last one moves all of them.
  application app;
  constexpr int count = 4;
  constexpr double thick = 2;
  const vec x{1, 0, 0};
  in_memory::geometry *face = app.fixed(app.plane({}, x)), *end = app.fixed(app.plane({30, 0, 0}, -1 * x));
  in_memory::dimension* width = nullptr;
  std::vector<in_memory::variable*> gaps;
  // Ties each gap to the first one, which itself gets no equation. Five gaps have four equations,
  // and the fifth condition is the fixed distance of 30 between face and end.
  const auto add_gap = [&](in_memory::geometry* to) {
    gaps.push_back(app.value_of(app.distance(face, to, 1)));
    if (gaps.size() > 1) app.linear({{1, gaps.back()}, {-1, gaps.front()}});
  };
  for (int i = 0; i < count; ++i) {
    in_memory::geometry *left = app.plane({5.0 * i + 4, 0, 0}, -1 * x),
                        *right = app.plane({5.0 * i + 6, 0, 0}, x);
    add_gap(left);
    // Overwritten in each round, so that after the loop it is the thickness of the last board.
    width = app.distance(left, right, thick);
    // The next gap begins at this side. The lambda holds the variable by reference and sees the
    // change.
    face = right;
  }
  // Closes the row at the far wall. Without it the gaps would be equal but of any size.
  add_gap(end);
  app.evaluate();
  // The first round changes nothing and checks the plain solution, (30 - 4 * 2) / 5 = 4.4 for each
  // gap. In the second one the last board is 5 thicker, and the gaps shrink to 3.4.
  for (const double wider : {0.0, 5.0}) {
    width->value = thick + wider;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    for (in_memory::variable* gap : gaps)
      EXPECT_NEAR(gap->value, (30 - count * thick - wider) / (count + 1), 1e-7);
    // By now this is the right side of the last board, which hangs on all the gaps before it.
    EXPECT_EQ(app.status(face), HXL3_G_WELL_DEFINED);
  }
}

// The radius 2 of the ring passes to the other circle and to the model, and from there to the
// image. The model follows the top at (20, 30, 41), so the image in the wall x = 0 comes to (-20,
// 30, 41).
TEST_F(outward_evaluation, finds_equal_radii_and_mirrored_halves) {
  geometry *other = app.circle({50, 0, 0}, {0, 0, 1}, 3), *image = app.sphere({-20, 30, 39}, 1),
           *model = app.sphere({20, 30, 40}, 2.2);
  app.equal_radius(other, ring);
  app.equal_radius(model, ring);
  app.concentric(model, top);
  app.symmetric(model, image, wall);
  app.evaluate();
  expect_solved();
  const int moves_before = other->n_moves;
  height->value = 41;
  EXPECT_EQ(app.re_evaluate(true), HXL3_INCREMENTAL);
  expect_solved();
  EXPECT_NEAR(other->radius, 2, 1e-8);
  // It shares only a radius with the ring, and that doesn't depend on the height.
  EXPECT_EQ(other->n_moves, moves_before);
  EXPECT_EQ(app.status(image), HXL3_G_WELL_DEFINED);
  EXPECT_NEAR(image->at.z, 41, 1e-7);
  EXPECT_NEAR(image->radius, 2, 1e-8);
}

// The last evaluate() has gone from 41 to 42, and the two calls of re_evaluate() after it set no
// new place to return to.
TEST_F(outward_evaluation, is_undone_to_the_last_one) {
  app.evaluate();
  for (const double value : {41, 42}) {
    height->value = value;
    app.evaluate();
    expect_solved();
  }
  const int moves_before = ring->n_moves;
  for (const double value : {43, 44}) {
    height->value = value;
    app.re_evaluate();
  }
  app.undo();
  EXPECT_NEAR(top->at.z, 41, 1e-7);
  // A second undo takes back the first one, and so leads to the latest result again.
  app.undo();
  EXPECT_NEAR(top->at.z, 44, 1e-7);
  EXPECT_EQ(ring->n_moves, moves_before);
}

// On the line, the gradient has no component across it.
TEST(outward_points, leave_the_line_on_which_they_are_drawn) {
  // Both planes contain the x axis, on which the corners are drawn. In either one the triangle has
  // to open sideways.
  for (const vec& normal : {vec{0, 0, 1}, vec{0, 1, 1}}) {
    application app;
    geometry *paper = app.fixed(app.plane({}, unit(normal))), *corners[3];
    for (int i = 0; i < 3; ++i) app.coincident(corners[i] = app.point({0.9 * i, 0, 0}), paper);
    app.distance(corners[0], corners[1], 1);
    app.distance(corners[1], corners[2], 1);
    // With sides of 1, three points on a line have their ends 2 or 0 apart. For 1.5 the middle
    // corner has to leave the line by sqrt(1 - 0.75 * 0.75), about 0.66.
    app.distance(corners[0], corners[2], 1.5);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// The foot can slide towards the wall and back, with all that stands on it.
TEST_F(outward_evaluation, places_geometry_on_a_loose_foot) {
  // Without this distance the foot keeps one freedom, along x, and hands it on to post, top and
  // beam. Hook and ring don't depend on the foot and stay well defined.
  app.erase(reach);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (geometry* each : {foot, post, top, beam}) EXPECT_EQ(app.status(each), HXL3_G_UNDER_DEFINED);
  for (geometry* each : {hook, ring}) EXPECT_EQ(app.status(each), HXL3_G_WELL_DEFINED);

  const vec foot_before = foot->at;
  height->value = 41;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_TRUE(app.satisfied());
  // Exactly zero, not just small: a change of height gives no reason to use the freedom of the
  // foot.
  EXPECT_EQ(length(foot->at - foot_before), 0);

  // Belongs to no model. It only describes the constraint about which the check below asks.
  dimension proposed;
  proposed.type = HXL3_DISTANCE;
  const auto check = [&](geometry* a, geometry* b) {
    return HXL3_check(app.system(), &proposed, app.node(a), app.node(b));
  };
  EXPECT_EQ(check(foot, top), HXL3_CHECK_NOT_POSSIBLE) << "they slide together";
  // The foot slides while the hook stays, so their distance can still change. The top always goes
  // along with the foot.
  EXPECT_EQ(check(foot, hook), HXL3_CHECK_POSSIBLE);
}

// The knot is nearer to its place under the floor, but there the lamp has no solution.
TEST_F(outward_evaluation, gives_up_solutions_that_leave_later_geometry_none) {
  // The three corners leave the knot two places, (50, 50, 20) and (50, 50, -20). Drawn at -1, it
  // has 19 to go to the lower one and 21 to the upper one.
  geometry *knot = app.point({50, 50, -1}), *lamp = app.point({50, 50, -2});
  for (const vec& corner : {vec{40, 40, 0}, vec{60, 40, 0}, vec{50, 65, 0}})
    app.distance(knot, app.fixed(app.point(corner)), length(corner - vec{50, 50, 20}));
  app.distance(lamp, knot, 5);
  // From the upper place to this point it is 20, just the 5 + 15 that the lamp spans, which puts
  // it at (50, 50, 25). From the lower place it would be 60.
  app.distance(lamp, app.fixed(app.point({50, 50, 40})), 15);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  expect_solved();
}

// The ball touches the floor, and has a distance from the top.
TEST_F(outward_evaluation, moves_a_ball_that_hangs_on_changed_geometry) {
  // Radius and floor put the centre at z = 10, the side puts it at y = 30, and the top at (20, 30,
  // 40) is 30 higher. So a chain of hypot(30, 30) leads 30 along x, to 50.
  geometry* ball = app.sphere({50, 30.1, 10}, 10);
  app.radius(ball, 10);
  app.tangent(ball, floor);
  app.distance(ball, side, 30)->to_centre();
  dimension* chain = app.distance(ball, top, std::hypot(30, 30))->to_centre();
  const vec ball_before = ball->at, top_before = top->at;
  app.evaluate();
  expect_solved();
  EXPECT_NEAR(ball->at.x, 50, 1e-7);

  // The top is still 30 higher, so the chain now reaches 40 along x, to 60. With the height of 50
  // below, the top is 40 higher, 30 remain, and the ball returns to 50.
  chain->value = 50;
  app.re_evaluate();
  expect_solved();
  EXPECT_NEAR(ball->at.x, 60, 1e-7);
  height->value = 50;
  app.re_evaluate();
  expect_solved();
  EXPECT_NEAR(ball->at.x, 50, 1e-7);

  app.undo();  // to before the first one
  EXPECT_LT(length(ball->at - ball_before), 1e-7);
  EXPECT_LT(length(top->at - top_before), 1e-7);
}

// By the same construction plan.
TEST_F(outward_evaluation, finds_the_same_as_a_re_evaluation_where_only_values_have_changed) {
  // Both balls rest on the floor beside the side plane, but only one hangs on the top. The other
  // can slide along x and has nothing to do with the height.
  geometry *ball = app.sphere({50, 30, 10}, 10), *apart = app.sphere({90, 90, 10}, 10);
  for (geometry* each : {ball, apart}) {
    app.radius(each, 10);
    app.tangent(each, floor);
    app.distance(each, side, each->at.y)->to_centre();
  }
  app.distance(ball, top, std::hypot(30, 30))->to_centre();
  app.evaluate();
  const int moves_before = apart->n_moves;
  // The chain of about 42.4 has a solution for both: the top is 35 and then 40 above the centre of
  // the ball, which leaves about 24 and 14.1 along x.
  for (const double value : {45, 50}) {
    height->value = value;
    app.evaluate();
    expect_solved();
    EXPECT_EQ(app.status(ball), HXL3_G_WELL_DEFINED);
    EXPECT_EQ(app.status(apart), HXL3_G_UNDER_DEFINED);
  }
  EXPECT_EQ(apart->n_moves, moves_before);
  // The last evaluation began at 45, where the one before had ended.
  app.undo();
  EXPECT_NEAR(top->at.z, 45, 1e-7);
}

// Coordinates are written directly here, and the evaluation has to notice that by itself. With the
// floor at 1 the hook comes to z = 51, which puts the centre of the ring at (0, -20.5, 20.5).
TEST_F(outward_evaluation, follows_geometry_that_the_application_has_moved) {
  app.evaluate();
  const int moves_before = ring->n_moves;
  floor->at.z = 1;
  ring->at.y += 2;
  app.re_evaluate();
  expect_solved();
  // The ring was pushed and its hook has moved as well, but both lead to one single move.
  EXPECT_EQ(ring->n_moves, moves_before + 1);
}

// A second height with the same value is redundant and still counts as solved. Only unequal
// values, 40 and 45, make a conflict.
TEST_F(outward_evaluation, reports_a_conflict_of_values_until_it_is_gone) {
  app.evaluate();
  dimension* second_height = app.distance(top, floor, 40);
  app.evaluate();
  expect_solved();
  second_height->value = 45;
  // A conflict can't be settled along the known plan, so the model is evaluated in full. The ring
  // doesn't hang on the height and stays well defined.
  EXPECT_EQ(app.re_evaluate(true), HXL3_FULL);
  EXPECT_FALSE(app.satisfied());
  EXPECT_NE(app.status(second_height), HXL3_D_SOLVED);
  EXPECT_EQ(app.status(ring), HXL3_G_WELL_DEFINED);

  // Repeating the evaluation of an unchanged conflict must neither shift the blame nor move the
  // top.
  const HXL3_d_node_status verdict = app.status(height);
  const int moves_before = top->n_moves;
  app.evaluate();  // nobody has changed anything
  EXPECT_EQ(app.status(height), verdict);
  EXPECT_EQ(top->n_moves, moves_before);

  second_height->value = 40;
  app.re_evaluate(true);
  expect_solved();
}

// For a crank of 4 the nearest end is about (2.83, 2.83), and that is farther from the line than
// the rod of 2 reaches. But the piston at 2.73 can stay, as 2.73 + 2 is more than 4, and only the
// pin has to go elsewhere.
TEST(outward_evaluation_of_loose_geometry, leaves_a_piston_where_a_much_longer_crank_can_reach_it) {
  application app;
  geometry *pin = app.point({1, 1, 0}), *piston = app.point({1 + std::sqrt(3.0), 0, 0});
  app.coincident(pin, app.fixed(app.plane({0, 0, 0}, {0, 0, 1})));
  app.coincident(piston, app.fixed(app.line({0, 0, 0}, {1, 0, 0})));
  dimension* radius = app.distance(app.fixed(app.point({0, 0, 0})), pin, std::sqrt(2.0));
  app.distance(pin, piston, 2);
  app.evaluate();
  radius->value = 4;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(piston->at.x, 1 + std::sqrt(3.0), 1e-9);
}

// A chain hangs by its middle. So that is placed first, and goes to the front of the plane in which it was
// drawn.
TEST(outward_evaluation_of_loose_geometry, begins_next_to_geometry_that_stays) {
  // The points are drawn 0.9 apart, so each bar is too short at first. The middle one goes
  // straight up by 1, and the others then arrange themselves around it.
  application app;
  geometry* links[5];
  for (int i = 0; i < 5; ++i) {
    links[i] = app.point({0.9 * i, 0, 0});
    if (i > 0) app.distance(links[i - 1], links[i], 1);
  }
  app.distance(links[2], app.fixed(app.plane({}, {0, 0, 1})), 1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(length(links[2]->at - vec{1.8, 0, 1}), 0, 1e-7);
}

// A mast of tetrahedra whose first one leans a little: far up, all have gone further than their edges are
// long.
TEST(outward_evaluation_of_loose_geometry, keeps_a_mast_from_folding) {
  // All distances come from the ideal places, so a solution exists, while the joints are drawn up
  // to 0.17 away from theirs. Nothing is fixed, and the mast may lean as a whole.
  constexpr int count = 600;
  constexpr double rise = 0.5, off = 0.1;
  application app;
  std::vector<geometry*> joints;
  std::vector<vec> places, drawn;
  for (int i = 0; i < count; ++i) {
    const double turn = 2.0 * i;
    places.push_back({std::cos(turn), std::sin(turn), rise * i});
    drawn.push_back(places[i] + off * vec{std::sin(7.0 * i), std::sin(11.0 * i), std::sin(13.0 * i)});
    joints.push_back(app.point(drawn[i]));
    // Each joint gets bars to the three before it, which leaves it two mirrored places. The first
    // three joints have fewer, and max keeps the index from going below zero.
    for (int k = std::max(0, i - 3); k < i; ++k)
      app.distance(joints[i], joints[k], length(places[i] - places[k]));
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  double furthest = 0;
  for (int i = 0; i < count; ++i) furthest = std::max(furthest, length(joints[i]->at - drawn[i]));
  // The mast is 299.5 high, so 12 allows for the lean that small errors add up to, but not for a
  // part that folds back.
  EXPECT_LT(furthest, 12);
}

// The generator gives whole numbers below 2^32, so each coordinate is at least 0 and less than 1.
vec point_in_cube(std::mt19937& random) {
  vec at;
  for (double* part : {&at.x, &at.y, &at.z}) *part = static_cast<double>(random()) / 4294967296.0;
  return at;
}

// Joints with redundant bars, drawn a little off. Placed one by one, some would change sides, and the next
// one would have no solution.
TEST(outward_evaluation_of_loose_geometry, solves_a_frame_simultaneously) {
  constexpr int count = 150;
  for (int seed = 0; seed < 20; ++seed) {
    std::mt19937 random(seed);
    const auto anywhere = [&random] { return point_in_cube(random); };
    application app(1e-8, 10);
    geometry* paper = app.fixed(app.plane({}, {0, 0, 1}));
    // Every third frame is flat and every second one has three fixed joints, so that the seeds
    // cover all four combinations.
    const bool is_flat = seed % 3 == 0;
    std::vector<geometry*> joints;
    std::vector<vec> places;
    for (int i = 0; i < count; ++i) {
      places.push_back(anywhere());
      if (is_flat) places[i].z = 0;
      const bool is_fixed = i < 3 && seed % 2 == 0;
      // A fixed joint has to be exactly in its place, since it can't move there. The others are
      // drawn up to 0.01 off in each coordinate.
      joints.push_back(app.point(places[i] + (is_fixed ? 0.0 : 0.01) * anywhere()));
      if (is_fixed)
        app.fixed(joints[i]);
      else if (is_flat)
        app.coincident(joints[i], paper);
      // Three bars hold a joint in space, so each fourth joint gets one too many. In the plane two
      // would do, and most of the bars are redundant.
      int bars_left = is_fixed ? 0 : i % 4 == 0 ? 4 : 3;
      // Goes back from the newest joint and skips those that are too far away, so a joint can end
      // up with fewer bars than planned.
      for (int k = i - 1; k >= 0 && bars_left > 0; --k) {
        const double apart = length(places[i] - places[k]);
        if (apart > 0.45) continue;
        app.distance(joints[i], joints[k], apart);
        --bars_left;
      }
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// The same with plates that have their corners at the joints.
TEST(outward_evaluation_of_loose_geometry, solves_a_shell_simultaneously) {
  constexpr int count = 100;
  for (int seed = 0; seed < 10; ++seed) {
    std::mt19937 random(seed);
    application app(1e-8, 10);
    std::vector<vec> places;
    std::vector<geometry*> joints;
    // The corners share one small motion, so that the plate keeps its true shape and is only
    // misplaced. Their places must have been added before. With an offset of 0 the plate is
    // exactly in place.
    const auto add_plate = [&](std::initializer_list<int> corners, double off) {
      const motion away = motion::translation(off * point_in_cube(random)) *
                          motion::rotation(places[*corners.begin()], unit(point_in_cube(random)), off);
      geometry* plate = app.set({});
      for (const int i : corners) {
        geometry* corner = app.point(away(places[i]));
        app.move_to_set(corner, plate);
        // The first plate at a place provides the joint, later ones are attached to it. This needs
        // a new index to be equal to the number of joints, so new corners have to be listed first
        // and in order.
        i < std::ssize(joints) ? void(app.coincident(corner, joints[i])) : joints.push_back(corner);
      }
      return plate;
    };
    for (int i = 0; i < 3; ++i) places.push_back(point_in_cube(random));
    app.fixed(add_plate({0, 1, 2}, 0));
    for (int i = 3; i < count; ++i) {
      places.push_back(point_in_cube(random));
      std::vector<int> others(i);
      // Filled from the back, the list runs from i - 1 down to 0. The partition then brings joints
      // nearer than 0.6 to the front and keeps the newest first among them.
      std::iota(others.rbegin(), others.rend(), 0);
      std::ranges::stable_partition(others,
                                    [&](int other) { return length(places[i] - places[other]) < 0.6; });
      add_plate({i, others[0], others[1]}, 0.01);
      // The fourth joint has only three others, so others[3] exists from i = 4 on. Where there is
      // no third corner, the plate is just a rod between two joints.
      i % 3 == 0 && i > 3 ? add_plate({i, others[2], others[3]}, 0.01) : add_plate({i, others[2]}, 0.01);
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// The image alone can follow its model, or keep a distance from it, but not both.
TEST(outward_evaluation_of_loose_geometry, solves_mirrored_bodies_simultaneously) {
  for (const std::string held : {"mirror", "model", "nothing"}) {
    SCOPED_TRACE(held);
    application app;
    geometry *model = app.set({}), *image = app.set({}), *mirror = app.plane({}, {1, 0, 0});
    geometry* base = app.set({mirror, app.plane({}, {0, 1, 0})});
    // Puts the image a little beside its true place, turned and shifted as a whole, so that all
    // pairs are wrong at first.
    const motion away = motion::translation({0.1, -0.2, 0.1}) * motion::rotation({}, {1, 2, 3}, 0.05);
    std::vector<geometry*> points, images;
    for (int i = 0; i < 40; ++i) {
      const vec at{4 + std::sin(i), 3 * std::cos(2 * i), 3 * std::sin(3 * i)};
      points.push_back(app.point(at));
      images.push_back(app.point(away({-at.x, at.y, at.z})));
      app.move_to_set(points.back(), model);
      app.move_to_set(images.back(), image);
      app.symmetric(points.back(), images.back(), mirror);
    }
    // The length is taken to the ideal image, not to the drawn one. So all constraints have the
    // mirrored model as a common solution.
    const auto keep_apart = [&](int i, int k) {
      const vec a = points[i]->at, b = points[k]->at;
      app.distance(points[i], images[k], length(a - vec{-b.x, b.y, b.z}));
    };
    keep_apart(0, 7);
    keep_apart(12, 30);
    if (held == "mirror") app.fixed(base);
    if (held == "model") app.fixed(model);
    // The image is as far behind the mirror as its point is before it, so this agrees with the
    // symmetry.
    app.distance(mirror, images[20], points[20]->at.x);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// What hangs on two joints of a net stays beside them when they are lifted. Carried along, all was so taut
// that nothing could move without the others.
TEST(outward_evaluation_of_loose_geometry, leaves_a_lifted_net_slack) {
  // The joints are drawn 0.9 apart for bars of 1, and so the net has some slack. The lifted joint
  // has the index 3528 = 42 * 84, the first of its row, on the edge of the net.
  constexpr int width = 84, count = width * width;
  application app(1e-8, count);
  std::vector<geometry*> joints;
  for (int i = 0; i < count; ++i) {
    joints.push_back(app.point({0.9 * (i % width), 0.9 * (i / width), 0}));
    // The first joint of a row must not be tied to the end of the row before.
    if (i % width != 0) app.distance(joints[i - 1], joints[i], 1);
    if (i >= width) app.distance(joints[i - width], joints[i], 1);
  }
  dimension* height = app.distance(app.fixed(app.plane({}, {0, 0, 1})), joints[count / 2], 1);
  app.evaluate();
  for (const double next : {2.0, 3.0}) {
    height->value = next;
    app.re_evaluate();
  }
  std::vector<vec> before;
  for (const geometry* joint : joints) before.push_back(joint->at);
  height->value = 3.01;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  int moved = 0;
  for (int i = 0; i < count; ++i) moved += length(joints[i]->at - before[i]) > 1e-9;
  // The last lift is only 0.01. Of the 7056 joints, the slack around the lifted one should take
  // that up within fewer than 100.
  EXPECT_LT(moved, 100);
}

// As new parts are drawn. On which side of the planes it belongs is open.
TEST(outward_placement, only_translates_a_part_that_was_drawn_in_its_reference_planes) {
  struct mate {
    bool is_from_side;  // else from its corner
    bool is_to_wall;    // else to the origin
    double value;
  };
  const std::vector<mate> cases[] = {
      {{true, false, 40}, {false, true, 40}},
      {{true, false, 10}, {false, true, 10}, {false, false, 50}},
      {{false, false, 50}, {true, false, 10}},
  };
  for (const std::vector<mate>& mates : cases) {
    SCOPED_TRACE(&mates - cases);
    application app;
    geometry *corner = app.point({}), *side = app.plane({}, {0, -1, 0}),
             *end = app.plane({9, 0, 0}, {1, 0, 0});
    app.set({corner, side, end});
    geometry *origin = app.fixed(app.point({})), *wall = app.fixed(app.plane({}, {0, -1, 0}));
    // The corner lies in the side plane, and the wall passes through the origin. So either way of
    // measuring asks for the same shift along y.
    for (const auto& [is_from_side, is_to_wall, value] : mates)
      app.distance(is_from_side ? side : corner, is_to_wall ? wall : origin, value);
    app.distance(end, origin, 20);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Directions that are still the drawn ones prove that the part was shifted and not turned.
    EXPECT_NEAR(length(side->along - vec{0, -1, 0}) + length(end->along - vec{1, 0, 0}), 0, 1e-9);
  }
}

// Between its head and its foot a post is 4 long, and that fits upright only below the floor. It goes there
// while it is being mated. But where it had its place above, it stays there, and the value is wrong.
TEST(outward_placement, shifts_a_part_across_a_plane_unless_it_was_solved_on_the_other_side) {
  for (const bool had_place : {false, true}) {
    SCOPED_TRACE(had_place);
    application app;
    geometry *foot = app.point({0, 0, 3}), *head = app.point({0, 0, 7});
    geometry *front = app.plane({}, {1, 0, 0}), *side = app.plane({}, {0, 1, 0});
    app.set({foot, head, front, side});
    // Front and head leave the post free to slide along y. With the third plane it has a definite
    // place, which the later evaluation has to respect.
    app.distance(head, app.fixed(app.plane({}, {0, 0, 1})), 7);
    app.distance(front, app.fixed(app.plane({9, 0, 0}, {1, 0, 0})), 2);
    if (had_place) app.distance(side, app.fixed(app.plane({0, 9, 0}, {0, 1, 0})), 2);
    app.evaluate();
    EXPECT_EQ(app.status(foot), had_place ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED);
    app.distance(foot, app.fixed(app.plane({}, {0, 0, 1})), 11);
    app.re_evaluate();
    // Below the floor the head at -7 and the foot at -11 satisfy both values. Above, with the head
    // at 7 and the foot at 3, a distance of 11 is wrong.
    EXPECT_EQ(bool(app.satisfied()), !had_place);
    EXPECT_NEAR(foot->at.z, had_place ? 3 : -11, 1e-9);
    EXPECT_NEAR(head->at.z, had_place ? 7 : -7, 1e-9);
  }
}

// Between two pipes that lean a little against each other, a third one has no place on the floor, but one
// below.
TEST(outward_placement, leaves_pipes_on_the_floor_on_which_they_were_drawn) {
  application app;
  geometry *floor = app.fixed(app.plane({}, {0, 0, 1})),
           *last = app.fixed(app.cylinder({0, 0, 1}, {1, 0, 0}, 1));
  // Each pipe touches the floor and the one before it. The lambda moves last on, so the order of
  // the calls is the order on the floor.
  const auto add_pipe = [&](const vec& at, const vec& along) {
    geometry* pipe = app.cylinder(at, unit(along), 1);
    app.radius(pipe, 1);
    app.tangent(floor, pipe);
    app.tangent(last, pipe);
    last = pipe;
  };
  add_pipe({0, 1.94, 0.98}, {1, -0.03, -0.03});
  add_pipe({0, 3.98, 1.07}, {1, -0.03, -0.01});
  add_pipe({0, 6.1, 0.98}, {1, 0.03, 0.01});
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (const geometry& each : app.geometries()) EXPECT_GE(each.at.z, 0);
}

TEST(outward_placement, leans_a_beam_rather_than_shifting_it_through_the_floor_or_far_along_it) {
  // Shifted straight down to a head at 1, the beam would have its foot at -3, and that is 3 from
  // the floor too. The checks tell this solution from the leaning one.
  application app;
  geometry *foot = app.point({0, 0, 3}), *head = app.point({10, 0, 7});
  app.set({foot, head, app.plane({}, {0, 1, 0})});
  geometry* floor = app.fixed(app.plane({}, {0, 0, 1}));
  app.distance(foot, floor, 3);
  dimension* height = app.distance(head, floor, 7);
  app.evaluate();
  height->value = 1;  // straight as it was, its foot would be below the floor
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(foot->at.z, 3, 1e-9);
  EXPECT_NEAR(head->at.z, 1, 1e-9);

  app.erase(height);
  // The plane rises by only 0.02 per unit. To get 0.5 farther from it the head needs about 0.5 up,
  // but 0.5 / 0.02 = 25 along the floor.
  const vec before = head->at, slope = unit(vec{0.02, 0, 1});
  app.distance(head, app.fixed(app.plane({}, slope)), dot(before, slope) + 0.5);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(head->at - before), 1);  // the slope is as much farther away only after 25
}

// The shelf is drawn where the second distance already fits. Only the side that the first one asks
// for, whose value comes from an equation, sends it across.
TEST(outward_placement, goes_to_the_side_that_a_driven_distance_asks_for) {
  application app;
  geometry *shelf = app.plane({0, 0, -2}, {0, 0, 1}), *floor = app.fixed(app.point({}));
  app.set({shelf, app.point({1, 1, 1})});
  dimension* height = app.distance(shelf, floor, 2);
  height->on_side(shelf, HXL3_HALF_SPACE_NEGATIVE);
  app.linear({{1, app.value_of(height)}}, -2);
  app.distance(shelf, floor, 2);  // from where it was drawn, that is on the other side
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The centre can be placed, but the radius can't be 2 and 3, and neither of the two may pass as
// solved.
TEST(outward_placement, takes_no_side_where_two_radii_are_asked_for) {
  application app;
  geometry* ball = app.sphere({1, 2, 3}, 1);
  app.concentric(ball, app.fixed(app.point({})));
  const dimension *one = app.radius(ball, 2), *other = app.radius(ball, 3);
  app.evaluate();
  EXPECT_NE(one->status, HXL3_D_SOLVED);
  EXPECT_NE(other->status, HXL3_D_SOLVED);
}

// A box stands on the floor, at some distance from two walls. It goes there however it was drawn.
TEST(outward_placement, turns_a_body_to_the_directions_that_hold_it) {
  for (const double angle : {0.0, 0.1, 1.0, 3.0}) {
    application app;
    geometry *bottom = app.plane({}, {0, 0, -1}), *back = app.plane({}, {-1, 0, 0}),
             *left = app.plane({}, {0, -1, 0}), *corner = app.point({10, 20, 30});
    geometry* box = app.set({bottom, back, left, corner});
    // Carries the whole box away before any constraint exists, by turns from none up to 3 radians,
    // which is almost upside down.
    const motion off =
        motion::translation({50, 60, 70}) * motion::rotation({5, 5, 5}, unit({1, 2, 3}), angle);
    for (geometry* member : box->members) member->move(off);

    // The normals of the box point outwards and those of the floor and walls into the room, so
    // they have to be opposite. This rules out a box that is mirrored through the floor.
    app.coincident(bottom, app.fixed(app.plane({}, {0, 0, 1})))->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
    app.distance(back, app.fixed(app.plane({}, {1, 0, 0})), 5)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
    app.distance(left, app.fixed(app.plane({}, {0, 1, 0})), 7)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(box), HXL3_G_WELL_DEFINED);
    // The corner is 30 above the bottom, which only holds if the box stands upright again.
    EXPECT_NEAR(corner->at.z, 30, 1e-7);
  }
}

}  // namespace
