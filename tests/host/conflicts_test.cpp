#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <numbers>

#include "host/host.h"

namespace {

// A block of width 6 between two walls at a distance of 20: 4 from the left wall and 10 from the right one.
// The second constraint requires 7 instead of 10.
struct conflicting_gap : host {
  object *left = body(), *block = body(), *right = body();
  object* block_side = plane(block, {4, 0, 0}, {-1, 0, 0});
  constraint* to_left = distance(plane(left, {}, {1, 0, 0}), block_side, 4);
  constraint* to_right =
      distance(plane(block, {10, 0, 0}, {1, 0, 0}), plane(right, {20, 0, 0}, {-1, 0, 0}), 7);

  explicit conflicting_gap(int mode) {
    setMODE_SOLVE(mode);
    fix(left);
    fix(right);
  }
  void set(constraint* changed, double value) { changed->dimension->value(changed->value = value); }
};

// A known conflict isn't solved again. Each of these changes resolves it.
TEST(conflicts, are_kept_until_something_changes) {
  using step = void (*)(conflicting_gap&);
  const step remedies[] = {
      [](conflicting_gap& cad) { cad.set(cad.to_right, 10); },
      [](conflicting_gap& cad) { cad.set(cad.to_left, 7); },
      [](conflicting_gap& cad) { cad.to_left->dimension.reset(); },
      [](conflicting_gap& cad) { cad.right->element->specify_unfix(); },
      [](conflicting_gap& cad) {
        double nearer[4][4] = {{1, 0, 0, -3}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
        cad.right->element->move_opt(nearer);
        cad.right->move(motion::translation({-3, 0, 0}));
      },
  };
  for (const int mode : {0, 2}) {
    for (std::size_t k = 0; k < std::size(remedies); ++k) {
      conflicting_gap cad(mode);
      for (int i = 0; i < 3; ++i) {
        EXPECT_FALSE(cad.solve());
        const auto& released = mode == 0 ? cad.reported : cad.ignored;
        ASSERT_FALSE(released.empty());
        EXPECT_EQ(released[0], cad.to_right);
        EXPECT_NEAR(cad.block_side->at.x, 4, 1e-6);
      }
      remedies[k](cad);
      cad.solve();
      EXPECT_TRUE(cad.reported.empty() && cad.ignored.empty()) << "remedy " << k;
      EXPECT_LT(cad.to_right->error(), 1e-6);
    }
  }
}

// A lever with a ball at its end points away from a wall. Then its distance from the wall is increased, or
// the wall moves towards it within its own package. The constraint could only be satisfied on the other side
// of the wall.
TEST(conflicts, do_not_move_a_lever_to_the_other_side_of_a_wall) {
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

// A lamp is joined to a shelf, and the books on the shelf are in conflict. A changed distance must move only
// the lamp.
TEST(conflicts, do_not_keep_a_part_beside_them_from_moving) {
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

// With equal priorities, the constraint that was changed last is unsatisfied: the ball can't leave its cone.
TEST(conflicts, are_attributed_to_the_latest_change) {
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
    EXPECT_EQ(pin->parts[0]->n_moves, n_moves);  // motions that are undone aren't reported
    // With the constraint in conflict with it.
    EXPECT_EQ(mode == 0 ? cad.reported : cad.ignored,
              mode == 0 ? std::vector{height} : std::vector({height, seat}));
    EXPECT_LT(seat->error(), 1e-6);
  }
}

// A block of width 10 is drawn away from two walls at a distance of 12. It can't touch both, only the nearer
// one.
TEST(conflicts, leave_the_farthest_constraint_unsatisfied_in_any_order) {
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

// Three planes can't have distances of 10 from each other. The two that were drawn at a distance of 3 deviate
// most.
TEST(conflicts, have_the_same_result_in_any_order_of_constraints) {
  std::array order{0, 1, 2};
  do {
    host cad;
    object* const sides[] = {cad.plane(cad.body(), {}, {1, 0, 0}),
                             cad.plane(cad.body(), {3, 0, 0}, {1, 0, 0}),
                             cad.plane(cad.body(), {7, 0, 0}, {1, 0, 0})};
    cad.fix(sides[0]->owner);
    constraint* distances[3];
    for (const int i : order) distances[i] = cad.distance(sides[i / 2], sides[(i + 3) / 2], 10);
    cad.solve();
    EXPECT_EQ(cad.reported, std::vector{distances[0]});
  } while (std::ranges::next_permutation(order).found);
}

// A more important constraint moves the lamp away from its first position. Then the second constraint can be
// satisfied.
TEST(conflicts, are_resolved_when_a_conflicting_constraint_is_released) {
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

// The cone was moved by a solve of its own package, so all constraints on it have stand-ins on a copy.
TEST(conflicts, report_the_constraint_that_moves_a_ball_out_of_its_cone) {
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

// A shelf of width 14 between two walls at a distance of 20. A constraint in its own package makes it wider.
TEST(conflicts, are_resolved_by_a_change_in_an_inner_package) {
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

TEST(conflicts, may_release_a_fix_constraint) {
  host cad;
  setMODE_SOLVE(2);
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const lamp = cad.point(cad.body(), {0, 0, 5});
  for (object* each : {floor, lamp}) each->owner->element->manage_fix(ZYR_MAKE, 2);
  EXPECT_TRUE((cad.distance(floor, lamp, 7), cad.solve()));
  EXPECT_EQ(lamp->owner->element->is_fixed_in_HXL(), 1);  // at its present position
}

// At the end, a constraint between two fixed bodies remains.
TEST(conflicts, may_leave_no_free_body) {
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

// A circle on a sphere has several constraints, which are reported as one although no free body joins them.
TEST(conflicts, between_fixed_parts_are_reported_once) {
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

// The ring could move closer to the ball, which lies beside its axis. That would satisfy only a part of the
// constraint.
TEST(conflicts, of_a_split_constraint_move_nothing) {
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

// The ball would touch the cone at an infinite distance.
TEST(conflicts, with_a_degenerate_cone_do_not_affect_other_parts) {
  host cad;
  object *table = cad.body(), *lid = cad.body(), *ball = cad.body();
  cad.fix(table);
  object* face = cad.plane(lid, {3, 4, 5}, {0, 0, 1});
  cad.coincide(cad.plane(table, {}, {0, 0, 1}), face);
  cad.join(ZYR_TANGENCY, cad.cone(table, {}, {0, 0, 1}, 1e-300), cad.sphere(ball, {1, 2, 3}, 1));
  EXPECT_FALSE(cad.solve());
  EXPECT_NEAR(face->at.z, 0, 1e-6);
}

// A host may control the steps of a solve itself, with the same result.
TEST(conflicts, are_resolved_step_by_step) {
  conflicting_gap cad(2);
  for (object* each : {cad.left, cad.right}) each->element->set_uptodate_in_HXL();
  eng_s& assembly = *cad.assembly()->package();
  int n = 0, gives_up = 0, n_rigid = 0;
  do {
    ZYR_dim_status* statuses;
    eng_c** constraints;
    assembly.evaluation(1);
    assembly.analyse(n, statuses, constraints);
    if (n > 0) assembly.modification(gives_up, n, statuses, constraints);
    n_rigid = std::max(n_rigid, cad.to_left->dimension->get_rigidity());
    delete[] statuses;
    delete[] constraints;
  } while (n > 0 && gives_up == 0);
  EXPECT_EQ(n, 0);
  EXPECT_EQ(n_rigid, 1);
  EXPECT_LT(cad.to_left->error(), 1e-6);
  EXPECT_EQ(cad.to_left->dimension->get_rigidity(), 0);  // making it rigid hasn't helped
  EXPECT_EQ(cad.to_right->dimension->is_ignored(), 1);
  eng_d** stale;
  EXPECT_EQ(assembly.isuptodate(n, stale), 1);
  delete[] stale;
  assembly.annuler();
  EXPECT_EQ(cad.to_right->dimension->is_ignored(), 0);
  EXPECT_EQ(assembly.reinjection(), 0);
}

TEST(distances, that_were_converted_take_a_new_value) {
  host cad;
  object *const floor = cad.plane(cad.body(), {}, {0, 0, 1}), *const lamp = cad.point(cad.body(), {0, 0, 5});
  cad.fix(floor->owner);
  constraint* const height = cad.distance(lamp, floor, 5);
  height->side = ZYR_IN_FRONT;
  cad.solve();
  int gives_up, n = 0;
  ZYR_dim_status* statuses = nullptr;
  eng_c** constraints = nullptr;
  EXPECT_EQ(cad.assembly()->package()->modification(gives_up, n, statuses, constraints), 1);
  height->dimension->value(height->value = 7);
  EXPECT_TRUE(cad.solve());
}

}  // namespace
