// Bodies that their mates hold rigidly to one another, run through whole evaluations.

#include <gtest/gtest.h>

#include <deque>

#include "graph/decompose/bodies.h"

namespace {

// Builds rigid blocks, mates their faces, holes and corners, and checks that evaluations satisfy
// the mates and give each body the right status. bolt() is the mate used most: three faces put the
// part on top of the base, flush at side and end, and leave it no freedom. Other tests hold a body
// by several others together, close loops, repeat what is already said or contradict it. The wall
// at the end is a fixture whose tests undo, widen and rebuild one larger model. Most blocks start
// at places drawn from a seed, so the solver has to bring them together.
void bolt(application& app, block& part, block& base) {
  app.coincident(part.bottom, base.top);
  app.coincident(part.side, base.side);
  app.coincident(part.end, base.end);
}

TEST(super_sets, are_mated_as_one_body) {
  for (unsigned seed = 0; seed < 50; ++seed) {
    random_places places(seed);
    application app;
    block base(app, places.any()), lower(app, places.any()), upper(app, places.any());
    bolt(app, upper, lower);
    // The common hole lets the lower block turn about it and slide along it. The corner on the
    // base's top stops the sliding, so the bolted pair keeps its turn.
    app.coincident(lower.hole, base.hole);
    app.coincident(upper.corner, base.top);
    if (seed % 2 == 0) app.fixed(base.body);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
    // Holds for odd and even seeds alike, because the turn about the hole remains even when the
    // base is fixed.
    for (const block* part : {&lower, &upper}) EXPECT_EQ(app.status(part->body), HXL3_G_UNDER_DEFINED);
  }
}

// A body that is held by two others together is held when these are one.
TEST(super_sets, grow_by_what_several_of_them_hold) {
  application app;
  random_places places(1);
  block base(app, places.any()), left(app, places.any()), right(app, places.any());
  app.fixed(base.body);
  bolt(app, left, base);
  // Sharing the hole with the base leaves the right block a slide and a turn. The distance ends
  // the one and the angle the other, but both are measured from the left block, so they hold it
  // only once left and base count as one body.
  app.coincident(right.hole, base.hole);
  app.distance(right.bottom, left.top, 1);
  auto* angle = app.angle(right.side, left.side, 0.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (const block* part : {&left, &right}) {
    EXPECT_EQ(app.status(part->body), HXL3_G_WELL_DEFINED);
    EXPECT_EQ(app.status(part->corner), HXL3_G_WELL_DEFINED);
  }
  EXPECT_EQ(app.status(angle), HXL3_D_SOLVED);

  // A new value must go through the merged bodies too: the right block has to turn about the hole
  // from 0.5 to 1.
  angle->value = 1;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

// All that is fixed is one body, though it is several to the application.
TEST(super_sets, stand_on_several_fixed_bodies) {
  for (bool is_first : {true, false}) {
    application app;
    random_places places(1);
    // Both fixed blocks get the same motion, so their faces lie in the same planes and mates with
    // either can hold together.
    const motion ground = places.any();
    block one(app, ground), other(app, ground), lower(app, places.any()), upper(app, places.any());
    app.fixed(one.body), app.fixed(other.body);
    // Swaps which of the two carries the lower block, so that the result cannot hang on which was
    // made or fixed first.
    block &below = is_first ? one : other, &beside = is_first ? other : one;
    bolt(app, lower, below);
    // The upper block takes side and end from one fixed block and its height from the lower one,
    // which stands on the other.
    app.coincident(upper.side, beside.side);
    app.coincident(upper.end, beside.end);
    app.coincident(upper.bottom, lower.top);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// Each mate could be kept on eight sides. Only the loop as a whole tells on which.
TEST(super_sets, close_a_loop_from_wherever_they_are) {
  const vec corners[] = {{0, 0, 0}, {7, 1, 3}, {12, 8, -2}, {4, 9, 5}};
  for (unsigned seed = 0; seed < 10; ++seed) {
    random_places places(seed);
    application app;
    std::deque<block> blocks;
    for (std::size_t i = 0; i < std::size(corners); ++i) blocks.emplace_back(app, places.any());
    if (seed % 2 == 0) app.fixed(blocks[0].body);
    for (std::size_t i = 0; i < std::size(corners); ++i) {
      const std::size_t next = (i + 1) % std::size(corners);
      const vec way = corners[next] - corners[i];
      // Dropping the sign leaves two sides for each distance, hence eight for three. Along x the
      // steps are 7, 5, 8 and 4, and the loop closes only as 7 + 5 - 8 - 4 = 0 or with all signs
      // turned.
      app.distance(blocks[i].end, blocks[next].end, std::abs(way.x));
      app.distance(blocks[i].side, blocks[next].side, std::abs(way.y));
      app.distance(blocks[i].bottom, blocks[next].bottom, std::abs(way.z));
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
    app.undo();
    // Solving again from the scattered places must close the loop as well.
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
    // With the first block fixed, the loop holds all others. With none fixed, it can still move as
    // a whole.
    for (const block& each : blocks)
      EXPECT_EQ(app.status(each.body), each.body->is_fixed ? HXL3_G_FIXED
                                       : seed % 2 == 0     ? HXL3_G_WELL_DEFINED
                                                           : HXL3_G_UNDER_DEFINED);
  }
}

// A pin in its hole, a stop and an oblique face leave one way round, whichever way the body was drawn.
TEST(super_sets, turn_round_what_hangs_on_one_body_alone) {
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  for (const vec& normal : {unit({3, 0, 4}), unit({2, 2, 1}), unit({2, 1, 2}), unit({1, -3, 1})})
    for (const vec& turned_about : {x, y, z, x + y})
      for (const double gap : {1, 2}) {
        application app;
        auto *hole = app.line({}, z), *floor = app.plane({}, z), *wall = app.plane(4 * x, normal);
        // The pin, foot and face are made where they fit, each plane shifted by the gap along its
        // normal, so a solution is sure to exist.
        auto *pin = app.line({}, z), *foot = app.plane(gap * z, z),
             *face = app.plane(4 * x + gap * normal, normal);
        // 3.1 radians are almost half a turn, about 178 degrees. The body starts close to the
        // wrong way round, from where the nearest fit of pin and foot alone can miss the face.
        for (auto* member : {pin, foot, face}) member->move(motion::rotation({}, turned_about, 3.1));
        app.fixed(app.set({hole, floor, wall}));
        app.set({pin, foot, face});
        app.coincident(pin, hole);
        app.distance(foot, floor, gap);
        app.distance(face, wall, gap);
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << normal.y << ", " << gap;
      }
}

// Two poles lean on one of a body that is held already, and say twice how they lean on each other. With these
// seeds some stage took that for a contradiction; but all of it holds.
TEST(super_sets, are_not_blamed_for_what_leans_on_them) {
  for (unsigned seed : {222, 460, 610, 620}) {
    random_places places(seed);
    const auto pole = [&](application& app) {
      auto* made = app.line({}, {0, 0, 1});
      made->move(places.any());
      return made;
    };
    application app;
    auto *hole = pole(app), *mark = app.point(places.any()({1, 0, 0}));
    // The pin and the eye are made as copies of the hole and the mark, so the body fits as it is
    // created.
    auto *pin = app.line(hole->at, hole->along), *eye = app.point(mark->at), *post = pole(app),
         *one = pole(app), *other = pole(app);
    app.fixed(app.set({hole, mark}));
    // Measured before anything is moved, so that all the values below can hold at once.
    const double lean = std::acos(dot(post->along, one->along)),
                 between = std::acos(dot(one->along, other->along)),
                 away = length(cross(mark->at - hole->at, hole->along));
    // One motion for the three keeps their places relative to one another, as they are to become
    // one body. The two loose poles each get a motion of their own.
    const motion off = places.near(0.4, 0.1);
    for (application::geometry* g : {pin, eye, post}) g->move(off);
    for (application::geometry* g : {one, other}) g->move(places.near(0.4, 0.1));
    auto* body = app.set({pin, eye, post});
    app.coincident(pin, hole);
    app.coincident(eye, mark);
    // Adds nothing: once the pin is in the hole, its distance from the mark is that of the hole.
    app.distance(pin, mark, away);
    app.angle(one, post, lean);
    for (int i = 0; i < 2; ++i) app.angle(one, other, between);
    app.evaluate();
    ASSERT_TRUE(app.satisfied()) << seed;
    // The pin in the hole and the eye on the mark hold the body, whatever the loose poles do.
    for (application::geometry* g : {pin, eye, post, body})
      EXPECT_EQ(app.status(g), HXL3_G_WELL_DEFINED) << seed;
  }
}

// What failed together goes back to where it was, with all that was merged.
TEST(super_sets, are_solved_again_after_a_contradiction) {
  application app;
  random_places places(1);
  block base(app, places.any()), lower(app, places.any()), middle(app, places.any()),
      upper(app, places.any());
  app.fixed(base.body);
  app.coincident(lower.side, base.side);
  app.coincident(lower.end, base.end);
  auto* height = app.distance(lower.bottom, base.top, 1);
  bolt(app, middle, lower);
  bolt(app, upper, middle);
  // Both faces belong to bolted blocks, so this distance is settled already. It can hold only at
  // the height of a block, which is 2.
  auto* contradicted = app.distance(upper.top, middle.top, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The first round asks for 2.1 and must fail. The second puts both values back to 1 and 2, and
  // must succeed from wherever the failure left the blocks.
  for (const double change : {0.1, -0.1}) {
    height->value += change;
    contradicted->value += change;
    app.re_evaluate();
    EXPECT_EQ(bool(app.satisfied()), change < 0);
  }
}

// Every block stands on the one below it and beside another, and is told more than it needs to know.
class wall_of_blocks : public testing::Test {
 protected:
  static constexpr int width = 4, height = 4;

  wall_of_blocks() {
    random_places places(1);
    for (int i = 0; i < width * height; ++i) {
      // Blocks are numbered by rows from the bottom left. Number 6 is in column 2 of row 1 and
      // belongs at (14, 0, 2), before a small random motion puts it off.
      const motion at = motion::translation({7.0 * (i % width), 0, 2.0 * (i / width)});
      blocks.emplace_back(app, places.near(0.1, 0.05) * at);
      if (i >= width) bolt(app, blocks[i], blocks[i - width]);
      // The first block of a row has no neighbour to its left. The other three each add a gap, 12
      // in all.
      if (i % width == 0) continue;
      app.coincident(blocks[i].side, blocks[i - 1].side);
      app.coincident(blocks[i].bottom, blocks[i - 1].bottom);
      gaps.push_back(app.distance(blocks[i].end, blocks[i - 1].end, 7));
    }
  }
  // The position and direction of every member of every body, in a fixed order, so that two lists
  // can be compared entry by entry.
  std::vector<vec> members() const {
    std::vector<vec> found;
    for (const block& b : blocks)
      for (const application::geometry* g : b.body->members) found.insert(found.end(), {g->at, g->along});
    return found;
  }

  application app;
  std::deque<block> blocks;
  std::vector<application::dimension*> gaps;
};

TEST_F(wall_of_blocks, is_built_once_and_can_be_taken_down) {
  const std::vector<vec> before = members();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  app.undo();
  const std::vector<vec> undone = members();
  for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(length(undone[i] - before[i]), 1e-13);

  app.evaluate();
  const std::vector<vec> after = members();
  app.evaluate();
  // Compared exactly: evaluating what is already solved must not move anything, not even by
  // rounding.
  EXPECT_EQ(members(), after);
}

TEST_F(wall_of_blocks, can_be_widened_only_as_a_whole) {
  app.fixed(blocks[0].body);
  app.evaluate();
  // The bolts keep columns straight, so the four gaps between two columns must be equal. While
  // some are 8 and others still 7, they contradict one another.
  for (application::dimension* gap : gaps) {
    gap->value = 8;
    app.re_evaluate();
    // A gap may stay unsolved on the way, but none may claim to be solved while it is not
    // satisfied.
    for (application::dimension* each : gaps)
      EXPECT_TRUE(app.status(each) != HXL3_D_SOLVED || app.satisfied(each));
  }
  EXPECT_TRUE(app.satisfied());
  for (const block& b : blocks)
    EXPECT_EQ(app.status(b.body), &b == &blocks[0] ? HXL3_G_FIXED : HXL3_G_WELL_DEFINED);
}

TEST_F(wall_of_blocks, can_be_changed_where_it_stands) {
  block &one = blocks[5], &next = blocks[6], &top = blocks.back();
  // The changes act on one model in this order and build on each other: the body that the third
  // one fixes is freed by the fourth. The last one erases the top block, so nothing after it may
  // use that block.
  const std::function<void()> changes[] = {
      [&] { app.move_to_set(one.pin, next.body); },
      [&] { app.move_to_set(one.bottom, nullptr); },
      [&] { app.fixed(next.body); },
      [&] { app.free(next.body); },
      [&] {
        app.undo();
        app.fixed(one.body);
      },
      [&] {
        // Goes through a copy, because erasing a member can change the list it stands in.
        for (application::geometry* member : std::vector(top.body->members)) app.erase(member);
        app.erase(top.body);
      },
  };
  app.evaluate();
  for (const auto& change : changes) {
    change();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

}  // namespace
