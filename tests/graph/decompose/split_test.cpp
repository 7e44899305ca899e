// Frames that can only be placed joint by joint once they are cut apart, run through whole evaluations.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ostream>
#include <ranges>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "graph/decompose/frame.h"

namespace {

using joint = frame::joint;

// Draws frames of joints tied by bars, spindles, feet and braces, and checks that an evaluation
// makes all that is asked hold again. The table of drawings feeds one parameterised test, which
// also wants no group solved by iteration, and wants undo and a second evaluation to land where
// the joints were before. The tests after it build their frames themselves, several of them from a
// seed, and look at what a redundant bar, an impossible one, a hinge or a repeated distance does
// to places and statuses. Where a frame is disturbed, this comes after its ties are made.
struct drawing {
  const char* what;
  std::function<void(frame&)> draw;
};
void PrintTo(const drawing& d, std::ostream* out) { *out << d.what; }

// Joint to joint, and from the last one to the first.
void close_ring(frame& f, const std::vector<joint*>& ring) {
  // The remainder leads from the last joint back to the first: with three joints, i = 2 pairs
  // ring[2] with ring[0]. A ring of two would tie the same pair twice.
  for (std::size_t i = 0; i < ring.size(); ++i) f.spindle(ring[i], ring[(i + 1) % ring.size()]);
}

// Each entry gets a fresh frame and only adds to it. The label is what a failing test prints, by
// way of PrintTo.
const drawing drawings[] = {
    {"feet on one joint",
     [](frame& f) {
       joint* shared = f.point();
       for (int i = 0; i < 4; ++i) f.foot(shared);
     }},
    {"feet on many joints in one place",
     [](frame& f) {
       joint* first = f.point();
       // The 40 feet share no joint. Only the coincidences with the first point, at whose place
       // each new point is made, hold them together.
       for (int i = 0; i < 40; ++i) {
         joint* other = f.point(first->at);
         f.app.coincident(other, first);
         f.foot(other);
       }
     }},
    {"a triangle of spindles",
     [](frame& f) {
       close_ring(f, {f.point(), f.point(), f.point()});
     }},
    {"a ring of spindles",
     [](frame& f) {
       close_ring(f, {f.point(), f.point(), f.point(), f.point()});
     }},
    {"a triangle that is held at one joint",
     [](frame& f) {
       close_ring(f, {f.app.fixed(f.point()), f.point(), f.point()});
     }},
    {"spindles and a bar between two joints",
     [](frame& f) {
       joint *a = f.point(), *b = f.point(), *c = f.point(), *d = f.point();
       // The ring ties a-b, b-c, c-d and d-a, so the bar from a to c is a diagonal that no spindle
       // runs along.
       close_ring(f, {a, b, c, d});
       f.bar(a, c);
     }},
    {"a tetrahedron of spindles on feet",
     [](frame& f) {
       std::vector<joint*> corners{f.point(), f.point(), f.point(), f.point()};
       // Four corners have six pairs. The ring ties four of them and the two spindles below the
       // diagonals 0-2 and 1-3, so that each pair is tied once.
       close_ring(f, corners);
       f.spindle(corners[0], corners[2]);
       f.spindle(corners[1], corners[3]);
       for (joint* corner : corners) f.foot(corner);
     }},
    {"a spindle of spindles",
     [](frame& f) {
       const std::vector<joint*> ring{f.point(), f.point(), f.point()};
       close_ring(f, ring);
       // Both tips are tied to all three joints of the ring but not to each other, which makes
       // nine spindles with those of the ring.
       for (joint* tip : {f.point(), f.point()})
         for (joint* each : ring) f.spindle(tip, each);
     }},
    {"a drawing of diamonds",
     [](frame& f) {
       std::vector<joint*> corners;
       for (int i = 0; i < 8; ++i) {
         // The corners run in a zigzag, (0, 0), (4, 6), (8, 0), (12, 6) and so on. With ties to
         // the last corner and the one before it, they form a strip of triangles. Corner 0 finds
         // none to tie to and corner 1 only one, so eight corners take 13 diamonds.
         corners.push_back(f.drawn({4.0 * i, i % 2 == 0 ? 0.0 : 6.0, 0}));
         for (int back : {1, 2})
           if (i >= back) f.diamond(corners[i - back], corners[i]);
       }
     }},
    {"a drawing of diamonds, each on points of its own",
     [](frame& f) {
       std::vector<joint*> corners;
       // Gives each end of a diamond a new point on the corner. Diamonds that meet there are thus
       // joined by coincidences and not by a common joint.
       const auto at = [&](joint* corner) {
         joint* made = f.point(corner->at);
         f.app.coincident(made, corner);
         return made;
       };
       for (int i = 0; i < 8; ++i) {
         corners.push_back(f.drawn({4.0 * i, i % 2 == 0 ? 0.0 : 6.0, 0}));
         for (int back : {1, 2})
           if (i >= back) f.diamond(at(corners[i - back]), at(corners[i]));
       }
     }},
    {"parallel poles that points hold apart",
     [](frame& f) {
       const vec up{0, 0, 1};
       joint* poles[] = {f.app.fixed(f.line(up)), f.line(up), f.line(up), f.line(up)};
       // The poles' directions all follow from the fixed one. Bars tie them only in the pairs 0-1
       // and 2-3, so the two pairs hang together through the points a and b alone.
       for (joint* pole : {poles[1], poles[2], poles[3]}) f.app.parallel(pole, poles[0]);
       f.bar(poles[0], poles[1]);
       f.bar(poles[2], poles[3]);
       joint *a = f.point(), *b = f.point();
       for (joint* pole : poles) f.bar(a, pole);
       for (joint* pole : {poles[1], poles[2], poles[3]}) f.bar(b, pole);
     }},
    {"points around an axis",
     [](frame& f) {
       joint *axis = f.app.fixed(f.line({0, 0, 1})), *floor = f.app.fixed(f.plane({0, 0, 1}));
       joint* shared = f.point();
       // Ties to the axis and to the floor leave a point free to go round the axis. The shared
       // point, which each of the three groups below is barred to, is what connects their turns.
       const auto stand = [&](joint* p) { f.bar(p, axis), f.bar(p, floor); };
       stand(shared);
       for (int i = 0; i < 3; ++i) {
         joint *a = f.point(), *b = f.point(), *top = f.point();
         stand(a), stand(b);
         f.bar(a, b);
         f.bar(top, floor);
         for (joint* each : {a, b, shared}) f.bar(top, each);
       }
     }},
    {"planes of known directions",
     [](frame& f) {
       joint *x = f.app.fixed(f.plane({1, 0, 0})), *y = f.app.fixed(f.plane({0, 1, 0})),
             *z = f.app.fixed(f.plane({0, 0, 1}));
       // The normal (0.6, 0, 0.8) has length 1, no part along y and 0.8 along z. So the right
       // angle to y and the angle acos(0.8) to z hold as drawn.
       joint *roof = f.plane({0.6, 0, 0.8}), *shelf = f.plane({0, 0, 1});
       f.app.perpendicular(roof, y);
       f.app.angle(roof, z, std::acos(0.8));
       f.app.parallel(shelf, z);
       joint *a = f.point(), *b = f.point();
       f.bar(a, b);
       for (joint* each : {a, b}) f.bar(each, roof), f.bar(each, shelf);
       f.bar(a, y);
       f.bar(b, x);
       f.bar(b, z);
     }},
};

class frames : public testing::TestWithParam<drawing> {
 protected:
  // Takes the joints in the order of f.joints. moved_since() compares by index, so no joint may be
  // added in front or removed between the two calls.
  static std::vector<vec> places(const frame& f) {
    std::vector<vec> found;
    for (const joint* each : f.joints) found.push_back(each->at);
    return found;
  }
  // The largest shift of a single joint. Only positions count: a line or plane that turned about
  // its own point gives 0.
  static double moved_since(const frame& f, const std::vector<vec>& before) {
    double most = 0.0;
    for (std::size_t i = 0; i < before.size(); ++i)
      most = std::max(most, length(f.joints[i]->at - before[i]));
    return most;
  }
};

TEST_P(frames, are_cut_at_their_joints_and_placed_directly) {
  for (unsigned seed = 0; seed < 10; ++seed) {
    frame f(seed);
    GetParam().draw(f);
    f.disturb(0.1);
    const std::vector<vec> drawn = places(f);
    // The callback has no capture, so what it reports must go to a static variable. It keeps the
    // fifth of the six numbers from the latest report.
    static int groups;
    f.app.system()->globals->driver->report_statistics = [](int, int, int, int, int found, int) {
      groups = found;
    };
    f.app.evaluate(HXL3_EVALUATE_NO_PROPAGATION);  // through the graph
    EXPECT_TRUE(f.app.satisfied()) << "seed " << seed;
    EXPECT_EQ(groups, 0) << "solved by iteration";

    f.app.undo();
    // The first undo has to bring back the disturbed places, all but exactly.
    EXPECT_LT(moved_since(f, drawn), 1e-13);
    f.app.undo();
    // The second undo takes back the first, so the solved places are read here. An evaluation with
    // the default options, starting from a solution, must then stay there.
    const std::vector<vec> solved = places(f);
    f.app.evaluate();
    EXPECT_LT(moved_since(f, solved), 1e-8);
  }
}

INSTANTIATE_TEST_SUITE_P(all, frames, testing::ValuesIn(drawings));

TEST(frames_of_points_lines_and_planes, are_solved) {
  using add = joint* (frame::*)();
  // The pointer type selects the overload without arguments, since point() can also be given a
  // place.
  constexpr add point = &frame::point, line = &frame::line, plane = &frame::plane;
  for (const auto& ring : {std::array{point, point, plane}, std::array{plane, plane, plane},
                           std::array{point, line, line}, std::array{point, line, plane}})
    for (unsigned seed = 0; seed < 10; ++seed) {
      frame f(seed);
      std::vector<joint*> ends;
      for (add each : ring) ends.push_back((f.*each)());
      // Braces each pair once: 0-1, 1-2 and 2-0.
      for (int i = 0; i < 3; ++i) f.brace(ends[i], ends[(i + 1) % 3]);
      f.disturb(0.01);
      f.app.evaluate();
      EXPECT_TRUE(f.app.satisfied()) << "seed " << seed;
    }
}

// Each new joint hangs on up to three others, by bars and spindles and some on feet.
TEST(frames_that_grow, are_solved_however_they_branch) {
  for (unsigned seed = 0; seed < 100; ++seed) {
    frame f(seed);
    std::vector<joint*> corners{f.point()};
    // Half of the frames stand on a fixed first joint, the others float freely.
    if (seed % 2 == 0) f.app.fixed(corners[0]);
    while (corners.size() < 12) {
      joint* made = f.point();
      std::vector<joint*> to;
      // A candidate can be refused for where it lies relative to the new joint and those already
      // chosen. After 20 draws the joint makes do with what it has, be it fewer than three or
      // none, so the loop always ends.
      for (int tries = 0; tries < 20 && to.size() < 3; ++tries)
        if (joint* other = f.one_of(corners); f.is_well_apart(made, other, to)) to.push_back(other);
      // spindle() returns nothing, and both branches of the conditional must have one type, hence
      // the cast of bar(). Every choice is drawn from the frame itself, so that a seed gives the
      // same frame again.
      for (joint* other : to) f.number(0, 1) < 0.5 ? void(f.bar(made, other)) : f.spindle(made, other);
      if (f.number(0, 1) < 0.2) f.foot(made);
      corners.push_back(made);
    }
    f.disturb(0.005);
    f.app.evaluate();
    EXPECT_TRUE(f.app.satisfied()) << "seed " << seed;
  }
}

// Where it lies beside a spindle, the piece has one bar too many.
TEST(frames_with_a_bar_too_many, are_solved_as_they_were_drawn) {
  for (unsigned seed = 0; seed < 10; ++seed) {
    frame f(seed);
    joint *a = f.point(), *b = f.point(), *c = f.point();
    close_ring(f, {a, b, c});
    // Runs beside the spindle from a to b that the ring has already made. The next line doubles
    // the one from b to c in the same way.
    f.bar(a, b);
    f.spindle(b, c);
    f.disturb(0.05);
    f.app.evaluate();
    EXPECT_TRUE(f.app.satisfied()) << "seed " << seed;
    // Nothing is fixed, so the triangle can still move as a whole. The surplus ties must not make
    // any joint count as held.
    for (const joint* each : f.joints) EXPECT_EQ(each->status, HXL3_G_UNDER_DEFINED);
  }
}

// The others come to where their own bars ask.
TEST(frames_with_an_impossible_bar, leave_the_other_pieces_alone) {
  for (unsigned seed = 0; seed < 20; ++seed) {
    frame f(seed);
    joint *a = f.point(), *b = f.point(), *c = f.point();
    close_ring(f, {a, b, c});
    f.disturb(0.05);
    f.bars[0]->value = 100;  // from a joint inside the first spindle to its tip
    f.app.evaluate();
    EXPECT_EQ(f.bars[0]->status, HXL3_D_NOT_CONSISTENT_DIMENSIONS);
    // Either end of the impossible bar may be the one that gave up. If the first is not marked,
    // the second has to be.
    const auto* stays = f.bars[0]->first.on;
    if (stays->status != HXL3_G_NOT_CONSISTENT_DIMENSIONS) stays = f.bars[0]->second.on;
    EXPECT_EQ(stays->status, HXL3_G_NOT_CONSISTENT_DIMENSIONS);
    // Bars that touch the joint left behind are excused, the impossible one among them. All others
    // must hold.
    for (const auto* bar : f.bars)
      EXPECT_TRUE(bar->first.on == stays || bar->second.on == stays || f.app.satisfied(bar))
          << "seed " << seed;
  }
}

// The joint beside the axis goes round like all others, on a small circle.
TEST(a_frame_on_a_hinge, can_move_as_a_whole) {
  frame f;
  // The two fixed joints span the z axis, which is the hinge.
  for (joint* end : {f.point({0, 0, 0}), f.point({0, 0, 3})}) f.app.fixed(end);
  for (const vec& at : {vec{4, 0, 1}, vec{3, 2, 2.5}, vec{0.001, 0, 1.2}, vec{1, 3, 0.5}, vec{-2, 1, 1.5}}) {
    // A copy, because point() adds to f.joints and the new joint must not be barred to itself.
    const std::vector<joint*> before = f.joints;
    joint* made = f.point(at);
    // Bars go to the last four joints at most. The first new joint finds only the two on the hinge
    // and can still go round, and the second is barred to three. The last one is not tied to the
    // hinge directly.
    for (joint* other : before | std::views::reverse | std::views::take(4)) f.bar(other, made);
  }
  f.app.evaluate();
  EXPECT_TRUE(f.app.satisfied());
  // Leaves out the two fixed joints. The one at x = 0.001 hardly moves when the frame turns, yet
  // must not be taken for held.
  for (const joint* each : f.joints | std::views::drop(2))
    EXPECT_EQ(each->status, HXL3_G_UNDER_DEFINED) << each->at.x;
}

// The floor hangs on the drum and on the point, and takes the distance between them along once.
TEST(a_distance_that_is_said_from_either_end, does_not_hold_a_piece_twice) {
  application app;
  auto* point = app.fixed(app.point({0, 0, 0}));
  auto* floor = app.plane({0, 0, 0}, {0, 0, 1});
  auto* drum = app.cylinder({0.1, 2.1, 1.05}, {1, 0, 0}, 1);
  auto* wall = app.plane({1, 0, 0}, {1, 0, 0});
  auto* ring = app.fixed(app.circle({0, 0, 0}, {0, 1, 0}, 1));
  // The drum's axis has to lie its radius 1 above the floor and 2 to the side, so sqrt(5) from the
  // point. It is drawn at 2.1 and 1.05, a little off.
  const double away = std::hypot(1, 2);
  // Two pairs say the same thing twice: the distance of drum and point in either order, and the
  // tangency with the floor, which puts the axis 1 away just as the distance does.
  for (auto* each : {app.distance(drum, point, away), app.distance(point, drum, away),
                     app.tangent(drum, floor), app.distance(drum, floor, 1), app.coincident(point, floor),
                     app.parallel(drum, wall), app.distance(ring, wall, 1)})
    each->rigidity = HXL3_DIMENSION_RIGID;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(drum->status, HXL3_G_UNDER_DEFINED);
}

}  // namespace
