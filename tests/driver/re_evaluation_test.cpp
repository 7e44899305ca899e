// Values change and geometry follows, step by step.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "application/application.h"
#include "support/solved_by.h"

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A body that an angle turns about the upright axis.
struct turntable {
  geometry* body;
  dimension* angle;

  // The axis and the centre leave the body only its turn about z. The arm is drawn at the very
  // angle that is asked for, so the first evaluation has nothing to turn.
  explicit turntable(application& app) {
    auto *arm = app.line({}, {1, 0.3, 0}), *axis = app.line({}, z), *centre = app.point({});
    body = app.set({arm, axis, centre});
    app.coincident(axis, app.fixed(app.line({}, z)));
    app.coincident(centre, app.fixed(app.plane({}, z)));
    angle = app.angle(app.fixed(app.line({}, x)), arm, start)->about(app.fixed(app.line({}, z)));
  }
  // Counts from the drawn position, and only sets the value. The body follows with the next
  // evaluation.
  void turn_to(double degrees) const { angle->value = start + degrees * std::numbers::pi / 180; }

  // Declared last, but ready for the constructor, since member initialisers run before its body.
  // The arm (1, 0.3, 0) has this angle to x.
  const double start = std::atan(0.3);
};

// Also beside a cone, which is placed simultaneously with its neighbours.
TEST(re_evaluation, reports_values_that_have_come_into_conflict) {
  for (bool is_beside_a_cone : {false, true}) {
    SCOPED_TRACE(is_beside_a_cone);
    application app;
    auto *corner = app.fixed(app.point({})), *free = app.point({3, 0, 0});
    auto *ball = app.sphere({9, 0, 0}, 2), *twin = app.sphere({9, 9, 0}, 2);
    // Two distances between the same points agree as long as both are 2. The radii do so through a
    // chain of three constraints: 2, 2 and equal.
    auto *near = app.distance(corner, free, 2), *far = app.distance(corner, free, 2);
    auto *small = app.radius(ball, 2), *large = app.radius(twin, 2), *alike = app.equal_radius(ball, twin);
    if (is_beside_a_cone) app.coincident(app.point({9, 5, 9}), app.fixed(app.cone({9, 9, 9}, z, 2, 0.5)));
    app.evaluate();
    // With 5, two distances contradict each other, and so do two radii that have to be equal. All
    // the constraints involved are to be named, not just the changed ones. With 2, every one of
    // them has to be solved again.
    for (double value : {5, 2}) {
      far->value = large->value = value;
      app.re_evaluate();
      for (auto* d : {near, far, small, large, alike})
        EXPECT_EQ(app.status(d), value == 2 ? HXL3_D_SOLVED : HXL3_D_OVER_DEFINED);
    }
  }
}

// Whichever of the two equal radii is changed, both are in conflict afterwards. The order in which
// they were added must not decide that.
TEST(re_evaluation, reports_two_radii_for_one_circle) {
  for (const std::size_t changed : {0, 1}) {
    application app;
    geometry* ring = app.circle({}, z, 2);
    app.coincident(ring, app.fixed(app.plane({}, z)));
    const std::vector<dimension*> radii{app.radius(ring, 2), app.radius(ring, 2)};
    app.evaluate();
    radii[changed]->value = 3;
    app.re_evaluate();
    for (dimension* each : radii) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << changed;
  }
}

// The strategies of driver/changed_placement.cpp.
TEST(re_evaluation, logs_how_it_has_followed_a_change) {
  application app;
  auto *table = app.fixed(app.plane({}, z)), *wall = app.fixed(app.plane({}, x));
  auto* lamp = app.point({3, 2, 5});
  auto* height = app.distance(lamp, table, 5);
  app.evaluate();
  // The order matters: 5 is only an earlier place because the lamp was there before it went to 4,
  // and the new distance to the wall comes on top of a plan that already exists.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"construction plan", [&] { height->value = 4; }},
      {"earlier place", [&] { height->value = 5; }},
      {"extended construction plan", [&] { app.distance(lamp, wall, 2); }},
  };
  for (const auto& [strategy, change] : changes) {
    change();
    app.re_evaluate();
    EXPECT_TRUE(was_solved_by(app, strategy)) << strategy;
  }
}

// Also values that are changed back to those before the last evaluation.
TEST(re_evaluation, follows_everything_that_the_application_changes) {
  application app;
  auto *table = app.fixed(app.plane({}, z)), *wall = app.fixed(app.plane({}, x));
  auto *lamp = app.point({3, 2, 5}), *ball = app.sphere({9, 2, 5}, 1);
  auto *height = app.distance(lamp, table, 5), *gap = app.distance(lamp, wall, 3);
  auto *radius = app.radius(ball, 1), *reach = app.distance(ball, lamp, 6);
  app.evaluate();
  // The comma makes sure that the evaluation has run before its result is asked for.
  const auto follows = [&] { return app.re_evaluate(), app.satisfied(); };
  // Each of these runs twice per round, once with the raised values and once before they are
  // lowered. So it has to leave no constraint behind that would bind the next run.
  const std::pair<const char*, std::function<void()>> meanwhile[] = {
      {"nothing", [] {}},
      {"a constraint comes and goes", [&] { app.erase(app.distance(ball, table, 2)); }},
      {"geometry is fixed and freed", [&] { app.fixed(lamp), app.free(lamp); }},
      {"a drag", [&] { app.drag({lamp}, motion::translation(y)); }},
      {"an undo", [&] { app.undo(HXL3_UNDO_TO_PREVIOUS); }},
      {"a radius is asked for", [&] { app.erase(app.radius(ball, 3)); }},
      {"a value that a variable drives", [&] { app.erase(app.value_of(reach)), reach->driven_by = nullptr; }},
  };
  for (const auto& [what, happens] : meanwhile) {
    const vec before = lamp->at;
    // Followed one at a time, so that each change finds a solved model. The values go up by 1 here
    // and down again at the end of the round, so every round starts with the same numbers.
    for (dimension* each : {height, gap, radius, reach}) {
      each->value += 1;
      EXPECT_TRUE(follows()) << what;
    }
    happens();
    // Puts the lamp where it was with the smaller values, which is wrong for the present ones. No
    // value has changed, so the evaluation has to notice the place itself.
    lamp->at = before;
    EXPECT_TRUE(follows()) << what;
    // The asked radius is 2 by now, so 7 is an error that only a look at the ball reveals.
    ball->radius = 7;
    EXPECT_TRUE(follows()) << what;
    happens();
    for (dimension* each : {height, gap, radius, reach}) each->value -= 1;
    EXPECT_TRUE(follows()) << what;
  }
}

// The equation makes the height equal to the gap between near and far. Once far has moved by 2,
// the gap measures 5 and the lamp has to be 5 away, although no number in the model has changed.
TEST(re_evaluation, measures_variables_between_fixed_geometry_that_was_moved) {
  for (const bool is_p3 : {false, true}) {
    application app;
    auto *near = app.point({}), *far = app.point({3, 0, 0}), *lamp = app.point({0, 0, 3});
    // In the p3 variant near and far aren't fixed explicitly, and the lamp has to be the one to
    // follow there too. For that it gets a set of its own.
    app.set({lamp});
    if (is_p3)
      HXL3_set_p3_mode(app.system(), true);
    else
      app.fixed(near), app.fixed(far);
    auto *gap = app.value_of(app.distance(near, far, 3)), *height = app.value_of(app.distance(near, lamp, 3));
    app.linear({{1, gap}, {-1, height}});
    app.evaluate();
    far->move(motion::translation({2, 0, 0}));
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << is_p3;
    EXPECT_NEAR(length(lamp->at), 5, 1e-9) << is_p3;
  }
}

// Also where a value has changed since then.
TEST(re_evaluation, starts_from_where_a_drag_has_ended) {
  application app;
  auto *corner = app.fixed(app.point({})), *arm = app.point({3, 0, 0}), *hand = app.point({5, 0, 0});
  auto *reach = app.distance(arm, corner, 3), *grip = app.distance(hand, arm, 2);
  app.evaluate();
  // The drag leaves a solved model, so the evaluation after it has to keep the hand exactly there,
  // and not return it to where the last evaluation had ended.
  app.drag({hand}, motion::translation({0, 1, 0}));
  const vec led_to = hand->at;
  app.re_evaluate();
  EXPECT_EQ(length(hand->at - led_to), 0);
  // Now the value changes come after a drag, and each round ends with another one. So every
  // evaluation starts from a place that none before it has produced.
  app.drag({arm}, motion::translation({0, 0, 1}));
  for (dimension* each : {reach, grip}) {
    each->value += 0.5;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
    app.drag({hand}, motion::translation({0.1, 0, 0}));
  }
  app.undo();
  EXPECT_TRUE(app.satisfied());
}

// Whatever was listed for the last evaluation.
TEST(re_evaluation, leaves_listed_geometry_in_place) {
  // The value goes from 5 to 8, 11 and 14, and the listed end alternates. Each time the other end
  // has to do the moving, also right after it was the one that stayed.
  application app;
  geometry* ends[] = {app.point({}), app.point({5, 0, 0})};
  auto* apart = app.distance(ends[0], ends[1], 5);
  app.evaluate();
  for (geometry* end : {ends[1], ends[0], ends[1]}) {
    apart->value += 3;
    const vec before = end->at;
    // Called directly, because the list of geometry to be kept is an argument of this function.
    HXL3_g_node* listed[] = {app.node(end)};
    HXL3_re_evaluate(app.system(), 1, listed, true, HXL3_EVALUATE_STANDARD);
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(end->at - before), 1e-8);
  }
}

// The curve reads the height by reference, so the assignment below changes its shape without any
// call to the system.
TEST(re_evaluation, follows_a_curve_whose_shape_the_application_has_changed) {
  application app;
  double height = 2;
  auto* rail = app.fixed(app.curve([&height](double t) {
    return in_memory::curve_point{{10 * t, 0, height}, {10, 0, 0}, {}};
  }));
  auto* slider = app.point({5, 0.1, 2});
  app.coincident(slider, rail);
  app.distance(slider, app.fixed(app.plane({}, x)), 4);
  app.evaluate();
  const int moves_before = slider->n_moves;
  // The evaluation may look at the curve again, but where its shape is the same, nothing must
  // move.
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_EQ(slider->n_moves, moves_before);
  height = 3;
  app.re_evaluate();
  // The plane asks for x = 4, which the curve reaches at t = 0.4. There it now has the height 3.
  EXPECT_LT(length(slider->at - vec{4, 0, 3}), 1e-7);
}

// The two distances name their points in opposite order, and agree until one becomes 6.1. Not only
// the pin is compared, but also the edge and the body, which get their statuses through it.
TEST(re_evaluation, reports_the_same_conflict_as_a_first_evaluation) {
  application app;
  auto *corner = app.fixed(app.point({})), *pin = app.point({6, 0.1, 0}), *edge = app.line({5, 2, 0}, z),
       *body = app.set({pin, edge});
  app.distance(pin, corner, 6);
  auto* again = app.distance(corner, pin, 6);
  app.evaluate();
  again->value = 6.1;
  // Read at the time of the call, so the same lambda serves before and after the evaluation.
  const auto statuses = [&] { return std::vector<int>{app.status(pin), app.status(edge), app.status(body)}; };
  app.re_evaluate();
  const std::vector<int> found = statuses();
  app.evaluate();
  EXPECT_EQ(found, statuses());
}

// Balls that touch the floor and each other, beside a fixed one. The first and the last have a distance to a
// lamp.
struct ball_row {
  application app;
  // The vectors list the balls in their order in the row. The list of all constraints has the same
  // order in each row that is built, so two rows can be compared entry by entry.
  std::vector<geometry*> balls;
  std::vector<dimension*> radii, all;

  // The three lists need equal lengths. Drawn and asked radii are separate, so that a row can
  // start in the middle of a change: drawn with the old radii, while the new ones are asked for.
  ball_row(const std::vector<vec>& at, const std::vector<double>& drawn, const std::vector<double>& asked) {
    auto *floor = app.fixed(app.plane({0, 0, -1}, z)), *before = app.fixed(app.sphere({}, 1));
    for (std::size_t i = 0; i < at.size(); ++i) {
      balls.push_back(app.sphere(at[i], drawn[i]));
      radii.push_back(app.radius(balls[i], asked[i]));
      // The tangency refers to the ball before, so that one is only replaced afterwards.
      all.insert(all.end(), {radii[i], app.tangent(balls[i], before), app.tangent(balls[i], floor)});
      before = balls[i];
    }
    // After the loop this is the last ball of the row.
    all.push_back(app.distance(before, app.fixed(app.point({8, 2, 6})), 7));
    all.push_back(app.distance(balls.front(), app.fixed(app.point({-1, 7, -3})), 3));
  }
  std::vector<int> statuses() {
    std::vector<int> found;
    for (dimension* d : all) found.push_back(app.status(d));
    return found;
  }
};

// Two radii change one after the other. Each time a new row is built from the same places and
// values, and its first evaluation must find the same statuses as the re-evaluation of the old
// one.
TEST(re_evaluation, reports_several_conflicts_as_in_a_new_model) {
  for (const std::size_t changed : {1, 2}) {
    std::vector<double> asked{1, 1, 1};
    ball_row row({{2, 0, 0}, {4, 0, 0}, {6, 0, 0}}, asked, asked);
    row.app.evaluate();
    for (const auto& [i, radius] : {std::pair(std::size_t(0), 0.4), std::pair(changed, 0.7)}) {
      // Keeps the list of asked radii in step with the model, as the new row is built from it.
      row.radii[i]->value = asked[i] = radius;
      std::vector<vec> at;
      std::vector<double> drawn;
      // Has to be read before the old row is evaluated, or else the new one would start from the
      // solution.
      for (const geometry* ball : row.balls) at.push_back(ball->at), drawn.push_back(ball->radius);
      ball_row other(at, drawn, asked);
      other.app.evaluate();
      row.app.re_evaluate();
      EXPECT_EQ(row.statuses(), other.statuses()) << changed << ' ' << i;
    }
  }
}

// A lamp before a wall. Where it hangs, it can't be nearer to the socket behind the wall.
TEST(re_evaluation, lets_a_part_change_sides_for_a_new_constraint_that_had_no_solution_at_first) {
  // At z = 1 the lamp is 4 from the point above and 5 from the one below. At most 3 from that one
  // is only possible at z = -1, but there the upper one is 6 away. So both constraints can't hold
  // together.
  application app;
  geometry* lamp = app.point(z);
  app.distance(lamp, app.fixed(app.plane({}, z)), 1);
  dimension* hung = app.distance(lamp, app.fixed(app.point(5 * z)), 4);
  app.evaluate();
  dimension* plugged = app.distance(lamp, app.fixed(app.point(-4 * z)), 3);
  app.re_evaluate();
  EXPECT_NE(app.status(plugged), HXL3_D_SOLVED);
  // Without its cord the lamp is free to change sides. The earlier failure must not keep it where
  // it is.
  app.erase(hung);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(lamp->at + z), 1e-6);
}

// A shade that is only parallel to the floor moves to its lamp, which stands on a table.
TEST(re_evaluation, moves_a_parallel_part_rather_than_an_assembly) {
  application app;
  // Board, foot and top carry the lamp, and nothing holds them in place. The shade can go to 1
  // from the top, or all the others could come up to the shade.
  geometry *shade = app.plane(9 * z, -z), *board = app.plane({}, z), *foot = app.plane({}, -z),
           *top = app.plane(3 * z, z);
  for (geometry* each : {shade, board}) app.set({each});
  app.set({foot, top});
  app.parallel(shade, app.fixed(app.plane(-z, z)));
  app.coincident(foot, board);
  app.evaluate();
  app.distance(shade, top, 1);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // Compared exactly: the assembly must not have moved at all.
  EXPECT_EQ(top->at, 3 * z);
}

// The tray lies on the floor, or on a mat there, and its rim is nearer to the mark only upside down.
TEST(re_evaluation, turns_a_loose_part_over_for_a_new_constraint) {
  for (const bool has_mat : {false, true}) {
    application app;
    // The rim is 1 below the base, and so 5 from the mark. With the tray turned over it is 1
    // above, which leaves the 3 that are asked for.
    geometry *base = app.plane({}, z), *rim = app.plane(-z, z), *floor = app.fixed(app.plane({}, z));
    app.set({base, rim, app.point({3, 5, 0})});
    geometry* below = floor;
    // With the mat, the tray no longer lies on fixed geometry itself. It still has to be turned
    // over, although another loose part is in between.
    if (has_mat) {
      below = app.plane({}, z);
      app.set({below, app.point({3, 5, 0})});
      app.coincident(below, floor);
    }
    app.coincident(base, below);
    app.evaluate();
    app.distance(rim, app.fixed(app.point(4 * z)), 3);
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << has_mat;
  }
}

// The cable was too short at first.
TEST(re_evaluation, lets_a_part_change_sides_for_the_first_value_with_a_solution) {
  application app;
  geometry* lamp = app.point(z);
  // The lamp can be at 1 or at -1, which is 5 or 3 from the socket. So 2 has no solution on either
  // side, and 3 has one only below.
  app.distance(lamp, app.fixed(app.plane({}, z)), 1);
  dimension* plugged = app.distance(lamp, app.fixed(app.point(-4 * z)), 2);
  app.evaluate();
  EXPECT_NE(app.status(plugged), HXL3_D_SOLVED);
  plugged->value = 3;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(lamp->at + z), 1e-6);
}

// A shelf beneath a floor that was drawn above it. The first distance to its rail was too small.
TEST(re_evaluation, lets_a_face_change_sides_for_the_first_value_with_a_solution) {
  application app;
  geometry* shelf = app.plane(6 * z, z);
  app.set({shelf, app.point(6 * z)});
  // The shelf may be at 6 or at -6, which is 7 or 5 from the rail at z = -1. A value of 5.6 fits
  // neither, and 5 only the lower place.
  app.distance(shelf, app.fixed(app.plane({}, z)), 6);
  dimension* railed = app.distance(shelf, app.fixed(app.line(-z, x)), 5.6);
  app.evaluate();
  EXPECT_NE(app.status(railed), HXL3_D_SOLVED);
  railed->value = 5;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // The shelf was shifted to the other side of the floor. Turned over, it would have solved the
  // distances as well, but with its normal pointing down.
  EXPECT_GT(shelf->along.z, 0);
}

// The hook of a slide is nearer to the lamp only where the slide stands the other way round on its rail.
TEST(re_evaluation, turns_nothing_over_for_a_wrong_value_that_is_corrected) {
  application app;
  // The slide can shift along x and swing about it. Since the foot has to be at y = 1, its swing
  // has just two positions for each way round on the rail.
  geometry *runner = app.line({}, x), *foot = app.point(y + 2 * z), *hook = app.point(3 * y + 4 * z);
  app.set({runner, foot, hook});
  app.coincident(runner, app.fixed(app.line({}, x)));
  app.coincident(foot, app.fixed(app.plane(y, y)));
  dimension* hung = app.distance(hook, app.fixed(app.point(3 * y - 5 * z)), 0.5);
  app.evaluate();
  // The hook at (3, 4) is 9 from the lamp. Turned round on its rail it would be at (3, -4), 1
  // away, and a shift of 0.83 along x would give 1.3. This solution exists, but it must not be
  // taken for a corrected value.
  hung->value = 1.3;
  app.re_evaluate();
  EXPECT_NE(app.status(hung), HXL3_D_SOLVED);
  EXPECT_LT(length(hook->at - (3 * y + 4 * z)), 1e-6);
}

// Both constraints together hold only at z = -1, although the lamp is drawn at 1. It has to cross
// the plane in the first evaluation, and again from wherever it was put back.
TEST(re_evaluation, lets_a_part_change_sides_again_after_an_undo_or_a_drag) {
  for (const bool is_undone : {true, false}) {
    application app;
    geometry* lamp = app.point(z);
    app.distance(lamp, app.fixed(app.plane({}, z)), 1);
    app.distance(lamp, app.fixed(app.point(-4 * z)), 3);
    app.evaluate();
    EXPECT_LT(length(lamp->at + z), 1e-6);
    // Either way the lamp is above again, once by the system and once by a direct write of the
    // application.
    if (is_undone)
      app.undo(HXL3_UNDO_TO_INITIAL);
    else
      lamp->at = z;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << is_undone;
    EXPECT_LT(length(lamp->at + z), 1e-6);
  }
}

// A lamp hangs on a panel that can move.
TEST(re_evaluation, leaves_a_part_on_the_side_to_which_it_was_dragged) {
  application app;
  geometry *panel = app.plane(10 * z, z), *lamp = app.point(12 * z);
  app.distance(panel, app.fixed(app.plane({}, z)), 10);
  app.distance(panel, lamp, 2);
  app.evaluate();
  // The lamp has passed from above the panel to below it. From there it is nearer to 8 than to its
  // old place at 12, and 8 is the side that the application has chosen.
  lamp->at = 7 * z;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // The panel has the same value as before and nothing to follow. The lamp has to do the moving.
  EXPECT_LT(length(panel->at - 10 * z), 1e-9);
  EXPECT_LT(length(lamp->at - 8 * z), 1e-9);
}

// A bolt is above a plate, or lies on it. The alignment of either mate may be reversed, and list either part
// first.
TEST(re_evaluation, turns_a_part_over_where_it_is_when_an_alignment_is_reversed) {
  for (const double height : {0, 2})
    for (const bool is_bolt_first : {true, false})
      for (const bool is_gap_reversed : {true, false}) {
        application app;
        geometry *plate = app.fixed(app.plane({}, z)), *hole = app.fixed(app.line({}, z));
        geometry *head = app.plane(height * z, -z), *shank = app.line({}, z);
        // Head and shank turn together, so a reversed alignment of one of them turns over the
        // whole bolt.
        app.set({head, shank});
        dimension* axes = app.concentric(shank, hole);
        // The order of the two parts in the constraint must not influence which way the bolt goes.
        dimension* gap = app.distance(is_bolt_first ? head : plate, is_bolt_first ? plate : head, height);
        app.evaluate();
        // Both ask for the same result, a bolt that points the other way. Once the gap says so,
        // and once the axes.
        is_gap_reversed ? gap->aligned() : axes->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
        app.re_evaluate();
        EXPECT_TRUE(app.satisfied());
        EXPECT_EQ(app.status(gap), HXL3_D_SOLVED);
        // The head is still at its height over the plate and only its normal has flipped. A bolt
        // that was turned about another point would end up at another height.
        EXPECT_LT(length(head->at - height * z) + length(head->along - z), 1e-6);
      }
}

// The rod between a crank and a slide could lie either way up.
TEST(re_evaluation, turns_a_rod_over_when_the_alignment_of_its_pin_is_reversed) {
  application app;
  // The crank turns about the z axis and carries the pin at a distance of 3.
  geometry *pivot = app.line({}, z), *bottom = app.plane({}, -z), *pin = app.line(3 * x, z);
  app.set({pivot, bottom, pin});
  app.concentric(pivot, app.fixed(app.line({}, z)));
  app.coincident(bottom, app.fixed(app.plane({}, z)));
  // The face lies in the same plane as the bottom of the crank. As that constraint asks for no
  // alignment, the rod still fits when it is upside down.
  geometry *eye = app.line(3 * x, z), *face = app.plane({}, -z), *end = app.line(9 * x, z);
  app.set({eye, face, end});
  dimension* joint = app.concentric(eye, pin);
  app.coincident(face, bottom);
  app.coincident(end, app.fixed(app.plane({}, y)));
  app.evaluate();
  // Pin and pivot belong to the crank, so the rod is the part that can be turned over without
  // loosening any other joint.
  joint->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(joint), HXL3_D_SOLVED);
}

// A gear turns together with the shaft. The bearing between shaft and wall could turn as well.
TEST(re_evaluation, turns_no_bearing_with_its_shaft) {
  application app;
  geometry *hole = app.fixed(app.line({}, x)), *wall = app.fixed(app.plane({}, x));
  // The mark lies off the axis and so reveals any turn of the bearing.
  geometry *ring = app.line({}, x), *back = app.plane({}, -x), *front = app.plane(x, x), *mark = app.point(y);
  app.set({ring, back, front, mark});
  app.concentric(ring, hole);
  app.coincident(back, wall);
  // The shaft sits in the same hole, with its shoulder against the front of the bearing. Its flat
  // side will take the gear along.
  geometry *axis = app.line({}, x), *shoulder = app.plane(x, -x), *flat = app.plane(z, z);
  app.set({axis, shoulder, flat});
  app.concentric(axis, hole);
  app.coincident(shoulder, front);
  // The gear is keyed to the shaft: bore on axis and key on flat. Neither can turn without the
  // other.
  geometry *bore = app.line({}, x), *side = app.plane(3 * x, -x), *key = app.plane(z, z);
  app.set({bore, side, key});
  app.concentric(bore, axis);
  app.coincident(key, flat);
  app.distance(side, front, 2);
  app.evaluate();
  // The key points along z, at an angle of pi to the plane. For an angle of 1 the shaft has to
  // turn by about 2.14, together with the gear.
  app.angle(key, app.fixed(app.plane({}, -z)), 1);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // The bearing is free to turn, but no constraint that it has would gain by that.
  EXPECT_LT(length(mark->at - y), 1e-9);
}

// The plate alone could only turn over to reach the angle, since its rail is almost parallel to that axis.
TEST(re_evaluation, turns_two_parts_a_little_rather_than_one_over) {
  application app;
  const double leaning = std::numbers::pi / 2 + 0.03;
  // The two directions are at right angles: the cross product is perpendicular to both y and up,
  // and y itself is perpendicular to up.
  const vec up = std::cos(leaning) * x + std::sin(leaning) * z, across = unit(cross(y, up) + 0.01 * y);
  // The rail runs along up, and so parallel to the side plane, 9 away from it. When the plate
  // leans over, the rail has to lean with it.
  geometry *face = app.plane({}, up), *side = app.plane({}, across), *rail = app.line(-9 * across, up),
           *pivot = app.point({5, 6, -9});
  app.set({face, side});
  app.set({rail, pivot});
  app.coincident(pivot, app.fixed(app.point({5, 6, -9})));
  app.distance(rail, side, 9);
  dimension* angle = app.angle(app.fixed(app.plane({}, x)), face, leaning);
  app.evaluate();
  // The angle gets smaller by just 0.03, for which plate and rail need a small turn together.
  angle->value = std::numbers::pi / 2;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // A turn by 0.03 leaves the dot product above 0.999, whereas a plate that is turned over would
  // get a negative one.
  EXPECT_GT(dot(face->along, up), 0.99);
  EXPECT_GT(dot(side->along, across), 0.99);
}

// Two rods of different lengths join the same joints. The joint with fewer constraints is to blame, or the
// newer.
TEST(re_evaluation, blames_a_known_conflict_on_the_present_neighbours) {
  application app;
  auto *first = app.point({}), *second = app.point(5 * x);
  // The rods of 5 and 4 can't both fit. Each point has two constraints, and so the newer one is
  // blamed at first.
  for (const double value : {5, 4}) app.distance(first, second, value);
  app.evaluate();
  EXPECT_EQ(app.status(second), HXL3_G_OVER_DEFINED);
  // This gives the second point a third constraint and leaves the first with two. The conflict
  // itself is the same as before, but the blame has to move.
  app.distance(second, app.point(9 * x), 4);
  app.re_evaluate();
  EXPECT_EQ(app.status(first), HXL3_G_OVER_DEFINED);
  EXPECT_EQ(app.status(second), HXL3_G_UNDER_DEFINED);
}

TEST(re_evaluation, reports_all_duplicates_in_a_conflict) {
  for (const bool was_wrong : {true, false}) {
    application app;
    auto *wall = app.fixed(app.point({})), *lamp = app.point(5 * x);
    // In the first case the conflict of 5 and 4 goes away in the same step in which 9 makes a new
    // one, leaving 5, 5 and 9. In the second case, 5, 5 and 9 are joined by one more 5.
    std::vector<dimension*> rods{app.distance(wall, lamp, 5), app.distance(wall, lamp, was_wrong ? 4 : 5)};
    if (!was_wrong) rods.push_back(app.distance(wall, lamp, 9));
    app.evaluate();
    rods[1]->value = 5;
    // Names the points the other way round, and must still count as a duplicate of the others.
    rods.push_back(app.distance(lamp, wall, was_wrong ? 9 : 5));
    app.re_evaluate();
    // Those that agree with each other are also reported, since each of them contradicts the 9.
    for (dimension* each : rods) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << was_wrong;
  }
}

// An undo loses track of changes, and a radius alone moves nothing.
TEST(re_evaluation, finds_conflicts_for_which_nothing_moves) {
  application app;
  auto *wall = app.fixed(app.point({})), *lamp = app.point(5 * x), *ring = app.circle(9 * y, z, 2);
  std::vector<dimension*> asked{app.distance(wall, lamp, 5), app.distance(lamp, wall, 5)};
  asked.push_back(app.radius(ring, 2));
  app.evaluate();
  // The change comes before the undo, which must not hide it: 7 and 5 contradict each other, and
  // the lamp may stay where it is.
  asked[0]->value = 7;
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  app.re_evaluate();
  for (std::size_t i : {0, 1}) EXPECT_EQ(app.status(asked[i]), HXL3_D_OVER_DEFINED);
  // A second radius of 2 against 3. The circle has no other constraints, so this conflict shows in
  // no place at all. The conflict of the rods must be reported on as well.
  asked.push_back(app.radius(ring, 2));
  asked[2]->value = 3;
  app.re_evaluate();
  for (dimension* each : asked) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
}

// Also when the model changes after an undo.
TEST(undo, leads_to_where_the_last_evaluation_began) {
  application app;
  auto *wall = app.fixed(app.point({})), *lamp = app.point(5 * x);
  auto* reach = app.distance(wall, lamp, 3);
  app.evaluate();
  // The lamp goes from 3 back to 5. Since nothing holds it after the erasure, the next evaluation
  // leaves it there.
  app.undo();
  app.erase(reach);
  app.re_evaluate();
  // The last evaluation has moved nothing, so both modes have to end at the very place where it
  // began.
  for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
    app.undo(mode);
    EXPECT_EQ(lamp->at, 5 * x);
  }
}

TEST(undo, takes_a_constraint_back_to_where_it_ended_on_a_curve) {
  application app;
  auto* curve = app.fixed(app.curve(in_memory::along_x, {0, 9}));
  auto* point = app.point(2 * x);
  // The constraint stores where on the curve it ends. This parameter is part of the solution, and
  // has to go back with the point.
  auto* on = app.coincident(point, curve)->to_parameter(curve, 2);
  auto* way = app.distance(point, app.fixed(app.plane({}, x)), 2);
  app.evaluate();
  way->value = 5;
  app.evaluate();
  // The plane asks for x = 5. On this curve the parameter is the distance along x.
  EXPECT_NEAR(on->end(curve).u, 5, 1e-6);
  app.undo();
  EXPECT_NEAR(on->end(curve).u, 2, 1e-6);
}

TEST(undo, takes_a_constraint_back_over_several_steps) {
  application app;
  auto *curve = app.fixed(app.curve(in_memory::along_x, {0, 9})), *point = app.point(2 * x);
  auto *on = app.coincident(point, curve), *rod = app.distance(point, app.point({2, 1, 0}), 1);
  app.evaluate();
  // The drag takes the point along the curve, and the re-evaluation stretches the rod from there.
  // One undo has to pass over both, back to the parameter 2 of the first evaluation.
  app.drag({point}, motion::translation(x));
  rod->value = 2;
  app.re_evaluate();
  app.undo();
  EXPECT_NEAR(on->end(curve).u, 2, 1e-6);
}

// Bodies turn about fixed members, and fixed geometry may be dragged.
TEST(undo, returns_geometry_that_was_fixed_before) {
  for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
    application app;
    auto *hook = app.fixed(app.point(9 * y)), *tip = app.point(3 * x), *lamp = app.point({3, 0, -2});
    // The body has one fixed member at the origin, so that its tip can only swing about it at a
    // radius of 3. The lamp hangs on the tip and moves along.
    app.set({app.fixed(app.point({})), tip});
    auto* rope = app.distance(hook, tip, 8);
    app.distance(tip, lamp, 2);
    // Each of these moves the tip, either through its rope, by a drag, or because the hook at the
    // other end of the rope goes away. The hook is fixed, but the application may still move it.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a first evaluation", [&] { app.evaluate(); }},
        {"another value", [&] { rope->value = 7, app.evaluate(); }},
        {"a drag of the body", [&] { app.drag({tip}, motion::translation(z)); }},
        {"a drag of fixed geometry", [&] { app.drag({hook}, motion::translation(z)); }},
        {"a move of fixed geometry", [&] { app.move_and_evaluate(hook, motion::translation(z)); }}};
    for (const auto& [name, change] : changes) {
      const vec before[] = {hook->at, tip->at, lamp->at};
      change();
      // Without this check a change that has no effect would pass as undone.
      EXPECT_GT(length(tip->at - before[1]), 0.01) << name;
      app.undo(mode);
      EXPECT_LT(length(hook->at - before[0]), 1e-9) << name;
      EXPECT_LT(length(tip->at - before[1]), 1e-9) << name;
      EXPECT_LT(length(lamp->at - before[2]), 1e-9) << name;
      // Solves the model again after the undo, so that the next change starts from a definite
      // state.
      app.evaluate();
    }
  }
}

// The last evaluation began where another one was undone.
TEST(undo, returns_a_body_that_was_fixed_after_an_earlier_evaluation) {
  application app;
  auto *pin = app.point({}), *tip = app.point(3 * x), *hook = app.fixed(app.point(9 * y));
  app.set({pin, tip});
  auto* rope = app.distance(hook, tip, 8);
  app.evaluate();
  // Fixed between an evaluation and its undo. When that undo runs, the body is no longer as free
  // as it was during the evaluation.
  app.fixed(pin);
  app.undo();
  const vec before = tip->at;
  // With its pin fixed the body can only turn. The last undo has to take back this turn, to where
  // the first undo had ended.
  rope->value = 7;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  app.undo();
  EXPECT_LT(length(tip->at - before), 1e-9);
}

TEST(re_evaluation, changes_nothing_when_nothing_has_changed) {
  application app;
  // The shelf has to move by 1 to get 5 from the wall, and from then on the lamp is right at 4
  // from it. The last point is asked for distances of 2 and 4, so the model contains a conflict
  // all the time.
  auto *wall = app.fixed(app.point({})), *shelf = app.point(4 * x), *lamp = app.point({5, 4, 0}),
       *stuck = app.point({0, 3, 0});
  app.distance(shelf, wall, 5);
  app.distance(lamp, shelf, 4);
  for (const double value : {2, 4}) app.distance(stuck, wall, value);
  app.evaluate();
  // Counts of moves and statuses together: an evaluation may neither move geometry and put it back
  // nor judge it differently.
  const auto found = [&] {
    std::vector<int> all;
    for (geometry* each : {shelf, lamp, stuck}) all.insert(all.end(), {each->n_moves, app.status(each)});
    return all;
  };
  const std::vector<int> at_first = found();
  for (const bool is_full : {false, true, false}) {
    app.re_evaluate(is_full);
    EXPECT_EQ(found(), at_first);
  }
  app.undo(HXL3_UNDO_TO_PREVIOUS);  // of an evaluation that has moved nothing
  EXPECT_EQ(found(), at_first);
  // This one goes back to before the first evaluation, which had moved the shelf from 4 to 5.
  app.undo();
  EXPECT_EQ(shelf->at, 4 * x);
}

TEST(re_evaluation, starts_from_where_a_body_is) {  // it hangs by six rods on one that turns
  application app;
  const turntable table(app);
  geometry *body = app.set({}), *top = nullptr;
  for (int i = 0; i < 6; ++i) {
    // The first division is one of integers, so the feet stand in pairs: 0, 0.4, 2.1, 2.5, 4.2 and
    // 4.6. The heads are spread evenly in steps of 1.05.
    const double foot = i / 2 * 2.1 + i % 2 * 0.4, head = i * 1.05;
    auto* from = app.point({5 * std::cos(foot), 5 * std::sin(foot), 0});
    auto* to = app.point({3 * std::cos(head), 3 * std::sin(head), 4});
    // The rods get their drawn lengths, so the first evaluation has nothing to move. For the same
    // six lengths the body could stand in other ways too.
    app.distance(from, to, length(from->at - to->at));
    app.move_to_set(from, table.body);
    app.move_to_set(to, body);
    if (i == 0) top = to;
  }
  const vec start = top->at;
  app.evaluate();
  for (int degrees = 3; degrees <= 330; degrees += 3) {
    table.turn_to(degrees);
    app.re_evaluate();
    // Rods of constant length take the body along with the table as if they were rigid. After each
    // step of 3 degrees it must have turned by the whole angle so far.
    const vec expected = motion::rotation({}, z, degrees * std::numbers::pi / 180)(start);
    // Stops at the first failure, since each later step starts from where this one has ended.
    ASSERT_LT(length(top->at - expected), 1e-6) << degrees << " degrees";
  }
}

TEST(re_evaluation, starts_from_where_a_point_is) {  // on a rail, and on an oval cam that turns
  application app;
  const turntable table(app);
  // Gives the place on an oval with half axes 2 and 1.5, and its first and second derivative.
  const auto oval = [](double t) {
    const double c = std::cos(t), s = std::sin(t);
    return in_memory::curve_point{{2 * c, 1.5 * s, 0}, {-2 * s, 1.5 * c, 0}, {-2 * c, -1.5 * s, 0}};
  };
  // Turned by 90 degrees, the cam meets the rail where its parameter is 0. From there on the
  // follower continues at 2 pi, so the end of the range must not stop it.
  auto *cam = app.sweep(oval, z, {0, 2 * std::numbers::pi, true}), *follower = app.point({0, 1.5, 0});
  app.move_to_set(cam, table.body);
  app.coincident(follower, app.fixed(app.line({}, y)));
  // At pi / 2 the oval is at (0, 1.5, 0), just where the follower is drawn.
  app.coincident(follower, cam)->to_parameter(cam, std::numbers::pi / 2);
  app.evaluate();
  for (int degrees = 1; degrees <= 330; ++degrees) {
    table.turn_to(degrees);
    app.re_evaluate();
    // The rail crosses the oval twice, at 1.5 to 2 above the axis and as far below. The follower
    // must stay on the upper one all the way.
    ASSERT_GT(follower->at.y, 1) << degrees << " degrees";
  }
}

// A line has turned with a body, and so has other sides than it was drawn with.
TEST(re_evaluation, keeps_the_sides_of_the_last_solution) {
  struct drawn {
    // The rail with a further point of its body, the rod, and the distance of the rod from the
    // post.
    vec rail, along_rail, more, rod, along_rod;
    double gap;
  };
  for (const drawn& each : {drawn{{3, 1, 0}, x, {-3, 1, 2}, {1, 2, -1}, x, 0.75},
                            drawn{{-2, -1, 0}, y, {-2, 2, -2}, {-4, -1, 0}, x, 1.75},
                            drawn{{3, -1, 0}, -1 * x, {1, 1, -1}, {-2, -1, -1}, y, 1}}) {
    application app;
    // Swept along z from a line along x, the curtain is the plane y = 0. The rail can turn
    // parallel to it and thereby change its direction.
    auto *curtain = app.fixed(app.sweep(in_memory::along_x, z)), *post = app.fixed(app.line({}, z));
    auto *rail = app.line(each.rail, each.along_rail), *rod = app.line(each.rod, each.along_rod);
    app.set({rail, app.point(each.more)});
    app.parallel(rail, curtain);
    app.distance(post, rod, each.gap);
    dimension* reach = app.distance(rod, rail, 1);
    app.evaluate();
    const vec at = rod->at, along = rod->along;
    // A hundredth more needs only a small motion. If the rod went to the other side of the rail or
    // the post, it would move by much more than the 0.1 allowed.
    reach->value = 1.01;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(rod->at - at) + length(rod->along - along), 0.1);
  }
}

// A loose chain: each changed value moves other joints.
TEST(re_evaluation, takes_everything_back_with_changed_values) {
  // Each pair has the index of a bar and its new value. In the third list the bars return in the
  // order in which they were changed, not in reverse, so going back step by step would not be
  // enough.
  const std::vector<std::vector<std::pair<int, double>>> changes = {
      {{1, 4}, {1, 5}}, {{1, 4}, {1, 6.5}, {1, 5}}, {{1, 4}, {3, 6}, {1, 5}, {3, 5}}};
  for (const auto& each : changes) {
    application app;
    std::vector<geometry*> joints{app.fixed(app.point({}))};
    std::vector<dimension*> bars;
    for (const vec& at : {vec{3, 4, 0}, vec{7, 4, 3}, vec{10, 0, 3}, vec{14, 0, 6}, vec{14, 4, 9}}) {
      joints.push_back(app.point(at));
      // Neighbouring joints are drawn exactly 5 apart. With both ends fixed, the four joints
      // between them still have many solutions for the same lengths.
      bars.push_back(app.distance(joints[joints.size() - 2], joints.back(), 5));
    }
    app.fixed(joints.back());
    app.evaluate();
    std::vector<vec> before;
    for (const geometry* joint : joints) before.push_back(joint->at);
    for (const auto& [bar, value] : each) {
      bars[bar]->value = value;
      app.re_evaluate();
      EXPECT_TRUE(app.satisfied());
    }
    // All bars are back at 5. Of the many solutions, it has to be the one from the start.
    for (std::size_t i = 0; i < joints.size(); ++i) EXPECT_LT(length(joints[i]->at - before[i]), 1e-9);
  }
}

// The two rods are stretched on the way, then can't meet. Back there, the point is on its own side again.
TEST(re_evaluation, takes_geometry_back_through_a_conflict) {
  application app;
  auto* const joint = app.point({7, 5, 0});
  const vec start = joint->at;
  app.coincident(joint, app.fixed(app.plane({}, {0, 0, 1})));
  const auto rod = [&](const vec& from) {
    // The lengths are those to the drawn joint, sqrt(74) or about 8.60, and sqrt(34) or about
    // 5.83.
    return app.distance(joint, app.fixed(app.point(from)), length(start - from));
  };
  dimension *const left = rod({}), *const right = rod({10, 0, 0});
  app.evaluate();
  const double before[] = {left->value, right->value};
  const auto change = [&app](dimension* to, double value) {
    to->value = value;
    app.re_evaluate();
    return app.satisfied();
  };
  EXPECT_TRUE(change(right, 8));
  // As 2 + 8 is just the 10 between the two fixed points, the rods lie in one line. The joint is
  // at (2, 0, 0), where nothing tells the one side from the other.
  EXPECT_TRUE(change(left, 2));
  // Now 2 + 5.83 doesn't reach across 10, and there is no solution until the left rod has its old
  // length again.
  EXPECT_FALSE(change(right, before[1]));
  EXPECT_TRUE(change(left, before[0]));
  // The rods would also meet in (7, -5, 0). The joint has to find the place from before the
  // conflict.
  EXPECT_LT(length(joint->at - start), 1e-9);
}

// Also where the equations don't determine the lengths, and where another equation has changed meanwhile.
TEST(re_evaluation, takes_everything_back_with_changed_equations) {
  for (bool are_told : {false, true}) {
    SCOPED_TRACE(are_told);
    application app;
    geometry* before = app.fixed(app.point({}));
    std::vector<geometry*> corners;
    std::vector<in_memory::variable*> sizes;
    for (const vec& at : {vec{3, 1, 0}, vec{6, -1, 0}, vec{9, 0, 0}}) {
      geometry* const corner = corners.emplace_back(app.point(at));
      app.coincident(corner, app.fixed(app.plane({}, z)));
      // Each length is a variable of its own, tied to the others only by the equations below.
      sizes.push_back(app.value_of(app.distance(before, corner, length(at - before->at))));
      before = corner;
    }
    auto* ball = app.sphere({3, 3, 2}, 2);
    app.tangent(ball, app.fixed(app.plane({}, z)));
    sizes.push_back(app.value_of(app.radius(ball, 2)));
    std::vector<in_memory::equation*> ratios;
    // Each equation keeps a size in its drawn ratio to the first one. That leaves one common scale
    // open, which the optional equation below fixes.
    for (std::size_t i = 1; i < sizes.size(); ++i)
      ratios.push_back(app.linear({{1, sizes[i]}, {-sizes[i]->value / sizes[0]->value, sizes[0]}}));
    if (are_told) app.linear({{1, sizes[0]}}, -sizes[0]->value);
    app.evaluate();
    // A copy, because the geometry itself changes with each evaluation.
    const std::deque<geometry> start = app.geometries();
    const auto change = [&](std::size_t i, double by) {
      // With a factor of 0.8 at its own term, a size must grow to 1 / 0.8 = 1.25 times what the
      // ratio says. The inverse factor restores the equation.
      ratios[i]->terms[0].coefficient *= by;
      app.re_evaluate();
      EXPECT_TRUE(app.satisfied());
    };
    const auto expect_back = [&] {
      for (std::size_t i = 0; i < start.size(); ++i)
        EXPECT_LT(length(app.geometries()[i].at - start[i].at), 1e-6) << i;
    };
    for (std::size_t i = 0; i < ratios.size(); ++i) {
      change(i, 0.8), change(i, 1 / 0.8);
      expect_back();
    }
    // The two changes overlap: when the first equation is restored, the second one still differs.
    // So the model isn't at an earlier state until the last step.
    change(0, 0.8), change(1, 1.1), change(0, 1 / 0.8), change(1, 1 / 1.1);
    expect_back();
  }
}

// The application may move a lamp through the ceiling, or the ceiling with its lamp.
TEST(evaluation_after_a_move, leaves_geometry_on_the_side_where_it_was_put) {
  for (const bool is_lamp_moved : {true, false}) {
    application app;
    geometry *ceiling = app.fixed(app.plane({0, 0, 3}, z)), *lamp = app.point({0, 0, 2});
    app.distance(lamp, ceiling, 1);
    app.evaluate();
    (is_lamp_moved ? lamp : ceiling)->move(motion::translation(is_lamp_moved ? 5 * z : -5 * z));
    // A lamp that is moved to 7 has been put above the ceiling and goes to 4. Where the ceiling is
    // moved to -2, the lamp at 2 is above it as well, but nobody has put it there. It keeps to its
    // side and goes to -3.
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(lamp->at.z, is_lamp_moved ? 4 : -3, 1e-9);
  }
}

// A lever turns about its pin. Only geometry on the axis of the pin stays in place.
TEST(evaluation_after_a_move, finds_the_freedoms_again) {
  application app;
  auto *pin = app.line({}, z), *mark = app.point(2 * z);
  app.set({pin, mark, app.point(5 * x)});
  // The pin and the plane of the mark leave the body only its turn about the z axis. The mark lies
  // on that axis, and so it doesn't move with the body.
  app.coincident(pin, app.fixed(app.line({}, z)));
  app.coincident(mark, app.fixed(app.plane(2 * z, z)));
  app.evaluate();
  EXPECT_EQ(app.status(mark), HXL3_G_WELL_DEFINED);
  // The set gets another shape: the mark is now 1 beside the axis, and swings when the lever
  // turns. The constraints are the same, but its status is not.
  mark->move(motion::translation(x));
  app.evaluate();
  EXPECT_EQ(app.status(mark), HXL3_G_UNDER_DEFINED);
}

// A box stays in its corner when the application moves its knob, but the lamp on the knob follows.
TEST(evaluation_after_a_move, moves_what_hangs_on_a_member_of_a_rigid_set) {
  application app;
  auto *knob = app.point({3, 3, 5}), *bead = app.point({5, 0, 1});
  auto* box = app.set({knob});
  // Three planes at right angles hold the box completely, whatever its knob does.
  for (const vec& across : {x, y, z}) {
    auto* face = app.plane({}, across);
    app.move_to_set(face, box);
    app.coincident(face, app.fixed(app.plane({}, across)));
  }
  app.coincident(bead, app.fixed(app.torus({}, z, 5, 1)));
  app.distance(bead, knob, 5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Only the knob is moved, from (3, 3, 5) to (4, 3, 5), while the faces stay. The bead has to
  // follow it on the ring, although the box as a body has not moved.
  knob->move(motion::translation(x));
  app.evaluate();
  EXPECT_NEAR(length(bead->at - knob->at), 5, 1e-7);
}

// A cap sits on a slide, and that on a turning table. Geometry on the axis of the table no longer moves.
TEST(re_evaluation, finds_the_freedoms_of_all_that_hangs_on_moved_geometry) {
  application app;
  struct block {
    geometry *ahead, *aside, *top, *mark;
  };
  // The second place is that of a mark, which moves with the three planes through the first one.
  const auto make = [&app](const vec& back, const vec& mark) {
    const block made{app.plane(back, x), app.plane(back, y), app.plane(back, z), app.point(mark)};
    app.set({made.ahead, made.aside, made.top, made.mark});
    return made;
  };
  // Fits two planes of the blocks together and leaves the third one at a distance, which is
  // returned so that the test can change it.
  const auto stack = [&app](const block& upper, const block& lower, double ahead) {
    app.coincident(upper.aside, lower.aside);
    app.coincident(upper.top, lower.top);
    return app.distance(upper.ahead, lower.ahead, ahead);
  };
  const block table = make({-4, 0, 0}, {}), slide = make({2, 0, 0}, {5, 0, 0}),
              cap = make({3, 0, 0}, {5, 0, 7}), lamp = make({-3, 0, 0}, {8, 0, 0});
  // The table turns about the z axis. All marks turn with it, except those that are on the axis.
  app.coincident(table.top, app.fixed(app.plane({}, z)));
  app.coincident(table.mark, app.fixed(app.point({})));
  dimension* way = stack(slide, table, 6);
  stack(cap, slide, 1);
  stack(lamp, table, 1);
  // The mark of the slide is 3 ahead of its back, and the back of the table is at -4. With 1 it is
  // at -4 + 1 + 3 = 0, on the axis, and so is that of the cap at -3 + 1 + 2. With 6 and 4 they are
  // off it, at 5 and 3.
  for (const double value : {6, 1, 4}) {
    way->value = value;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    const auto expected = value == 1 ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED;
    for (geometry* mark : {slide.mark, cap.mark}) EXPECT_EQ(app.status(mark), expected) << value;
    // The lamp sits on the table directly, with its mark at 8, and the slide doesn't concern it.
    EXPECT_EQ(app.status(lamp.mark), HXL3_G_UNDER_DEFINED);
  }
}

// A direction of zero describes no line, plane or surface, so nothing can be said about a distance
// from it. The constraint must become unsolved, and recover as soon as the direction is back.
TEST(re_evaluation, reports_constraints_on_geometry_without_a_direction_as_unsolved) {
  application app;
  const vec up{0, 0, 1};
  for (auto* each :
       {app.line({}, up), app.plane({}, up), app.cylinder({}, up, 1), app.cone({}, up, 1, 0.5)}) {
    auto* gap = app.distance(app.point({3, 3, 3}), app.fixed(each), 2)->to_boundary();
    app.evaluate();
    // Written directly into fixed geometry, so that the next evaluation meets it without notice.
    each->along = {};
    gap->value = 3;
    app.re_evaluate();
    EXPECT_NE(app.status(gap), HXL3_D_SOLVED);
    // Has to be restored before the next kind has its turn, since all four stay in the same model.
    each->along = up;
    app.re_evaluate();
    EXPECT_EQ(app.status(gap), HXL3_D_SOLVED);
    EXPECT_TRUE(app.satisfied());
  }
}

// With no angle between them lines are parallel, and a point at no distance from a line lies on it.
TEST(re_evaluation, opens_angles_and_distances_of_zero) {
  application app;
  auto *edge = app.fixed(app.line({}, {1, 0, 0})), *rod = app.line({0, 3, 1}, {1, 0.1, 0.2});
  auto* bead = app.point({1, 1, 1});
  auto *turn = app.angle(edge, rod, 0), *gap = app.distance(bead, rod, 0);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // At zero the distance shows no direction in which it could open. The rounds open both from
  // zero, close them again, and then open them to other values.
  for (double value : {0.3, 0.0, 0.2}) {
    turn->value = gap->value = value;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << value;
  }
}

// The axis is fixed, and the roof follows it with the pipe that touches it.
TEST(re_evaluation, changes_an_angle_between_parts_that_are_placed_separately) {
  application app;
  // The roof is drawn at an angle that is not yet the asked one, and has to turn already in the
  // first evaluation.
  auto *axis = app.line({0, 0, 1}, {0, 0, 1}), *roof = app.plane({2, 1, 0}, unit({1, 2, 2}));
  app.coincident(axis, app.fixed(app.line({}, {0, 0, 1})));
  // The pipe lies parallel to the roof, as the product of (2, -1, 0) and (1, 2, 2) is 0. It has to
  // turn along when the angle changes.
  app.tangent(app.cylinder({3, 3, 2}, unit({2, -1, 0}), 1.5), roof);
  auto* angle = app.angle(axis, roof, 1);
  app.evaluate();
  for (const double value : {1.05, 0.9}) {
    angle->value = value;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << value;
  }
}

TEST(re_evaluation, leaves_geometry_without_a_solution_where_it_is) {  // and not where it was drawn
  application app;
  auto *wall = app.fixed(app.point({})), *shelf = app.point(5 * x), *lamp = app.point({5, 4, 0});
  auto *bar = app.distance(shelf, wall, 5), *second = app.distance(shelf, wall, 5);
  app.distance(lamp, shelf, 4);
  app.evaluate();
  // First both bars take the shelf to 8, with the lamp following. So the last solution differs
  // from the drawing, where the shelf is at 5.
  bar->value = second->value = 8;
  app.re_evaluate();
  ASSERT_TRUE(app.satisfied());
  const vec shelf_was = shelf->at, lamp_was = lamp->at;
  // The bars now ask for 8 and 7. Instead of trying a place between them or going back to 5, shelf
  // and lamp have to stay at the last solution.
  second->value = 7;
  app.re_evaluate();
  EXPECT_LT(length(shelf->at - shelf_was), 1e-9);
  EXPECT_LT(length(lamp->at - lamp_was), 1e-9);
}

// Of a chain, only the joint at the changed bar moves.
TEST(re_evaluation, moves_no_more_bodies_beside_a_conflict) {
  application app;
  std::vector<geometry*> joints{app.fixed(app.point({}))};
  std::vector<dimension*> bars;
  for (const vec& at : {vec{3, 4, 0}, vec{7, 4, 3}, vec{10, 0, 3}, vec{14, 0, 6}}) {
    joints.push_back(app.point(at));
    bars.push_back(app.distance(joints[joints.size() - 2], joints.back(), 5));
  }
  app.fixed(joints.back());
  // The bar between these joints asks for 5, and this one for 9. The conflict is there from the
  // start and lies right beside the bar that is changed next.
  app.distance(joints[2], joints[3], 9);
  app.evaluate();
  // The joint between the second and the third bar has to be 4 and 5 from its neighbours. These
  // are sqrt(74), about 8.60, apart, so it can do that alone.
  bars[1]->value = 4;
  app.re_evaluate();
  // The bars hold in spite of the conflict, and only the additional distance of 9 remains
  // unsolved.
  for (const dimension* bar : bars) EXPECT_TRUE(app.satisfied(bar));
  EXPECT_LT(length(joints[1]->at - vec{3, 4, 0}) + length(joints[3]->at - vec{10, 0, 3}), 1e-9);
}

// The conflict is found again, and the application only hears of statuses that are new to it.
TEST(re_evaluation, reports_all_changed_statuses_beside_a_conflict) {
  application app;
  auto* torn = app.point({3, 0, 0});
  for (const double length : {2, 5}) app.distance(torn, app.fixed(app.point({0, 0, 0})), length);
  app.evaluate();
  // The cylinder has no constraints and nothing to do with the conflict. Its status still has to
  // reach the application when the conflict is found once more.
  auto* added = app.cylinder({5, 5, 5}, {0, 0, 1}, 1);
  app.re_evaluate(true);
  // The left sides are what the application was told, the right ones what the system answers when
  // asked.
  EXPECT_EQ(added->status, app.status(added));
  EXPECT_EQ(added->underdefined_status, HXL3_underdefined_status_g(app.system(), app.node(added)));
}

// The last evaluation has moved only one of them.
TEST(re_evaluation, is_undone_with_the_earlier_motions_of_other_bodies) {
  for (const bool begins_history : {false, true})
    for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
      application app;
      auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
      auto *first = app.point({0, 0, 5}), *second = app.point({9, 0, 5});
      auto *height = app.distance(first, floor, 1), *other_height = app.distance(second, floor, 2);
      app.evaluate();
      height->value = 3;
      // Once a new history begins here, and once the change belongs to that of the first
      // evaluation. The conditional needs both sides to have the same type, hence the cast.
      begins_history ? app.evaluate() : void(app.re_evaluate());
      other_height->value = 4;
      app.re_evaluate();
      app.undo(mode);
      const bool goes_far = mode == HXL3_UNDO_TO_INITIAL;
      // To the previous state, only the second point goes back, from 4 to 2, and the first stays
      // at 3. To the initial one, both return to where the last evaluate() began: 1 and 2, or 5
      // and 5 as drawn.
      EXPECT_NEAR(first->at.z, !goes_far ? 3 : begins_history ? 1 : 5, 1e-9);
      EXPECT_NEAR(second->at.z, goes_far && !begins_history ? 5 : 2, 1e-9);
    }
}

// A face moves along with a lamp that a new constraint joins to the assembly.
TEST(re_evaluation, is_undone_for_parts_that_have_moved_along) {
  application app;
  auto *hinge = app.fixed(app.line({4, 6, 4}, z)), *axis = app.line({-7.5, -11, 2}, z);
  auto* face = app.plane({-5.5, 5.5, 2}, y);
  auto *lamp = app.sphere({-11, 6, 10}, 1), *wheel = app.sphere({3, 6, 1}, 2);
  auto *end = app.point({3, -3, -3}), *pin = app.point({2, 1.5, 1.5});
  app.distance(pin, end, 6);
  app.distance(face, lamp, 10.5);
  app.distance(axis, end, 7);
  app.distance(face, axis, 6);
  // Evaluates without an evaluate() before it, so there is already a solution when the next
  // constraints are added.
  app.re_evaluate();
  app.fixed(wheel);
  app.distance(axis, wheel, 8.5);
  app.distance(face, axis, 9);  // which can't be
  // Taken before evaluate(), since the undo at the end returns to where that began, across the two
  // re-evaluations that follow.
  const vec start = face->at;
  app.evaluate();
  app.distance(axis, hinge, 9);
  app.coincident(face, hinge);
  app.re_evaluate();
  // Joins two parts that were placed separately, so that the face may have to move along with the
  // lamp.
  app.distance(lamp, pin, 9.7);
  app.re_evaluate();
  // One call has to gather the motions of all evaluations since the start, also for a face that
  // the last change didn't name.
  app.undo();
  EXPECT_LT(length(face->at - start), 1e-9);
}

// Also when the whole model was placed in between.
TEST(re_evaluation, is_undone_to_before_the_last_evaluation_whatever_has_changed_since) {
  // The last entry is only the number of kinds, and ends the loop.
  enum { value, constraint, part, contradiction, curve, count };
  for (int change = value; change < count; ++change) {
    application app;
    auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
    auto *first = app.point({0, 0, 5}), *second = app.point({9, 0, 5});
    auto* height = app.distance(first, floor, 1);
    app.distance(second, floor, 2);
    app.evaluate();
    height->value = 3;
    // The last evaluate() goes from a height of 1 to 3, so undo() has to lead to 1, whichever
    // change comes in between.
    app.evaluate();
    // From a mere value up to a contradiction and a curve, the kinds demand ever more of the
    // evaluation. Two of them have no solution: heights of 3 and 9, and a point on the x axis that
    // has to be 3 above the floor.
    switch (change) {
      case value: height->value = 4; break;
      case constraint: app.distance(first, second, 5); break;
      case part: app.distance(app.point({0, 5, 5}), first, 1); break;
      case contradiction: app.distance(first, floor, 9); break;
      case curve: app.coincident(first, app.fixed(app.curve(in_memory::along_x)));
    }
    app.re_evaluate();
    const vec there = first->at;
    // Undo and its reversal have to be repeatable, without any drift between the two states.
    for (int i = 0; i < 2; ++i) {
      app.undo();
      EXPECT_LT(length(first->at - vec{0, 0, 1}), 1e-9) << change;
      EXPECT_LT(length(second->at - vec{9, 0, 2}), 1e-9) << change;
      app.undo();
      EXPECT_LT(length(first->at - there), 1e-9) << change;
    }
  }
}

// What was undone is gone by then.
// New geometry goes back with its rigid set.
TEST(re_evaluation, is_undone_for_members_that_have_come_since) {
  application app;
  auto *face = app.plane({4, 0, 0}, x), *box = app.set({face, app.point({4, 1, 1})});
  auto* gap = app.distance(face, app.fixed(app.plane({}, x)), 4);
  app.evaluate();
  gap->value = 6;
  app.evaluate();
  auto* hole = app.point({6, 2, 2});
  // The hole joins the box after the evaluation that will be undone, so no earlier place of its
  // own is known.
  app.move_to_set(hole, box);
  app.re_evaluate();
  app.undo();
  EXPECT_NEAR(face->at.x, 4, 1e-9);
  // The box goes back by 2 and takes the hole along. If it stayed at 6, the rigid set would have
  // changed its shape.
  EXPECT_NEAR(hole->at.x, 4, 1e-9);
  app.undo();
  EXPECT_NEAR(hole->at.x, 6, 1e-9);
}

TEST(re_evaluation, is_undone_to_where_another_undo_has_ended) {
  for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
    application app;
    auto* point = app.point({0, 0, 5});
    auto* height = app.distance(point, app.fixed(app.plane({}, {0, 0, 1})), 1);
    app.evaluate();
    // Ends at 5, where the point was drawn. From now on that is both the previous and the initial
    // state, so the two modes must agree.
    app.undo();
    for (const double value : {2, 3}) {
      height->value = value;
      app.re_evaluate();
      EXPECT_NEAR(point->at.z, value, 1e-9);
      app.undo(mode);
      EXPECT_NEAR(point->at.z, 5, 1e-9) << value;
      // The value is still there, but no evaluation has judged this place yet.
      EXPECT_EQ(app.status(point), HXL3_G_UNKNOWN) << value;
    }
  }
}

// A loop of six joints with rods to the next two each is only movable as long as all sides are equal.
TEST(re_evaluation, reports_that_a_value_locks_a_linkage) {
  application app;
  const double deep = std::sqrt(1.5), high = std::sqrt(0.5);
  std::vector<geometry*> joints;
  for (const vec& at : {vec{-1.25, 0, high}, vec{-0.75, deep, 0}, vec{0.75, deep, 0}, vec{1.25, 0, high},
                        vec{0.75, -deep, 0}, vec{-0.75, -deep, 0}})
    joints.push_back(app.point(at));
  // Keeps the last rod of the loop, which joins the last joint to the second one.
  dimension* rod = nullptr;
  for (std::size_t i = 0; i < 6; ++i) {
    app.distance(joints[i], joints[(i + 1) % 6], 1.5);
    rod = app.distance(joints[i], joints[(i + 2) % 6], std::sqrt(6));
  }
  // Three of the twelve rods join fixed joints. The nine others face nine coordinates, so by
  // counting alone the linkage would be rigid. It only moves because its rods have matching
  // lengths.
  for (std::size_t i = 0; i < 3; ++i) app.fixed(joints[i]);
  app.evaluate();
  EXPECT_EQ(app.status(joints[4]), HXL3_G_UNDER_DEFINED);
  // The first round makes one rod longer by 0.02 and the second one takes that back. The status
  // has to change both ways, although no constraint comes or goes.
  for (const double longer : {0.02, -0.02}) {
    rod->value += longer;
    app.re_evaluate();
    EXPECT_EQ(app.status(joints[4]), longer > 0 ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED);
  }
}

// A plate on the floor swings on three parallel rods, and also after one of them was too long for a while.
TEST(re_evaluation, reports_that_a_value_which_is_changed_back_frees_a_linkage) {
  application app;
  geometry *corners[] = {app.point({}), app.point({4, 0, 0}), app.point({7, 1, 0})}, *face = app.plane({}, z),
           *plate = app.set({corners[0], corners[1], corners[2], face});
  app.coincident(face, app.fixed(app.plane({}, z)));
  dimension* rod = nullptr;
  // Each rod is 5 long along y, so the three are parallel and the plate can swing without turning.
  // The loop leaves the pointer at the last one.
  for (geometry* corner : corners) rod = app.distance(corner, app.fixed(app.point(corner->at + 5 * y)), 5);
  app.evaluate();
  // A plate in a plane has three freedoms, and three rods take them all once one differs by 0.01.
  // With equal lengths again, the plate is free as before.
  for (const double length : {5.01, 5.0}) {
    rod->value = length;
    app.re_evaluate();
    EXPECT_EQ(app.status(plate), length > 5 ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED);
  }
  // Among the places on its swing, the plate has to be back at the drawn one.
  EXPECT_LT(length(corners[0]->at), 1e-9);
}

// A new constraint at the start of a long row takes a new plan of placement. That determines the row as
// before.
TEST(re_evaluation, needs_no_new_plan_for_a_value_which_is_changed_back) {
  application app;
  std::vector<geometry*> row{app.fixed(app.plane({}, x))};
  dimension* gap = nullptr;
  for (int i = 1; i < 1200; ++i) {
    row.push_back(app.plane(i * x, x));
    // Leaves the pointer at the last gap of the row, far from the constraint that is added at its
    // start.
    gap = app.distance(row[i - 1], row[i], 1);
  }
  app.evaluate();
  gap->value = 2;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  // Adds nothing that the distance doesn't already demand, but a new constraint still needs a full
  // evaluation. The value after it has to be incremental again.
  app.parallel(row[0], row[1]);
  EXPECT_EQ(app.re_evaluate(), HXL3_FULL);
  gap->value = 1;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_NEAR(row.back()->at.x, 1199, 1e-6);
}

// The last point lies in the plane of its neighbours.
TEST(re_evaluation, needs_no_new_plan_for_a_flat_part_of_a_net) {
  application app;
  std::vector<geometry*> points;
  std::vector<dimension*> bars;
  for (const vec& at : {vec{}, 10 * x, 10 * y}) points.push_back(app.fixed(app.point(at)));
  for (const vec& at : {vec{3, 4, 5}, vec{8, 1, 7}, vec{2, 9, 9}, vec{4.3, 4.1, 6.4}}) {
    geometry* point = app.point(at);
    // Each point hangs on the three before it by its drawn distances, which would leave two
    // mirrored places, one on either side of their plane.
    for (std::size_t i = points.size() - 3; i < points.size(); ++i)
      bars.push_back(app.distance(point, points[i], length(at - points[i]->at)));
    points.push_back(point);
  }
  // The last point satisfies x + y - z = 2, as do its three neighbours, so its two places coincide
  // in their plane. Drawn 0.1 above, it has to find the flat solution.
  points.back()->move(motion::translation(0.1 * z));
  app.evaluate();
  // Changes the very first bar, so that every later point has to be placed again, down to the one
  // that was flat.
  bars.front()->value += 0.3;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_TRUE(was_solved_by(app, "construction plan"));
}

// Whatever comes and goes, all statuses are those of a new model, and no other geometry moves.
TEST(re_evaluation, finds_the_same_in_a_changed_graph_as_in_a_new_one) {
  application app;
  auto* table = app.fixed(app.plane({}, z));
  std::vector<geometry*> pegs, tops;
  std::vector<dimension*> stands;
  const auto add_peg = [&] {
    const double at = 5.0 * static_cast<double>(pegs.size());
    // Foot and top are 2 apart, and the axis is fixed. So a peg can only move up and down and
    // turn.
    auto *foot = app.plane({at, 0, 1}, -1.0 * z), *axis = app.line({at, 0, 1}, z);
    tops.push_back(app.plane({at, 0, 3}, z));
    pegs.push_back(app.set({foot, axis, tops.back()}));
    app.coincident(axis, app.fixed(app.line({at, 0, 0}, z)));
    // Each second peg stands on the one before it and the others on the table. The count includes
    // the new peg, so the one before has the index size - 2.
    const bool is_on_top = pegs.size() % 2 == 0;
    stands.push_back(app.coincident(foot, is_on_top ? tops[tops.size() - 2] : table));
  };
  for (int i = 0; i < 6; ++i) add_peg();
  geometry *ball = app.sphere({0, 9, 1}, 1), *marks[] = {app.point({2, 9, 0}), app.point({5, 9, 0})};
  app.tangent(ball, table);
  dimension* radius = nullptr;
  geometry* beside = nullptr;
  dimension* height = nullptr;
  in_memory::equation* relation = nullptr;
  // Neither does what is known by evaluation or driven by numbers.
  app.tangent(app.torus({0, 20, 1}, z, 5, 1), table);
  // The equation sets this distance to 4, and a later step ties another height to the same
  // variable.
  auto* driven = app.value_of(app.distance(app.point({9, 20, 4}), table, 4));
  app.linear({{1, driven}}, -4);
  app.evaluate();
  // The order is part of the test: later steps erase or change what earlier ones have added, and
  // each evaluation begins with the result of the last one.
  const std::vector<std::function<void()>> changes{
      [&] { radius = app.radius(ball, 2); },
      [&] { app.erase(radius); },
      [&] {
        app.symmetric(marks[0], marks[1], app.fixed(app.plane({3, 0, 0}, x)));
      },
      [&] { app.erase(stands[2]); },
      [&] { height = app.distance(tops[2], table, 7); },
      [&] {
        // Asks for a height of 4 + 3 = 7, which is just the present one. The next step makes the
        // constant -2, and the height 6.
        relation = app.linear({{1, app.value_of(height)}, {-1, driven}}, -3);
      },
      [&] { relation->constant = -2; },
      [&] { app.erase(height); },
      [&] { app.erase(relation); },
      [&] { app.fixed(pegs[0]); },
      [&] { app.free(pegs[0]); },
      add_peg,
      [&] { app.erase(tops[4]); },
      // On its axis, and beside it, where it turns.
      [&] {
        app.move_to_set(app.point({0, 0, 2}), pegs[0]);
      },
      [&] {
        app.move_to_set(beside = app.point({1, 0, 2}), pegs[0]);
      },
      [&] { app.erase(beside); },
  };
  // The counts of moves are included, so that geometry which moves and returns is noticed too.
  const auto told = [&] {
    std::vector<int> all;
    for (const geometry& each : app.geometries())
      all.insert(all.end(), {each.status, each.underdefined_status, each.n_moves});
    if (relation) all.push_back(relation->status);
    return all;
  };
  for (const auto& change : changes) {
    // The peg with this top stands on another one, and some of the changes take place right beside
    // it. None of them gives it a reason to move.
    const vec before = tops[5]->at;
    change();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(tops[5]->at, before);
    const std::vector<int> found = told();
    // Makes the system forget what it has found, so that the next evaluation treats the model as a
    // new one. It must find the same statuses and move nothing.
    HXL3_reset(app.system());
    app.evaluate();
    EXPECT_EQ(told(), found) << &change - changes.data();
  }
}

// Else each new part would cost another search for the conflict in the model.
TEST(re_evaluation, places_only_new_geometry_when_the_model_grows) {
  // Static, because the callbacks below capture nothing and can only reach a variable of this
  // kind.
  static std::string stages;
  application app;
  auto *wall = app.fixed(app.point({})), *lamp = app.point(3 * x);
  // A conflict that stays in the model. A search for it is what growth must not cause again.
  for (const double value : {2, 4}) app.distance(lamp, wall, value);
  app.evaluate();
  // Set after the first evaluation, so that only the stages of the next one are collected. The
  // clock stands still, since times play no part here.
  HXL3_set_profiler(app.system(),
                    {.clock = [](int* seconds, int* milliseconds) { *seconds = *milliseconds = 0; },
                     .stage = [](const char* text, int) { stages += text; }});
  // Both points are new and not connected to the conflict, so the changes can be followed without
  // solving the rest.
  auto* swing = app.distance(app.point(100 * x), app.point(105 * x), 3);
  app.evaluate();
  EXPECT_TRUE(app.satisfied(swing));
  EXPECT_NE(stages.find("HXL3_idimension_system::follow_changes"), std::string::npos);
  EXPECT_EQ(stages.find("HXL3_idimension_system::resolve"), std::string::npos);
}

// Boxes in a row, the first one fixed or none. A new one is drawn at the origin, turned, and gets its
// constraints to its neighbours at once or one by one.
TEST(re_evaluation, moves_a_new_part_to_the_assembly) {
  struct box {
    geometry *left, *right, *front, *floor;
  };
  for (const int is_new : {1, 2})
    for (const bool is_fixed : {false, true})
      for (const bool is_at_once : {false, true}) {
        // Encodes the case in one number: 23 stands for box 2, with a fixed first box, all at
        // once.
        SCOPED_TRACE(10 * is_new + 2 * is_fixed + is_at_once);
        application app;
        // The boxes reach 1 to either side of their centre. The direction along and the upright
        // one give a turned box its four faces.
        const auto make = [&app](double at, const vec& along, const vec& up) {
          const box made{app.plane(at * x - along, along), app.plane(at * x + along, along),
                         app.plane(at * x, cross(up, along)), app.plane(at * x - up, up)};
          app.set({made.left, made.right, made.front, made.floor});
          return made;
        };
        const auto mate = [&](const box& a, const box& b) {
          // With centres 5 apart, two boxes have 3 between them, so the assembly is solved as it
          // is drawn.
          for (const auto& join : std::vector<std::function<void()>>{
                   [&] { app.distance(a.right, b.left, 3); }, [&] { app.coincident(a.floor, b.floor); },
                   [&] { app.coincident(a.front, b.front); }}) {
            join();
            // Lets each constraint act by itself, so the new part may take three steps instead of
            // one.
            if (!is_at_once) app.evaluate();
          }
        };
        std::vector<box> row;
        // The new box has only null pointers until it is made, and so it is left out when the
        // others are joined.
        for (int i = 0; i < 5; ++i) row.push_back(i == is_new ? box{} : make(10 + 5 * i, x, z));
        if (is_fixed) app.fixed(row[0].left);
        // Without the new box the row falls into two pieces, which are joined only later. Their
        // gap is already right, so neither has to move.
        for (int i = 1; i < 5; ++i)
          if (i != is_new && i - 1 != is_new) mate(row[i - 1], row[i]);
        app.evaluate();
        // At the origin, and turned out of the row. It has to be turned back and taken to 10 + 5 *
        // is_new, without a pull on its neighbours.
        row[is_new] = make(0, unit(vec{1, 0.4, 0}), z);
        mate(row[is_new - 1], row[is_new]);
        mate(row[is_new], row[is_new + 1]);
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
        // All others have to keep their drawn places, also where nothing is fixed and the whole
        // row could have come to the new box.
        for (int i = 0; i < 5; ++i)
          EXPECT_TRUE(i == is_new || length(row[i].left->at - vec{9.0 + 5 * i, 0, 0}) < 1e-9);
      }
}

// Two boxes hang on a post, one on the other. A rod from the second box to the post closes the loop: for
// that, the rod and one box have to move.
TEST(re_evaluation, moves_only_one_of_two_boxes_to_close_a_loop) {
  application app;
  auto *axle = app.line({8, 0, 0}, z), *eye = app.point({0, 4, 7});
  // The post is fixed with its eye, and the boxes are attached to its axle.
  app.fixed(app.set({axle, eye}));
  auto *bore = app.line({9, 0, -1}, z), *back = app.plane({4, 2, 3}, y), *top = app.plane({4, 2, 3}, z);
  auto *next_back = app.plane({2, 1, 3}, y), *next_top = app.plane({2, 1, 3}, z),
       *ball = app.point({7, 7, 3});
  auto *socket = app.point({8, 6, 4}), *tip = app.point({0, 2, 7});
  app.set({bore, back, top});
  app.set({next_back, next_top, ball});
  app.set({socket, tip});
  app.evaluate();
  const std::vector<std::pair<geometry*, geometry*>> mates{
      {axle, bore}, {back, next_back}, {top, next_top}, {ball, socket}};
  // Joins the parts one by one and evaluates after each step, as if they were mated by hand. Each
  // step may move only what hangs loose at that time.
  for (const auto& [a, b] : mates) {
    app.coincident(a, b);
    app.re_evaluate();
  }
  // Taken after all the other mates, so that only the motion for the closing one counts.
  const vec back_at = back->at, back_normal = back->along, ball_at = ball->at;
  app.coincident(tip, eye);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // Measured at the back of the first box and at the ball of the second. A turn of the first one
  // can leave a point in place, so its normal is compared as well.
  const bool has_first_moved = length(back->at - back_at) + length(back->along - back_normal) > 1e-6;
  const bool has_second_moved = length(ball->at - ball_at) > 1e-6;
  EXPECT_FALSE(has_first_moved && has_second_moved);
}

// An equation determines the distance, and others could change instead.
TEST(re_evaluation, moves_a_new_part_that_a_driven_distance_joins) {
  application app;
  auto *wall = app.fixed(app.plane({}, x)), *shelf = app.plane({3, 0, 0}, x), *lamp = app.point({9, 4, 5});
  auto *depth = app.distance(wall, shelf, 3), *height = app.distance(shelf, app.plane({8, 0, 0}, x), 5);
  // Reads 5 * depth = 3 * height, which 3 and 5 satisfy as drawn.
  app.linear({{5, app.value_of(depth)}, {-3, app.value_of(height)}});
  app.evaluate();
  auto* hanging = app.distance(shelf, lamp, 6);
  // The new distance has to be half the depth. That could also be had by a depth of 12 for the
  // present 6, but then the shelf and the plane behind it would move.
  app.linear({{1, app.value_of(hanging)}, {-0.5, app.value_of(depth)}});
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(shelf->at.x, 3, 1e-9);
  // With the depth still 3, the lamp has to hang 1.5 from the shelf, at 3 + 1.5. Its y stays as
  // drawn, since the distance from a plane doesn't concern it.
  EXPECT_NEAR(lamp->at.x, 4.5, 1e-9);
  EXPECT_NEAR(lamp->at.y, 4, 1e-9);
}

// The member has no constraints. Only the freedoms of its set depend on it.
TEST(re_evaluation, reports_a_set_as_defined_once_its_only_loose_member_is_erased) {
  for (const bool leaves_others : {true, false}) {
    application app;
    auto *peg = app.point(3 * x), *axis = app.line({}, z);
    auto* set = app.set({peg});
    // With the axis, the set can still turn about z, which the peg at 3 makes visible. Without it,
    // the set has no other member and is empty after the erasure.
    if (leaves_others) {
      app.move_to_set(axis, set);
      app.coincident(axis, app.fixed(app.line({}, z)));
    }
    app.evaluate();
    EXPECT_EQ(app.status(set), HXL3_G_UNDER_DEFINED);
    app.erase(peg);
    app.re_evaluate();
    // No constraint was touched and nothing has moved, so the status can only change if the erased
    // member itself is noticed.
    EXPECT_EQ(app.status(set), HXL3_G_WELL_DEFINED) << leaves_others;
  }
}

TEST(re_evaluation, follows_a_member_that_leaves_its_set_beside_a_conflict) {
  application app;
  auto* member = app.point({});
  app.set({member});
  // Has no terms and reads 4 = 0, so the model has a conflict that no geometry takes part in.
  auto* impossible = app.linear({}, 4);
  app.evaluate();
  // A null set takes the member out of its set. It then has to get a status of its own.
  app.move_to_set(member, nullptr);
  app.re_evaluate();
  EXPECT_EQ(app.status(member), HXL3_G_UNDER_DEFINED);
  EXPECT_NE(app.status(impossible), HXL3_D_SOLVED);
}

TEST(re_evaluation, ignores_the_radius_constraint_of_a_member_of_a_rigid_set) {
  application app;
  auto* ring = app.circle({}, {0, 0, 1}, 1);
  // As a free circle the ring is in conflict, with radii of 1 and 2. In a rigid set its radius
  // isn't to be solved for any more, and both constraints are to be reported as lying within it.
  dimension* const radii[] = {app.radius(ring, 1), app.radius(ring, 2)};
  app.evaluate();
  app.set({ring});
  app.re_evaluate();
  for (dimension* each : radii) EXPECT_EQ(app.status(each), HXL3_D_BETWEEN_SET_MEMBERS);
}

TEST(re_evaluation, follows_values_beside_an_equation_without_its_variable) {
  application app;
  auto *end = app.point({}), *unrelated = app.point(7 * x);
  auto* length = app.distance(end, app.point(x), 1);
  auto* lost = app.free_variable(1);
  // Asks for 4 from a variable that is erased in the next line, so the equation is left without
  // one.
  app.linear({{1, lost}}, -4);
  app.erase(lost);
  app.evaluate();
  // Changes the graph together with the value, which must still be followed in spite of that
  // equation.
  app.erase(unrelated);
  length->value = 2;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied(length));
}

TEST(re_evaluation, frees_a_wheel_whose_equation_with_a_fixed_one_is_erased) {
  application app;
  auto *floor = app.fixed(app.plane({}, z)), *level = app.fixed(app.line({}, x));
  std::vector<geometry*> wheels;
  std::vector<in_memory::variable*> turned;
  for (const vec& at : {vec{}, 9 * x}) {
    // Each wheel can only turn about its fixed pin, and the angle of its mark counts this turn.
    auto *pin = app.fixed(app.line(at, z)), *axis = app.line(at, z), *face = app.plane(at, z);
    auto* mark = app.line(at, y);
    wheels.push_back(app.set({axis, face, mark}));
    app.coincident(pin, axis);
    app.coincident(floor, face);
    turned.push_back(app.value_of(app.angle(level, mark, std::numbers::pi / 2)->about(pin)));
  }
  // Makes the two angles equal, so fixing one wheel holds the other as well.
  app.linear({{1, turned[0]}, {-1, turned[1]}});
  app.coincident(app.point({}), app.point({}));  // others that hang together
  app.fixed(wheels[0]);
  app.evaluate();
  EXPECT_EQ(app.status(wheels[1]), HXL3_G_WELL_DEFINED);
  // Neither has a number for its angle, so both can turn together again. The status of the second
  // wheel has to change, though only the first one was freed.
  app.free(wheels[0]);
  app.evaluate();
  EXPECT_EQ(app.status(wheels[1]), HXL3_G_UNDER_DEFINED);
}

TEST(re_evaluation, reports_that_fixed_geometry_cannot_follow_a_variable) {
  application app;
  auto *a = app.fixed(app.point({})), *b = app.point(4 * x);
  auto* between = app.distance(a, b, 4);
  app.evaluate();
  // The equation asks for 1, but the points are fixed 4 apart from now on. Neither can follow, and
  // this must not pass as a measured value.
  app.linear({{1, app.value_of(between)}}, -1);
  app.fixed(b);
  app.evaluate();
  EXPECT_EQ(app.status(between), HXL3_D_OVER_DEFINED);
}

TEST(re_evaluation, reports_failing_constraints_beside_equations_without_a_solution) {
  application app;
  auto *a = app.free_variable(1), *b = app.free_variable(2);
  // With a = 3 the second equation reads 9 + b * b = 4, which no number solves.
  app.linear({{1, a}}, -3);
  app.residual({a, b}, [](const auto& v) { return v[0] * v[0] + v[1] * v[1] - 4; });
  auto* radius = app.radius(app.torus({}, z, 4, 1), 4);
  app.evaluate();
  // The failing equations must not hide this one, which has nothing to do with them.
  radius->value = 2;
  app.re_evaluate();
  EXPECT_NE(app.status(radius), HXL3_D_SOLVED);
}

// The ring can be moved, but its shape is given. A radius that agrees with it is solved, another
// one stays unsolved, beside distances that do place the ring.
TEST(re_evaluation, reports_that_the_radius_of_a_torus_cannot_change) {
  application app;
  geometry *ring = app.torus({1, 0, 4}, {0, 0, 1}, 2, 0.5), *wall = app.plane({-4, 3, -2}, {1, 0, 0});
  app.distance(wall, app.fixed(app.point({1, 2, 3})), 1);
  app.distance(wall, ring, 1);
  dimension* radius = app.radius(ring, 2);
  app.evaluate();
  EXPECT_EQ(app.status(radius), HXL3_D_SOLVED);
  radius->value = 4;
  app.re_evaluate();
  EXPECT_NE(app.status(radius), HXL3_D_SOLVED);
}

// A slide near its dead point. The frame forms a super set with the floor, and the slide one with both.
TEST(re_evaluation, places_a_body_that_was_part_of_a_super_set) {
  application app;
  // The knob is only 0.1 beside the point of the rail that is nearest to the mark. There a shift
  // by 0.1 changes its distance of 4 by little more than 0.001.
  const vec slope = unit({1, 2, 3}), start = {0, -4, 0}, beam = {0, 2, 0};
  auto *floor = app.plane({}, z), *rail = app.line(start, x), *mark = app.point({}), *post = app.line({}, z),
       *sill = app.line(beam, x);
  app.fixed(app.set({floor, rail, mark, post, sill}));
  auto *frame_post = app.line({}, z), *frame_sill = app.line(beam, x), *side = app.plane({}, slope);
  app.set({frame_post, frame_sill, side});
  auto *foot = app.plane({}, z), *groove = app.line(start, x), *knob = app.point({0.1, -4, 0}),
       *face = app.plane(2 * slope, slope);
  geometry* slide = app.set({foot, groove, knob, face});
  // Moves all members alike, so that the set keeps its shape and is only misplaced.
  const auto push = [slide](const motion& by) {
    for (geometry* each : slide->members) each->move(by);
  };
  app.coincident(post, frame_post);
  app.coincident(sill, frame_sill);
  app.coincident(floor, foot);
  app.coincident(rail, groove);
  app.distance(knob, mark, std::hypot(0.1, 4));
  // Fits with the drawn place of the slide. The shift along the rail that the knob leaves open is
  // settled by this distance.
  app.distance(face, side, 2);
  push(motion::translation({0.2, 0.2, 0.1}) * motion::rotation({}, slope, 0.05));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Only the slide is off now. It has to be placed again by itself, although the evaluation had
  // joined it with the frame and the floor.
  push(motion::translation({0.3, 0.2, 0.1}));
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(re_evaluate, is_incremental_as_long_as_the_plan_is_that_of_the_last_evaluation) {
  for (const bool is_curved : {false, true}) {  // which goes through the graph
    SCOPED_TRACE(is_curved);
    application app;
    auto *near = app.point({3, 1, 0}), *far = app.point({1, 5, 0});
    app.distance(near, app.fixed(app.point({})), 4);
    app.distance(near, far, 4);
    if (is_curved) app.coincident(far, app.fixed(app.curve(in_memory::along_x, {-5, 5})));
    // The first call has no earlier plan and evaluates in full. The next one finds nothing changed
    // and can use that plan.
    EXPECT_EQ(app.re_evaluate(), HXL3_FULL);
    EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
    // Both ways of moving geometry put another plan in place of the last one. So a full evaluation
    // is due once, and after it the calls are incremental again.
    const std::function<void()> between[] = {[&] {
                                               app.drag({near}, motion::translation({0, 0.1, 0}));
                                             },
                                             [&] {
                                               app.move_and_evaluate(near, motion::translation({0, 0.1, 0}));
                                             }};
    for (const auto& lead : between) {
      lead();
      EXPECT_EQ(app.re_evaluate(), HXL3_FULL);
      EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
    }
  }
}

// A ball on a floor touches another one, which is then moved farther away than the first one can follow.
TEST(evaluation_after_a_move, reports_all_constraints_of_a_conflict) {
  application app;
  geometry* pulled = app.fixed(app.sphere({0, 0, 1}, 1));
  geometry* ball = app.sphere({0.5, 1.8, 1}, 1);
  // The floor gives the ball its height and the plane at y = 10 its distance. So it can only slide
  // along x, to touch the other ball.
  const std::vector<dimension*> asked{app.radius(ball, 1),
                                      app.distance(ball, app.fixed(app.plane({0, 10, 0}, y)), 8.2),
                                      app.tangent(ball, pulled)};
  app.tangent(ball, app.fixed(app.plane({}, z)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // At y = 1.8 the ball is then at least 2.3 from the other centre, which is now at -0.5. Two
  // radii of 1 reach only 2, and each of the three constraints has its part in that.
  app.move_and_evaluate(pulled, motion::translation({0, -0.5, 0}));
  for (dimension* each : asked) EXPECT_EQ(app.status(each), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
}

// A slightly wavy net: hardly anything holds its points across it. Where a few of them are dented, all
// distances have a solution close by. Placed one after the other, the last points miss theirs.
TEST(re_evaluation, dents_a_wavy_net) {
  constexpr int width = 25, every = 40;
  // Both shapes come from the same function: with a dent of 0 the plain wave, with 0.1 the dented
  // one. So the changed distances are sure to have a solution.
  const auto place = [](int i, int j, double dent) {
    const double k = width * i + j;
    const vec wavy{1.0 * i, 1.0 * j, 0.3 * std::sin(0.7 * i) * std::cos(0.5 * j)};
    // Points 20, 60, 100 and so on up to 620, which makes 16 of the 625.
    const bool is_dented = (width * i + j) % every == every / 2;
    return is_dented ? wavy + dent * vec{std::sin(k), std::cos(k), std::sin(2 * k)} : wavy;
  };
  application app;
  std::vector<geometry*> points;
  std::vector<std::pair<dimension*, double>> dented;
  for (int i = 0; i < width; ++i)
    for (int j = 0; j < width; ++j) {
      points.push_back(app.point(place(i, j, 0)));
      // The neighbours all have a smaller index, so they exist by now, and a point in the inner
      // net gets three bars to them.
      for (const auto& [di, dj] : {std::pair{1, 0}, {0, 1}, {1, 1}}) {
        if (i < di || j < dj) continue;
        const auto side = [&](double dent) {
          return length(place(i, j, dent) - place(i - di, j - dj, dent));
        };
        geometry* neighbour = points[width * (i - di) + j - dj];
        // The model starts with the plain length, and the one for the dented shape is kept for
        // later.
        dented.emplace_back(app.distance(points.back(), neighbour, side(0)), side(0.1));
      }
    }
  app.fixed(points.front());
  app.evaluate();
  // All values are set before one evaluation. Most of them don't change, since both ends of those
  // bars are undented.
  for (const auto& [distance, value] : dented) distance->value = value;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_TRUE(was_solved_by(app, "component: close by"));
}

// A fence runs between a tree and a post, until it gets too far from the tree for that.
TEST(re_evaluation, takes_a_line_back_to_between_its_neighbours) {
  application app;
  auto* ground = app.fixed(app.plane({}, z));
  auto *tree = app.fixed(app.point({})), *post = app.point(10.5 * x),
       *fence = app.line(6.2 * x, unit(y + 0.1 * x));
  for (auto* each : {post, fence}) app.coincident(each, ground);
  app.distance(post, tree, 10.5);
  // Together with the 6 to the tree that makes 10, less than the 10.5 between tree and post. So
  // the fence fits between them if it leans a little.
  app.distance(fence, post, 4);
  auto* to_tree = app.distance(fence, tree, 6);
  app.evaluate();
  const vec before = fence->at;
  // With 7 the sum is 11, more than 10.5, and the fence has to leave the gap. With 6 it would have
  // a solution outside too, but has to return to the one between them.
  for (const double value : {7.0, 6.0}) {
    to_tree->value = value;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
  }
  EXPECT_NEAR(length(fence->at - before), 0, 1e-7);
}

}  // namespace
