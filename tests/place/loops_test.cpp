// Distances that add up around loops, and what they tell about sides and senses.

#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "application/application.h"
#include "support/current_system.h"

namespace {

using geometry = in_memory::geometry;

// Closed chains of distances, angles and contacts are posed to an application, and the solver has
// to pick the sides and senses with which they close. As a rule the values are taken from one
// arrangement known to work, so a solution exists; the geometry is then displaced, one piece is
// fixed, and evaluate() has to bring back a state that satisfied() accepts. One test breaks its
// loop on purpose and expects the opposite. Random models come from seeded generators, and the
// seed or round is printed with a failure. Every test run builds its own application, so no solver
// state passes between models.
struct loops_of_places : testing::Test, current_system {};

// Builds 4 to 11 shelves at random heights and ties them by the differences of those heights, so
// at least one arrangement fulfils all distances. The constructor leaves them in that arrangement;
// disturb() has to be called to give the solver something to do.
class random_shelves {
 public:
  explicit random_shelves(unsigned seed) : random_(seed) {
    const int count = 4 + below(8);
    for (int i = 0; i < count; ++i) {
      heights_.push_back(number(10));
      is_upward_.push_back(below(2) == 0);
      const vec at{number(3), number(3), heights_[i]};
      // All four are created in the app for each shelf, even when a plane is chosen below. Those
      // not chosen stay there without constraints.
      geometry* between[]{app.point(at), app.sphere(at, 1), app.cylinder(at, {1, 0, 0}, 1),
                          app.circle(at, {0, 1, 0}, 1)};
      // The first three shelves are planes without exception, because tie() needs a plane at one
      // end and the next loop picks its partners among these three.
      shelves.push_back(i > 2 && below(4) == 0 ? between[below(4)]
                                               : app.plane(at, {0, 0, is_upward_[i] ? 1.0 : -1.0}));
    }
    // Links every shelf to an earlier one, so all hang together with the first, which is fixed.
    // Shelf 1 can only get shelf 0, and shelf 7 gets one of 0, 1 and 2.
    for (int i = 1; i < count; ++i) tie(i, below(std::min(i, 3)));
    // These extra ties close the loops. Some draws add nothing, as tie() drops a shelf paired with
    // itself and pairs without a plane.
    for (int i = 0; i < count; ++i) tie(below(count), below(count));
    app.fixed(shelves.front());
  }

  // Moves each free shelf by itself, so the distances no longer hold. A shift of 9 allows turns of
  // up to 0.9 radians, one of 0.1 only 0.01.
  void disturb(double shift) {
    for (geometry* shelf : shelves) {
      if (shelf->is_fixed) continue;
      const vec axis{number(1), number(1), number(1)};
      shelf->move(motion::translation({number(shift), number(shift), number(shift)}) *
                  motion::rotation({1, 2, 3}, axis, number(0.1 * shift)));
    }
  }

  application app;
  std::vector<geometry*> shelves;
  std::vector<application::dimension*> distances;

 private:
  int below(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }
  double number(double most) { return std::uniform_real_distribution(-most, most)(random_); }

  // On one side, or on any.
  void tie(int a, int b) {
    // The plane has to come first, since the side given below is a half space of shelves[a].
    if (shelves[a]->type != HXL3_PLANE) std::swap(a, b);
    if (a == b || shelves[a]->type != HXL3_PLANE) return;
    const double height = heights_[b] - heights_[a];
    // The value has lost its sign, so b could be above or below a. The loops have to decide,
    // except where a side is given.
    distances.push_back(app.distance(shelves[a], shelves[b], std::abs(height)));
    // One tie in five names the side. It is positive when b lies where a looks: with a at 4
    // looking down and b at 1, height is -3, both comparisons are false, and the side is positive.
    if (below(5) == 0)
      distances.back()->on_side(
          shelves[a], (height > 0) == is_upward_[a] ? HXL3_HALF_SPACE_POSITIVE : HXL3_HALF_SPACE_NEGATIVE);
  }

  std::mt19937 random_;
  std::vector<double> heights_;
  std::vector<bool> is_upward_;
};

TEST(shelves_at_distances, find_the_order_in_which_all_hold) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    random_shelves model(seed);
    // Every third seed starts close to the solution, the others far from it.
    model.disturb(seed % 3 == 0 ? 0.1 : 9);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied()) << seed;
    // Clears the counts of the first run, so that the second shows whether a solved model is left
    // where it is.
    for (geometry* shelf : model.shelves) shelf->n_moves = 0;
    model.app.evaluate();
    for (geometry* shelf : model.shelves) EXPECT_EQ(shelf->n_moves, 0) << seed;
  }
}

// All start on the floor, where nothing tells to which side they have to go.
TEST(shelves_at_distances, go_to_the_side_that_others_need) {
  for (const double shelf_height : {2, -2})
    for (const double lamp_height : {3, 1, -1, -3})
      for (const bool shelf_is_first : {true, false}) {
        application app;
        auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *shelf = app.plane({}, {0, 0, 1}),
             *lamp = app.point({});
        // Both orders of the arguments are tried, as the result must not depend on which plane is
        // named first.
        shelf_is_first ? app.distance(shelf, floor, 2) : app.distance(floor, shelf, 2);
        // This settles the side of the shelf. With the lamp at 3 and a distance of 1 the shelf
        // must be at 2, because from -2 it would be 5.
        app.distance(lamp, shelf, std::abs(lamp_height - shelf_height));
        // On the vertical line this leaves two places, lamp_height and four times that. For 3 the
        // centre is at 7.5 and the distance 4.5, giving 3 or 12; from 12 a shelf at 2 or -2 would
        // be 10 or 14 away, so only 3 fits.
        app.distance(lamp, app.fixed(app.point({0, 0, 2.5 * lamp_height})), 1.5 * std::abs(lamp_height));
        app.coincident(lamp, app.fixed(app.line({}, {0, 0, 1})));
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << shelf_height << ", " << lamp_height;
      }
}

// What followed from the others doesn't any more.
TEST(shelves_at_distances, are_not_consistent_once_a_value_breaks_the_loop) {
  application app;
  auto* floor = app.fixed(app.plane({0, 0, 0}, {0, 0, 1}));
  auto *shelf = app.plane({0, 0, 2.1}, {0, 0, 1}), *ceiling = app.plane({0, 0, 4.9}, {0, 0, 1});
  app.distance(floor, shelf, 2);
  app.distance(shelf, ceiling, 3);
  // Follows from the other two, as 2 + 3 = 5, and still has to count as solved rather than as a
  // conflict.
  auto* whole = app.distance(floor, ceiling, 5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(whole), HXL3_D_SOLVED);
  // With 2 and 3 kept, floor and ceiling can be 5 or 1 apart but not 6. Both the quick
  // re_evaluate() and a full evaluate() have to notice.
  whole->value = 6;
  app.re_evaluate();
  EXPECT_NE(app.status(whole), HXL3_D_SOLVED);
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
  EXPECT_NE(app.status(whole), HXL3_D_SOLVED);
}

// Lines on a table, each at its angle to the next and the last to the first.
TEST(lines_at_angles, close_their_round_however_each_has_to_turn) {
  std::mt19937 random(1);
  const auto number = [&](double most) { return std::uniform_real_distribution(-most, most)(random); };
  for (int round = 0; round < 60; ++round) {
    application app;
    auto* table = app.fixed(app.plane({}, {0, 0, 1}));
    // Rounds give 3 to 6 lines in turn.
    const std::size_t count = 3 + static_cast<std::size_t>(round % 4);
    std::vector<double> angles;
    std::vector<geometry*> lines;
    for (std::size_t i = 0; i < count; ++i) {
      angles.push_back(number(3));
      lines.push_back(app.line({number(5), number(5), 0}, {std::cos(angles[i]), std::sin(angles[i]), 0}));
      app.coincident(lines[i], table);
    }
    std::vector<application::dimension*> asked;
    // Folds the difference into half a turn and drops its sign: 2.5 and -2.5 differ by 5, which
    // becomes -1.283 and then 1.283. The sense is lost, so the solver must find turns that add up.
    // It reads angles by reference and therefore sees later changes to them.
    const auto between = [&](std::size_t i) {
      return std::abs(std::remainder(angles[i] - angles[(i + 1) % count], 2 * std::numbers::pi));
    };
    for (std::size_t i = 0; i < count; ++i) {
      asked.push_back(app.angle(lines[i], lines[(i + 1) % count], between(i)));
      // The first line stays put because it gets fixed. The leaning axis also lifts the others off
      // the table, by small turns in odd rounds and by up to 3 radians in even ones.
      if (i > 0) lines[i]->move(motion::rotation({}, {0.1, number(0.3), 1}, number(round % 2 ? 0.1 : 3)));
    }
    app.fixed(lines.front());
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << round;

    // Other values that go together.
    angles[1] += 0.01;
    for (std::size_t i : {0, 1}) asked[i]->value = between(i);
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << round;
  }
}

// Blocks lie face on face in a ring, which a pin or a point may close. Each may stand either way up, but only
// some ways let the ring close.
TEST(rings_of_blocks, turn_round_those_that_keep_them_from_closing) {
  std::mt19937 random(1);
  const auto number = [&](double most) { return std::uniform_real_distribution(-most, most)(random); };
  for (int round = 0; round < 60; ++round) {
    application app;
    std::vector<geometry*> lower, upper, blocks;
    // Makes one face of a block. Only the first lower and the last upper one close the ring, and
    // these are planes, cylinders or points depending on the round. The planes look up or down at
    // random, so their directions don't tell how the blocks must stand.
    const auto link = [&](double height, bool closes_ring) {
      const vec at{0, 0, height};
      if (closes_ring && round % 3 == 1) return app.cylinder(at, {1, 0, 0}, 1);
      if (closes_ring && round % 3 == 2) return app.point(at);
      return app.plane(at, {0, 0, random() % 2 ? 1.0 : -1.0});
    };
    double height = 0;
    // The thicknesses add up to zero, with faces at 0, 3, 8, 1, 3 and 0, so the last face meets
    // the first. A negative one puts the upper face below the lower.
    for (double thickness : {3.0, 5.0, -7.0, 2.0, -3.0}) {
      lower.push_back(link(height, blocks.empty()));
      height += thickness;
      upper.push_back(link(height, blocks.size() == 4));
      blocks.push_back(app.set({lower.back(), upper.back()}));
      const motion anywhere = motion::translation({number(9), number(9), number(9)}) *
                              motion::rotation({}, {number(1), number(1), number(1)}, number(3));
      // Both faces get the same motion, which keeps the thickness of the block.
      for (geometry* face : {lower.back(), upper.back()}) face->move(anywhere);
    }
    for (std::size_t i = 0; i + 1 < blocks.size(); ++i) app.coincident(upper[i], lower[i + 1]);
    // Cylinders meet by their axes, while planes and points meet by lying on each other.
    round % 3 == 1 ? app.concentric(upper[4], lower[0]) : app.coincident(upper[4], lower[0]);
    app.fixed(blocks.front());
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << round;
  }
}

// Nothing holds them along their pins, while they turn far until all of these are parallel.
TEST(rings_of_bars, stay_near_along_their_pins) {
  std::mt19937 random(1);
  const auto number = [&random](double most) { return std::uniform_real_distribution(-most, most)(random); };
  const auto some = [&number](double most) {
    const double x = number(most), y = number(most);
    return vec{x, y, number(most)};
  };
  const vec up{0, 0, 1}, corners[] = {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}};
  for (int i = 0; i < 40; ++i) {
    application app;
    geometry* bars[4];
    // Each bar carries an upright pin at its own corner and one at the next, so undisturbed bars
    // form a closed rectangle of 3 by 2.
    for (int bar = 0; bar < 4; ++bar)
      bars[bar] = app.set({app.line(corners[bar], up), app.line(corners[(bar + 1) % 4], up), app.point({})});
    app.fixed(bars[0]);
    for (int bar = 1; bar < 4; ++bar) {
      const motion away = motion::translation(some(2)) * motion::rotation(corners[bar], some(1), number(1.5));
      for (geometry* member : bars[bar]->members) member->move(away);
    }
    for (int bar = 0; bar < 4; ++bar) app.concentric(bars[bar]->members[1], bars[(bar + 1) % 4]->members[0]);
    // A copy, taken after the bars were moved and before solving, to measure how far the solver
    // carries things. Places are compared by index.
    const std::deque<geometry> drawn = app.geometries();
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
    // Sliding along the pins breaks no constraint, so satisfied() alone would accept bars that end
    // up far away.
    for (std::size_t k = 0; k < drawn.size(); ++k)
      EXPECT_LT(length(app.geometries()[k].at - drawn[k].at), 15) << i;
  }
}

// Boxes whose faces keep their distances, more of them than it takes.
TEST(boxes_at_distances, find_their_places_from_anywhere) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    const auto number = [&](double most) { return std::uniform_real_distribution(-most, most)(random); };
    application app;
    struct box {
      std::vector<geometry*> faces;  // two in each direction
      std::vector<double> heights;
    };
    std::vector<box> boxes(4);
    for (box& each : boxes) {
      for (const vec& along : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}}) {
        each.heights.push_back(below(9));
        // The second face is 1 to 5 beyond the first, so a box has thickness in every direction.
        // Heights 4 and 7 give a face at 4 looking back and one at 7 looking forward, both
        // outward.
        each.heights.push_back(each.heights.back() + 1 + below(5));
        for (int side : {0, 1})
          each.faces.push_back(
              app.plane((each.heights.end() - 2)[side] * along, (side == 0 ? -1.0 : 1.0) * along));
      }
      geometry* body = app.set({});
      for (geometry* face : each.faces) app.move_to_set(face, body);
    }
    // Ties two parallel faces by their heights in the undisturbed arrangement. Faces of equal
    // height are made coincident instead of getting a distance of zero.
    const auto tie = [&](const box& a, const box& b) {
      const int direction = 2 * below(3), face_a = direction + below(2), face_b = direction + below(2);
      const double distance = std::abs(a.heights[face_a] - b.heights[face_b]);
      if (distance > 0)
        app.distance(a.faces[face_a], b.faces[face_b], distance);
      else
        app.coincident(a.faces[face_a], b.faces[face_b]);
    };
    // Ties each later box three times to earlier ones. The directions are drawn anew, so one may
    // be tied repeatedly and another not at all.
    for (int i = 1; i < 4; ++i)
      for (int k = 0; k < 3; ++k) tie(boxes[i], boxes[below(i)]);
    for (const box& each : boxes) {
      const motion anywhere = motion::translation({number(9), number(9), number(9)}) *
                              motion::rotation({}, {number(1), number(1), number(1)}, number(3));
      for (geometry* face : each.faces) face->move(anywhere);
    }
    // Fixes the whole first box where its motion left it, so the others have to gather round it
    // there.
    app.fixed(boxes.front().faces.front()->set);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// Two in one place say how they face what they touch, and a third one on the other side.
TEST(planes_that_touch_one_surface, look_as_they_face_it) {
  for (unsigned looks = 0; looks < 8; ++looks)
    for (bool is_ball : {true, false}) {
      application app;
      auto* touched = is_ball ? app.sphere({}, 2) : app.cylinder({}, {0, 1, 0}, 2);
      std::vector<geometry*> planes;
      for (int i : {0, 1, 2}) {
        // Bit i of looks says whether plane i shall look along x or against it. For 5 the planes
        // look forward, back and forward.
        const double side = i < 2 ? 1 : -1, look = looks >> i & 1 ? 1 : -1;
        // They stand a little off, and the second may have to turn round.
        planes.push_back(app.plane({2.2 * side, 0, 0.1 * i}, {i == 1 ? 1 : look, 0.1 * i, 0}));
        // Aligned means looking away from the middle of the touched surface, which is so when the
        // side and the look have the same sign.
        app.tangent(planes[i], touched)
            ->oriented(side == look ? HXL3_SURFACE_ORIENTATION_ALIGN : HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
      }
      app.fixed(planes[0]);
      app.coincident(planes[0], planes[1]);
      app.parallel(planes[0], planes[2]);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << looks;
      // Equal bits must give equal directions: for 5, plane 1 ends up opposed to plane 0 and plane
      // 2 agrees with it.
      for (int i : {1, 2})
        EXPECT_EQ(dot(planes[0]->along, planes[i]->along) > 0, (looks & 1) == (looks >> i & 1)) << looks;
    }
}

// The second one lies on the first, and looks into the cylinder.
TEST(planes_that_touch_one_surface, may_look_apart) {
  for (const auto of_second : {HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED, HXL3_SURFACE_ORIENTATION_ANTI_ALIGN}) {
    application app;
    auto* drum = app.cylinder({}, {1, 0, 0}, 1);
    app.radius(drum, 1);
    app.fixed(drum);
    auto *outward = app.plane({0, 0, 1.05}, {0, 0.02, 1.01}),
         *inward = app.plane({0, 1, 0.97}, {-0.01, 0, -1.02});
    auto* asked = app.tangent(outward, drum)->oriented(HXL3_SURFACE_ORIENTATION_ALIGN);
    app.tangent(inward, drum)->oriented(of_second);
    app.coincident(outward, inward);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(asked), HXL3_D_SOLVED);
    // The planes can still roll round the drum together, so being solved must not be reported as
    // being fully defined.
    EXPECT_EQ(app.status(inward), HXL3_G_UNDER_DEFINED);
  }
}

// Whether or not the solver knows its kind by a direction.
TEST(lines_at_an_angle, turn_about_any_geometry_with_an_axis) {
  application app;
  const vec z{0, 0, 1};
  // The angle of 4 is more than half a turn, so it has a meaning only as a turn about the given
  // axis. Each kind of axis gets its own pair of lines.
  for (geometry* axis : {app.line({}, z), app.circle({}, z, 2), app.torus({}, z, 3, 1),
                         app.cone({}, z, 2, 0.5), app.ellipse({}, z, {1, 0, 0}, 3, 2)})
    app.angle(app.fixed(app.line({}, {1, 0, 0})), app.line({}, {0, 1, 0}), 4)->about(axis);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// By as much as many changes leave behind.
TEST(lines_at_an_angle, keep_their_sense_of_turning_when_they_lean_a_trifle) {
  application app;
  // Starts at 45 degrees to the fixed line, but turned the wrong way about the axis. The size of
  // the angle is right already and only its sense is wrong, which the tiny lean must not hide.
  auto* turned = app.line({}, unit(vec{1, -1, 1e-7}));
  app.angle(app.fixed(app.line({}, {1, 0, 0})), turned, std::numbers::pi / 4)
      ->about(app.fixed(app.line({}, {0, 0, 1})));
  app.evaluate();
  // Equal signs of x and y mean the line runs at 45 degrees in the asked sense, whichever of its
  // two ends it points to.
  EXPECT_GT(turned->along.x * turned->along.y, 0);
}

}  // namespace
