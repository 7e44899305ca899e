// Bodies move rigidly with those that place them.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A rigid body with three corners that are not on one line, so a turn about whatever axis moves at
// least one of them. The tests read the place of a body from these corners.
struct part {
  geometry* set;
  std::vector<geometry*> corners;

  part(application& app, const vec& at) : set(app.set({})) {
    // The tests rely on this order: corner 0 is at the given place, corner 1 lies 10 along x from
    // it, and corner 2 lies 10 along y.
    for (const vec& corner : {vec{}, 10 * x, 10 * y})
      app.move_to_set(corners.emplace_back(app.point(at + corner)), set);
  }
  // Hands the feature back, so that it can be added to the part within the call that constrains
  // it. Features are given in world coordinates and must fit where the part stands at that moment,
  // not where it was first drawn.
  geometry* with(application& app, geometry* feature) const { return app.move_to_set(feature, set), feature; }
};

// An equation keeps both equally long.
void hang_by_two_threads(application& app, const part& frame, const part& arm) {
  app.fixed(frame.set);
  const auto thread = [&](int i) {
    geometry *from = frame.corners[i], *to = arm.corners[i];
    // The drawn length is the starting value, so both distances hold before the first evaluation.
    // For an arm at {2, 0, -6} both are the root of 40, as the two corners are offset alike.
    return app.value_of(app.distance(from, to, length(from->at - to->at)));
  };
  // Weights of 1 and -1 tie the two values to each other but not to a number: the threads may get
  // longer or shorter together.
  app.linear({{1, thread(0)}, {-1, thread(1)}});
}

// By how much one part has moved against another.
struct joint {
  // Only references are kept, so both parts must outlive the joint and must not be moved in
  // memory.
  const part &a, &b;
  // Filled when the joint is made, from the places at that time. It has to be declared after a and
  // b, because lengths() reads them.
  std::vector<double> before = lengths();

  std::vector<double> lengths() const {
    std::vector<double> found;
    for (const geometry* p : a.corners)
      for (const geometry* q : b.corners) found.push_back(length(p->at - q->at));
    return found;
  }
  // The largest change among the nine distances from a corner of a to a corner of b. It stays zero
  // when both parts move together, however far they go.
  double bend() const {
    double most = 0.0;
    const std::vector<double> now = lengths();
    for (std::size_t i = 0; i < now.size(); ++i) most = std::max(most, std::abs(now[i] - before[i]));
    return most;
  }
};

// The common line leaves a turn about the axis and a slide along it, and the common plane across
// the axis takes away the slide. Both parts get their own line and plane at the same place, so a
// hinge holds as drawn.
void hinge(application& app, const part& a, const part& b, const vec& at, const vec& axis) {
  app.coincident(a.with(app, app.line(at, axis)), b.with(app, app.line(at, axis)));
  app.coincident(a.with(app, app.plane(at, axis)), b.with(app, app.plane(at, axis)));
}

// Five links in a row with four hinges, where one hinge at a time gets an angle. The other three
// are free to turn, so the constraints alone would permit them to bend; the test demands that they
// do not.
TEST(turned_joint, moves_no_other_joint) {
  const vec axes[] = {z, unit({0, 1, 1}), z, x};
  for (const bool was_evaluated : {false, true})
    for (int turned = 0; turned < 4; ++turned) {
      application app;
      std::vector<part> links{{app, {}}};
      app.fixed(links[0].set);
      std::vector<joint> joints;
      // The joints refer to elements of this vector. Without room for the first link and the four
      // to come, emplace_back could move the links and leave those references dangling.
      links.reserve(5);
      dimension* angle = nullptr;
      for (int i = 0; i < 4; ++i) {
        const vec at = (50.0 * (i + 1)) * x;
        links.emplace_back(app, at);
        const part &last = links[i], &next = links[i + 1];
        hinge(app, last, next, at, axes[i]);
        joints.push_back({last, next});
        // Both planes of the angle get the same normal, so its value of 0 is true as drawn.
        const vec side = across(axes[i]);
        if (i == turned)
          angle = app.angle(last.with(app, app.plane(at, side)), next.with(app, app.plane(at, side)), 0)
                      ->about(last.with(app, app.line(at, axes[i])));
      }
      // Without this call the first evaluation already has to deal with an angle of 2, and no
      // earlier result exists to start from.
      if (was_evaluated) app.evaluate();
      for (const double value : {2.0, 0.1, 0.0}) {
        angle->value = value;
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
        for (int i = 0; i < 4; ++i)
          EXPECT_TRUE(i == turned || joints[i].bend() < 1e-6) << i << ", " << turned;
      }
      // The last value was 0, so the driven joint has to be back at its drawn distances too.
      EXPECT_LT(joints[turned].bend(), 1e-6);
    }
}

// An arm whose gripper is closed by a loop of four bars.
TEST(turned_joint, moves_a_closed_loop_rigidly) {
  for (const bool is_fixed : {true, false}) {
    application app;
    const part ground(app, {}), upper(app, 10 * x), fore(app, 50 * x), left(app, 90 * x),
        right(app, {90, 20, 0}), bar(app, {120, 10, 0});
    if (is_fixed) app.fixed(ground.set);
    hinge(app, ground, upper, {}, z), hinge(app, upper, fore, 40 * x, y);
    hinge(app, fore, left, 80 * x, z), hinge(app, fore, right, {80, 20, 0}, z),
        hinge(app, left, bar, 110 * x, z);
    // A common point is enough to close the loop. The other three hinges of the loop all have axes
    // along z, so they already keep right and bar level with each other.
    app.coincident(right.with(app, app.point({110, 25, 0})), bar.with(app, app.point({110, 25, 0})));
    dimension* angle = app.angle(ground.with(app, app.plane({}, y)), upper.with(app, app.plane({}, y)), 0)
                           ->about(ground.with(app, app.line({}, z)));
    app.evaluate();
    // Made after the first evaluation, so bending is measured from there. The hinge between upper
    // and fore and the loop itself could still move, as nothing drives them. The joint of right
    // and bar needs no entry: it keeps its shape if the three others of the loop do.
    const joint joints[] = {{upper, fore}, {fore, left}, {fore, right}, {left, bar}};
    for (const double value : {0.04, 0.08, 0.5}) {
      angle->value = value;
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      for (const joint& each : joints) EXPECT_LT(each.bend(), 1e-6) << value;
    }
  }
}

// Nothing is fixed. Two shafts that turn together sit in a housing with a lid; one is turned.
TEST(turned_joint, moves_the_fewest_bodies) {
  // Turning the first shaft takes the second one along through the parallel planes, which makes
  // two moving bodies. Turning the housing about the first shaft instead would carry the lid and
  // the axis of the second shaft with it, which makes three.
  application app;
  const part first(app, {}), second(app, 100 * x), housing(app, 50 * y), lid(app, 50 * z);
  hinge(app, housing, lid, 50 * z, z);
  hinge(app, housing, first, {}, z), hinge(app, housing, second, 100 * x, z);
  app.parallel(first.with(app, app.plane({}, y)), second.with(app, app.plane(100 * x, y)));
  dimension* angle = app.angle(housing.with(app, app.plane({}, y)), first.with(app, app.plane({}, y)), 0)
                         ->about(housing.with(app, app.line({}, z)));
  app.evaluate();
  // Corner 1 of the housing and of the lid lies off the hinge axis at the origin, so even a turn
  // in place would show.
  const std::vector<vec> before{housing.corners[1]->at, lid.corners[1]->at};
  angle->value = 0.5;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(housing.corners[1]->at - before[0]) + length(lid.corners[1]->at - before[1]), 1e-9);
}

// Its end is drawn back.
TEST(chain, moves_alike_without_constraints_between_its_links) {
  const auto pull = [](bool by_distance) {
    application app;
    const auto join = [&](geometry* a, geometry* b) {
      // A distance of 0 asks for the same as a coincidence, but it is another kind of constraint.
      // The result must not depend on which of them is used.
      by_distance ? app.distance(a, b, 0) : app.coincident(a, b);
    };
    std::vector<part> links;
    // Links are 10 long but drawn 11 apart and at heights of 0, 1 and 2, so no two neighbours meet
    // before the evaluation.
    for (int i = 0; i < 10; ++i) links.emplace_back(app, (11.0 * i) * x + (i % 3) * z);
    join(links.front().corners[0], app.fixed(app.point({})));
    for (int i = 1; i < 10; ++i) join(links[i - 1].corners[1], links[i].corners[0]);
    // The free end is drawn at x = 109 and has to come back to 70. The ten links reach 100, so the
    // chain hangs loose and has many solutions; the comparison below is about which one is chosen.
    join(links.back().corners[1], app.fixed(app.point(70 * x)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    std::vector<vec> places;
    for (const part& each : links)
      for (const geometry* corner : each.corners) places.push_back(corner->at);
    return places;
  };
  const std::vector<vec> held = pull(false), apart = pull(true);
  for (std::size_t i = 0; i < held.size(); ++i) EXPECT_LT(length(held[i] - apart[i]), 1e-6) << i;
}

// A grip lies on a door and may slide there. The door is hung on a cabinet, and the grip touches its side.
TEST(mated_group, moves_rigidly_for_each_mate) {
  for (const bool is_fixed : {true, false}) {
    application app;
    const part cabinet(app, {}), shelf(app, {0, 0, 40}), top(app, {0, 0, 80}), door(app, {300, 0, 50}),
        grip(app, {310, -2, 80});
    // With nothing fixed, the cabinet carries two hinged parts, a group of three against the two
    // of door and grip. It is expected to stand still in both cases.
    if (is_fixed)
      app.fixed(cabinet.set);
    else
      for (const part* each : {&shelf, &top}) hinge(app, cabinet, *each, {}, z);
    app.coincident(door.with(app, app.plane({300, 0, 0}, -y)), grip.with(app, app.plane({300, 0, 0}, y)));
    app.evaluate();
    // Taken after the first mate has closed the gap of 2 between door and grip. From here on they
    // could slide on each other, yet are to move as one.
    const joint sliding{door, grip};
    const vec stands = cabinet.corners[1]->at;
    // The door has to travel from x = 300 to x = 60, and the grip must come along by the same 240.
    app.coincident(cabinet.with(app, app.line({60, 0, 0}, z)), door.with(app, app.line({300, 0, 0}, z)));
    app.evaluate();
    // The grip has moved since it was drawn, so the plane is put through its present corner. The
    // mate lowers it from height 80 to 15. The door can still slide along its vertical line, so it
    // can go down with the grip.
    app.coincident(grip.with(app, app.plane(grip.corners[0]->at, z)),
                   cabinet.with(app, app.plane({0, 0, 15}, z)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(sliding.bend(), 1e-6);
    EXPECT_LT(length(cabinet.corners[1]->at - stands), 1e-9);
  }
}

// A roller with a loose guard first comes to a rail from below, where it was drawn. The next mate holds it
// above.
TEST(mated_group, moves_rigidly_to_the_other_side) {
  application app;
  const part rail(app, {}), roller(app, {100, 0, -60}), guard(app, {100, 12, -60});
  app.fixed(rail.set);
  app.coincident(roller.with(app, app.plane({100, 10, -60}, y)),
                 guard.with(app, app.plane({100, 10, -60}, -y)));
  app.evaluate();
  const joint sliding{roller, guard};
  // With its axis at height -60 and a radius of 5, the roller meets the rail from below and stops
  // at height -5.
  app.tangent(roller.with(app, app.cylinder({100, 0, -60}, y, 5)), rail.with(app, app.plane({}, z)));
  app.evaluate();
  // The guard's corner is as high as the roller's axis, and now has to be at height 5. Sliding the
  // guard up by 10 would do, but would bend the group. If both rise by 10, the roller touches the
  // rail from above, where the tangency holds as well.
  app.coincident(guard.with(app, app.plane(guard.corners[0]->at, z)),
                 rail.with(app, app.plane({0, 0, 5}, z)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(sliding.bend(), 1e-6);
}

// A block on a table would have to go far to reach a rail that hardly slopes. But the rail can come down the
// wall.
TEST(mated_part, does_not_go_far_along_a_flat_wedge) {
  application app;
  const part rail(app, 10 * z), block(app, {});
  app.coincident(app.fixed(app.plane({}, x)), rail.with(app, app.plane(400 * y, x)));
  app.coincident(app.fixed(app.plane({}, z)), block.with(app, app.plane({}, z)));
  app.evaluate();
  // The rail's line rises by 1 in 50. The point on the block is 1 below it, so the block alone
  // would have to go back by 50, while the rail only has to come down by 1. The limits of 2 below
  // tell these apart.
  app.coincident(block.with(app, app.point(9 * z)), rail.with(app, app.line(10 * z, unit(50 * y + z))));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(block.corners[0]->at), 2);
  EXPECT_LT(length(rail.corners[0]->at - 10 * z), 2);
}

// The lamp was mated to a board that is gone. A new one is brought in, lies on the table, and is mated to the
// lamp.
TEST(mated_part, slides_to_an_older_one_that_is_loose) {
  for (const bool is_table_fixed : {true, false}) {
    application app;
    const part table(app, {}), lamp(app, {30, 12, 20}), board(app, {3, 4, 0});
    if (is_table_fixed) app.fixed(table.set);
    app.coincident(table.with(app, app.plane({}, z)), board.with(app, app.plane({}, z)));
    app.evaluate();
    // The board's face at x = 5 has to meet the lamp's at x = 30, which a slide of 25 along the
    // table achieves. The lamp is just as free to move, but must stay.
    app.coincident(board.with(app, app.plane(5 * x, x)), lamp.with(app, app.plane(30 * x, x)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(lamp.corners[0]->at - vec{30, 12, 20}), 1e-9);
  }
}

// The same, but the new board is held on the wrong side of the wall when it is mated to the lamp.
TEST(mated_part, changes_sides_for_an_older_one_that_is_loose) {
  application app;
  const part room(app, {}), lamp(app, {30, 12, 20}), board(app, {-8, 0, 0});
  app.fixed(room.set);
  // A distance of 5 holds on both sides of the wall. From x = -8 the board first goes to the
  // nearer place, x = -5.
  app.distance(room.with(app, app.plane({}, x)), board.with(app, app.plane({-8, 0, 0}, x)), 5);
  // These two planes leave the board no turn and no move except along x.
  for (const vec& along : {y, z})
    app.coincident(room.with(app, app.plane({}, along)), board.with(app, app.plane({-8, 0, 0}, along)));
  app.evaluate();
  EXPECT_NEAR(board.corners[0]->at.x, -5, 1e-9);
  // The face is put at x = 20 while the board stands at -5, so it is 25 ahead of the board. To
  // meet the lamp at 30 the board has to be at 5, which is the other place at distance 5 from the
  // wall.
  app.coincident(board.with(app, app.plane({20, 0, 0}, x)), lamp.with(app, app.plane(30 * x, x)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(board.corners[0]->at.x, 5, 1e-9);
  EXPECT_LT(length(lamp.corners[0]->at - vec{30, 12, 20}), 1e-9);
}

// Neither part is fixed.
TEST(mated_part, moves_to_the_only_other_part) {
  for (const bool is_younger_first : {false, true}) {
    application app;
    const part table(app, {}), lamp(app, {30, 12, 20});
    // Swaps just the order of the arguments. Which part moves must depend on the parts and not on
    // which one is named first.
    const auto join = [&](auto constrain, geometry* a, geometry* b) {
      is_younger_first ? constrain(b, a) : constrain(a, b);
    };
    geometry *edge = table.with(app, app.line({-9, -4, 5}, unit({-1, 4, 5}))),
             *arm = lamp.with(app, app.line({31, 7, 21}, unit({7, 6, 1})));
    join([&](auto* a, auto* b) { app.parallel(a, b); }, edge, arm);
    join([&](auto* a, auto* b) { app.distance(a, b, 2); }, edge, arm);
    join([&](auto* a, auto* b) { app.distance(a, b, 7); }, table.corners[1], lamp.corners[2]);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The table was made first and must keep its place, so the lamp has to do all the moving.
    EXPECT_LT(length(table.corners[0]->at) + length(table.corners[1]->at - 10 * x), 1e-9);
  }
}

TEST(mated_part, moves_to_a_part_that_an_equation_places) {
  application app;
  const part frame(app, {}), arm(app, {2, 0, -6}), hook(app, {9, 9, 9});
  hang_by_two_threads(app, frame, arm);
  app.evaluate();
  const vec before = arm.corners[2]->at;
  // The arm is not held firmly, as its threads may change length together, so it could also go to
  // meet the hook. The loose hook has to come instead.
  app.coincident(arm.corners[1], hook.corners[0]);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(arm.corners[2]->at - before), 1e-9);
}

TEST(mated_part, moves_with_its_rail) {
  application app;
  const part frame(app, {}), arm(app, {2, 0, -6}), slide(app, {4, 4, 4});
  app.fixed(frame.set);
  app.distance(frame.corners[0], arm.corners[0], length(arm.corners[0]->at));
  app.evaluate();
  const vec before = arm.corners[2]->at;
  geometry* rail = slide.with(app, app.spline({.points = {{0, 4, 0}, {4, 5, 0}, {8, 4, 1}, {14, 4, 0}}}));
  // Corner 1 of the frame and of the arm are about 6.3 apart, and the points of the spline span 14
  // along x. The slide can thus be laid through both while the arm, which hangs by one distance
  // only, stays put.
  app.coincident(frame.corners[1], rail);
  app.coincident(arm.corners[1], rail);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(arm.corners[2]->at - before), 1e-9);
}

// All were drawn in place, but elsewhere. On six rods a part has many places, such as its mirror image close
// by.
TEST(mated_part, moves_rigidly_with_a_part_on_six_rods) {
  for (const double turn : {0.0, 1.0, 3.0})
    for (const double way : {0.1, 1.0, 30.0}) {
      application app;
      const part frame(app, {}), arm(app, {9, 0, 1}), hand(app, {9, 6, 6});
      app.fixed(app.point(3000 * x));  // beside which all this is small
      const motion away =
          motion::translation(way * vec{2, 3, 10}) * motion::rotation({}, unit({1, 1, 0}), turn);
      // Three fixed points pull the frame to its new place and leave it no freedom. The arm and
      // the hand are tied to it by distances alone and have to follow.
      for (geometry* corner : frame.corners) {
        geometry* const there = app.point(corner->at);
        there->move(away);
        app.coincident(corner, app.fixed(there));
      }
      const joint joints[] = {{frame, arm}, {arm, hand}};
      // Three rods hold corner 0, two hold corner 1 and one holds corner 2. That is as many as a
      // rigid part has freedoms, but each step has two answers, so the rods alone do not tell
      // which place is meant.
      for (const auto& [a, b, before] : joints)
        for (const auto& [from, to] : {std::pair{0, 0}, {1, 0}, {2, 0}, {0, 1}, {2, 1}, {1, 2}})
          app.distance(a.corners[from], b.corners[to], length(a.corners[from]->at - b.corners[to]->at));
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << turn << ", " << way;
      for (const joint& each : joints) EXPECT_LT(each.bend(), 1e-6) << turn << ", " << way;
    }
}

// Two or three joints place the next one. All move with the first bar, and none folds over, which would be
// another solution.
TEST(changed_value, folds_no_joint_of_a_long_girder) {
  for (const std::size_t held_by : {2, 3}) {
    application app;
    geometry* sheet = app.fixed(app.plane({}, z));
    std::vector<geometry*> joints;
    dimension* first_bar = nullptr;
    for (std::size_t i = 0; i < 400; ++i) {
      // Held by two, the angle grows by half a turn, which gives a flat zigzag between x = 1 and x
      // = -1. Held by three, it grows by a third of a turn, and the joints wind around the y axis.
      const double round = 2.0 * std::numbers::pi / double(held_by) * double(i);
      const vec at{std::cos(round), 0.5 * double(i), held_by == 2 ? 0.0 : std::sin(round)};
      geometry* joint = app.point(at);
      if (i < held_by) app.fixed(joint);
      if (i >= held_by && held_by == 2) app.coincident(joint, sheet);
      for (std::size_t k = held_by; k > 0 && i >= held_by; --k) {
        dimension* bar = app.distance(joint, joints[i - k], length(at - joints[i - k]->at));
        // The first bar leads from the first joint that is not fixed back to joint 0.
        if (!first_bar) first_bar = bar;
      }
      joints.push_back(joint);
    }
    // Twice the signed area of a triangle, or six times the signed volume of a tetrahedron.
    // Folding a joint over changes the sign, though every bar keeps its length.
    const auto bend_at = [&](std::size_t i) {
      const vec a = joints[i + 1]->at - joints[i]->at, b = joints[i + 2]->at - joints[i]->at;
      return dot(cross(a, b), held_by == 2 ? z : joints[i + 3]->at - joints[i]->at);
    };
    app.evaluate();
    const vec end = joints.back()->at;
    const double even = bend_at(390), odd = bend_at(391);
    first_bar->value *= 1.1;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    // The girder is about 200 long, so a small turn at its start carries the end far.
    EXPECT_GT(length(joints.back()->at - end), 5);
    // The changed bar belongs to the first triangle or tetrahedron only, so later ones keep their
    // shape. Neighbours in the zigzag have opposite signs, hence one reference for even and one
    // for odd places.
    for (std::size_t i = 10; i < 396; ++i) EXPECT_NEAR(bend_at(i), i % 2 ? odd : even, 1e-6) << i;
  }
}

// The leg of a triangle is drawn from or to the corner about which it turns.
TEST(changed_value, turns_a_leg_with_its_end) {
  for (const bool leads_to_corner : {true, false}) {
    application app;
    const auto from_corner = [](double angle) { return 7 * vec{std::cos(angle), std::sin(angle), 0}; };
    geometry *sheet = app.fixed(app.plane({}, z)), *corner = app.fixed(app.point({})),
             *base = app.fixed(app.line({}, x)), *end = app.point(from_corner(0.6)),
             *leg = leads_to_corner ? app.line(end->at, -end->at) : app.line({}, end->at);
    for (geometry* each : {end, leg}) app.coincident(each, sheet);
    for (geometry* each : {corner, end}) app.coincident(each, leg);
    app.distance(corner, end, 7);
    dimension* angle = app.angle(base, leg, 0);
    for (const double value : {0.6, 2.5, 0.1}) {
      // A leg drawn towards the corner points the other way, so the end at 0.6 needs an angle of
      // pi - 0.6, about 2.54. The end has to arrive at the same place in both cases.
      angle->value = leads_to_corner ? std::numbers::pi - value : value;
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_LT(length(end->at - from_corner(value)), 1e-6) << leads_to_corner << ", " << value;
    }
  }
}

// A line of a given length is drawn on a flap. The flap opens, and the line gets longer.
TEST(changed_value, keeps_the_senses_of_a_drawing_on_a_flap) {
  for (const double opening : {1.5, 3.0}) {
    application app;
    const part frame(app, {}), flap(app, {});
    app.fixed(frame.set);
    hinge(app, frame, flap, {}, y);
    geometry *sheet = flap.with(app, app.plane({}, z)), *edge = flap.with(app, app.line({}, x));
    dimension* angle =
        app.angle(sheet, frame.with(app, app.plane({}, z)), 0)->about(frame.with(app, app.line({}, y)));
    // These three belong to no part. Only the constraints to the sheet, the edge and the corner of
    // the flap make them follow.
    geometry *start = app.point({}), *end = app.point(40 * x), *line = app.line({}, x);
    for (geometry* each : {start, end, line}) app.coincident(each, sheet);
    for (geometry* each : {start, end}) app.coincident(each, line);
    app.coincident(start, flap.corners[0]), app.parallel(line, edge);
    dimension* width = app.distance(start, end, 40);
    app.evaluate();
    angle->value = opening, width->value = 50;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Parallel lines may also point in opposite directions, and a length of 50 also holds on the
    // other side of the start. With an opening of 3 the edge is almost reversed in space, so
    // keeping the old direction of the line would pick the wrong sense.
    EXPECT_NEAR(dot(line->along, edge->along), 1, 1e-9) << opening;
    EXPECT_NEAR(dot(end->at - start->at, edge->along), 50, 1e-6) << opening;
  }
}

TEST(changed_value, returns_all_when_changed_back) {
  application app;
  const part bar(app, {}), block(app, {40, 3, 0});
  const part frame(app, {0, -50, 0});
  app.fixed(frame.set);
  hinge(app, frame, bar, {}, z);
  dimension* angle = app.angle(frame.with(app, app.plane({}, y)), bar.with(app, app.plane({}, y)), 0)
                         ->about(frame.with(app, app.line({}, z)));
  // Three constraints leave the block half of its six freedoms. That it comes back is therefore
  // not given by the constraints, but by how each evaluation chooses among the solutions.
  app.distance(block.corners[0], bar.with(app, app.plane({}, y)), 3);
  app.coincident(block.corners[0], frame.with(app, app.plane({}, z)));
  app.distance(block.corners[1], bar.corners[1], length(block.corners[1]->at - bar.corners[1]->at));
  app.evaluate();
  std::vector<vec> before;
  for (const geometry* each : block.corners) before.push_back(each->at);
  for (const double value : {0.4, 0.0, 1.0, 0.0}) {
    angle->value = value;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
  for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(length(block.corners[i]->at - before[i]), 1e-6);
}

TEST(changed_value, returns_all_beside_an_equation) {
  application app;
  const part frame(app, {}), arm(app, {2, 0, -6});
  hang_by_two_threads(app, frame, arm);
  // The vector leads from corner 2 of the frame at {0, 10, 0} to corner 1 of the arm at {12, 0,
  // -6}, so this length, about 16.7, is true as drawn.
  dimension* reach = app.distance(frame.corners[2], arm.corners[1], length(vec{12, -10, -6}));
  app.evaluate();
  const vec before = arm.corners[2]->at;
  for (const double by : {2.0, -2.0}) {
    // The steps add up: first 2 longer, then back to the starting value.
    reach->value += by;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
  }
  EXPECT_LT(length(arm.corners[2]->at - before), 1e-6);
}

// A bead on a wire, a ball on a dish: the body on which they lie moves by 60.
TEST(moved_body, moves_what_can_slide_on_it) {
  const auto wire = [](double t) { return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  const auto dish = [](double u, double v) {
    return in_memory::surface_point{
        {u, v, u * u + v * v}, {1, 0, 2 * u}, {0, 1, 2 * v}, {0, 0, 2}, {}, {0, 0, 2}};
  };
  for (const bool is_wire : {true, false}) {
    SCOPED_TRACE(is_wire);
    application app;
    auto* carrier = is_wire ? app.curve(wire, {-3, 3}) : app.surface(dish, {-3, 3}, {-3, 3});
    auto *front = app.plane({}, {1, 0, 0}), *bead = app.point(is_wire ? vec{1, 1, 0} : vec{1, 1, 2});
    // The curve or surface shares a set with the front plane, so moving the plane through its
    // distance moves the carrier.
    app.set({carrier, front, app.point({1, 2, 3})});
    auto* gap = app.distance(front, app.fixed(app.plane({-5, 0, 0}, {1, 0, 0})), 5);
    app.coincident(bead, carrier);
    app.evaluate();
    const vec before = bead->at;
    gap->value = 65;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The bead could lie elsewhere on the carrier and still satisfy the coincidence. It must keep
    // its place there and travel by 65 - 5 = 60.
    EXPECT_LT(length(bead->at - before - vec{60, 0, 0}), 1e-6);
  }
}

TEST(moved_body, leaves_a_body_that_only_has_the_same_radius) {
  application app;
  auto* floor = app.fixed(app.plane({}, z));
  auto *pipe = app.cylinder({0, 0, 6}, y, 2), *ring = app.circle({20, 0, 3}, x, 2);
  app.equal_radius(pipe, ring);
  auto* height = app.distance(pipe, floor, 6);
  app.evaluate();
  const vec before = ring->at;
  height->value = 8;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // The shared radius does not change when the pipe rises by 2, so the ring must not move even by
  // a rounding error.
  EXPECT_EQ(ring->at, before);
}

// A translation of less than 0.15 is enough.
TEST(mated_part, moves_no_farther_than_needed_when_all_are_new) {
  application app;
  auto *top = app.plane({4, 1, 4}, z), *edge = app.line({2, 1, 4}, y),
       *wall = app.plane({1, 0, 4}, {-1, 0, 0});
  app.set({top, edge, wall});
  auto *pin = app.line({3.032, -0.0013, 3.0445}, unit({-0.001, 1, 0.0062})),
       *base = app.plane({3.017, 3.011, 1.063158}, unit({-0.0058, 0.0062, -1}));
  app.set({pin, base});
  const vec turn{0.0172, -0.0212, -0.0125};
  // The vector serves as axis and, by its length of about 0.03, as angle. The third body is drawn
  // displaced as a whole by this small motion; undoing it would bring its lid back to height 4,
  // where the edge is.
  const motion away =
      motion::translation({-0.016, 0.0188, 0.1061}) * motion::rotation({2, 1, 0}, turn, length(turn));
  auto *front = app.plane(away({1, 2, 1}), away.turn({0, -1, 0})),
       *back = app.plane(away({4, 2, 4}), away.turn(y)), *lid = app.plane(away({2, 1, 4}), away.turn(z)),
       *corner = app.point(away({2, 1, 0}));
  app.set({front, back, lid, corner});
  const vec before = corner->at;
  app.fixed(top);
  app.fixed(edge);
  app.fixed(wall);
  app.perpendicular(pin, top);
  app.distance(corner, base, 1);
  app.coincident(edge, lid);
  app.perpendicular(front, top);
  app.perpendicular(wall, back);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(corner->at - before), 0.5);
}

}  // namespace
