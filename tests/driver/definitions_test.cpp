// How well geometry is defined, how many freedoms constraints take, and which other solutions there are.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::dimension, in_memory::geometry;

// They serve as directions and, multiplied, as points: 6 * x is the point (6, 0, 0).
const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// --- What decides is whether it can move from where it is, not where it started ---

TEST(definition, of_a_point_is_the_same_wherever_it_started) {
  application app;
  const vec place{2, 3, 1};
  auto* point = app.point({0, 7, 0});
  // Lengths are measured from place and not from the start at (0, 7, 0), so a solution is known to
  // exist. The two spheres meet in a circle at x = 2 with y² + z² = 10.
  for (const vec& at : {vec{}, 6 * x}) app.distance(point, app.fixed(app.point(at)), length(place - at));
  // On that circle the line allows y = 3 or y = 9, and 9 is out of reach. What remains is z = 1 or
  // z = -1, two single places with no way between them.
  app.distance(point, app.fixed(app.line(6 * y, z)), std::hypot(2, 3));
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(point), HXL3_G_WELL_DEFINED);
}

TEST(definition, of_a_platform_on_six_legs_is_the_same_wherever_it_started) {
  const vec feet[] = {{1, 1, -3}, {3, -5, 2}, {-4, 0, -4}, {-5, -5, 0}, {1, 2, -3}, {4, 5, -3}};
  const vec heads[] = {{2, -2, 1}, {-1, 3, -1}, {3, -1, -3}, {-3, 0, 0}, {1, 2, 0}, {3, 1, -3}};
  application app;
  auto* platform = app.set({});
  for (int i = 0; i < 6; ++i) {
    auto* head = app.point(heads[i]);
    // The length is taken before the head is turned away. The other way round the drawing would
    // hold already, and nothing would have to move.
    app.distance(app.fixed(app.point(feet[i])), head, length(feet[i] - heads[i]));
    // All heads turn by the same angle about the same axis, so the platform keeps its shape and
    // can still reach the feet.
    head->move(motion::rotation({}, z, 0.3));
    app.move_to_set(head, platform);
  }
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(platform), HXL3_G_WELL_DEFINED);
}

TEST(definition, sees_that_a_level_line_between_two_points_can_rise) {
  application app;
  auto* line = app.line({3, 0.3, 0.2}, y);
  // Directions across z keep the line level. At a height h it passes both points at √(1 - h²) as
  // seen from above, for instance at 0.8 for h = 0.6, so one freedom is left.
  app.perpendicular(line, app.fixed(app.line({}, z)));
  for (const vec& at : {vec{}, 6 * x}) app.distance(line, app.fixed(app.point(at)), 1);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(line), HXL3_G_UNDER_DEFINED);
}

// As long as the rod stays above the peg, the plate can't tilt. Once it has slid aside, it has to.
TEST(definition, sees_that_a_plate_tilts_while_it_slides) {
  application app;
  auto *plate = app.plane({}, z), *rod = app.line({}, x);
  auto* body = app.set({plate, rod});
  app.distance(plate, app.fixed(app.point({})), 0);
  // With a normal (a, b, c) through the origin this asks for b + c = 1, so a² = 2b(1 - b). For b =
  // 0.5 that gives a = 0.71: the plate tilts to the side while it leans forward.
  app.distance(plate, app.fixed(app.point(y + z)), 1);
  app.distance(rod, app.fixed(app.point(x + z)), 1);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  // Three distances can't hold the six freedoms of a body. The plate is looked at separately,
  // because a plane could stand still while its body slides.
  EXPECT_EQ(app.status(body), HXL3_G_UNDER_DEFINED);
  EXPECT_EQ(app.status(plate), HXL3_G_UNDER_DEFINED);
}

// Its eye and the ring are found together, and then the body may still turn about the eye.
TEST(definition, of_a_body_that_hangs_by_one_point_is_left_open) {
  application app;
  const vec place{-1.8, 1.2, -1.7};
  geometry* hooks[] = {app.point({0, 2, 1.9}), app.point({-3.4, -2.4, -0.6}), app.point({-1.9, -1.2, 1.6})};
  app.fixed(app.set({hooks[0], hooks[1], hooks[2]}));
  auto *eye = app.point({-1.8, 1.3, -1.8}), *ring = app.point({0.4, 2.4, 2.1});
  auto* body = app.set({eye, app.point({1, 2, 3})});
  app.set({ring});
  app.coincident(ring, hooks[0]);
  // The ring is drawn away from its hook, so its length is measured from where it will be. The
  // last hook is listed twice on purpose: three different distances place the eye, and the fourth
  // one adds nothing.
  for (geometry* end : {ring, hooks[1], hooks[2], hooks[2]}) {
    const vec& at = end == ring ? hooks[0]->at : end->at;
    app.distance(end, eye, length(place - at));
  }
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  // A body with one point held keeps its three turns, however well that point is known.
  EXPECT_EQ(app.status(body), HXL3_G_UNDER_DEFINED);
}

// The lamp is held stretched between its posts, so it gives way a little and comes back.
TEST(definition, is_not_changed_by_a_distance_that_is_said_twice) {
  application app;
  // The lamp lies in the plane of the three posts. A small step d out of that plane lengthens a
  // tie of length L by only d² / 2L, so to first order it looks free although it has one place.
  geometry* posts[] = {app.point({0, 0, 5}), app.point({3, 0, 0}), app.point({0, 3, 1})};
  auto *lamp = app.point({2, 2, -1}), *hung = app.point({-3, -1, 0});
  for (geometry* post : posts) app.distance(lamp, app.fixed(post), length(lamp->at - post->at));
  app.distance(hung, lamp, 6);
  // Said twice, it still takes one freedom. Together with the distance to the lamp it leaves one
  // of the three of a point, and hung can go round the line from the post to the lamp.
  for (int i = 0; i < 2; ++i) app.distance(hung, posts[0], 5.9);
  app.evaluate();
  EXPECT_EQ(app.status(lamp), HXL3_G_WELL_DEFINED);
  EXPECT_EQ(app.status(hung), HXL3_G_UNDER_DEFINED);
}

// The pins are as far apart as the faces leave them, so these can't tilt but for an instant. The block turns
// about the pins, and a ball hangs on it.
TEST(definition, is_the_same_in_whatever_order_all_was_made) {
  // It has to start sorted: next_permutation then passes through all 720 orders before it answers
  // that there is no further one.
  std::vector<int> order{0, 1, 2, 3, 4, 5};
  do {
    // A new application for each order, as the order of creation is what is tested. All distances
    // hold as drawn, so the statuses are the only thing that could differ.
    application app;
    auto *near_face = app.plane({2, 0, 8}, x), *far_face = app.plane({4, 0, 9}, x),
         *top = app.plane({3, -1, 8}, {0, 0.6, 0.8}), *corner = app.point({3, -1, 8}),
         *ball = app.point({1, -1, 10});
    auto *pin = app.fixed(app.point({})), *other_pin = app.fixed(app.point(x)),
         *wall = app.fixed(app.plane({}, y));
    app.set({near_face, far_face, top, corner});
    for (int i : order) switch (i) {
        case 0: app.distance(near_face, pin, 2); break;
        // The faces are 2 apart, so the far one is 4 from the first pin. If they tilt by an angle
        // t, it is 4 - cos t from the other pin, and that is 3 only for t = 0.
        case 1: app.distance(far_face, other_pin, 3); break;
        case 2: app.distance(corner, wall, 1); break;
        case 3: app.distance(top, pin, 5.8); break;
        case 4: app.distance(ball, far_face, 3); break;
        default: app.distance(ball, corner, std::sqrt(8));
      }
    app.evaluate();
    ASSERT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(near_face), HXL3_G_WELL_DEFINED);
    EXPECT_EQ(app.status(far_face), HXL3_G_WELL_DEFINED);
    // Two distances take two of the three freedoms of the ball, and the block it hangs on turns as
    // well.
    EXPECT_EQ(app.status(ball), HXL3_G_UNDER_DEFINED);
  } while (std::ranges::next_permutation(order).found);
}

// The balls touch where the wall lets them only just reach each other. The lid turns about the contact, but
// for the post beneath it.
TEST(definition, of_a_body_that_only_gives_way_for_an_instant_is_complete) {
  application app;
  auto *lid = app.plane({4, -2, 4}, z), *side = app.plane({-4, 2, 2}, x), *ball = app.sphere({6, -4, -2}, 1);
  auto* body = app.set({lid, side, ball, app.point({1, 2, 3})});
  app.distance(app.fixed(app.point({4, -2, 0})), lid, 4);
  // This holds the body at its x and leaves it two ways to slide and a turn about x.
  app.coincident(app.fixed(app.plane({-4, -2, 2}, x)), side);
  // The centre of the ball stays at x = 6, which is 2 from that of the fixed one, just the sum of
  // the radii. There is nothing left for y and z, so one contact stops both slides.
  app.tangent(app.fixed(app.sphere({4, -4, -2}, 1)), ball);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(body), HXL3_G_WELL_DEFINED);
}

// Crank and rod lie in one line, so the piston rests for an instant while they turn.
TEST(definition, of_a_piston_at_its_dead_centre_is_left_open) {
  application app;
  auto *shaft = app.line({}, z), *pin = app.line({2, 0, 0}, z), *crank_side = app.plane({}, z);
  auto *big_end = app.line({2, 0, 0}, z), *small_end = app.line({7, 0, 0}, z), *rod_side = app.plane({}, z);
  auto *piston_pin = app.line({7, 0, 0}, z), *axis = app.line({7, 0, 0}, x), *piston_side = app.plane({}, z);
  app.set({shaft, pin, crank_side});
  app.set({big_end, small_end, rod_side});
  auto *piston = app.set({piston_pin, axis, piston_side}), *block = app.fixed(app.plane({}, z));
  for (geometry* side : {crank_side, piston_side}) app.coincident(side, block);
  app.coincident(rod_side, crank_side);
  // With the sides on the block and the shaft in place, the crank can only turn.
  app.coincident(shaft, app.fixed(app.line({}, z)));
  app.coincident(pin, big_end);
  app.coincident(small_end, piston_pin);
  app.coincident(axis, app.fixed(app.line({}, x)));
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  // For a crank angle a the piston is at 2 cos a + √(25 - 4 sin² a). That is 7 here and about 4.58
  // after a quarter turn, but around a = 0 it changes only with the square of a.
  EXPECT_EQ(app.status(piston), HXL3_G_UNDER_DEFINED);
}

// Both slide along the shaft. The pin is as far from the wall as it can be, so it gives way a little at
// first.
TEST(definition, sees_that_a_stretched_pair_can_slide) {
  application app;
  auto *wall = app.fixed(app.plane({2, 0, 0}, x)), *pin = app.point({0.06, 1.98, 1.13}),
       *shaft = app.fixed(app.line({1, 2, 1}, z)), *foot = app.point({0.99, 0.06, -0.04});
  // Together with the distance of 2 from the shaft this puts the foot straight beside the shaft,
  // at y = 0 near where it is drawn.
  app.distance(foot, wall, 1);
  app.distance(pin, foot, std::sqrt(6));
  app.distance(pin, shaft, 1);
  app.distance(foot, shaft, 2);
  // The wall wants the pin at x = 0, the outermost that a distance of 1 from the shaft allows, so
  // y has to be 2. Along z nothing holds it.
  app.distance(pin, wall, 2);
  // Repeats the distance with its ends exchanged. From (0, 2) to (1, 0) it leaves a step of 1
  // along z, so pin and foot slide together.
  app.distance(foot, pin, std::sqrt(6));
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(pin), HXL3_G_UNDER_DEFINED);
  EXPECT_EQ(app.status(foot), HXL3_G_UNDER_DEFINED);
}

// Its corner hangs on a long rope, and goes round in a small circle on the floor.
TEST(definition, sees_what_can_only_move_a_little) {
  // The rope is longer than the height of the hook by about radius² / 20: by 0.00002 for 0.02 and
  // by 0.0005 for 0.1. Such a small surplus must not pass for none.
  for (double radius : {0.02, 0.1}) {
    application app;
    auto *floor = app.fixed(app.plane({}, z)), *wall = app.fixed(app.plane({}, x)),
         *hook = app.fixed(app.point({0, 0, 10})), *bottom = app.plane({2, 2, 0}, z),
         *side = app.plane({3, 2, 2}, x), *corner = app.point({radius, 0, 0});
    app.set({bottom, side, corner});
    app.coincident(bottom, floor);
    // With the bottom on the floor this takes the last turn. The body can slide in two directions,
    // and the rope leaves a circle of them.
    app.parallel(side, wall);
    app.distance(corner, hook, std::hypot(10, radius));
    app.evaluate();
    ASSERT_TRUE(app.satisfied());
    // A plane that slides within itself stays the same plane, so the bottom is held although its
    // body moves. The side is not: its x changes as the corner goes round.
    EXPECT_EQ(app.status(bottom), HXL3_G_WELL_DEFINED);
    EXPECT_EQ(app.status(side), HXL3_G_UNDER_DEFINED);
    EXPECT_EQ(app.status(corner), HXL3_G_UNDER_DEFINED);
  }
}

// It slides along its edge, which is nearly the same as along the wall.
TEST(definition, sees_that_a_wall_turns_with_a_block_that_slides_along_it) {
  application app;
  auto *floor = app.fixed(app.plane({1, 2, 2}, z)), *wall = app.plane({2.04, 0.99, 1.9}, {0.001, 1, 0.002}),
       *edge = app.line({0.06, 0.987, 1}, z), *corner = app.point({1.06, 0.9869, 0.01});
  app.set({edge, corner});
  for (geometry* on_wall : {edge, corner}) app.coincident(on_wall, wall);
  // Neither adds anything. An edge that lies in the wall is across its normal already, and with
  // the edge upright the wall is upright too.
  for (geometry* upright : {edge, wall}) app.perpendicular(wall, upright == edge ? edge : floor);
  // Directions are compared, and that of a plane is its normal, so this makes the edge stand
  // upright on the floor.
  app.parallel(edge, floor);
  // Sets the height. The block can still shift in two directions and turn about its edge, and the
  // wall has to go with it.
  app.distance(corner, floor, 2);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(wall), HXL3_G_UNDER_DEFINED);
}

TEST(definition, of_a_mirrored_circle_includes_its_radius) {
  application app;
  auto *mirror = app.fixed(app.plane({}, x)), *held = app.fixed(app.circle({-3, 1, 1}, z, 2)),
       *image = app.circle({3.2, 1, 1}, z, 3);
  // The image belongs at (3, 1, 1) with a radius of 2, but is drawn a little off and with 3. The
  // symmetry has to change its size too.
  app.symmetric(held, image, mirror);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(image), HXL3_G_WELL_DEFINED);
  int freedoms = 0, taken = 0, as_one_body = 0;
  HXL3_constraint_balance(app.system(), &freedoms, &taken, &as_one_body);
  // If the radius were not counted as taken, one freedom would be left over here.
  EXPECT_EQ(freedoms, taken);
}

// Under a ball that stands on the floor is only one place where another one touches both from below. What is
// counted agrees with what is told.
TEST(definition, of_a_ball_that_has_one_place_is_not_left_open) {
  for (int i = 0; i < 30; ++i) {
    application app;
    // From 0.4 to 1.85, so the ball is smaller than the upper one at first and larger later. The
    // start goes round and down with i.
    const double radius = 0.4 + 0.05 * i;
    auto *top = app.fixed(app.sphere({}, 1)), *floor = app.fixed(app.plane(-z, z)),
         *ball = app.sphere({4 * std::sin(i), 4 * std::cos(3 * i), -1.5 - 0.1 * i}, radius);
    app.radius(ball, radius);
    app.tangent(ball, top);
    // Below the floor at z = -1 the centre is at -1 - radius, and it has to be 1 + radius from the
    // origin. That leaves x = y = 0, where both contacts are the same point.
    app.tangent(ball, floor);
    app.evaluate();
    ASSERT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(ball), HXL3_G_WELL_DEFINED) << i;
    int freedoms = 0, taken = 0, as_one_body = 0;
    HXL3_constraint_balance(app.system(), &freedoms, &taken, &as_one_body);
    EXPECT_EQ(freedoms, taken) << i;
  }
}

TEST(definition, stays_when_only_values_change) {
  application app;
  auto *held = app.point({1, 1, 3}), *loose = app.point({5, 5, 5});
  dimension* height = nullptr;
  for (const vec& at : {4 * x, 4 * y, vec{}})
    height = app.distance(held, app.fixed(app.point(at)), length(held->at - at));
  app.distance(loose, held, 3);
  app.evaluate();
  // After the loop, height is the distance from the origin, about 3.32 so far. With 4 the point
  // moves to about (1.63, 1.63, 3.27), still held by three distances.
  height->value = 4;
  EXPECT_EQ(app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_EQ(app.status(held), HXL3_G_WELL_DEFINED);
  EXPECT_EQ(app.status(loose), HXL3_G_UNDER_DEFINED);
}

TEST(verdict, on_what_holds_is_solved_although_it_is_said_twice) {
  application app;
  auto *left = app.fixed(app.point(x)), *right = app.fixed(app.point(-x)), *mirror = app.plane(0.1 * x, x);
  auto* symmetry = app.symmetric(left, right, mirror);
  // With the mirror halfway at x = 0 both distances are right. They repeat what the symmetry says
  // already, and must not be blamed for it.
  for (int i = 0; i < 2; ++i) app.distance(left, mirror, 1);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(symmetry), HXL3_D_SOLVED);
  EXPECT_EQ(app.status(mirror), HXL3_G_WELL_DEFINED);
  // The question is only handed to the check and isn't added to the model. Point and mirror both
  // have their one place, so there is nothing that could yield to a distance of 2.
  dimension asked{.first = {left}, .second = {mirror}, .value = 2};
  EXPECT_EQ(HXL3_check(app.system(), &asked, app.node(left), app.node(mirror)), HXL3_CHECK_NOT_POSSIBLE);
}

// The block has its place by its edge and face already.
TEST(verdict, on_a_symmetry_that_others_imply_is_solved) {
  application app;
  auto *edge = app.line({1, 1, 0}, x), *face = app.plane({2, 0, 2}, {0.6, 0, 0.8}),
       *edge_on_it = app.line({1, 1, 0}, x), *face_on_it = app.plane({2, 0, 2}, {0.6, 0, 0.8}),
       *mirror = app.plane({1, 1, 1}, y);
  // The whole block is turned by the same motion, so it keeps its shape and has to be brought back
  // as one.
  for (geometry* member : {edge, face, mirror}) member->move(motion::rotation({1, 1, 1}, {1, 2, 3}, 0.05));
  app.fixed(app.set({edge_on_it, face_on_it}));
  auto* block = app.set({edge, face, mirror});
  app.coincident(edge, edge_on_it);
  app.coincident(face, face_on_it);
  // In the block the edge lies in the mirror plane. Once the edge is on its counterpart, it is its
  // own image, and the symmetry holds without taking a freedom.
  auto* symmetry = app.symmetric(edge_on_it, edge, mirror);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(symmetry), HXL3_D_SOLVED);
  for (geometry* part : {block, edge, mirror}) EXPECT_EQ(app.status(part), HXL3_G_WELL_DEFINED);
}

TEST(definition, of_a_member_is_not_that_of_its_set_which_turns_about_it) {
  application app;
  const vec along = unit({0.42, -0.79, 0.45}), image = unit({-0.42, -0.79, 0.45});
  auto *mirror = app.fixed(app.plane({}, x)), *held = app.fixed(app.cylinder({1, 2, 0}, along, 1)),
       *shaft = app.cylinder({-1.03, 2.02, 0.01}, image, 1);
  auto* body = app.set({shaft});
  // A point beside the axis belongs to the body too. It goes round when the body turns, while the
  // shaft stays the same cylinder.
  app.move_to_set(app.point({3, 3, 3}), body);
  // An angle of about 50 degrees, which the symmetry implies as well. Said twice before it, it
  // must not leave the direction of the shaft in doubt.
  for (int i = 0; i < 2; ++i) app.angle(shaft, held, std::acos(dot(along, image)));
  app.symmetric(held, shaft, mirror);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(shaft), HXL3_G_WELL_DEFINED);
  EXPECT_EQ(app.status(body), HXL3_G_UNDER_DEFINED);
}

TEST(check, tells_which_dimensions_are_still_free) {
  application app;
  auto *anchor = app.fixed(app.point({})), *held = app.point({1, 2, 3}), *loose = app.point({5, 5, 5});
  app.coincident(held, app.fixed(app.point({1, 2, 3})));
  // Builds a dimension just for the question. The model stays as it was evaluated, so the answers
  // below don't influence each other.
  const auto check = [&](HXL3_d_type type, geometry* a, geometry* b) {
    dimension asked{.type = type, .first = {a}, .second = {b}};
    return HXL3_check(app.system(), &asked, app.node(a), app.node(b));
  };
  app.evaluate();
  EXPECT_EQ(check(HXL3_DISTANCE, held, loose), HXL3_CHECK_POSSIBLE);
  EXPECT_EQ(check(HXL3_DISTANCE, loose, anchor), HXL3_CHECK_POSSIBLE);
  // Both ends have their place, so a distance between them has nothing to decide. With loose at
  // one end it does.
  EXPECT_EQ(check(HXL3_DISTANCE, held, anchor), HXL3_CHECK_NOT_POSSIBLE);
  EXPECT_EQ(check(HXL3_COINCIDENT, held, loose), HXL3_CHECK_UNKNOWN) << "it takes three freedoms";
  // The answers rest on the evaluation, and with it taken back there is none to give.
  app.undo(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(check(HXL3_DISTANCE, held, loose), HXL3_CHECK_NOT_EVALUATED);
}

// --- What is told of a contradiction ---

bool is_blamed(HXL3_d_node_status status) {
  return status >= HXL3_D_OVER_DEFINED && status <= HXL3_D_NOT_CONSISTENT_UNKNOWN;
}

// Three free points and nine distances that hold them. Answers the one between the first two.
dimension* draw_frame(application& app) {
  geometry* feet[] = {app.point({0, 0, 0}), app.point({10, 0, 0}), app.point({5, 9, 0})};
  geometry* heads[] = {app.point({2, 2, 5}), app.point({8, 2, 5}), app.point({5, 6, 6})};
  dimension* top = nullptr;
  for (int i = 0; i < 3; ++i) {
    app.fixed(feet[i]);
    const int next = (i + 1) % 3;
    for (geometry* other : {feet[i], feet[next], heads[next]}) {
      auto* bar = app.distance(heads[i], other, length(heads[i]->at - other->at));
      if (i == 0 && other == heads[next]) top = bar;
    }
  }
  return top;
}

// A body on six rods. Answers one of them.
dimension* draw_platform(application& app) {
  const vec feet[] = {{1, 1, -3}, {3, -5, 2}, {-4, 0, -4}, {-5, -5, 0}, {1, 2, -3}, {4, 5, -3}};
  const vec heads[] = {{2, -2, 1}, {-1, 3, -1}, {3, -1, -3}, {-3, 0, 0}, {1, 2, 0}, {3, 1, -3}};
  geometry* platform = app.set({});
  dimension* rod = nullptr;
  for (int i = 0; i < 6; ++i) {
    auto* head = app.point(heads[i]);
    rod = app.distance(app.fixed(app.point(feet[i])), head, length(feet[i] - heads[i]));
    app.move_to_set(head, platform);
  }
  return rod;
}

// Nothing is one too many: only the value doesn't fit.
TEST(verdict, on_an_impossible_value_does_not_depend_on_the_call) {
  for (auto* draw : {draw_frame, draw_platform}) {
    // One is solved first and then changed, the other has the wrong value from the start.
    application changed, drawn_so;
    auto *long_one = draw(changed), *same = draw(drawn_so);
    changed.evaluate();
    // Far out of reach: in the frame the two heads can't be further apart than their legs and the
    // 10 between their feet allow, which is about 21.5.
    long_one->value = same->value = 500;
    changed.re_evaluate();
    // The verdict has to be the same for the change, for an evaluation from scratch and for the
    // model that was drawn so.
    EXPECT_EQ(changed.status(long_one), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
    changed.evaluate();
    EXPECT_EQ(changed.status(long_one), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
    drawn_so.evaluate();
    EXPECT_EQ(drawn_so.status(same), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
  }
}

TEST(verdict, on_a_contradiction_spares_what_takes_no_part_in_it) {
  application app;
  auto *ground = app.fixed(app.line({}, {1, 2, 3})), *a = app.line({1, 0, 0}, {3, 1, -1}),
       *b = app.line({0, 1, 0}, {3, 1, 1}), *c = app.line({0, 0, 1}, {2, 1, -2});
  // Any one direction across the ground satisfies these three, whether or not the lines are
  // parallel.
  dimension* const innocent[] = {app.perpendicular(ground, a), app.perpendicular(ground, b),
                                 app.perpendicular(ground, c)};
  // If a is parallel to b and b to c, then c is parallel to a and can't be across it. Without any
  // one of the three the others could hold.
  dimension* const guilty[] = {app.parallel(a, b), app.parallel(b, c), app.perpendicular(c, a)};
  app.evaluate();
  for (dimension* each : innocent) EXPECT_FALSE(is_blamed(app.status(each)));
  for (dimension* each : guilty) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
}

// The lid can't lean against the axis of its body. A ring on that axis has nothing to do with it, nor has
// what holds the body.
TEST(verdict, on_a_contradiction_spares_what_holds_the_body) {
  for (const bool has_ring : {false, true}) {
    application app;
    // The normal of the face leans by acos(2 / √5), about 0.46, against the axis, and the two are
    // in one body.
    auto *axis = app.line({}, z), *face = app.plane({0, 0, 2}, unit({1, 0, 2}));
    app.set({axis, face});
    auto* lid = app.plane({1, 1, 1.5}, face->along);
    auto* held =
        app.angle(axis, app.fixed(app.plane({5, 0, 0}, unit({1, 1, 1}))), std::acos(1 / std::sqrt(3)));
    app.coincident(lid, face);
    // The lid has to lie on the face, so it has that 0.46 as well and can't have 0.5.
    auto* lean = app.angle(lid, axis, 0.5);
    if (has_ring) app.concentric(app.circle({0, 0, 1}, z, 1), axis);
    app.evaluate();
    EXPECT_TRUE(app.satisfied(held));
    EXPECT_EQ(app.status(held), HXL3_D_SOLVED) << has_ring;
    EXPECT_NE(app.status(lean), HXL3_D_SOLVED);
  }
}

// Boxes on a floor, each drawn askew, and one height too many. All but that can hold, so the boxes stand
// where they belong, and nothing is blamed but what adds up to another height.
TEST(verdict, on_a_wrong_height_blames_only_what_lies_between) {
  // Whether the wrong height is rigid or not may not change who is blamed.
  for (const HXL3_d_rigidity rigidity : {HXL3_DIMENSION_NON_RIGID, HXL3_DIMENSION_RIGID}) {
    application app;
    const geometry* const floor =
        app.fixed(app.set({app.plane({}, z), app.plane({}, {1, 0, 0}), app.plane({}, {0, 1, 0})}));
    std::vector<dimension*> places, heights;
    // Starts with the floor, so tops[i] is what box i stands on and tops[i + 1] is its own top.
    std::vector<geometry*> tops{floor->members[0]};
    for (int i = 0; i < 5; ++i) {
      // Each box is tilted about another axis and drawn 11 above the last one, although it is 10
      // high, so no mate holds as drawn.
      const motion off =
          motion::translation({3, -2, 11. * i}) * motion::rotation({}, unit({1, 2, i - 2.}), 0.2);
      geometry *bottom = app.plane({}, -z), *top = app.plane({0, 0, 10}, z), *left = app.plane({}, {1, 0, 0}),
               *front = app.plane({}, {0, 1, 0});
      // The set is made first and then all its faces get the same motion, which leaves the box in
      // shape.
      for (geometry* face : app.set({bottom, top, left, front})->members) face->move(off);
      heights.push_back(app.coincident(tops.back(), bottom));
      for (int side : {1, 2})
        places.push_back(app.distance(floor->members[side], side == 1 ? left : front, 4 + i));
      tops.push_back(top);
    }
    // From the top of the second box to that of the fifth are three boxes, so it is 30 and can't
    // be 37.
    heights.push_back(app.distance(tops[2], tops[5], 37));
    heights.back()->rigidity = rigidity;
    app.evaluate();
    for (dimension* each : places) {
      EXPECT_TRUE(app.satisfied(each));
      EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
    }
    for (int i = 0; i < std::ssize(heights); ++i) {
      // The first two mates are below the second top and have no part in it. Blamed are the three
      // above it and the wrong height itself, which alone isn't satisfied.
      EXPECT_EQ(is_blamed(app.status(heights[i])), i >= 2);
      EXPECT_EQ(bool(app.satisfied(heights[i])), i < 5);
    }
  }
}

// Posts on a floor, tied and braced at their tops. What pulls beside the wrong length is nearly everything.
TEST(verdict, on_a_wrong_length_in_a_scaffold_blames_only_a_few) {
  // With sides and alignments chosen there are fewer solutions to try, but the blame has to stay
  // as narrow without them.
  for (const bool are_sides_chosen : {true, false}) {
    application app;
    geometry *const floor = app.fixed(app.plane({}, z)), *const walls[] = {app.fixed(app.plane({}, x)),
                                                                           app.fixed(app.plane({}, y))};
    std::vector<geometry*> feet, tops, ends;
    std::vector<dimension*> mates;
    // A tie is a body of two points of its own, mated to the points it joins. Its length is fixed
    // by the set and not by a distance that could be blamed.
    const auto tie = [&](geometry* from, geometry* to) {
      for (geometry* each : {from, to}) {
        ends.push_back(app.point(each->at));
        mates.push_back(app.coincident(ends.back(), each));
      }
      app.set({*(ends.end() - 2), ends.back()});
    };
    for (int i = 0; i < 6; ++i) {
      // Two rows of three posts, 3 apart along x and 2 along y: i = 3 stands at (3, 2, 0).
      const vec at{3.0 * (i / 2), 2.0 * (i % 2), 0};
      feet.push_back(app.point(at));
      tops.push_back(app.point(at + 3 * z));
      geometry *sole = app.plane(at, -z), *axis = app.line(at, z);
      app.set({feet[i], tops[i], sole, axis});
      mates.push_back(app.coincident(sole, floor));
      if (are_sides_chosen) mates.back()->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
      for (geometry* wall : walls) {
        mates.push_back(app.distance(axis, wall, dot(at, wall->along)));
        if (are_sides_chosen) mates.back()->on_side(wall, HXL3_HALF_SPACE_POSITIVE);
      }
      if (i % 2 == 1) tie(tops[i - 1], tops[i]);
      // The first two posts have none before them in their row to be tied to.
      if (i < 2) continue;
      tie(tops[i - 2], tops[i]);
      tie(feet[i - 2], tops[i]);
    }
    geometry* const end = ends[9];  // of the tie between the second and the fourth post
    ASSERT_EQ(end->at, tops[3]->at);
    // The end is at (3, 2, 3) and the foot at (6, 0, 0), √22 or about 4.69 apart, so it asks for
    // 7.69.
    dimension* const wrong = app.distance(end, feet[4], length(end->at - feet[4]->at) + 3);
    app.evaluate();
    EXPECT_TRUE(is_blamed(app.status(wrong)));
    // There are 40 mates: three for each of the six posts and two for each of the eleven ties. The
    // limit leaves most of them without blame.
    EXPECT_LT(std::ranges::count_if(mates, [&](dimension* each) { return is_blamed(app.status(each)); }), 12);
  }
}

// Beside a contradiction, directions may have been inferred from it. Then the finger would be told that it
// can't stand on its side of the palm, and fly off.
TEST(verdict, on_a_wrong_distance_leaves_a_robot_where_it_is) {
  struct joint {
    vec at, along;
  };
  // The joints from the base to the wrist. The first six carry the links, and the seventh is where
  // the palm is put on.
  const joint joints[] = {{{0, 0, 4}, z},   {{0, 0, 10}, y},  {{0, 0, 30}, y}, {{6, 0, 30}, x},
                          {{20, 0, 30}, y}, {{26, 0, 30}, x}, {{28, 0, 30}, x}};
  application app;
  std::vector<dimension*> mates;
  const auto lay = [&](geometry* face, geometry* on) {
    mates.push_back(app.coincident(face, on)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN));
  };
  const auto keep = [&](geometry* face, geometry* from, double value, HXL3_alignment how,
                        HXL3_half_space side) {
    // The side is that of the face being placed, not of the one it is measured from.
    mates.push_back(app.distance(face, from, value)->aligned(how)->on_side(face, side));
  };
  geometry *const floor = app.plane({0, 0, 4}, z), *const back = app.plane({-5, 0, 0}, -x),
                  *const side = app.plane({0, -5, 0}, -y);
  // These two pass from link to link: each turn of the loop mates the new link to them and then
  // replaces them by its own far end.
  geometry *axis = app.line(joints[0].at, z), *face = app.plane(joints[0].at, z), *shoulder = nullptr;
  app.fixed(app.set({floor, back, side, axis, face}));
  for (int i = 0; i < 6; ++i) {
    const auto& [at, along] = joints[i];
    geometry *const hole = app.line(at, along), *const bottom = app.plane(at, -along);
    // Bottoms look against the joint, so they meet the face before them with opposite normals.
    // Hole and axis on one line then leave the link a single turn.
    mates.push_back(app.coincident(axis, hole)->aligned());
    lay(bottom, face);
    axis = app.line(joints[i + 1].at, joints[i + 1].along);
    face = app.plane(joints[i + 1].at, joints[i + 1].along);
    if (i == 0) shoulder = axis;
    app.set({hole, bottom, axis, face});
  }
  // The palm holds a work-piece, and has a finger.
  geometry *const palm_back = app.plane({28, 0, 30}, -x), *const palm_front = app.plane({30, 0, 30}, x),
                  *const palm_side = app.plane({29, 2, 30}, y), *const palm_top = app.plane({29, 0, 32}, z),
                  *const palm_axis = app.line({28, 0, 30}, x), *const tip = app.point({33, 0, 30});
  app.set({palm_back, palm_front, palm_side, palm_top, palm_axis, tip});
  lay(palm_back, face);
  mates.push_back(app.coincident(palm_axis, axis)->aligned());
  geometry *const finger_back = app.plane({30, 1, 30}, -x), *const finger_side = app.plane({32, 0.7, 30}, -y),
                  *const finger_top = app.plane({32, 1, 31}, z);
  app.set({finger_back, finger_side, finger_top});
  lay(finger_back, palm_front);
  keep(finger_top, palm_top, 1, HXL3_ALIGNMENT_ALIGN, HXL3_HALF_SPACE_POSITIVE);
  keep(finger_side, palm_side, 1.3, HXL3_ALIGNMENT_ANTI_ALIGN, HXL3_HALF_SPACE_NEGATIVE);
  geometry *const work_bottom = app.plane({34, 0, 28}, -z), *const work_back = app.plane({33, 0, 30}, -x),
                  *const work_side = app.plane({34, -0.7, 30}, -y), *const spot = app.point({33, 0, 30});
  app.set({work_bottom, work_back, work_side, spot});
  keep(work_bottom, floor, 24, HXL3_ALIGNMENT_ANTI_ALIGN, HXL3_HALF_SPACE_POSITIVE);
  keep(work_back, back, 38, HXL3_ALIGNMENT_ALIGN, HXL3_HALF_SPACE_POSITIVE);
  keep(work_side, side, 4.3, HXL3_ALIGNMENT_ALIGN, HXL3_HALF_SPACE_POSITIVE);
  mates.push_back(app.coincident(tip, spot));
  mates.push_back(app.parallel(palm_front, work_back)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN));
  app.evaluate();
  // All of it holds before the wrong distance is added, so whatever fails below is due to that.
  ASSERT_TRUE(app.satisfied());
  // As drawn, this axis runs along y, straight through the side of the palm. It is left out of
  // mates, because nobody expects it to hold.
  app.distance(shoulder, palm_side, 6.4);
  app.evaluate();
  // Satisfied is asked for and not solved: what is blamed may still be where it belongs.
  for (dimension* each : mates) EXPECT_TRUE(app.satisfied(each));
}

// --- The balance of freedoms ---

struct balance {
  int freedoms = 0, taken = 0, as_one_body = 0;

  // Evaluates anew whenever one is made, so a test can change the model between two of them. It
  // uses EXPECT because a constructor can't contain an ASSERT, which returns a value of type void.
  explicit balance(application& app) {
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(HXL3_constraint_balance(app.system(), &freedoms, &taken, &as_one_body), HXL3_CONSBAL_COMPLETED);
  }
};

TEST(constraint_balance, counts_what_faces_say_together) {
  application app;
  auto *floor = app.plane({}, z), *wall = app.plane(x, {3, 0, 4}), *foot = app.plane({}, z),
       *side = app.plane(x, {3, 0, 4});
  for (geometry* member : {foot, side}) member->move(motion::rotation({1, 1, 1}, {1, 1, -1}, 2));
  app.fixed(app.set({floor, wall}));
  app.set({foot, side});
  app.coincident(foot, floor);
  app.parallel(side, wall);
  // The foot on the floor takes three freedoms and a parallel alone takes two. But foot and side
  // have the same angle between them as floor and wall, so just the turn about z is added.
  EXPECT_EQ(balance(app).taken, 4);
}

TEST(constraint_balance, counts_once_what_several_say) {
  application app;
  auto *post = app.fixed(app.line({0, 1, 2}, z)), *face = app.plane({1.07, 0.949, 1.98}, {1, 0.01, -0.00508}),
       *beam = app.fixed(app.line({1, 0, 2}, y)), *wall = app.fixed(app.plane({0, 1, 1}, x));
  app.set({face});
  app.perpendicular(post, face);
  app.coincident(beam, face);
  app.distance(face, wall, 1);
  app.parallel(wall, face);
  app.perpendicular(beam, face);
  // The distance from the wall and the parallel hold the plane at x = 1 by themselves. The other
  // three say parts of the same, and the body keeps its slides and its turn within that plane.
  EXPECT_EQ(balance(app).taken, 3);
}

// A slender triangle, which the distances hardly hold.
TEST(constraint_balance, counts_a_repeated_distance_once) {
  application app;
  auto *a = app.point({0.942, 2.807, -1.656}), *b = app.point({0.995, 3.476, -1.782});
  auto* held = app.fixed(app.point({1.176, 3.567, -1.956}));
  auto *far = app.point({-3.790, 0.899, 3.989}), *near = app.point({0.905, 3.545, -1.579});
  app.coincident(b, a);
  app.coincident(held, b);
  app.distance(far, a, 7.9);
  app.distance(far, near, 7.9);
  app.distance(held, near, 0.1423);
  // Since a and b end up on held, this is the distance between far and a once more. Counted are
  // three for each coincidence and one for each of the three other distances.
  app.distance(far, held, 7.9);
  EXPECT_EQ(balance(app).taken, 9);
}

// In space it has to lie in the plane of the circle, and can only go round with the point.
TEST(constraint_balance, counts_all_that_a_line_touches_a_circle_by) {
  application app;
  auto *wheel = app.fixed(app.circle({}, unit(vec{1, 2, 3}), 2)), *belt = app.line({1, 1, 1}, x),
       *at = app.point({1, 1, 0});
  app.tangent(belt, wheel);
  for (auto* end : {belt, wheel}) app.coincident(at, end);
  const balance found(app);
  // Within the plane of the circle a tangent has one freedom left, and the point of contact
  // follows from it. The distance to that plane and the tilt against it must have been counted as
  // taken.
  EXPECT_EQ(found.freedoms - found.taken, 1);
}

// The lower ball rolls under the table as the upper one does on it.
TEST(constraint_balance, counts_all_that_one_place_of_contact_holds) {
  application app;
  auto *table = app.fixed(app.plane({}, z)), *upper = app.sphere({0, 0, 2}, 2),
       *lower = app.sphere({0.3, 0.2, -1.1}, 1);
  app.radius(upper, 2);
  app.radius(lower, 1);
  app.tangent(upper, table);
  app.tangent(lower, table);
  // The centres are at z = 2 and z = -1, which is 3 apart already and as much as the radii add up
  // to. So this one contact takes two freedoms and puts the lower ball straight below.
  app.tangent(upper, lower);
  const balance found(app);
  EXPECT_EQ(found.freedoms - found.taken, 2);
}

TEST(constraint_balance, counts_numbers_too) {
  application app;
  auto *a = app.sphere({}, 1), *b = app.sphere({5, 0, 0}, 2);
  app.equal_radius(a, b);
  auto *apart = app.value_of(app.distance(a, b, 5)), *free = app.free_variable(3);
  app.linear({{1, apart}, {-1, free}}, -2);
  const balance found(app);
  // Each ball has its radius beside its three coordinates. The value of the distance and the free
  // number add one each.
  EXPECT_EQ(found.freedoms, 4 + 4 + 1 + 1);
  // One each for the equal radii, the distance and the linear relation.
  EXPECT_EQ(found.taken, 3);
}

TEST(constraint_balance, tells_how_all_can_move_as_one_body) {
  application app;
  auto *a = app.point({}), *b = app.point({5, 0, 0}), *c = app.point({0, 5, 0});
  app.distance(a, b, 5);
  app.distance(a, c, 5);
  // Loose in space, the three move and turn together in all six ways.
  EXPECT_EQ(balance(app).as_one_body, 6);
  app.fixed(a);
  // With a held there are the three turns about it. With b held as well, only the one about the
  // line through both remains, which moves c.
  EXPECT_EQ(balance(app).as_one_body, 3);
  app.fixed(b);
  EXPECT_EQ(balance(app).as_one_body, 1);
}

TEST(constraint_balance, tells_as_much_as_it_is_asked_for) {
  application app;
  app.point({});
  int freedoms = 0;
  // The first round asks before anything has been evaluated. The evaluation at its end is what
  // makes the second one succeed.
  for (const auto expected : {HXL3_CONSBAL_NOT_EVALUATED, HXL3_CONSBAL_COMPLETED}) {
    // Places for numbers that aren't wanted may be null.
    EXPECT_EQ(HXL3_constraint_balance(app.system(), &freedoms, nullptr, nullptr), expected);
    app.evaluate();
  }
  EXPECT_EQ(freedoms, 3);
}

TEST(constraint_balance, takes_nothing_from_a_curve_that_can_bend) {
  application app;
  app.spline({.points = {{}, {2, 3, 0}, {4, 3, 0}, {6, 0, 0}}, .is_flexible = true});
  EXPECT_EQ(balance(app).taken, 0);
}

// The places where the distances end may go round together, which isn't a freedom of the rings.
TEST(constraint_balance, does_not_count_places_on_curves) {
  // Answers the point and its first two derivatives by t, on a circle with a radius of 2.
  const auto ring = [](double t) {
    const vec out{2 * std::cos(t), 2 * std::sin(t), 0};
    return in_memory::curve_point{out, {-out.y, out.x, 0}, -out};
  };
  application app;
  // The range ends at 6.2, just short of 2π, so the rings stay open.
  auto *one = app.curve(ring, {0, 6.2}), *other = app.curve(ring, {0, 6.2});
  for (int i = 0; i < 3; ++i) app.distance(one, other, 0);
  EXPECT_EQ(balance(app).taken, 2);
}

TEST(constraint_balance, counts_what_lies_on_something_tiny) {
  application app;
  // The point is a thousandth from the axis. Measured at that scale, lying on the cone still has
  // to count as one freedom.
  app.coincident(app.fixed(app.cone({}, z, 1e-3, 0.5)), app.point({1e-3, 0, 1e-4}));
  EXPECT_EQ(balance(app).taken, 1);
}

TEST(constraint_balance, is_known_after_the_undo_of_the_first_evaluation) {
  application app;
  app.distance(app.point(4 * x), app.fixed(app.point({})), 5);
  ASSERT_EQ(balance(app).taken, 1);
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  int freedoms = 0, taken = 0, as_one_body = 0;
  // The undo takes the places back but not the counts, unlike a model that was never evaluated.
  EXPECT_EQ(HXL3_constraint_balance(app.system(), &freedoms, &taken, &as_one_body), HXL3_CONSBAL_COMPLETED);
  EXPECT_EQ(taken, 1);
}

TEST(constraint_balance, forgets_what_is_erased) {
  application app;
  auto *a = app.point({}), *b = app.point({5, 0, 0}), *loose = app.point({9, 0, 0});
  app.distance(a, b, 5);
  EXPECT_EQ(balance(app).freedoms, 9);
  // There is no evaluation after this, so the three freedoms of the point have to leave the counts
  // at once.
  app.erase(loose);
  int freedoms = 0, taken = 0, as_one_body = 0;
  EXPECT_EQ(HXL3_constraint_balance(app.system(), &freedoms, &taken, &as_one_body), HXL3_CONSBAL_COMPLETED);
  EXPECT_EQ(freedoms, 6);
  EXPECT_EQ(taken, 1);
}

TEST(constraint_balance, leaves_the_fixed_members_of_a_body_alone) {
  application app;
  // The point is fixed by itself and a member of a body that isn't. Its freedoms must not be
  // subtracted twice, which could bring the sum below zero.
  auto *held = app.fixed(app.point({})), *body = app.set({held, app.point(3 * x)});
  EXPECT_GE(balance(app).freedoms, 0);
  HXL3_freedoms freedoms;
  HXL3_underdefined_dof(app.system(), app.node(body), &freedoms);
  // Asking for the freedoms of the body must leave its fixed member in the model.
  EXPECT_FALSE(held->is_erased);
}

// --- Other solutions ---

struct place {
  HXL3_chirality_status status;
  // Values that are no answer, so it shows if the call leaves them unset.
  int count = -1, number = -1;
};

place place_of(application& app, geometry* g) {
  place found;
  found.status = HXL3_enquire_chirality(app.system(), app.node(g), &found.count, &found.number);
  return found;
}
// Needs an evaluated geometry with more than one place. The new number is told at once, but the
// geometry goes there only with the re-evaluation.
void take_next_place(application& app, geometry* g) {
  int count, number;
  EXPECT_EQ(HXL3_change_chirality(app.system(), app.node(g), &count, &number), HXL3_CHIRALITY_CHANGEABLE);
  EXPECT_EQ(place_of(app, g).number, number);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Hangs it on three posts in the plane z = 0.
geometry* hang(application& app, geometry* point) {
  for (const vec& at : {vec{}, 4 * x, 4 * y})
    app.distance(point, app.fixed(app.point(at)), length(point->at - at));
  return point;
}

TEST(chirality, leads_to_the_mirror_image_and_back) {
  application app;
  auto* point = hang(app, app.point({1, 1, 3}));
  EXPECT_EQ(place_of(app, point).status, HXL3_NOT_EVALUATED);
  app.evaluate();
  const place first = place_of(app, point);
  EXPECT_EQ(first.status, HXL3_CHIRALITY_CHANGEABLE);
  EXPECT_EQ(first.count, 2);
  take_next_place(app, point);
  EXPECT_LT(length(point->at - vec{1, 1, -3}), 1e-7);
  take_next_place(app, point);
  EXPECT_LT(length(point->at - vec{1, 1, 3}), 1e-7);
  EXPECT_EQ(place_of(app, point).number, first.number);

  // Whoever goes on to the next one before an evaluation is back where it was.
  int count, number;
  // With two places, the first call leads to the other number and the second one back to the
  // first, though nothing has moved in between.
  for (int i : {1, 2}) {
    HXL3_change_chirality(app.system(), app.node(point), &count, &number);
    EXPECT_EQ(number == first.number, i == 2);
  }
  app.re_evaluate();
  EXPECT_LT(length(point->at - vec{1, 1, 3}), 1e-7);
}

// Through so many places, each of them once, and back to where it began.
void expect_full_round(application& app, geometry* line, int count) {
  app.evaluate();
  const place first = place_of(app, line);
  ASSERT_EQ(first.count, count);
  std::vector<std::pair<vec, vec>> seen;  // where it is nearest to the origin, and its direction
  for (int i = 0; i <= count; ++i) {
    // The point nearest to the origin is the same whichever point of the line is stored, so a line
    // that slid along itself isn't taken for a new place.
    const vec at = line->at - dot(line->at, line->along) * line->along;
    const auto is_here = [&](const auto& other) {
      return length(other.first - at) < 1e-6 && length(other.second - line->along) < 1e-6;
    };
    // A place not seen before is searched for up to the end, which answers i. After the full round
    // it must be the first one again, so index 0.
    EXPECT_EQ(std::ranges::find_if(seen, is_here) - seen.begin(), i % count);
    // Numbers start at 1 and go on in a circle: with four places and a start at 3 they are 3, 4,
    // 1, 2 and 3 again.
    EXPECT_EQ(place_of(app, line).number, (first.number + i - 1) % count + 1);
    seen.emplace_back(at, line->along);
    take_next_place(app, line);
  }
}

TEST(chirality, tells_each_place_once_in_a_full_round) {
  application app;
  // It can pass the post on either side, and above or below the point.
  auto* bar = app.line({0.24, -1.55, -0.22}, y);
  app.parallel(bar, app.fixed(app.line(3 * x, -y)));
  app.distance(bar, app.fixed(app.line(0.36 * x, z)), 0.12);
  // The post allows x = 0.24 or 0.48. For 0.24 the point is 2.90 above or below, at z = -0.23 or
  // 5.57, and likewise for the other, which makes four.
  app.distance(bar, app.fixed(app.point({0.68, 1, 2.67})), 2.93);
  expect_full_round(app, bar, 4);

  // It has two ways to touch both posts, and either runs above or below the beam.
  auto* tangent = app.line({-1.55, -1.05, 1.41}, x);
  app.perpendicular(tangent, app.fixed(app.plane({}, z)));
  app.distance(tangent, app.fixed(app.line({2.53, -0.79, 0}, z)), 0.26);
  // From above, the posts are 2.98 apart, less than 0.26 + 2.94. The circles round them overlap,
  // so they have two common tangents and not four.
  app.distance(tangent, app.fixed(app.line({1.23, 1.89, 0}, z)), 2.94);
  app.distance(tangent, app.fixed(app.line({1.26, -1.85, -2.94}, unit({-0.14, -0.83, 0.54}))), 4.08);
  expect_full_round(app, tangent, 4);
}

TEST(chirality, is_that_of_the_direction_of_what_only_angles_hold) {
  application app;
  auto *post = app.fixed(app.line({}, z)), *floor = app.fixed(app.plane({}, z)), *roof = app.plane(9 * z, z);
  app.parallel(roof, floor);  // it can rise
  auto* bar = app.line({1, 2, 3}, unit({1, 1, 1}));
  app.angle(bar, app.fixed(app.line({}, x)), 1);
  // Its direction is (cos 1, ±sin 1, 0). Where it lies is open, but these two directions are still
  // places to choose from.
  app.perpendicular(bar, post);
  expect_full_round(app, bar, 2);
  auto* strut = app.line({4, 5, 6}, unit({1, 1, 1}));
  app.angle(strut, roof, 0.5);
  // An angle of 0.5 to z and one of 1.2 to x leave y = ±0.31. The roof can rise, but its direction
  // is held, and that is all an angle needs.
  app.angle(strut, app.fixed(app.line({}, x)), 1.2);
  expect_full_round(app, strut, 2);
}

TEST(chirality, leads_several_at_once_and_beside_a_contradiction) {
  application app;
  auto *one = hang(app, app.point({1, 1, 3})), *other = hang(app, app.point({2, 1, 1}));
  auto *torn = app.point(9 * x), *post = app.fixed(app.point(9 * y));
  // It can't be at 1 and at 2 from the same post. This contradiction stands beside the two points
  // and must not keep them from changing.
  for (double value : {1.0, 2.0}) app.distance(torn, post, value);
  app.evaluate();
  int count, number;
  // Both changes are asked for before a single re-evaluation carries them out.
  for (geometry* point : {one, other}) HXL3_change_chirality(app.system(), app.node(point), &count, &number);
  app.re_evaluate();
  EXPECT_LT(length(one->at - vec{1, 1, -3}), 1e-7);
  EXPECT_LT(length(other->at - vec{2, 1, -1}), 1e-7);
}

// One point hangs on the lamp and two posts, the other on the lamp, a post and a wall.
TEST(chirality, leaves_points_on_their_sides_that_follow) {
  application app;
  auto *lamp = hang(app, app.point({1, 1, 3})), *one = app.point({5, 3, 4}), *other = app.point({6, 1, 1}),
       *wall = app.fixed(app.plane({}, y));
  geometry* const posts[] = {app.fixed(app.point({7, 1, 1})), app.fixed(app.point({6, 5, 1})),
                             app.fixed(app.point({-3, -4, 3}))};
  for (auto* on : {lamp, posts[0], posts[1]}) app.distance(one, on, length(one->at - on->at));
  for (auto* on : {lamp, posts[2]}) app.distance(other, on, length(other->at - on->at));
  app.distance(other, wall, 1);
  app.evaluate();
  // Copies, since the points move below.
  const vec home[] = {one->at, other->at};
  // Tells for each point on which side it is: one against the plane through the lamp and its two
  // posts, the other against the upright plane through the lamp and its post along y, and against
  // the wall.
  const auto sides = [&] {
    const auto spans = [lamp](const vec& a, const vec& b, const geometry* point) {
      return dot(cross(a, b), point->at - lamp->at) > 0;
    };
    return std::array{spans(posts[0]->at - lamp->at, posts[1]->at - lamp->at, one),
                      spans(posts[2]->at - lamp->at, y, other), other->at.y > 0};
  };
  const auto before = sides();
  take_next_place(app, lamp);
  // Both have to move noticeably, as otherwise it would prove nothing that they kept their sides.
  EXPECT_GT(length(one->at - home[0]), 1);
  EXPECT_GT(length(other->at - home[1]), 1);
  EXPECT_EQ(sides(), before);
  take_next_place(app, lamp);
  EXPECT_LT(length(one->at - home[0]) + length(other->at - home[1]), 1e-6);
}

// On the side where it is drawn there is no place, so it is found by a search.
TEST(chirality, is_that_of_the_place_where_a_point_ended) {
  application app;
  auto* point = app.point({-0.109, 3.461, -0.886});
  auto* near =
      app.distance(point, app.fixed(app.plane({-2.091, 0.428, -2.718}, unit({0.583, -0.235, -0.778}))), 5.81);
  app.distance(point, app.fixed(app.plane({-1.148, -3.013, 2.29}, unit({-0.045, -0.875, -0.482}))), 5.164);
  app.distance(point, app.fixed(app.line({-3.431, 0.874, -1.155}, unit({0.342, -0.656, 0.673}))), 1.945);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  const vec found = point->at;
  // So small a change can move the point only a little. If it went by the side where it was drawn,
  // it could end in a different place, far from found.
  near->value += 1e-4;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(point->at - found), 0.1);
}

TEST(chirality, is_known_after_a_light_evaluation) {
  application app;
  auto *point = hang(app, app.point({1, 1, 3})), *next = app.point({1, 2, 5});
  dimension* bar = app.distance(next, point, length(next->at - point->at));
  for (const vec& at : {5 * x, 5 * y}) app.distance(next, app.fixed(app.point(at)), length(next->at - at));
  app.evaluate();
  // Only a value changes here, and next has to be placed again. Its other place must be known
  // afterwards as after a full evaluation.
  bar->value += 0.1;
  app.re_evaluate();
  EXPECT_EQ(place_of(app, next).status, HXL3_CHIRALITY_CHANGEABLE);
}

// It is asked twice to lie across the post, and can circle the point.
TEST(chirality, is_none_of_what_can_still_move) {
  application app;
  auto* bar = app.line(2 * y, x);
  app.parallel(bar, app.fixed(app.line(9 * z, x)));
  // A bar along x is across z already, so this takes no freedom. Counted as one, it would make the
  // bar look held with a choice of places.
  app.perpendicular(bar, app.fixed(app.line(7 * y, z)));
  app.distance(bar, app.fixed(app.point({})), 2);
  app.evaluate();
  EXPECT_EQ(place_of(app, bar).status, HXL3_CHIRALITY_NOT_CHANGEABLE);
}

TEST(chirality, is_none_of_a_bead_at_the_end_of_its_wire) {
  application app;
  auto* bead = app.point({4, 1, 0});
  // The bead is drawn at x = 4, and the wire ends at a parameter of 2.
  app.coincident(bead, app.fixed(app.curve(in_memory::along_x, {0, 2})));
  app.evaluate();
  EXPECT_EQ(place_of(app, bead).status, HXL3_CHIRALITY_NOT_CHANGEABLE);
}

TEST(chirality, is_none_of_a_body) {
  application app;
  geometry *below = app.plane(z, -z), *behind = app.plane(y, -y), *beside = app.plane(x, -x);
  geometry* block = app.set({below, behind, beside});
  // Each face lies against a plane with the opposite normal. The three together leave the block no
  // freedom, but a body isn't offered other places.
  for (geometry* face : {below, behind, beside}) app.coincident(face, app.fixed(app.plane({}, -face->along)));
  app.evaluate();
  EXPECT_EQ(place_of(app, block).status, HXL3_CHIRALITY_NOT_CHANGEABLE);
}

TEST(chirality, is_none_of_a_mirror_image) {
  application app;
  geometry *mirror = app.fixed(app.plane({}, x)), *image = app.point({-1, 2.5, 3.5});
  // The mirror gives the image a single place, at (-1, 2, 3), so there is none to change to.
  app.symmetric(app.fixed(app.point({1, 2, 3})), image, mirror);
  app.evaluate();
  EXPECT_EQ(place_of(app, image).status, HXL3_CHIRALITY_NOT_CHANGEABLE);
}

TEST(chirality, is_left_alone_where_the_neighbours_can_move) {
  application app;
  auto* point = app.point({1, 1, 3});
  // The same three distances as in hang, but to points that aren't fixed. The neighbours can go
  // over to the other side as well as the point can.
  for (const vec& at : {vec{}, 4 * x, 4 * y}) app.distance(point, app.point(at), length(point->at - at));
  app.evaluate();
  const place found = place_of(app, point);
  EXPECT_EQ(found.status, HXL3_CHIRALITY_NOT_CHANGEABLE);
  EXPECT_EQ(found.count, 1);

  auto *rail = app.line({0, 0, 9}, x), *first = app.point({1, 0, 9}), *second = app.point({5, 0, 9});
  // The rail is free too. The beads could change their order on it, but neither has a place of its
  // own that could be exchanged.
  for (geometry* bead : {first, second}) app.coincident(bead, rail);
  app.distance(first, second, 4);
  app.evaluate();
  for (geometry* bead : {first, second}) {
    EXPECT_EQ(place_of(app, bead).status, HXL3_CHIRALITY_NOT_CHANGEABLE);
    int count, number;
    EXPECT_EQ(HXL3_change_chirality(app.system(), app.node(bead), &count, &number),
              HXL3_CHIRALITY_NOT_CHANGEABLE);
  }
}

TEST(chirality, is_that_of_the_place_where_the_neighbours_can_follow) {
  application app;
  auto *point = hang(app, app.point({1, 1, 3})), *next = app.point({1, 2, 5});
  app.distance(next, point, length(next->at - point->at));
  // From the other place of point, at z = -3, this post is about 11 away, and the two distances of
  // next reach only √5 + 3, about 5.24.
  app.distance(next, app.fixed(app.point({1, 2, 8})), 3);
  app.evaluate();
  const int number = place_of(app, point).number;
  take_next_place(app, point);
  // The change is accepted, but next couldn't follow, so the re-evaluation finds the old place
  // again and tells its old number.
  EXPECT_LT(length(point->at - vec{1, 1, 3}), 1e-7);
  EXPECT_EQ(place_of(app, point).number, number);
}

}  // namespace
