/*
 * Draws small constraint models through `application`, evaluates them and compares what is told of
 * geometry and constraints with what their final places imply. The drawing functions at the top
 * hand one geometry each to a table-driven test, which asks whether that geometry can still move.
 * The tests after the table mostly ask for things that contradict each other, and check who is
 * blamed, for which reason, and what keeps its place. Where a model is changed, the order is draw,
 * evaluate, change a value or a part, evaluate again, and then read statuses, since these describe
 * the latest evaluation.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <tuple>
#include <vector>

#include "application/application.h"

// What is told of geometry follows from where everything is in the end, not from how it came there.

namespace {

using in_memory::dimension;
using in_memory::geometry;

// Unit directions that double as building blocks for positions: `9 * x` is the point (9, 0, 0),
// and `{}` is the origin. The expected numbers in the tests rest on their length being 1 and on
// their being perpendicular to each other.
const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// --- What holds ---

// Each answers the geometry that is asked about.

geometry* point_that_divides_a_line(application& app) {
  // The posts are 9 apart, and the point is drawn at 4, where both distances have their written
  // values 4 and 5.
  auto *left = app.fixed(app.point({})), *right = app.fixed(app.point(9 * x)), *point = app.point(4 * x);
  app.coincident(point, app.fixed(app.line({}, x)));
  // Taking `value_of` a distance lets the equation act on its value. The equation wants the left
  // distance to be twice the right one, which 4 and 5 don't fulfil. Between the posts that leaves
  // the place at 6, with distances 6 and 3. Neither distance alone holds the point, so its verdict
  // has to come from the line, both distances and the equation together.
  auto *from_left = app.value_of(app.distance(point, left, 4)),
       *from_right = app.value_of(app.distance(point, right, 5));
  app.linear({{1, from_left}, {-2, from_right}});
  return point;
}

// Being concentric leaves the cone a slide along its axis and a spin about it. The point, 3 away
// from the axis, ends the slide. The spin maps the cone onto itself, so the expected verdict is
// well defined although the spin remains.
geometry* cone_on_its_axis_through_a_point(application& app) {
  auto* cone = app.cone(5 * z, z, 1, std::numbers::pi / 6);
  app.concentric(cone, app.fixed(app.line({}, z)));
  app.coincident(app.fixed(app.point({3, 0, 4})), cone);
  return cone;
}

// The plane keeps the axis of the torus upright, and the three points settle the three coordinates
// of its centre.
geometry* upright_torus_through_three_points(application& app) {
  auto* torus = app.torus({0.5, 0.8, 0.3}, unit({0, 1, 6}), 5, 1);
  app.parallel(torus, app.fixed(app.plane({}, z)));
  // With radii 5 and 1 the centre ends at (1, 1, 0). The first point is then 6 away on the outer
  // rim, the second is 5 away at height 1, on top of the tube. The third is 5.866 away at height
  // -0.5, which is 5 + cos 30° and -sin 30° on the tube. Changing one of these numbers alone would
  // ask for another centre or for none.
  for (const vec& at : {vec{7, 1, 0}, vec{1, 6, 1}, vec{-4.5122866, -1.0062909, -0.5}})
    app.coincident(app.fixed(app.point(at)), torus);
  return torus;
}

// It can't slide along the axis while it touches the plane.
geometry* leaning_rim_that_touches_a_plane(application& app) {
  // A rim of radius 2 whose axis leans by 0.5 reaches 2 * sin(0.5) = 0.96 below its centre. It
  // therefore touches the plane where its centre is at that height, and the axis it shares with
  // the fixed line leaves it one such place on this side. It is drawn with a lean of 0.2 at height
  // 3, so it has to turn as well as sink.
  auto* circle = app.circle(3 * z, {std::sin(0.2), 0, std::cos(0.2)}, 2);
  app.radius(circle, 2);
  app.tangent(circle, app.fixed(app.plane({}, z)));
  app.concentric(circle, app.fixed(app.line(5 * z, {std::sin(0.5), 0, std::cos(0.5)})));
  return circle;
}

// Drum and roller both have radius 1 and are drawn 2 apart, so they touch from the start. The slot
// keeps the axis of the roller in the plane y = 0. The body can still slide along z and spin about
// the roller. The plane across the axis belongs to the body too, so the slide does carry something
// to another place.
geometry* roller_that_slides_along_a_drum(application& app) {
  auto *drum = app.cylinder(-2 * x, z, 1), *slot = app.plane({}, y);
  app.fixed(app.set({drum, slot}));
  auto *roller = app.cylinder({}, z, 1), *axis = app.line({}, z);
  auto* body = app.set({roller, axis, app.plane({}, z)});
  app.tangent(roller, drum);
  app.coincident(axis, slot);
  return body;
}

// Both points have a status of their own before the set exists. The set is made after that
// evaluation and is first judged by the one in the calling test. Nothing is fixed, so it can move.
geometry* set_of_what_was_evaluated_before(application& app) {
  auto *a = app.point({}), *b = app.point(x);
  app.evaluate();
  return app.set({a, b});
}

// All of it slides on the table, which takes the top nowhere else.
geometry* top_of_boxes_on_a_table(application& app) {
  // `table` is the face that the next box stands on. After the first round it is the top of the
  // first box, so the returned face lies at height 2 and is held through two mates and the
  // thickness of two boxes. The extra plane across x makes sliding a real motion of each box,
  // which the verdict on the top has to ignore.
  geometry *table = app.fixed(app.plane({}, z)), *top = nullptr;
  for (int i : {0, 1}) {
    auto* bottom = app.plane(i * z, -1 * z);
    app.coincident(bottom, table);
    table = top = app.plane((i + 1) * z, z);
    app.set({bottom, top, app.plane({}, x)});
  }
  return top;
}

// The counterpart to the boxes above: here the mate holds a side face. Lifting the body leaves
// that side in its plane but takes the top to another height, so the top counts as movable.
geometry* top_of_a_box_that_can_be_lifted(application& app) {
  auto *side = app.plane({}, x), *top = app.plane(z, z);
  app.coincident(side, app.fixed(app.plane({}, x)));
  app.set({side, top});
  return top;
}

// The last of three points, each held to those before it and to what is fixed.
geometry* point_over(application& app, bool is_on_a_swing) {
  // Drawn at (0, 2) and (2, 3), the points already have the lengths asked for: from `over` it is
  // sqrt(4 + 1) to the swing and sqrt(4 + 9) to either post. With `is_on_a_swing` the four points
  // form a linkage that can move. Otherwise `over` hangs on both fixed posts and stays, while the
  // swing beside it still turns. The two variants differ in a single constraint, so a verdict that
  // is passed on from the swing would show.
  auto* paper = app.fixed(app.plane({}, z));
  geometry *left = app.fixed(app.point({})), *right = app.fixed(app.point(4 * x));
  auto *swing = app.point(2 * y), *over = app.point(2 * x + 3 * y);
  app.distance(swing, left, 2);
  app.distance(over, is_on_a_swing ? swing : left, std::sqrt(is_on_a_swing ? 5 : 13));
  app.distance(over, right, std::sqrt(13));
  for (geometry* each : {swing, over}) app.coincident(each, paper);
  return over;
}
geometry* point_held_by_a_swing(application& app) { return point_over(app, true); }
geometry* point_beside_a_swing(application& app) { return point_over(app, false); }

// The door can turn about its hinge, which takes the second line along but maps the hinge itself
// onto itself. The base keeps it from sliding. What is asked is the hinge and not the set, hence
// well defined.
geometry* hinge_of_a_door(application& app) {
  auto *hinge = app.line({}, z), *base = app.plane({}, z);
  app.set({hinge, base, app.line(x, z)});
  app.coincident(hinge, app.fixed(app.line({}, z)));
  app.coincident(base, app.fixed(app.plane({}, z)));
  return hinge;
}

// A distance usually takes one freedom from a point, but a distance of 0 leaves a single place and
// takes all three. At that place the distance has no slope in one particular direction, so
// counting equations wouldn't tell.
geometry* point_at_no_distance_from_another(application& app) {
  auto* point = app.point({1, 2, 3});
  app.distance(point, app.fixed(app.point({})), 0);
  return point;
}

// In their plane they would meet as soon as one of them turned.
geometry* line_beside_another_in_a_plane(application& app) {
  // A distance of 1 from the plane z = 2 puts the line at height 3 or 1. At height 3 it would be
  // at least 2 away from the other line, which lies at height 1, so 1.3 can't hold there. At
  // height 1 both share a plane, and the distance is 0 unless they are parallel. The line drawn
  // along y at height 3 thus has to end along x at height 1, with y = 2.7 or 5.3.
  auto* line = app.line({2, 2, 3}, y);
  app.distance(line, app.fixed(app.line({1, 4, 1}, x)), 1.3);
  app.distance(line, app.fixed(app.plane({5, 7, 2}, z)), 1);
  return line;
}

// It can lean along the wall, but not out of the plane.
geometry* line_on_the_wall_of_a_cylinder(application& app, bool is_in_a_plane) {
  // With the plane y = 1, the line stays in y = 0, and any lean there would take it through the
  // cylinder, whose wall it touches at x = 2. With the point (2, 1, 0) it may lean within the
  // tangent plane x = 2, going round the point as a tangent to a circle of radius 1. Both variants
  // start where everything already holds.
  auto* line = app.line(2 * x, z);
  app.tangent(line, app.fixed(app.cylinder({}, z, 2)));
  app.distance(line, app.fixed(is_in_a_plane ? app.plane(y, y) : app.point(2 * x + y)), 1);
  return line;
}
geometry* line_on_a_wall(application& app) { return line_on_the_wall_of_a_cylinder(app, false); }
geometry* line_on_a_wall_in_a_plane(application& app) { return line_on_the_wall_of_a_cylinder(app, true); }

// Close to the drawn line there is a solution that runs exactly along x, through y = 6 and z = 7:
// sqrt(4 + 9) from the other line and 1 from the point. The drawn direction is only slightly off
// it. Being parallel is a coincidence here, not something asked for, so the verdict has to stay
// under defined even if the line comes to rest there.
geometry* line_that_came_beside_another(application& app) {
  auto* line = app.line({6.7, 6.2, 7}, {1, 0.015, 0.03});
  app.distance(line, app.fixed(app.line({7, 4, 4}, x)), std::sqrt(13));
  app.distance(line, app.fixed(app.point({1, 7, 7})), 1);
  return line;
}

// Were it to lean, it would cut the bore.
geometry* pin_in_the_middle_of_a_bore(application& app) {
  // Between radius 1 and radius 3 there is a gap of 2 all round only if both share one axis. The
  // single distance then settles position and direction at once. The radius has to be given as
  // well, since a pin of another size could keep the same gap elsewhere.
  auto* pin = app.cylinder({}, z, 1);
  app.distance(pin, app.fixed(app.cylinder({}, z, 3)), 2)->to_boundary();
  app.radius(pin, 1);
  return pin;
}

// Wherever it went, it would come nearer to one side.
geometry* point_in_the_middle_of_a_ball(application& app) {
  // At the centre of a ball of radius 2, the boundary is 2 away in all directions. A step to any
  // side shortens the way to one part of it, so this place stands alone, though one distance is
  // all that holds the point.
  auto* point = app.point({1, 2, 3});
  app.distance(point, app.fixed(app.sphere({1, 2, 3}, 2)), 2)->to_boundary();
  return point;
}

// On the sides where they are drawn, the first plane goes to x = 1, the centre of the ball to x =
// 5 and the other plane to x = 0. The distances to the ball are measured from its centre. The ball
// can still slide in y and z. The angle of 0 is what keeps the other plane from tilting about the
// ball, so the verdict needs all four constraints.
geometry* plane_at_no_angle_to_another(application& app) {
  auto *ball = app.sphere({4.7, 2.5, 7.5}, 3), *plane = app.plane({0.5, 9, 3}, x),
       *other = app.plane({-0.5, 9, 0}, x);
  app.distance(plane, app.fixed(app.plane({}, x)), 1);
  app.distance(plane, ball, 4);
  app.distance(other, ball, 5);
  app.angle(plane, other, 0);
  return other;
}

// Each lies on the one below and beside the one before, and all are flush. The floor holds them all alike.
geometry* front_of_a_wall(application& app) {
  // The wall has 30 rows of 30 bricks, each 2 wide and 1 high. They are drawn with gaps of 0.1 and
  // with their fronts up to 0.2 out of line, so nearly all of them have to move.
  constexpr int width = 30;
  geometry* floor = app.fixed(app.plane({}, z));
  struct brick {
    geometry *bottom, *top, *left, *right, *front;
  };
  std::vector<brick> bricks;
  for (int i = 0; i < width * width; ++i) {
    const vec at{2.1 * (i % width), 0.1 * (i % 3), 1.1 * (i / width)};
    const brick b{app.plane(at, -z), app.plane(at + z, z), app.plane(at, -x), app.plane(at + 2 * x, x),
                  app.plane(at, -y)};
    app.set({b.bottom, b.top, b.left, b.right, b.front});
    // Both pointers lead into `bricks` and are taken anew in each round, because the `push_back`
    // at its end may move the elements. They must not be kept beyond that.
    const brick* beside = i % width > 0 ? &bricks[i - 1] : nullptr;
    const brick* below = i >= width ? &bricks[i - width] : nullptr;
    // A brick with two neighbours is held more often than needed, but without contradiction: its
    // front, for example, is flush with both. The first brick of a row has nothing beside it and
    // takes its left face from the row below. Nothing ties the wall to a place on the floor, so
    // the front of the last brick can still move with the whole wall.
    app.coincident(b.bottom, below ? below->top : floor);
    if (beside) app.coincident(b.left, beside->right);
    if (below && !beside) app.coincident(b.left, below->left);
    for (const brick* other : {beside, below})
      if (other) app.coincident(b.front, other->front);
    bricks.push_back(b);
  }
  return bricks.back().front;
}

// Each row pairs a drawing function with the status expected of the geometry it returns. Similar
// rows with opposite results, such as the point held by a swing and the point beside it, guard
// against a verdict that is right for the wrong reason.
TEST(verdict, tells_whether_geometry_can_move) {
  const struct {
    geometry* (*draw)(application&);
    HXL3_g_node_status status;
  } cases[] = {
      {point_that_divides_a_line, HXL3_G_WELL_DEFINED},
      {cone_on_its_axis_through_a_point, HXL3_G_WELL_DEFINED},
      {upright_torus_through_three_points, HXL3_G_WELL_DEFINED},
      {leaning_rim_that_touches_a_plane, HXL3_G_WELL_DEFINED},
      {roller_that_slides_along_a_drum, HXL3_G_UNDER_DEFINED},
      {set_of_what_was_evaluated_before, HXL3_G_UNDER_DEFINED},
      {top_of_boxes_on_a_table, HXL3_G_WELL_DEFINED},
      {top_of_a_box_that_can_be_lifted, HXL3_G_UNDER_DEFINED},
      {front_of_a_wall, HXL3_G_UNDER_DEFINED},
      {hinge_of_a_door, HXL3_G_WELL_DEFINED},
      {point_held_by_a_swing, HXL3_G_UNDER_DEFINED},
      {point_beside_a_swing, HXL3_G_WELL_DEFINED},
      {point_at_no_distance_from_another, HXL3_G_WELL_DEFINED},
      {line_beside_another_in_a_plane, HXL3_G_WELL_DEFINED},
      {line_on_a_wall, HXL3_G_UNDER_DEFINED},
      {line_on_a_wall_in_a_plane, HXL3_G_WELL_DEFINED},
      {line_that_came_beside_another, HXL3_G_UNDER_DEFINED},
      {pin_in_the_middle_of_a_bore, HXL3_G_WELL_DEFINED},
      {point_in_the_middle_of_a_ball, HXL3_G_WELL_DEFINED},
      {plane_at_no_angle_to_another, HXL3_G_WELL_DEFINED},
  };
  // Each case gets an application of its own, so nothing carries over. The trace shows the
  // position in the table, starting at 0, by which a failing row is found. That all constraints
  // hold is checked before the status, because the expected freedom was derived for the solved
  // place.
  for (int i = 0; const auto& [draw, status] : cases) {
    SCOPED_TRACE(i++);
    application app;
    geometry* asked = draw(app);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(asked), status);
  }
}

// The slot says nothing that the axis doesn't say. That doesn't show before the body is in place.
TEST(verdict, counts_only_what_holds_a_body_where_it_ends) {
  // Axis and foot are moved by the same small rotation before they become one body, so their
  // places relative to each other stay right while both are off their targets.
  application app;
  auto *axis = app.line({}, z), *foot = app.point(x);
  for (auto* each : {axis, foot}) each->move(motion::rotation({3, 2, 1}, {1, 2, 3}, 0.02));
  auto* body = app.set({axis, foot});
  // The axis takes four freedoms and the foot on its line takes two, which adds up to the six of a
  // body. In place, though, the foot is 1 away from the axis in any case, so its line just stops
  // the spin. Five are gone, and sliding along z remains. Measured at the tilted start, all six
  // would look independent.
  app.coincident(axis, app.fixed(app.line({}, z)));
  app.coincident(foot, app.fixed(app.line(x, z)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(body), HXL3_G_UNDER_DEFINED);
}

// The floor is 2 below the fixed point. With a reach of 2 the point can stand in one spot,
// straight below. With 3 it can go round a circle of radius sqrt(9 - 4). The same two constraints
// thus give both verdicts, and the status has to be worked out again after a change of value.
TEST(verdict, changes_where_a_point_no_longer_just_reaches_the_floor) {
  application app;
  auto* point = app.point({});
  app.coincident(point, app.fixed(app.plane({}, z)));
  auto* reach = app.distance(point, app.fixed(app.point(2 * z)), 2);
  app.evaluate();
  EXPECT_EQ(app.status(point), HXL3_G_WELL_DEFINED);
  reach->value = 3;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(point), HXL3_G_UNDER_DEFINED);
}

// At distance 2 the point can go anywhere on a sphere, and at 0 the sphere has shrunk to a single
// place. The number of constraints is the same in both states, so the verdict must not be kept
// from the first one.
TEST(verdict, changes_where_a_point_comes_to_lie_on_another) {
  application app;
  auto* point = app.point(2 * z);
  auto* distance = app.distance(point, app.fixed(app.point({})), 2);
  app.evaluate();
  EXPECT_EQ(app.status(point), HXL3_G_UNDER_DEFINED);
  distance->value = 0;
  app.re_evaluate();
  EXPECT_EQ(app.status(point), HXL3_G_WELL_DEFINED);
}

// A rounded corner whose sides were one line for a while. Points mark the ends of the arc.
TEST(verdict, changes_back_when_two_lines_have_been_one) {
  // At a right angle the arc of radius 6 fits between both sides with its centre at (6, 6), and
  // the points sit at its contacts (6, 0) and (0, 6). The remaining coincidence of `side` with the
  // origin keeps it turning about the corner.
  application app;
  auto *sheet = app.fixed(app.plane({}, z)), *base = app.fixed(app.line({}, x)), *side = app.line({}, y);
  auto *arc = app.circle({6, 6, 0}, z, 6), *first = app.point(6 * x), *second = app.point(6 * y);
  app.radius(arc, 6);
  for (geometry* each : {arc, side, first, second}) app.coincident(each, sheet);
  app.coincident(side, app.fixed(app.point({})));
  // Each pair ties one side to the end of the arc on it. The end lies on the line and on the arc,
  // so it can be nowhere but at their contact.
  for (const auto& [line, end] : {std::pair{base, first}, {side, second}}) {
    app.tangent(line, arc);
    app.coincident(end, line), app.coincident(end, arc);
  }
  auto* angle = app.angle(base, side, std::numbers::pi / 2);
  // With angle 0 the side lies on the base, and the arc touches the same line twice. The second
  // contact then says nothing new, and the arc slides along the line with both ends. The first
  // value equals the drawn one and checks the start. The last one checks that the loss of a
  // constraint's effect isn't remembered once the angle opens again.
  for (const double value : {std::numbers::pi / 2, 0.0, std::numbers::pi / 2}) {
    angle->value = value;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    for (geometry* each : {arc, first, second})
      EXPECT_EQ(app.status(each), value > 0 ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED) << value;
  }
}

// It goes round the post, and no longer turns on it.
TEST(verdict, changes_for_the_member_that_its_set_turned_about) {
  // The angle of 0 to the normal of the plane keeps the shaft along x, and the point at (4, 0, 0)
  // holds it at a distance from its axis. At distance 0 the axis runs through that point and has
  // one place. Sliding along x or spinning moves the set, with its second cylinder, but not the
  // axis of the shaft. At distance 1 the axis can go round the point, and the shaft moves with it.
  application app;
  auto *shaft = app.cylinder({}, x, 2), *other = app.cylinder({5, 0, 2}, x, 3);
  app.set({shaft, other});
  app.angle(app.fixed(app.plane({}, x)), shaft, 0);
  auto* beside = app.distance(app.fixed(app.point(4 * x)), shaft, 0);
  app.evaluate();
  EXPECT_EQ(app.status(shaft), HXL3_G_WELL_DEFINED);
  beside->value = 1;
  app.re_evaluate();
  EXPECT_EQ(app.status(shaft), HXL3_G_UNDER_DEFINED);
}

// It starts through the wall, and touches it with its end.
TEST(verdict, on_what_touches_only_where_it_has_ended_is_solved) {
  application app;
  // The callback answers the point and its first and second derivative for a parameter from 0 to
  // 6. After the move, the curve runs from x = -4 to x = 2 and crosses the wall where t = 4. Its
  // direction has an x component of 1 everywhere, so unless it is turned it can't run along the
  // wall and can touch it with an end alone.
  auto* wave = app.curve(
      [](double t) {
        return in_memory::curve_point{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
      },
      {0, 6});
  wave->move(motion::translation(-4 * x));
  auto* touches = app.tangent(app.fixed(app.plane({}, x)), wave);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(touches), HXL3_D_SOLVED);
}

// Nothing is fixed, so nothing can be well defined.
TEST(verdict, after_a_move_leaves_free_geometry_free) {
  // All four points coincide, and `d` and `a` are also members of one set, so the chain from `d`
  // over `c` to `a` closes on itself and is partly redundant. The move shifts `d` by 1 and the
  // others have to follow. The second evaluation checks that neither the redundancy nor the
  // earlier move is taken for a hold.
  application app;
  auto *a = app.point({}), *b = app.point({}), *c = app.point({}), *d = app.point({});
  app.coincident(b, a);
  app.coincident(c, a);
  app.coincident(d, c);
  app.set({d, a});
  app.evaluate();
  app.move_and_evaluate(d, motion::translation(x));
  app.evaluate();
  for (geometry* each : {a, b, c, d}) EXPECT_EQ(app.status(each), HXL3_G_UNDER_DEFINED);
}

// A cone is endless, but what hangs on it moves no farther than it is long.
TEST(verdict, tells_of_a_small_part_on_a_cone_that_it_can_move) {
  // All lengths here are a few hundredths. A rigid part has six freedoms, and the distance and the
  // contact take one each, so several remain at any scale. Hook and cone share a fixed set, which
  // gives both constraints the same ground.
  application app;
  auto *hook = app.point({0.004, 0.024, -0.036}),
       *cone = app.cone({0.004, 0.024, -0.036}, {0.33, 0.72, 0.61}, 0.013, 0.93);
  app.fixed(app.set({hook, cone}));
  auto *eye = app.point({-0.022, 0.039, -0.044}), *ball = app.sphere({0.037, 0.001, -0.014}, 0.013);
  auto* part = app.set({eye, ball});
  app.distance(hook, eye, 0.032);
  app.tangent(cone, ball);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(part), HXL3_G_UNDER_DEFINED);
}

// The crank of 3 and the rod of 10 are stretched out along x, so the piston stands at its farthest
// point, 13. A first small turn of the crank doesn't move the piston at all. It draws back with
// the square of the angle: after 0.1 it is at about 12.98. Judging by velocities alone would call
// it well defined.
TEST(verdict, tells_of_a_piston_at_its_dead_centre_that_it_can_move) {
  application app;
  auto *crank = app.point({3, 0, 0}), *piston = app.point({13, 0, 0});
  app.coincident(crank, app.fixed(app.plane({}, {0, 0, 1})));
  app.coincident(piston, app.fixed(app.line({}, {1, 0, 0})));
  app.distance(crank, app.fixed(app.point({})), 3);
  app.distance(crank, piston, 10);
  app.evaluate();
  EXPECT_EQ(app.status(piston), HXL3_G_UNDER_DEFINED);
}

// The wheels may also slide along their axles, and the equation may be multiplied by any number.
TEST(verdict, tells_of_a_piston_that_geared_wheels_drive_that_it_can_move) {
  // The pin is 20 from the first axle and the piston 150 further on the same line, so this too is
  // a dead centre, where the piston reacts to the square of the turn. The freedom has to be found
  // through the equation between the wheels as well, and `factor` changes the size of its
  // coefficients but not what it says.
  for (const double factor : {0.01, 1.0, 100.0}) {
    application app;
    std::vector<in_memory::variable*> angles;
    geometry* pin = app.line(20 * x, z);
    // The pin joins the first wheel, recognised by `angles` still being empty. Each angle is
    // measured about its own bearing, which gives the turn a sense that the equation can use.
    for (const vec& at : {vec{}, -60 * x}) {
      geometry *axle = app.line(at, z), *arm = app.line(at, x), *bearing = app.fixed(app.line(at, z));
      geometry* wheel = app.set({axle, arm});
      if (angles.empty()) app.move_to_set(pin, wheel);
      app.coincident(axle, bearing);
      angles.push_back(app.value_of(app.angle(app.fixed(app.line({}, x)), arm, 0)->about(bearing)));
    }
    // Both terms have to cancel, so the second wheel turns twice as far as the first and the other
    // way round. Drawn with both angles at 0, the equation holds from the start.
    app.linear({{2 * factor, angles[0]}, {factor, angles[1]}});
    auto* piston = app.point(170 * x);
    app.coincident(piston, app.fixed(app.line({}, x)));
    app.distance(piston, pin, 150);
    app.evaluate();
    EXPECT_EQ(app.status(piston), HXL3_G_UNDER_DEFINED) << factor;
  }
}

// --- What doesn't ---

// With other values there are places for the point, also where it starts in line with the others.
TEST(verdict, on_distances_that_are_too_short_blames_their_values) {
  // The posts are 10 apart and each asks for a distance of 1, while 1 + 1 is far less than 10.
  // With `corners` the third post lies off the line of the first two. One start is exactly in line
  // with the posts and one is out of the plane of all three, where the directions to them relate
  // differently.
  const std::vector<vec> in_line{{}, 10 * x}, corners{{}, 10 * x, 10 * y};
  const struct {
    vec start;
    std::vector<vec> posts;
  } cases[] = {{{3, 1, 0}, in_line}, {{3, 0, 0}, in_line}, {{3, 1, 1}, corners}, {{3, 1, 0}, corners}};
  for (const auto& [start, posts] : cases) {
    application app;
    auto* point = app.point(start);
    for (const vec& at : posts) app.distance(point, app.fixed(app.point(at)), 1);
    app.evaluate();
    // Not just the blame but its reason is compared. The following line checks that the point
    // isn't left somewhere between the posts: it has to end within 1.01 of the first or the last,
    // so that at least one distance practically holds.
    EXPECT_EQ(app.status(point), HXL3_G_NOT_CONSISTENT_DIMENSIONS);
    EXPECT_EQ(length(point->at - posts.front()) < 1.01 || length(point->at - posts.back()) < 1.01, true);
  }
}

// Where the cover is parallel to the top, its angle to the side is known, and two gaps between both boxes
// have to agree.
TEST(verdict, on_a_value_that_others_determine_is_over_defined) {
  for (const bool is_angle : {true, false}) {
    // Two boxes, the first one fixed. `corner` is 3 above `top`, and `tip` is 2 away from `cover`
    // within the second box. These two measures decide the second case.
    application app;
    auto *side = app.plane({5, 5, 6}, y), *top = app.plane({5, 5, 6}, z), *corner = app.point({6, 7, 9});
    app.fixed(app.set({app.plane({5, 5, 6}, x), side, top, corner}));
    auto *cover = app.plane({7, 8, 1}, y), *tip = app.point({8, 10, 4});
    app.set({app.plane({7, 8, 1}, x), cover, app.plane({7, 8, 1}, z), tip});
    std::vector<dimension*> conflict;
    // For the angle: a cover parallel to the top is perpendicular to the side, so it can't stand
    // at 45° to it. For the gaps: the cover would be at height 9 + 7 = 16 or 9 - 7 = 2, which puts
    // the tip, 2 beside it, at 18, 14, 4 or 0. The other distance wants the tip at 7 or 5. The
    // nearest miss is 1, and no turning over mends it.
    if (is_angle)
      conflict = {app.angle(cover, side, std::numbers::pi / 4)};
    else
      conflict = {app.distance(corner, cover, 7), app.distance(tip, top, 1)};
    // The distance to the side is not added to `conflict`, so no status is demanded of it.
    app.distance(tip, side, 3);
    conflict.push_back(app.angle(cover, top, 0));
    app.evaluate();
    for (dimension* each : conflict) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << is_angle;
  }
}

// A rigid value won't be changed. One other value in the conflict is enough for inconsistent values.
TEST(verdict, on_rigid_values_alone_is_over_defined) {
  // Two distances of 1 from posts that are 10 apart, which no place can satisfy. Geometry and
  // values stay the same for the whole test.
  application app;
  auto* point = app.point({3, 1, 0});
  const std::vector lengths{app.distance(point, app.fixed(app.point({})), 1),
                            app.distance(point, app.fixed(app.point(10 * x)), 1)};
  app.evaluate();
  // Just `rigidity` changes between the rounds, so the reason has to be worked out again although
  // nothing about the geometry did. The final 1 comes after the 2 to check that a value that is no
  // longer rigid brings the earlier reason back.
  for (const int n_rigid : {0, 1, 2, 1}) {
    for (int i = 0; i < 2; ++i)
      lengths[i]->rigidity = i < n_rigid ? HXL3_DIMENSION_RIGID : HXL3_DIMENSION_NON_RIGID;
    app.re_evaluate();
    for (auto* each : lengths)
      EXPECT_EQ(app.status(each), n_rigid == 2 ? HXL3_D_OVER_DEFINED : HXL3_D_NOT_CONSISTENT_DIMENSIONS)
          << n_rigid;
  }
}

// Accepts any reason for blame, for tests where it doesn't matter which. It relies on the order of
// the enumerators: all reasons have to lie between these two, and a status inserted there would
// count as blame too.
bool is_blamed(HXL3_d_node_status status) {
  return status >= HXL3_D_OVER_DEFINED && status <= HXL3_D_NOT_CONSISTENT_UNKNOWN;
}

// The point has to leave where it was drawn for the sake of the floor.
TEST(conflict, leaves_in_force_what_has_no_part_in_it) {
  // The distances contradict each other in space already, as 1 + 2 is less than 10, so the floor
  // adds nothing to the conflict. The point is drawn 1 above the floor, which makes obeying the
  // floor a real move and not an accident of the drawing.
  application app;
  auto* point = app.point({3, 1, 1});
  auto* on_floor = app.coincident(point, app.fixed(app.plane({}, z)));
  auto *short_one = app.distance(point, app.fixed(app.point({})), 1),
       *other = app.distance(point, app.fixed(app.point(10 * x)), 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied(on_floor));
  EXPECT_EQ(app.status(on_floor), HXL3_D_SOLVED);
  for (auto* each : {short_one, other}) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Four blocks on rods that fit as they are drawn, but for one. Unless it fits elsewhere, they stay.
TEST(conflict, moves_nothing_in_vain) {
  // The seed is fixed, and the raw numbers are scaled to [0, 1) by hand with `ldexp`. The standard
  // prescribes the output of `mt19937` but not that of its distributions, so this gives the same
  // frames with each library.
  std::mt19937 random(1);
  const auto any = [&random] { return std::ldexp(static_cast<double>(random()), -32); };
  for (int frame = 0; frame < 50; ++frame) {
    application app;
    std::vector<geometry*> corners;
    // The length is taken from the drawn places, so a rod with an error of 0 fits without any
    // move.
    const auto add_rod = [&](geometry* a, geometry* b, double error) {
      app.distance(a, b, length(a->at - b->at) + error);
    };
    for (int block = 0; block < 4; ++block) {
      const vec at{10 * any(), 10 * any(), 10 * any()};
      const std::vector<geometry*> own{app.point(at), app.point(at + x), app.point(at + y)};
      auto* set = app.set({own[0], own[1], own[2]});
      if (block == 0) app.fixed(set);
      // Six rods, two for each of its corners, can take all six freedoms of a block. They lead to
      // earlier blocks, because the block's own corners are appended after the loop. The first
      // block has no rods and is fixed instead.
      for (int rod = 0; block > 0 && rod < 6; ++rod)
        add_rod(own[rod % 3], corners[random() % corners.size()], 0);
      corners.insert(corners.end(), own.begin(), own.end());
    }
    // This rod is 1 too long and runs from the fixed block to the last one. Either the blocks find
    // another place where all rods fit, or nothing may have moved at all. An attempt that fails
    // has to be taken back completely, which the count of moves shows even for a way there and
    // back.
    add_rod(corners.front(), corners.back(), 1);
    app.evaluate();
    const auto stays = [](const geometry* corner) { return corner->n_moves == 0; };
    EXPECT_TRUE(std::ranges::all_of(corners, stays) || app.satisfied()) << "frame " << frame;
  }
}

// Also where the point has left for the sake of the floor, and then stands where one of the two holds.
TEST(conflict, is_the_same_for_a_model_that_is_drawn_as_it_was_left) {
  vec start{3, 1, 1};
  std::vector<int> first;
  // The second round is drawn where the first one left the point. Statuses of geometry and
  // constraints are stored as plain integers so that one vector holds both. In the first round the
  // comparison is trivial, as `first` has just been filled.
  for (int i = 0; i < 2; ++i) {
    application app;
    auto *point = app.point(start), *lamp = app.point({3, 1, 5});
    const auto constraints = {
        app.coincident(point, app.fixed(app.plane({}, z))), app.distance(point, app.fixed(app.point({})), 1),
        app.distance(point, app.fixed(app.point(10 * x)), 2), app.distance(lamp, point, 4)};
    app.evaluate();
    std::vector<int> told{app.status(point), app.status(lamp)};
    for (auto* each : constraints) told.push_back(app.status(each));
    if (i == 0) first = told;
    EXPECT_EQ(told, first);
    // The place is read at the end of the round, after the evaluation. The lamp is drawn anew at
    // its old place, as its distance of 4 can be kept wherever the point ends.
    start = point->at;
  }
}

// Changed or drawn anew, the same constraints are told, whatever was told before.
TEST(conflict, is_the_same_after_a_change_as_in_a_new_model) {
  struct asked {
    std::array<vec, 4> from;
    std::array<double, 4> distances;
    double changed;  // the first one, to this
  };
  const asked cases[] = {
      {{{{1.32, 3.04, -2.57}, {1.21, -3.88, 0.09}, {8.67, -8.29, -0.75}, {-9, 0, 0}}},
       {11.43, 4.92, 1.4, 10},
       9.15},
      {{{{3.64, -2.6, 4.6}, {5.2, 3.95, -3.83}, {-8.28, -0.3, -2.92}, {0.84, -0.31, 8.06}}},
       {12.6, 13.73, 5.41, 1.31},
       15.57},
  };
  // `ask` puts the same four distances into either application, so that their indices correspond
  // and the statuses can be compared one by one.
  for (const auto& [from, distances, changed] : cases) {
    const auto ask = [&](application& app, geometry* point) {
      std::vector<dimension*> constraints;
      for (int i = 0; i < 4; ++i)
        constraints.push_back(app.distance(point, app.fixed(app.point(from[i])), distances[i]));
      return constraints;
    };
    application app, anew;
    auto* point = app.point({-2, 0, 2});
    const std::vector<dimension*> constraints = ask(app, point);
    app.evaluate();
    // The new model is drawn after the first one was evaluated, because it has to start where the
    // point was left. Its first distance gets the changed value before it is ever evaluated,
    // whereas the other model has already judged the old value. Equal statuses then mean that no
    // earlier judgement has an influence.
    const std::vector<dimension*> same = ask(anew, anew.point(point->at));
    constraints[0]->value = same[0]->value = changed;
    app.re_evaluate();
    anew.evaluate();
    for (int i = 0; i < 4; ++i) EXPECT_EQ(app.status(constraints[i]), anew.status(same[i])) << i;
  }
}

// A lamp is held from seven corners, and one rod is far too short. Wherever it is moved, it returns.
TEST(conflict, leaves_others_right_after_a_move) {
  // The rods take their lengths from the drawn lamp at (1, 2, 3), so all seven hold there. The
  // fixed ends are corners of a cube with edges of 9, more than enough to determine the place.
  application app;
  auto* lamp = app.point({1, 2, 3});
  std::vector<dimension*> right;
  for (const vec& corner :
       {vec{0, 0, 0}, vec{9, 0, 0}, vec{0, 9, 0}, vec{0, 0, 9}, vec{9, 9, 0}, vec{9, 0, 9}, vec{0, 9, 9}})
    right.push_back(app.distance(lamp, app.fixed(app.point(corner)), length(lamp->at - corner)));
  app.evaluate();
  // The wrong rod asks for 1, where the lamp is more than 19 away from its post. The move then
  // takes the lamp off its right place while the conflict is open, and the lengths of all seven
  // others have to lead it back.
  app.distance(lamp, app.fixed(app.point({20, 0, 0})), 1);
  app.move_and_evaluate(lamp, motion::translation({2, 1, 0}));
  app.evaluate();
  for (auto* each : right) EXPECT_TRUE(app.satisfied(each));
}

// Between the same two, several distances don't fit. Which ones are told is seen from where the points end.
TEST(conflict, is_the_same_for_several_that_are_drawn_as_they_were_left) {
  vec drawn[] = {{7, 6, 1}, {4, 3, 6}};
  std::vector<int> first;
  for (int i = 0; i < 2; ++i) {
    application app;
    auto *left = app.fixed(app.point({4, 5, 2})), *middle = app.fixed(app.point({6, 0, 7})),
         *right = app.fixed(app.point({8, 5, 3})), *lower = app.point(drawn[0]), *upper = app.point(drawn[1]);
    // The contradictions are nested: `lower` has two different distances to `left`, and the two
    // points have two different distances, 9 and 1, between each other. There is more than one
    // choice of what to leave out, and the second round has to come to the same one from the
    // places where the first ended.
    const auto constraints = {app.distance(lower, left, 6),  app.distance(lower, middle, 4),
                              app.distance(lower, left, 5),  app.distance(lower, right, 1),
                              app.distance(upper, lower, 9), app.distance(upper, left, 9),
                              app.distance(upper, right, 8), app.distance(upper, lower, 1)};
    app.evaluate();
    std::vector<int> told{app.status(lower), app.status(upper)};
    for (auto* each : constraints) told.push_back(app.status(each));
    if (i == 0) first = told;
    EXPECT_EQ(told, first);
    drawn[0] = lower->at, drawn[1] = upper->at;
  }
}

// The plane can't lie in the wall for more than one reason.
TEST(conflict, is_the_same_where_others_are_in_conflict_with_the_same) {
  vec at{7.7, -7.1, 9.1}, normal{0.29, 0.25, 0.92};
  vec edge{-9.5, 6.6, 10.7};
  std::vector<int> first;
  for (int i = 0; i < 2; ++i) {
    application app;
    auto *wall = app.fixed(app.plane({-7.7, 6, 8.8}, {0.44, 0.63, 0.64})), *plane = app.plane(at, normal),
         *line = app.line(edge, {0.96, -0.07, -0.28});
    // Lying in the wall contradicts two others separately. It can't be perpendicular to it, and
    // the point (2, 0, 2) is about 3.86 from the wall where 7.5 is asked for. The line, which
    // shall lie in the plane, isn't part of either reason but moves with it, so its place is
    // carried into the next round as well.
    const auto constraints = {app.distance(plane, wall, 0),
                              app.distance(plane, app.fixed(app.point({2, 0, 2})), 7.5),
                              app.distance(plane, line, 0), app.perpendicular(plane, wall)};
    app.evaluate();
    std::vector<int> told{app.status(plane), app.status(line)};
    for (auto* each : constraints) told.push_back(app.status(each));
    if (i == 0) first = told;
    EXPECT_EQ(told, first);
    at = plane->at, normal = plane->along, edge = line->at;
  }
}

// The point lies in the floor, as it was drawn or led there from below.
TEST(conflict, is_the_same_wherever_a_point_has_come_from) {
  std::vector<int> first;
  for (const bool is_led : {false, true}) {
    application app;
    auto *floor = app.fixed(app.plane({}, z)), *point = app.point({-1, 1, is_led ? -1.0 : 0.0});
    // Led, the point starts 1 below the floor, where the height of 1 holds, and is then brought up
    // by the value 0. Otherwise it is drawn in the floor. Both runs stand at (-1, 1, 0) before the
    // others are added. The side it came from must not matter when the height becomes 1 again.
    dimension* height = app.distance(point, floor, is_led ? 1 : 0);
    app.evaluate();
    height->value = 0;
    app.evaluate();
    height->value = 1;
    // The height of 1 and the last distance leave the single place (-2, 1, 1), straight below the
    // point at height 2. That is 2 away from the plane y = -1, where 1 is asked for. So the height
    // takes part in a conflict that begins with these additions.
    const auto others = {app.distance(point, app.fixed(app.plane({2, -1, 1}, y)), 1),
                         app.distance(point, app.fixed(app.point({-1, -1, 1})), 3),
                         app.distance(point, app.fixed(app.point({-2, 1, 2})), 1)};
    app.evaluate();
    std::vector<int> told{app.status(height)};
    for (auto* each : others) told.push_back(app.status(each));
    if (!is_led) first = told;
    EXPECT_EQ(told, first);
  }
}

// The angle has led the line to where it is, and has no part in it.
TEST(conflict, is_the_same_for_axes_that_have_come_side_by_side) {
  // The arrays are changed by the first round: each line is written back as it was left, and the
  // second round draws it from there. The labels serve the trace alone.
  vec places[] = {{1.5, 0.25, 1.5}, {3.5, 3.75, 4}, {3.5, 4.5, 0.75}};
  vec directions[] = {-x, {-0.78, 0.6, -0.17}, {-0.985, -0.1, 0.137}};
  for (const char* drawn : {"apart", "as it was left"}) {
    SCOPED_TRACE(drawn);
    application app;
    geometry* lines[3];
    for (int i = 0; i < 3; ++i) lines[i] = app.line(places[i], directions[i]);
    const auto constraints = {app.distance(lines[2], lines[0], 3.87), app.distance(lines[2], lines[0], 4),
                              app.distance(lines[0], lines[1], 3.75), app.angle(lines[2], lines[0], 0)};
    app.evaluate();
    std::vector<int> told;
    for (auto* each : constraints) told.push_back(app.status(each));
    // The distances 3.87 and 4 between the same two lines contradict each other at any angle. The
    // angle of 0 and the distance to the third line hold beside them, and have to be told as
    // solved in both rounds.
    EXPECT_EQ(told,
              (std::vector<int>{HXL3_D_OVER_DEFINED, HXL3_D_OVER_DEFINED, HXL3_D_SOLVED, HXL3_D_SOLVED}));
    for (int i = 0; i < 3; ++i) places[i] = lines[i]->at, directions[i] = lines[i]->along;
  }
}

// The edge is further from the ring than the others allow, until it goes there: that has no part in it.
TEST(conflict, is_the_same_whatever_else_is_drawn_apart) {
  application app;
  auto *axis = app.line({0, 2, 7}, x), *rim = app.fixed(app.circle({5, 2, 7}, x, 2)),
       *ring = app.circle({3, 5, 7}, x, 1), *edge = app.line({7, 1, 1}, y);
  // The ring may be sqrt(13) = 3.61 from the centre of the rim, which lies on the axis. It can
  // then be no farther than 3.61 from the axis, but sqrt(18) = 4.24 is asked for. These three
  // constraints are the conflict. The edge is drawn sqrt(52) = 7.21 from the ring, slightly more
  // than its 7.2, and just has to come a little closer.
  const auto constraints = {app.distance(ring, axis, std::sqrt(18)), app.distance(edge, ring, 7.2),
                            app.concentric(rim, axis), app.distance(ring, rim, std::sqrt(13))};
  app.evaluate();
  std::vector<int> told;
  for (auto* each : constraints) told.push_back(app.status(each));
  EXPECT_EQ(told,
            (std::vector<int>{HXL3_D_OVER_DEFINED, HXL3_D_SOLVED, HXL3_D_OVER_DEFINED, HXL3_D_OVER_DEFINED}));
}

TEST(conflict, stands_until_something_changes_that_it_rests_on) {
  // The members are initialised in the order in which they stand: the application first, then the
  // points, the sets made of them, and the distances between them. Moving a line up would use
  // something that doesn't exist yet.
  struct held_point {
    application app;
    geometry *near = app.point({}), *far = app.point({10, 0, 0}), *between = app.point({4, 3, 0});
    geometry *near_body = app.fixed(app.set({near})), *far_body = app.fixed(app.set({far}));
    dimension *to_near = app.distance(between, near, 3), *to_far = app.distance(between, far, 3);
  };
  const motion nearer = motion::translation({-5, 0, 0});
  // Each change comes with whether it ends the conflict. The point is asked to be 3 from both
  // ends, which are 10 apart. A value of 8 is enough, as 8 + 3 exceeds 10, and so is moving the
  // far end by 5, as 3 + 3 exceeds 5. Freeing the far body or taking its point out of the set lets
  // that end come closer.
  const struct {
    const char* what;
    bool ends_it;
    std::function<void(held_point&)> change;
  } changes[] = {
      {"nothing", false, [](held_point&) {}},
      {"a value", true, [](held_point& p) { p.to_far->value = 8; }},
      {"the other value", true, [](held_point& p) { p.to_near->value = 8; }},
      {"a constraint has gone", true, [](held_point& p) { p.app.erase(p.to_far); }},
      {"a part is free", true, [](held_point& p) { p.app.free(p.far_body); }},
      {"a part has another shape", true, [&](held_point& p) { p.far->move(nearer); }},
      {"a fixed part was dragged", true, [&](held_point& p) { p.app.drag({p.far_body}, nearer); }},
      {"a point has left its part", true, [](held_point& p) { p.app.move_to_set(p.far, nullptr); }},
  };
  for (const auto& [what, ends_it, change] : changes) {
    SCOPED_TRACE(what);
    held_point p;
    p.app.evaluate();
    EXPECT_NE(p.app.status(p.to_near), HXL3_D_SOLVED);
    change(p);
    // A new point with a distance that can be met gives the evaluation something to do in each
    // case, even where nothing was changed. It has to be solved whether the old conflict stands or
    // not. Just `to_near` is read afterwards, because one of the changes erases `to_far`.
    dimension* more = p.app.distance(p.app.point({0, 5, 0}), p.near, 2);
    p.app.re_evaluate();
    EXPECT_EQ(p.app.status(more), HXL3_D_SOLVED);
    EXPECT_EQ(p.app.status(p.to_near) == HXL3_D_SOLVED, ends_it);
  }
}

// Whether the ring stands upright isn't up to one of the two.
TEST(conflict, of_two_angles_spares_the_distance) {
  // The angles 0 and 2 between wall and ring exclude each other. The ring is drawn 5 from the
  // wall, and that distance is fulfilled already, so it has to come out as solved and not be drawn
  // into the dispute about the direction.
  application app;
  auto *wall = app.fixed(app.plane({}, x)), *ring = app.circle(-5 * x, y, 3);
  const auto angles = {app.angle(wall, ring, 0), app.angle(wall, ring, 2)};
  auto* distance = app.distance(wall, ring, 5);
  app.evaluate();
  for (auto* each : angles) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
  EXPECT_EQ(app.status(distance), HXL3_D_SOLVED);
}

// Where the two meet, a distance between them could grow in any direction.
TEST(conflict, has_the_same_reason_wherever_it_is_drawn) {
  // The places and directions come from sines and cosines, which gives 40 different but repeatable
  // drawings. Being concentric puts the point on the axis, at distance 0, and the other constraint
  // asks for 2. The exact reason is compared, not just blame, since a reason that depended on the
  // drawn directions would vary from round to round.
  for (int i = 0; i < 40; ++i) {
    const vec at{std::sin(i), 3 * std::cos(2 * i), 1}, along = unit({std::cos(3 * i), std::sin(5 * i), 0.7});
    application app;
    for (geometry* axis : {app.line(-3 * at, along), app.cylinder(-3 * at, along, 1)}) {
      auto* point = app.point(at);
      const auto constraints = {app.concentric(point, axis), app.distance(point, axis, 2)};
      app.evaluate();
      for (auto* each : constraints) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << i;
    }
  }
}

// Faces that are kept parallel could open about any axis.
TEST(conflict, of_an_angle_has_the_same_reason_wherever_it_is_drawn) {
  for (int i = 0; i < 40; ++i) {
    const vec at{std::sin(i), 3 * std::cos(2 * i), 1}, normal = unit({std::cos(3 * i), std::sin(5 * i), 0.7});
    application app;
    // A point beside each face makes the body more than a bare plane, so turning the face turns
    // something that can be told apart. The three faces have the same normal and are drawn at 0, 1
    // and 2 times `at`.
    const auto add_face = [&](double way) {
      geometry* face = app.plane(way * at, normal);
      app.set({face, app.point(way * at + vec{1, 2, 3})});
      return face;
    };
    geometry *first = add_face(0), *second = add_face(1), *third = add_face(2);
    // Parallel faces and a distance between faces both keep directions equal, so the first and the
    // third face end up parallel and can't enclose 1.1. It takes all three constraints to say so,
    // and each one is named.
    const auto constraints = {app.parallel(first, second), app.distance(second, third, 2),
                              app.angle(first, third, 1.1)};
    app.evaluate();
    for (auto* each : constraints) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << i;
  }
}

// The fixed ball has radius 1.2, and the free one is asked to equal it and to have radius 1. The
// drawn radius agrees with the second wish, with neither, or with the first. What happens to hold
// as drawn must not be spared, so both constraints and the ball itself are told as over defined in
// each round.
TEST(conflict, of_radii_names_all) {
  for (const double drawn : {1.0, 1.1, 1.2}) {
    application app;
    auto* ball = app.sphere({2, 6, 0}, drawn);
    const auto constraints = {app.equal_radius(app.fixed(app.sphere({4, 6, 3}, 1.2)), ball),
                              app.radius(ball, 1)};
    app.evaluate();
    EXPECT_EQ(app.status(ball), HXL3_G_OVER_DEFINED) << drawn;
    for (auto* each : constraints) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED) << drawn;
  }
}

// Nothing is fixed, so places can't be the reason. The ellipse has the radii 8 and 5, which
// neither match the cone nor are 3, and each constraint is expected to be told as over defined.
TEST(conflict, of_sizes_that_nothing_can_change_is_found) {
  application app;
  auto* ellipse = app.ellipse({9, 30, 0}, {0, 0, 1}, {1, 0, 0}, 8, 5);
  auto* equal = app.equal_radius(ellipse, app.cone({9, 0, 0}, {0, 0, 1}, 4, 0.4));
  auto* radius = app.radius(ellipse, 3);
  app.evaluate();
  EXPECT_EQ(app.status(equal), HXL3_D_OVER_DEFINED);
  EXPECT_EQ(app.status(radius), HXL3_D_OVER_DEFINED);
}

// Two distances, 3 and 0, lie between wall and point. The wall is expected to carry the blame,
// while the point and the lamp that coincides with it are still told as movable. Nothing is fixed
// in this model.
TEST(conflict, leaves_free_what_only_hangs_on_it) {
  application app;
  auto *wall = app.plane({}, x), *point = app.point({3, 1, 1}), *lamp = app.point({3, 1, 5});
  for (const double value : {3, 0}) app.distance(point, wall, value);
  app.coincident(point, lamp);
  app.evaluate();
  EXPECT_EQ(app.status(wall), HXL3_G_OVER_DEFINED);
  for (auto* each : {point, lamp}) EXPECT_EQ(app.status(each), HXL3_G_UNDER_DEFINED);
}

// The first change concerns another point that shares just the fixed wall with the conflict: its
// new value has to be solved and the conflict has to stay. The second change makes both disputed
// distances 3, and then nothing may be left of the blame.
TEST(conflict, stays_known_until_something_of_it_changes) {
  application app;
  auto *wall = app.fixed(app.plane({}, x)), *point = app.point({3, 1, 1}), *beside = app.point({2, 5, 5});
  auto *right = app.distance(point, wall, 3), *wrong = app.distance(point, wall, 5),
       *other = app.distance(beside, wall, 2);
  app.evaluate();
  other->value = 4;
  app.evaluate();
  EXPECT_EQ(app.status(other), HXL3_D_SOLVED);
  for (auto* each : {right, wrong}) EXPECT_TRUE(is_blamed(app.status(each)));
  wrong->value = 3;
  app.evaluate();
  for (auto* each : {right, wrong, other}) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
  EXPECT_TRUE(app.satisfied());
}

// Beside it, the others are changed as if the wrong one weren't there, also those that it contradicts.
TEST(conflict, holds_up_no_further_step) {
  application app;
  // Each block answers its faces in the order x, y, z. The stack uses index 0 for the distance
  // along x and 1 and 2 for the faces that are flush, so the order matters to everything below.
  const auto block = [&](double at) {
    std::vector<geometry*> faces = {app.plane({at, 0, 0}, x), app.plane({at, 0, 0}, y),
                                    app.plane({at, 0, 0}, z)};
    app.set({faces[0], faces[1], faces[2]});
    return faces;
  };
  const auto floor = block(0), lower = block(10), upper = block(20);
  app.fixed(floor.front()->set);
  const auto stack = [&](const auto& below, const auto& above) {
    for (int i : {1, 2}) app.coincident(below[i], above[i]);
    return app.distance(below[0], above[0], 10);
  };
  dimension *first = stack(floor, lower), *second = stack(lower, upper);
  app.evaluate();
  // The two steps of 10 put the upper block at 20, and this distance wants it at 25. It is set
  // aside, and the block has to stay at 20 rather than settle in between.
  dimension* wrong = app.distance(floor[0], upper[0], 25);
  app.evaluate();
  EXPECT_NEAR(upper[0]->at.x, 20, 1e-6);

  // The steps are now 10 + 12 = 22, and after the next change 11 + 12 = 23. The wrong distance
  // contradicts both steps, but they still have to be followed exactly, and incrementally, as if
  // it weren't there.
  second->value = 12;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_NEAR(upper[0]->at.x, 22, 1e-6);
  first->value = 11;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_NEAR(upper[0]->at.x, 23, 1e-6);
  EXPECT_NE(app.status(wrong), HXL3_D_SOLVED);

  // 13 + 12 is the 25 that was asked for all along. The distance that was set aside has to be
  // taken up again once it fits.
  first->value = 13;  // now all can hold
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(wrong), HXL3_D_SOLVED);
}

// Whatever takes part in it, and wherever that is led as a whole.
TEST(conflict, is_not_looked_for_again) {
  // One kind of each shape that the point could be asked to lie on. The pin at (9, 9, 9) lies on
  // none of them, so in each round the point can't be on both.
  const std::function<geometry*(application&)> shapes[] = {
      [](application& app) { return app.plane({}, x); },
      [](application& app) { return app.cone({}, z, 1, 0.5); },
      [](application& app) { return app.torus({}, z, 3, 1); },
      [](application& app) {
        return app.curve([](double t) {
          return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
        });
      },
  };
  for (const auto& make : shapes) {
    // The loop variable is a reference into the array, so the difference of addresses is the index
    // of the shape.
    SCOPED_TRACE(&make - shapes);
    application app;
    geometry *shape = make(app), *pin = app.point({9, 9, 9}), *base = app.fixed(app.set({shape, pin})),
             *point = app.point({8, 8, 8}), *beside = app.point({2, 5, 5});
    dimension *at_pin = app.coincident(point, pin), *on_shape = app.coincident(point, shape),
              *other = app.distance(beside, pin, 8);
    // Checks three things at once: the evaluation was incremental, the unrelated distance follows,
    // and both sides of the conflict are still blamed.
    const auto expect_stands = [&] {
      EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
      EXPECT_EQ(app.status(other), HXL3_D_SOLVED);
      for (dimension* each : {at_pin, on_shape}) EXPECT_TRUE(is_blamed(app.status(each)));
    };
    app.evaluate();
    other->value = 4;
    expect_stands();
    // All members of the fixed set are moved by the same translation, so pin and shape keep their
    // places relative to each other. The conflict depends on nothing else, and must stand without
    // a new search.
    for (geometry* member : base->members) member->move(motion::translation({1, 2, 3}));
    expect_stands();
  }
}

// Nor is it when another ball grows that is placed in the graph.
TEST(conflict, of_radii_is_not_looked_for_again) {
  application app;
  auto *ball = app.sphere({}, 1), *other = app.sphere({9, 9, 5}, 1),
       *bowl = app.fixed(app.torus({}, z, 9, 2));
  // The radii 2 and 3 of the first ball contradict each other wherever it is. The second ball has
  // its radius changed and touches the fixed torus, so its new size also affects where it can be.
  const auto wrong = {app.radius(ball, 2), app.radius(ball, 3)};
  auto* size = app.radius(other, 2);
  app.tangent(other, bowl);
  app.evaluate();
  size->value = 2.5;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_EQ(app.status(size), HXL3_D_SOLVED);
  for (dimension* each : wrong) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Nor when something ends beside it, though that was mated with a fixed part.
TEST(conflict, stands_when_a_mate_beside_it_ends) {
  application app;
  geometry *wall = app.plane({}, x), *floor = app.plane({}, z), *lamp = app.point({3, 1, 1});
  app.fixed(app.set({wall, floor}));
  // The conflict rests on the wall alone. Floor and wall are members of the same fixed set, so
  // first erasing the distance to the floor and then the floor itself touches the set, but not
  // what contradicts the lamp.
  const auto wrong = {app.distance(lamp, wall, 3), app.distance(lamp, wall, 5)};
  dimension* beside = app.distance(lamp, floor, 1);
  app.evaluate();
  app.erase(beside);
  app.re_evaluate();
  app.erase(floor);
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  for (dimension* each : wrong) EXPECT_TRUE(is_blamed(app.status(each)));
}

// What is left out beside it kept nobody from a place.
TEST(conflict, stands_when_another_wrong_value_changes) {
  application app;
  geometry *pin = app.fixed(app.point({9, 9, 9})), *tip = app.point({8, 8, 8}), *tail = app.point({8, 8, 2}),
           *track = app.fixed(app.curve([](double t) {
             return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
           }));
  // The curve lies at height 0 and the pin at 9, so the tip can't be on both. Independently, two
  // different lengths are asked for between tip and tail. Changing the wrong length must reopen
  // the second dispute at most.
  const auto wrong = {app.coincident(tip, pin), app.coincident(tip, track)};
  app.distance(tip, tail, 6);
  dimension* wrong_length = app.distance(tip, tail, 7);
  app.evaluate();
  wrong_length->value = 8;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  for (dimension* each : wrong) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Another one stays.
TEST(conflict, leaves_nothing_to_blame_when_it_ends) {
  application app;
  geometry* sheet = app.fixed(app.plane({}, z));
  // Puts what was just made on the sheet and hands it back, so that each item can be drawn, mated
  // and fixed in one expression.
  const auto drawn = [&](geometry* made) {
    app.coincident(made, sheet);
    return made;
  };
  geometry *wall = app.fixed(drawn(app.line({}, y))), *post = app.fixed(drawn(app.point({8, 4, 0}))),
           *pin = drawn(app.point({5, 0, 0})), *bar = drawn(app.line({11, 0, 0}, y));
  // Two separate disputes follow. The pin can't be 5 and 10 from the wall, and it can't be 6 and
  // 14 from the bar. The bar itself is held by the angle and by the distance of 3 to the post,
  // which fits at x = 11.
  for (const double from_wall : {5, 10}) app.distance(pin, wall, from_wall);
  app.angle(bar, wall, 0);
  app.distance(post, bar, 3);
  app.distance(pin, bar, 6);
  dimension* wrong = app.distance(pin, bar, 14);
  app.evaluate();
  EXPECT_EQ(app.status(bar), HXL3_G_OVER_DEFINED);
  // With 14 gone, the bar is in no conflict any more and has to lose the blame at once. The pin
  // keeps it because of the wall.
  app.erase(wrong);
  app.re_evaluate();
  EXPECT_EQ(app.status(bar), HXL3_G_WELL_DEFINED);
  EXPECT_EQ(app.status(pin), HXL3_G_OVER_DEFINED);
}

// A point stays where its parameter is held, and those of a rigid spline each at its own.
TEST(conflict, of_a_held_parameter_is_found) {
  // At parameter 1 the point is (1, 0.25, 0), about 1.03 from the origin. The curve itself reaches
  // beyond 7 before its end at t = 5, where it is about 8 away. So the distance of 7 fails only
  // because the parameter is held, and a search that let the point slide would miss the conflict.
  const auto bowl = [](double t) {
    return in_memory::curve_point{{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}};
  };
  application app;
  auto *curve = app.fixed(app.curve(bowl, {-5, 5})), *point = app.point(bowl(1).point);
  app.fixed(app.parameter_of(app.coincident(point, curve)->to_parameter(curve, 1), curve));
  auto* too_far = app.distance(point, app.fixed(app.point({})), 7);
  std::vector<geometry*> points;
  // The second node lies at x = 21 with parameter 1. The spline does cross x = 22.5 elsewhere, but
  // the node can't go there. The last node isn't part of any dispute and is held by the fixed
  // spline.
  for (int i = 0; i < 4; ++i) points.push_back(app.point({20 + 1.0 * i, 0.2 * i * i, 0}));
  app.fixed(app.spline({.nodes = points, .parameters = {0, 1, 2, 3}}));
  auto* elsewhere = app.coincident(points[1], app.fixed(app.plane({22.5, 0, 0}, x)));
  app.evaluate();
  for (auto* each : {too_far, elsewhere}) EXPECT_TRUE(is_blamed(app.status(each)));
  EXPECT_EQ(app.status(points[3]), HXL3_G_WELL_DEFINED);
}

// One dispute has three distances between the same points, one of them written with the points
// swapped. The other has the radii 2, 3 and 3. The two equal radii agree with each other, but both
// contradict the 2, so neither may be left out.
TEST(conflict, of_several_values_names_all) {
  application app;
  auto *a = app.point({}), *b = app.point(x), *ball = app.sphere(9 * x, 1);
  const auto values = {app.distance(a, b, 1), app.distance(b, a, 2), app.distance(a, b, 3),
                       app.radius(ball, 2),   app.radius(ball, 3),   app.radius(ball, 3)};
  app.evaluate();
  for (auto* each : values) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Each post asks for two distances. One of each can hold.
TEST(conflict, beside_another_one_is_found_as_well) {
  application app;
  auto* point = app.point({3, 2, 1});
  std::vector<in_memory::dimension*> asked;
  // Each distance gets a fixed point of its own, two of them at the same place for each post. The
  // contradiction between 6 and 7 is thus found through places, not through the same pair of
  // geometries. The posts are 9 apart and 6 + 6 is more than that, so one distance to each can
  // hold.
  for (const vec& at : {vec{}, 9 * x})
    for (const double value : {6, 7}) asked.push_back(app.distance(point, app.fixed(app.point(at)), value));
  app.evaluate();
  for (auto* each : asked) EXPECT_TRUE(is_blamed(app.status(each)));
  EXPECT_EQ(std::ranges::count_if(asked, [&](auto* each) { return bool(app.satisfied(each)); }), 2);
}

// The ball can't be as far from the last point as both its centre and the middle one ask, nor can the line
// be as far from both. They share one constraint, so it is enough to tell one of the two. It doesn't matter
// that there is a curve, of which only the application knows the shape.
TEST(conflict, that_shares_a_constraint_with_another_one_is_found_alone) {
  const auto wave = [](double t) {
    return in_memory::curve_point{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
  };
  std::vector<vec> places{{1.75, 5.5, 4.25}, {2.25, 6.5, 5}, {7.25, 1, 7.5}, {0.5, 2, 2.5}};
  for (const char* start : {"as drawn", "as it was left"}) {
    SCOPED_TRACE(start);
    application app;
    auto *line = app.line(places[0], y), *last = app.point(places[1]), *middle = app.point(places[2]),
         *ball = app.sphere(places[3], 3.25);
    // The concentric constraint equates the middle point with the centre of the ball. It then
    // contradicts the pair 4 and 2 of the line, and likewise the pair 7.7 and 3.3 of the last
    // point. Leaving it out resolves both, so exactly three are told: it and one of the pairs. The
    // others have to hold.
    const auto asked = {app.distance(line, middle, 4), app.distance(line, ball, 2),
                        app.distance(last, ball, 3.3), app.concentric(middle, ball),
                        app.distance(middle, last, 7.7)};
    auto* on_curve = app.coincident(app.fixed(app.point({20, 20, 20})), app.curve(wave, {0, 6}));
    app.evaluate();
    EXPECT_TRUE(app.satisfied(on_curve));
    EXPECT_EQ(std::ranges::count_if(asked, [&](auto* each) { return is_blamed(app.status(each)); }), 3);
    for (auto* each : asked) EXPECT_TRUE(is_blamed(app.status(each)) || app.satisfied(each));
    // The places are saved before the undo, since the undo takes the geometry back to where it was
    // drawn. They become the start of the second round after the comparison with the old ones.
    const std::vector<vec> left{line->at, last->at, middle->at, ball->at};
    app.undo(HXL3_UNDO_TO_INITIAL);
    const std::vector<vec> undone{line->at, last->at, middle->at, ball->at};
    for (int i = 0; i < 4; ++i) EXPECT_LT(length(undone[i] - places[i]), 1e-9) << i;
    places = left;
  }
}

// Two posts, 40 apart. The chain has a bar of 2 in its middle, and 36 links of 1.
TEST(conflict, of_a_chain_that_is_too_short_names_all_links) {
  application app;
  std::vector<in_memory::dimension*> links;
  geometry* ends[2];
  // From each post 18 links run inwards, drawn straight and at full length, so the ends come to 18
  // and 22. The bar lies from 19 to 21. All in all the chain reaches 36 + 2 = 38 of the 40 it
  // would need, and no link is more to blame than another.
  for (int side : {0, 1}) {
    geometry* last = app.fixed(app.point((40 * side) * x));
    for (int i = 1; i <= 18; ++i) {
      geometry* next = app.point(last->at + (side == 0 ? 1.0 : -1.0) * x);
      links.push_back(app.distance(last, next, 1));
      last = next;
    }
    ends[side] = last;
  }
  geometry* const bar[] = {app.point(19 * x), app.point(21 * x)};
  app.set({bar[0], bar[1]});
  for (int side : {0, 1}) app.coincident(ends[side], bar[side]);
  app.evaluate();
  for (auto* each : links) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Balls on a rail, each touching the one before, drawn a little beside it. The 20th is asked to be somewhere.
TEST(conflict, of_a_row_of_balls_names_all_before_the_wrong_place) {
  for (const double too_far : {0.0, 0.1, 5.0}) {
    application app;
    auto *rail = app.fixed(app.line({}, x)), *post = app.fixed(app.point({})),
         *last = app.fixed(app.sphere({}, 1));
    std::vector<in_memory::dimension*> before, behind;
    for (int i = 1; i <= 40; ++i) {
      // The offset of up to about 0.02 keeps the row from starting on the rail exactly. Each ball
      // has radius 1 and touches the one before, so the 20th ends at 40 from the post.
      auto* ball = app.sphere(2.0 * i * x + 0.01 * vec{std::sin(i), std::cos(i), std::sin(2 * i)}, 1);
      app.concentric(ball, rail);
      auto& row = i <= 20 ? before : behind;
      row.push_back(app.radius(ball, 1));
      row.push_back(app.tangent(ball, last));
      // With `too_far` at 0 the distance agrees with the row, and nothing may be blamed. With
      // more, the radii and contacts up to this ball have to be named along with the distance.
      // Those behind it go into the other list, as they can simply follow.
      if (i == 20) row.push_back(app.distance(ball, post, 40 + too_far));
      last = ball;
    }
    app.evaluate();
    for (auto* each : before) EXPECT_EQ(is_blamed(app.status(each)), too_far > 0) << too_far;
    for (auto* each : behind) EXPECT_TRUE(app.satisfied(each)) << too_far;
  }
}

// Bars of 1 between two posts, drawn in a straight line, the last one beyond its post. They can buckle.
TEST(conflict, is_not_found_in_a_straight_chain_that_is_too_long) {
  const struct {
    int bars;
    double share;  // of its length between the posts
  } chains[] = {{5, 0.999}, {40, 0.999}, {100, 0.99}, {50, 0.7}, {500, 0.97}};
  // Each bar is a set of two points 1 apart, and the last end has to come back from `bars` to
  // `share * bars`, for five bars from 5 to 4.995. In a straight chain, turning a bar doesn't
  // shorten the way at first, so nothing shows which way to go. The chain has to leave the line
  // before it can fit.
  for (const auto& [bars, share] : chains) {
    application app;
    geometry* last = app.fixed(app.point({}));
    for (int i = 0; i < bars; ++i) {
      geometry *from = app.point(i * x), *to = app.point((i + 1) * x);
      app.set({from, to});
      app.coincident(last, from);
      last = to;
    }
    app.coincident(last, app.fixed(app.point((share * bars) * x)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << bars << " bars";
  }
}

// Four joints with all six bars between them are the fewest that can contradict each other.
TEST(conflict, in_a_braced_frame_names_the_bars_around_the_wrong_one) {
  // Each row is shifted by 0.1 against the one below it, so the two diagonals of a cell differ in
  // length. All lengths are taken from the drawn places and fit together until one is changed.
  constexpr int wide = 10;
  application app;
  auto* paper = app.fixed(app.plane({}, z));
  std::vector<geometry*> joints;
  std::vector<dimension*> bars;
  for (int i = 0; i < wide * wide; ++i) {
    const int column = i % wide, row = i / wide;
    joints.push_back(app.point(column * x + row * (y + 0.1 * x)));
    app.coincident(joints.back(), paper);
    const auto join = [&](int other) {
      bars.push_back(app.distance(joints[i], joints[other], length(joints[i]->at - joints[other]->at)));
    };
    if (column > 0) join(i - 1);
    if (row > 0) join(i - wide);
    if (row > 0 && column > 0) join(i - wide - 1);
    if (row > 0 && column < wide - 1) join(i - wide + 1);
  }
  // The bar in the middle of the list is one along the sixth row, from the fourth to the fifth
  // joint, and its length goes from 1 to 1.2. It belongs to the cell above and to the one below.
  // Either cell with its six bars explains the contradiction, so six is the number expected, not
  // the bars of both.
  dimension* wrong = bars[bars.size() / 2];
  wrong->value *= 1.2;
  app.evaluate();
  EXPECT_EQ(std::ranges::count_if(bars, [&](auto* each) { return is_blamed(app.status(each)); }), 6);
  EXPECT_TRUE(is_blamed(app.status(wrong)));
  for (const dimension* each : bars) EXPECT_EQ(static_cast<bool>(app.satisfied(each)), each != wrong);
}

// Each joint of a mast hangs on three below it, and a cable leads from its top to the ground.
struct mast {
  application app;
  std::vector<in_memory::dimension*> asked;

  mast(unsigned seed, double drawn_off, double too_long) {
    // `up_to` answers a number between -`most` and `most`. Shifting a joint uses up three random
    // numbers even if `drawn_off` is 0, so the same seed gives the same mast however roughly it is
    // drawn.
    std::mt19937 random(seed);
    const auto up_to = [&random](double most) {
      return most * (2.0 * static_cast<double>(random()) / 4294967295.0 - 1.0);
    };
    const auto beside = [&up_to](vec at, double most) {
      for (double* each : {&at.x, &at.y, &at.z}) *each += up_to(most);
      return at;
    };
    std::vector<vec> places{{}, 10 * x, 10 * y};
    std::vector<geometry*> joints;
    for (const vec& at : places) joints.push_back(app.fixed(app.point(at)));
    // The lengths come from `places`, not from the drawn joints. Whatever `drawn_off` is, there is
    // a solution as long as `too_long` is 0.
    const auto add_bar = [&](int a, int b, double more) {
      asked.push_back(app.distance(joints[a], joints[b], length(places[a] - places[b]) + more));
    };
    for (int i = 3; i < 20; ++i) {
      places.push_back(beside({5, 5, 6.0 + 2 * i}, 4));
      joints.push_back(app.point(beside(places[i], drawn_off)));
      // For the first joint above the ground these are 2, 1 and 0. Later the third one lies up to
      // five below, which braces the mast over several storeys. Three bars determine each joint
      // from those before it, so the cable to the top is the one bar more than needed.
      for (const int below : {i - 1, i - 2, std::max(0, i - 5)}) add_bar(i, below, 0);
    }
    add_bar(19, 0, too_long);
    app.evaluate();
  }
};

// A cable that is just 0.05 too long contradicts the chain of all joints between the ground and
// the top. All 52 constraints, the 17 times three bars and the cable, have to be named.
TEST(conflict, of_a_cable_that_is_too_long_names_a_whole_mast) {
  for (unsigned seed : {0, 1, 5}) {
    mast braced(seed, 0, 0.05);
    for (auto* each : braced.asked) EXPECT_EQ(braced.app.status(each), HXL3_D_OVER_DEFINED) << seed;
  }
}

// If one of its joints stayed where it was drawn, its other bars couldn't hold either.
TEST(conflict, in_a_mast_that_nothing_holds_sets_aside_the_wrong_bars) {
  // The joints wind upwards by 0.5 each, and every bar leads to one of the three before it, which
  // makes the mast rigid though nothing is fixed.
  for (const auto& [size, wrong] : {std::pair(40, 1), {60, 4}, {120, 7}}) {
    application app;
    std::vector<geometry*> joints;
    std::vector<in_memory::dimension*> asked;
    const auto place = [](int i) { return vec{std::cos(2.0 * i), std::sin(2.0 * i), 0.5 * i}; };
    for (int i = 0; i < size; ++i) {
      joints.push_back(app.point(place(i) + 0.01 * vec{std::sin(i), std::cos(3.0 * i), 0}));
      for (int k = std::max(0, i - 3); k < i; ++k)
        asked.push_back(app.distance(joints[i], joints[k], length(place(i) - place(k))));
    }
    // The first of these bars joins joints 5 and 30, which are 12.5 apart in height, and the later
    // ones span even more. A length of 3 is out of the question, so exactly these bars should end
    // unsatisfied.
    for (int i = 0; i < wrong; ++i) asked.push_back(app.distance(joints[5 + 2 * i], joints[30 + 9 * i], 3));
    app.evaluate();
    EXPECT_EQ(std::ranges::count_if(asked, [&](auto* each) { return !app.satisfied(each); }), wrong);
  }
}

// Two heaps of bars, each rigid, and six bars between them. One more is a little too long.
TEST(conflict, between_rigid_heaps_that_are_drawn_roughly_sets_aside_one_bar) {
  std::mt19937 random(13);
  const auto up_to = [&random](double most) {
    return most * (2.0 * static_cast<double>(random()) / 4294967295.0 - 1.0);
  };
  // The first two coordinates are drawn in statements of their own, which fixes the order in which
  // the random numbers are used.
  const auto any = [&up_to](double most) {
    const double along = up_to(most), across = up_to(most);
    return vec{along, across, up_to(most)};
  };
  application app;
  std::vector<vec> places;
  std::vector<geometry*> joints;
  std::vector<in_memory::dimension*> asked;
  const auto add_bar = [&](int a, int b, double times) {
    asked.push_back(app.distance(joints[a], joints[b], times * length(places[a] - places[b])));
  };
  constexpr int heap = 50;
  for (int i = 0; i < 2 * heap; ++i) {
    places.push_back(any(3) + (i < heap ? 0 : 12) * x);
    joints.push_back(app.point(places[i] + any(0.05)));
    // Bars lead to at most three earlier joints of the same heap. `i % heap` is 0 for the first
    // joint of the second heap, so none crosses over here.
    for (int k = 1; k <= std::min(i % heap, 3); ++k) add_bar(i, i - k, 1);
  }
  // The six bars start at joints 0, 8, ... 40 and end, in a mixed order, at the same numbers of
  // the other heap. Six bars can hold one rigid body to another, so the seventh, 5 % too long, is
  // the one that can't fit.
  for (int i = 0; i < 6; ++i) add_bar(8 * i, heap + (5 * i + 2) % 6 * 8, 1);
  add_bar(0, heap, 1.05);
  app.evaluate();
  EXPECT_EQ(std::ranges::count_if(asked, [&](auto* each) { return !app.satisfied(each); }), 1);
}

// If the plate stayed where it was drawn, it would lie on none of its pins.
TEST(conflict, of_distances_leaves_a_plate_on_its_pins) {
  for (const bool is_asked_twice : {false, true}) {
    application app;
    auto *base = app.set({}), *plate = app.set({});
    std::vector<geometry*> pins, holes;
    std::vector<dimension*> right, wrong;
    // The pins stand in rows of 12, and the holes are drawn off by 0.01 in x and y. Each of the
    // 150 mates is therefore slightly wrong at the start, and all have to hold in the end.
    for (int i = 0; i < 150; ++i) {
      const vec at{i % 12 * 1.0, i / 12 * 1.0, 0};
      pins.push_back(app.cylinder(at, z, 0.2));
      holes.push_back(app.cylinder(at + 0.01 * (x - y), z, 0.2));
      app.move_to_set(pins[i], base);
      app.move_to_set(holes[i], plate);
      right.push_back(app.concentric(pins[i], holes[i]));
    }
    app.fixed(base);
    // Measures between the drawn places, so even the first of the two lengths is a little off once
    // the plate is on its pins: from pin 80 to hole 90 it is sqrt(5) = 2.236 then, but 2.223 as
    // drawn. In the other case seven distances are far too long, and together they still must not
    // pull the plate away.
    const auto apart = [&](int pin, int hole) { return length(pins[pin]->at - holes[hole]->at); };
    if (is_asked_twice)
      for (double more : {0.0, 0.7}) wrong.push_back(app.distance(pins[80], holes[90], apart(80, 90) + more));
    else
      for (int pin = 0, hole = 110; pin < 70; pin += 10, hole -= 9)
        wrong.push_back(app.distance(pins[pin], holes[hole], 1.5 * apart(pin, hole) + 1));
    app.evaluate();
    for (const dimension* each : right) EXPECT_TRUE(app.satisfied(each));
    for (dimension* each : wrong) EXPECT_TRUE(is_blamed(app.status(each)));
  }
}

// The directions are further off than before only because there are more of them.
TEST(conflict, among_many_lines_that_are_drawn_askew_sets_aside_the_wrong_distance) {
  application app;
  auto *paper = app.fixed(app.plane({}, z)), *first = app.fixed(app.line({}, y)), *last = first;
  constexpr int count = 40;
  std::vector<dimension*> right;
  for (int i = 1; i <= count; ++i) {
    auto* line = app.line(4.0 * i * x, unit(y + (i % 2 ? 0.15 : -0.15) * x));
    right.insert(right.end(),
                 {app.coincident(line, paper), app.parallel(line, first), app.distance(line, last, 4)});
    last = line;
  }
  // The steps add up to 160, and 163 is asked for. Spreading the missing 3 over forty steps would
  // make each a little wrong; instead this single distance has to be given up.
  const dimension* wrong = app.distance(first, last, 4.0 * count + 3);
  app.evaluate();
  EXPECT_FALSE(app.satisfied(wrong));
  for (const dimension* each : right) EXPECT_TRUE(app.satisfied(each));
}

// Each plate stands on the one below it by six bars. All are drawn askew, so hardly any bar has its length.
TEST(conflict, of_many_wrong_bars_in_a_tower_leaves_all_others_right) {
  application app;
  std::mt19937 random(1);
  const auto off = [&random] { return std::uniform_real_distribution(-0.2, 0.2)(random); };
  std::vector<std::vector<vec>> places;
  std::vector<std::vector<geometry*>> corners;
  std::vector<dimension*> right, wrong;
  // Lengths come from the ideal places and not from the askew corners. A bar with something added
  // goes into the list of wrong ones.
  const auto add_bar = [&](int below, int i, int j, int k, double more) {
    const double apart = length(places[j][k] - places[below][i]);
    (more > 0 ? wrong : right).push_back(app.distance(corners[below][i], corners[j][k], apart + more));
  };
  for (int j = 0; j < 30; ++j) {
    auto& at = places.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const double angle = std::numbers::pi / 3 * (2 * k + j);
      at.push_back({6 * std::cos(angle), 6 * std::sin(angle), 5.0 * j});
    }
    // Each plate is shifted and turned as a whole, so its three corners keep their shape, which
    // the set then preserves. The first one stays exact and is fixed.
    const motion askew =
        motion::translation({off(), off(), off()}) * motion::rotation(at[0], {off(), off(), 1}, off());
    auto& drawn = corners.emplace_back();
    for (const vec& each : at) drawn.push_back(app.point(j == 0 ? each : askew(each)));
    auto* plate = app.set({drawn[0], drawn[1], drawn[2]});
    if (j == 0) app.fixed(plate);
    // Two bars from each corner below make six for each plate, as many as it has freedoms.
    for (int k = 0; k < 3 && j > 0; ++k) {
      add_bar(j - 1, k, j, k, 0);
      add_bar(j - 1, k, j, (k + 1 + j % 2) % 3, 0);
    }
    if (j > 2 && j % 3 == 0) add_bar(j - 3, 0, j, 1, 40);  // however the plates between are turned over
  }
  app.evaluate();
  for (const dimension* bar : right) EXPECT_TRUE(app.satisfied(bar));
  for (dimension* bar : wrong) EXPECT_TRUE(is_blamed(app.status(bar)));
}

// A row of rectangles. Two of them are asked to be further apart than those between them say, and neither can
// rise for that.
TEST(conflict, in_a_long_row_that_is_drawn_askew_names_what_lies_between) {
  application app;
  auto *paper = app.fixed(app.plane({}, z)), *across = app.fixed(app.line({}, x)),
       *up = app.fixed(app.line({}, y)), *last = up;
  std::vector<dimension*> right;
  std::vector<geometry*> corners;
  // The line is drawn off the direction of `like` on purpose, and the constraints that correct it
  // are recorded among the right ones.
  const auto add_line = [&](const vec& at, geometry* like, double askew) {
    auto* line = app.line(at, unit(like->along + askew * (x + y)));
    right.insert(right.end(), {app.coincident(line, paper), app.parallel(line, like)});
    return line;
  };
  for (int i = 1; i <= 25; ++i) {
    const vec at = 4.0 * i * x + y, wide = 2 * x;
    auto *bottom = add_line(at, across, 0.1), *top = add_line(at + y, across, -0.1),
         *left = add_line(at, up, 0.1), *side = add_line(at + wide, up, -0.1);
    // The corners are appended in the order bottom left, bottom right, top left, top right. The
    // indices 40 and 74 used below depend on it.
    for (const auto& [a, b, where] : {std::tuple(bottom, left, at),
                                      {bottom, side, at + wide},
                                      {top, left, at + y},
                                      {top, side, at + wide + y}}) {
      corners.push_back(app.point(where + 0.1 * x));
      for (geometry* on : {paper, a, b}) right.push_back(app.coincident(corners.back(), on));
    }
    right.insert(right.end(), {app.distance(bottom, top, 1), app.distance(left, side, 2),
                               app.distance(left, last, 4), app.distance(bottom, across, 1)});
    last = left;
  }
  // Index 40 is the lower left corner of the 11th rectangle and 74 the upper left one of the 19th.
  // Eight steps of 4 and one rise of 1 put them sqrt(32² + 1²) = 32.02 apart, not 34. Sixteen of
  // the right constraints take part in proving that, and are blamed while they still hold. Nothing
  // outside this stretch may be named.
  app.distance(corners[40], corners[74], 34);  // one below and one above
  app.evaluate();
  EXPECT_EQ(std::ranges::count_if(right, [&](auto* each) { return is_blamed(app.status(each)); }), 16);
  for (const dimension* each : right) EXPECT_TRUE(app.satisfied(each));
}

// The first evaluation ends with a conflict, as the point can't be 3 from both posts that are 10
// apart. A point added afterwards has no constraints at all, and still has to get a status of its
// own.
TEST(conflict, leaves_nothing_unreported_that_comes_later) {
  application app;
  auto* between = app.point({4, 3, 0});
  app.distance(between, app.fixed(app.point({})), 3);
  app.distance(between, app.fixed(app.point({10, 0, 0})), 3);
  app.evaluate();
  auto* later = app.point({0, 5, 0});
  app.evaluate();
  EXPECT_EQ(app.status(later), HXL3_G_UNDER_DEFINED);
}

// A sheet of coins, each touching those around it. Two of them are asked to be further apart than it reaches.
TEST(conflict, in_a_sheet_of_coins_names_a_few_between_two_of_them) {
  application app;
  auto* paper = app.fixed(app.plane({}, z));
  std::vector<geometry*> coins;
  std::vector<std::pair<int, int>> touching;
  constexpr int width = 12;
  for (int i = 0; i < 120; ++i) {
    // Odd rows are shifted by 1, so a coin rests on two coins below it: the one with its own
    // column and the one beside, to the right for odd rows and to the left for even ones. Both are
    // 1 aside and sqrt(3) down, which makes 2. Coins touch within a row just in the lowest one.
    const int row = i / width, column = i % width, beside = column + (row % 2 ? 1 : -1);
    const vec off = 0.01 * vec{std::sin(i), std::cos(3.0 * i), 0};
    coins.push_back(app.circle(vec{2.0 * column + row % 2, std::sqrt(3) * row, 0} + off, z, 1));
    app.coincident(coins[i], paper);
    app.radius(coins[i], 1);
    if (row == 0 && column > 0) touching.emplace_back(i, i - 1);
    if (row > 0) touching.emplace_back(i, i - width);
    if (row > 0 && beside >= 0 && beside < width) touching.emplace_back(i, (row - 1) * width + beside);
  }
  std::vector<dimension*> contacts;
  for (const auto& [a, b] : touching) contacts.push_back(app.tangent(coins[a], coins[b]));
  // From coin 72 six contacts lead down to the lowest row, four along it and one up to coin 19.
  // These eleven steps of 2 reach 22 at most, so they already rule out a distance of 30. That is
  // why fewer than twelve contacts are enough.
  app.distance(coins[72], coins[19], 30);
  app.evaluate();
  const auto is_told = [&app](dimension* each) { return is_blamed(app.status(each)); };
  EXPECT_LT(std::ranges::count_if(contacts, is_told), 12);
  for (const auto& [a, b] : touching) EXPECT_NEAR(length(coins[a]->at - coins[b]->at), 2, 1e-6);
}

// The sides of a polygon with one of them missing. They can bend, though none has far to turn.
TEST(conflict, is_not_found_in_a_long_chain_that_has_to_bend) {
  application app;
  auto* paper = app.fixed(app.plane({}, z));
  constexpr int count = 500;
  const double turn = 2 * std::numbers::pi / count;
  // The radius is chosen so that the arc for one step has length 1: with 500 corners it is about
  // 79.6. Half steps give the middle of a side.
  const auto at = [&](double i) { return 1 / turn * vec{std::cos(i * turn), std::sin(i * turn), 0}; };
  std::vector<geometry*> corners, sides;
  for (int i = 0; i < count; ++i) {
    const vec off = 0.01 * vec{std::sin(i), std::cos(3.0 * i), 0};
    corners.push_back(app.point(at(i) + off));
    sides.push_back(app.line(at(i + 0.5) - off, unit(at(i + 1) - at(i))));
    for (geometry* each : {corners[i], sides[i]}) app.coincident(each, paper);
  }
  for (int i = 0; i < count; ++i) {
    // Each side runs through its two corners, and the last one ends at the first corner again. The
    // lengths begin with the second corner, so the one between the last and the first is left
    // open. Without that gap the polygon would have no way to open or close.
    for (int end : {i, (i + 1) % count}) app.coincident(corners[end], sides[i]);
    if (i > 0) app.distance(corners[i - 1], corners[i], length(at(1) - at(0)));
  }
  // As drawn, the two sides differ by 256 steps, about 3.22, and so are nearly opposite. To
  // enclose 0.7 the corners in between have to share the bend.
  app.angle(sides[149], sides[405], 0.7);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Some joints lie almost flat between those that hold them, and were drawn on their other side.
TEST(conflict, is_not_found_in_a_mast_that_is_drawn_roughly) {
  // The constructor has already evaluated the model, so it is enough to ask whether all holds. The
  // joints are drawn off by up to 0.01 in each coordinate, and the cable has the right length.
  for (unsigned seed : {216, 270, 279, 490}) EXPECT_TRUE(mast(seed, 0.01, 0).app.satisfied()) << seed;
}

// With the point at its centre, the distance to the boundary of the ball is its radius. No radius
// is asked for, so the way out is to shrink from 2 to 1 while the ball moves to the fixed point.
TEST(conflict, is_not_found_where_a_ball_has_to_shrink) {
  application app;
  auto *centre = app.fixed(app.point({1, 0, 4})), *ball = app.sphere({-3, 5, -5}, 2);
  app.distance(centre, ball, 1)->to_boundary();
  app.concentric(centre, ball);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ball->radius, 1, 1e-6);
}

// A frame on a wall, whose diagonal doesn't fit. A lamp hangs on it, and a cat plays beside it.
TEST(conflict, names_all_that_take_part) {
  const vec corners[] = {{}, 4 * x, 4 * x + 3 * y, 3 * y};
  const auto draw = [&](application& app, int left_out) {
    auto* wall = app.fixed(app.plane({}, z));
    std::vector<geometry*> points;
    for (const vec& at : corners) points.push_back(app.point(at));
    app.fixed(points[0]);
    std::vector<in_memory::dimension*> asked;
    // Counts each constraint by the size of the list and stores a null pointer for the one that is
    // left out, so that indices mean the same in all models. `std::ssize` is signed, which allows
    // -1 to stand for leaving out none.
    const auto add = [&](auto make) { asked.push_back(std::ssize(asked) == left_out ? nullptr : make()); };
    for (int i = 0; i < 4; ++i) {
      add([&] { return app.distance(points[i], points[(i + 1) % 4], i % 2 ? 3 : 4); });
      if (i > 0) app.coincident(points[i], wall);
    }
    add([&] { return app.distance(points[0], points[2], 5); });
    // In a frame of 4 by 3 both diagonals are 5, so 5.5 doesn't fit. The two constraints after it
    // can hold whatever the frame does.
    add([&] { return app.distance(points[1], points[3], 5.5); });
    add([&] { return app.distance(points[2], app.point({4, 3, 2}), 2); });
    add([&] { return app.distance(app.point(9 * x), app.point(9 * x + y), 2); });
    app.evaluate();
    return asked;
  };
  application all;
  const std::vector<in_memory::dimension*> asked = draw(all, -1);
  // Compares the blame with its definition: a constraint takes part if all others can hold without
  // it. Each is left out in turn from a new model, and that model has to be satisfied exactly for
  // those that were blamed.
  for (int i = 0; i < std::ssize(asked); ++i) {
    application rest;
    draw(rest, i);
    EXPECT_EQ(is_blamed(all.status(asked[i])), bool(rest.satisfied())) << i;
  }
}

// Where all get stuck, others may pull that could hold on another side.
TEST(conflict, among_many_blocks_names_the_wrong_distance) {
  for (const auto& [across, up] : {std::pair(1, 1), {1, 4}, {2, 3}, {6, 2}}) {
    SCOPED_TRACE(testing::Message() << across << ' ' << up);
    application app;
    struct block {
      vec at;
      geometry *corner, *tip, *floor, *wall;
    };
    std::vector<block> blocks;
    for (int i = 0; i < 14; ++i) {
      // The remainders scatter the blocks over a small grid of 7 by 5 by 3, differently for each
      // pair of factors. The distances below are taken from these places, so everything fits as
      // drawn.
      const vec at{i * across % 7 * 1.0, i * up % 5 * 1.0, i * (across + up) % 3 * 1.0};
      const block& added = blocks.emplace_back(
          block{at, app.point(at), app.point(at + x), app.plane(at, z), app.plane(at, y)});
      auto* set = app.set({added.corner, added.tip, added.floor, added.wall});
      if (i == 0) app.fixed(set);
    }
    for (std::size_t i = 1; i < blocks.size(); ++i) {
      const block &last = blocks[i - 1], &next = blocks[i];
      const vec way = next.at - last.at;
      app.distance(last.floor, next.corner, std::abs(way.z));
      app.distance(last.wall, next.tip, std::abs(way.y));
      app.distance(last.corner, next.corner, length(way));
      if (i % 3 == 0) app.distance(blocks[i - 3].floor, next.tip, std::abs(next.at.z - blocks[i - 3].at.z));
    }
    app.evaluate();
    // The rest would mean nothing if the blocks didn't hold without the wrong distance, so the
    // test stops here in that case.
    ASSERT_TRUE(app.satisfied());
    auto* wrong = app.distance(blocks[2].corner, blocks.back().corner, 60);
    app.evaluate();
    EXPECT_TRUE(is_blamed(app.status(wrong)));
  }
}

// Loops of four bars on a table. Of what lies between two of them, only the table matters.
TEST(conflict, in_a_long_row_of_loops_names_no_more_than_it_takes) {
  application app;
  auto *table = app.fixed(app.plane({}, z)), *last = app.fixed(app.line({}, z));
  std::vector<geometry*> faces;
  std::vector<dimension*> asked;
  for (int loop = 0; loop < 20; ++loop) {
    // Four bars form a parallelogram that can fold. The next loop starts 3 further, where the
    // first bar of this one ends, and is hinged there through `last`.
    const vec at = 3 * loop * x, corners[] = {at, at + 3 * x, at + 4 * x + y, at + x + y};
    geometry *near[4], *far[4];
    for (int i = 0; i < 4; ++i) {
      near[i] = app.line(corners[i], z);
      far[i] = app.line(corners[(i + 1) % 4], z);
      faces.push_back(app.plane(corners[i], z));
      app.set({near[i], far[i], faces.back()});
      asked.push_back(app.coincident(faces.back(), table));
    }
    for (int i = 0; i < 4; ++i) asked.push_back(app.coincident(far[i], near[(i + 1) % 4]));
    asked.push_back(app.coincident(near[0], last));
    last = far[0];
  }
  // Faces 40 and 46 belong to the 11th and the 12th loop. Both lie on the table, which makes them
  // parallel and rules out 0.9. That takes this angle and their two mates with the table, three
  // constraints in all, and none of the hinges between them.
  asked.push_back(app.angle(faces[40], faces[46], 0.9));
  app.evaluate();
  EXPECT_EQ(std::ranges::count_if(asked, [&app](auto* each) { return is_blamed(app.status(each)); }), 3);
}

// All three shapes are in one fixed set, so no move can help. The two distances have nothing in
// common except the equation between their values.
TEST(conflict, may_have_only_numbers_to_blame) {
  application app;
  auto *ring = app.ellipse(5 * x, z, x, 2, 1), *wall = app.plane(9 * x, x), *floor = app.plane(-4 * z, z);
  app.fixed(app.set({ring, wall, floor}));
  auto *a = app.distance(ring, wall, 2), *b = app.distance(ring, floor, 5);
  app.linear({{1, app.value_of(a)}, {-1, app.value_of(b)}});
  app.evaluate();
  for (auto* each : {a, b}) EXPECT_TRUE(is_blamed(app.status(each)));
}

// Concentric with the ball, the point is at distance 0 from its centre and 1 from its boundary,
// which contradicts both 1 and 9. The line is 0.2 away as drawn, and that has to hold.
TEST(conflict, is_found_where_there_was_a_number_once) {
  application app;
  auto *ball = app.sphere({-3.3, 3.6, -1.8}, 0.5), *p = app.point({3, 4, 2});
  app.radius(ball, 1);
  auto* far_off = app.distance(p, ball, 9)->to_boundary();
  app.distance(ball, p, 1);
  app.concentric(ball, p);
  auto* unrelated = app.distance(p, app.line({2.8, 1, 2}, y), 0.2);
  // The variable is made and erased before the evaluation, so the model has had a number but has
  // none left when conflicts are looked for.
  app.erase(app.free_variable(1));
  app.evaluate();
  EXPECT_TRUE(is_blamed(app.status(far_off)));
  EXPECT_TRUE(app.satisfied(unrelated));
}

// Nobody has said which way the block looks, but it was drawn like that, and all held. The pin could only
// look as it is asked to with the block turned over.
TEST(conflict, turns_no_part_over_that_was_drawn_in_its_place) {
  application app;
  auto* wall = app.fixed(app.plane({}, x));
  auto *face = app.plane(21 * x, x), *bore = app.line({25, 3, 0}, x);
  app.set({face, bore});
  app.distance(face, wall, 21);
  auto *head = app.plane(30 * x, x), *pin = app.line({30, 3, 0}, x);
  app.set({head, pin});
  app.concentric(pin, bore)->aligned();
  app.evaluate();
  // Pin and bore are aligned, so the head can face the other way just together with the first
  // block. The face would then look towards -x, which its distance to the wall alone wouldn't
  // forbid.
  auto* wrong = app.distance(head, wall, 34)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  app.evaluate();
  EXPECT_TRUE(is_blamed(app.status(wrong)));
  EXPECT_GT(face->along.x, 0);
}

// It stands in a corner by three of its faces. Upside down the fourth would be as far from its mark as is
// asked, whether that was so from the start or has changed.
TEST(conflict, turns_no_part_over_for_a_value) {
  for (const bool has_changed : {false, true}) {
    SCOPED_TRACE(has_changed);
    application app;
    auto *foot = app.plane({}, -z), *head = app.plane(4 * z, z), *side = app.plane(3 * x, x),
         *back = app.plane({}, y);
    app.set({foot, head, side, back});
    app.coincident(foot, app.fixed(app.plane({}, z)));
    app.coincident(back, app.fixed(app.plane({}, y)));
    app.distance(side, app.fixed(app.plane({}, x)), 3);
    // The mark is at height 1 and the head at 4, so 3 holds and 5 doesn't. With the block upside
    // down the head would be at -4, and 5 would hold. The mates don't state a sense, so the
    // solution exists, but the block must stay and the value be blamed.
    auto* wrong = app.distance(head, app.fixed(app.plane(z, z)), has_changed ? 3 : 5);
    if (has_changed) {
      app.evaluate();
      wrong->value = 5;
    }
    app.evaluate();
    EXPECT_TRUE(is_blamed(app.status(wrong)));
    EXPECT_NEAR(length(head->at - 4 * z), 0, 1e-9);
  }
}

TEST(conflict, leaves_others_free) {
  application app;
  auto* floor = app.fixed(app.plane({}, z));
  struct block {
    geometry *corner, *base, *side, *front, *body;
  };
  const auto put = [&](const vec& at) {
    block made{app.point(at), app.plane(at, z), app.plane(at, x), app.plane(at, y), nullptr};
    made.body = app.set({made.corner, made.base, made.side, made.front});
    app.coincident(made.base, floor);
    return made;
  };
  const block first = put({}), second = put(3 * x);
  // The two blocks are coupled along x and y but can slide on the floor together.
  app.distance(first.side, second.side, 3);
  app.coincident(first.front, second.front);
  // The base already lies in the floor, so a distance of 1 from it can't hold. That dispute
  // concerns heights, and must not cost the second block its freedom: it is told as movable, and
  // the drag has to take it the full 0.5 along y.
  auto* wrong = app.distance(first.base, floor, 1);
  app.evaluate();
  EXPECT_TRUE(is_blamed(app.status(wrong)));
  EXPECT_EQ(app.status(second.body), HXL3_G_UNDER_DEFINED);
  app.drag({second.body}, motion::translation(0.5 * y));
  EXPECT_NEAR(length(second.corner->at - vec{3, 0.5, 0}), 0, 1e-9);
}

}  // namespace
