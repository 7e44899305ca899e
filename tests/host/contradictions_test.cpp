#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <numbers>

#include "host/host.h"

namespace {

// A block of 6 between two walls that are 20 apart: 4 to the left, and 10 to the right. But 7 is asked for.
struct wrong_gap : host {
  object *left = body(), *block = body(), *right = body();
  object* block_side = plane(block, {4, 0, 0}, {-1, 0, 0});
  constraint* to_left = distance(plane(left, {}, {1, 0, 0}), block_side, 4);
  constraint* to_right =
      distance(plane(block, {10, 0, 0}, {1, 0, 0}), plane(right, {20, 0, 0}, {-1, 0, 0}), 7);

  explicit wrong_gap(int mode) {
    setMODE_SOLVE(mode);
    fix(left);
    fix(right);
  }
  void set(constraint* changed, double value) { changed->dimension->value(changed->value = value); }
};

// Once it is known, it isn't searched for again. But any of these mends it.
TEST(contradictions, are_known_until_something_changes) {
  using step = void (*)(wrong_gap&);
  const step remedies[] = {
      [](wrong_gap& cad) { cad.set(cad.to_right, 10); },
      [](wrong_gap& cad) { cad.set(cad.to_left, 7); },
      [](wrong_gap& cad) { cad.to_left->dimension.reset(); },
      [](wrong_gap& cad) { cad.right->element->specify_unfix(); },
      [](wrong_gap& cad) {
        double nearer[4][4] = {{1, 0, 0, -3}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
        cad.right->element->move_opt(nearer);
        cad.right->move(motion::translation({-3, 0, 0}));
      },
  };
  for (const int mode : {0, 2}) {
    for (std::size_t k = 0; k < std::size(remedies); ++k) {
      wrong_gap cad(mode);
      for (int i = 0; i < 3; ++i) {
        EXPECT_FALSE(cad.solve());
        const auto& told = mode == 0 ? cad.reported : cad.ignored;
        ASSERT_FALSE(told.empty());
        EXPECT_EQ(told[0], cad.to_right);
        EXPECT_NEAR(cad.block_side->at.x, 4, 1e-6);
      }
      remedies[k](cad);
      cad.solve();
      EXPECT_TRUE(cad.reported.empty() && cad.ignored.empty()) << "remedy " << k;
      EXPECT_LT(cad.to_right->error(), 1e-6);
    }
  }
}

// A lever with a ball at its end is stretched away from a wall. Then it shall end further off, or the wall,
// which the ball touches, comes closer within its house: the lever would only fit behind it.
TEST(contradictions, turn_no_lever_to_the_other_side_of_a_wall) {
  for (const bool moves_wall : {false, true}) {
    host cad;
    object *const house = cad.body(), *const frame = cad.body(house), *const wall = cad.body(house),
                  *const floor = cad.body(), *const lever = cad.body();
    for (object* each : {house, frame, floor}) cad.fix(each);
    object *const face = cad.plane(wall, {}, {1, 0, 0}), *const ball = cad.sphere(lever, {1, 0, 0}, 1);
    constraint* const place = cad.distance(cad.plane(frame, {-9, 0, 0}, {1, 0, 0}), face, 9);
    cad.coincide(cad.point(floor, {-2, 0, 0}), cad.point(lever, {-2, 0, 0}));
    constraint* const gap = moves_wall ? cad.constrain(ZYR_CODE_TANGENCY, face, ball)
                                       : cad.distance(face, cad.point(lever, {1, 0, 0}), 1);
    EXPECT_TRUE(cad.solve());
    constraint* const changed = moves_wall ? place : gap;
    changed->dimension->value(changed->value += 1);
    EXPECT_FALSE(cad.solve());
  }
}

// A lamp hangs off a shelf, and the books on that contradict themselves. The lamp alone follows its distance.
TEST(contradictions, let_few_follow_a_value_beside_them) {
  host cad;
  object *const floor = cad.body(), *const lamp = cad.body(), *const shelf = cad.body(),
                *const books = cad.body();
  cad.fix(floor);
  cad.parallel(cad.plane(floor, {}, {0, 0, 1}), cad.plane(lamp, {0, 0, 3}, {0, 0, 1}));
  constraint* const gap = cad.distance(cad.point(lamp, {0, 0, 3}), cad.point(shelf, {4, 0, 3}), 4);
  for (const double apart : {2.0, 3.5}) {
    cad.distance(cad.plane(shelf, {4, 0, 3}, {1, 0, 0}), cad.plane(books, {6, 0, 3}, {1, 0, 0}), apart);
    EXPECT_EQ(bool(cad.solve()), apart == 2);
  }
  gap->dimension->value(gap->value = 5);
  cad.solve();
  EXPECT_LT(gap->error(), 1e-6);
  for (const object* each : {shelf, books}) EXPECT_EQ(each->parts[0]->n_moves, 0);
}

// With all as important, what was changed last is wrong: the ball can't leave its cone.
TEST(contradictions, are_blamed_on_what_was_changed) {
  for (const int mode : {0, 2}) {
    host cad;
    setMODE_SOLVE(mode);
    object *const cup = cad.body(), *const pin = cad.body();
    cad.fix(cup);
    constraint* const seat = cad.join(ZYR_TANGENCY, cad.cone(cup, {}, {0, 0, 1}, std::numbers::pi / 6),
                                      cad.sphere(pin, {0, 0, 4}, 2));
    constraint* const height =
        cad.distance(cad.plane(cup, {}, {0, 0, 1}), cad.plane(pin, {0, 0, 9}, {0, 0, 1}), 9);
    EXPECT_TRUE(cad.solve());
    height->dimension->value(height->value = 12);
    const int n_moves = pin->parts[0]->n_moves;
    cad.solve();
    EXPECT_EQ(pin->parts[0]->n_moves, n_moves);  // nobody is told of what goes back
    EXPECT_EQ(mode == 0 ? cad.reported : cad.ignored,
              mode == 0 ? std::vector{height} : std::vector({height, seat}));  // with what it contradicts
    EXPECT_LT(seat->error(), 1e-6);
  }
}

// A block of 10 is drawn away from two walls that are 12 apart. It can't touch both, but the nearer one.
TEST(contradictions, leave_out_what_is_furthest_off_whichever_was_made_first) {
  for (const bool is_nearer_first : {true, false}) {
    host cad;
    object *const left = cad.body(), *const block = cad.body(), *const right = cad.body();
    cad.fix(left);
    cad.fix(right);
    constraint *far = nullptr, *near = nullptr;
    for (const bool is_nearer : {is_nearer_first, !is_nearer_first})
      if (is_nearer)
        near =
            cad.coincide(cad.plane(right, {12, 0, 0}, {-1, 0, 0}), cad.plane(block, {15, 0, 0}, {1, 0, 0}));
      else
        far = cad.coincide(cad.plane(left, {}, {1, 0, 0}), cad.plane(block, {5, 0, 0}, {-1, 0, 0}));
    cad.solve();
    EXPECT_EQ(cad.reported, std::vector{far});
    EXPECT_LT(near->error(), 1e-6);
  }
}

// Three shelves can't all be 10 apart. The two that were drawn 3 apart are farthest off.
TEST(contradictions, leave_out_the_same_in_whatever_order_constraints_were_made) {
  std::array order{0, 1, 2};
  do {
    host cad;
    object* const sides[] = {cad.plane(cad.body(), {}, {1, 0, 0}),
                             cad.plane(cad.body(), {3, 0, 0}, {1, 0, 0}),
                             cad.plane(cad.body(), {7, 0, 0}, {1, 0, 0})};
    cad.fix(sides[0]->owner);
    constraint* mates[3];
    for (const int i : order) mates[i] = cad.distance(sides[i / 2], sides[(i + 3) / 2], 10);
    cad.solve();
    EXPECT_EQ(cad.reported, std::vector{mates[0]});
  } while (std::ranges::next_permutation(order).found);
}

// The lamp leaves its first place for something that matters more, and so the second one holds, too.
TEST(contradictions, end_when_another_one_leaves_out_what_they_have_kept) {
  host cad;
  setMODE_SOLVE(2);
  object *const left = cad.body(), *const right = cad.body(), *const lamp = cad.point(cad.body(), {4, 0, 0});
  object* const wall = cad.plane(left, {}, {1, 0, 0});
  cad.fix(left);
  cad.fix(right);
  constraint* const first = cad.distance(wall, lamp, 4);
  first->dimension->set_priority(1);
  cad.coincide(cad.point(left, {7, 5, 0}), lamp);
  cad.solve();
  EXPECT_NEAR(lamp->at.x, 4, 1e-6);
  cad.distance(cad.plane(right, {20, 0, 0}, {-1, 0, 0}), lamp, 13)->dimension->set_priority(0);
  cad.solve();
  EXPECT_NEAR(length(lamp->at - vec{7, 5, 0}), 0, 1e-6);
  EXPECT_EQ(cad.ignored[0], first);
}

// The cone has just been moved within its own assembly, so copies stand in for all that ends on it.
TEST(contradictions, name_what_moves_a_ball_out_of_its_cone) {
  host cad;
  object *const ground = cad.body(), *const lamp = cad.body(), *const foot = cad.body(lamp),
                *const pole = cad.body(lamp);
  object* const ball = cad.sphere(ground, {0, 0, 4}, 2);
  cad.fix(ground);
  cad.fix(pole);
  constraint* const seat =
      cad.join(ZYR_TANGENCY, cad.cone(foot, {0, 0, 0}, {0, 0, 1}, std::numbers::pi / 6), ball);
  cad.coincide(cad.point(foot, {0, 0, 9}), cad.point(pole, {5, 0, 9}));
  constraint* const wrong = cad.distance(cad.point(foot, {0, 0, 0}), ball, 60);
  cad.solve();
  EXPECT_EQ(cad.reported, std::vector{wrong});
  EXPECT_LT(seat->error(), 1e-6);
}

// A shelf between two walls that are 20 apart is 14 wide, until its own assembly makes it wider.
TEST(contradictions, end_when_a_part_of_them_changes_within) {
  for (const int mode : {1, 2}) {
    host cad;
    setMODE_SOLVE(mode);
    object *const walls = cad.body(), *const shelf = cad.body(), *const left = cad.body(shelf),
                  *const right = cad.body(shelf);
    cad.fix(walls);
    cad.fix(left);
    constraint* const width =
        cad.distance(cad.plane(left, {}, {1, 0, 0}), cad.plane(right, {14, 0, 0}, {1, 0, 0}), 14);
    cad.coincide(cad.plane(walls, {}, {1, 0, 0}), cad.plane(left, {}, {1, 0, 0}));
    cad.coincide(cad.plane(walls, {20, 0, 0}, {1, 0, 0}), cad.plane(right, {14, 0, 0}, {1, 0, 0}));
    EXPECT_FALSE(cad.solve());
    for (const double value : {17., 20.}) {
      width->dimension->value(width->value = value);
      cad.solve();
      EXPECT_EQ(cad.reported.empty() && cad.ignored.empty(), value == 20) << mode;
    }
  }
}

TEST(contradictions, may_free_what_a_host_has_fixed_for_the_time_being) {
  host cad;
  setMODE_SOLVE(2);
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const lamp = cad.point(cad.body(), {0, 0, 5});
  for (object* each : {floor, lamp}) each->owner->element->manage_fix(ZYR_MAKE, 2);
  EXPECT_TRUE((cad.distance(floor, lamp, 7), cad.solve()));
  EXPECT_EQ(lamp->owner->element->is_fixed_in_HXL(), 1);  // where it is now
}

// In the end a value is asked between two that stay.
TEST(contradictions, may_leave_nothing_free) {
  host cad;
  setMODE_SOLVE(2);
  object *sides[4], *tops[4];
  const vec places[] = {{16, -3, 0}, {-14, 2, 0}, {-18, -13, 0}, {-19, -2, 0}};
  for (int i = 0; i < 4; ++i) {
    object* const part = cad.body();
    sides[i] = cad.plane(part, places[i], {1, 0, 0});
    tops[i] = cad.plane(part, places[i], {0, 1, 0});
    if (i >= 2) part->element->manage_fix(ZYR_MAKE, 1);
  }
  cad.fix(tops[0]->owner);
  cad.distance(tops[2], tops[1], 2)->dimension->set_priority(0);
  cad.distance(tops[3], tops[0], 7)->dimension->set_priority(0);
  cad.distance(sides[3], sides[0], 7)->dimension->set_priority(1);
  constraint* const wrong[] = {cad.distance(tops[0], tops[2], 9), cad.distance(tops[0], tops[1], 6)};
  for (constraint* each : wrong) each->dimension->set_priority(4);
  cad.distance(tops[3], tops[1], 3)->dimension->set_priority(0);
  cad.solve();
  EXPECT_EQ(tops[0]->n_moves, 0);
}

// A circle lies on a ball by several constraints, which go together though no body joins them.
TEST(contradictions, between_parts_that_stay_are_told_once) {
  for (const int mode : {0, 2}) {
    host cad;
    setMODE_SOLVE(mode);
    object* const ring = cad.circle(cad.body(), {}, {0, 0, 1}, 4);
    object* const ball = cad.sphere(cad.body(), {9, 0, 9}, 5);
    for (object* each : {ring, ball}) cad.fix(each->owner);
    constraint* const wrong = cad.join(ZYR_COINCIDENCE, ring, ball);
    cad.solve();
    EXPECT_EQ(mode == 0 ? cad.reported : cad.ignored, std::vector{wrong});
  }
}

// The ring could come close to the ball, which lies beside its axis. That would be half of what is asked.
TEST(contradictions, of_several_constraints_at_once_move_nothing) {
  host cad(3e-4, 3000);
  setMODE_SOLVE(2);
  object *base = cad.body(), *slide = cad.body();
  cad.distance(cad.point(slide, {0, 0, 31}), cad.plane(base, {0, 0, 34}, {0, 0, 1}), 10);
  cad.coincide(cad.plane(slide, {0, 0, 30}, {0, 0, 1}), cad.plane(base, {10, 0, 30}, {0, 1, 0}));
  EXPECT_TRUE(cad.solve());
  object* ring = cad.circle(slide, slide->moved({0, 0, 30}), slide->moved.turn({1, 0, 0}), 4);
  constraint* wrong = cad.join(ZYR_COINCIDENCE, ring, cad.sphere(base, base->moved({20, 0.5, 30}), 5));
  const int before = base->n_moves + slide->n_moves;
  cad.solve();
  ASSERT_FALSE(cad.ignored.empty());
  EXPECT_EQ(cad.ignored[0], wrong);
  EXPECT_EQ(base->n_moves + slide->n_moves, before);
}

// A ball has its seat in it endlessly far away.
TEST(contradictions, of_a_cone_without_an_opening_hold_nobody_up) {
  host cad;
  object *table = cad.body(), *lid = cad.body(), *ball = cad.body();
  cad.fix(table);
  object* face = cad.plane(lid, {3, 4, 5}, {0, 0, 1});
  cad.coincide(cad.plane(table, {}, {0, 0, 1}), face);
  cad.join(ZYR_TANGENCY, cad.cone(table, {}, {0, 0, 1}, 1e-300), cad.sphere(ball, {1, 2, 3}, 1));
  EXPECT_FALSE(cad.solve());
  EXPECT_NEAR(face->at.z, 0, 1e-6);
}

// A host may go the way of a solve by itself, and hears the same.
TEST(contradictions, are_left_out_step_by_step) {
  wrong_gap cad(2);
  for (object* each : {cad.left, cad.right}) each->element->set_uptodate_in_HXL();
  eng_s& assembly = *cad.assembly()->package();
  int n = 0, gives_up = 0, n_rules = 0;
  do {
    ZYR_dim_status* statuses;
    eng_c** constraints;
    assembly.evaluation(1);
    assembly.analyse(n, statuses, constraints);
    if (n > 0) assembly.modification(gives_up, n, statuses, constraints);
    n_rules = std::max(n_rules, cad.to_left->dimension->get_rigidity());
    delete[] statuses;
    delete[] constraints;
  } while (n > 0 && gives_up == 0);
  EXPECT_EQ(n, 0);
  EXPECT_EQ(n_rules, 1);
  EXPECT_LT(cad.to_left->error(), 1e-6);
  EXPECT_EQ(cad.to_left->dimension->get_rigidity(), 0);  // that hasn't helped
  EXPECT_EQ(cad.to_right->dimension->is_ignored(), 1);
  eng_d** stale;
  EXPECT_EQ(assembly.isuptodate(n, stale), 1);
  delete[] stale;
  assembly.annuler();
  EXPECT_EQ(cad.to_right->dimension->is_ignored(), 0);
  EXPECT_EQ(assembly.reinjection(), 0);
}

}  // namespace
