// Evaluations of small models: statuses, undo, equations, sides and radii.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "application/application.h"

namespace {

// An empty model is a valid input for every step here: re_evaluate() has to give HXL3_FULL even
// though there is no geometry, and undo() just has to return, as nothing is asserted after it.
TEST(evaluation, of_nothing_is_done_at_once) {
  application app;
  app.evaluate();
  EXPECT_EQ(app.re_evaluate(), HXL3_FULL);
  app.undo();
}

// The foot already lies in its plane, so the set only has to slide along x, from the 2 at which
// the side is drawn. For 4, 1100 and 3e4 that is a shift of 2, 1098 or 29998 if it stays on its
// side, which tries the same solution over short and long ways.
TEST(evaluation, moves_a_part_by_the_given_transform) {
  for (const double far : {4.0, 1100.0, 3e4}) {
    SCOPED_TRACE(far);
    application app;
    auto *foot = app.plane({2, 1, 0}, {0, 0, 1}), *side = app.plane({2, 1, 0}, {1, 0, 0});
    app.set({foot, side, app.point({2, 3, 0})});
    app.coincident(foot, app.fixed(app.plane({}, {0, 0, 1})));
    app.distance(side, app.fixed(app.plane({}, {1, 0, 0})), far);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// equation->status is what the application was told, app.status() what the system answers when
// asked. Comparing the two after each step shows that no change of status goes unreported, even
// where there is no geometry to move.
TEST(evaluation, of_an_equation_alone_reports_its_status_every_time) {
  application app;
  // An equation sets the sum of its terms plus the constant to zero. Without terms this one reads
  // 1 = 0, so no evaluation can meet it, but it still gets a status.
  auto* equation = app.linear({}, 1);
  app.evaluate();
  const HXL3_d_node_status found = app.status(equation);
  EXPECT_EQ(equation->status, found);
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_EQ(equation->status, HXL3_D_UNKNOWN);
  app.evaluate();
  EXPECT_EQ(equation->status, found);
  app.undo();
  app.re_evaluate();  // which finds nothing to do
  EXPECT_EQ(equation->status, app.status(equation));
}

TEST(evaluation, stays_undone_when_there_is_nothing_to_do_again) {
  application app;
  auto* equation = app.linear({}, 1);
  app.evaluate();
  const HXL3_d_node_status found = app.status(equation);
  app.undo();
  const HXL3_d_node_status before = app.status(equation);
  // As there is nothing to do, this may not count as a step of its own. If it did, the undo to the
  // previous state would have something to take back, and the status would no longer be the one in
  // before.
  app.re_evaluate();
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_EQ(app.status(equation), before);
  app.undo();  // takes the first one back
  EXPECT_EQ(app.status(equation), found);
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_EQ(equation->status, before);
}

// The first undo puts the point back where it met the distance 5. Since 6 is asked for by then,
// that place says nothing about the constraint, and its status is HXL3_D_UNKNOWN. The second undo
// reverses the first, so the place found for 6 counts again.
TEST(evaluation, is_undone_without_a_report_of_changes_since) {
  application app;
  auto* gap = app.distance(app.fixed(app.point({})), app.point({4, 0, 0}), 5);
  app.evaluate();
  gap->value = 6;
  app.evaluate();
  app.undo();
  EXPECT_EQ(gap->status, HXL3_D_UNKNOWN);
  app.undo();
  EXPECT_EQ(gap->status, HXL3_D_SOLVED);
}

// Geometry that is fixed now stays, and its body with it. Once it is free again, it goes back with the
// others.
TEST(evaluation, is_undone_around_geometry_that_was_fixed_since) {
  for (bool is_whole_body : {true, false}) {
    application app;
    auto *corner = app.point({0, 0, 0}), *tip = app.point({1, 0, 0}), *other = app.point({5, 0, 0});
    auto* body = app.set({corner, tip});
    app.coincident(corner, app.fixed(app.point({1, 2, 3})));
    app.coincident(other, corner);
    app.evaluate();
    const vec found = tip->at;
    app.fixed(is_whole_body ? body : corner);
    // The places are those of the other point, which isn't fixed: the first undo takes it back to
    // where it was drawn, the second one returns it to the corner at (1, 2, 3). The tip is
    // compared exactly, because a member that stays may not even pick up rounding.
    for (const vec& place : {vec{5, 0, 0}, vec{1, 2, 3}}) {
      app.undo();
      EXPECT_EQ(tip->at, found);
      EXPECT_LT(length(other->at - place), 1e-13);
    }
    EXPECT_TRUE(app.satisfied());
    // Neither this call nor the one after the release may leave a step to undo. The next undo has
    // to reach the evaluation that moved the body, and so bring the tip from its found place to
    // (1, 0, 0) and then back.
    app.re_evaluate();
    app.free(is_whole_body ? body : corner);
    app.re_evaluate();
    for (const vec& place : {vec{1, 0, 0}, found}) {
      app.undo();
      EXPECT_LT(length(tip->at - place), 1e-13);
    }
  }
}

// The corner is 4 from the wall, so one distance holds and the other fails by 1. Both get
// HXL3_D_BETWEEN_FIXED all the same, since that status only says that nothing can move. Whether
// the value is met has to be asked with satisfied().
TEST(evaluation, reports_fixed_geometry_and_constraints_between_it) {
  application app;
  auto* corner = app.fixed(app.point({0, 0, 0}));
  auto* wall = app.fixed(app.plane({4, 0, 0}, {1, 0, 0}));
  auto* holds = app.distance(corner, wall, 4);
  auto* fails = app.distance(corner, wall, 5);
  app.evaluate();
  EXPECT_EQ(corner->status, HXL3_G_FIXED);
  EXPECT_EQ(app.status(wall), HXL3_G_FIXED);
  for (auto* between : {holds, fails}) {
    EXPECT_EQ(between->status, HXL3_D_BETWEEN_FIXED);
    EXPECT_EQ(app.status(between), HXL3_D_BETWEEN_FIXED);
  }
  EXPECT_TRUE(app.satisfied(holds));
  EXPECT_FALSE(app.satisfied(fails));
  EXPECT_EQ(corner->n_moves, 0);

  HXL3_set_option(app.system(), HXL3_OP_STATUS_250);
  app.evaluate();
  for (auto* between : {holds, fails}) EXPECT_EQ(between->status, HXL3_D_NOT_CHANGED) << "less is asked for";
}

TEST(evaluation, reports_constraints_within_a_rigid_set) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.point({1, 0, 0});
  // This name hides the vector function length() for the rest of the test, so it can't be called
  // here.
  auto* length = app.distance(a, b, 1);
  app.set({a, b});
  EXPECT_EQ(app.status(length), HXL3_D_BETWEEN_SET_MEMBERS);
  // Within a set the distance can't change, and its status is known without an evaluation. Once
  // one point leaves, it is an ordinary constraint that no evaluation has looked at yet, hence
  // HXL3_D_UNKNOWN.
  app.move_to_set(b, nullptr);
  EXPECT_EQ(app.status(length), HXL3_D_UNKNOWN);
}

// No evaluation is done in this test on purpose. What follows from the nodes alone is answered
// anyway: two fixed points, or one point with itself, leave no room to move. The fixed and the
// free point would need a solution to start from.
TEST(check, needs_an_evaluation_and_room_to_move) {
  application app;
  auto *a = app.fixed(app.point({0, 0, 0})), *b = app.fixed(app.point({1, 0, 0})), *c = app.point({2, 0, 0});
  in_memory::dimension proposed;
  proposed.value = 1;
  // The proposed dimension isn't added to the model. Its ends have to be set before the call, so
  // that they agree with the two nodes that are passed along with it.
  const auto check = [&](auto* first, auto* second) {
    proposed.first.on = first;
    proposed.second.on = second;
    return HXL3_check(app.system(), &proposed, app.node(first), app.node(second));
  };
  EXPECT_EQ(check(a, b), HXL3_CHECK_NOT_POSSIBLE);
  EXPECT_EQ(check(a, c), HXL3_CHECK_NOT_EVALUATED);
  EXPECT_EQ(check(c, c), HXL3_CHECK_NOT_POSSIBLE);
  EXPECT_EQ(HXL3_check(app.system(), &proposed, app.node(a), nullptr), HXL3_CHECK_UNKNOWN);
  EXPECT_FALSE(proposed.is_erased) << "the application hears nothing of the trial";
  // The trial must leave no constraint behind in the system either.
  EXPECT_EQ(HXL3_list_d_nodes(app.system(), 0, nullptr, nullptr), 0);
}

// The hand can move on a sphere of radius 3 around the hub. A second distance to the hub has
// nothing left to change, while one to the post can still choose a place on that sphere. Repeating
// both checks, with a re-evaluation between the rounds, shows that a trial leaves no trace that
// alters a later answer.
TEST(check, answers_the_same_when_nothing_has_changed) {
  application app;
  auto *hub = app.fixed(app.point({})), *post = app.fixed(app.point({0, 5, 0})), *hand = app.point({2, 1, 0});
  app.distance(hand, hub, 3);
  app.evaluate();
  for (int round = 0; round < 3; ++round) {
    for (const auto& [other, expected] :
         {std::pair{hub, HXL3_CHECK_NOT_POSSIBLE}, {post, HXL3_CHECK_POSSIBLE}}) {
      in_memory::dimension proposed;
      proposed.first.on = hand;
      proposed.second.on = other;
      EXPECT_EQ(HXL3_check(app.system(), &proposed, app.node(hand), app.node(other)), expected) << round;
    }
    app.re_evaluate();
  }
}

// There is no evaluation before these questions. The help points have to come from the drawing:
// (2, 0, 0) on the rim as it was given, and the point itself, which lies the 3 of the gap further
// out.
TEST(enquiries, answer_from_the_model_as_it_stands) {
  application app;
  auto* ring = app.circle({0, 0, 0}, {0, 0, 1}, 2);
  auto* point = app.point({5, 0, 0});
  auto* gap = app.distance(ring, point, 3)->to_point(ring, {2, 0, 0});
  double at[3] = {};
  HXL3_enquire_help_point(app.system(), app.node(ring), app.node(gap), at);
  EXPECT_LT(length(vec{at[0], at[1], at[2]} - vec{2, 0, 0}), 1e-12);
  HXL3_enquire_help_point(app.system(), app.node(point), app.node(gap), at);
  EXPECT_LT(length(vec{at[0], at[1], at[2]} - vec{5, 0, 0}), 1e-12);

  // The growth starts at 1 and the matrix at zero, so a call that wrote nothing would fail. For
  // geometry that hasn't moved, the result is the identity and a growth of 0.
  double rows[4][4] = {}, growth = 1;
  EXPECT_EQ(HXL3_enquire_transform2(app.system(), app.node(ring), rows, &growth), 0);
  for (int i = 0; i < 4; ++i)
    for (int k = 0; k < 4; ++k) EXPECT_EQ(rows[i][k], i == k);
  EXPECT_EQ(growth, 0);
}

TEST(enquiries, tell_where_a_dimension_ends_after_each_step) {
  // A curve returns its point with the first and second derivative. For y = t²/4 these are t/2 and
  // 1/2 in y, and they have to be kept in step with the point when the shape is changed.
  const auto arch = [](double t) {
    return in_memory::curve_point{{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}};
  };
  application app;
  auto* post = app.fixed(app.point({0, 1, 9}));
  for (auto* moved : {app.curve(arch, {-8, 8}), app.torus({}, {0, 0, 1}, 3, 1),
                      app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 3, 2), app.circle({}, {0, 0, 1}, 2)}) {
    auto* gap = app.distance(moved, post, 1)->to_boundary();
    const auto measured = [&] {
      double at[3] = {};
      HXL3_enquire_help_point(app.system(), app.node(moved), app.node(gap), at);
      return length(vec{at[0], at[1], at[2]} - post->at);
    };
    app.evaluate();
    EXPECT_NEAR(measured(), 1, 1e-6);
    app.undo();
    // As drawn, the four shapes are all more than 8 from the post at height 9. The torus comes
    // closest: its centre circle passes √(2² + 9²) ≈ 9.22 away, less the 1 of its tube, which
    // leaves 8.22. A help point that stayed at the solution would still measure 1.
    EXPECT_GT(measured(), 8);
    app.undo();  // takes the first one back
    EXPECT_NEAR(measured(), 1, 1e-6);
  }
}

// Wherever it ended before, and also when it goes to the centre of a circle that lies flat.
TEST(enquiries, tell_where_geometry_has_come_to_touch) {
  application app;
  const auto place = [&](in_memory::geometry* on, in_memory::dimension* of) {
    double at[3] = {};
    HXL3_enquire_help_point(app.system(), app.node(on), app.node(of), at);
    return vec{at[0], at[1], at[2]};
  };
  auto* rail = app.fixed(app.curve(in_memory::along_x, {-5, 5}));
  auto *ball = app.sphere({0, 0, 5}, 2), *ring = app.circle({1, 2, 3}, {0, 0, 1}, 1);
  // The start is chosen badly on purpose: (0, 0, 7) is the top of the ball, on the far side from
  // the rail. The help points of both ends have to move until they meet.
  auto* touch = app.tangent(ball, rail)->to_point(ball, {0, 0, 7})->to_parameter(rail, 0.1);
  auto* height = app.distance(ring, app.fixed(app.plane({}, {0, 0, 1})), 4);
  app.evaluate();
  EXPECT_LT(length(place(ball, touch) - place(rail, touch)), 1e-6);
  // The ring is drawn parallel to the floor at z = 3, and 4 is asked for, so it rises by 1. All of
  // its points are then equally near the floor, and the end is expected at its centre.
  EXPECT_LT(length(place(ring, height) - vec{1, 2, 4}), 1e-6);
}

TEST(evaluation, leaves_a_fixed_parameter_where_it_is) {
  for (bool is_curve_fixed : {true, false}) {
    application app;
    auto* rail = app.curve(in_memory::along_x, {-5, 5});
    if (is_curve_fixed) app.fixed(rail);
    auto *on = app.point({1, 1, 1}), *beside = app.point({2, 2, 2});
    // The first parameter is fixed at 0.4 for a point on the rail, the second at 3 for a point at
    // distance 1 from it. A free rail may move as well, so the expected places are taken from
    // rail->evaluate() after the evaluation, not from the drawing.
    app.fixed(app.parameter_of(app.coincident(on, rail)->to_parameter(rail, 0.4), rail));
    app.fixed(app.parameter_of(app.distance(beside, rail, 1)->to_parameter(rail, 3), rail));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(on->at - rail->evaluate(0.4).point), 1e-6);
    EXPECT_NEAR(length(beside->at - rail->evaluate(3).point), 1, 1e-6);
  }
}

// A square can't be negative. The width that its root was to be found from has a value of its own.
TEST(evaluation, keeps_variables_from_which_others_cannot_be_determined) {
  application app;
  auto *length = app.free_variable(1), *width = app.free_variable(1), *root = app.free_variable(1);
  // The first equation gives length = 4, the second length - 2 width = 0, so width = 2. The
  // residual gets its variables in the order of the list, x[0] being the width and x[1] the root,
  // and asks for root² = -2. The root keeps its 1, and the width may not be changed to help it.
  app.linear({{1, length}}, -4);
  app.linear({{1, length}, {-2, width}});
  auto* square = app.residual({width, root}, [](const auto& x) { return x[1] * x[1] + x[0]; });
  app.evaluate();
  EXPECT_NEAR(length->value, 4, 1e-9);
  EXPECT_NEAR(width->value, 2, 1e-9);
  EXPECT_EQ(root->value, 1);
  EXPECT_NE(app.status(square), HXL3_D_SOLVED);
}

// Placed one by one, each joint would add to the error of the last.
TEST(evaluation, leaves_a_chain_with_driven_lengths_near_where_it_is_drawn) {
  application app;
  // The three fixed points come first, so that the first link already has three predecessors to be
  // tied to. Link i is therefore chain[i + 3] in the comparison at the end.
  std::vector<in_memory::geometry*> chain;
  for (const vec& at : {vec{}, vec{3, 0, 0}, vec{0, 3, 0}}) chain.push_back(app.fixed(app.point(at)));
  std::vector<vec> start;
  for (int i = 0; i < 200; ++i) {
    start.push_back({1.0 * i, i % 3 - 1.0, 3 + 0.5 * (i % 4)});
    auto* link = app.point(start.back());
    in_memory::dimension* rods[3];
    for (int k = 0; k < 3; ++k) {
      auto* end = chain[chain.size() - 1 - k];
      // Each rod is asked to be 0.1 % longer than it is drawn, so every link has something to
      // correct.
      rods[k] = app.distance(link, end, 1.001 * length(link->at - end->at));
    }
    // The values of the first two rods become variables, of which only the ratio is kept; the
    // third keeps its length. That leaves one freedom per link to take up the stretch. Lengthening
    // the whole chain by 0.1 % would shift its far end, near x = 199, by about 0.2, well over the
    // 0.05 allowed.
    app.linear({{rods[1]->value, app.value_of(rods[0])}, {-rods[0]->value, app.value_of(rods[1])}});
    chain.push_back(link);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 200; ++i) EXPECT_LT(length(chain[i + 3]->at - start[i]), 0.05);
}

// The rim is drawn with its axis leaning by about 0.05 and passing beside the hub, so it has to be
// turned as well as shifted. It ends under-defined because its direction only follows the other
// circle, which is free itself.
TEST(evaluation, places_a_circle_by_its_axis) {
  application app;
  auto *hub = app.fixed(app.sphere({}, 1)), *ball = app.sphere({5, 0, 1}, 1);
  auto *rim = app.circle({0.1, 0, 2}, unit({0.05, 0, 1}), 1), *other = app.circle({3, 3, 2}, {0, 0, 1}, 1);
  app.concentric(rim, hub);
  app.parallel(rim, other);
  app.distance(rim, ball, 4);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(rim), HXL3_G_UNDER_DEFINED);
}

// A ball of radius 2 can simply be moved until the point lies on it, so its radius has to stay. A
// circle of radius 3 doesn't fit on such a ball: with the centre at height h above the circle, the
// radius is √(9 + h²), which is at least 3.
TEST(evaluation, changes_an_open_radius_only_where_it_has_to) {
  application app;
  auto *ball = app.sphere({1, 2, 3}, 2), *seated = app.sphere({1, 2, 3}, 2);
  app.coincident(ball, app.fixed(app.point({5, 0, 0})));
  app.coincident(seated, app.fixed(app.circle({}, {0, 0, 1}, 3)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ball->radius, 2, 1e-9);
  EXPECT_GE(seated->radius, 3 - 1e-8);
}

// Where the wall is drawn, the distance to the other point would have to be negative.
TEST(evaluation, moves_geometry_for_the_variables_that_it_drives) {
  application app;
  auto *bead = app.point({2, 1, 1}), *end = app.point({0, 3, 1});
  app.coincident(bead, app.fixed(app.line({}, {0, 0, 1})));
  auto* way = app.value_of(app.distance(end, bead, 1));
  auto* gap = app.value_of(app.distance(bead, app.plane({0.5, 0, 0}, {1, 0, 0}), 1));
  // The bead has to go to the z axis, which is 0.5 from the wall as drawn. The equation gives way
  // = 2 (gap - 0.7), and so -0.4 for that gap. Only when the wall moves until the gap exceeds 0.7
  // does the other distance become positive.
  app.linear({{1, gap}, {-0.5, way}}, -0.7);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_GT(way->value, 0);
}

// The nearest solution of the equations has a negative distance.
TEST(evaluation, leaves_no_distance_below_zero_that_equations_drive) {
  application app;
  std::vector<in_memory::variable*> steps;
  auto* last = app.fixed(app.plane({}, {1, 0, 0}));
  double x = 0;
  for (const double drawn : {7.0, 0.1, 6.0}) {
    auto* next = app.plane({x += drawn, 0, 0}, {1, 0, 0});
    steps.push_back(app.value_of(app.distance(last, next, drawn)));
    last = next;
  }
  // The steps have to add up to 9, and the first has to exceed the last by 1.5. The nearest values
  // to 7, 0.1 and 6 that do this are about 5.88, -1.27 and 4.38. The middle one can't be a
  // distance, so the others have to give way.
  app.linear({{1, steps[0]}, {1, steps[1]}, {1, steps[2]}}, -9);
  app.linear({{1, steps[0]}, {-1, steps[2]}}, -1.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(evaluation, takes_no_angle_without_a_sense_for_negative) {
  // Without an axis an angle lies between 0 and π, so each equation can only be met at the ends of
  // that range: a sum of 0 needs both angles to be 0, and a difference of π needs π and 0. Values
  // such as 0.1 and -0.1 would meet the first equation, but no two lines have them.
  for (const auto& [share, constant] : {std::pair{1.0, 0.0}, {-1.0, -std::numbers::pi}}) {
    application app;
    auto* shelf = app.fixed(app.line({}, {1, 0, 0}));
    const auto angle_to = [&](const vec& along, double drawn) {
      return app.value_of(app.angle(shelf, app.line({0, 1, 0}, along), drawn));
    };
    auto *first = angle_to({std::cos(0.1), std::sin(0.1), 0}, 0.1),
         *second = angle_to({std::cos(0.2), 0, std::sin(0.2)}, 0.2);
    app.linear({{1, first}, {share, second}}, constant);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << first->value << " and " << second->value;
  }
}

TEST(evaluation, closes_an_angle_by_an_equation) {
  application app;
  auto *up = app.line({}, {0, 0, 1}), *out = app.line({}, {std::sin(0.2), 0, std::cos(0.2)});
  auto *up2 = app.line({0, 5, 0}, {0, -std::sin(0.1), std::cos(0.1)}),
       *out2 = app.line({0, 5, 0}, {std::sin(0.4), 0, std::cos(0.4)});
  app.fixed(app.set({up, out}));
  app.set({up2, out2});
  app.linear({{1, app.value_of(app.angle(up, up2, 0.1))}}, 0);
  // Between up2 and out2 the angle is about 0.412. Once up2 is parallel to up, out2 can come no
  // nearer to out than 0.412 - 0.2 = 0.212. The 0.22 asked for is just within reach, so the part
  // has to be turned about the upright direction almost as far as it helps.
  app.linear({{1, app.value_of(app.angle(out, out2, 0.3))}}, -0.22);
  app.value_of(app.angle(up, out2, 0.4));  // follows
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(evaluation, measures_from_a_circle_without_a_radius) {
  for (const bool is_circle_fixed : {false, true})
    for (const bool is_radius_asked : {false, true})
      for (int kind = 0; kind < 4; ++kind) {
        application app;
        // With a radius of 0 the rim has shrunk to the centre, so there is no direction from the
        // centre to the nearest place on it. The radius is open unless it is asked for, and either
        // the circle or its partner has to move, which gives sixteen cases with the four kinds.
        auto* circle = app.circle({}, {0, 0, 1}, 0);
        auto* other = kind == 0   ? app.line({3, 0, 1}, {0, 1, 0.2})
                      : kind == 1 ? app.plane({3, 0, 0}, {1, 0, 0.1})
                      : kind == 2 ? app.cylinder({5, 0, 0}, {0, 1, 0.3}, 1)
                                  : app.point({3, 0, 1});
        app.fixed(is_circle_fixed ? circle : other);
        if (is_radius_asked) app.radius(circle, 0);
        app.distance(circle, other, 2)->to_boundary();
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << is_circle_fixed << is_radius_asked << kind;
      }
}

// From rim to rim, in whatever planes they lie.
TEST(evaluation, keeps_circles_around_one_axis_at_a_distance) {
  for (const double height : {-7.0, 1.0, 7.0})
    for (const double radius : {3.0, 6.0}) {
      application app;
      auto *seat = app.fixed(app.circle({}, {0, 0, 1}, radius)),
           *rim = app.circle({0, 1, height}, {0, 0, 1}, 2);
      app.radius(rim, 2);
      app.concentric(rim, seat);
      // On a common axis the distance from rim to rim is √(h² + (R - 2)²). For 5 this gives h =
      // √24 ≈ 4.90 with a seat of radius 3, and h = 3 with one of 6. The solutions above and below
      // are equally good, so the rim has to stay on the side where it is drawn.
      app.distance(rim, seat, 5)->to_boundary();
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_EQ(rim->at.z > 0, height > 0);
    }
}

// How circles are turned about their axes is kept, so that places on them stay what they are.
TEST(evaluation, of_circles_finds_the_same_solution_again) {
  application app;
  auto *rim = app.circle({-1, 3, 3}, unit({0.6, -0.7, 0.3}), 1),
       *other = app.fixed(app.circle({-2, 2, 2}, {0, 0, 1}, 1));
  // The same distance twice is redundant and leaves the rim many places to go, so it takes a
  // repeatable choice to find the same one again.
  for (int i = 0; i < 2; ++i) app.distance(rim, other, 1);
  const application::geometry before = *rim;
  app.evaluate();
  const vec first = rim->at;
  // Only the centre and the axis are put back by hand. Neither of them tells how the circle is
  // turned about its axis.
  rim->at = before.at;
  rim->along = before.along;
  HXL3_reset(app.system());
  app.evaluate();
  EXPECT_LT(length(rim->at - first), 1e-9);
}

// The radii of a geometry may go to a copy that lives as long as the evaluation.
TEST(evaluation, keeps_the_radius_of_a_body_for_the_next_evaluation) {
  application app;
  auto* hole = app.circle({}, {0, 0, 1}, 1);
  // Even a set with a single member is a body whose shape can't change. That is why its radius is
  // reported as HXL3_D_BETWEEN_SET_MEMBERS, in the second round too, after a reset.
  app.set({hole});
  auto* size = app.radius(hole, 1);
  app.parallel(hole, app.plane({2, 0, 0}, {0, 0, 1}));
  app.equal_radius(hole, app.sphere({5, 0, 0}, 1));
  for (int i = 0; i < 2; ++i) {
    app.evaluate();
    HXL3_reset(app.system());
    EXPECT_EQ(app.status(size), HXL3_D_BETWEEN_SET_MEMBERS);
  }
}

// With redundant distances, the geometry is solved simultaneously, with its common radii.
TEST(evaluation, places_a_ball_that_has_the_radius_of_another) {
  application app;
  auto *ball = app.sphere({0.01, 0.02, -0.01}, 1), *other = app.sphere({9, 9, 9}, 1);
  app.equal_radius(ball, other);
  app.radius(other, 1.5);
  // The distances are measured from the centre and are 3, 4, 5 and 3, which the origin meets all
  // at once. That is one more than the three coordinates need. The radius of 1.5 reaches the ball
  // only through the other one.
  for (const vec& at : {vec{3, 0, 0}, {0, 4, 0}, {0, 0, 5}, {2, 2, 1}})
    app.distance(ball, app.fixed(app.point(at)), length(at));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The three pairs share one model, so each evaluation also has the balls of the earlier ones in
// it.
TEST(evaluation, gives_a_ball_the_radius_of_geometry_that_keeps_its_own) {
  application app;
  for (auto* round : {app.torus({}, {0, 0, 1}, 4, 1), app.cone({}, {0, 0, 1}, 3, 0.5),
                      app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 3, 2)}) {
    auto* ball = app.sphere({9, 0, 0}, 1);
    app.equal_radius(ball, round);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// Both balls touch the wall, and may have any radius.
TEST(evaluation, places_mirrored_balls_with_what_hangs_on_them) {
  application app;
  auto* wall = app.fixed(app.plane({}, {1, 0, 0}));
  auto* ball = app.sphere({-0.95, 0.99, -1.05}, 1);
  auto* image = app.sphere({1.04, 1.01, -0.98}, 1);
  app.tangent(ball, wall);
  app.tangent(image, wall);
  app.symmetric(image, ball, wall);
  app.coincident(app.point({0.94, 0.04, -1.01}), image);

  // Everything is drawn slightly off a solution in whole numbers: the back at x = -1, the foot at
  // (-1, 0, -1) and the tip at (1, 1, 1). The two are then √(4 + 1 + 4) = 3 apart, and the tip is
  // 2 from the back. The second distance of 3 is redundant.
  auto* back = app.plane({-0.98, 1.06, 0.01}, {0.9998, -0.0142, -0.0148});
  auto* foot = app.point({-1.01, -0.01, -0.98});
  auto* tip = app.point({1, 1.03, 0.95});
  app.parallel(back, wall);
  app.coincident(foot, back);
  app.coincident(foot, ball);
  app.coincident(tip, app.sphere({1.04, 1.01, -0.03}, 1));
  app.distance(tip, back, 2);
  app.distance(foot, tip, 3);
  app.distance(tip, foot, 3);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The tip of a post is drawn almost at the foot of a table. As both can move, the table needn't lean for its
// height above the tip.
TEST(evaluation, leaves_everything_near_where_it_is_drawn) {
  application app;
  auto *left = app.fixed(app.point({0, 0, 0})), *right = app.fixed(app.point({10, 0, 0}));
  const double reach = length({5, 5, 0});
  auto *foot = app.point({5, 5, 0}), *top = app.plane({5, 5, -2}, {0, 0, 1});
  app.set({foot, top});
  auto *tip = app.point({5, 5, 0.01}), *other_foot = app.point({5.01, 5, 0});
  app.set({tip});
  app.coincident(other_foot, foot);
  app.distance(left, foot, reach);
  app.distance(left, other_foot, reach);
  app.distance(right, tip, reach);
  // The foot is 2 above the plane, the tip 0.01 higher. If both stayed where they are and the
  // table leaned by an angle, the tip would be 2 + 0.01 cos(angle) above the plane, which is 2
  // only after a quarter turn. Shifting the table or the tip by about 0.01 does the same without a
  // lean.
  app.distance(top, tip, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(top->along - vec{0, 0, 1}), 0.01);
}

// They are drawn above the floor, but only reach the anchor from below.
TEST(evaluation, finds_solutions_on_the_other_side) {
  application app;
  auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
  auto* anchor = app.fixed(app.point({0, 0, -1}));
  for (auto* each : {app.point({0.3, 0, 5}), app.line({0, 0.3, 5}, {1, 0, 0})}) {
    // A distance of 2 from the floor allows z = 2 and z = -2. The first is 3 from the anchor and
    // so beyond 1.5, the second only 1. Both the point and the line start at z = 5 and have to
    // cross the floor.
    app.distance(each, anchor, 1.5);
    app.distance(each, floor, 2);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Above the feet the first two keep their distances as well as below, but the third one can only be reached
// from below.
TEST(evaluation, moves_points_to_where_the_next_one_has_a_solution) {
  application app;
  std::array<application::geometry*, 3> feet{};
  std::ranges::transform(std::array{vec{4, 0, 0}, vec{-2, 3, 0}, vec{-2, -3, 0}}, feet.begin(),
                         [&app](const vec& foot) { return app.fixed(app.point(foot)); });
  auto *first = app.point({1, 5, 2}), *second = app.point({-2, -3, -3}), *third = app.point({1, 2, 3});
  // The distances are taken from these places, so a solution is known to exist. As drawn, the
  // first point is nearer to its mirrored place (4, -1, 1), and the second to (4, -1, -2). With
  // those two, the third would have to lie at z = -4/3, where it can't be √17 from the first foot.
  // One of the points already placed has to change sides.
  const vec first_place{4, -1, -1}, second_place{4, -1, -2}, third_place{4, 1, -4};
  for (auto* foot : feet) {
    app.distance(first, foot, length(first_place - foot->at));
    app.distance(second, foot, length(second_place - foot->at));
  }
  app.distance(third, first, length(third_place - first_place));
  app.distance(third, second, length(third_place - second_place));
  app.distance(third, feet[0], length(third_place - feet[0]->at));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The plane has to turn its other side to the anchor.
TEST(evaluation, leaves_a_ball_its_radius_while_others_turn_over) {
  application app;
  auto* anchor = app.fixed(app.point({-2.4, 2.5, 3.5}));
  auto* floor = app.fixed(app.plane({-2.9, -4.6, 0.9}, unit(vec{0.13, 0.71, 0.69})));
  auto* plane = app.plane({8, -4.5, -3.4}, unit(vec{-0.39, -0.68, 0.62}));
  auto* ball = app.sphere({7.3, 2.6, -5.9}, 0.75);
  app.radius(ball, 0.75);
  app.distance(plane, anchor, 12.2);
  // As drawn, the anchor is on the positive side of the plane and the ball on the negative one.
  // With the distances asked for, they would be at least 12.2 + 8.6 = 20.8 apart there, but they
  // may only be 6.8. With both on the negative side, 12.2 - 8.6 = 3.6 leaves enough room.
  app.distance(ball, plane, 8.6)->on_side(plane, HXL3_HALF_SPACE_NEGATIVE);
  app.distance(ball, anchor, 6.8);
  app.distance(ball, floor, 9.2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The line leans over the cylinder, but is drawn beside it.
TEST(evaluation, leaves_a_line_outside_of_a_cylinder_that_it_becomes_parallel_to) {
  application app;
  auto* cylinder = app.fixed(app.cylinder({}, {0, 0, 1}, 2));
  app.radius(cylinder, 2);
  auto* line = app.line({3, 0, 0}, unit(vec{-0.3, 0, 1}));
  app.parallel(line, cylinder);
  app.distance(line, cylinder, 0.8)->to_boundary();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Outside, the line is 2 + 0.8 from the axis; inside, it would be 2 - 0.8 = 1.2. As it ends
  // parallel to z, x and y of any point on it give that distance.
  EXPECT_NEAR(std::hypot(line->at.x, line->at.y), 2.8, 1e-7);
}

TEST(evaluation, turns_by_more_than_half_a_turn_about_an_axis) {
  application app;
  auto *bed = app.fixed(app.plane({}, {0, 0, 1})), *key = app.plane({}, {0, -0.12, 0.99});
  // Without an axis, 4 couldn't be told from 2π - 4 ≈ 2.28. The key is drawn only about 0.12 from
  // the bed, so it has a long way to turn.
  app.angle(bed, key, 4)->about(app.fixed(app.line({}, {1, 0, 0})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(evaluation, opens_a_line_that_leans_to_the_axis_by_the_angle_between_them) {
  application app;
  auto *fixed = app.fixed(app.line({}, {0, 1, 0})), *lid = app.line({4, 2, 2}, {0, 0, 1});
  // Both lines lean to the axis by about 0.955. Turning the lid about the axis alone opens the
  // angle between them to twice that at most, about 1.91, so for 2 the lid has to change its lean
  // as well.
  auto* angle = app.angle(lid, fixed, 2)->about(app.fixed(app.line({}, unit({1, 1, 1}))));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(angle), HXL3_D_SOLVED);
}

TEST(evaluation, lays_a_line_across_the_axis_for_more_than_half_a_turn) {
  for (const double lean : {1e-7, 1e-4, 0.008, 0.3})
    for (const double side : {-0.1, 0.1}) {
      application app;
      // The lean is the part of the normal along the axis, tried from almost nothing to clearly
      // visible, and the side puts the key before or behind the bed. Nothing holds the lean, so
      // the key is free to give it up and reach 5.8, which is about 0.48 short of a full turn.
      auto *bed = app.fixed(app.plane({}, {0, 0, 1})), *key = app.plane({}, unit({lean, side, 0.9}));
      auto* angle = app.angle(bed, key, 5.8)->about(app.fixed(app.line({}, {1, 0, 0})));
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << lean;
      EXPECT_EQ(app.status(angle), HXL3_D_SOLVED);
    }
}

// Which sense is asked for is only known after the evaluation.
TEST(evaluation, keeps_the_sense_of_a_circle_that_is_laid_flat) {
  for (const HXL3_alignment sense : {HXL3_ALIGNMENT_ALIGN, HXL3_ALIGNMENT_ANTI_ALIGN}) {
    application app;
    auto *rim = app.circle({1, 2, 3}, unit({0.3, 0.2, 0.9}), 1),
         *floor = app.plane({}, unit({0.5, -0.6, 0.6}));
    // As drawn, the two directions agree roughly, so only the opposite sense makes one of them
    // turn over. Both can move, and the parallel constraint alone would accept either sense.
    app.distance(rim, floor, 1)->aligned(sense);
    app.parallel(rim, floor);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(dot(rim->along, floor->along) > 0, sense == HXL3_ALIGNMENT_ALIGN);
    const vec before = floor->along;
    // Evaluating again must not choose anew: the floor has to keep the direction that it was
    // given.
    app.re_evaluate(true);
    EXPECT_LT(length(floor->along - before), 1e-6);
  }
}

TEST(evaluation, closes_an_angle_that_is_said_to_turn_about_one_of_its_ends) {
  for (const double lean : {0.0, 0.4}) {
    application app;
    auto *bed = app.fixed(app.plane({}, {0, 0, 1})),
         *lid = app.plane({1, 2, 3}, {0, std::sin(lean), std::cos(lean)});
    // Turning the lid about the normal of the bed doesn't change the angle between the two. The
    // lid has to tip about another direction to close it, or is closed already when the lean is 0.
    auto* angle = app.angle(bed, lid, 0)->about(bed);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << lean;
    EXPECT_EQ(app.status(angle), HXL3_D_SOLVED) << lean;
  }
}

TEST(evaluation, does_not_take_the_other_way_round_for_more_than_half_a_turn) {
  for (const double lean : {1e-4, 0.008, 0.3}) {
    application app;
    auto *bed = app.fixed(app.plane({}, {0, 0, 1})), *key = app.plane({}, unit({lean, -0.1, 0.9}));
    // The key has to stay parallel to this fixed line, so unlike in the test with a free lean it
    // can't adapt. Seen along the axis, the line stands atan(0.5 / 0.9) ≈ 0.507 from the normal of
    // the bed, but 5.8 asks for 2π - 5.8 ≈ 0.483. The angle may not be reported as solved for
    // being close.
    app.parallel(app.fixed(app.line({}, unit({lean, 0.5, 0.9}))), key);
    auto* angle = app.angle(bed, key, 5.8)->about(app.fixed(app.line({}, {1, 0, 0})));
    app.evaluate();
    EXPECT_NE(app.status(angle), HXL3_D_SOLVED) << lean;
  }
}

TEST(evaluation, reports_no_motion_of_a_fixed_member_about_which_its_set_turns) {
  application app;
  auto *pivot = app.fixed(app.point({4, 4.2, 1})), *wall = app.plane({2.5, -0.8, -0.3}, unit({-8, 3, -4})),
       *ring = app.circle({-0.5, -5, 4.3}, {0, 1, 0}, 0.5);
  // With one member fixed, the set can only turn about that point. The wall moves, but the
  // application may not be told of a motion of the pivot, although it belongs to the same body.
  app.set({pivot, wall});
  app.distance(wall, ring, 3.85);
  app.distance(pivot, ring, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(pivot->n_moves, 0);
}

// Only the near distance is checked. A tolerance that grew with the size of the model would be
// useless at 1e100, so the lamp has to be placed as exactly as if the lost point weren't there.
TEST(evaluation, is_as_exact_beside_geometry_far_away) {
  application app;
  auto *hook = app.fixed(app.point({0, 0, 0})), *lamp = app.point({3, 0, 0}),
       *lost = app.point({3, 1e100, 0});
  auto* held = app.distance(hook, lamp, 5);
  app.distance(hook, lost, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied(held));
  EXPECT_EQ(app.status(held), HXL3_D_SOLVED);
}

// The tangency is redundant, but couples the two.
TEST(evaluation, finds_no_radius_below_zero) {
  application app;
  auto *pipe = app.cylinder({4, 2, 1}, unit({0.4, -0.6, -0.7}), 1.5),
       *sleeve = app.cylinder({1, 0, 3}, unit({0.8, 0.3, 0.5}), 0.4);
  app.tangent(pipe, sleeve);
  app.coincident(pipe, sleeve);
  // With this line on its surface, the radius of the pipe is the distance from its axis to the
  // line. No radius is given, so the axis could run into the line and leave nothing of the pipe.
  app.coincident(app.fixed(app.line({-2.4, 4.6, 1.4}, unit({0.88, -0.47, 0.05}))), pipe);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_GT(pipe->radius, 0);
}

// As parts are that were all put at the origin.
TEST(evaluation, lays_equal_round_parts_side_by_side_when_they_shall_touch) {
  // With an offset of 0 the centres coincide and there is no direction in which to part them. Two
  // coins of radius 1 in one plane touch from outside at 1 + 1 = 2, and for them some direction
  // has to be chosen even then.
  for (const double beside : {0.0, 1e-3, 0.5}) {
    application app;
    const vec at{beside, 0, 0};
    auto *table = app.fixed(app.plane({}, {0, 0, 1})), *coin = app.fixed(app.circle({}, {0, 0, 1}, 1)),
         *other_coin = app.circle(at, {0, 0, 1}, 1);
    app.coincident(other_coin, table);
    app.radius(other_coin, 1);
    app.tangent(coin, other_coin);
    auto *roller = app.fixed(app.cylinder({}, {0, 0, 1}, 1)), *other_roller = app.cylinder(at, {0, 0, 1}, 1);
    app.radius(other_roller, 1);
    app.tangent(roller, other_roller);
    auto *ball = app.fixed(app.sphere({}, 1)), *other_ball = app.sphere(at, 1);
    app.radius(other_ball, 1);
    app.tangent(ball, other_ball);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(length(other_coin->at), 2, 1e-7) << beside;
    // What was drawn as a pin in its hole, or a ball in its seat, stays there.
    EXPECT_NEAR(length(other_ball->at), beside > 0 ? 2 : 0, 1e-7) << beside;
    EXPECT_NEAR(length(other_roller->at), beside > 0 ? 2 : 0, 1e-7) << beside;
  }
}

TEST(evaluation, turns_over_a_cover_that_many_bolts_hold) {  // and spins none of them
  application app;
  const vec up{0, 0, 1};
  // At 3.1 the cover is just short of half a turn, so it has to come back by almost the longest
  // way there is. The motion is applied to points as a whole, but only its turn to directions.
  const motion upside_down = motion::rotation({2, 3, 0}, {1, 0, 0}, 3.1);
  auto *base = app.set({}), *cover = app.set({}), *top = app.plane(upside_down(up), upside_down.turn(up));
  app.move_to_set(top, cover);
  std::vector<in_memory::geometry*> marks;
  for (int i = 0; i < 40; ++i) {
    const vec at{1.0 * (i % 7), 1.0 * (i / 7), 0};
    auto *lower = app.line(at, up), *upper = app.line(upside_down(at), upside_down.turn(up)),
         *pin = app.line(at, up), *head = app.plane(at + up, up);
    app.move_to_set(lower, base);
    app.move_to_set(upper, cover);
    // Each mark sits 1 beside its pin in the same set. A pin can turn about itself without
    // breaking any constraint, and the mark would show it.
    app.set({pin, head, marks.emplace_back(app.point({at.x + 1, at.y, 0}))});
    app.coincident(pin, lower);
    app.coincident(pin, upper);
    app.coincident(head, top);
  }
  // The base is fixed only now, after all its lines have been moved into it.
  app.fixed(base);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 40; ++i) EXPECT_LT(length(marks[i]->at - vec{1.0 + i % 7, 1.0 * (i / 7), 0}), 1e-6);
}

// It reaches down from its floor at first, and the beam on it can't be in two places.
TEST(evaluation, turns_over_a_post_in_a_high_frame) {
  application app;
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  auto *floor = app.fixed(app.plane({}, z)), *wall = app.fixed(app.plane({}, y));
  const auto add_box = [&](const vec& at, const vec& size, bool is_upside_down) {
    const motion by = is_upside_down ? motion::rotation(at, x, 3.1) : motion{};
    // The faces are used by index below: 0 is the bottom, 1 the top, 2 and 3 the two ends in x,
    // and 4 the face that goes against the wall.
    std::vector<in_memory::geometry*> faces{app.plane(at, -1 * z), app.plane(at + size.z * z, z),
                                            app.plane(at, -1 * x), app.plane(at + size.x * x, x),
                                            app.plane(at, -1 * y)};
    for (auto* face : faces) face->move(by);
    app.set({faces[0], faces[1], faces[2], faces[3], faces[4]});
    app.coincident(faces[4], wall);
    return faces;
  };
  for (int storey = 0; storey < 40; ++storey) {
    // A post of 3 and a beam of 0.2 make one storey of 3.2. Only the left post of storey 20 is
    // drawn turned by 3.1 about its foot, with all storeys above depending on it.
    const vec at = 3.2 * storey * z;
    const auto left = add_box(at, {0.2, 0.2, 3}, storey == 20),
               right = add_box(at + 4 * x, {0.2, 0.2, 3}, false),
               beam = add_box(at + 3 * z, {4.2, 0.2, 0.2}, false);
    for (const auto& post : {left, right}) {
      app.coincident(post[0], floor);
      app.coincident(post[1], beam[0]);
    }
    app.coincident(left[2], beam[2]);
    app.coincident(right[3], beam[3]);
    // The top of this beam carries the next storey, so an error in one post is passed on to
    // everything above it.
    floor = beam[1];
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// All marks go with the two halves of the rule.
TEST(evaluation, folds_a_rule_with_many_marks) {
  application app;
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  auto *table = app.fixed(app.plane({}, z)), *pin = app.fixed(app.line({}, z)),
       *nail = app.fixed(app.line(0.5 * x, z));
  for (const vec& at : {vec{}, 4 * x}) {
    auto *back = app.plane(at, z), *edge = app.plane(at, y), *end = app.plane(at, x), *hole = app.line(at, z),
         *other_hole = app.line(at + 4 * x, z);
    app.set({back, edge, end, hole, other_hole});
    app.coincident(back, table);
    app.coincident(hole, pin);
    for (int i = 0; i < 50; ++i) {
      // The marks aren't members of the set. Three planes hold each of them, and they have to be
      // carried along by these constraints alone, a hundred of them in all.
      auto* mark = app.point(at + 0.08 * i * x);
      app.coincident(mark, back);
      app.coincident(mark, edge);
      app.distance(mark, end, 0.08 * i);
    }
    pin = other_hole;
  }
  // By now pin is the far hole of the second half. Both halves are 4 long and drawn in one line,
  // from 0 to 8. To bring the end to 0.5 from the start, the rule has to fold until only about
  // 0.125 remains between the halves.
  app.coincident(pin, nail);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(evaluation, finds_the_same_solution_whichever_constraint_was_made_first) {
  const auto place_in_corner = [](std::array<int, 2> order) {
    application app;
    const vec normals[] = {{0, 0, 1}, unit({1, 0, -2})}, middles[] = {{9, 5, 0}, {}};
    const motion off = motion::translation({-2, -4, 3}) * motion::rotation({}, {0, 0, 1}, 0.5);
    std::array<application::geometry*, 2> walls{}, faces{};
    for (int i = 0; i < 2; ++i) {
      walls[i] = app.fixed(app.plane({}, normals[i]));
      faces[i] = app.plane(off(middles[i]), off.turn(normals[i]));
    }
    auto* tip = app.point(off({5, 6, 7}));
    app.set({faces[0], faces[1], tip});
    // The two walls meet in the y axis, and the part can still slide along it, so there are many
    // solutions. Which one is taken may not depend on the order in which the constraints are
    // listed.
    for (const int i : order) app.coincident(walls[i], faces[i]);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    return tip->at;
  };
  EXPECT_LT(length(place_in_corner({0, 1}) - place_in_corner({1, 0})), 1e-6);
}

// A part hangs by a ball in a cone, and is drawn away by a distance.
TEST(evaluation, finds_the_same_solution_however_far_from_the_origin_the_model_lies) {
  const auto place = [](const vec& origin) {
    application app(1e-6);
    auto *cone = app.cone(origin, {0, 0, 1}, 0, 0.6), *foot = app.point(origin + vec{-10, 0, 0});
    app.fixed(app.set({cone, foot}));
    // A ball of radius 5 touches a cone of half angle 0.6 all around when its centre is 5 /
    // sin(0.6) ≈ 8.86 above the tip, so the first evaluation starts from a solution.
    auto *ball = app.sphere(origin + vec{0, 0, 5 / std::sin(0.6)}, 5),
         *head = app.point(origin + vec{40, 0, 20});
    app.radius(ball, 5);
    app.set({ball, head, app.point(origin + vec{40, 10, 20})});
    app.tangent(cone, ball);
    app.evaluate();
    // The head has to go from about 53.9 to 83.9 from the foot. Turning the part about the centre
    // of the ball reaches only about 54.9, so the ball has to shift too, while it keeps touching
    // the cone.
    app.distance(foot, head, length(head->at - foot->at) + 30);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Taken relative to the origin, the results of both models can be compared, though one lies
    // about 1e5 away.
    return head->at - origin;
  };
  EXPECT_LT(length(place({}) - place({6e4, -5e4, 7e4})), 1e-4);
}

TEST(evaluation, brings_a_part_back_beside_faces_that_mirror_each_other) {
  application app;
  const vec x{1, 0, 0}, y{0, 1, 0};
  auto *axis = app.line({0, 0, 0}, y), *edge = app.line({4, 0, 0}, y), *middle = app.plane({0, 0, 0}, x);
  app.fixed(app.set({axis, edge, middle}));
  const vec along = unit(vec{-2, -1, 1});
  auto *beside = app.line({2, -4, 0}, along), *image = app.line({0.658359, -4, -2.68328}, along);
  app.set({beside, image});
  app.distance(axis, beside, 3);
  // The mirrored edge is at x = -4, and the image has to go there. The two lines of the part are 3
  // apart, and the axis is to be 3 from the other one, which fits with that line at x = -2 and z =
  // √5 or -√5.
  app.symmetric(edge, image, middle);
  auto *face = app.plane({9, 9, 5}, unit(vec{0, -1, 2})),
       *other = app.plane({-3, 3, -7}, unit(vec{-1, -1, 0}));
  app.set({face, app.point({2, -5, -6})});
  app.set({other, app.point({0, 6, -1})});
  app.symmetric(face, other, middle);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// And doesn't shrink to nothing for that, wherever the two are drawn.
TEST(evaluation, gives_one_radius_to_round_parts_on_one_axis_that_touch) {
  for (const HXL3_g_type kind : {HXL3_CIRCLE, HXL3_CYLINDER, HXL3_SPHERE})
    for (const bool are_one : {false, true})
      for (const double radius : {1.0, 2.0}) {
        application app;
        const auto make = [&](const vec& at, double r) {
          return kind == HXL3_CIRCLE     ? app.circle(at, {0, 0, 1}, r)
                 : kind == HXL3_CYLINDER ? app.cylinder(at, {0, 0, 1}, r)
                                         : app.sphere(at, r);
        };
        auto *a = make({}, 1), *b = make({0.7, 0, 0}, radius);
        auto* together = are_one ? app.coincident(a, b) : app.concentric(a, b);
        // Around a common centre or axis, radii of 1 and 2 leave a gap of 1 everywhere, so
        // touching is only possible when both radii are equal. Which value they take is left open.
        auto* touching = app.tangent(a, b);
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << kind << are_one << radius;
        EXPECT_NEAR(a->radius, b->radius, 1e-7) << kind << are_one << radius;
        EXPECT_GT(a->radius, 0.9) << kind << are_one << radius;
        for (auto* each : {together, touching}) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
      }
}

TEST(evaluation, lets_round_geometry_grow_around_geometry_deep_in_it) {
  for (const bool is_ball : {false, true})
    for (const HXL3_g_type held : {HXL3_POINT, HXL3_SPHERE, HXL3_CIRCLE, HXL3_TORUS})
      for (const double drawn : {0.0, 1.0, 4.0}) {
        application app;
        auto* round = is_ball ? app.sphere({}, 2) : app.cylinder({}, {0, 0, 1}, 2);
        const vec at{drawn, 0, 0}, up = unit({1, 2, 3});
        auto* inner = app.fixed(held == HXL3_POINT    ? app.point(at)
                                : held == HXL3_SPHERE ? app.sphere(at, 1)
                                : held == HXL3_CIRCLE ? app.circle(at, up, 1)
                                                      : app.torus(at, up, 2, 1));
        // The inner geometry has to be 3 below the surface, but the radius is only 2. Around a
        // point it has to grow to at least 3, around a ball of radius 1 to at least 4. At 4 the
        // inner geometry is even drawn outside.
        auto* depth = app.distance(round, inner, 3)->to_boundary()->on_side(round, HXL3_HALF_SPACE_NEGATIVE);
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << is_ball << held << drawn;
        EXPECT_EQ(app.status(depth), HXL3_D_SOLVED) << is_ball << held << drawn;
      }
}

TEST(evaluation, lets_a_ring_shrink_until_it_fits_where_it_shall_lie) {
  for (const bool is_ball : {false, true})
    for (const double drawn : {0.0, 1.0, 9.0}) {
      application app;
      auto* round = app.fixed(is_ball ? app.sphere({}, 2) : app.cylinder({}, {0, 0, 1}, 2));
      auto* ring = app.circle({drawn, 1, 2}, unit({1, 2, 3}), 1.5);
      // To be 1.8 inside a surface of radius 2, the ring has to stay within 0.2 of the centre or
      // the axis, so its radius of 1.5 has to come down to 0.2 or less. The lower bound at the end
      // keeps it from vanishing instead.
      app.distance(round, ring, 1.8)->to_boundary()->on_side(round, HXL3_HALF_SPACE_NEGATIVE);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << is_ball << drawn;
      EXPECT_GT(ring->radius, 0.01) << is_ball << drawn;
    }
}

TEST(evaluation, keeps_a_common_radius_while_there_is_a_solution_with_it) {
  application app;
  auto* floor = app.fixed(app.plane({0, 0, 3}, {0, 0, 1}));
  auto* middle = app.plane({-0.85, 2.573, -0.863}, {0.1095, 0.2679, 0.9572});
  auto* upper = app.cylinder({0.682, -0.686, 1.954}, {-0.5318, 0.8242, 0.1949}, 1);
  auto* lower = app.cylinder({-0.92, -0.164, -1.089}, {-0.2659, 0.9606, -0.0807}, 1);
  auto* ring = app.circle({-0.621, 1.609, 1.919}, {0.0307, 0.6645, 0.7467}, 1);
  auto* image = app.circle({0.867, 1.649, 3.304}, {0.2855, 0.4276, -0.8577}, 1);
  // No radius is given anywhere. The symmetries only make the two cylinders alike and the two
  // circles alike, so a smaller common radius would be accepted too, and the one that is drawn has
  // to be preferred.
  app.symmetric(upper, lower, middle);
  app.symmetric(ring, image, floor);
  app.parallel(middle, floor);
  app.parallel(upper, lower);
  app.tangent(upper, ring);
  app.distance(middle, upper, 2)->to_centre();
  app.perpendicular(floor, upper);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(upper->radius, 1, 1e-7);
}

// Two points go to what they lie on. Neither of them stays where it is for a smaller circle.
TEST(evaluation, keeps_a_radius_for_which_other_geometry_has_moved) {
  application app;
  auto* plane = app.fixed(app.plane({}, {0, 0, 1}));
  auto *circle = app.circle({-7, 0, 0}, {0, 0, 1}, 2), *on_circle = app.point({-9, 0.1, 0}),
       *line = app.line({1, 1, 0}, {0, 1, 0}), *on_line = app.point({1.2, 3, 0});
  for (auto* each : {circle, on_circle, line, on_line}) app.coincident(each, plane);
  app.coincident(on_circle, circle);
  app.coincident(on_line, line);
  // The circle is drawn with 2 and has to become 2.2. The point is about 2.0 from its centre, so
  // it needs to move by about 0.2, much like the other point, which is drawn 0.2 beside its line.
  app.radius(circle, 2.2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
