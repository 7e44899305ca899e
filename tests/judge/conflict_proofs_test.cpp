/*
 * Checks the proofs that constraints can't be met, on small models whose answer can be worked out
 * by hand. HXL3_are_proven_infeasible answers yes or no, and HXL3_prove_conflict names the few
 * constraints that clash. Both get nodes of the application's objects: the bodies that may move
 * and the constraints on them, while the ground is fixed and left out of the bodies. Helpers build
 * constraints on a scene of four blocks, and a table of cases goes through the proof and then a
 * full evaluation.
 */
#include "judge/conflict_proofs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "application/application.h"
#include "judge/conflict_search.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"

using namespace in_memory;

namespace {

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A block of 4 by 4 by 4 with an axis upright through its middle.
struct block {
  // The planes look outward, 2 from the middle, and right, back and top meet in the corner. The
  // corner is therefore 2.83 from the axis, a reach on which several cases rest. The set in body
  // is made of the others, so body has to stay declared last.
  geometry *left, *right, *back, *top, *bottom, *axis, *corner;
  geometry* body;

  block(application& app, const vec& middle)
      : left(app.plane(middle - 2 * x, -x)),
        right(app.plane(middle + 2 * x, x)),
        back(app.plane(middle + 2 * y, y)),
        top(app.plane(middle + 2 * z, z)),
        bottom(app.plane(middle - 2 * z, -z)),
        axis(app.line(middle, z)),
        corner(app.point(middle + vec{2, 2, 2})),
        body(app.set({left, right, back, top, bottom, axis, corner})) {}
};

struct scene {
  application app;
  block ground{app, {0, 0, 0}}, a{app, {9, 1, 1}}, b{app, {3, 8, 2}}, c{app, {7, 7, 5}};
};

using constraints = std::vector<dimension*>;

constraints roll(scene& s, double apart) {
  // With parallel axes, cylinders of radius 3 and 1 touch when the axes are 3 - 1 = 2 or 3 + 1 = 4
  // apart. A value between these contradicts the tangency.
  geometry *wide = s.app.cylinder({}, z, 3), *narrow = s.app.cylinder({9, 1, 1}, z, 1);
  s.app.move_to_set(wide, s.ground.body);
  s.app.move_to_set(narrow, s.a.body);
  return {s.app.tangent(wide, narrow), s.app.parallel(wide, narrow), s.app.distance(wide, narrow, apart)};
}
constraints lie_flush(scene& s, HXL3_alignment how) {
  // On a common axis a.right is 2 away on the side it looks to. Looking the same way as
  // ground.right it falls into that plane; looking against it, it ends up on the far side, 4 off.
  return {s.app.coincident(s.a.axis, s.ground.axis),
          s.app.coincident(s.a.right, s.ground.right)->aligned(how)};
}
constraints hold_on_side(scene& s, HXL3_half_space side) {
  // ground.left is at x = -2 and looks along -x. A plane 4 from it is at 2 or at -6, and a.right
  // can only reach 2, which is on the negative side of ground.left.
  return {s.app.coincident(s.a.axis, s.ground.axis),
          s.app.distance(s.a.right, s.ground.left, 4)->on_side(s.ground.left, side)};
}
constraints turn_to_line(scene& s, double beside) {
  // The line passes the axis at the distance beside. The corner turns at 2.83 from the axis and
  // may slide along it, so it reaches the line up to that value: 2.8 just fits.
  geometry* slanting = s.app.line({beside, 0, 0}, y + z);
  s.app.move_to_set(slanting, s.ground.body);
  return {s.app.coincident(s.a.axis, s.ground.axis), s.app.coincident(s.a.corner, slanting)};
}
// The line leaves it two ways to turn, and the next block lies as it does.
constraints turn_next_to_line(scene& s, double angle) {
  // With the line at x = 2 the corner can be at y = 2 or y = -2. So a.right looks along x or along
  // y, up to sign, and b.top with it. Only the first is at a right angle to ground.back.
  constraints all = turn_to_line(s, 2);
  all.push_back(s.app.parallel(s.b.top, s.a.right));
  all.push_back(s.app.angle(s.b.top, s.ground.back, angle));
  return all;
}
// Two blocks side by side, on the axes of two others.
constraints put_on_two_axes(scene& s, double ahead, double beside) {
  // The sides are open, so an axis has several places. From ground to a it is 1, 3 or 5 off along
  // x and 2 or 6 along y, which makes the squared distance 5, 13, 29, 37, 45 or 61. With 1 and 2,
  // c can lie to b in the same way. With 0 and 0 the squares are 0, 16 or 32, and none agrees.
  return {s.app.distance(s.a.left, s.ground.right, 1), s.app.distance(s.a.back, s.ground.back, 2),
          s.app.distance(s.c.left, s.b.right, ahead),  s.app.distance(s.c.back, s.b.back, beside),
          s.app.coincident(s.b.axis, s.ground.axis),   s.app.coincident(s.c.axis, s.a.axis)};
}
// Each block shares one direction with the next.
constraints join_in_square(scene& s) {
  // ground.top and b.top differ by 0.5 in direction, so they span a plane. a.right is square to
  // both, and so is c.back, hence these two are parallel and an added angle of 0.7 between them
  // can't be met.
  return {s.app.parallel(s.ground.top, s.a.top), s.app.parallel(s.a.right, s.b.right),
          s.app.parallel(s.b.top, s.c.top), s.app.parallel(s.c.back, s.ground.back),
          s.app.angle(s.ground.top, s.b.top, 0.5)};
}
constraints hold_by_faces_on_hinge(scene& s, double corners_apart) {
  // b.corner is at most 7 and 4 from the axis, thus 8.1, and ground.corner 2.8. With 2 in height
  // they get about 11.1 apart at most, so 20 is out of reach and 8 within it.
  return {
      s.app.coincident(s.a.axis, s.ground.axis), s.app.coincident(s.a.top, s.ground.top),
      s.app.distance(s.b.left, s.a.right, 1),    s.app.distance(s.b.back, s.a.back, 2),
      s.app.distance(s.b.top, s.a.top, 2),       s.app.distance(s.b.corner, s.ground.corner, corners_apart)};
}

constraints hold_by_rod(scene& s, double from_face) {
  // ground.corner is 4 from ground.left, so a rod of 1 leaves a.corner between 3 and 5 from that
  // face.
  return {s.app.distance(s.a.corner, s.ground.corner, 1),
          s.app.distance(s.a.corner, s.ground.left, from_face)};
}
constraints cross_at(scene& s, double apart) {
  geometry* across = s.app.line({3, 0, 0}, y);
  s.app.move_to_set(across, s.ground.body);
  return {s.app.coincident(s.a.axis, s.ground.axis), s.app.distance(s.a.axis, across, apart)};
}

constraints lie_in_tube(scene& s, geometry* inner, double depth) {
  geometry* tube = s.app.cylinder({}, z, 3);
  s.app.move_to_set(tube, s.ground.body);
  s.app.move_to_set(inner, s.a.body);
  // The inner shape has to stay within a radius of 3 - depth about the tube's axis. A circle of
  // radius 2 keeps a width of 4 however it tilts, so it fits at 0.9, where 2.1 is left, but not at
  // 1.1, where 1.9 is.
  return {s.app.distance(tube, inner, depth)->to_boundary()->on_side(tube, HXL3_HALF_SPACE_NEGATIVE)};
}

// A ball on a post: it stands on the ground by a rim.
constraints stand_on_rim(scene& s, double from_wall) {
  // The ball is 4 from the middle of foot along its axis. Once foot lies in rim, that axis is
  // upright at x = 2, so the wall at x = -2 is 4 from the ball's centre and 3.5 from its surface,
  // whichever way up the post is.
  geometry *rim = s.app.circle({2, 0, 0}, z, 1), *foot = s.app.circle({9, 1, 1}, x, 1),
           *ball = s.app.sphere({13, 1, 1}, 0.5);
  s.app.move_to_set(rim, s.ground.body);
  for (geometry* each : {foot, ball}) s.app.move_to_set(each, s.a.body);
  return {s.app.coincident(foot, rim), s.app.distance(ball, s.ground.left, from_wall)->to_boundary()};
}

struct contradiction_case {
  const char* says;
  bool do_contradict;
  std::function<constraints(scene&)> ask;
  // Set where the contradiction is real but HXL3_are_proven_infeasible is expected to answer no,
  // while the evaluation still ends unsatisfied.
  bool takes_a_search = false;  // to find that out
};

const contradiction_case cases[] = {
    {"faces at 3 and 7 of a block that is 4 wide", false,
     [](scene& s) -> constraints {
       return {s.app.distance(s.a.left, s.ground.right, 3), s.app.distance(s.a.right, s.ground.right, 7)};
     }},
    {"faces at 3 and 8 of it", true,
     [](scene& s) -> constraints {
       // The two faces would be 8 - 3 = 5 or 8 + 3 = 11 apart, but the block is 4 wide. With 7
       // above, 7 - 3 = 4 fits.
       return {s.app.distance(s.a.left, s.ground.right, 3), s.app.distance(s.a.right, s.ground.right, 8)};
     }},
    {"two blocks side by side on an axis, and 1 between faces that are level", true,
     [](scene& s) -> constraints {
       return {s.app.coincident(s.a.axis, s.ground.axis), s.app.coincident(s.b.axis, s.ground.axis),
               s.app.distance(s.a.right, s.b.right, 1)};
     }},
    {"the same with 4, where one looks the other way", false,
     [](scene& s) -> constraints {
       return {s.app.coincident(s.a.axis, s.ground.axis), s.app.coincident(s.b.axis, s.ground.axis),
               s.app.distance(s.a.right, s.b.right, 4)};
     }},
    {"axes that cross a third one, square to each other", false,
     [](scene& s) -> constraints {
       return {s.app.distance(s.a.axis, s.ground.axis, 0), s.app.distance(s.b.axis, s.ground.axis, 0),
               s.app.perpendicular(s.a.axis, s.b.axis)};
     }},
    {"an axis upright and square to a face at its foot", true,
     [](scene& s) -> constraints {
       return {s.app.parallel(s.a.axis, s.ground.axis), s.app.parallel(s.a.right, s.ground.top)};
     }},
    {"a face turned by 0.5 and another by 0.7 about one axis", true,
     [](scene& s) -> constraints {
       return {s.app.parallel(s.a.axis, s.ground.axis), s.app.angle(s.a.right, s.ground.right, 0.5),
               s.app.angle(s.a.back, s.ground.back, 0.7)};
     },
     true},
    {"both by 0.5", false,
     [](scene& s) -> constraints {
       return {s.app.parallel(s.a.axis, s.ground.axis), s.app.angle(s.a.right, s.ground.right, 0.5),
               s.app.angle(s.a.back, s.ground.back, 0.5)};
     }},
    {"corners nearer than the blocks are above each other", true,
     [](scene& s) -> constraints {
       return {s.app.distance(s.a.top, s.ground.top, 6), s.app.distance(s.a.corner, s.ground.corner, 5)};
     }},
    {"corners of blocks on one axis farther than they reach round it", true,
     [](scene& s) -> constraints {
       // Both corners are 2.83 from the axis and lie in one plane, so they get at most 5.66 apart.
       return {s.app.coincident(s.a.axis, s.ground.axis), s.app.coincident(s.a.top, s.ground.top),
               s.app.distance(s.a.corner, s.ground.corner, 6)};
     }},
    {"corners of a block in a corner, at none of the distances that its sides allow", true,
     [](scene& s) -> constraints {
       // Along x the corners differ by 3 or 5, along y and z by 2, which gives a distance of 4.12
       // or 5.74, but not 4.
       return {s.app.distance(s.a.left, s.ground.right, 1), s.app.distance(s.a.back, s.ground.back, 2),
               s.app.distance(s.a.top, s.ground.top, 2), s.app.distance(s.a.corner, s.ground.corner, 4)};
     }},
    {"a block held by faces of one that turns about a hinge, with a corner out of its reach", true,
     [](scene& s) -> constraints { return hold_by_faces_on_hinge(s, 20); }},
    {"with one within it", false, [](scene& s) -> constraints { return hold_by_faces_on_hinge(s, 8); }},
    {"corners of blocks that slide on one axis, farther apart than the model was said to be large", false,
     [](scene& s) -> constraints {
       return {s.app.coincident(s.a.axis, s.ground.axis), s.app.distance(s.a.corner, s.ground.corner, 5000)};
     }},
    {"a corner farther from a face than a rod holds it", true,
     [](scene& s) -> constraints { return hold_by_rod(s, 6); }},
    {"as far as it does", false, [](scene& s) -> constraints { return hold_by_rod(s, 4.9); }},
    {"an axis at 3 from one that crosses it there", false,
     [](scene& s) -> constraints { return cross_at(s, 3); }},
    {"an axis square to two directions, but not to all that is in their plane", true,
     [](scene& s) -> constraints {
       return {s.app.perpendicular(s.a.axis, s.ground.axis), s.app.perpendicular(s.a.axis, s.ground.back),
               s.app.angle(s.a.axis, s.ground.right, 0.3)};
     },
     true},
    {"a ball on a post that stands on a rim, as near to a wall as the post", false,
     [](scene& s) -> constraints { return stand_on_rim(s, 3.5); }},
    {"a rod longer than the way between its ends", true,
     [](scene& s) -> constraints {
       return {s.app.coincident(s.a.corner, s.ground.corner), s.app.coincident(s.b.corner, s.a.corner),
               s.app.distance(s.b.corner, s.ground.corner, 1)};
     }},
    {"rollers of radius 1 and 3 that touch, with axes at 3", true,
     [](scene& s) -> constraints { return roll(s, 3); }, true},
    {"at 2, one in the other", false, [](scene& s) -> constraints { return roll(s, 2); }},
    {"at 4, side by side", false, [](scene& s) -> constraints { return roll(s, 4); }},
    {"a ring of radius 2 that is to lie 1.1 deep in a tube of radius 3", true,
     [](scene& s) -> constraints {
       return lie_in_tube(s, s.app.circle({9, 1, 1}, x, 2), 1.1);
     }},
    {"at 0.9", false,
     [](scene& s) -> constraints {
       return lie_in_tube(s, s.app.circle({9, 1, 1}, x, 2), 0.9);
     }},
    {"an ellipse that only fits in along the tube", false,
     [](scene& s) -> constraints {
       return lie_in_tube(s, s.app.ellipse({9, 1, 1}, z, x, 9, 1), 1.5);
     }},
    {"an endless cone", true,
     [](scene& s) -> constraints {
       return lie_in_tube(s, s.app.cone({9, 1, 1}, z, 1, 0.1), 0.1);
     }},
    {"blocks on one axis, with faces that look alike in one plane", false,
     [](scene& s) -> constraints { return lie_flush(s, HXL3_ALIGNMENT_ALIGN); }},
    {"that look at each other there", true,
     [](scene& s) -> constraints { return lie_flush(s, HXL3_ALIGNMENT_ANTI_ALIGN); }},
    {"a face behind another one, as an axis holds it", false,
     [](scene& s) -> constraints { return hold_on_side(s, HXL3_HALF_SPACE_NEGATIVE); }},
    {"before it", true, [](scene& s) -> constraints { return hold_on_side(s, HXL3_HALF_SPACE_POSITIVE); }},
    {"a face that touches a cone from tip to rim, and square to its axis", true,
     [](scene& s) -> constraints {
       geometry* cone = s.app.cone({}, z, 2, 0.5);
       s.app.move_to_set(cone, s.ground.body);
       return {s.app.tangent(cone, s.a.top), s.app.parallel(s.ground.axis, s.a.axis)};
     }},
    {"a corner on a cone, beside its axis", false,
     [](scene& s) -> constraints {
       geometry* cone = s.app.cone({}, z, 2, 0.5);
       s.app.move_to_set(cone, s.ground.body);
       return {s.app.coincident(cone, s.a.corner), s.app.coincident(s.ground.axis, s.a.axis)};
     }},
    {"a corner that turns about an axis, on a slanting line that it reaches", false,
     [](scene& s) -> constraints { return turn_to_line(s, 2.8); }},
    {"a block that lies as another one does, which turns to a line by 0 or 90 degrees", false,
     [](scene& s) { return turn_next_to_line(s, 1.5707963267948966); }},
    {"two blocks side by side on the axes of two others", false,
     [](scene& s) -> constraints { return put_on_two_axes(s, 1, 2); }},
    {"on axes that are nearer or farther, whichever sides they are on", true,
     [](scene& s) -> constraints { return put_on_two_axes(s, 0, 0); }, true},
    {"four blocks, each at a right angle to the next, of which two that face each other slant", false,
     [](scene& s) -> constraints { return join_in_square(s); }},
    {"the other two as well", true,
     [](scene& s) -> constraints {
       constraints all = join_in_square(s);
       all.push_back(s.app.angle(s.a.right, s.c.back, 0.7));
       return all;
     },
     true},
};

}  // namespace

TEST(conflict_proofs, are_found_in_directions_and_lengths) {
  for (const contradiction_case& each : cases) {
    scene s;
    s.app.fixed(s.ground.body);
    HXL3_linked_bodies linked{{s.app.node(s.a.body), s.app.node(s.b.body), s.app.node(s.c.body)}, {}};
    for (dimension* d : each.ask(s)) linked.constraints.push_back(s.app.node(d));
    // The proof must say no wherever the constraints can be met. It may miss a contradiction only
    // where takes_a_search is set. The evaluation below then confirms the table's own answer, for
    // the solvable cases too.
    EXPECT_EQ(HXL3_are_proven_infeasible(linked), each.do_contradict && !each.takes_a_search) << each.says;
    s.app.evaluate();
    EXPECT_EQ(static_cast<bool>(s.app.satisfied()), !each.do_contradict) << each.says;
  }
}

TEST(conflict_proofs, are_not_fooled_by_directions_that_are_nearly_parallel) {
  // The body's lines are the ground's, turned by one motion. Turning the body back meets all three
  // constraints, so a proof of conflict is wrong at any tilt.
  const motion turn = motion::rotation({3, 1, 2}, unit(x + 2 * y + 3 * z), 0.7);
  for (const double resolution : {1e-8, 1e-3})
    for (double tilt = 1e-7; tilt < 0.1; tilt *= 1.3) {
      application app(resolution);
      geometry *ground = app.fixed(app.set({})), *body = app.set({});
      HXL3_linked_bodies linked{{app.node(body)}, {}};
      // The third line leans from z by little more than tilt, so what the last two fix together
      // hangs on tiny differences. The loop takes the tilt from below the resolution of 1e-3 to
      // above it.
      for (const vec& along : {x, z, unit(z + tilt * x + 0.1 * tilt * y)}) {
        geometry *here = app.line({}, along), *there = app.line({}, along);
        there->move(turn);
        app.move_to_set(here, ground);
        app.move_to_set(there, body);
        linked.constraints.push_back(app.node(app.parallel(here, there)));
      }
      EXPECT_FALSE(HXL3_are_proven_infeasible(linked)) << tilt << " within " << resolution;
    }
}

TEST(conflict_proofs, are_tried_where_a_length_is_no_number) {
  application app;
  geometry* const corners[] = {app.point({}), app.point(x), app.point(y)};
  // The points form a triangle with sides NaN, 7 and 14. Comparisons of order with NaN are false,
  // yet the result must be unsatisfied.
  for (const int i : {0, 1, 2}) app.distance(corners[i], corners[(i + 1) % 3], i == 0 ? std::nan("") : 7 * i);
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
}

TEST(conflict_proofs, name_a_radius_below_zero) {
  application app;
  geometry *line = app.line({}, x), *bore = app.fixed(app.cylinder({0, 5, 0}, z, -4));
  app.coincident(line, bore);
  app.perpendicular(line, bore);
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
}

TEST(conflict_proofs, name_what_the_same_faces_are_asked_for) {
  scene s;
  s.app.fixed(s.ground.body);
  HXL3_d_node* gap = s.app.node(s.app.distance(s.ground.top, s.a.top, 1));
  // These two keep it upright as well.
  std::vector<HXL3_d_node*> gaps{gap, s.app.node(s.app.distance(s.ground.left, s.a.left, 9)),
                                 s.app.node(s.app.distance(s.ground.back, s.a.back, 1))};
  // A distance between faces also keeps them parallel, so gap alone rules out this angle. The
  // other two gaps fix the upright direction only together, which would make three constraints to
  // blame instead of two.
  HXL3_d_node* wrong = s.app.node(s.app.angle(s.ground.top, s.a.top, 1));
  for (std::size_t i = 0; i < gaps.size(); ++i) {
    HXL3_linked_nodes linked{{s.app.node(s.a.body)}, {gaps.begin(), gaps.end()}};
    linked.constraints.push_back(wrong);
    EXPECT_EQ(HXL3_prove_conflict(*wrong, linked), (std::vector<HXL3_v_node*>{gap, wrong})) << i;
    // In another order the answer has to stay the same pair, so it can't depend on which
    // constraint comes first.
    std::ranges::rotate(gaps, gaps.begin() + 1);
  }
}

// A corner of a hinged block can't be so far away. Another block would keep it from there as well.
TEST(conflict_proofs, name_what_is_asked_of_the_same_two_bodies) {
  scene s;
  s.app.fixed(s.ground.body);
  const std::vector<HXL3_v_node*> hinged{s.app.node(s.app.coincident(s.a.axis, s.ground.axis)),
                                         s.app.node(s.app.coincident(s.a.top, s.ground.top)),
                                         s.app.node(s.app.distance(s.a.corner, s.ground.corner, 6))};
  HXL3_linked_nodes linked{{s.app.node(s.a.body), s.app.node(s.b.body)}, hinged};
  // Through b, a.corner would be 1 from ground.corner, which also conflicts with 6 and also takes
  // three constraints. The expected answer is the one that stays between a and the ground.
  linked.constraints.push_back(s.app.node(s.app.distance(s.b.corner, s.ground.corner, 1)));
  linked.constraints.push_back(s.app.node(s.app.coincident(s.b.corner, s.a.corner)));
  std::vector<HXL3_v_node*> found = HXL3_prove_conflict(*hinged.back(), linked);
  EXPECT_TRUE(std::ranges::is_permutation(found, hinged));
}

// Two blocks stand on the ground, one on the other, and the upper one is to lie elsewhere.
TEST(conflict_proofs, name_only_the_joints_that_block_it) {
  application app;
  const block ground(app, {}), lower(app, 4 * z), upper(app, 8 * z), beside(app, 4 * x + 8 * z);
  app.fixed(ground.body);
  const auto ask = [&app](const std::vector<dimension*>& all) {
    std::vector<HXL3_v_node*> asked;
    for (dimension* d : all) asked.push_back(app.node(d));
    return asked;
  };
  const auto stand = [&app](const block& on, const block& each) {
    return std::vector{app.coincident(on.top, each.bottom), app.coincident(on.axis, each.axis),
                       app.parallel(on.right, each.right)};
  };
  const std::vector<dimension*> first = stand(ground, lower), second = stand(lower, upper);
  // They may turn about their axis.
  dimension* const shifted = app.distance(ground.left, upper.left, 1);
  // Then the next one would turn with them.
  dimension* const next = app.distance(upper.right, beside.left, 0);
  dimension* const too_far = app.distance(ground.right, beside.left, 1);
  const auto find = [&](dimension* wrong, std::vector<dimension*> others) {
    others.insert(others.end(), first.begin(), first.end());
    others.insert(others.end(), second.begin(), second.end());
    others.push_back(wrong);
    const std::vector<HXL3_v_node*> asked = ask(others);
    HXL3_linked_nodes linked{{app.node(lower.body), app.node(upper.body), app.node(beside.body)}, asked};
    std::vector<HXL3_v_node*> few = HXL3_prove_conflict(*app.node(wrong), linked);
    // The order of the answer is left open, so both sides are sorted by pointer before they are
    // compared.
    std::ranges::sort(few);
    return few;
  };
  // On the common axis upper.left is 0 or 4 from ground.left when they are parallel, so 1 can't be
  // met. The faces on which the blocks stand and the parallel sides have no part in it, and only
  // the two pairs of axes are named.
  std::vector<HXL3_v_node*> expected = ask({first[1], second[1], shifted});
  std::ranges::sort(expected);
  EXPECT_EQ(find(shifted, {}), expected);
  // beside.left lies in the plane of upper.right, which is 0 or 4 from ground.right, so 1 fails
  // again. Here next belongs to the conflict, as it ties beside to upper.
  expected = ask({first[1], second[1], next, too_far});
  std::ranges::sort(expected);
  EXPECT_EQ(find(too_far, {next}), expected);
}
