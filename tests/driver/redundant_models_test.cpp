// Models that say more than is needed, run through whole evaluations: what holds already must not disturb.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "application/application.h"

namespace {

using geometry = application::geometry;

// Geometry on a grid, where much is parallel, concentric or equally far apart, with constraints that hold.
class grid_model {
 public:
  // The standard fixes the sequence that mt19937 yields for a seed, so a seed that fails in a test
  // rebuilds the very same model.
  explicit grid_model(unsigned seed) : random_(seed) {}

  // Appends to parts_ and before_ together, so that one index means the same part in both. Call it
  // before add_constraints, which draws its pairs from parts_.
  void add_geometry(int count) {
    // All parts get the same motion. What was parallel, concentric or equally far apart on the
    // grid remains so, while the coordinates are no longer round numbers along the axes.
    const motion turn = motion::rotation({1, 2, 3}, {1, 2, -1}, 0.7);
    for (; count > 0; --count) {
      // Initialisers in braces are evaluated from left to right, so the three draws come in a
      // fixed order and a seed keeps its meaning.
      const vec at{1.0 * below(3), 1.0 * below(3), 1.0 * below(3)}, axes[]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
      const vec along = axes[below(3)];
      // One of each kind is built in every round, but only one is picked. The other five don't
      // enter parts_, so they get no constraint here, and is_unchanged() and is_solved() don't
      // look at them.
      geometry* made[]{app.point(at),        app.line(at, along),
                       app.plane(at, along), app.cylinder(at, along, 1),
                       app.sphere(at, 1),    app.circle(at, along, 1)};
      parts_.push_back(made[below(std::size(made))]);
      parts_.back()->move(turn);
      // About one part in four is fixed. The rest can move, which is what gives an evaluation the
      // chance to disturb them.
      if (below(4) == 0) app.fixed(parts_.back());
      // This is a copy, taken after the turn. Taken before it, every turned part would seem to
      // have been changed by the evaluation.
      before_.push_back(*parts_.back());
    }
  }
  // Draws pairs and kinds at random until count constraints that hold already are kept. It needs
  // two parts or more, at least one of them not fixed, or the loop has no pair to accept and
  // doesn't end. A pair may be drawn again with the same kind, so true duplicates can occur as
  // well.
  void add_constraints(int count) {
    while (count > 0) {
      geometry *a = parts_[below(parts_.size())], *b = parts_[below(parts_.size())];
      // A part can't be constrained to itself, and between two fixed parts there is nothing left
      // to solve.
      if (a == b || (a->is_fixed && b->is_fixed)) continue;
      auto* tried = make(below(7), a, b);
      tried->rigidity = HXL3_DIMENSION_RIGID;
      // There are three outcomes: a kind that doesn't exist for this pair is marked as erased, one
      // that exists but doesn't hold is erased through the application, and one that holds is
      // kept. Only the last lowers count, so failed tries cost nothing but another draw.
      if (!app.node(tried))
        tried->is_erased = true;  // there is no such constraint
      else if (!app.satisfied(tried))
        app.erase(tried);
      else
        constraints_.push_back(tried), --count;
    }
  }
  // Compares place and direction with the copies in before_. A direction turned to its opposite
  // counts as a change, though the axis would be the same line. Radii are not compared.
  bool is_unchanged() const {
    for (std::size_t i = 0; i < parts_.size(); ++i)
      if (length(parts_[i]->at - before_[i].at) + length(parts_[i]->along - before_[i].along) > 1e-6)
        return false;
    return true;
  }
  // Asks for the statuses that an evaluation leaves, so call it after app.evaluate(). Parts may be
  // under-defined, since random constraints seldom pin everything down, but each kept constraint
  // must be solved.
  bool is_solved() {
    const auto has_place = [this](geometry* g) {
      const HXL3_g_node_status status = app.status(g);
      return status == HXL3_G_FIXED || status == HXL3_G_WELL_DEFINED || status == HXL3_G_UNDER_DEFINED;
    };
    const auto holds = [this](in_memory::dimension* d) { return app.status(d) == HXL3_D_SOLVED; };
    return std::ranges::all_of(parts_, has_place) && std::ranges::all_of(constraints_, holds);
  }

  application app;

 private:
  // Gives 0 to limit - 1. A limit of 0 would divide by zero, so parts_ must not be empty when a
  // part is drawn.
  int below(std::size_t limit) { return static_cast<int>(random_() % limit); }
  in_memory::dimension* make(int type, geometry* a, geometry* b) {
    switch (type) {
      case 0: return app.concentric(a, b);
      case 1: return app.parallel(a, b);
      case 2: return app.perpendicular(a, b);
      case 3: return app.coincident(a, b);
      case 4: return app.tangent(a, b);
      // Types 5 and 6 end here, as distances of 1 and 2, which are common on a grid with a step of
      // 1.
      default: return app.distance(a, b, type - 4.0);
    }
  }

  // The one source of all draws: another draw, or another order of calls, changes the model that
  // belongs to each seed.
  std::mt19937 random_;
  std::vector<geometry*> parts_;
  std::vector<in_memory::dimension*> constraints_;
  // before_[i] is parts_[i] as it was when it was added.
  std::vector<geometry> before_;
};

// The constraints were kept because they held, so the starting geometry is a solution, and the
// evaluation must both find the model solved and leave it in place.
TEST(redundant_models, stay_as_they_are) {
  for (unsigned seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    grid_model model(seed);
    model.add_geometry(5);
    model.add_constraints(9);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_TRUE(model.is_solved());
    EXPECT_TRUE(model.is_unchanged());
  }
}

// The pin is where the drum touches the ball that its distance from the hub means. All is said twice.
TEST(redundant_models, are_solved_where_they_barely_fit) {
  // With 0 the start is the solution itself: pin (2, 1, 0) and ball (2, 0, 0). With 0.05 both must
  // be moved there or to another place that fits.
  for (const double off : {0.0, 0.05}) {
    application app;
    auto *hub = app.fixed(app.point({})), *drum = app.fixed(app.cylinder({}, {0, 0, 1}, 1));
    auto *pin = app.point({2 - off, 1 + off, off}), *ball = app.sphere({2 + off, -off, off}, 1);
    // A sphere of radius 2 about the hub and a cylinder of radius 2 about the drum's axis only
    // touch, in the circle at z = 0. The same goes for the pin with the square root of 5, as 2² +
    // 1² = 5. The last distance agrees too: from (2, 0, 0) to (2, 1, 1) it is the square root of 1
    // + 1.
    const auto said = {app.distance(ball, pin, 1),
                       app.coincident(ball, pin),
                       app.distance(ball, hub, 2),
                       app.distance(ball, drum, 2),
                       app.distance(pin, hub, std::sqrt(5.0)),
                       app.distance(pin, drum, std::sqrt(5.0)),
                       app.distance(ball, app.fixed(app.sphere({2, 1, 1}, 1)), std::sqrt(2.0))};
    for (auto* each : said) each->rigidity = HXL3_DIMENSION_RIGID;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (auto* each : said) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
  }
}

TEST(redundant_models, with_bodies_are_solved) {
  application app;
  auto *drum = app.cylinder({}, {0, 0, 1}, 1), *axle = app.cylinder({0, 2, 0}, {1, 0, 0}, 1);
  // From here the two cylinders move as one body, so both pairs of constraints below act on the
  // same body.
  app.set({drum, axle});
  auto *rim = app.point({1, 0, 0}), *rail = app.line({0, 3, 0}, {0, 0, 1});
  app.coincident(rim, drum);
  // The drum has radius 1, so a point on it is 1 from its axis: this repeats the line above.
  // Likewise the rail at y = 3 is 1 from the axle's axis at y = 2, which is what touching it
  // means.
  app.distance(rim, drum, 1)->rigidity = HXL3_DIMENSION_RIGID;
  app.tangent(rail, axle);
  app.distance(rail, axle, 1)->rigidity = HXL3_DIMENSION_RIGID;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Nothing is fixed, so the whole can still move.
  EXPECT_EQ(app.status(drum), HXL3_G_UNDER_DEFINED);
}

TEST(redundant_models, hold_a_body_also_where_one_of_its_radii_is_shared) {
  application app;
  auto *face = app.plane({}, {1, 0, 0}), *hole = app.circle({}, {0, 0, 1}, 1);
  app.set({face, hole});
  auto *pin = app.circle({3, 0, 0}, {0, 0, 1}, 1), *axis = app.fixed(app.line({}, {0, 0, 1}));
  app.coincident(face, axis);
  app.concentric(hole, axis);
  app.parallel(pin, axis);
  // The pin is outside the body but shares the radius of the hole inside it, which ties a part of
  // the body to something beyond it.
  app.equal_radius(pin, hole);
  app.perpendicular(pin, face);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The body can still slide along the fixed axis, as nothing sets its height.
  EXPECT_EQ(app.status(hole), HXL3_G_UNDER_DEFINED);
}

TEST(a_point, stands_on_the_axis_of_a_fixed_circle_beside_a_plane_through_its_centre) {
  application app;
  auto *rim = app.fixed(app.circle({}, {0, 0, 1}, 1)), *plane = app.fixed(app.plane({}, {0.8, 0, 0.6}));
  auto* point = app.point({0, 0, 1});
  app.concentric(point, rim);
  // At height h on the axis the point is 0.6 · |h| from the plane, so only h = 1 and h = -1 fit.
  // Both are single places, hence well-defined, and the point starts at the first.
  app.distance(point, plane, 0.6);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(point), HXL3_G_WELL_DEFINED);
}

// It lies on the axis, but needn't be the centre.
TEST(a_point, on_the_axis_of_a_circle_leaves_the_body_of_the_circle_where_it_is) {
  application app;
  // The axis runs through (2, 0, 1) along (2, 0, 1), so it passes through the origin, where the
  // point starts and where the plane z = 0 cuts it. All holds at once, and the body has no cause
  // to move. Were the point taken for the centre, the circle would have to come down to the plane.
  auto* bore = app.circle({2, 0, 1}, {2, 0, 1}, 1);
  app.set({bore, app.point({7, 7, 7}), app.point({7, 8, 7})});
  auto* point = app.point({});
  app.concentric(point, bore);
  app.coincident(point, app.fixed(app.plane({}, {0, 0, 1})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(bore->at - vec{2, 0, 1}), 1e-9);
}

TEST(a_plane, gives_its_radius_to_each_of_two_coaxial_cylinders_that_touch_it) {
  application app;
  auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
  // The sleeve is wrong in both height and radius. The pin's radius of 2 puts the common axis 2
  // above the floor, and touching the floor from there makes the sleeve's radius 2 as well.
  auto *pin = app.cylinder({0, 0, 2}, {1, 0, 0}, 2), *sleeve = app.cylinder({0, 0, 2.1}, {1, 0, 0}, 1.5);
  app.concentric(pin, sleeve);
  app.tangent(floor, pin);
  app.tangent(floor, sleeve);
  app.radius(pin, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(sleeve->radius, 2, 1e-7);
}

TEST(equal_radii, may_each_be_asked_for) {
  for (const bool has_known : {false, true}) {
    application app;
    auto *pin = app.cylinder({}, {0, 0, 1}, 1.2), *hole = app.cylinder({5, 0, 0}, {1, 0, 0}, 1.1);
    auto *ball = app.sphere({0, 5, 0}, 1.3), *gauge = app.sphere({0, 0, 5}, 1);
    // The third follows from the first two, and the ball gets its radius of 1 only through the
    // hole. The fixed gauge, also of radius 1, says the same once more.
    std::vector<in_memory::dimension*> asked{app.radius(pin, 1), app.radius(hole, 1),
                                             app.equal_radius(pin, hole), app.equal_radius(hole, ball)};
    if (has_known) asked.push_back(app.equal_radius(pin, app.fixed(gauge)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (auto* each : asked) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
  }
}

TEST(two_values, between_two_points_leave_the_rest_to_be_solved) {
  application app;
  auto *a = app.point({}), *b = app.point({1, 0, 0}), *c = app.point({3, 1, 0});
  auto* floor = app.fixed(app.plane({0, 0, -1}, {0, 0, 1}));
  // The two distances contradict each other, and the points are named in opposite order, so both
  // must be recognised as the same pair.
  const auto wrong = {app.distance(a, b, 1), app.distance(b, a, 2)};
  const auto right = {app.distance(b, c, 4), app.coincident(c, floor), app.distance(a, floor, 3)};
  app.evaluate();
  for (auto* each : wrong) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
  for (auto* each : right) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
  // Which of the two points is blamed is left open, so the lesser of both statuses is compared.
  EXPECT_EQ(std::min(app.status(a), app.status(b)), HXL3_G_OVER_DEFINED);  // one of them stays
  EXPECT_EQ(app.status(c), HXL3_G_UNDER_DEFINED);
}

TEST(two_values, leave_the_rest_to_be_solved_also_with_duplicates) {
  application app;
  auto *base = app.fixed(app.point({})), *mid = app.point({2, 0, 0.1}), *end = app.point({8, 1, 0});
  // A contradictory pair hangs on mid, which also has an agreeing pair to the base. Only the
  // former may be blamed.
  const auto wrong = {app.distance(end, mid, 6.2), app.distance(mid, end, 6.5)};
  const auto right = {app.distance(mid, base, 2), app.distance(base, mid, 2)};
  app.evaluate();
  for (auto* each : wrong) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
  for (auto* each : right) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
}

// A plane may lie over a circle or stand beside it.
TEST(a_circle, keeps_two_constraints_to_a_plane_or_cylinder) {
  // Each entry takes both the plane and the cylinder, so that one loop can run them all, and
  // leaves the one it doesn't use unnamed.
  const std::function<void(application&, geometry*, geometry*, geometry*)> said[] = {
      [](application& app, geometry* rim, geometry* face, geometry*) {
        app.distance(rim, face, 2);
        app.parallel(rim, face);
      },
      [](application& app, geometry* rim, geometry* face, geometry*) {
        app.tangent(rim, face);
        app.perpendicular(rim, face);
      },
      [](application& app, geometry* rim, geometry*, geometry* drum) {
        app.coincident(rim, drum);
        app.tangent(rim, drum);
      },
      [](application& app, geometry* rim, geometry*, geometry* drum) {
        app.concentric(rim, drum);
        app.tangent(rim, drum);
      },
  };
  // The reference matters: the message below finds the number of the case from the address of say
  // within said, which a copy wouldn't have.
  for (const auto& say : said)
    for (int held = 0; held < 3; ++held) {
      application app;
      // The plane and the cylinder start slightly tilted and displaced, so the constraints have to
      // be brought about.
      auto *rim = app.circle({}, {0, 0, 1}, 1), *face = app.plane({0.9, 0, 2}, unit({0.1, 0.2, 1}));
      auto* drum = app.cylinder({0, 0.1, 1}, unit({0.1, 0, 1}), 1);
      // With held at 0 everything may move, at 1 the circle is fixed, and at 2 the plane and
      // cylinder are.
      if (held == 1) app.fixed(rim);
      if (held == 2) app.fixed(face), app.fixed(drum);
      say(app, rim, face, drum);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << "case " << &say - said << ", held " << held;
    }
}

// Its place along the axis is free, but doesn't help to keep a third distance of the axis.
TEST(a_circle, with_an_axis_that_is_known_leaves_distances_to_others) {
  application app;
  auto *rim = app.circle({3, 3, 3}, unit({0.01, 1, 0}), 1), *drum = app.cylinder({}, unit({0, 1, 0.01}), 1);
  auto *post = app.cylinder({4.05, 1.5, 0}, unit({0.01, 0, 1}), 1), *pivot = app.fixed(app.point({3, 1, 3}));
  app.parallel(rim, drum);
  // The pivot is fixed and the direction comes from the drum, so the circle's axis can only turn
  // along with the drum. Sliding the circle along that axis leaves the distance to the post, 1.05
  // or so at the start, as it is.
  app.concentric(pivot, rim);
  app.distance(rim, post, 1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// A point can't be nearer to a line than to the plane that holds the line.
TEST(a_constraint, has_the_same_status_as_its_duplicates) {
  const vec normal = unit({0.9, 0.1, 0.3});
  application app;
  auto *point = app.point({1, 1, 3}), *plane = app.plane({-1, 0, 3}, normal);
  // The cross product is at right angles to the normal, so the line starts parallel to the plane.
  auto* line = app.line({-1, -1, 2}, unit(cross(normal, {0.2, 0.3, 0.9})));
  app.coincident(line, plane);
  app.distance(line, point, 2);
  // The line lies in the plane and is 2 from the point, so the plane is at most 2 away and 2.6
  // can't be met. Both copies must say so, whichever comes first.
  const auto said_twice = {app.distance(point, plane, 2.6), app.distance(plane, point, 2.6)};
  app.evaluate();
  for (auto* each : said_twice) EXPECT_EQ(app.status(each), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
}

// The lid and the place of the ball are known, and its radius is if it was asked for. The bead swings about
// it.
TEST(geometry, has_the_same_status_with_a_duplicate_constraint) {
  for (const bool has_radius : {false, true})
    for (const int times : {1, 2}) {
      SCOPED_TRACE(testing::Message() << "radius " << has_radius << ", times " << times);
      application app;
      auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *lid = app.plane({0, 0, 5.41}, {0, 0, 1});
      auto *peg = app.point({1, 1, 2.3}), *ball = app.sphere({4, 1, -5.59}, 1), *bead = app.point({9, 3, -2});
      app.parallel(lid, floor);
      app.distance(peg, floor, 2.3);
      // The peg at height 2.3 puts the lid at 2.3 + 3.1 = 5.4, near its start at 5.41, and so the
      // ball at 5.4 - 11 = -5.6. The peg can still slide sideways, yet the lid is well-defined.
      app.distance(peg, lid, 3.1);
      app.distance(ball, lid, 11);
      app.distance(ball, app.fixed(app.plane({}, {1, 0, 0})), 4);
      app.distance(ball, app.fixed(app.plane({}, {0, 1, 0})), 1);
      if (has_radius) app.radius(ball, 1);
      for (int i = 0; i < times; ++i) app.distance(bead, ball, 6.5);
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_EQ(app.status(lid), HXL3_G_WELL_DEFINED);
      // The centre is known either way. Without a radius constraint the size is still free, and
      // that alone makes the ball under-defined.
      EXPECT_EQ(app.status(ball), has_radius ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED);
      for (auto* free : {peg, bead}) EXPECT_EQ(app.status(free), HXL3_G_UNDER_DEFINED);
    }
}

// The axis turns about the centre of the ball, and the drum with it.
TEST(geometry, that_is_rigid_can_still_move_as_a_whole) {
  for (const int times : {1, 2}) {
    application app;
    auto *drum = app.cylinder({0, 1, 0.01}, unit({0.01, 1, 0}), 2), *axis = app.line({0.02, 0, 0}, {0, 1, 0});
    app.distance(axis, app.fixed(app.sphere({}, 1)), 0);
    app.distance(drum, axis, 0);
    // Parallel and at distance 0, the two axes are one line. Saying it twice mustn't make that
    // line seem better defined.
    for (int i = 0; i < times; ++i) app.parallel(axis, drum);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (auto* free : {drum, axis}) EXPECT_EQ(app.status(free), HXL3_G_UNDER_DEFINED) << times;
  }
}

TEST(geometry, has_the_same_status_when_it_is_evaluated_again) {
  application app;
  auto *rail = app.line({-1.6, 0.8, 4.3}, {0.2, 0.5, 0.9}), *ball = app.sphere({0.9, 0.2, 1.7}, 1);
  for (int i = 0; i < 2; ++i) app.distance(rail, ball, 3);
  // Has nothing to do with the rail and the ball. It is erased after the first evaluation, so the
  // later ones run on a changed model.
  auto* other = app.distance(app.point({}), app.point({5, 0, 0}), 2.5);
  app.evaluate();
  app.erase(other);
  for (int i = 0; i < 3; ++i) {
    app.re_evaluate(true);
    EXPECT_EQ(app.status(rail), HXL3_G_UNDER_DEFINED);
    EXPECT_EQ(app.status(ball), HXL3_G_UNDER_DEFINED);
  }
}

// Whatever the heights of the shelves, they can stand square to the rail.
TEST(a_contradiction, is_blamed_only_on_constraints_that_take_part_in_it) {
  application app;
  auto* rail = app.fixed(app.line({}, {1, 0, 0}));
  auto *shelf = app.plane({0, 0, 2}, {0, 0, 1}), *lid = app.plane({0, 0, 1}, {0, 0, 1});
  // Parallel planes that are 2 and 1 from the rail are 1 or 3 apart, not 1.3. All three distances
  // are needed for the contradiction, so all three are blamed.
  const auto heights = {app.distance(shelf, rail, 2), app.distance(lid, rail, 1),
                        app.distance(lid, shelf, 1.3)};
  auto* square = app.perpendicular(shelf, rail);
  app.evaluate();
  for (auto* each : heights) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
  EXPECT_EQ(app.status(square), HXL3_D_SOLVED);
}

// Else it would stand up, with its axis along the plane.
TEST(circles, stay_flat_beside_a_plane_if_they_nearly_are) {
  application app;
  auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *flat = app.circle({0, 0, 4}, {0, 0.01, 1}, 1),
       *upright = app.circle({0, 0, 4}, {0, 0.01, 1}, 1);
  // Both circles start alike, 4 high and tilted by 0.01, so only the angle below tells them apart.
  for (auto* rim : {flat, upright}) app.distance(rim, floor, 3)->to_centre();
  app.angle(upright, floor, std::acos(0));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The sign counts too: a circle turned over would have -1 here.
  EXPECT_NEAR(flat->along.z, 1, 1e-9);
}

// Their axes lie equally high above the plane: where they cross, they have no distance.
TEST(circles, beside_a_plane_are_parallel_if_their_axes_cannot_cross) {
  application app;
  auto* floor = app.plane({}, {0, 0, 1});
  // Distances hold between the axes here: at the start they run almost along x, 1 apart in y. Both
  // lie in the plane 3 above the floor, where lines that aren't parallel meet, so the small tilt
  // of the first has to go.
  auto *one = app.circle({0, 0, 3}, unit({1, 0.01, 0.02}), 1), *other = app.circle({4, 1, 3}, {1, 0, 0}, 1);
  for (auto* rim : {one, other}) app.distance(rim, floor, 3);
  app.distance(one, other, 1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
