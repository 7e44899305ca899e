/*
 * Builds small mechanisms with the solver through the host class, solves them, and checks where
 * the parts end up, how often they were reported as moved, and which constraints were reported or
 * ignored. A typical test makes bodies, puts geometry on them, fixes one, adds constraints and
 * solves; many then change a value or delete a constraint and solve again, because much of the
 * checked behaviour depends on earlier solves. Host objects hold the current position and motion
 * of a part, while their element and dimension members lead to the solver's own objects, which
 * some tests call directly. Solve modes and callbacks such as EngineReadLocation are set through
 * free functions and not through an object, so several tests set their callback back to null at
 * the end.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <numbers>
#include <numeric>
#include <stdexcept>
#include <utility>
#include <vector>

#include "host/host.h"
#include "support/small_stack.h"

namespace {

// A box on a table, with constraints on its bottom and one side.
struct boxes : host {
  // The base class host is constructed before these members, so their initialisers can already
  // call body() and plane(). They run in the order of declaration, which puts the table and the
  // box before the planes that lie on them.
  object* table = body();
  object* top = plane(table, {0, 0, 1}, {0, 0, 1});
  object* edge = plane(table, {0, 0, 0}, {1, 0, 0});
  object* box = body();
  // The box is drawn tilted. This normal and that of the side are perpendicular, 0.1 * -1 + -1 *
  // -0.1 = 0, just as the normals of top and edge are, so one rigid motion can satisfy both
  // constraints.
  object* bottom = plane(box, {3, 4, 5}, {0.1, 0, -1});
  object* side = plane(box, {2, 4, 6}, {-1, 0, -0.1});

  // Adds the constraints but doesn't solve, so that a test can still set the solve mode or add
  // constraints before the first solve. With the table fixed, the box must do all the moving: its
  // bottom goes to z = 1 and its side from about x = 2 to x = 4.
  boxes() {
    fix(table);
    coincide(top, bottom);
    distance(edge, side, 4);
  }
};

TEST(assembly, is_not_moved_by_a_second_solve) {
  boxes cad;
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(cad.side->at.x, 4, 1e-6);
  EXPECT_EQ(cad.top->n_moves, 0);
  // The count is taken after the first solve. An unchanged count after the second one shows that
  // the side wasn't even reported as moved, which is stricter than comparing positions within a
  // tolerance.
  const int n_moves = cad.side->n_moves;
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(cad.side->n_moves, n_moves);
}

TEST(assembly, moves_as_a_rigid_body_in_the_package_above) {
  host cad;
  // The foot and the arm are bodies within the lamp, so pin and hole are joined inside the lamp,
  // while ground and sole are joined one level higher, between the floor and the lamp.
  object *floor = cad.body(), *lamp = cad.body();
  object *foot = cad.body(lamp), *arm = cad.body(lamp);
  object* ground = cad.plane(floor, {0, 0, 0}, {0, 0, 1});
  object* sole = cad.plane(foot, {5, 5, 5}, {0, 0.2, -1});
  object* pin = cad.line(foot, {5, 5, 5}, {0, 0, 1});
  object* hole = cad.line(arm, {7, 8, 9}, {0.3, 0, 1});
  cad.fix(floor);
  cad.coincide(pin, hole);
  cad.coincide(ground, sole);
  EXPECT_TRUE(cad.solve());
  // The two parts of the lamp are rigid in the assembly: these constraints can only move the whole lamp.
  cad.distance(ground, cad.point(arm, hole->at), 20);
  // Taken after the first solve, which has brought the hole onto the axis of the pin. Only the
  // length of this vector is compared later, because the lamp as a whole may still turn.
  const vec before = hole->at - pin->at;
  // The sole already coincides with the ground at z = 0, and this plane of the same floor lies at
  // z = 3. Both can't hold, so the result of the solve isn't checked, only that the lamp kept its
  // shape.
  cad.coincide(cad.plane(floor, {0, 0, 3}, {0, 0, 1}), sole);
  cad.solve();
  EXPECT_NEAR(length(hole->at - pin->at), length(before), 1e-6);
}

// A solve of the press moves its slide past the wall, before the assembly above is solved.
TEST(assembly, keeps_half_spaces_when_an_inner_solve_has_moved_an_end) {
  host cad;
  object *const wall = cad.body(), *const press = cad.body(), *const frame = cad.body(press),
                *const slide = cad.body(press);
  cad.fix(wall);
  cad.fix(frame);
  // The face starts at x = 5, on the positive side of the wall at x = 0. That side is the half
  // space to be kept.
  object* const face = cad.plane(slide, {5, 0, 0}, {1, 0, 0});
  constraint* const stroke = cad.distance(cad.plane(frame, {25, 0, 0}, {1, 0, 0}), face, 20);
  cad.distance(cad.plane(wall, {}, {1, 0, 0}), face, 5);
  // The host's constraint and the solver's dimension each hold a value, so the assignment within
  // the call updates both. The stroke of 45 takes the face to 25 - 45 = -20 within the press,
  // which is behind the wall.
  stroke->dimension->value(stroke->value = 45);
  EXPECT_TRUE(cad.solve());
  // A distance of 5 would also hold at x = -5, which is nearer to -20. The press has to move by 25
  // as a whole so that the face returns to its former side.
  EXPECT_NEAR(face->at.x, 5, 1e-6);
}

// A board was dropped into a shelf back to front, and is mated to the wall before it is mated to the shelf.
// So its mates are in conflict until the shelf is solved.
TEST(assembly, satisfies_a_mate_that_was_in_conflict_until_an_inner_part_moved) {
  constexpr vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  host cad;
  setMODE_SOLVE(1);
  object *const wall = cad.body(), *const shelf = cad.body(), *const frame = cad.body(shelf),
                *const board = cad.body(shelf);
  cad.fix(wall);
  cad.fix(frame);
  // The rows negate x and z and keep y, which is a half turn about the y axis, followed by a shift
  // of 10 along y and 20 along z.
  const motion back_to_front{{-x, y, -z}, {0, 10, 20}};
  // An entry holds a body, the motion that took it from its own axes to the place where it was
  // drawn, and the target of its origin once all mates hold. The offsets of the mates are derived
  // from these three targets, so the six mates agree with each other.
  const struct {
    object* body;
    motion drawn;
    vec target;
  } at_wall{wall, {}, {}}, in_frame{frame, motion::translation({10, -20, 10}), {-20, -30, 0}},
      on_board{board, back_to_front, {-30, 20, -10}};
  verdict last;
  // Adds one mate and solves at once, so later mates meet the positions that earlier ones have
  // produced. The result goes to last, which each call overwrites. Only the value after the sixth
  // mate is checked, since the earlier solves may fail.
  const auto mate = [&](const auto& a, const auto& b, const vec& normal, int alignment) {
    const auto face = [&](const auto& on, const vec& along) {
      // Parts may have moved in earlier solves, and a new plane is given in current coordinates.
      // So the motion since the drawing is applied on top of the drawn one.
      const motion now = on.body->moved * on.drawn;
      return cad.plane(on.body, now({}), now.turn(along));
    };
    // The signed offset between the targets along the normal. For the first mate it is -30 - 0 =
    // -30, which becomes a distance of 30 with half space -1. For the board and the frame along y
    // it is 20 - (-30) = 50 with half space 1.
    const double offset = dot(b.target - a.target, normal);
    // With alignment -1 the second normal is reversed as well. So the faces look against each
    // other when the axes of the two bodies agree, and a mate with either alignment asks for the
    // same orientation.
    object *const first = face(a, normal), *const second = face(b, alignment * normal);
    constraint* const made = cad.distance(first, second, std::abs(offset));
    made->dimension->set_halfspace(offset > 0 ? 1 : -1, 1);
    made->dimension->set_align(alignment);
    last = cad.solve();
  };
  mate(at_wall, on_board, x, 1);
  mate(at_wall, on_board, z, 1);
  mate(at_wall, in_frame, y, -1);
  mate(in_frame, on_board, z, 1);
  mate(in_frame, on_board, y, -1);
  mate(in_frame, on_board, x, 1);
  EXPECT_TRUE(last);
}

// A cabin moves up within the package of a house. A lamp that hangs on the cabin by three wires must follow,
// and so must a book on a shelf of the cabin. An unsatisfiable constraint on another part must not change
// that.
TEST(assembly, moves_connected_parts_along_with_an_inner_part) {
  const vec right{1, 0, 0}, up{0, 0, 1};
  // The second pass adds the contradiction below. Both passes expect the same heights, and the
  // flag is printed with a failure to tell them apart.
  for (const bool has_conflict : {false, true}) {
    host cad;
    object *const house = cad.body(), *const shaft = cad.body(house), *const cabin = cad.body(house),
                  *const wall = cad.body(), *const shelf = cad.body(), *const book = cad.body();
    // The house is fixed in the assembly and the shaft within the house. This leaves the cabin as
    // the only part of the house that can give way when the height changes.
    for (object* each : {house, shaft, wall}) cad.fix(each);
    cad.coincide(cad.line(shaft, {}, up), cad.line(cabin, {}, up));
    cad.coincide(cad.plane(shaft, {}, right), cad.plane(cabin, {}, right));
    constraint* const height = cad.distance(cad.plane(shaft, {0, 0, -5}, up), cad.plane(cabin, {}, up), 5);
    // The hooks lie in the plane z = 0, so three distances to them allow two places for the lamp,
    // mirrored at that plane: z = 3 and z = -3. The constraints alone don't tell which one to
    // keep.
    object* const lamp = cad.point(cad.body(), {1, 1, 3});
    for (const vec& hook : {vec{0, 0, 0}, vec{4, 0, 0}, vec{0, 4, 0}})
      cad.distance(cad.point(cabin, hook), lamp, length(lamp->at - hook));
    cad.coincide(cad.plane(cabin, {0, 0, 2}, up), cad.plane(shelf, {0, 0, 2}, up));
    cad.coincide(cad.plane(shelf, {3, 0, 2}, right), cad.plane(book, {3, 0, 2}, right));
    object* const corner = cad.point(book, {3, 1, 2});
    if (has_conflict) {
      object *const other = cad.body(), *const side = cad.plane(wall, {}, {0, 1, 0});
      // The planes of the other body are 6 apart, at y = 3 and y = 9. Distances of 3 and 7 from
      // the plane y = 0 would need a gap of 4 or 10 between them, so no position of that body
      // satisfies both.
      cad.distance(side, cad.plane(other, {0, 3, 0}, {0, 1, 0}), 3);
      cad.distance(side, cad.plane(other, {0, 9, 0}, {0, 1, 0}), 7);
    }
    // The results of the two solves aren't checked, because they depend on whether the conflict
    // was added.
    cad.solve();
    height->dimension->value(height->value = 15);
    cad.solve();
    // The height grows from 5 to 15, which lifts the cabin by 10. The lamp goes from 3 to 13,
    // where its mirrored place would be 10 - 3 = 7, and the corner of the book goes from 2 to 12.
    EXPECT_NEAR(lamp->at.z, 13, 1e-6) << has_conflict;
    EXPECT_NEAR(corner->at.z, 12, 1e-6) << has_conflict;
  }
}

// One end of a rod is joined to a table that slides to another position and back. The other end lies on a
// slope.
TEST(assembly, returns_when_an_inner_part_returns) {
  const vec right{1, 0, 0}, up{0, 0, 1}, end{7, 1, -4};
  host cad;
  object *const floor = cad.body(), *const bench = cad.body(), *const frame = cad.body(bench),
                *const table = cad.body(bench), *const rod = cad.body();
  // The bench is fixed in the assembly and the frame within the bench, so a change of the place
  // below can only slide the table along x.
  for (object* each : {floor, bench, frame}) cad.fix(each);
  cad.coincide(cad.line(frame, {}, right), cad.line(table, {}, right));
  cad.coincide(cad.plane(frame, {}, up), cad.plane(table, {}, up));
  constraint* const place = cad.distance(cad.plane(frame, {}, right), cad.plane(table, {2, 0, 0}, right), 2);
  object* const foot = cad.point(rod, end);
  cad.coincide(cad.point(table, {3, 0, 0}), cad.point(rod, {3, 0, 0}));
  cad.coincide(cad.plane(floor, end, unit({1, 0.5, 1})), foot);
  // The points differ by (0, 2, -1), whose length is the square root of 5, so everything holds as
  // drawn. A joined point, a foot on a plane and one distance still leave the rod one freedom, so
  // the constraints alone don't bring it back to its first position.
  cad.distance(cad.point(table, {3, 6, 0}), cad.point(rod, {3, 4, 1}), std::sqrt(5));
  cad.solve();
  // The table slides by 2 along x and back again. The solve has to succeed at both places, but the
  // foot is compared with its start only after the return.
  for (const double x : {4, 2}) {
    place->dimension->value(place->value = x);
    EXPECT_TRUE(cad.solve());
  }
  // The whole distance from the starting point is measured. A check of the constraints wouldn't
  // do, since the rod could satisfy them with its foot elsewhere on the slope.
  EXPECT_NEAR(length(foot->at - end), 0, 1e-6);
}

// Two boxes are mated to a corner, one after the other. Meanwhile, another mate of the first one is deleted
// and made again, or the second one is reversed as well.
TEST(assembly, returns_when_a_mate_is_reversed_twice) {
  const vec axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const bool is_replaced : {true, false}) {
    host cad;
    object* parts[] = {cad.body(), cad.body(), cad.body()};
    cad.fix(parts[0]);
    constraint* mates[2][3];
    for (int i = 0; i < 2; ++i)
      for (int k = 0; k < 3; ++k) {
        // Gives (1, 2, 7) for the first pair of parts and (5, -1, 8) for the second. The opposite
        // plane is drawn 2, 3 or 4 further along its axis, which is exactly the distance asked
        // for, so the mates hold as drawn.
        const vec at{1.0 + 4 * i, 2.0 - 3 * i, 7.0 + i};
        mates[i][k] = cad.distance(cad.plane(parts[i], at, axes[k]),
                                   cad.plane(parts[i + 1], at + (2.0 + k) * axes[k], axes[k]), 2 + k);
      }
    EXPECT_TRUE(cad.solve());
    std::vector<vec> before;
    for (const auto& of_box : mates)
      for (const constraint* each : of_box) before.push_back(each->second->at);
    // Changes the sense of a mate and solves at once. So the reversals reach the solver one by one
    // and in the order of the calls.
    const auto turn = [&cad](const constraint* mate, int sense) {
      mate->dimension->set_align(sense);
      EXPECT_TRUE(cad.solve());
    };
    turn(mates[0][0], -1);
    if (is_replaced) {
      // This deletes only the solver's dimension. The host's constraint stays and still knows its
      // two planes, from which the same mate is made again below, with the distance 2 + 1 = 3 of
      // the second axis.
      mates[0][1]->dimension.reset();
      EXPECT_TRUE(cad.solve());
      cad.distance(mates[0][1]->first, mates[0][1]->second, 3);
      EXPECT_TRUE(cad.solve());
      turn(mates[0][0], 1);
    } else {
      // Here the second box is reversed while the first one still is. The first is then turned
      // back before the second, so the changes aren't undone in the reverse order.
      turn(mates[1][0], -1);
      for (const int sense : {1, 0}) turn(mates[0][0], sense);
      turn(mates[1][0], 1);
    }
    // The positions were stored row by row, so i = 4 stands for mates[1][1]. The rows and columns
    // must be visited in the same order in both places.
    for (std::size_t i = 0; i < before.size(); ++i)
      EXPECT_LT(length(mates[i / 3][i % 3]->second->at - before[i]), 1e-6) << is_replaced << i;
  }
}

// A rod is joined to a table, or to the frame in which the table slides, and lies on a slope. A constraint in
// the package of the bench moves them. If the rod can't follow, all parts return when this constraint is
// deleted. Otherwise they stay.
TEST(assembly, returns_when_a_conflicting_inner_constraint_is_deleted) {
  const vec right{1, 0, 0}, up{0, 0, 1}, end{7, 1, -4};
  for (const bool is_frame_moved : {false, true})
    for (const double x : {4, 40}) {
      // Names the case of a failure by one number: 4 and 40 while the table moves, 104 and 140
      // while the frame does.
      SCOPED_TRACE(x + 100 * is_frame_moved);
      host cad;
      object *const floor = cad.body(), *const bench = cad.body(), *const frame = cad.body(bench),
                    *const table = cad.body(bench), *const rod = cad.body();
      cad.fix(floor), cad.fix(frame);
      // The carrier is the part that gives way to the constraint added later: the table if the
      // frame is tied to the floor, otherwise the frame. The rod is joined to it, so the rod has
      // to follow in both cases.
      object* const carrier = is_frame_moved ? frame : table;
      // The cross product of up and right is (0, 1, 0). Three perpendicular planes take all
      // freedoms from the chosen part, and with it from the bench as a whole.
      for (const vec& normal : {right, up, cross(up, right)})
        cad.coincide(cad.plane(floor, {}, normal), cad.plane(is_frame_moved ? table : frame, {}, normal));
      cad.coincide(cad.line(frame, {}, right), cad.line(table, {}, right));
      cad.coincide(cad.plane(frame, {}, up), cad.plane(table, {}, up));
      object* const foot = cad.point(rod, end);
      cad.coincide(cad.point(carrier, {3, 0, 0}), cad.point(rod, {3, 0, 0}));
      cad.coincide(cad.plane(floor, end, unit({1, 0.5, 1})), foot);
      cad.distance(cad.point(carrier, {3, 6, 0}), cad.point(rod, {3, 4, 1}), std::sqrt(5));
      EXPECT_TRUE(cad.solve());
      // The planes were drawn 2 apart, so x = 4 shifts the carrier by 2 and x = 40 by 38. The foot
      // is about 5.7 from its joint. After a shift of the table by 38 the joint is (38 - 0.5) /
      // 1.5 = 25 away from the slope, so the rod can't reach it.
      constraint* const wrong =
          cad.distance(cad.plane(frame, {}, right), cad.plane(table, {2, 0, 0}, right), x);
      EXPECT_EQ(bool(cad.solve()), x == 4);
      bench->package()->setuptodate(0);  // as if another constraint had changed
      // The solve is repeated to see that the verdict doesn't depend on whether the bench was
      // solved just before.
      EXPECT_EQ(bool(cad.solve()), x == 4);
      // If the rod could follow, the state with the constraint was valid, and deleting the
      // constraint must not move anything. Otherwise the foot goes back to its drawn end, and the
      // planes to their distance of 2.
      const vec expected = x == 4 ? foot->at : end;
      const double distance = x == 4 ? 4 : 2;
      wrong->dimension.reset();
      cad.solve();
      EXPECT_TRUE(cad.reported.empty());
      EXPECT_LT(length(foot->at - expected), 1e-6);
      // The difference of the two planes is used because either of them may be the one that moved.
      // The host's constraint still gives access to them after its dimension has been deleted.
      EXPECT_NEAR(wrong->second->at.x - wrong->first->at.x, distance, 1e-6);
    }
}

// The constraint on a drawer is deleted, while the position of its cupboard is in conflict. The drawer must
// not move.
TEST(assembly, does_not_move_an_unconstrained_part_beside_a_conflict) {
  host cad;
  object *const wall = cad.body(), *const cupboard = cad.body(), *const frame = cad.body(cupboard),
                *const drawer = cad.body(cupboard);
  cad.fix(wall), cad.fix(frame);
  object *const side = cad.plane(frame, {}, {1, 0, 0}), *const knob = cad.point(drawer, {3, 2, 1});
  // The frame is fixed within the cupboard, so the knob moves from x = 3 to x = 5. This is the
  // position that has to survive the deletion of the constraint.
  constraint* const place = cad.coincide(cad.point(frame, {5, 2, 1}), knob);
  EXPECT_TRUE(cad.solve());
  place->dimension.reset();
  // The same two planes can't be 4 and 6 apart at once. The conflict lies in the assembly and
  // concerns the cupboard as a whole, not the drawer in it.
  for (const double x : {4, 6}) cad.distance(cad.plane(wall, {}, {1, 0, 0}), side, x);
  for (int i = 0; i < 2; ++i) {
    EXPECT_FALSE(cad.solve());
    // Measured relative to the side, since the cupboard itself may shift while the solver deals
    // with the conflict. The second round checks that a repeated failing solve doesn't lose the
    // position either.
    EXPECT_NEAR(knob->at.x - side->at.x, 5, 1e-6);
  }
}

TEST(assembly, keeps_the_positions_of_a_deleted_constraint) {
  // Otherwise another constraint is deleted before it was solved.
  for (const bool was_solved : {true, false}) {
    host cad;
    const vec up{0, 0, 1};
    object *const floor = cad.body(), *const bench = cad.body(), *const frame = cad.body(bench),
                  *const table = cad.body(bench);
    cad.fix(floor), cad.fix(frame);
    cad.parallel(cad.plane(floor, {}, up), cad.plane(table, {}, up));
    // The top is drawn at z = 2, so the height of 5 moves it by 3. If its old place were restored
    // after the deletion, the difference below would be 2 instead of 5.
    object *const below = cad.plane(frame, {}, up), *const top = cad.plane(table, 2 * up, up);
    constraint* const height = cad.distance(below, top, 5);
    EXPECT_TRUE(cad.solve());
    if (was_solved) height->dimension.reset();
    object *const wall = cad.plane(floor, {}, {1, 0, 0}), *const lamp = cad.point(cad.body(), {3, 0, 0});
    // A lamp that has nothing to do with the bench gets two different gaps to the same wall. This
    // makes every solve in the loop below end with one report.
    for (const double gap : {3., 4.}) cad.distance(wall, lamp, gap);
    const int n_moves = top->n_moves;
    for (int i = 0; i < 2; ++i) {
      cad.solve();
      EXPECT_EQ(cad.reported.size(), 1);
      EXPECT_NEAR(top->at.z - below->at.z, 5, 1e-6);
      // Equal positions wouldn't be enough here: the top could be moved away and back within a
      // solve. The count shows that no motion was reported at all.
      EXPECT_EQ(top->n_moves, n_moves);
      // The distance of 9 contradicts the height of 5, but it is deleted before any solve has seen
      // it. The next round checks that it has left no trace.
      if (!was_solved) cad.distance(below, top, 9)->dimension.reset();
    }
  }
}

// A table slides on its frame and is fastened to a wall, so that the frame moves instead. A rod is joined to
// the table and lies on a slope. At the value 40, the rod can't reach the slope.
TEST(assembly, returns_its_parts_after_it_has_moved_as_a_whole) {
  const vec right{1, 0, 0}, up{0, 0, 1}, end{7, 1, -4};
  host cad;
  object *const wall = cad.body(), *const bench = cad.body(), *const frame = cad.body(bench),
                *const table = cad.body(bench), *const rod = cad.body(bench);
  cad.fix(wall);
  cad.fix(frame);
  // The table is tied to the wall in all directions. When the place changes, the table slides
  // within the bench, and the bench then has to move the other way as a whole to keep the table at
  // the wall.
  for (const vec& normal : {right, up, cross(up, right)})
    cad.coincide(cad.plane(wall, {}, normal), cad.plane(table, {}, normal));
  cad.coincide(cad.line(frame, {}, right), cad.line(table, {}, right));
  cad.coincide(cad.plane(frame, {}, up), cad.plane(table, {}, up));
  constraint* const place = cad.distance(cad.plane(frame, {}, right), cad.plane(table, {2, 0, 0}, right), 2);
  object* const foot = cad.point(rod, end);
  cad.coincide(cad.point(table, {3, 0, 0}), cad.point(rod, {3, 0, 0}));
  // The slope belongs to the frame here, so the rod depends only on parts of its own package. The
  // motion of the whole bench must not disturb it.
  cad.coincide(cad.plane(frame, end, unit({1, 0.5, 1})), foot);
  cad.distance(cad.point(table, {3, 6, 0}), cad.point(rod, {3, 4, 1}), std::sqrt(5));
  cad.solve();
  // The value 40 fails between two that succeed. The joint would be (38 - 0.5) / 1.5 = 25 from the
  // slope, but the foot is only about 5.7 from the joint. The value 2 then has to lead back to the
  // drawn state.
  for (const double x : {4, 40, 2}) {
    place->dimension->value(place->value = x);
    EXPECT_EQ(bool(cad.solve()), x < 40);
  }
  // The position is absolute, so it is only right if both the rod within the bench and the bench
  // within the assembly have returned.
  EXPECT_NEAR(length(foot->at - end), 0, 1e-6);
}

// A box was brought in upside down, and its distance to the floor holds there.
TEST(assembly, turns_a_box_over_for_a_further_mate) {
  host cad;
  const vec z{0, 0, 1};
  object *room = cad.body(), *box = cad.body();
  object *floor = cad.plane(room, {}, z), *shelf = cad.plane(room, 7 * z, z);
  // Seen from the bottom, the top lies 5 further along the common normal -z. Once the box is
  // turned over, a bottom at z = 2 puts the top at 2 + 5 = 7, right on the shelf. Without turning,
  // a top at 7 would put the bottom at 12, which breaks the distance of 2.
  object *bottom = cad.plane(box, 2 * z, -z), *top = cad.plane(box, -3 * z, -z);
  cad.fix(room);
  cad.distance(floor, bottom, 2);
  EXPECT_TRUE(cad.solve());
  cad.coincide(shelf, top);
  EXPECT_TRUE(cad.solve());
  // The normal of the top was drawn as -z and has to point up now. This tells a box that was
  // turned over from one that was only shifted.
  EXPECT_NEAR(top->along.z, 1, 1e-9);
}

// A box is reversed on its carriage, the carriage is led along its rail, and lifted. Then the changes are
// taken back, the older one first.
TEST(assembly, returns_when_changes_are_taken_back_in_another_order) {
  const vec axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  host cad;
  object *const rail = cad.body(), *const carriage = cad.body(), *const box = cad.body();
  cad.fix(rail);
  // This plane and the height leave the carriage one freedom, a shift along x. It is what the drag
  // below uses.
  cad.coincide(cad.plane(rail, {}, axes[1]), cad.plane(carriage, {}, axes[1]));
  constraint* const height =
      cad.distance(cad.plane(rail, {}, axes[2]), cad.plane(carriage, {0, 0, 2}, axes[2]), 2);
  constraint* mates[3];
  for (int i = 0; i < 3; ++i)
    mates[i] = cad.coincide(cad.plane(carriage, {1, 2, 7}, axes[i]), cad.plane(box, {1, 2, 7}, axes[i]));
  object* const corner = cad.point(box, {5, 4, 9});
  EXPECT_TRUE(cad.solve());
  // Sets the host's and the solver's value together, then solves.
  const auto lift = [&](double to) {
    height->dimension->value(height->value = to);
    EXPECT_TRUE(cad.solve());
  };
  const auto reverse = [&](int sense) {
    mates[0]->dimension->set_align(sense);
    EXPECT_TRUE(cad.solve());
  };
  reverse(-1);
  // Three steps of 1 along x move the carriage by 3 in all. No constraint fixes this, so it isn't
  // undone later, unlike the reversal and the lift.
  for (int i = 0; i < 3; ++i) cad.drag({carriage}, motion::translation(axes[0]));
  cad.end_drag();
  lift(5);
  // The reversal is older than the lift but is taken back first, while the carriage is still at
  // height 5.
  for (const int sense : {1, 0}) reverse(sense);
  lift(2);
  // The corner was drawn at (5, 4, 9). Only the drag remains, so x becomes 5 + 3 = 8, while y and
  // z return to 4 and 9.
  EXPECT_LT(length(corner->at - vec{8, 4, 9}), 1e-6);
}

// A shelf is removed from its posts. The next shelf must move to the posts, not the posts to the shelf.
TEST(assembly, does_not_move_when_a_part_is_replaced) {
  host cad;
  const vec up{0, 0, 1}, right{1, 0, 0}, front{0, 1, 0};
  // No body is fixed in this test. That the posts stay is therefore a matter of which parts the
  // solver prefers to move, not of the constraints.
  object *const left = cad.body(), *const other = cad.body(), *const shelf = cad.body();
  object *const head = cad.plane(left, {0, 0, 40}, up), *const edge = cad.plane(other, {60, 0, 0}, right),
                *const back = cad.plane(other, {60, 5, 0}, front);
  constraint* const supports[]{cad.coincide(head, cad.plane(shelf, {9, 2, 45}, up)),
                               cad.coincide(edge, cad.plane(shelf, {70, 2, 45}, right))};
  EXPECT_TRUE(cad.solve());
  for (constraint* each : supports) each->dimension.reset();
  // Copies of the positions, taken after the old constraints are gone, so the comparison covers
  // only what the new shelf causes.
  const std::vector<vec> before{head->at, edge->at, back->at};

  object* const next = cad.body();
  cad.coincide(head, cad.plane(next, {-8, 30, 11}, unit(vec{0.3, 0.1, 1})));
  // The two normals of the new shelf are perpendicular, 0.3 + 0.02 - 0.32 = 0, like those of head
  // and edge. One motion of the shelf can satisfy both mates, and the posts needn't give way.
  cad.coincide(edge, cad.plane(next, {2, 30, 11}, unit(vec{1, 0.2, -0.32})));
  cad.distance(back, cad.point(next, {-3, 20, 12}), 4);
  EXPECT_TRUE(cad.solve());
  EXPECT_LT(length(head->at - before[0]) + length(edge->at - before[1]) + length(back->at - before[2]), 1e-9);
}

// A cart is kept off the wall by a round bumper on two pins. The next bumper was dropped back to front.
TEST(assembly, keeps_the_cart_whose_bumper_is_replaced) {
  const vec x{1, 0, 0}, y{0, 1, 0};
  // The part is turned by half a turn about y first and then shifted. The geometry of the bumper
  // is written down in its proper place and passed through this motion, so the bumper fits exactly
  // once the motion is undone.
  const motion dropped = motion::translation({-130, -40, 10}) * motion::rotation({}, y, std::numbers::pi);
  host cad;
  object *const wall = cad.body(), *const cart = cad.body(), *const bumper = cad.body();
  cad.fix(wall);
  // In its proper place the cylinder has its axis at x = 5 and radius 5, so it touches the wall at
  // x = 0.
  cad.constrain(ZYR_CODE_TANGENCY, cad.plane(wall, {}, x), cad.cylinder(bumper, dropped({5, 0, 0}), y, 5));
  object* const side = cad.plane(cart, {40, 0, 0}, -x);
  // Two parallel pins, 10 apart along y, also keep the bumper from rotating about them. The
  // required sense of the lines is what forces the half turn, as the bumper was dropped with its x
  // axis reversed.
  for (const vec& pin : {vec{40, 0, -70}, vec{40, 10, -70}})
    cad.coincide(cad.line(bumper, dropped(pin), dropped.turn(x)), cad.line(cart, pin, x))
        ->dimension->set_align(1);
  // The bumper's plane belongs at x = 39 and the side is at x = 40, which gives the distance of 1.
  // All mates hold with the cart where it is, so the bumper alone has to move.
  cad.distance(cad.plane(bumper, dropped({39, 0, 0}), dropped.turn(x)), side, 1)->dimension->set_align(-1);
  EXPECT_TRUE(cad.solve());
  // The cart isn't fixed, so this count shows that the solver chose the new part to move.
  EXPECT_EQ(side->n_moves, 0);
}

// A door on two hinges, read from a file with few digits. The constraints on its faces are redundant.
TEST(assembly, accepts_redundant_constraints_with_rounding_errors) {
  host cad;
  object *const frame = cad.body(), *const door = cad.body();
  cad.fix(frame);
  constexpr double rounding = 3e-7;
  // The leaning direction is off by about 4e-7, so the two hinges and the faces contradict each
  // other slightly. No position satisfies them exactly, and the solver must take them as redundant
  // rather than in conflict.
  const vec up{0, 0, 1}, leaning = unit(vec{rounding, -rounding, 1});
  for (const double height : {0.2, 0.9})
    cad.coincide(cad.line(frame, {0, 0, height}, up),
                 cad.line(door, {0.4, 0.1, height}, height < 0.5 ? up : leaning));
  cad.coincide(cad.plane(frame, {0, 0, 0.1}, leaning), cad.plane(door, {0.4, 0.1, 0.1}, up));
  cad.parallel(cad.plane(frame, {0, 0, 1}, up), cad.plane(door, {0.4, 0.1, 1}, leaning));
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, reports_an_unsatisfied_constraint_in_every_solve) {
  boxes cad;
  EXPECT_TRUE(cad.solve());
  // The same two planes already have a distance of 4. The contradiction remains after the first
  // solve, so the second must report this constraint again, and no other one.
  constraint* const other = cad.distance(cad.edge, cad.side, 7);
  for (int i = 0; i < 2; ++i) {
    EXPECT_FALSE(cad.solve());
    EXPECT_EQ(cad.reported, std::vector{other});
  }
  // With the value 4 the constraint repeats the existing one. It is redundant but satisfied, and
  // the solve succeeds again.
  other->dimension->value(other->value = 4);
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, releases_the_least_important_constraint_and_restores_it) {
  boxes cad;
  setMODE_SOLVE(2);
  constraint* const other = cad.distance(cad.edge, cad.side, 7);
  // The cases below show the order of priorities: with 3 this constraint gives way to those of the
  // boxes, and with 1 it prevails. So the smaller number is the more important one.
  other->dimension->set_priority(3);
  for (int i = 0; i < 2; ++i) {
    cad.solve();
    EXPECT_NEAR(cad.side->at.x, 4, 1e-6);
    EXPECT_TRUE(cad.reported.empty());
    // An assertion rather than an expectation, since the next line reads the first element and
    // would run past the end of an empty list.
    ASSERT_GE(cad.ignored.size(), 2);  // with the constraints that conflict with it
    EXPECT_EQ(cad.ignored[0], other);
  }
  EXPECT_EQ(other->dimension->get_status(), ZYR_OVER_DEFINED);
  // A released constraint stays in its package. That is why a change of its priority or value is
  // enough to bring it back, without adding it again.
  EXPECT_EQ(other->dimension->inpaq(), cad.assembly()->package());
  for (const int priority : {1, 3}) {
    other->dimension->set_priority(priority);
    cad.solve();
    // The side goes to 7 when the new distance prevails and back to 4 when it yields, so a release
    // isn't final in either direction.
    EXPECT_NEAR(cad.side->at.x, priority == 1 ? 7 : 4, 1e-6);
  }
  other->dimension->value(other->value = 4);
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(other->dimension->get_status(), ZYR_NOTHING_TO_REPORT);
}

TEST(assembly, releases_one_constraint_of_each_conflict) {
  boxes cad;
  setMODE_SOLVE(2);
  object* const wall = cad.plane(cad.table, {}, {0, 1, 0});
  object* const back = cad.plane(cad.box, {3, 4, 6}, {0, -1, 0});
  cad.distance(wall, back, 2);
  // The conflicts are independent: 4 against 7 along x, and 2 against 9 along y. Dropping one
  // constraint can't resolve the other conflict, so both of these have to be released.
  std::vector<constraint*> wrong{cad.distance(cad.edge, cad.side, 7), cad.distance(wall, back, 9)};
  for (constraint* each : wrong) each->dimension->set_priority(3);
  cad.solve();
  EXPECT_NEAR(cad.side->at.x, 4, 1e-6);
  EXPECT_NEAR(back->at.y, 2, 1e-6);
  ASSERT_GE(cad.ignored.size(), 2);
  // The order of the two released constraints is left open. Only the first two entries are
  // compared, since further ones may follow, and the size was checked before to keep the
  // comparison within the list.
  EXPECT_TRUE(std::is_permutation(wrong.begin(), wrong.end(), cad.ignored.begin()));
}

// One of two distances is in conflict. Both are released, so the lamp doesn't move by the other one either.
TEST(assembly, releases_a_group_as_a_whole) {
  host cad;
  setMODE_SOLVE(2);
  object *const room = cad.body(), *const lamp = cad.point(cad.body(), {3, 4, 5});
  object *const left = cad.plane(room, {}, {1, 0, 0}), *const back = cad.plane(room, {}, {0, 1, 0});
  cad.fix(room);
  // Moves the lamp from x = 3 to x = 5. Its priority makes it prevail over the contradicting
  // distance of 9 from the same plane.
  cad.distance(lamp, left, 5)->dimension->set_priority(1);
  // The dimensions are made directly because both have to reach the package in a single defcst
  // call, with a fourth argument that other calls here leave out.
  eng_d from_left(nullptr, ZYR_CODE_DISTANCE, lamp->element.get(), left->element.get());
  eng_d from_back(nullptr, ZYR_CODE_DISTANCE, lamp->element.get(), back->element.get());
  from_left.value(9);
  from_back.value(1);
  eng_d* group[] = {&from_left, &from_back};
  cad.assembly()->package()->defcst(1, 2, group, 1);
  cad.solve();
  // The distance of 1 from the back could be satisfied alone and would take y from 4 to 1. That y
  // stays at 4 shows that it was released along with its partner.
  EXPECT_NEAR(length(lamp->at - vec{5, 4, 5}), 0, 1e-5);
}

TEST(assembly, is_solved_in_steps) {
  host cad;
  std::vector<object*> tops, bottoms;
  for (double i = 0; i < 4; ++i) {
    object* const storey = cad.body();
    // The storeys are drawn further apart and more tilted with growing i, the last one with a
    // slope of 0.3. The top is derived from the bottom with the opposite normal, so the two faces
    // of a storey are parallel.
    bottoms.push_back(cad.plane(storey, {i, 0, 3 * i}, {0, 0.1 * i, -1}));
    tops.push_back(cad.plane(storey, bottoms.back()->at - bottoms.back()->along, -bottoms.back()->along));
  }
  cad.fix(tops[0]->owner);
  cad.assembly()->package()->set_sequential(0);
  // Starts at 1 because each storey is tied to the one before. The first is fixed and carries the
  // whole chain, hence it must not move.
  for (std::size_t i = 1; i < tops.size(); ++i) cad.distance(tops[i - 1], bottoms[i], 0.5);
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(tops[0]->n_moves, 0);
}

TEST(assembly, keeps_the_order_of_parts_in_a_sequence) {
  host cad;
  std::vector<object*> faces;
  for (double x : {0, 2, 4}) faces.push_back(cad.plane(cad.body(), {x, 0, 0}, {1, 0, 0}));
  cad.fix(faces[0]->owner);
  cad.assembly()->package()->set_sequential(0);
  constraint* const first_gap = cad.distance(faces[0], faces[1], 2);
  cad.distance(faces[1], faces[2], 2);
  for (const double gap : {2.0, 4.0, 9.0}) {
    first_gap->dimension->value(first_gap->value = gap);
    EXPECT_TRUE(cad.solve());
    // The third face has to stay beyond the second. When the gap goes from 4 to 9, the third face
    // is still at 6, and 9 - 2 = 7 would be nearer than 9 + 2 = 11, but only the latter keeps the
    // order of the parts.
    EXPECT_NEAR(faces[2]->at.x, gap + 2, 1e-5);
  }
}

TEST(assembly, places_an_inserted_step_before_later_ones) {
  host cad;
  std::vector<object*> faces;
  for (double x : {0, 9, 4}) faces.push_back(cad.plane(cad.body(), {x, 0, 0}, {1, 0, 0}));
  cad.fix(faces[0]->owner);
  cad.assembly()->package()->set_sequential(0);
  // The third body was created last, but the constraints run from the first to the third and then
  // to the second. With the new order it comes before the body that depends on it.
  faces[2]->owner->element->set_order(2, 1);
  cad.distance(faces[0], faces[2], 2);
  cad.distance(faces[2], faces[1], 2);
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, passes_exceptions_of_callbacks_to_the_host) {
  boxes cad;
  // The boxes have to move to satisfy their constraints, so the callback is sure to be reached.
  // The exception must come out of solve with its own type.
  cad.when_moved = [](object*) { throw std::runtime_error("not now"); };
  EXPECT_THROW(cad.solve(), std::runtime_error);
  cad.when_moved = nullptr;
  // The same host is solved again after the exception, so the interrupted solve must have left the
  // assembly in a usable state.
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, passes_exceptions_to_the_host_when_a_constraint_is_added) {
  host cad;
  std::function<void()> when_asked = [] { throw std::runtime_error("not now"); };
  // The curve holds a reference to when_asked, so the assignments below change what happens when
  // the curve is evaluated, without making a new curve. An empty function means that it just
  // returns its place on the x axis.
  object* const wire = cad.curve(cad.body(), 0, 9, [&when_asked](double t) {
    if (when_asked) when_asked();
    return curve_place{{t, 0, 0}, {1, 0, 0}, {}};
  });
  object* const bead = cad.point(cad.body(), {3, 4, 5});
  cad.fix(wire->owner);
  // No solve is running here, so the exception shows that the curve is evaluated while the
  // constraint is being added.
  EXPECT_THROW(cad.coincide(bead, wire), std::runtime_error);
  // Now the callback tries to solve the assembly in the middle of adding a constraint. This is
  // refused with ZYRInputError, which passes through the callback and out of coincide.
  when_asked = [&cad] { cad.solve(); };
  EXPECT_THROW(cad.coincide(bead, wire), ZYRInputError);
  when_asked = nullptr;
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, is_not_solved_above_a_package_that_stops) {
  host cad;
  object *floor = cad.body(), *lamp = cad.body();
  object* ground = cad.plane(floor, {0, 0, 0}, {0, 0, 1});
  object* sole = cad.plane(lamp, {0, 0, 5}, {0, 0, -1});
  cad.fix(floor);
  cad.coincide(ground, sole);
  object *screw = cad.point(lamp, {0, 0, 5}), *nut = cad.point(lamp, {0, 0, 9});
  // The same two points of the lamp can't be 1 and 2 apart. So the inner package fails before its
  // turn comes in the assembly.
  cad.distance(screw, nut, 1);
  cad.distance(screw, nut, 2);
  // The callback answers any status report with a request to stop. The lambda has no captures, and
  // the parameters it doesn't need are unnamed.
  EngineDimStatus([](void*, int&, void**&, ZYR_dim_status*&) { return ZYR_STOP; });
  int stop;
  // A stopped solve returns no result object and sets the flag, so there is nothing to delete
  // here, unlike after the other direct calls of solve.
  EXPECT_EQ(cad.assembly()->package()->solve(stop), nullptr);
  EXPECT_EQ(stop, 1);
  // The sole would have to go from z = 5 to z = 0. That it wasn't moved shows that the assembly
  // above was left alone.
  EXPECT_EQ(sole->n_moves, 0);
}

TEST(assembly, reports_a_package_once_in_solve_mode_1) {
  boxes cad;
  setMODE_SOLVE(1);
  EXPECT_TRUE(cad.solve());
  // The box has to satisfy two constraints, yet its motion reaches the host as a single report.
  EXPECT_EQ(cad.box->n_moves, 1);
}

TEST(assembly, reads_the_location_of_external_elements) {
  host cad;
  eng_pt mark(&cad, nullptr);
  eng_s* const package = cad.assembly()->package();
  package->defgeom(1, &mark, 0);
  // An element that is put into a package by hand gets two calls, defgeom on the package and
  // getinv on the element. The host's own functions aren't used because this point has no host
  // object.
  mark.getinv(package);
  // Writes 1, 2 and 3 as the coordinates. The point was made without a location, so z = 3 can only
  // come from this callback.
  EngineReadLocation([](void*, double* definition) { std::iota(definition, definition + 3, 1); });
  int stop;
  // The solve returns an object that the caller owns. It isn't needed here and is deleted at once.
  delete package->solve(stop);
  EngineReadLocation(nullptr);
  EXPECT_EQ(mark.value().z, 3);
}

TEST(assembly, is_never_added_to_itself) {
  host cad;
  object *outer = cad.body(), *inner = cad.body(outer);
  // Tries both ways to close a circle: the outer package within itself, and within the package
  // that it contains.
  for (object* into : {outer, inner})
    EXPECT_THROW(into->package()->defgeom(1, outer->package(), 0), ZYRInputError);
  EXPECT_THROW(outer->package()->getinv(inner->package()), ZYRInputError);
  // Only the inner body is counted. The refused calls must have changed nothing before they threw.
  EXPECT_EQ(outer->package()->nelem(), 1);
  EXPECT_TRUE(cad.solve());
}

TEST(assembly, loses_nothing_when_it_cannot_be_merged) {
  host cad;
  object *part = cad.body(), *inner = cad.body(part);
  eng_s* const assembly = cad.assembly()->package();
  // The refused calls name the assembly as its own partner, a package that lies one level deeper
  // than the assembly's own elements, and the same package twice.
  EXPECT_THROW(assembly->migrate_cst_and_geom(part->package(), assembly), ZYRInputError);
  EXPECT_THROW(assembly->migrate_cst_and_geom(inner->package(), part->package()), ZYRInputError);
  EXPECT_THROW(assembly->migrate_cst_and_geom(part->package(), part->package()), ZYRInputError);
  // The points were drawn about 3.16 apart, the square root of 10. So the part has to be solved to
  // reach 5, which makes the callback below run in the middle of that solve.
  cad.distance(cad.point(part, {}), cad.point(part, {3, 0, 1}), 5);
  cad.when_moved = [&](object*) {  // while the part is solved
    EXPECT_THROW(assembly->migrate_cst_and_geom(assembly, part->package()), ZYRInputError);
  };
  EXPECT_TRUE(cad.solve());
  // The inner package and the two points are all still there after four refused attempts.
  EXPECT_EQ(part->package()->nelem(), 3);
  part->package()->defgeom(0, inner->package(), 0);  // which it still owns
  EXPECT_THROW(assembly->migrate_cst_and_geom(inner->package(), part->package()), ZYRInputError);
  EXPECT_EQ(assembly->nelem(), 1);
}

TEST(assembly, does_not_take_over_the_package_that_contains_it) {
  host cad;
  object* const part = cad.body();
  cad.point(part, {});
  // The inner package is put between two points. A refused merge that had already taken elements
  // from either side would show in the count of 3 below.
  object* const inner = cad.body(part);
  cad.point(part, {1, 0, 0});
  EXPECT_THROW(inner->package()->merge_g(0, 1, part->package()), ZYRInputError);
  EXPECT_EQ(part->package()->nelem(), 3);
}

TEST(assembly, takes_over_a_ball_as_a_whole) {
  host cad;
  object* const floor = cad.plane(cad.body(), {}, {0, 0, 1});
  object* const ball = cad.sphere(cad.body(), {1, 2, 9}, 1);
  cad.fix(floor->owner);
  cad.distance(floor, ball, 3);
  // The distance exists already when the ball is taken over, so it has to remain solvable with the
  // ball in its new place.
  cad.assembly()->package()->merge_g(0, 0, ball->element.get());
  EXPECT_TRUE(cad.solve());
}

// A lamp hangs from a point that only the host knows, in the assembly or in a sketch that the host solves.
TEST(assembly, follows_an_external_point_whenever_it_changes) {
  for (const bool is_in_sketch : {false, true}) {
    SCOPED_TRACE(is_in_sketch);
    host cad;
    eng_s* const assembly = cad.assembly()->package();
    // Static, because the callback has no captures and still has to read it. Its address also
    // serves as the identity of the corner: the callback compares it with the pointer that the
    // corner was made with.
    static double height;
    externpaq sketch(&cad, nullptr, nullptr, 0, nullptr, 0);
    eng_s* const owner = is_in_sketch ? &sketch : assembly;
    eng_pt corner(&height, nullptr);
    vec at{1, 2, 3};
    eng_pt lamp(nullptr, &at.x);
    const auto put = [](eng_n& element, eng_s& package) {
      package.defgeom(1, &element, 0);
      element.getinv(&package);
    };
    // The sketch is put into the assembly in both cases. Only the owner of the corner changes, so
    // the corner lies either beside the lamp or one level below it.
    put(corner, *owner), put(sketch, *assembly), put(lamp, *assembly);
    // Without this, the solver could move the corner to the lamp instead of the lamp to the
    // corner.
    corner.specify_fix();
    eng_d hangs(nullptr, ZYR_CODE_COINCIDENCE, &lamp, &corner);
    eng_c* constraints[] = {&hangs};
    assembly->defcst(1, 1, constraints);
    // Writes only the height and leaves the other two coordinates as they are. Other elements are
    // ignored.
    EngineReadLocation([](void* app, double* definition) {
      if (app == &height) definition[2] = height;
    });
    const auto expect_lamp_at = [&](double z) {
      int stop;
      delete assembly->solve(stop);
      EXPECT_NEAR(lamp.value().z, z, 1e-6);
    };
    // Here nothing is marked as out of date: the solve has to ask for the location by itself and
    // notice that it has changed.
    for (const double changed : {30, 50, 80}) expect_lamp_at(height = changed);
    EngineReadLocation(nullptr);
    // The second way to tell of a change: without a callback, the host sets the coordinates and
    // marks the package of the corner, which may be the sketch, as out of date. The heights go
    // down as well as up.
    for (const double changed : {20, 10, 40}) {
      at.z = changed;
      corner.setbmat(&at.x);
      owner->setuptodate(0);
      expect_lamp_at(changed);
    }
  }
}

TEST(assembly, keeps_the_distance_at_which_external_points_were_drawn) {
  host cad;
  eng_s* const assembly = cad.assembly()->package();
  vec drawn[] = {{1, 0, 0}, {3, 0, 0}, {8, 0, 0}};
  externpaq sketches[2];
  // The three points lie in three different packages, two external ones and the assembly. So both
  // distances reach across packages.
  eng_s* const owners[] = {&sketches[0], &sketches[1], assembly};
  for (eng_s& each : sketches) assembly->defgeom(1, &each, 0), each.getinv(assembly);
  eng_pt a(&drawn[0], nullptr), b(&drawn[1], nullptr), c(&drawn[2], nullptr);
  eng_pt* const points[] = {&a, &b, &c};
  for (int i = 0; i < 3; ++i) owners[i]->defgeom(1, points[i], 0), points[i]->getinv(owners[i]);
  eng_d first(nullptr, ZYR_CODE_DISTANCE, &a, &b), second(nullptr, ZYR_CODE_DISTANCE, &b, &c);
  eng_c* constraints[] = {&first, &second};
  assembly->defcst(1, 2, constraints);
  // The pointer given to a point is the address of its drawn position, from which three numbers
  // are copied. The points themselves were made without coordinates.
  EngineReadLocation([](void* app, double* definition) {
    if (app != nullptr) std::copy_n(&static_cast<vec*>(app)->x, 3, definition);
  });
  int stop;
  delete assembly->solve(stop);
  EngineReadLocation(nullptr);
  // No value was given to the distances, so they take what was drawn: 3 - 1 = 2 and 8 - 3 = 5.
  EXPECT_NEAR(first.value(), 2, 1e-9);
  EXPECT_NEAR(second.value(), 5, 1e-9);
  EXPECT_EQ(assembly->isuptodate(), 1);
}

// The host sets only one of the positions again.
TEST(assembly, keeps_the_distance_of_external_points_that_were_constructed_with_positions) {
  host cad;
  eng_s* const assembly = cad.assembly()->package();
  vec a{1, 0, 0}, b{4, 0, 0};
  // Both points start at the same place, so the distance would be 0 if it were measured when the
  // constraint is added.
  eng_pt first(nullptr, &a.x), second(nullptr, &a.x);
  for (eng_pt* each : {&first, &second}) assembly->defgeom(1, each, 0), each->getinv(assembly);
  first.setextern(1);
  eng_d apart(nullptr, ZYR_CODE_DISTANCE, &first, &second);
  eng_c* constraints[] = {&apart};
  assembly->defcst(1, 1, constraints);
  // The second point goes to x = 4 only after the constraint was added. The solve must then take 4
  // - 1 = 3 as the distance, and must not pull the point back to its old place.
  second.setbmat(&b.x);
  int stop;
  delete assembly->solve(stop);
  EXPECT_EQ(apart.value(), 3);
  EXPECT_EQ(second.value().x, 4);
}

TEST(assembly, lets_the_host_solve_external_packages) {
  host cad;
  static void* solved = nullptr;
  externpaq package(&cad, nullptr, nullptr, 0, nullptr, 0);
  cad.assembly()->package()->defgeom(1, &package, 0);
  package.getinv(cad.assembly()->package());
  // The callback gets the pointer that the package was made with. It is stored in a static
  // variable because the function has no captures, and compared after the solve to show that it
  // was called for this package.
  EngineExternSolve([](void* app) {
    solved = app;
    return 0;
  });
  EXPECT_TRUE(cad.solve());
  EngineExternSolve(nullptr);
  EXPECT_EQ(solved, &cad);
}

struct freedoms {
  int rotations = 0;
  int translations = 0;
  vec first_translation;
};
// Asks the assembly how the body can still move and returns the counts of its remaining rotations
// and translations. The solver writes three numbers for each of the six vectors, so the address of
// the first coordinate is passed. Of these vectors only the one at index 4 is kept, as the first
// translation. The instantaneous counts and the statuses are required by the call but dropped.
freedoms freedoms_of(host& cad, object* body) {
  freedoms result;
  int instant_rotations, instant_translations;
  ZYRSolverDofStatus statuses[6];
  vec vectors[6];
  const ZYRSolverDoF answer = cad.assembly()->package()->analyzedof2(
      body->package(), result.rotations, instant_rotations, result.translations, instant_translations,
      statuses[0], &vectors[0].x, statuses[1], &vectors[1].x, statuses[2], &vectors[2].x, statuses[3],
      &vectors[3].x, statuses[4], &vectors[4].x, statuses[5], &vectors[5].x);
  EXPECT_EQ(answer, ZYR_FREEDOMS_ANSWERED);
  result.first_translation = vectors[4];
  return result;
}

TEST(assembly, reports_the_remaining_freedoms_of_a_body) {
  boxes cad;  // slides on the table along its edge
  EXPECT_TRUE(cad.solve());
  const freedoms found = freedoms_of(cad, cad.box);
  EXPECT_EQ(found.rotations, 0);
  EXPECT_EQ(found.translations, 1);
  // The mate on the top allows shifts along x and y and a rotation about z. The one on the edge
  // takes away x and the rotation, so y remains. The sign of a free direction has no meaning,
  // hence the absolute value.
  EXPECT_NEAR(std::abs(found.first_translation.y), 1, 1e-9);
}

// A door that was drawn in its place, and is fixed later. All constraints are satisfied, so nothing is ever
// solved.
TEST(assembly, knows_fixed_elements_without_a_solve) {
  host cad;
  object *const frame = cad.body(), *const leaf = cad.body();
  const vec up{0, 0, 1};
  cad.coincide(cad.line(frame, {}, up), cad.line(leaf, {}, up));
  cad.coincide(cad.plane(frame, {}, up), cad.plane(leaf, {}, up));
  // Fixed after the constraints were added, so the freedoms found below have to take account of a
  // change that no motion has followed.
  cad.fix(frame);
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(freedoms_of(cad, frame).rotations, 0);
  // The common axis and the common plane leave the leaf a rotation about the axis and nothing
  // else.
  EXPECT_EQ(freedoms_of(cad, leaf).rotations, 1);
  EXPECT_EQ(freedoms_of(cad, leaf).translations, 0);
  // Making the object is enough to lock the leaf, with no further call and no solve. It is held
  // until the end of the test so that it is still in force when the freedoms are counted.
  const auto lock = std::make_unique<eng_f>(nullptr, leaf->element.get());
  EXPECT_EQ(freedoms_of(cad, leaf).rotations, 0);
}

// Far away, rounding errors exceed the tolerance wherever the parts are placed.
TEST(assembly, is_solved_in_finite_time_far_away) {
  host cad;
  object *const cup = cad.body(), *const lid = cad.body();
  const vec up{0, 0, 1}, oblique{1, 1, 1};
  object* const inner = cad.cone(lid, {}, oblique, 0.1);
  cad.join(ZYR_COINCIDENCE, cad.cone(cup, {0, 0, -5.4}, up, 0.1), inner);
  object* const edge = cad.line(cup, {}, oblique);
  cad.distance(edge, cad.line(lid, {}, oblique), 0);
  // Breaks off the first solve at its first motion, so the second one starts from an unfinished
  // state.
  cad.when_moved = [](object*) { throw ZYRError(); };
  EXPECT_THROW(cad.solve(), ZYRError);
  cad.when_moved = nullptr;
  // Shifts everything by 1e12 along y. Neighbouring double values are about 1.2e-4 apart there,
  // much coarser than the 1e-6 that other tests compare with.
  double far_away[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 1e12}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  cad.assembly()->element->move_opt(far_away);
  // The result is left open. The test passes if the call returns at all.
  cad.solve();
}

// Two cabinets are moved apart, and neither is fixed. Boxes lie loosely on a shelf of one of them.
TEST(assembly, leaves_nothing_behind_that_lies_on_a_moved_part) {
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  host cad;
  // Joins two bodies by planes through the origin, one for each normal. Three perpendicular
  // normals leave no freedom, while z alone lets the second body slide and rotate on the first.
  const auto fasten = [&](object* a, object* b, const std::vector<vec>& normals) {
    for (const vec& normal : normals) cad.coincide(cad.plane(a, {}, normal), cad.plane(b, {}, normal));
  };
  object *const left = cad.body(), *const right = cad.body(), *const shelf = cad.body();
  // Three more bodies are fastened to the left cabinet, so the two sides of the gap differ in the
  // number of parts they carry.
  for (int i = 0; i < 3; ++i) fasten(left, cad.body(), {x, y, z});
  fasten(left, right, {y, z});
  constraint* const gap = cad.distance(cad.plane(left, {}, x), cad.plane(right, {30, 0, 0}, x), 30);
  fasten(right, shelf, {x, y, z});
  object* const edge = cad.point(shelf, {30, 0, 0});
  std::vector<object*> boxes;
  for (int i = 0; i < 3; ++i) {
    boxes.push_back(cad.body());
    fasten(shelf, boxes.back(), {z});
    // The entry is the body up to here and is replaced by a point on it, drawn at the same place
    // as the edge of the shelf.
    boxes.back() = cad.point(boxes.back(), {30, 0, 0});
  }
  EXPECT_TRUE(cad.solve());
  gap->dimension->value(gap->value = 33);
  EXPECT_TRUE(cad.solve());
  // A box that stays 3 behind would still satisfy its only mate, as it may slide on the shelf.
  // Comparing it with the edge shows that it was carried along, whichever cabinet has moved.
  for (const object* box : boxes) EXPECT_LT(length(box->at - edge->at), 1e-6);
}

// The user has moved a body, and the host tells the engine.
void put(object* body, const motion& by) {
  // The rotation goes into the first three columns, row by row, and the shift into the fourth. The
  // last row is 0, 0, 0, 1.
  double matrix[4][4] = {};
  for (int i = 0; i < 3; ++i) {
    std::copy_n(&by.rows[i].x, 3, matrix[i]);
    matrix[i][3] = (&by.shift.x)[i];
  }
  matrix[3][3] = 1;
  body->element->move_opt(matrix);
  body->move(by);
}

// Applies the inverse of all motions so far. The transposed rows undo the rotation, and the shift
// is then the old one, turned by them and negated. After a mere shift by (0, 0, 10), this gives
// the identity with (0, 0, -10).
void put_back(object* body) {  // to its first position
  const auto& [x, y, z] = body->moved.rows;
  motion back{{vec{x.x, y.x, z.x}, vec{x.y, y.y, z.y}, vec{x.z, y.z, z.z}}, {}};
  back.shift = -1 * back.turn(body->moved.shift);
  put(body, back);
}

TEST(assembly, satisfies_constraints_after_a_motion_by_the_host) {
  boxes cad;
  EXPECT_TRUE(cad.solve());
  // The box is lifted off the table without any change to a constraint. The next solve must notice
  // this and not rely on the success of the one before.
  put(cad.box, motion::translation({0, 0, 10}));
  EXPECT_TRUE(cad.solve());
}

// A solve moves a part that touches another one to its other side, or around in it. Then the host undoes all
// motions.
TEST(assembly, stays_where_the_host_has_undone_motions) {
  for (const bool is_sphere_in_cone : {false, true}) {
    host cad;
    setMODE_SOLVE(1);
    object *plate = cad.body(), *part = cad.body(), *neighbour = cad.body();
    // The centre is 8 from the tip, and 8 * sin(30 degrees) = 4 is the radius, so the sphere
    // touches the cone as drawn. In the other case the cylinder has radius 4 and its axis 4 above
    // the plate.
    if (is_sphere_in_cone)
      cad.join(ZYR_TANGENCY, cad.cone(plate, {}, {0, 0, 1}, std::numbers::pi / 6),
               cad.sphere(part, {0, 0, 8}, 4));
    else
      cad.constrain(ZYR_CODE_TANGENCY, cad.cylinder(part, {0, 0, 4}, {0, 1, 0}, 4),
                    cad.plane(plate, {}, {0, 0, 1}));
    object* const wall = cad.plane(neighbour, {20, 0, 0}, {1, 0, 0});
    cad.distance(wall, cad.plane(plate, {}, {1, 0, 0}), 20);
    cad.parallel(wall, cad.plane(part, {0, 0, 8}, {1, 0, 0}));
    EXPECT_TRUE(cad.solve());
    if (is_sphere_in_cone)
      put(neighbour, motion::rotation({0, 20, 0}, {1, 2, -1}, 1.2));
    else
      put(plate, motion::translation({0, 0, 18}));
    EXPECT_TRUE(cad.solve());
    // All three parts go back to where everything was satisfied at first. The solve that follows
    // has no reason to move them, even though it last chose another side or another place in the
    // cone.
    for (object* each : {plate, part, neighbour}) put_back(each);
    EXPECT_TRUE(cad.solve());
    // Three points that aren't on one line determine a rigid motion. If none of them has moved,
    // neither rotation nor shift is left over.
    for (const object* each : {plate, part, neighbour})
      for (const vec& place : {vec{}, vec{9, 0, 0}, vec{0, 9, 0}})
        EXPECT_LT(length(each->moved(place) - place), 1e-6);
  }
}

// The angle of a joint has no sign, so the side to which the arm is bent must not change. Nor may a wheel
// that rotates freely at its end be turned over.
TEST(assembly, keeps_the_side_of_a_bent_arm_when_it_is_turned) {
  const vec up{0, 0, 1}, side{0, 1, 0}, elbow{50, 0, 0};
  const double bend = 0.4;
  for (const bool is_drawn_bent_down : {false, true}) {
    host cad;
    object *const base = cad.body(), *const upper = cad.body(), *const lower = cad.body(),
                  *const wheel = cad.body();
    cad.fix(base);
    // A hinge: the common line leaves a rotation and a shift along the axis, and the common plane
    // takes away the shift.
    const auto join = [&cad](object* a, object* b, const vec& at, const vec& axis) {
      cad.coincide(cad.line(a, at, axis), cad.line(b, at, axis));
      cad.coincide(cad.plane(a, at, axis), cad.plane(b, at, axis));
    };
    join(base, upper, {}, up);
    join(upper, lower, elbow, side);
    // Both drawings have the same angle of 0.4 between the two arms. The tip is 40 from the elbow,
    // so it lies 40 * sin(0.4), about 15.6, above or below it.
    const motion bent = motion::rotation(elbow, side, is_drawn_bent_down ? bend : -bend);
    constraint* const turn = cad.angle(cad.plane(base, {}, side), cad.plane(upper, {}, side), 0);
    cad.angle(cad.plane(upper, {}, up), cad.plane(lower, {}, bent.turn(up)), bend);
    object* const tip = cad.point(lower, bent({90, 0, 0}));
    join(lower, wheel, tip->at, side);
    // A copy, since the tip itself moves with the solves.
    const vec start = tip->at;
    for (const double angle : {2.0, 2.1, 0.3, 3.0}) {
      turn->value = angle;
      turn->dimension->value(angle);
      EXPECT_TRUE(cad.solve());
      // The angle at the base has no sign either, so the arm may turn to either side. The actual
      // direction is measured, and its absolute value is compared with the angle.
      const double turned = std::atan2(tip->at.y, tip->at.x);
      EXPECT_NEAR(std::abs(turned), angle, 1e-6);
      // Turning the starting point about the base by the measured angle must give the tip. An arm
      // bent to the wrong side would miss it by about 31 in height.
      EXPECT_NEAR(length(tip->at - motion::rotation({}, up, turned)(start)), 0, 1e-4);
      // The last geometry on both bodies is the plane of their common hinge, since join adds it
      // after the line. The product is 1 only if the normals still point the same way, and -1 if
      // the wheel was turned over.
      EXPECT_NEAR(dot(lower->parts.back()->along, wheel->parts.back()->along), 1, 1e-6);
    }
  }
}

// The parts may slide along their pins. No constraint limits that, only the shortest motion does.
TEST(assembly, does_not_scatter_the_parts_of_a_scissor_lift) {
  const vec up{0, 0, 1}, across{0, 1, 0};
  for (const double angle : {0.56, 1.52}) {
    host cad;
    // Each body comes with the motion that displaces it from its place in the finished lift. All
    // geometry is written in finished coordinates and passed through that motion, so undoing the
    // motions is one solution.
    std::vector<std::pair<object*, motion>> parts;
    for (int i = 0; i < 4; ++i) {
      // Changes the direction of the rotation axis from part to part, so that the parts aren't
      // displaced alike. The base keeps its place.
      const double lean = 5 * angle * i;
      const motion askew = motion::rotation({10, 20, 30}, {std::sin(lean), std::cos(lean), 1}, angle);
      parts.emplace_back(cad.body(), i == 0 ? motion() : askew);
    }
    const auto point = [&](int i, const vec& at) { return cad.point(parts[i].first, parts[i].second(at)); };
    const auto plane = [&](int i, const vec& at) {
      return cad.plane(parts[i].first, parts[i].second(at), parts[i].second.turn(up));
    };
    const auto pin = [&](int a, int b, const vec& at) {
      const auto axis = [&](int i) {
        return cad.line(parts[i].first, parts[i].second(at), parts[i].second.turn(across));
      };
      cad.coincide(axis(a), axis(b));
    };
    // These numbers are the positions of the bodies in parts, so their order has to match the loop
    // above, with the base first.
    enum { base, left, right, platform };
    cad.fix(parts[base].first);
    pin(base, left, {-44, 0, 0});
    cad.distance(plane(base, {0, 0, -5}), point(right, {44, 0, 0}), 5);
    // The arms cross at (0, 0, 24), which is the middle between (-44, 0, 0) and (44, 0, 48) and
    // also between the ends of the other arm.
    pin(left, right, {0, 0, 24});
    object* const middle = point(left, {0, 0, 24});
    const vec start = middle->at;
    pin(right, platform, {-44, 0, 48});
    cad.distance(plane(platform, {0, 0, 53}), point(left, {44, 0, 48}), 5);
    cad.distance(plane(base, {}), plane(platform, {0, 0, 53}), 53);
    EXPECT_TRUE(cad.solve());
    // The pins run along y and allow any shift in that direction. A solution far away would
    // satisfy the constraints too, so a bound on the way of the middle is needed.
    EXPECT_LT(length(middle->at - start), 300);
  }
}

// The machine is in conflict and therefore solved every time. The lamp that is joined to it must follow its
// motions.
TEST(assembly, follows_an_inner_package_in_conflict) {
  host cad;
  object *const machine = cad.body(), *const bed = cad.body(machine), *const slide = cad.body(machine);
  object *const wall = cad.plane(bed, {}, {1, 0, 0}), *const foot = cad.body(machine);
  object *const head = cad.point(slide, {1, 2, 3}), *const lamp = cad.point(cad.body(), {1, 2, 3});
  cad.fix(bed);
  cad.fix(foot);
  cad.fix(machine);
  // The bed and the foot are both fixed within the machine, 1 apart, so a distance of 2 can never
  // be reached. The result of the solves is therefore not checked.
  cad.distance(wall, cad.point(foot, {1, 0, 0}), 2);
  constraint* const reach = cad.distance(wall, head, 1);
  constraint* const joint = cad.coincide(head, lamp);
  // At 1 the head is where it was drawn, and at 5 it has to move by 4. The lamp belongs to the
  // assembly and has to follow, although the machine below it never succeeds.
  for (const double value : {1, 5}) {
    reach->dimension->value(reach->value = value);
    cad.solve();
    EXPECT_NEAR(head->at.x, value, 1e-5);
    EXPECT_NEAR(joint->error(), 0, 1e-5);
  }
}

TEST(assembly, reads_values_from_the_host) {
  boxes cad;
  // The pointer that the solver passes back is the host's constraint, whose value is returned. So
  // the value needs to be set in one place only, unlike in the other tests.
  EngineDimValue([](void* dimension) { return static_cast<constraint*>(dimension)->value; });
  constraint* const height = cad.constrain(ZYR_CODE_DISTANCE, cad.top, cad.point(cad.body(), {3, 4, 8}));
  constraint* const gap = cad.constrain(ZYR_CODE_DISTANCE, cad.edge, cad.sphere(cad.body(), {8, 0, 0}, 2));
  for (const double value : {3, 4}) {
    height->value = value;
    gap->value = value;
    // Assigning a value to the host's constraint doesn't reach the solver. The package has to be
    // marked as out of date so that the next solve asks for the values again.
    cad.assembly()->package()->setuptodate(0);
    cad.solve();
    EXPECT_TRUE(cad.reported.empty());
  }
  EngineDimValue(nullptr);
}

// The objects of the engine refer to each other, and the host may delete them in any order.
TEST(assembly, may_be_deleted_in_any_order) {
  std::array<std::size_t, 5> order;
  // The permutations start from the sorted order, which is needed for next_permutation to go
  // through all 5! = 120 of them before it returns false.
  std::iota(order.begin(), order.end(), 0);
  do {
    // A new root for each order, so nothing left over from one order can affect the next. It is
    // declared before the objects and therefore outlives them.
    eng_a root(1e-6, 1000, 1);
    setREFENGINE(&root);
    double at[] = {1, 2, 3}, normal[] = {0, 0, 1};
    eng_s* const assembly = new eng_s(nullptr, M3D, nullptr, 0);
    eng_s* const body = new eng_s(nullptr, M3D, nullptr, 0);
    eng_pl* const floor = new eng_pl(nullptr, at, normal);
    eng_cy* const lamp = new eng_cy(nullptr, at, normal, 1);
    const auto put = [](eng_s* into, eng_n* element) {
      into->defgeom(1, element, 0);
      element->getinv(into);
    };
    put(assembly, body);
    put(body, floor);
    put(assembly, lamp);
    body->manage_fix(ZYR_MAKE, 1);
    eng_d* const upright = new eng_d(nullptr, ZYR_CODE_PERPENDICULARITY, lamp, floor);
    eng_c* constraint = upright;
    assembly->defcst(1, 1, &constraint);
    int stop;
    delete assembly->solve(stop);
    // The objects are owned only from here on. Their places in the array are what the numbers in
    // the order refer to, with the assembly at 0.
    std::unique_ptr<eng_e> objects[5];
    objects[0].reset(assembly);
    objects[1].reset(body);
    objects[2].reset(floor);
    objects[3].reset(lamp);
    objects[4].reset(upright);
    for (std::size_t i : order) {
      objects[i].reset();
      // Solves after each deletion as long as the assembly exists. A reference to a deleted object
      // that had remained in the assembly would be used here.
      if (objects[0]) delete assembly->solve(stop);
    }
  } while (std::next_permutation(order.begin(), order.end()));
}

TEST(assembly, may_be_nested_deeply) {
  // With 5000 levels, a function that calls itself once for each level would need more stack than
  // there is. Building, solving, dragging and destroying the nest all take place within this call.
  run_with_small_stack([] {
    constexpr int levels = 5000;
    host cad;
    object* inner = cad.body();
    for (int i = 0; i < levels; ++i) inner = cad.body(inner);
    object* const face = cad.plane(inner, {}, {0, 0, 1});
    // The face is drawn 1 away from the other plane and the distance is 2, so the solve really has
    // to move something.
    cad.distance(cad.plane(cad.body(), {0, 0, 1}, {0, 0, 1}), face, 2);
    EXPECT_TRUE(cad.solve());
    cad.drag({face}, motion::translation({0, 0, 0.1}));
  });
}

// A host may override the virtual functions of packages. They are called at every level, however deeply
// packages are nested.
TEST(assembly, calls_overridden_functions_of_packages) {
  struct package : eng_s {
    int n_calls = 0;

    package() : eng_s(nullptr, M3D, nullptr, 0) {}
    void mise_a_jour(double (*matrix)[4]) override { ++n_calls, eng_s::mise_a_jour(matrix); }
    void move(double (*matrix)[4]) override { ++n_calls, eng_s::move(matrix); }
    void transform(double (*matrix)[4]) override { ++n_calls, eng_s::transform(matrix); }
    void setuptodate(int is_valid) override { ++n_calls, eng_s::setuptodate(is_valid); }
    eng_n* numberednode(int number) override { return ++n_calls, eng_s::numberednode(number); }
    int delta(eng_n* other, int flag) override { return ++n_calls, eng_s::delta(other, flag); }
    // Overriding this function hides the overload without arguments, so the declaration after it
    // makes that one visible again.
    int isuptodate(int& n, eng_d**& stale) override { return ++n_calls, eng_s::isuptodate(n, stale); }
    using eng_s::isuptodate;
  };
  // A chain of packages, the first one outermost, with a point and a constraint in the innermost.
  // Whatever is called on the first package has to pass through all levels to reach them.
  struct nest {
    std::vector<std::unique_ptr<package>> packages;
    double at[3] = {1, 2, 3};
    eng_pt point{nullptr, at}, other{nullptr, at};
    // Both points are at the same place, so the value of 5 set below isn't satisfied.
    eng_d apart{nullptr, ZYR_CODE_DISTANCE, &point, &other};

    explicit nest(int levels) {
      for (int i = 0; i < levels; ++i) {
        packages.push_back(std::make_unique<package>());
        if (i > 0)
          packages[i - 1]->defgeom(1, packages[i].get(), 0), packages[i]->getinv(packages[i - 1].get());
      }
      packages.back()->defgeom(1, &point, 0);
      apart.value(5);
      eng_c* constraint = &apart;
      packages.back()->defcst(1, 1, &constraint);
    }
    // Tells whether each package was called since the last check, and sets the counters back to 0
    // on the way. So a successful check starts the next one afresh.
    bool are_all_called() {
      return std::ranges::all_of(packages,
                                 [](const auto& each) { return std::exchange(each->n_calls, 0) > 0; });
    }
  };

  run_with_small_stack([] {
    eng_a root(1e-6, 1000, 1);
    setREFENGINE(&root);
    // The small nest shows an error in the calls themselves, the large one shows recursion that
    // depends on the depth.
    for (const int levels : {3, 5000}) {
      nest a(levels), b(levels);
      EXPECT_TRUE(a.are_all_called());  // the constraint isn't satisfied
      eng_s& outer = *a.packages.front();

      double up[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 10}, {0, 0, 0, 1}};
      outer.mise_a_jour(up);
      EXPECT_TRUE(a.are_all_called());
      EXPECT_EQ(a.point.value().z, 13);
      outer.transform(up);
      EXPECT_TRUE(a.are_all_called());
      // The result is 1 as long as only the first nest has been raised, and 0 once the second has
      // been raised as well.
      EXPECT_EQ(outer.delta(b.packages.front().get(), 0), 1);
      EXPECT_TRUE(a.are_all_called());
      b.packages.front()->move(up);
      EXPECT_TRUE(b.are_all_called());
      EXPECT_EQ(outer.delta(b.packages.front().get(), 0), 0);

      int n;
      eng_d** stale;
      // The constraint is found from the outermost package, though it belongs to the innermost.
      // The list is allocated by the call, and the caller must release it with delete[].
      EXPECT_EQ(outer.isuptodate(n, stale), 0);
      EXPECT_TRUE(n == 1 && stale[0] == &a.apart);
      delete[] stale;
      EXPECT_TRUE(a.are_all_called());
      for (const auto& each : a.packages) each->setMAXn(7);
      // Only the innermost package gets the number 7, so the search from the outermost one has to
      // go down through all levels.
      a.packages.back()->setnumero(7);
      EXPECT_EQ(outer.numberednode(7), a.packages.back().get());
      EXPECT_TRUE(a.are_all_called());
    }
  });
}

// A lift goes up within its house, and a lamp is mounted 3 above its floor. In the same solve, something else
// is mated.
TEST(assembly, moves_connected_geometry_along_whatever_else_is_mated) {
  const vec right{1, 0, 0}, up{0, 0, 1};
  enum class change { none, satisfied_mate, moving_mate, mate_of_another_part };
  for (const change also :
       {change::none, change::satisfied_mate, change::moving_mate, change::mate_of_another_part}) {
    host cad;
    object *const house = cad.body(), *const shaft = cad.body(house), *const cabin = cad.body(house);
    for (object* fixed : {house, shaft}) cad.fix(fixed);
    cad.coincide(cad.line(shaft, {}, up), cad.line(cabin, {}, up));
    cad.coincide(cad.plane(shaft, {}, right), cad.plane(cabin, {}, right));
    object* const floor = cad.plane(cabin, {}, up);
    constraint* const height = cad.distance(cad.plane(shaft, {0, 0, -5}, up), floor, 5);
    object *const outside = cad.body(), *const lamp = cad.body();
    cad.fix(outside);
    object *const wall = cad.plane(outside, {}, right), *const foot = cad.plane(lamp, {4, 1, 3}, up);
    cad.distance(floor, foot, 3);
    // An assertion, since the rest of the test relies on the lamp being 3 above the floor at this
    // point.
    ASSERT_TRUE(cad.solve());

    // The floor rises from z = 0 to 15 - 5 = 10, while the lamp is still at 3, now below the
    // floor.
    height->dimension->value(height->value = 15);
    // The lamp's plane is already 4 from the wall, so this mate needs no motion. With the 6 in the
    // next case, the lamp also has to go 2 along x.
    if (also == change::satisfied_mate) cad.distance(wall, cad.plane(lamp, {4, 1, 3}, right), 4);
    if (also == change::moving_mate) cad.distance(wall, cad.plane(lamp, {4, 1, 3}, right), 6);
    if (also == change::mate_of_another_part) cad.distance(wall, cad.plane(cad.body(), {9, 0, 0}, right), 7);
    EXPECT_TRUE(cad.solve());
    // A height of 10 - 3 = 7 would satisfy the distance as well and is nearer to 3. The lamp has
    // to be carried along with the cabin to 10 + 3 = 13 instead.
    EXPECT_NEAR(foot->at.z, 13, 1e-6) << static_cast<int>(also);
  }
}

// Nothing is fixed. A box on two joined ones has to turn by a right angle for its second mate.
TEST(assembly, does_not_turn_for_a_new_part) {
  // The mate is tried with both senses. They turn the new box in opposite directions, and neither
  // may be passed on to the boxes below.
  for (const int sense : {1, -1}) {
    host cad;
    object *below = cad.body(), *joined = cad.body(), *added = cad.body();
    object* lid = cad.plane(below, {25, 25, 50}, {0, 0, 1});
    for (const vec& normal : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}})
      cad.coincide(cad.plane(joined, {0, 0, 0}, normal), cad.plane(below, {0, 0, 0}, normal));
    EXPECT_TRUE(cad.solve());
    cad.coincide(cad.plane(added, {-300, 50, 80}, {0, 0, -1}), lid);
    EXPECT_TRUE(cad.solve());
    object* turned = cad.plane(added, {-300, 25, 75}, {0, -1, 0});
    object* side = cad.plane(below, {50, 25, 25}, {1, 0, 0});
    cad.distance(turned, side, 30)->dimension->set_align(sense);
    EXPECT_TRUE(cad.solve());
    // No constraint says which parts have to turn. The normals of the lower box show that the new
    // part did it alone.
    EXPECT_NEAR(side->along.x, 1, 1e-6);
    EXPECT_NEAR(lid->along.z, 1, 1e-6);
  }
}

// A roller was brought in back to front. Its axis and its end face get mates in one solve, and it may still
// rotate about the axis.
TEST(assembly, leaves_a_roller_straight_that_turns_over) {
  const vec right{1, 0, 0}, back{0, 1, 0};
  host cad;
  setMODE_SOLVE(1);
  object *const frame = cad.body(), *const roller = cad.body();
  cad.fix(frame);
  // The first pass mates the axes and the second the end faces. The solve comes after the loop, so
  // both are met at once.
  for (const bool is_axis : {true, false}) {
    const auto feature = [&](object* on, const vec& at, const vec& along) {
      return is_axis ? cad.line(on, at, along) : cad.plane(on, at, along);
    };
    // The directions were drawn opposite, and the alignment requires them to agree. So the roller
    // has to make half a turn about some axis across its own.
    cad.coincide(feature(frame, {}, back), feature(roller, {4, 7, 2}, -back))->dimension->set_align(1);
  }
  EXPECT_TRUE(cad.solve());
  const vec side = roller->moved.turn(right);
  // The axis of that half turn is free, and an oblique one would satisfy the mates too. The side
  // direction must end along x or z, in either sense, so its larger component is 1.
  EXPECT_NEAR(std::max(std::abs(side.x), std::abs(side.z)), 1, 1e-9);
}

// Pipes with flanges, and two bolts with nuts in each pair. All were drawn upright, somewhere, and get their
// mates in one solve. So no part has to rotate about the axis.
TEST(assembly, of_bolted_pipes_is_only_shifted) {
  const vec along{1, 0, 0}, holes[] = {{0, 60, 0}, {0, 0, 60}};
  for (int drawing = 1; drawing <= 10; ++drawing) {
    host cad;
    setMODE_SOLVE(1);
    std::vector<object*> parts;
    // Gives each part another place without any rotation, and the same places in each run. Part 1
    // of the first drawing lies at (70, 110, 50), and part 0 always at the origin.
    const auto drawn = [&](std::size_t part) {
      const int n = static_cast<int>(part) * drawing;
      return vec{10.0 * (7 * n % 20), 10.0 * (11 * n % 19), 10.0 * (5 * n % 17)};
    };
    // Adds a body and returns its index. The comma makes sure that the size is read after the body
    // was added.
    const auto add = [&] { return parts.push_back(cad.body()), parts.size() - 1; };
    const auto axis = [&](std::size_t a, std::size_t b, const vec& at) {
      cad.coincide(cad.line(parts[a], at + drawn(a), along), cad.line(parts[b], at + drawn(b), along));
    };
    const auto face = [&](std::size_t a, std::size_t b) {
      cad.coincide(cad.plane(parts[a], drawn(a), along), cad.plane(parts[b], drawn(b), along));
    };
    std::size_t before = add();
    for (int joint = 0; joint < 2; ++joint) {
      const std::size_t pipe = add();
      // The centre line and one hole determine the rotation of a pipe about its axis, and the face
      // its place along the axis.
      axis(before, pipe, {}), face(before, pipe), axis(before, pipe, holes[1]);
      for (const vec& hole : holes) {
        const std::size_t bolt = add(), nut = add();
        // A bolt and its nut share only one axis with the rest, so they may rotate about it. The
        // mates don't prevent this, and the check below shows that it doesn't happen.
        axis(pipe, bolt, hole), face(pipe, bolt);
        axis(bolt, nut, hole), face(before, nut);
      }
      before = pipe;
    }
    EXPECT_TRUE(cad.solve());
    // The tolerance is tight because a pure shift leaves the directions untouched. Even a small
    // rotation that is then undone would hardly pass.
    for (const object* part : parts) EXPECT_NEAR(part->moved.turn({0, 1, 0}).y, 1, 1e-12) << drawing;
  }
}

// Three boxes are drawn at one place, or one of them on its side. Each gets a mate with each, in one solve.
TEST(assembly, of_boxes_that_form_a_loop_stands_straight) {
  // The numbers refer to a box and to one of its six faces. A value of 0 makes a coincidence
  // instead of a distance.
  struct mate {
    int a, face_a, b, face_b;
    double value;
    ZYR_ALIGNED alignment;
  };
  struct loop {
    vec sizes[3];
    bool is_first_tilted;
    mate mates[3];
  };
  constexpr auto same = ZYR_ALIGN, opposite = ZYR_ANTI_ALIGN;
  // The arc cosine of 0 is a right angle, so the tilted box is drawn on its side and is still
  // parallel to the axes.
  const motion tilted = motion::rotation({}, {0, 1, 0}, std::acos(0.0));
  for (const loop& each :
       {loop{{{40, 90, 90}, {60, 70, 40}, {90, 50, 80}},
             false,
             {{1, 2, 0, 5, 130, opposite}, {2, 4, 0, 2, 0, same}, {2, 0, 1, 3, 70, opposite}}},
        loop{{{70, 40, 30}, {30, 80, 50}, {40, 60, 50}},
             true,
             {{2, 1, 1, 3, 0, opposite}, {2, 5, 0, 5, 0, opposite}, {1, 3, 0, 0, 70, same}}}}) {
    host cad(1e-3, 10000);
    static ZYR_ALIGNED alignment;  // the engine asks for it already while a mate is added
    // Prefers the alignment stored in the host's constraint. While a mate is being added, its
    // constraint hasn't got one yet, and the static variable takes its place.
    EngineAlignCst([](void* mate) {
      const ZYR_ALIGNED known = static_cast<constraint*>(mate)->alignment;
      return known ? known : alignment;
    });
    std::vector<object*> boxes;
    std::vector<std::vector<object*>> faces;
    for (const vec& s : each.sizes) {
      // The list is empty only for the first box, so this must be evaluated before the box is
      // added on the next line.
      const motion drawn = boxes.empty() && each.is_first_tilted ? tilted : motion();
      object* const box = boxes.emplace_back(cad.body());
      faces.emplace_back();
      // The centres and outward normals of the faces, in the order -x, +x, -y, +y, -z, +z. The
      // face numbers of the mates rely on this order: 5 is the upper face and 2 the front one at y
      // = 0.
      for (const auto& [at, normal] : {std::pair(vec{0, s.y / 2, s.z / 2}, vec{-1, 0, 0}),
                                       {vec{s.x, s.y / 2, s.z / 2}, vec{1, 0, 0}},
                                       {vec{s.x / 2, 0, s.z / 2}, vec{0, -1, 0}},
                                       {vec{s.x / 2, s.y, s.z / 2}, vec{0, 1, 0}},
                                       {vec{s.x / 2, s.y / 2, 0}, vec{0, 0, -1}},
                                       {vec{s.x / 2, s.y / 2, s.z}, vec{0, 0, 1}}})
        faces.back().push_back(cad.plane(box, drawn(at), drawn.turn(normal)));
    }
    for (const mate& m : each.mates) {
      object *const a = faces[m.a][m.face_a], *const b = faces[m.b][m.face_b];
      // Has to be set before the mate is made, because the callback may already be asked during
      // that call. Afterwards the constraint gets its own copy.
      alignment = m.alignment;
      (m.value ? cad.distance(a, b, m.value) : cad.coincide(a, b))->alignment = m.alignment;
    }
    EXPECT_TRUE(cad.solve());
    for (const auto& of_box : faces)
      for (const object* face : of_box) {
        const vec n = face->along;
        // A normal of length 1 has a component of size 1 only if it is parallel to an axis. So
        // none of the boxes may stand at an oblique angle, even where the mates would allow it.
        EXPECT_NEAR(std::max({std::abs(n.x), std::abs(n.y), std::abs(n.z)}), 1, 1e-6);
      }
  }
}

}  // namespace
