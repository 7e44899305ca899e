// Assemblies of rigid bodies, run through whole evaluations.

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <numbers>

#include "graph/decompose/bodies.h"
#include "graph/decompose/jointed_bodies.h"

namespace {

// Runs its test for each entry of the table of mates, and for the mirrored ones below. An entry
// added there is tested without further code.
class mates_of_bodies : public testing::TestWithParam<mate> {};

// Each mate is tried from 20 random pairs of places. They come from one generator outside the
// loop, so the rounds differ, while each starts with an empty application.
TEST_P(mates_of_bodies, hold_a_free_body_to_a_fixed_one) {
  random_places places(1);
  for (int i = 0; i < 20; ++i) {
    application app;
    block base(app, places.any()), part(app, places.any());
    app.fixed(base.body);
    GetParam().make(app, part, base);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The status tells apart mates that merely hold from those that leave no freedom. A mate that
    // holds with the wrong count of freedoms fails here.
    EXPECT_EQ(app.status(part.body), GetParam().status);
  }
}

INSTANTIATE_TEST_SUITE_P(all, mates_of_bodies, testing::ValuesIn(mates));

// The images of faces may look either way, but only one way suits the corner.
const mate mirrored_bodies[] = {
    {"mirror images",
     [](application& app, block& a, block& b) {
       // Bottom and side are square to the end, so each is its own image in it. The corner goes
       // from (4, 6, 2) to (-4, 6, 2), and a body can't be turned inside out. What is left is a
       // part that stands like the base, shifted by 8 along x.
       app.symmetric(a.bottom, b.bottom, b.end);
       app.symmetric(a.side, b.side, b.end);
       app.symmetric(a.corner, b.corner, b.end);
     },
     HXL3_G_WELL_DEFINED},
};

INSTANTIATE_TEST_SUITE_P(mirrored, mates_of_bodies, testing::ValuesIn(mirrored_bodies));

// A third block has the plane that mirrors one onto the other.
TEST(assemblies, are_symmetric_about_a_middle_plane) {
  using symmetry = void (*)(application&, block & left, block & right, block & base);
  // None of the lambdas captures anything, so they convert to plain function pointers.
  const symmetry symmetries[] = {
      [](application& app, block& left, block& right, block& base) {  // and a width between them
        app.symmetric(left.end, right.end, base.end);
        // The ends are mirror images, so each has to be 2.5 from the plane in the middle.
        app.distance(left.end, right.end, 5);
        for (block* each : {&left, &right}) app.coincident(each->bottom, base.bottom);
      },
      [](application& app, block& left, block& right, block& base) {
        // No width is given here: the two may move apart or together, as long as they do it alike.
        app.symmetric(left.side, right.side, base.end);
        app.symmetric(left.hole, right.hole, base.end);
        for (block* each : {&left, &right}) app.coincident(each->bottom, base.top);
      },
  };
  for (symmetry make : symmetries)
    for (unsigned seed = 0; seed < 20; ++seed) {
      random_places places(seed);
      application app;
      block base(app, places.any()), left(app, places.any()), right(app, places.any());
      // Without a fixed base the whole assembly floats, and the solver may move each of the
      // blocks. Both cases have to work.
      if (seed % 2 == 0) app.fixed(base.body);
      make(app, left, right, base);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << seed;
    }
}

// They can't turn against each other, so their sides stay parallel, and a plane can lie along both.
TEST(assemblies, stand_straight_on_two_pins) {
  // Hole and pin are 4 apart in both blocks, so the two axes can be met at once. What remains is a
  // slide along them, which leaves both sides in the plane y = 0.
  for (unsigned seed = 0; seed < 40; ++seed) {
    random_places places(seed);
    application app;
    // The lid starts near its place on top of the base, off by at most 2 along each axis of the
    // shift and 2 radians of turn.
    block base(app), lid(app, places.near(2, 2) * motion::translation({0, 0, 2}));
    app.fixed(base.body);
    app.coincident(lid.hole, base.hole)->aligned();
    app.concentric(lid.pin, base.pin)->aligned();
    // Goes through y = -3, the right distance from both sides, but is tilted. It can meet both
    // distances only when it is parallel to the two sides.
    auto* beside = app.plane({1, -3, 1}, {0.1, -1, 0.1});
    for (block* each : {&base, &lid}) app.distance(beside, each->side, 3);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// Only some sides of the faces go together.
TEST(assemblies, find_the_sides_on_which_all_mates_hold) {
  // The corner is √13, about 3.6, from the axis of the hole, and that axis is 3 from the side. So
  // the corner gets from about -0.6 to 6.6 in y: it can be 2 from the side at y = 2, but not at y
  // = -2. A solver that settles on the wrong side finds nothing.
  for (unsigned seed = 0; seed < 20; ++seed) {
    random_places places(seed);
    application app;
    block base(app, places.any()), part(app, places.any());
    app.fixed(base.body);
    app.coincident(part.hole, base.hole);
    // Neither this nor the line above says which way the part looks, so it may stand upright or
    // upside down, above or below the top.
    app.distance(part.bottom, base.top, 4);
    app.distance(part.corner, base.side, 2);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// Both planes of the body contain the z direction, so the two constraints leave it a slide along
// z. Together they thus ask for more than they take. The symmetry must still be reported as
// solved, not as one too many.
TEST(assemblies, know_that_a_symmetry_holds) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    random_places places(seed);
    application app;
    const vec normal{1, 0, 0}, slanted{0.6, 0.8, 0}, across = unit({1, 2, 3});
    auto *face = app.plane({}, normal), *other = app.plane({}, slanted);
    const motion away = places.any();
    for (application::geometry* g : {face, other}) g->move(away);
    app.set({face, other});
    // The normal of the face, reflected: (1, 0, 0) becomes (6, -2, -3) / 7. The planes go through
    // the origin before the body is moved away, so that is where everything fits.
    auto* image = app.fixed(app.plane({}, normal - (2 * dot(normal, across)) * across));
    auto* symmetry = app.symmetric(face, image, app.fixed(app.plane({}, across)));
    app.coincident(other, app.fixed(app.plane({}, slanted)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
    EXPECT_EQ(app.status(symmetry), HXL3_D_SOLVED) << seed;
  }
}

// Each new block is mated to an earlier one, so the mates form a tree and no loop has to close.
// That is why any choice of mates can be met.
TEST(assemblies, hang_together_however_they_branch) {
  for (unsigned seed = 0; seed < 50; ++seed) {
    random_places places(seed);
    application app;
    std::deque<block> blocks;
    for (int i = 0; i < 8; ++i) {
      blocks.emplace_back(app, places.any());
      // The first block has none before it. For the second, below(1) can only give 0.
      if (i > 0) mates[places.below(std::size(mates))].make(app, blocks[i], blocks[places.below(i)]);
    }
    if (seed % 2 == 0) app.fixed(blocks[0].body);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// One block stands on the other, and is told so in many ways.
TEST(assemblies, may_be_mated_more_often_than_is_needed) {
  // Six draws from thirteen mates, repeats included. They hold together in one position, so none
  // contradicts another, however many are superfluous.
  for (unsigned seed = 0; seed < 100; ++seed) {
    random_places places(seed);
    application app;
    const motion at = places.any();
    // Read from the right: the part is set on top of the base, goes along to where the base is,
    // and is then disturbed a little. So it starts close to the position in which the whole pile
    // holds.
    block base(app, at), part(app, places.near(0.5, 0.3) * at * motion::translation({0, 0, 2}));
    if (seed % 2 == 0) app.fixed(base.body);
    for (int i = 0; i < 6; ++i) mates_of_a_pile[places.below(std::size(mates_of_a_pile))](app, part, base);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// Two axes hold the body where a symmetry wants it as well.
TEST(assemblies, know_that_a_symmetry_says_nothing_new) {
  application app;
  const vec z{0, 0, 1}, y{0, 1, 0};
  auto *axis = app.line({}, z), *other_axis = app.line({5, 0, 1}, y), *corner = app.point({3, 4, 2});
  // A small displacement, so that the mates don't hold before the evaluation.
  for (application::geometry* g : {axis, other_axis, corner})
    g->move(motion::translation({0.1, 0.2, 0.3}) * motion::rotation({1, 2, 3}, {1, 1, 2}, 0.05));
  auto* body = app.set({axis, other_axis, corner});
  auto *hole = app.line({}, z), *other_hole = app.line({5, 0, 1}, y), *mirror = app.plane({}, y),
       *image = app.point({3, -4, 2});
  // The point is fixed in a set of its own, apart from the holes and the mirror, so the symmetry
  // ties the body to two fixed sets.
  app.fixed(app.set({hole, other_hole, mirror})), app.fixed(app.set({image}));
  app.coincident(axis, hole);
  app.coincident(other_axis, other_hole);
  auto* symmetry = app.symmetric(corner, image, mirror);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Nothing is left for the symmetry to determine, and still it counts as solved, not as
  // over-defined.
  EXPECT_EQ(app.status(symmetry), HXL3_D_SOLVED);
  EXPECT_EQ(app.status(body), HXL3_G_WELL_DEFINED);
}

// An arm can't be longer than it is. What hangs on its other end has nothing to do with that.
TEST(assemblies, are_not_blamed_for_the_body_that_they_hang_on) {
  const vec z{0, 0, 1};
  for (unsigned seed = 7; seed < 10; ++seed) {
    random_places places(seed);
    application app;
    auto *axis = app.line({}, z), *pin = app.line({}, z);
    pin->move(places.any());
    // The distance between two skew lines: the offset between them, measured along their common
    // perpendicular. The axis goes through the origin, so the offset is just the position of the
    // pin.
    const double arm = std::abs(dot(pin->at, unit(cross(pin->along, z))));
    // Drawn exactly on the pin, where it is after the move. The hinge thus holds from the start,
    // and only the arm has something impossible to do.
    auto *hole = app.line(pin->at, pin->along), *next = app.point(places.any()({}));
    app.set({axis, pin}), app.set({hole, next});
    auto* post = app.fixed(app.line({}, z));
    app.coincident(axis, post);
    auto* hinge = app.coincident(hole, pin);
    // Axis and pin are in one set, and the axis lies on the post, so this distance can only be
    // `arm`. The extra 0.03 is out of reach for any position.
    auto* too_long = app.distance(pin, post, arm + 0.03);
    app.evaluate();
    // The second body can follow the pin wherever it stays, so its hinge must not share the blame.
    EXPECT_EQ(app.status(hinge), HXL3_D_SOLVED) << seed;
    EXPECT_EQ(app.status(too_long), HXL3_D_OVER_DEFINED) << seed;
  }
}

// The angle is that to the cover, which looks the other way than the face below it.
TEST(assemblies, are_opened_by_an_angle_to_what_lies_against_a_face) {
  // The planes are drawn where all constraints hold, and then moved slightly. The hinge only has
  // to stay parallel to a fixed plane, so the body can still turn about that normal to meet the
  // angle.
  for (unsigned seed = 0; seed < 20; ++seed) {
    random_places places(seed);
    application app;
    const vec axis = unit({1, 2, 2}), wall = unit({3, 1, -2}), face = unit({-1, 3, places.number(2)});
    auto *hinge = app.plane({1, 0, 0}, axis), *lid = app.plane({0, 1, 0}, face),
         *cover = app.plane({0, 1, 0}, -face), *beside = app.fixed(app.plane({0, 0, 1}, wall));
    const motion away = places.near(0.3, 0.1);
    for (application::geometry* g : {hinge, lid, cover}) g->move(away);
    app.set({hinge, lid});
    app.parallel(hinge, app.fixed(app.plane({}, axis)));
    app.coincident(cover, lid);
    // The cover has the normal -face, so the cosine of its angle to the wall is -dot(wall, face).
    // Without the minus it would be the angle to the lid.
    auto* angle = app.angle(beside, cover, std::acos(-dot(wall, face)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
    EXPECT_EQ(app.status(angle), HXL3_D_SOLVED) << seed;
  }
}

// As in imported parts: only how the pin leans from the face tells how the part is turned.
TEST(assemblies, fit_where_directions_are_nearly_parallel) {
  // The face alone leaves the body a turn about z, and only the small x in the direction of the
  // pin settles it. From 1e-8 down, the cosine of the lean, about 1 - lean² / 2, rounds to 1 in a
  // double, so it can't show that the directions differ.
  for (const double lean : {1e-5, 1e-6, 1e-7, 1e-8, 1e-9}) {
    application app;
    auto *face = app.plane({}, {0, 0, 1}), *pin = app.line({2, 0, 0}, {lean, 0, 1});
    for (auto* each : {face, pin})
      each->move(motion::translation({0.1, 0.2, 0.3}) * motion::rotation({1, 2, 3}, {1, 1, 2}, 0.05));
    app.set({face, pin, app.point({3, 4, 5})});
    app.coincident(face, app.fixed(app.plane({1, 1, 0}, {0, 0, 1})));
    // The fixed line passes x = 2 at z = 5, where the drawn one passes it at z = 0. With a lean of
    // 1e-5 the body therefore also has to shift by 5e-5.
    app.coincident(pin, app.fixed(app.line({2, 0, 5}, {lean, 0, 1})));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << lean;
  }
}

// Each bar holds the next one by its pin: the last one holds the first.
TEST(assemblies, close_rings) {
  // The bars are the sides of a regular polygon, each 4 long from hole to pin. Drawn like that the
  // ring closes, so a solution is known before the places are disturbed.
  for (int bars : {3, 4, 5, 6})
    for (unsigned seed = 0; seed < 10; ++seed) {
      random_places places(seed);
      application app;
      const motion at = places.any();
      std::deque<block> blocks;
      vec hinge;
      for (int i = 0; i < bars; ++i) {
        const double angle = 2 * std::numbers::pi * i / bars;
        const motion around = motion::translation(hinge) * motion::rotation({0, 0, 0}, {0, 0, 1}, angle);
        // Read from the right: the hole goes to the origin, then the bar is turned and brought to
        // its hinge. Then it is disturbed, and `at` carries the whole ring away, so the
        // disturbance is no larger for a ring far off.
        blocks.emplace_back(app, at * places.near(0.1, 0.05) * around * motion::translation({-2, -3, 0}));
        // Moves on to the pin of this bar, which is where the hole of the next one belongs. Four
        // bars put the hinges at (0, 0), (4, 0), (4, 4) and (0, 4).
        hinge = hinge + 4 * vec{std::cos(angle), std::sin(angle), 0};
      }
      if (seed % 2 == 0) app.fixed(blocks[0].body);
      for (int i = 0; i < bars; ++i) {
        // The remainder leads from the last bar back to the first and so closes the ring.
        block &one = blocks[i], &next = blocks[(i + 1) % bars];
        app.concentric(one.pin, next.hole);
        app.coincident(one.bottom, next.bottom);
      }
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << bars << " bars, " << seed;
    }
}

// One of two linkages on a base can't be closed.
TEST(assemblies, leave_linkages_alone_when_another_is_impossible) {
  for (unsigned seed = 0; seed < 6; ++seed) {
    random_places places(seed);
    application app;
    // A deque, since `add` hands out references that are used after more bars have been added.
    // Adding at its end leaves them valid.
    std::deque<block> bars;
    const auto add = [&](const vec& hinge, double angle) -> block& {
      const motion around = motion::translation(hinge) * motion::rotation({0, 0, 0}, {0, 0, 1}, angle);
      return bars.emplace_back(app, places.near(0.1, 0.05) * around * motion::translation({-2, -3, 0}));
    };
    std::vector<application::dimension*> asked;
    const auto hinge = [&](block& one, block& next) {
      asked.push_back(app.concentric(one.pin, next.hole));
      asked.push_back(app.coincident(one.bottom, next.bottom));
    };
    block& base = add({0, 0, 0}, 0);
    if (seed % 2 == 0) app.fixed(base.body);
    // The impossible linkage comes first and the possible one last, because only the constraints
    // of the last round stay in `asked`.
    for (bool is_possible : {false, true}) {
      constexpr double quarter = 0.5 * std::numbers::pi;
      // With the base these make a square with sides of 4. Both linkages are drawn in the same
      // place and share nothing but the base.
      block &second = add({4, 0, 0}, quarter), &third = add({4, 4, 0}, 2 * quarter),
            &fourth = add({0, 4, 0}, 3 * quarter);
      asked.clear();
      hinge(base, second), hinge(second, third), hinge(third, fourth), hinge(fourth, base);
      // The hinges put all bottoms in one plane, and each top is 2 from its bottom. Two tops are
      // thus 0 or 4 apart, and never 1.
      if (!is_possible) app.distance(second.top, third.top, 1);
    }
    app.evaluate();
    for (const application::dimension* each : asked) EXPECT_TRUE(app.satisfied(each)) << seed;
  }
}

// Chains, trees and closed loops, some with more joints than are needed.
TEST(assemblies, close_all_their_loops) {
  // From three to six bodies, one more with each seed and then from the start again.
  for (unsigned seed = 0; seed < 200; ++seed) {
    const int bodies = 3 + static_cast<int>(seed % 4);
    jointed_bodies model(bodies, seed);
    // Each body is joined to an earlier one, which makes a tree that reaches all of them. The up
    // to seven joints that follow close loops or double a joint.
    for (int i = 1; i < bodies; ++i) model.join(model.below(i), i);
    for (int i = model.below(8); i > 0; --i) {
      const int first = model.below(bodies);
      // Picks a second body that is never the first: of four bodies, the first being 2, it gives
      // 3, 0 or 1.
      model.join(first, (first + 1 + model.below(bodies - 1)) % bodies);
    }
    // Shifts by at most 0.1 along each coordinate and turns by at most 0.1, so the evaluation
    // starts close to the known solution. In one of three seeds nothing is fixed.
    model.draw(seed % 3 != 0, 0.02, 0.1);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied()) << seed;
  }
}

// One body may have to lie otherwise for the others to find a place.
TEST(assemblies, are_mostly_found_from_anywhere) {
  // Each model is a ring of four bodies with two random joints between neighbours. A solution
  // exists, but the bodies start as much as 50 off along a coordinate and turned by up to 3
  // radians, so only a share of the models has to be solved.
  int found = 0;
  for (unsigned seed = 0; seed < 50; ++seed) {
    jointed_bodies model(4, seed);
    for (int i = 0; i < 8; ++i) model.join(i % 4, (i + 1) % 4);
    model.draw(true, 10, 3);
    model.app.evaluate();
    found += bool(model.app.satisfied());
  }
  // A threshold for the number of hits, not for single seeds: 15 of the 50 may fail.
  EXPECT_GE(found, 35);
}

// An image has its hole at x = -2 where the block has it at x = 2. Another block gets there with a
// shift of 4 along x, as only bottom, hole and side are mirrored, and not the corner. So each pair
// can be met by bodies that aren't reflected themselves.
TEST(assemblies, are_turned_over_pair_by_pair_to_mirror_each_other) {
  for (unsigned seed = 0; seed < 30; ++seed) {
    random_places places(seed);
    application app;
    application::geometry* mirror = app.fixed(app.plane({}, {1, 0, 0}));
    block base(app), left(app, places.any()), right(app, places.any()), lid(app, places.any()),
        other_lid(app, places.any());
    app.fixed(base.body);
    for (auto [one, image] : {std::pair(&left, &right), {&lid, &other_lid}}) {
      app.symmetric(one->bottom, image->bottom, mirror);
      app.symmetric(one->hole, image->hole, mirror);
      app.symmetric(one->side, image->side, mirror);
    }
    app.coincident(left.bottom, base.top);
    // Only the left blocks are mated to the base and to each other. The right ones get their
    // places through the mirror alone.
    app.coincident(lid.top, left.bottom);
    app.coincident(lid.hole, left.hole);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

struct balance {
  void (*make)(application&, block& part, block& base);
  int freedoms;  // that the part keeps on the base
};

// Six minus the independent conditions, not minus what each mate would take by itself. Rows with
// superfluous mates are there to show the difference.
const balance balances[] = {
    {[](application&, block&, block&) {}, 6},
    {[](application& app, block& a, block& b) { app.coincident(a.bottom, b.top); }, 3},
    {[](application& app, block& a, block& b) { app.angle(a.side, b.top, 1); }, 5},
    {[](application& app, block& a, block& b) { app.tangent(a.pin, b.top); }, 4},
    {[](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       app.coincident(a.bottom, b.top);
     },
     1},
    {[](application& app, block& a, block& b) {
       app.coincident(a.corner, b.edge);
       app.coincident(a.foot, b.edge);
     },
     2},
    {[](application& app, block& a, block& b) {
       for (auto [face, other] : {std::pair(a.bottom, b.top), {a.side, b.end}, {a.end, b.side}})
         app.coincident(face, other);
     },
     0},
    {[](application& app, block& a, block& b) {  // all of them but the first only turn it
       // Leaves a slide and a turn. The three that follow ask for the same quarter turn, so
       // together they take one freedom and not three.
       app.coincident(a.hole, b.hole);
       app.angle(a.side, b.side, std::numbers::pi / 2);
       app.perpendicular(a.end, b.end);
       app.perpendicular(a.side, b.side);
     },
     1},
    {[](application& app, block& a, block& b) {
       // Follows from the next mate, because the end is square to the bottom, and so takes
       // nothing. The face leaves three freedoms and the tangent pin takes one of them, which
       // makes two.
       app.perpendicular(a.end, b.top);
       app.coincident(a.bottom, b.top);
       app.tangent(a.pin, b.side);
     },
     2},
};

TEST(assemblies, tell_how_many_freedoms_are_left) {
  for (const balance& row : balances)
    for (bool is_fixed : {true, false}) {
      application app;
      random_places places(1);
      block base(app, places.any()), part(app, places.any());
      if (is_fixed) app.fixed(base.body);
      row.make(app, part, base);
      app.evaluate();
      int freedoms = 0, constrained = 0, rigid = 0;
      ASSERT_EQ(HXL3_constraint_balance(app.system(), &freedoms, &constrained, &rigid),
                HXL3_CONSBAL_COMPLETED);
      // With a fixed base only the part counts, with six freedoms. Otherwise both bodies do.
      EXPECT_EQ(freedoms, is_fixed ? 6 : 12);
      EXPECT_EQ(constrained, 6 - row.freedoms);
      // An assembly that floats can still move as a whole, which is counted apart. For a face on a
      // face that is 12 - 3 - 6 = 3, the same as 6 - 3 on a fixed base.
      EXPECT_EQ(rigid, is_fixed ? 0 : 6);
    }
}

using make_mates = std::vector<application::dimension*> (*)(application&, block& part, block& base);

// In each pair either mate can be met alone, but not both. In the first, a bottom at a distance of
// 1 puts the tops 1 or 3 apart, not 7. In the second, the foot is √13 from the hole of its own
// block, and in the third, foot and corner are √56 apart.
const make_mates contradictions[] = {
    [](application& app, block& a, block& b) {
      return std::vector{app.distance(a.bottom, b.top, 1), app.distance(a.top, b.top, 7)};
    },
    [](application& app, block& a, block& b) {
      return std::vector{app.coincident(a.hole, b.hole), app.coincident(a.foot, b.hole)};
    },
    [](application& app, block& a, block& b) {
      return std::vector{app.coincident(a.foot, b.foot), app.coincident(a.corner, b.foot)};
    },
    [](application& app, block& a, block& b) {
      return std::vector{app.parallel(a.side, b.top), app.perpendicular(a.side, b.top)};
    },
};

TEST(assemblies, keep_all_but_one_of_mates_that_contradict_each_other) {
  for (const make_mates make : contradictions)
    for (bool is_fixed : {false, true}) {
      application app;
      random_places places(1);
      block base(app, places.any()), part(app, places.any()), bystander(app, places.any()),
          neighbour(app, places.any());
      if (is_fixed) app.fixed(base.body);
      const auto asked = make(app, part, base);
      // A part that hangs on nothing fixed might as well go to its neighbour.
      const auto* kept = app.coincident(neighbour.bottom, is_fixed ? part.top : bystander.top);
      app.evaluate();
      // One of the two has to hold in the end. Giving up both would be too much, and which one is
      // kept is left open.
      EXPECT_EQ(std::ranges::count_if(asked, [&app](auto* each) { return bool(app.satisfied(each)); }), 1);
      // When nothing is fixed, either of the two bodies may get the blame. The smaller status
      // stands for both, which relies on the order of the values in the enumeration.
      EXPECT_EQ(is_fixed ? app.status(part.body) : std::min(app.status(part.body), app.status(base.body)),
                HXL3_G_OVER_DEFINED);
      // Even the one that holds isn't called solved, since it is part of the contradiction.
      for (application::dimension* each : asked) EXPECT_NE(app.status(each), HXL3_D_SOLVED);
      EXPECT_EQ(app.status(asked[0]), HXL3_D_OVER_DEFINED);
      // The neighbour has no part in the contradiction, so its mate must hold and its body must
      // keep its usual status.
      EXPECT_TRUE(app.satisfied(kept));
      EXPECT_EQ(kept->status, HXL3_D_SOLVED);
      EXPECT_EQ(app.status(neighbour.body), HXL3_G_UNDER_DEFINED);
    }
}

// There is nothing else to blame.
TEST(a_body, is_told_of_two_heights_that_it_cannot_have_at_once) {
  application app;
  // The edge is drawn 1 below the top in the same body. With the top at a height of 2 it is 1 or 3
  // from the floor, and 1.3 can't be had.
  auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *top = app.plane({0, 0, 2}, {0, 0, 1});
  auto* edge = app.line({0, 0, 1}, {1, 0, 0});
  app.set({top, edge});
  const auto heights = {app.distance(floor, top, 2), app.distance(floor, edge, 1.3)};
  app.evaluate();
  // Both distances are blamed, as either would do without the other.
  for (auto* each : heights) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
  EXPECT_EQ(app.status(top), HXL3_G_OVER_DEFINED);
}

// Evaluates a chain of four blocks, takes the result back, and evaluates once more. The positions
// are compared with copies made before the first evaluation.
TEST(assemblies, go_back_to_where_they_were) {
  application app;
  random_places places(1);
  std::deque<block> blocks;
  for (int i = 0; i < 4; ++i) {
    blocks.emplace_back(app, places.any());
    // Takes the entries 11, 12 and 13 for the three links: a pin with a stop at a distance, two
    // faces, and three faces.
    if (i > 0) mates[10 + i].make(app, blocks[i], blocks[i - 1]);
  }
  std::vector<vec> before;
  // Used once to store and once to compare. Both passes must visit the members in the same order,
  // as the stored vectors carry no names.
  const auto each_member = [&](auto act) {
    for (const block& b : blocks)
      for (application::geometry* g : b.body->members) act(*g);
  };
  each_member([&](auto& g) { before.push_back(g.at), before.push_back(g.along); });
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  app.undo();
  auto expected = before.begin();
  each_member([&](auto& g) {
    // Reads position and direction in the order in which they were stored, two vectors for each
    // member. The tolerance leaves room for rounding only.
    for (const vec& now : {g.at, g.along}) EXPECT_LT(length(now - *expected++), 1e-13);
  });
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
