/*
 * Drags parts of small mechanisms step by step and checks where they come to rest. A test builds
 * bodies and constraints through host and mostly solves once, so that the drag starts from a
 * solved assembly. Then drag() applies a motion per step, or drag_to_ray() leads the held part to
 * a line of sight, until end_drag() closes the drag. The expected places are what the hand asks
 * for, less what the constraints hold back, and parts with freedom to spare mustn't spin, flip or
 * slide without need. Two tests drive the dragging functions of the engine directly.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "host/host.h"

namespace {

// A box that may slide and rotate on a table.
struct sliding_box : host {
  // These members are made in the order of declaration, before the body of the constructor runs,
  // so a feature has to stand below the body it belongs to. The corner lies 1 above the table top,
  // and its z stays 2 while the box slides or rotates; the expected places below rely on that.
  object* table = body();
  object* top = plane(table, {0, 0, 1}, {0, 0, 1});
  object* box = body();
  object* bottom = plane(box, {3, 4, 1}, {0, 0, -1});
  object* corner = point(box, {3, 4, 2});

  sliding_box() {
    fix(table);
    coincide(top, bottom);
    // An EXPECT macro may stand in a constructor. The ASSERT macros can't, as they return from the
    // function.
    EXPECT_TRUE(solve());
  }
  double distance_from(const vec& place) const { return length(corner->at - place); }
};

TEST(drag, goes_on_after_a_step_that_is_no_motion) {
  host cad;
  object* const part = cad.body();
  const object* const corner = cad.point(part, {1, 2, 3});
  cad.drag({part}, motion::translation({1, 0, 0}));
  // This step must leave no trace: the other two take x from 1 to 3. If NAN got into the place,
  // the comparison below would be false and the test would fail.
  cad.drag({part}, motion::translation({0, NAN, 0}));
  cad.drag({part}, motion::translation({1, 0, 0}));
  EXPECT_LT(length(corner->at - vec{3, 2, 3}), 1e-9);
  cad.end_drag();
}

// As parts are that were imported, or drawn with rounded numbers.
TEST(drag, turns_a_shaft_whose_bearings_are_aligned_only_within_the_tolerance) {
  host cad(1e-3);
  object *housing = cad.body(), *cover = cad.body(), *shaft = cad.body();
  cad.fix(housing);
  for (const vec& normal : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}})
    cad.coincide(cad.plane(housing, {}, normal), cad.plane(cover, {}, normal));
  const vec along{0, 1, 0};
  cad.coincide(cad.line(housing, {}, along), cad.line(shaft, {}, along));
  // At y = 40 the axis of the cover is off by 3e-4 in z and that of the shaft by 3e-4 in x, so
  // they are 4.2e-4 apart. As the shaft turns, its offset goes round in a circle, and the distance
  // reaches 6e-4 at most, still below 1e-3.
  cad.coincide(cad.line(cover, {0, 40, 3e-4}, along), cad.line(shaft, {3e-4, 40, 0}, along));
  cad.coincide(cad.plane(housing, {}, along), cad.plane(shaft, {}, along));
  object* key = cad.point(shaft, {3, 0, 0});
  EXPECT_TRUE(cad.solve());
  const motion step = motion::rotation({}, along, 0.1);
  for (int i = 0; i < 10; ++i) cad.drag({shaft}, step);
  // The key has to follow all ten steps, a full radian. A drag that took the misaligned bearings
  // for a conflict would leave it behind.
  EXPECT_LT(length(key->at - motion::rotation({}, along, 1)({3, 0, 0})), 1e-3);
  EXPECT_TRUE(cad.satisfied());
  cad.end_drag();
}

// The faces keep the bores parallel, whether or not a constraint says so as well.
TEST(drag, turns_a_plate_whose_bore_keeps_its_distance_from_a_parallel_one) {
  for (const bool is_told_parallel : {false, true}) {
    host cad(1e-3);
    object *table = cad.body(), *arm = cad.body(), *plate = cad.body();
    cad.fix(table);
    cad.coincide(cad.plane(table, {}, {0, 0, 1}), cad.point(arm, {2, -3, 0}));
    const vec along{1, 0, 0};
    cad.coincide(cad.plane(arm, {-3, 0, -3}, along), cad.plane(plate, {-3, 0, -3}, along));
    object *bore = cad.line(arm, {2, 1, -6}, along), *other = cad.line(plate, {2, 1, -2}, along);
    // Both bores are normal to the faces that coincide, so this adds nothing new. The redundant
    // constraint mustn't take away the freedom to turn.
    if (is_told_parallel) cad.constrain(ZYR_CODE_PARALLELISM, bore, other);
    cad.distance(bore, other, 4);
    object* corner = cad.point(plate, {4, 3, -8});
    EXPECT_TRUE(cad.solve());
    // One point on a plane is all that holds the arm to the table, so arm and plate together can
    // follow the whole motion. The hand repeats the rotation about the same axis, and the corner
    // has to stay with it.
    const motion step = motion::rotation({2, 1, -1}, unit(vec{-2, -4, 5}), 0.1);
    vec hand = corner->at;
    for (int i = 0; i < 8; ++i) {
      cad.drag({plate}, step);
      hand = step(hand);
    }
    EXPECT_LT(length(corner->at - hand), 1e-3);
    EXPECT_TRUE(cad.satisfied());
    cad.end_drag();
  }
}

TEST(drag, does_not_rotate_wheels_when_a_cart_is_lifted) {
  for (const double heading : {0.3, 1.0, 1.7, 2.4}) {
    host cad(1e-3);
    const motion aside = motion::rotation({}, {0, 0, 1}, heading);
    const vec across = aside.turn({0, 1, 0});
    object *ground = cad.body(), *frame = cad.body();
    object* road = cad.plane(ground, {0, 0, 10}, {0, 0, 1});
    object* middle = cad.plane(frame, {0, 0, 350}, across);
    cad.fix(ground);
    cad.constrain(ZYR_CODE_PERPENDICULARITY, middle, road);
    std::vector<object*> spokes;
    for (const double along : {-400.0, 820.0}) {
      const vec hub = aside({along, 0, 350});
      object* wheel = cad.body();
      cad.coincide(cad.line(wheel, hub, across), cad.line(frame, hub, across));
      cad.coincide(cad.plane(wheel, hub, across), middle);
      // The road is at z = 10 and the hub at 350, so a ball of radius 340 touches it. Tangency
      // says nothing about rolling, so the wheel is free to rotate about its axle, and the
      // constraints alone wouldn't keep the spokes upright.
      cad.constrain(ZYR_CODE_TANGENCY, cad.sphere(wheel, hub, 340), road);
      spokes.push_back(cad.plane(wheel, hub, {0, 0, 1}));
    }
    EXPECT_TRUE(cad.solve());
    // The first 20 steps go along x, at a slant to the cart, and the next 20 go up, where the road
    // holds the wheels back.
    for (const vec& step : {vec{20, 0, 0}, vec{0, 0, 20}})
      for (int i = 0; i < 20; ++i) cad.drag({frame}, motion::translation(step));
    for (const object* spoke : spokes) EXPECT_LT(length(spoke->along - vec{0, 0, 1}), 1e-9);
    cad.end_drag();
  }
}

TEST(drag, follows_the_hand_within_the_constraints) {
  sliding_box cad;
  for (int i = 0; i < 5; ++i) {
    // The table lets the 0.1 along x through and holds back the 0.05 upwards, so five steps lead
    // from 3 to 3.5.
    cad.drag({cad.box}, motion::translation({0.1, 0, 0.05}));
    EXPECT_TRUE(cad.satisfied());
  }
  EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5);
  cad.end_drag();
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5);
}

// The height is in conflict, but the box can still slide.
TEST(drag, moves_a_part_in_conflict) {
  for (const int mode : {0, 2}) {
    sliding_box cad;
    setMODE_SOLVE(mode);
    // The coincidence keeps the corner 1 above the table top, so a distance of 7 can't be met.
    // Neither constraint forbids a motion along the table.
    cad.distance(cad.top, cad.corner, 7);
    EXPECT_FALSE(cad.solve());
    for (int i = 0; i < 5; ++i) cad.drag({cad.box}, motion::translation({0.1, 0, 0.05}));
    EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5) << mode;
    cad.end_drag();
    // The result isn't checked, as the conflict is still there. What counts is that this solve
    // doesn't take the box back.
    cad.solve();
    EXPECT_NEAR(cad.distance_from({3.5, 4, 2}), 0, 1e-5) << mode;
  }
}

TEST(drag, accumulates_steps_below_the_tolerance) {
  sliding_box cad;
  // The steps add up to 1e-4. If each were dropped as too small, the error would be a hundred
  // times the bound below.
  for (int i = 0; i < 1000; ++i) cad.drag({cad.box}, motion::translation({1e-7, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.0001, 4, 2}), 0, 1e-6);
  cad.end_drag();
}

TEST(drag, rotates_with_the_hand) {
  sliding_box cad;
  // Two eighths of a turn about the origin take (3, 4) to (-4, 3).
  cad.drag({cad.box}, motion::rotation({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 4));
  cad.drag({cad.box}, motion::rotation({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 4));
  EXPECT_NEAR(cad.distance_from({-4, 3, 2}), 0, 1e-5);
  cad.end_drag();
}

// As in an assembly that was opened again: the first step is undone, but the drag goes on.
TEST(drag, continues_when_the_first_step_moves_nothing) {
  // The second variant pushes the box into the table, so nothing is left of that step either. The
  // 1 along x that comes next must still arrive in full.
  for (const vec& first : {vec{0, 0, 0}, vec{0, 0, -1}}) {
    sliding_box cad;
    cad.drag({cad.box}, motion::translation(first));
    cad.drag({cad.box}, motion::translation({1, 0, 0}));
    EXPECT_NEAR(cad.distance_from({4, 4, 2}), 0, 1e-5);
    cad.end_drag();
  }
  sliding_box cad;
  // The first line of sight already goes through the corner, and the second asks for 2 along x.
  for (const double x : {3, 5}) cad.drag_to_ray(cad.corner, {x, 4, 0}, {0, 0, 1});
  EXPECT_NEAR(cad.distance_from({5, 4, 2}), 0, 1e-5);
  cad.end_drag();
}

TEST(drag, moves_a_point_to_the_line_of_sight) {
  sliding_box cad;
  cad.drag_to_ray(cad.corner, {7, 7, 0}, {0, 0, 1});
  EXPECT_NEAR(cad.distance_from({7, 7, 2}), 0, 1e-5);
  cad.end_drag();
}

struct hinge {
  object* axle;
  object* face;
};
hinge hinge_of(host& cad, object* body, const vec& at) {
  return {cad.line(body, at, {0, 0, 1}), cad.plane(body, at, {0, 0, 1})};
}
// The common axis leaves a rotation about it and a slide along it, and the common face takes the
// slide away. One degree of freedom remains.
void join(host& cad, const hinge& a, const hinge& b) {
  cad.coincide(a.axle, b.axle);
  cad.coincide(a.face, b.face);
}

// The greatest rotation of a mark in the xy plane between two calls of update().
class rotation_monitor {
 public:
  explicit rotation_monitor(const object* mark) : mark_(mark), last_(heading()) {}
  void update() {
    const double now = heading();
    // The remainder gives the short way round: from 3.1 to -3.1 the difference of -6.2 counts as
    // 0.083.
    greatest = std::max(greatest, std::abs(std::remainder(now - last_, 2 * std::numbers::pi)));
    last_ = now;
  }
  double greatest = 0;

 private:
  double heading() const { return std::atan2(mark_->along.y, mark_->along.x); }
  // Has to be declared before last_, because heading() reads it while last_ is being initialised.
  // The mark must outlive the monitor.
  const object* mark_;
  double last_;
};

// The hand moves a piston in a circle and back, twice beyond its reach, and ends at the start.
TEST(drag, moves_a_crank_past_its_dead_centre_without_jumping_back) {
  host cad;
  object *const ground = cad.body(), *const crank = cad.body(), *const rod = cad.body(),
                *const piston = cad.body();
  cad.fix(ground);
  // The crank pin at (800, 0) and the piston at (0, 1024.7) are 1300 apart, the length of the rod.
  // On its axis the piston can go from 1300 - 800 = 500 up to 2100.
  const double a = 800, b = 1300, height = std::sqrt(b * b - a * a);
  join(cad, hinge_of(cad, ground, {}), hinge_of(cad, crank, {}));
  join(cad, hinge_of(cad, crank, {a, 0, 0}), hinge_of(cad, rod, {a, 0, 0}));
  join(cad, hinge_of(cad, rod, {0, height, 0}), hinge_of(cad, piston, {0, height, 0}));
  cad.coincide(cad.line(ground, {}, {0, 1, 0}), cad.line(piston, {0, height, 0}, {0, 1, 0}));
  object* const mark = cad.plane(crank, {}, {1, 0, 0});
  EXPECT_TRUE(cad.solve());
  constexpr int steps = 48;
  rotation_monitor rotation(mark);
  cad.drag_to_ray(piston, {0, height, 0}, {0, 0, 1});
  for (int k = 1; k <= 2 * steps; ++k) {
    // The angle runs through a full circle and then back again. The hand gets as low as 1024.7 -
    // 950 = 74.7 on both ways, below the 500 where crank and rod lie in line. From that dead
    // centre, the crank could go on to either side.
    const double t = 2 * std::numbers::pi * std::min(k, 2 * steps - k) / steps;
    cad.drag_to_ray(piston, {950 * (1 - std::cos(t)), height + 950 * std::sin(t), 0}, {0, 0, 1});
    rotation.update();
  }
  cad.end_drag();
  EXPECT_LT(rotation.greatest, 1);
  // The crank pin at (-800, 0) would fit the same place of the piston. The mark would then have an
  // x of -1.
  EXPECT_NEAR(mark->along.x, 1, 1e-6);
}

// The tip of the boom passes over the axis of the turntable to the other side, and returns in a half circle.
// The turntable then has the opposite direction, which must not be corrected.
TEST(drag, does_not_turn_a_boom_back_after_a_half_circle) {
  // With 20 steps, one line of sight is exactly the axis of the turntable, at k = 10. With 33 and
  // 47 the hand steps across it.
  for (const int steps : {20, 33, 47}) {
    host cad;
    object *const ground = cad.body(), *const table = cad.body(), *const boom = cad.body();
    cad.fix(ground);
    join(cad, hinge_of(cad, ground, {}), hinge_of(cad, table, {}));
    cad.coincide(cad.line(table, {}, {0, 1, 0}), cad.line(boom, {}, {0, 1, 0}));
    cad.coincide(cad.plane(table, {}, {0, 1, 0}), cad.plane(boom, {}, {0, 1, 0}));
    object* const mark = cad.plane(table, {}, {1, 0, 0});
    cad.point(boom, {500, 0, 866});
    EXPECT_TRUE(cad.solve());
    for (int k = 0; k <= steps; ++k) cad.drag_to_ray(boom, {500 - 1000.0 * k / steps, 0, 0}, {0, 0, 1});
    // Starts after the pass over the axis, so it sees the half circle alone. A step there asks for
    // pi / 20 = 0.157 at most, while a turntable that flipped to face the hand would jump by about
    // pi.
    rotation_monitor rotation(mark);
    for (int k = 1; k <= steps; ++k) {
      const double round = std::numbers::pi * (1 - double(k) / steps);
      cad.drag_to_ray(boom, {500 * std::cos(round), 500 * std::sin(round), 0}, {0, 0, 1});
      rotation.update();
    }
    cad.end_drag();
    EXPECT_LT(rotation.greatest, 1) << steps;
  }
}

TEST(drag, follows_a_line_of_sight_that_is_almost_parallel_to_the_table) {
  for (const double slope : {0.1, 0.03}) {
    sliding_box cad;
    cad.drag_to_ray(cad.corner, cad.corner->at, unit(vec{1, 0, slope}));
    // At the height of the corner, 2, this line is at x = 3 - i whatever the slope. So each step
    // asks for a way of 1, and the last one ends at 3 - 100 = -97.
    for (int i = 1; i <= 100; ++i) cad.drag_to_ray(cad.corner, {3, 4, 2 + slope * i}, unit(vec{1, 0, slope}));
    EXPECT_NEAR(cad.distance_from({-97, 4, 2}), 0, 1e-4);
    cad.end_drag();
  }
}

// To slide along its table to the line of sight, the lever would have to go too far.
TEST(drag, turns_a_lever_that_would_slide_too_far) {
  host cad(1e-3);
  object *base = cad.body(), *lever = cad.body(), *plate = cad.body();
  cad.fix(base);
  const vec foot{3.264, 2, 3.082}, place{10, 1, 6}, face = unit(vec{0.14, -0.732, 0.667});
  cad.coincide(cad.plane(base, foot, unit(vec{-0.621, 0.524, 0.583})), cad.point(lever, foot));
  const vec side = unit(vec{-0.724, -0.683, -0.092}), flank = unit(vec{-0.315, 0.948, -0.04});
  // The angle is that of the two normals as drawn, so this constraint holds from the start.
  cad.angle(cad.plane(base, place, side), cad.plane(lever, place, flank), std::acos(dot(side, flank)));
  cad.coincide(cad.plane(lever, {-7, -7, -1}, {0, 1, 0}), cad.point(plate, {-7, -7, -2}));
  cad.coincide(cad.plane(lever, {-6, -11, -1}, -face), cad.plane(plate, {-6, -11, -1}, face));
  object* tip = cad.point(lever, {8, 2, 5});
  EXPECT_TRUE(cad.solve());
  const vec from = tip->at, way{5, -2, -1}, sight = unit(vec{0.854, 0.263, 0.448});
  for (int i = 1; i <= 8; ++i) cad.drag_to_ray(tip, from + i / 8.0 * way, sight);
  // As sight has length 1, the cross product is as long as the distance of the tip from the last
  // line of sight. Where on that line the tip ends is left open.
  EXPECT_LT(length(cross(tip->at - from - way, sight)), 1e-3);
  EXPECT_TRUE(cad.satisfied());
  cad.end_drag();
}

// The user looks down by 20 degrees, and draws the box away from him.
TEST(drag, does_not_spin_a_box_that_is_drawn_along_a_table) {
  // The lines of sight keep x = 13 and differ in height, so the box has no reason to move across
  // them. A spin would carry the corner, 10 beside the hand, away from x = 3. With a step of 50
  // the whole way is made by the second call.
  for (const double step : {5, 10, 50}) {
    sliding_box cad;
    for (double up = 0; up <= 50; up += step)
      cad.drag_to_ray(cad.box, {13, -6, 40 + 0.94 * up}, {0, 0.94, -0.342});
    EXPECT_LT(length(cad.bottom->along - vec{0, 0, -1}), 1e-9);
    EXPECT_NEAR(cad.corner->at.x, 3, 0.1) << step;
  }
}

// The hand also moves across the floor, where the boxes can't follow.
TEST(drag, does_not_twist_boxes_that_can_slide_on_each_other) {
  host cad;
  object *room = cad.body(), *box = cad.body(), *other = cad.body();
  cad.fix(room);
  cad.coincide(cad.plane(room, {0, 0, 0}, {0, 0, 1}), cad.plane(box, {20, 20, 0}, {0, 0, -1}));
  object* side = cad.plane(box, {40, 20, 30}, {1, 0, 0});
  cad.coincide(side, cad.plane(other, {40, 80, 70}, {-1, 0, 0}));
  EXPECT_TRUE(cad.solve());
  // The five steps add up to (30, 10, -20). The floor holds back the last part, so the side gets
  // from (40, 20, 30) to (70, 30, 30).
  for (int i = 0; i < 5; ++i) cad.drag({box}, motion::translation({6, 2, -4}));
  EXPECT_LT(length(side->at - vec{70, 30, 30}), 1e-5);
  EXPECT_LT(length(side->along - vec{1, 0, 0}), 1e-6);
  cad.end_drag();
}

// A chest on the floor. Its lid has a hinge at the back.
struct chest_with_lid : host {
  object *room = body(), *chest = body(), *lid = body();
  object* back = line(chest, {0, 400, 200}, {1, 0, 0});
  object* edge = point(lid, {300, 0, 200});

  // The planes across the hinge keep the lid from sliding along its axis, so the lid can only
  // swing. The chest has a single mate with the room and may slide and rotate on the floor. So a
  // motion of the lid can be met by swinging, by sliding, or by both.
  chest_with_lid() {
    fix(room);
    coincide(plane(room, {0, 0, 0}, {0, 0, 1}), plane(chest, {0, 0, 0}, {0, 0, -1}));
    coincide(back, line(lid, {0, 400, 200}, {1, 0, 0}));
    coincide(plane(chest, {0, 400, 200}, {1, 0, 0}), plane(lid, {0, 400, 200}, {1, 0, 0}));
    EXPECT_TRUE(solve());
  }
};

// The lid opens, and the chest slides, since the middle of the lid has to go straight up.
TEST(drag, leaves_a_chest_straight_whose_lid_is_drawn_up) {
  chest_with_lid cad;
  for (int i = 0; i < 8; ++i) cad.drag({cad.lid}, motion::translation({0, 0, 15}));
  EXPECT_LT(length(cad.back->along - vec{1, 0, 0}), 1e-6);
  cad.end_drag();
}

// The chest could slide as well, and no hand keeps exactly to the arc of the lid.
TEST(drag, opens_a_lid_and_leaves_its_chest) {
  for (const bool is_by_sight : {true, false}) {
    chest_with_lid cad;
    const vec hinge = cad.back->at, edge = cad.edge->at;
    vec hand = edge;
    for (int i = 0; i <= 20; ++i) {
      const double trembling = i % 2;
      // The lid opens by 0.8 radians in 20 steps, which lifts the edge by 400 sin 0.8 = 287. In
      // odd steps the hand is off the arc by 1 in x and in y. The last step is even, so the hand
      // ends on the arc.
      const vec next = motion::rotation(hinge, {-1, 0, 0}, 0.04 * i)(edge) + vec{trembling, trembling, 0};
      // A line of sight takes the place of the hand as it is, but drag() needs the way from the
      // last place, which is why hand is kept.
      is_by_sight ? cad.drag_to_ray(cad.lid, next, {-0.3, 0.8, -0.5})
                  : cad.drag({cad.edge}, motion::translation(next - hand));
      hand = next;
    }
    EXPECT_LT(length(cad.edge->at - hand), 5) << is_by_sight;
    EXPECT_LT(length(cad.back->at - hinge), 5) << is_by_sight;
    cad.end_drag();
  }
}

// Nothing is fixed. The cabinet is the oldest part, so it stays, though the handle of its other door is
// farther from the hand.
TEST(drag, opens_a_door_of_a_cabinet_that_is_not_fixed) {
  constexpr vec x{1, 0, 0}, z{0, 0, 1};
  host cad;
  object *const cabinet = cad.body(), *const door = cad.body(), *const other = cad.body(),
                *handle = cad.body();
  // Works like join(), but about a given axis and for features made on the spot.
  const auto hinge = [&cad](object* on, object* part, const vec& at, const vec& along) {
    cad.coincide(cad.line(on, at, along), cad.line(part, at, along));
    cad.coincide(cad.plane(on, at, along), cad.plane(part, at, along));
  };
  hinge(cabinet, door, {-200, 0, 0}, z);
  hinge(cabinet, other, {200, 0, 0}, z);
  hinge(other, handle, {50, 0, 100}, x);
  object *const edge = cad.point(door, {0, 0, 100}), *const back = cad.point(cabinet, {0, 300, 0});
  cad.point(handle, {50, -20, 100});
  EXPECT_TRUE(cad.solve());
  for (int i = 0; i <= 20; ++i) {
    const vec hand = motion::rotation({-200, 0, 0}, z, -0.05 * i)({0, 0, 100});
    cad.drag_to_ray(door, hand + vec{0, 0, i % 2 * 1.}, {0.3, 0.8, -0.5});
  }
  // The edge is 200 from the hinge, and the hand turns by 20 * 0.05 = 1 radian. So y should come
  // to about -200 sin 1 = -168.
  EXPECT_LT(edge->at.y, -150);
  EXPECT_LT(length(back->at - vec{0, 300, 0}), 5);
  cad.end_drag();
}

// The user looks down, and takes the tower close to its axis. By half a turn, it would spare its foot only a
// fifth of the way.
TEST(drag, draws_a_crane_by_its_tower_and_does_not_swing_its_jib_round) {
  constexpr vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, top{0, 0, 200};
  host cad;
  object *const room = cad.body(), *const foot = cad.body(), *const tower = cad.body(), *jib = cad.body();
  cad.fix(room);
  cad.coincide(cad.plane(room, {}, z), cad.plane(foot, {}, -z));
  cad.coincide(cad.line(foot, {}, z), cad.line(tower, {}, z));
  cad.coincide(cad.plane(foot, {}, z), cad.plane(tower, {}, z));
  object* const pin = cad.line(tower, top, y);
  cad.coincide(pin, cad.line(jib, top, y));
  cad.coincide(cad.plane(tower, top, y), cad.plane(jib, top, y));
  cad.point(jib, {200, 0, 200});
  EXPECT_TRUE(cad.solve());
  // The tower is taken 10 beside its axis and drawn by 100 in all. Half a turn would bring the
  // taken point from 10 to -10, which is 20 of the 100, and the foot would have to go the rest
  // anyway.
  for (int i = 0; i <= 10; ++i) cad.drag_to_ray(tower, vec{10, 0, 100} - 10.0 * i * x, -z);
  // Lets the tower turn by about 37 degrees, far less than half a turn.
  EXPECT_GT(dot(pin->along, y), 0.8);
  cad.end_drag();
}

// The frame follows its open door, from which a ball lies aside.
TEST(drag, draws_a_frame_by_its_door_and_leaves_what_touches_the_door) {
  constexpr vec x{1, 0, 0}, z{0, 0, 1};
  host cad;
  object *const room = cad.body(), *const frame = cad.body(), *const door = cad.body(), *ball = cad.body();
  cad.fix(room);
  object *const floor = cad.plane(room, {}, z), *const post = cad.line(frame, {}, z);
  cad.coincide(cad.plane(frame, {}, z), floor);
  cad.coincide(cad.line(door, {}, z), post);
  cad.coincide(cad.plane(door, {}, z), floor);
  cad.point(door, {80, 0, 30});
  const vec aside = unit({1, 3, 0}), at = vec{40, 0, 0} + 10 * aside;
  object* const round = cad.sphere(ball, at, 10);
  cad.constrain(ZYR_CODE_TANGENCY, cad.plane(door, {40, 0, 0}, aside), round);
  EXPECT_TRUE(cad.solve());
  for (int i = 0; i < 10; ++i) cad.drag({door}, motion::translation(5 * x));
  EXPECT_LT(length(post->at - 50 * x), 1e-5);
  // The door goes 50 along x, of which 50 / sqrt(10) = 15.8 lie along its normal. Moving by that
  // much is enough for the ball to stay in touch, while a ball carried along with the door would
  // go 50.
  EXPECT_LT(length(round->at - at), 20);
  cad.end_drag();
}

// Both wheels stand on the road. The user takes one of them at its rim.
TEST(drag, turns_a_wheel_and_leaves_its_cart) {
  host cad;
  const vec across{0, 1, 0}, hubs[] = {{0, 0, 50}, {300, 0, 50}};
  object *ground = cad.body(), *frame = cad.body(), *wheel = nullptr;
  cad.fix(ground);
  object *road = cad.plane(ground, {}, {0, 0, 1}), *middle = cad.plane(frame, hubs[0], across);
  for (const vec& hub : hubs) {
    // Assigned in each pass, so after the loop it names the wheel at hubs[1], which is the one
    // with the valve.
    wheel = cad.body();
    cad.coincide(cad.line(wheel, hub, across), cad.line(frame, hub, across));
    cad.coincide(cad.plane(wheel, hub, across), middle);
    cad.constrain(ZYR_CODE_TANGENCY, cad.sphere(wheel, hub, 50), road);
  }
  object* const valve = cad.point(wheel, hubs[1] + vec{0, 0, 40});
  EXPECT_TRUE(cad.solve());
  vec hand;
  for (int i = 0; i <= 20; ++i) {
    hand = motion::rotation(hubs[1], across, 0.05 * i)(hubs[1] + vec{0, 0, 40}) + vec{i % 2 * 0.3, 0, 0};
    cad.drag_to_ray(wheel, hand, across);
  }
  EXPECT_LT(length(valve->at - hand), 1);
  // The tangencies would also let the cart slide along the road, so the rim could follow the hand
  // that way. The rotation of the wheel has to do it alone.
  EXPECT_LT(length(middle->at - hubs[0]), 1);
  cad.end_drag();
}

// The hand pushes the arm of a crane back over its box, which stands on the floor. The user looks across.
TEST(drag, ends_at_the_same_place_in_one_step_as_in_many) {
  std::vector<vec> ends;
  for (const int steps : {1, 4, 7, 10}) {
    host cad(1e-3, 10000);
    const vec hinge{0, 0, 100}, across{0, 1, 0}, up{0, 0, 1};
    object *floor = cad.body(), *box = cad.body(), *arm = cad.body();
    cad.fix(floor);
    cad.coincide(cad.plane(floor, {}, up), cad.plane(box, {}, up));
    cad.coincide(cad.line(box, hinge, across), cad.line(arm, hinge, across));
    cad.coincide(cad.plane(box, hinge, across), cad.plane(arm, hinge, across));
    object* tip = cad.point(arm, {200, 0, 100});
    EXPECT_TRUE(cad.solve());
    for (int i = 0; i <= steps; ++i)
      cad.drag_to_ray(tip, {200 - 200.0 * i / steps, 0, 100}, unit({0, 1, 0.2}));
    EXPECT_TRUE(cad.satisfied());
    ends.push_back(tip->at);
    EXPECT_LT(length(ends.back() - ends.front()), 1) << steps;
    cad.end_drag();
  }
}

// The lamp stands free. Its foot only moves if the arms don't reach the hand, and the lamp ends at the same
// place whether the hand goes there straight or round.
TEST(drag, moves_a_lamp_to_the_same_place_on_any_path) {
  constexpr vec y{0, 1, 0}, z{0, 0, 1}, sight{-0.3, 0.8, -0.5}, head{450, 0, 150};
  // Builds a new lamp for each path, leads its head there, and returns the place of the foot
  // followed by that of the head as each arm carries it. As the lamps start alike, the results
  // differ by the path alone.
  const auto end_at = [&](const std::vector<vec>& path) {
    host cad;
    object *const room = cad.body(), *part = cad.body();
    cad.fix(room);
    cad.coincide(cad.plane(room, {}, z), cad.plane(part, {}, z));
    std::vector<object*> points{cad.point(part, {})};
    for (const vec& joint : {vec{0, 0, 20}, vec{200, 0, 300}, vec{400, 0, 200}}) {
      object* const next = cad.body();
      cad.coincide(cad.line(part, joint, y), cad.line(next, joint, y));
      cad.coincide(cad.plane(part, joint, y), cad.plane(next, joint, y));
      points.push_back(cad.point(next, head));
      // The next joint is tied to the arm just added. After the loop, part is the last arm, the
      // one the hand holds.
      part = next;
    }
    EXPECT_TRUE(cad.solve());
    cad.drag_to_ray(part, head, sight);
    for (vec hand; const vec& next : path) {
      // Each leg is divided into ten steps. The points of a path are offsets from the drawn head,
      // so hand has to start at zero.
      for (int i = 1; i <= 10; ++i) cad.drag_to_ray(part, head + hand + 0.1 * i * (next - hand), sight);
      hand = next;
    }
    std::vector<vec> places;
    for (const object* each : points) places.push_back(each->at);
    cad.end_drag();
    return places;
  };
  const vec near{0, 0, 60}, aside{150, 0, 0}, far{500, 0, 100};
  // On the detour, far draws the foot away, so the foot has to return when the hand comes back to
  // near.
  const std::vector<vec> straight = end_at({near}), round = end_at({aside, far, near});
  for (std::size_t i = 0; i < straight.size(); ++i) EXPECT_LT(length(round[i] - straight[i]), 0.1) << i;
  EXPECT_LT(length(straight.front()), 1e-6);
  // Between the joints and up to the head, the arms measure about 344, 224 and 71, together 638.
  // The line of sight at far passes some 890 from the drawn place of the lowest joint, so the foot
  // has to move.
  EXPECT_GT(length(end_at({far}).front()), 10);
}

// The user takes the ball at its top, and no hand keeps exactly to the groove.
TEST(drag, slides_a_ball_along_its_groove) {
  host cad;
  object *groove = cad.body(), *ball = cad.body();
  cad.fix(groove);
  const double slope = std::sqrt(0.5);
  // The walls of the groove rise at 45 degrees. A centre 28.28 above the line where they meet is
  // 28.28 * 0.707 = 20 from each, which is the radius.
  object* round = cad.sphere(ball, {0, 0, 20 / slope}, 20);
  for (const double side : {-slope, slope})
    cad.constrain(ZYR_CODE_TANGENCY, round, cad.plane(groove, {}, {side, 0, slope}));
  EXPECT_TRUE(cad.solve());
  const vec top = round->at + vec{0, 0, 20};
  for (int i = 0; i <= 20; ++i) cad.drag_to_ray(ball, top + vec{i % 2 * 0.3, 2.0 * i, 0}, {0, 0, -1});
  // The hand goes 40 along the groove. The ball could also spin under the hand and lag behind,
  // which would show in its centre.
  EXPECT_NEAR(round->at.y, 40, 1);
  cad.end_drag();
}

// The application may give any point of the end faces and of the axis. The hand also moves upwards, where the
// roller can't follow.
TEST(drag, slides_a_roller_along_a_table_whatever_points_describe_it) {
  constexpr vec y{0, 1, 0}, z{0, 0, 1};
  for (const double beside : {0.0, 10.0, 100.0}) {
    host cad;
    object *const room = cad.body(), *const roller = cad.body();
    cad.fix(room);
    // The value of beside shifts this point along the axis and the point of the end face away from
    // the axis. The roller itself is the same in all three passes.
    object* const round = cad.cylinder(roller, {0, beside - 50, 20}, y, 20);
    object* const end = cad.plane(roller, {0, 0, 20 - beside}, y);
    cad.constrain(ZYR_CODE_TANGENCY, round, cad.plane(room, {}, z));
    cad.coincide(cad.plane(room, {}, y), end);
    EXPECT_TRUE(cad.solve());
    // The steps add up to (10, 0, 5), and the table holds back the 5. Where the point of the end
    // face lies 10 or 100 off the axis, a spin of the roller would displace it.
    for (int i = 0; i < 5; ++i) cad.drag({roller}, motion::translation({2, 0, 1}));
    EXPECT_LT(length(round->at - vec{10, beside - 50, 20}), 1e-5) << beside;
    EXPECT_LT(length(end->at - vec{10, 0, 20 - beside}), 1e-5) << beside;
    cad.end_drag();
  }
}

// Two boxes on a hinge lie loose. The hand leads a corner of one aside, and the other follows.
TEST(drag, draws_a_loose_box_along_in_one_step_as_in_many) {
  constexpr vec y{0, 1, 0};
  std::vector<vec> ends;
  for (const int steps : {1, 10}) {
    host cad;
    object *const held = cad.body(), *const loose = cad.body();
    cad.coincide(cad.line(held, {}, y), cad.line(loose, {}, y));
    cad.coincide(cad.plane(held, {}, y), cad.plane(loose, {}, y));
    object *const corner = cad.point(held, {3, 0, 2}), *const end = cad.point(loose, {-4, 0, 1});
    EXPECT_TRUE(cad.solve());
    // The corner is led over a way of 6, in one piece or in ten. As nothing is fixed, the loose
    // box may lag and swing on the hinge, and it has to end within 0.05 of the same place.
    for (int i = 0; i < steps; ++i)
      cad.drag({corner}, motion::translation((1.0 / steps) * vec{-4.8, 0, -3.6}));
    ends.push_back(end->at);
    EXPECT_LT(length(ends.back() - ends.front()), 0.05);
    cad.end_drag();
  }
}

// Two rollers on a table touch each other. A long step of the hand leads one of them away or aside.
TEST(drag, spins_no_roller_beside_the_dragged_one) {
  constexpr vec y{0, 1, 0}, z{0, 0, 1}, sight{0.2, 0.3, -1};
  for (const vec& way : {vec{-30, -10, 10}, vec{20, 0, -20}}) {
    host cad;
    object *const room = cad.body(), *const held = cad.body(), *const other = cad.body();
    cad.fix(room);
    object *const table = cad.plane(room, {}, z), *const wall = cad.plane(room, {0, 50, 0}, y);
    object* const round = cad.cylinder(held, {0, 0, 20}, y, 20);
    object* const other_round = cad.cylinder(other, {40, 0, 20}, y, 20);
    for (object* each : {round, other_round}) cad.constrain(ZYR_CODE_TANGENCY, each, table);
    cad.constrain(ZYR_CODE_TANGENCY, round, other_round);
    cad.coincide(wall, cad.plane(held, {0, 50, 20}, y));
    cad.coincide(wall, cad.plane(other, {40, 50, 20}, y));
    EXPECT_TRUE(cad.solve());
    setMODE_SOLVE(1);
    // The first call takes hold at the start, and the second asks for the whole way at once.
    for (const vec& by : {vec{}, way}) cad.drag_to_ray(held, vec{5, 10, 39} + by, unit(sight));
    // For a rotation about y this entry is the cosine, so the other roller may turn by about 0.045
    // radians at most. Its constraints would let it spin freely about its axis.
    EXPECT_GT(other->moved.rows[0].x, 0.999) << way.x;
    cad.end_drag();
  }
}

// An arm with six joints. Its tip lies on the axis of the last joint, which therefore never has to rotate.
TEST(drag, does_not_spin_the_flange_of_an_arm) {
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  const vec joints[] = {{0, 0, 200}, {50, 0, 400}, {50, 0, 850}, {200, 0, 900}, {500, 0, 900}, {580, 0, 900}};
  const vec axes[] = {z, y, y, x, y, x};
  const double bent[] = {0.3, 0.4, 0.3, 0.2, 0.6, 0.1};
  host cad(0.001, 5000);
  object* link = cad.body();
  cad.fix(link);
  object *marks[2] = {}, *tip = nullptr;  // the planes of the last joint, on both of its links
  motion pose;
  for (int i = 0; i < 6; ++i) {
    object* const next = cad.body();
    // The tables describe the arm when it is straight. Multiplied on the right, each rotation
    // bends a joint in the coordinates of the links before it. The joint lies on its own axis, so
    // its own rotation doesn't move the point computed below.
    pose = pose * motion::rotation(joints[i], axes[i], bent[i]);
    const vec at = pose(joints[i]), along = pose.turn(axes[i]);
    cad.coincide(cad.line(link, at, along), cad.line(next, at, along));
    // Both marks are replaced in each pass, so those of the last joint remain.
    cad.coincide(marks[0] = cad.plane(link, at, along), marks[1] = cad.plane(next, at, along));
    link = next;
  }
  tip = cad.point(link, pose({650, 0, 900}));
  EXPECT_TRUE(cad.solve());

  const vec start = tip->at, side = across(marks[0]->along);
  // Both links carry the same direction along with their motion since they were drawn. The signed
  // angle between the two results, taken about the axis, is how far the joint has rotated.
  const auto roll = [&] {  // of the flange against the link that carries it
    const vec a = marks[0]->moved.turn(side), b = marks[1]->moved.turn(side);
    return std::atan2(dot(cross(a, b), marks[0]->along), dot(a, b));
  };
  double before = roll(), most = 0;
  for (int i = 1; i <= 180; ++i) {  // 2 a step
    const double t = i * std::numbers::pi / 180;
    const vec goal = start + vec{0, 120 * std::sin(t), 120 * (std::cos(t) - 1)};
    cad.drag_to_ray(tip, {2000, goal.y, goal.z}, -x);
    EXPECT_NEAR(std::hypot(tip->at.y - goal.y, tip->at.z - goal.z), 0, 1e-3);
    // Compares with the step before, not with the start, so this catches a sudden spin rather than
    // a slow drift.
    most = std::max(most, std::abs(std::remainder(roll() - before, 2 * std::numbers::pi)));
    before = roll();
  }
  cad.end_drag();
  EXPECT_LT(most, 0.1);
}

// The plane moves until it contains the line of sight. When the line crosses the plane, the plane stays.
TEST(drag, moves_a_plane_to_the_line_of_sight) {
  host cad;
  object* const wall = cad.plane(cad.assembly(), {0, 0, 0}, {1, 0, 0});
  object* const curtain = cad.plane(cad.assembly(), {1, 0, 0}, {1, 0.1, 0});
  cad.fix(wall);
  cad.parallel(wall, curtain);
  EXPECT_TRUE(cad.solve());
  for (const double place : {4, 6, 3}) {
    cad.drag_to_ray(curtain, {place, 0, 0}, {0, 0, 1});
    EXPECT_NEAR(curtain->at.x, place, 1e-5);
  }
  cad.drag_to_ray(curtain, {9, 0, 0}, {1, 0, 1});
  EXPECT_NEAR(curtain->at.x, 3, 1e-5);
  cad.end_drag();
}

TEST(drag, continues_after_an_exception_of_the_host) {
  sliding_box cad;
  cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  cad.when_moved = [](object*) { throw 1; };
  // The exception has to reach the caller with its type. The step is lost, so two of the three
  // count, and x ends at 3 + 0.1 + 0.1.
  EXPECT_THROW(cad.drag({cad.box}, motion::translation({0.1, 0, 0})), int);
  cad.when_moved = nullptr;
  cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4, 2}), 0, 1e-5);
  cad.end_drag();
}

// A wheel on its shaft. Both rotate about a pin together.
TEST(drag, moves_a_subassembly_by_one_of_its_parts) {
  host cad;
  object *const ground = cad.body(), *const unit = cad.body();
  object *const shaft = cad.body(unit), *const wheel = cad.body(unit);
  const vec up{0, 0, 1}, pin{7, 0, 0};
  cad.fix(ground);
  object *const axis = cad.line(shaft, pin, up), *const collar = cad.plane(shaft, {}, up);
  cad.coincide(collar, cad.plane(wheel, {}, up));
  cad.coincide(cad.line(ground, pin, up), axis);
  cad.coincide(cad.plane(ground, {}, up), collar);
  object* const rim = cad.point(wheel, {50, 0, 0});
  EXPECT_TRUE(cad.solve());
  const vec before = rim->at;
  const motion step = motion::rotation(pin, up, 0.1);
  for (int i = 0; i < 2; ++i) cad.drag({wheel}, step);
  // The pin holds the shaft, and the wheel has a mate with the shaft alone, none with the ground.
  // The rim must still follow both steps, 0.2 radians about the pin.
  EXPECT_NEAR(length(rim->at - step(step(before))), 0, 1e-4);
  cad.end_drag();
}

// A drill was dragged within its machine. It stays there, and the other parts follow it, although the
// packages in between have no constraints.
TEST(drag, fixes_the_dragged_package_in_the_packages_above) {
  host cad;
  object *const machine = cad.body(cad.body()), *const work = cad.body();
  object *const bed = cad.body(machine), *const drill = cad.body(machine);
  object *const tip = cad.point(drill, {1, 0, 0}), *const hole = cad.point(work, {3, 0, 0});
  cad.fix(bed);
  cad.coincide(cad.plane(bed, {}, {0, 0, 1}), cad.plane(drill, {0, 0, 1}, {0, 0, 1}));
  cad.distance(tip, hole, 2);
  EXPECT_TRUE(cad.solve());

  eng_n* dragged[] = {drill->element.get()};
  eng_n** list = dragged;
  // The matrix is written row by row, with the translation in the fourth column: 5 along x.
  double step[] = {1, 0, 0, 5, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  int stop;
  // Makes one step of a drag by hand. Element, package, fresh matrices and step are set before the
  // solve, the package is updated after it, and the null package ends the drag. The result of
  // solve() belongs to the caller, hence the delete.
  setELEM_A_DRAGGER(list, 1);
  setPAQUET_A_DRAGGER(machine->package());
  getREFENGINE()->init_matrices();
  getREFENGINE()->set_matrice_draggante(step);
  delete cad.assembly()->package()->solve(stop);
  machine->package()->remise_a_jour(1);
  setPAQUET_A_DRAGGER(nullptr);
  const vec there = tip->at;
  EXPECT_TRUE(cad.solve());
  // With the tip led from x = 1 to 6, the hole as drawn at 3 is 3 away instead of 2. The work has
  // to make up for it, not the drill.
  EXPECT_NEAR(length(tip->at - there), 0, 1e-5);
}

// Two boxes on a floor form a package, in which the upper one is dragged away.
TEST(drag, lets_a_subassembly_return_to_its_constraints) {
  // Against the tolerance of 1e-3, the first pull is far beyond, and the others are half of it,
  // slightly more and nearly twice as much.
  for (const vec& pull : {vec{20, 12, 8}, vec{0, 0, 0.0005}, vec{0, 0, 0.0012}, vec{0, 0, 0.0018}})
    for (const bool is_released : {false, true}) {
      host cad(1e-3);
      object *const floor = cad.body(), *const unit = cad.body(), *const lower = cad.body(unit),
                    *const upper = cad.body(unit);
      cad.fix(floor);
      for (const vec& normal : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}}) {
        cad.coincide(cad.plane(lower, {}, normal), cad.plane(floor, {}, normal));
        cad.coincide(cad.plane(upper, {}, normal), cad.plane(lower, {}, normal));
      }
      EXPECT_TRUE(cad.solve());
      eng_n* dragged[] = {upper->element.get()};
      eng_n** list = dragged;
      double step[] = {1, 0, 0, pull.x, 0, 1, 0, pull.y, 0, 0, 1, pull.z, 0, 0, 0, 1};
      int stop;
      setELEM_A_DRAGGER(list, 1);
      setPAQUET_A_DRAGGER(unit->package());
      getREFENGINE()->init_matrices();
      getREFENGINE()->set_matrice_draggante(step);
      // Solves the package of the unit, not the whole assembly as the test above does.
      delete unit->package()->solve(stop);
      unit->package()->remise_a_jour(1);
      setPAQUET_A_DRAGGER(nullptr);
      if (is_released) setPAQUET_A_FIXER(nullptr);
      // The upper box has to find back to its mates whether or not setPAQUET_A_FIXER() was called
      // with null before.
      EXPECT_TRUE(cad.solve()) << pull.z << is_released;
    }
}

// A block between two walls. One of its distances is in conflict and released. The block may slide along the
// walls.
TEST(drag, moves_a_part_with_a_released_constraint) {
  host cad;
  setMODE_SOLVE(2);
  object *const left = cad.body(), *const block = cad.body(), *const right = cad.body();
  cad.fix(left);
  cad.fix(right);
  cad.distance(cad.plane(left, {}, {1, 0, 0}), cad.plane(block, {4, 0, 0}, {-1, 0, 0}), 4);
  // The block is 6 wide and starts at 4, which leaves 10 to the wall at 20. With 7 the sum would
  // be 4 + 6 + 7 = 17, so one of the distances has to give way, and in mode 2 it is this one.
  constraint* const wrong =
      cad.distance(cad.plane(block, {10, 0, 0}, {1, 0, 0}), cad.plane(right, {20, 0, 0}, {-1, 0, 0}), 7);
  object* const mark = cad.point(block, {7, 0, 0});
  cad.solve();
  EXPECT_EQ(wrong->dimension->is_ignored(), 1);
  for (int i = 0; i < 5; ++i) cad.drag({block}, motion::translation({0, 1, 0}));
  cad.end_drag();
  EXPECT_NEAR(mark->at.y, 5, 1e-6);
}

TEST(drag, moves_a_part_without_constraints) {
  host cad;
  object* const part = cad.body();
  object* const corner = cad.point(part, {1, 2, 3});
  for (int i = 0; i < 2; ++i) cad.drag({part}, motion::translation({1, 0, 0}));
  // Exact equality is right here, as a double holds these whole numbers without rounding.
  EXPECT_EQ(corner->at, (vec{3, 2, 3}));
  cad.end_drag();
}

TEST(drag, stops_before_a_clash) {
  // Static, because the callback captures nothing and couldn't reach a local variable.
  static object* corner;
  sliding_box cad;
  corner = cad.corner;
  setTOPO(1);
  EngineBasicClash([](int, void**, int, void**, int at_start) {
    if (at_start != 0) return 0;
    // The dragged package refuses to be updated from within the callback, and reports that by an
    // exception.
    EXPECT_THROW(getPAQUET_A_DRAGGER()->remise_a_jour(1), ZYRInputError);
    // The third step would lead to 3.3, which counts as a clash, so the box stays at 3.2. The
    // refused steps mustn't add up either, or the later step along y would clash as well.
    return int{corner->at.x > 3.25};
  });
  for (int i = 0; i < 5; ++i) cad.drag({cad.box}, motion::translation({0.1, 0, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4, 2}), 0, 1e-5);
  cad.drag({cad.box}, motion::translation({0, 0.1, 0}));
  EXPECT_NEAR(cad.distance_from({3.2, 4.1, 2}), 0, 1e-5);
  // Switch and callback don't belong to cad and would remain set for later tests. The callback
  // also reads the corner, which is gone with cad.
  setTOPO(0);
  EngineBasicClash(nullptr);
  cad.end_drag();
}

TEST(drag, may_lose_an_element_with_constraints) {
  host cad;
  object *const ground = cad.body(), *const part = cad.body();
  // A circle of radius 3 in a plane 4 from the centre lies on a sphere of radius 5, so the
  // coincidence holds as drawn.
  object* const ring = cad.circle(ground, {0, 0, 1}, {0, 0, 1}, 3);
  object* const ball = cad.sphere(part, {0, 0, 5}, 5);
  cad.fix(ground);
  cad.join(ZYR_COINCIDENCE, ring, ball);
  EXPECT_TRUE(cad.solve());
  cad.drag({part}, motion::translation({0.1, 0, 0}));
  // Gives up the element of the ring in the middle of a drag, while the constraint on it still
  // exists. Ending the drag has to work without it.
  ring->element.reset();
  cad.end_drag();
}

}  // namespace
