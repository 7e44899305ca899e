#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "application/application.h"
#include "nodes/dimensions/d_node.h"

namespace {

// A line touches a circle, whose centre slides on an axis. It ends on a larger circle, and at the contact.
TEST(conflicts, are_not_found_in_a_sketch_that_finds_its_solution_late) {
  for (const double radius : {5.7, 4.0, 6.3}) {
    application app;
    const vec up{0, 0, 1};
    auto* paper = app.fixed(app.plane({}, up));
    auto* axis = app.fixed(app.line({}, {0, 1, 0}));
    auto* large = app.fixed(app.circle({}, up, 20));
    auto *middle = app.point({0, -60, 0}), *top = app.point({-6, -std::sqrt(364.0), 0}),
         *contact = app.point({-6, -60, 0});
    auto* small = app.circle(middle->at, up, 6);
    auto* side = app.line(top->at, {0, -1, 0});
    for (auto* drawn : {middle, top, contact, small, side}) app.coincident(drawn, paper);
    app.concentric(middle, small);
    app.coincident(middle, axis);
    for (auto* end : {top, contact}) app.coincident(end, side);
    app.tangent(small, side);
    app.coincident(top, large);
    app.coincident(contact, small);
    auto* asked = app.radius(small, 6);
    app.evaluate();
    asked->value = radius;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << radius;
  }
}

// A lid shall lie on its table both ways up. It lies there as it was drawn, and follows the table.
TEST(conflicts, of_opposite_senses_turn_nothing_over) {
  application app;
  const vec up{0, 0, 1};
  auto *floor = app.fixed(app.plane({}, up)), *table = app.plane({0, 0, 1}, up);
  auto* height = app.distance(table, floor, 1);
  auto* lid = app.plane({0, 0, 3}, -1.0 * up);
  app.set({lid, app.point({1, 1, 4})});
  app.coincident(lid, table)->aligned();
  auto* as_drawn = app.coincident(lid, table)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  for (const double value : {1.0, 5.0}) {
    height->value = value;
    app.evaluate();
    EXPECT_TRUE(app.satisfied(height));
    EXPECT_TRUE(app.satisfied(as_drawn)) << value;
  }
}

// A block has to turn over for two of its mates. One mate is stated a second time for the opposite sense.
TEST(conflicts, of_opposite_senses_do_not_keep_a_block_from_turning_over) {
  const vec ways[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const int stated_twice : {0, 1, 2}) {
    application app;
    std::vector<application::geometry*> faces;
    for (const vec& way : ways) faces.push_back(app.plane({3, 4, 5}, way.x == 1 ? way : -1.0 * way));
    app.set({faces[0], faces[1], faces[2]});
    std::vector<application::dimension*> mates;
    for (const int i : {0, 1, 2, stated_twice})
      mates.push_back(app.coincident(faces[i], app.fixed(app.plane({}, ways[i])))->aligned());
    mates.back()->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
    app.evaluate();
    for (const int i : {0, 1, 2}) EXPECT_TRUE(app.satisfied(mates[i])) << i << " with " << stated_twice;
  }
}

// The same distance, on both sides of a floor.
TEST(conflicts, of_opposite_sides_move_nothing_through_a_plane) {
  for (const bool is_point : {true, false}) {
    application app;
    auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
    auto* drawn = is_point ? app.point({0, 0, 0.5}) : app.plane({0, 0, 0.5}, {0, 0, 1});
    app.distance(drawn, floor, 2)->on_side(floor, HXL3_HALF_SPACE_NEGATIVE);
    auto* as_drawn = app.distance(drawn, floor, 2)->on_side(floor, HXL3_HALF_SPACE_POSITIVE);
    app.evaluate();
    EXPECT_TRUE(app.satisfied(as_drawn)) << is_point;
  }
}

// A pin is asked to be in two places, so one of these lengths can't hold. The last one has a place beside all
// others, but only where the disc stays in the sketch.
TEST(conflicts, set_aside_one_length_of_a_sketch_where_another_still_has_a_solution) {
  for (const double turn : {0.0, 1.0, 1.5, 2.5}) {
    application app;
    const vec up{0, 0, 1};
    const motion turned = motion::rotation({}, up, turn);
    auto* sheet = app.fixed(app.plane({}, up));
    auto* hole = app.fixed(app.circle(turned({1, -3, 0}), up, 2));
    auto* pin = app.point(turned({0.4, -7.7, 0}));
    auto* edge = app.line(turned({-1, 8.2, 0}), turned.turn(unit(vec{1, 2, 0})));
    auto* disc = app.circle(turned({-3.5, -0.6, 0}), up, 3);
    for (auto* drawn : {pin, edge, disc}) app.coincident(drawn, sheet);
    std::vector lengths{app.distance(pin, edge, 8), app.distance(pin, disc, 8), app.distance(pin, disc, 10),
                        app.distance(edge, hole, 7), app.distance(disc, edge, 2)};
    app.evaluate();
    lengths.push_back(app.distance(disc, hole, 9));
    app.re_evaluate();
    const auto fails = [&app](auto* length) { return !app.satisfied(length); };
    EXPECT_EQ(std::ranges::count_if(lengths, fails), 1) << turn;
  }
}

// As an evaluation leaves them: two faces are parallel but for rounding, and one of their parts still has to
// turn.
TEST(conflicts, are_not_found_where_only_rounding_is_left) {
  for (const double rounding : {0.0, 1e-13, 1e-12}) {
    application app;
    const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    const motion turned =
        motion::translation(10 * x) * motion::rotation({}, x, 1.4) * motion::rotation({}, z, rounding);
    auto *foot = app.plane({}, x), *front = app.plane({}, y), *top = app.plane(turned({}), turned.turn(x));
    auto* edge = app.line(turned({}), turned.turn(y));
    app.set({foot, front});
    app.set({top, edge});
    app.distance(foot, top, 10);
    app.parallel(front, edge);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << rounding;
  }
}

// Two parts and the ground lie along each other by three edges, which are as far turned from each other in
// each of them: only turns lead there.
TEST(conflicts, are_not_found_in_parts_that_turn_until_no_angle_is_left) {
  const vec first{1, 0, 0}, second = unit(vec{1, 2, 0}), third = unit(vec{1, 1, 3});
  const auto edge = [](application& app, const vec& along) { return app.line({}, along); };
  for (int drawn = 1; drawn <= 5; ++drawn) {
    application app;
    const motion one = motion::rotation({}, {1, 2, 3}, 0.5 * drawn),
                 other = motion::rotation({}, {3, -1, 1}, drawn);
    auto *a = edge(app, one.turn(first)), *a_to_b = edge(app, one.turn(third)),
         *b = edge(app, other.turn(second)), *b_to_a = edge(app, other.turn(third));
    app.set({a, a_to_b, app.point({1, 2, 3})});
    app.set({b, b_to_a, app.point({4, 5, 6})});
    app.angle(a, app.fixed(edge(app, first)), 0);
    app.angle(b, app.fixed(edge(app, second)), 0);
    app.evaluate();
    app.angle(a_to_b, b_to_a, 0);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << drawn;
  }
}

// Joints in a row between two posts, about as they were drawn.
struct chain {
  explicit chain(int links, double more) {
    for (int i = 0; i <= links; ++i)
      joints.push_back(app.point({i * (1 + more / links), 0.01 * std::sin(i), 0}));
    for (auto* post : {joints.front(), joints.back()}) app.fixed(post);
    for (int i = 0; i < links; ++i) distances.push_back(app.distance(joints[i], joints[i + 1], 1));
  }
  application app;
  std::vector<application::geometry*> joints;
  std::vector<application::dimension*> distances;
};

TEST(conflicts, name_all_of_a_chain_that_is_a_little_too_short) {
  for (const int links : {20, 300}) {
    chain tight(links, 0.05);
    tight.app.evaluate();
    const auto fails = [&](auto* link) { return !tight.app.satisfied(link); };
    EXPECT_EQ(std::ranges::count_if(tight.distances, fails), 1);
    const auto is_solved = [&](auto* link) { return tight.app.status(link) == HXL3_D_SOLVED; };
    EXPECT_TRUE(std::ranges::none_of(tight.distances, is_solved));
  }
}

TEST(conflicts, set_aside_the_length_that_was_drawn_farthest_off) {
  for (const int wrong : {0, 17, 39}) {
    chain drawn(40, -0.05);
    drawn.distances[wrong]->value = 200;
    drawn.app.evaluate();
    for (auto* link : drawn.distances)
      EXPECT_EQ(static_cast<bool>(drawn.app.satisfied(link)), link != drawn.distances[wrong]) << wrong;
  }
}

// From the boundary of a ball, whichever of both was made first.
TEST(conflicts, set_aside_the_distance_from_a_ball_that_was_drawn_farthest_off) {
  for (const bool is_ball_first : {false, true}) {
    application app;
    auto* ball = is_ball_first ? app.sphere({}, 2) : nullptr;
    auto* point = app.point({3.1, 0.1, 0.1});
    if (!ball) ball = app.sphere({}, 2);
    app.fixed(ball);
    app.coincident(point, app.fixed(app.plane({}, {0, 0, 1})));
    auto* right = app.distance(point, ball, 1)->to_boundary();
    auto* wrong = app.distance(point, ball, 4.5);
    app.evaluate();
    EXPECT_TRUE(app.satisfied(right)) << is_ball_first;
    EXPECT_FALSE(app.satisfied(wrong)) << is_ball_first;
  }
}

// A plate on its pins. One of its holes shall be a thousand away.
TEST(conflicts, name_what_holds_what_is_asked_to_be_far_away) {
  application app;
  auto *base = app.set({}), *plate = app.set({});
  std::vector<application::geometry*> pins, holes;
  std::vector<application::dimension*> held;
  for (int i = 0; i < 8; ++i) {
    const vec at{1.0 * (i % 4), i < 4 ? 0.0 : 1.0, 0}, up{0, 0, 1};
    app.move_to_set(pins.emplace_back(app.cylinder(at, up, 0.2)), base);
    app.move_to_set(holes.emplace_back(app.cylinder(at, up, 0.2)), plate);
    held.push_back(app.concentric(pins.back(), holes.back()));
  }
  app.fixed(base);
  app.evaluate();
  auto* far = app.distance(holes[3], pins[2], 1000);
  app.evaluate();
  const auto is_named = [&app](auto* each) { return app.status(each) != HXL3_D_SOLVED; };
  EXPECT_TRUE(is_named(far));
  EXPECT_EQ(std::ranges::count_if(held, is_named), 1);
}

// A frame of four bars with both diagonals, all drawn a little off. One diagonal is far too long.
TEST(conflicts, set_aside_the_same_one_whichever_was_made_first) {
  const vec corners[] = {{}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}};
  std::array<std::pair<int, int>, 5> bars{{{0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}}};
  do {
    application app;
    auto* paper = app.fixed(app.plane({}, {0, 0, 1}));
    application::geometry* joints[4];
    for (int i = 0; i < 4; ++i) joints[i] = app.point(corners[i] + vec{i > 1 ? 0.2 * i : 0.0, 0, 0});
    for (int i : {0, 1}) app.fixed(joints[i]);
    for (int i : {2, 3}) app.coincident(joints[i], paper);
    std::vector<application::dimension*> made;
    const application::dimension* wrong = nullptr;
    for (const auto& [a, b] : bars) {
      const bool is_wrong = a == 1 && b == 3;
      made.push_back(
          app.distance(joints[a], joints[b], length(corners[a] - corners[b]) + (is_wrong ? 2 : 0)));
      if (is_wrong) wrong = made.back();
    }
    app.evaluate();
    for (const application::dimension* each : made)
      EXPECT_EQ(static_cast<bool>(app.satisfied(each)), each != wrong);
  } while (std::ranges::next_permutation(bars).found);
}

// A sleeve on a rail has to turn for its last hole. By the height that is wrong, two of its axes could only
// be parallel.
TEST(conflicts, tell_nothing_of_others_by_what_they_set_aside) {
  const vec y{0, 1, 0}, z{0, 0, 1};
  for (const double turn : {0.3, 1.0}) {
    application app;
    const motion drawn = motion::rotation({}, y, turn);
    auto *rail = app.line({}, y), *arm = app.line({-4, 0, 0}, z), *floor = app.plane({0, -10, 0}, y),
         *pin = app.line({-2, -7, 0}, z);
    app.fixed(app.set({rail, arm, floor, pin}));
    auto *sleeve = app.line({}, y), *own_arm = app.line({-4, 4.5, 0}, z), *foot = app.plane({0, -7.5, 0}, -y),
         *hole = app.line(drawn({-2, -7, 0}), drawn.turn(z));
    app.set({sleeve, own_arm, foot, hole});
    app.coincident(rail, sleeve);
    app.distance(arm, own_arm, 4.5);
    app.coincident(pin, hole);
    auto* wrong = app.distance(floor, foot, 4.7);
    app.evaluate();
    EXPECT_FALSE(app.satisfied(wrong));
    app.erase(wrong);
    EXPECT_TRUE(app.satisfied()) << turn;
  }
}

// A ball that can't lie on another one still touches that.
TEST(conflicts, keep_a_contact_beside_what_they_set_aside) {
  application app;
  auto *large = app.fixed(app.sphere({}, 3)), *small = app.sphere({8, 1, 0}, 1);
  auto* touches = app.tangent(large, small);
  auto* wrong = app.coincident(large, small);
  app.radius(small, 1);
  app.evaluate();
  EXPECT_FALSE(app.satisfied(wrong));
  EXPECT_TRUE(app.satisfied(touches));
  EXPECT_EQ(app.status(touches), HXL3_D_SOLVED);
}

// Fixed, it no longer takes part in them.
TEST(conflicts, end_with_a_part_that_is_fixed_and_then_erased) {
  application app;
  auto* lamp = app.point({1, 0, 0});
  app.distance(lamp, app.fixed(app.point({})), 2);
  app.distance(lamp, app.fixed(app.point({10, 0, 0})), 3);
  app.evaluate();
  app.fixed(lamp);
  app.erase(lamp);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Some of the holes for the pins of a plate are in the wrong place.
TEST(conflicts, are_left_to_few_wherever_a_part_was_drawn) {
  for (const int wrong : {0, 1, 2, 3}) {
    application app;
    const motion drawn = motion::translation({20, -8, 5}) * motion::rotation({1, 2, 3}, {0.6, 0, 0.8}, 1.2);
    auto* const plate = app.set({});
    std::vector<application::dimension*> pinned;
    for (const vec& at :
         {vec{5, 0, 0}, {0, 6, 0}, {0, 0, 7}, {4, 5, 1}, {-3, 2, 6}, {1, -4, 3}, {6, 6, -2}}) {
      auto* const pin = app.point(drawn(at));
      app.move_to_set(pin, plate);
      const auto i = static_cast<int>(pinned.size());
      const vec off = i < wrong ? vec{3, 1.0 + i, -2.0 * i} : vec{};
      pinned.push_back(app.coincident(app.fixed(app.point(at + off)), pin));
    }
    app.evaluate();
    const auto fails = [&app](const application::dimension* d) { return !app.satisfied(d); };
    EXPECT_EQ(std::ranges::count_if(pinned, fails), wrong);
  }
}

struct box {
  box(application& app, const vec& middle, const vec& half) : corner(app.point(middle + half)) {
    auto* body = app.set({corner});
    const vec ways[] = {{half.x, 0, 0}, {0, half.y, 0}, {0, 0, half.z}};
    for (int i = 0; i < 3; ++i) {
      app.move_to_set(axes[i] = app.line(middle, ways[i]), body);
      app.move_to_set(before[i] = app.plane(middle + ways[i], ways[i]), body);
      app.move_to_set(behind[i] = app.plane(middle - ways[i], -1 * ways[i]), body);
    }
  }
  application::geometry *corner, *axes[3], *before[3], *behind[3];
};

// Boxes on each other, and the last mate can't hold. Only some of the mates are made.
struct robot {
  enum class wrong { height, reach };
  robot(wrong what, unsigned made) {
    const box base(app, {0, 0, 3}, {2, 3, 2}), arm(app, {4, 0, 3}, {2, 3, 3}),
        hand(app, {4, 0, 7}, {1, 2, 1}), tool(app, {4, 3, 7}, {1, 1, 3});
    app.fixed(base.corner->set);
    auto mate = [&, next = 0](auto make) mutable { mates.push_back(made >> next++ & 1 ? make() : nullptr); };
    mate([&] { return app.coincident(base.before[0], arm.behind[0]); });
    mate([&] { return app.coincident(base.axes[0], arm.axes[0]); });
    mate([&] { return app.coincident(arm.before[2], hand.behind[2]); });
    mate([&] { return app.coincident(arm.axes[2], hand.axes[2]); });
    mate([&] { return app.coincident(hand.before[1], tool.behind[1]); });
    mate([&] { return app.coincident(hand.axes[1], tool.axes[1]); });
    app.evaluate();
    if (what == wrong::height) mate([&] { return app.distance(base.behind[2], tool.before[2], 10.5); });
    if (what == wrong::reach) mate([&] { return app.distance(base.corner, hand.corner, 50); });
    app.evaluate();
  }
  unsigned named() {
    unsigned found = 0;
    for (std::size_t i = 0; i < mates.size(); ++i)
      if (mates[i] && app.status(mates[i]) != HXL3_D_SOLVED) found |= 1u << i;
    return found;
  }
  application app;
  std::vector<application::dimension*> mates;
};

TEST(conflicts, name_what_has_no_common_solution_and_nothing_else) {
  for (const robot::wrong what : {robot::wrong::height, robot::wrong::reach}) {
    const unsigned named = robot(what, ~0u).named();
    EXPECT_EQ(robot(what, named).named(), named) << named;
    for (unsigned one = 1; one <= named; one <<= 1) {
      if (named & one) {
        EXPECT_EQ(robot(what, named & ~one).named(), 0u) << named << " without " << one;
      }
    }
  }
}

TEST(conflicts, of_two_angles_do_not_name_the_hinge) {
  application app;
  const vec up{0, 0, 1}, along{1, 0, 1}, leaning{0, 1, 1};
  auto *pin = app.line({}, up), *frame = app.line({}, along), *hole = app.line({}, up),
       *door = app.line({}, leaning);
  app.fixed(app.set({pin, frame}));
  app.set({hole, door});
  auto* hinge = app.concentric(pin, hole);
  const auto angles = {app.angle(frame, door, 1.0), app.angle(frame, door, 1.5)};
  app.evaluate();
  EXPECT_EQ(app.status(hinge), HXL3_D_SOLVED);
  for (auto* each : angles) EXPECT_NE(app.status(each), HXL3_D_SOLVED);
}

// The two ends of a bar. One can't be so far from the plane, wherever it is on the cylinder around `rail`.
TEST(conflicts, that_take_a_thorough_search_name_no_constraint_too_many) {
  application app;
  auto *pin = app.point({3, -2, -1}), *track = app.line({-3, 2, 4}, {1, 0, 0}),
       *rail = app.line({3, 2, -2}, {0, 1, 1}), *wall = app.plane({3, 1, -4}, {0, 1, 1});
  auto *near = app.point({5, -3, 1}), *far = app.point({2, 2, 4});
  app.fixed(app.set({pin, track, rail, wall}));
  app.set({near, far});
  const auto conflict = {app.distance(near, pin, 3), app.distance(near, track, std::sqrt(34.0)),
                         app.distance(far, wall, 2 + 9 / std::sqrt(2.0))};
  auto* beside = app.distance(far, rail, std::sqrt(19.0));
  app.evaluate();
  EXPECT_EQ(app.status(beside), HXL3_D_SOLVED);
  for (auto* each : conflict) EXPECT_NE(app.status(each), HXL3_D_SOLVED);
}

// Of four points, one is fixed, and others hold a second one as well. Which six lengths can't be doesn't
// depend on how far one of them is off.
TEST(conflicts, name_the_edges_of_a_tetrahedron_that_can_not_be) {
  const vec at[] = {{-0.2, 0.1, -0.8}, {-5.6, 4.4, 1.5}, {-2.8, 1.7, 0.4},
                    {0.2, 4.3, 5},     {-2.4, 2.1, 1.9}, {-0.3, 1.2, -2.4}};
  application app;
  std::vector<application::geometry*> points;
  for (const vec& each : at) points.push_back(app.point(each));
  for (int i : {0, 1, 2}) app.fixed(points[i]);
  std::vector<application::dimension*> lengths;
  for (int i : {3, 4, 5})
    for (int k : {1, 2, 3})
      lengths.push_back(app.distance(points[i], points[i - k], length(at[i] - at[i - k])));
  app.evaluate();
  for (const double wrong : {7.7, 6.7, 5.3}) {
    lengths[7]->value = wrong;
    app.re_evaluate();
    for (int i = 0; i < 9; ++i) {
      const bool is_edge = i != 1 && i != 2 && i != 5;
      EXPECT_EQ(app.status(lengths[i]) != HXL3_D_SOLVED, is_edge) << wrong << ", " << i;
    }
  }
}

// A rigid curve can't run through all three points, nor touch a line beside two of them. Leaving out one of
// the points for both wouldn't let the others hold.
TEST(conflicts, leave_a_curve_near_most_of_what_it_shall_meet) {
  application app;
  auto* curve = app.spline({.points = {{-5.2, 0.8, 0.3},
                                       {-2.1, -0.1, -0.9},
                                       {0, 0, 0},
                                       {1.7, 0.4, -0.6},
                                       {3.5, 0.6, 0.8},
                                       {5.2, 0.2, -0.1}}});
  std::vector<application::dimension*> points;
  for (const vec& at : {vec{3.7, 0.7, 0.6}, vec{2, 0.3, -0.8}, vec{0.2, 0.2, 0}})
    points.push_back(app.coincident(app.fixed(app.point(at)), curve));
  app.tangent(curve, app.fixed(app.line({-1.9, -1.2, 0.5}, vec{0.3, 0.2, -0.3})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied(points.front()));
  EXPECT_TRUE(app.satisfied(points.back()));
  EXPECT_LT(length(curve->placement({})), 0.4);
}

// Nothing can be done about the equation, but the wrong value is told all the same.
TEST(conflicts, are_found_beside_an_equation_whose_number_has_ended) {
  application app;
  auto* lamp = app.point({3, 0, 0});
  auto* wrong = app.distance(lamp, app.fixed(app.point({})), 3);
  app.distance(lamp, app.fixed(app.point({6, 0, 0})), 3);
  auto* driven = app.radius(app.circle({}, {0, 0, 1}, 2), 2);
  app.residual({app.value_of(driven)}, [](const std::vector<double>& x) { return x[0] * x[0] - 4; });
  app.evaluate();
  app.erase(driven);
  wrong->value = 2;
  app.evaluate();
  EXPECT_NE(app.status(wrong), HXL3_D_SOLVED);
}

// Of the lengths to four corners, the last one and that which has changed are farthest from fitting.
TEST(conflicts, are_named_as_in_a_new_model_when_a_value_in_them_changes) {
  application app;
  auto* lamp = app.point({2, -6, -4});
  std::vector<application::dimension*> lengths;
  for (const vec& corner : {vec{-4, -2, 6}, vec{3, 4, 0}, vec{5, 1, 1}})
    lengths.push_back(app.distance(lamp, app.fixed(app.point(corner)), length(lamp->at - corner)));
  app.evaluate();
  lengths.push_back(app.distance(lamp, app.fixed(app.point({0, 5, -5})), 3));
  app.evaluate();
  lengths[1]->value = 15;
  app.re_evaluate();
  for (const int i : {0, 1, 2, 3}) EXPECT_EQ(app.status(lengths[i]) == HXL3_D_SOLVED, i % 2 == 0) << i;
}

// The lid can't lie flat on the wall, as either of two other mates tells. One of them comes later.
TEST(conflicts, are_named_the_same_where_the_model_is_opened_again) {
  const vec x{1, 0, 0}, y{0, 1, 0};
  const motion drawn = motion::rotation({1, 2, 3}, {1, 1, 1}, 1);
  vec at = drawn({}), along_side = drawn.turn(x), along_front = drawn.turn(y);
  std::vector<std::vector<HXL3_d_node_status>> told;
  for (const bool is_opened_again : {false, true}) {
    application app;
    auto* wall = app.fixed(app.plane({}, y));
    auto *side = app.plane(at, along_side), *front = app.plane(at, along_front);
    app.set({side, front});
    std::vector mates{app.parallel(side, wall), app.perpendicular(side, wall)};
    if (!is_opened_again) app.evaluate();
    mates.push_back(app.distance(front, wall, 2));
    app.evaluate();
    at = side->at, along_side = side->along, along_front = front->along;
    for (auto& statuses = told.emplace_back(); auto* mate : mates) statuses.push_back(app.status(mate));
  }
  EXPECT_EQ(told.front(), told.back());
  EXPECT_EQ(std::ranges::count(told.front(), HXL3_D_SOLVED), 1);
}

}  // namespace
