/*
 * Builds small assemblies through host, solves them, and checks which way faces and axes point
 * afterwards. Many tests change the alignment, half space or value of a dimension after a first
 * solve, so the second solve has to turn parts from where the first one left them. A mate of two
 * faces leaves the rotation about their normal open, so faces without a mate are measured as well,
 * to see whether a box was twisted. Other tests solve one assembly in several rotated drawings and
 * compare the results in axes that turn with the drawing.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <tuple>
#include <utility>
#include <vector>

#include "host/host.h"

namespace {

TEST(directions, may_be_changed_after_a_solve) {
  host cad;
  object *room = cad.body(), *lamp = cad.body();
  object* ceiling = cad.plane(room, {0, 0, 0}, {0, 0, 1});
  object* foot = cad.plane(lamp, {1, 2, 3}, {0.1, 0, -1});
  cad.fix(room);
  eng_d& distance = *cad.distance(ceiling, foot, 4)->dimension;
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(foot->at.z, 4, 1e-6);
  distance.set_align(1);
  // The second argument names the end: 1 is the ceiling, 2 the foot. Once both normals point to
  // +z, a foot at z = -4 lies behind the ceiling while the ceiling lies in front of the foot. So
  // the two signs have to differ, and equal ones would contradict the alignment of 1.
  distance.set_halfspace(-1, 1);
  distance.set_halfspace(1, 2);
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(foot->at.z, -4, 1e-6);
  EXPECT_NEAR(foot->along.z, 1, 1e-6);
}

TEST(directions, of_a_contact_may_be_changed_after_a_solve) {
  host cad;
  object *table = cad.body(), *roller = cad.body();
  cad.fix(table);
  object *top = cad.plane(table, {0, 0, 0}, {0, 0, 1}),
         *round = cad.cylinder(roller, {0, 0, 2}, {1, 0, 0}, 2);
  eng_d& contact = *cad.constrain(ZYR_CODE_TANGENCY, round, top)->dimension;
  EXPECT_TRUE(cad.solve());
  for (const int orientation : {ZYR_ORIENTATION_ALIGNED, ZYR_ORIENTATION_ANTI_ALIGNED}) {
    contact.set_orientation(orientation);
    EXPECT_TRUE(cad.solve());
    // The axis stays a radius of 2 away from the table either way. The constant serves as a sign,
    // so this line relies on its being 1 or -1.
    EXPECT_NEAR(round->at.z, -2 * orientation, 1e-6);
  }
}

// Tells whether two directions are parallel, opposite or at right angles. The absolute cosine is
// then 1 or 0, and the smaller of cosine and 1 - cosine vanishes; at 45 degrees it is 0.293. Near
// a right angle the bound means 1e-6 radians, but near parallel the cosine is flat, and about
// 1.4e-3 radians still pass.
bool are_straight(const object& a, const object& b) {
  const double cosine = std::abs(dot(a.along, b.along));
  return std::min(cosine, 1 - cosine) < 1e-6;
}

// The same assembly is drawn upright and oblique, and has to be solved alike.
struct rotated_host : host {
  explicit rotated_host(const motion& by) : drawn(by) {}
  // Hides the function of the base class. Lines, cylinders and other features aren't covered and
  // would keep their upright coordinates, so a test that needs them must transform them itself.
  // Points take the whole motion, normals its rotation alone.
  object* plane(object* of, const vec& at, const vec& normal) {
    return host::plane(of, drawn(at), drawn.turn(normal));
  }
  const motion drawn;
};
const motion upright, oblique = motion::rotation({}, {1, 2, -0.7}, 0.8);

// A shelf at the wall shows along which axes a room lies that was drawn oblique.
TEST(directions, of_a_mate_may_change_without_twisting_a_box) {
  for (const motion& drawn : {upright, motion::rotation({}, {0, 0, 1}, 0.5), oblique}) {
    rotated_host cad(drawn);
    object *room = cad.body(), *shelf = cad.body(), *box = cad.body();
    object *floor = cad.plane(room, {0, 0, 0}, {0, 0, 1}), *wall = cad.plane(room, {9, 0, 0}, {1, 0, 0}),
           *lid = cad.plane(box, {3, 2, 5}, {0, 0, 1}), *side = cad.plane(box, {4, 2, 4}, {1, 0, 0});
    cad.fix(room);
    cad.coincide(wall, cad.plane(shelf, {8, 3, 4}, {1, 0, 0}));
    eng_d& mate = *cad.coincide(floor, lid)->dimension;
    EXPECT_TRUE(cad.solve());
    // The lid is drawn aligned with the floor. So -1 comes first and turns the box over, and 1 has
    // to bring it back.
    for (const int sense : {-1, 1}) {
      mate.set_align(sense);
      EXPECT_TRUE(cad.solve());
      EXPECT_NEAR(dot(lid->along, floor->along), sense, 1e-6);
      // A box that turned over about a slanting axis would satisfy the mate too, but its side
      // would end at an odd angle to the wall.
      EXPECT_TRUE(are_straight(*side, *wall));
    }
  }
}

// The floor is the first face that gets a mate. A wall of the room tells along which axes the room lies.
TEST(directions, of_a_box_that_turns_over_are_those_of_the_room) {
  constexpr vec x{1, 0, 0}, z{0, 0, 1};
  for (const motion& drawn : {upright, oblique}) {
    rotated_host cad(drawn);
    object *const room = cad.body(), *const box = cad.body();
    cad.fix(room);
    cad.plane(room, {9, 0, 0}, x);
    object* const floor = cad.plane(room, {}, z);
    object* const top = cad.plane(box, {3, 2, 5}, z);
    cad.coincide(floor, top)->dimension->set_align(-1);
    EXPECT_TRUE(cad.solve());
    // Half a turn about the x or y axis of the room takes x to x or -x, hence the absolute value.
    // About the diagonal between them it would take x to y, and the product would be 0.
    EXPECT_NEAR(std::abs(dot(top->moved.turn(drawn.turn(x)), drawn.turn(x))), 1, 1e-9);
  }
}

// Only one face of each box has a mate: the others show how the boxes lie. The second mate asks for a right
// angle between two faces that are parallel.
TEST(directions, of_boxes_end_in_the_same_place_however_the_assembly_stands) {
  for (const ZYR_code_cst code : {ZYR_CODE_COINCIDENCE, ZYR_CODE_PERPENDICULARITY}) {
    std::vector<vec> places;
    for (const motion& drawn : {upright, oblique}) {
      rotated_host cad(drawn);
      std::vector<object*> lids, sides;
      for (const double x : {0, 50}) {
        object* const box = cad.body();
        lids.push_back(cad.plane(box, {x, 7, 30}, {0, 0, 1}));
        sides.push_back(cad.plane(box, {x, 20, 10}, {0, 1, 0}));
      }
      cad.fix(lids[0]->owner);
      // The lids are parallel as drawn, so both constraints need a rotation: half a turn for the
      // coincidence with alignment -1, a quarter for the perpendicularity.
      constraint* const mate = cad.constrain(code, lids[0], lids[1]);
      if (code == ZYR_CODE_COINCIDENCE) mate->dimension->set_align(-1);
      EXPECT_TRUE(cad.solve());
      EXPECT_TRUE(are_straight(*sides[0], *sides[1]));
      const vec offset = sides[1]->at - sides[0]->at;
      // The normals belong to the box that is fixed and turn with the drawing, so both drawings
      // should give the same numbers. The length covers the third direction but leaves its sign
      // open.
      places.push_back({dot(offset, lids[0]->along), dot(offset, sides[0]->along), length(offset)});
    }
    EXPECT_LT(length(places[0] - places[1]), 1e-6);
  }
}

// A cover lies on a housing, and a bolt on the cover. Both were drawn a few degrees off.
TEST(directions, of_a_cover_with_a_bolt_dont_depend_on_how_the_assembly_stands) {
  constexpr vec z{0, 0, 1};
  std::vector<vec> places;
  for (const motion& drawn : {upright, oblique}) {
    host cad;
    setMODE_SOLVE(1);
    object *const housing = cad.body(), *const cover = cad.body(), *const bolt = cad.body();
    // The drawn motion stands leftmost and is applied last. So the shifts and the errors of 0.074
    // and 0.01 radians are made in the axes of the assembly and turn with it. In the reverse
    // order, the two drawings would be different assemblies.
    const motion cover_off = drawn * motion::translation({-2.6, -2.5, -0.4}) *
                             motion::rotation({3, 1, 12}, {-0.51, -0.55, 0.18}, -0.074),
                 bolt_off = drawn * motion::translation({-1, 3, 3}) *
                            motion::rotation({50, -17, 17}, {0.14, 0.73, 0.08}, -0.01);
    const auto plane = [&cad](object* part, const motion& off, const vec& at, const vec& normal) {
      return cad.plane(part, off(at), off.turn(normal));
    };
    plane(housing, drawn, {90, 0, 0}, {1, 0, 0});
    cad.coincide(plane(housing, drawn, {7, 5, 12}, z), plane(cover, cover_off, {3, 0, 12}, -z));
    cad.coincide(cad.line(housing, drawn({50, -17, 12}), drawn.turn(z)),
                 cad.line(bolt, bolt_off({50, -17, 17}), bolt_off.turn(z)));
    cad.coincide(plane(cover, cover_off, {55, -15, 17}, z), plane(bolt, bolt_off, {51, -17, 17}, -z));
    EXPECT_TRUE(cad.solve());
    // The housing isn't fixed and may have moved too. So the corner is measured from where the
    // origin of the housing went, and below along the axes of the housing after the solve.
    const vec corner = cover->moved(cover_off({60, 40, 17})) - housing->moved(drawn({}));
    places.push_back({dot(corner, housing->moved.turn(drawn.turn({1, 0, 0}))),
                      dot(corner, housing->moved.turn(drawn.turn({0, 1, 0}))),
                      dot(corner, housing->moved.turn(drawn.turn(z)))});
  }
  EXPECT_LT(length(places[0] - places[1]), 1e-6);
}

// Two faces at right angles to each other get a distance, and so do two others. None of the boxes is fixed,
// and two more are already at right angles to the first.
TEST(directions, of_boxes_with_two_distances_dont_depend_on_how_the_assembly_stands) {
  constexpr double right_angle = 0.5 * std::numbers::pi;
  std::vector<vec> places;
  for (const motion& drawn : {upright, oblique}) {
    rotated_host cad(drawn);
    object *const a = cad.body(), *const b = cad.body();
    object *a1 = cad.plane(a, {50, 30, 70}, {-1, 0, 0}), *a2 = cad.plane(a, {60, 0, 70}, {0, -1, 0}),
           *b1 = cad.plane(b, {95, 60, 210}, {0, -1, 0}), *b2 = cad.plane(b, {95, 95, 240}, {0, 0, 1});
    eng_d& first = *cad.distance(a1, b1, 200)->dimension;
    first.set_align(-1);
    first.set_halfspace(-1, 1);
    cad.distance(a2, b2, 60)->dimension->set_halfspace(-1, 1);
    cad.angle(a1, cad.plane(cad.body(), {80, 330, 265}, {0, 1, 0}), right_angle);
    cad.angle(a2, cad.plane(cad.body(), {15, 90, 10}, {0, 0, 1}), right_angle);
    EXPECT_TRUE(cad.solve());
    // The place of b has a meaning only relative to a. The faces a1 and a2 are perpendicular and
    // belong to one rigid box, so their normals and the cross product form a frame that moves
    // along with it.
    const vec offset = b1->at - a1->at;
    places.push_back(
        {dot(offset, a1->along), dot(offset, a2->along), dot(offset, cross(a1->along, a2->along))});
  }
  EXPECT_LT(length(places[0] - places[1]), 1e-6);
}

// The faces of a box turn by right angles for three mates. Only the second one has a sense. So two places are
// equally near, and rounding errors mustn't choose between them.
TEST(directions, of_a_box_that_may_turn_either_way_dont_depend_on_how_the_assembly_stands) {
  std::vector<vec> senses;
  for (int i = 0; i < 12; ++i) {
    // The drawings go from 0 to 5.5 radians, nearly once round. The first is upright, and its
    // senses are the reference for the others.
    const motion drawn = motion::rotation({}, {1, 2, -0.7}, 0.5 * i);
    rotated_host cad(drawn);
    object *const table = cad.body(), *const box = cad.body();
    object *a1 = cad.plane(table, {0, 20, 10}, {1, 0, 0}), *b1 = cad.plane(box, {200, 150, 90}, {0, 1, 0}),
           *a2 = cad.plane(table, {30, 0, 10}, {0, 1, 0}), *b2 = cad.plane(box, {180, 170, 90}, {0, 0, 1}),
           *a3 = cad.plane(table, {30, 20, 0}, {0, 0, 1}), *b3 = cad.plane(box, {180, 150, 110}, {1, 0, 0});
    cad.fix(table);
    cad.distance(a1, b1, 250);
    cad.coincide(a2, b2)->dimension->set_align(-1);
    cad.coincide(a3, b3);
    EXPECT_TRUE(cad.solve());
    // The box can't be mirrored. With the second sense at -1, the other two have to be opposite,
    // which leaves (1, -1, -1) and (-1, -1, 1). These are 2.83 apart, so a different choice in one
    // drawing can't be missed.
    senses.push_back({dot(a1->along, b1->along), dot(a2->along, b2->along), dot(a3->along, b3->along)});
    EXPECT_LT(length(senses.back() - senses.front()), 1e-6);
  }
}

// Boxes that are mated in a loop, drawn far from each other. Some have to turn over or by a right angle.
TEST(directions, of_boxes_in_a_loop_dont_depend_on_how_the_assembly_stands) {
  struct face {
    std::size_t box;
    vec at, normal;
  };
  // Each row mates a face of one box with a face of another, and a distance of 0 stands for a
  // coincidence. Boxes 1, 2 and 3 are mated pairwise, which closes the loop. The last two rows
  // agree because box 3 is 65 + 5 = 70 thick: its two faces lie 140 and 70 from the same face of
  // box 2.
  const std::tuple<face, face, double> mates[] = {
      {{0, {30, 15, 45}, {0, 0, 1}}, {1, {-116, -110, 174}, {1, 0, 0}}, 0},
      {{0, {25, 15, 25}, {-1, 0, 0}}, {1, {-136, -110, 159}, {0, 0, -1}}, 40},
      {{1, {-136, -90, 174}, {0, 1, 0}}, {2, {160, -88, -119}, {0, 1, 0}}, 5},
      {{1, {-136, -110, 159}, {0, 0, -1}}, {2, {190, -103, -119}, {1, 0, 0}}, 0},
      {{1, {-116, -110, 174}, {1, 0, 0}}, {3, {146, 113, -5}, {0, 0, -1}}, 0},
      {{1, {-136, -110, 189}, {0, 0, 1}}, {3, {171, 113, 30}, {1, 0, 0}}, 0},
      {{2, {160, -103, -109}, {0, 0, 1}}, {3, {146, 113, -5}, {0, 0, -1}}, 140},
      {{2, {160, -103, -109}, {0, 0, 1}}, {3, {146, 113, 65}, {0, 0, 1}}, 70}};
  std::vector<vec> places;
  for (const motion& drawn : {upright, oblique}) {
    rotated_host cad(drawn);
    object* const boxes[] = {cad.body(), cad.body(), cad.body(), cad.body()};
    const auto plane = [&](const face& of) { return cad.plane(boxes[of.box], of.at, of.normal); };
    cad.fix(boxes[0]);
    std::vector<object*> planes;
    for (const auto& [a, b, apart] : mates) {
      planes.insert(planes.end(), {plane(a), plane(b)});
      apart == 0 ? cad.coincide(planes.end()[-2], planes.back())
                 : cad.distance(planes.end()[-2], planes.back(), apart);
    }
    EXPECT_TRUE(cad.solve());
    // The upright pass records the places and compares them with themselves. The oblique pass
    // compares with the same places after turning them, which is possible because box 0 is fixed.
    if (places.empty())
      for (const object* each : planes) places.push_back(each->at);
    for (std::size_t i = 0; i < planes.size(); ++i) EXPECT_LT(length(planes[i]->at - drawn(places[i])), 1e-4);
  }
}

TEST(directions, of_a_mate_may_change_after_the_assembly_was_put_on_a_slope) {
  host cad;
  object *ground = cad.body(), *room = cad.body(), *house = cad.body(room), *box = cad.body(room);
  object *floor = cad.plane(house, {0, 0, 0}, {0, 0, 1}), *wall = cad.plane(house, {9, 0, 0}, {1, 0, 0}),
         *lid = cad.plane(box, {3, 2, 5}, {0, 0, 1}), *side = cad.plane(box, {4, 2, 4}, {1, 0, 0});
  cad.fix(ground);
  // House and box lie within the room. This holds the house in the room, while the room as a whole
  // still has to tilt to reach the slope on the ground.
  cad.fix(house);
  eng_d& mate = *cad.coincide(floor, lid)->dimension;
  EXPECT_TRUE(cad.solve());
  cad.coincide(cad.plane(ground, {0, 0, 50}, {0.3, 0.5, 1}), floor);
  EXPECT_TRUE(cad.solve());
  mate.set_align(-1);
  EXPECT_TRUE(cad.solve());
  EXPECT_TRUE(are_straight(*side, *wall));
}

// Neither box is fixed. Two faces are perpendicular when they get a distance, but for a rounding error
// towards the other alignment.
TEST(directions, of_a_distance_between_perpendicular_planes_are_as_specified) {
  for (const int sense : {1, -1}) {
    host cad;
    object *below = cad.body(), *above = cad.body();
    object* lid = cad.plane(below, {25, 25, 50}, {0, 0, 1});
    cad.coincide(cad.plane(above, {125, 50, 80}, {0, 0, -1}), lid);
    EXPECT_TRUE(cad.solve());
    // The cosine between the two normals starts at -sense * 1e-9. For a sense of 1 it is a trifle
    // negative and has to become 1, so going by the nearer alignment would end at -1.
    object* turned = cad.plane(above, {125, 25, 75}, {-sense * 1e-9, -1, 0});
    object* side = cad.plane(below, {50, 25, 25}, {1, 0, 0});
    cad.distance(turned, side, 30)->dimension->set_align(sense);
    EXPECT_TRUE(cad.solve());
    EXPECT_NEAR(dot(turned->along, side->along), sense, 1e-6);
    EXPECT_NEAR(lid->along.z, 1, 1e-6);
  }
}

// The shelf has its height above the floor and below the lamp. If it turned over with the lamp, it would be
// below the floor.
TEST(directions, of_a_mate_may_change_beside_a_body_that_stays) {
  host cad;
  object *room = cad.body(), *lamp = cad.body(), *shelf = cad.body();
  cad.fix(room);
  object *floor = cad.plane(room, {0, 0, 0}, {0, 0, 1}), *wall = cad.plane(room, {9, 0, 0}, {1, 0, 0});
  object *shade = cad.plane(lamp, {1, 2, 12}, {0, 0, 1}), *board = cad.plane(shelf, {4, 5, 3}, {0, 0, 1});
  // The heights agree as drawn: 3 from floor to board and 9 from board to shade make 12.
  eng_d& height = *cad.distance(shade, floor, 12)->dimension;
  cad.distance(board, shade, 9);
  cad.distance(board, floor, 3);
  // Ties the heading of the shelf to the wall, since the distances alone would let it rotate about
  // the vertical.
  cad.constrain(ZYR_CODE_PERPENDICULARITY, cad.plane(shelf, {4, 5, 3}, {0, 1, 0}), wall);
  EXPECT_TRUE(cad.solve());
  height.set_align(-1);
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(shade->along.z, -1, 1e-6);
  EXPECT_NEAR(board->at.z, 3, 1e-6);
}

// The host specifies only the half space of the plane. The order of the ends doesn't matter.
TEST(directions, of_a_sphere_follow_from_its_plane) {
  for (const bool is_first : {true, false}) {
    host cad;
    EngineHalfSpace([](void*, void* element) {
      return static_cast<object*>(element)->kind == ZYR_PLANE ? ZYR_BEHIND : ZYR_HALF_SPACE_NOT_SPECIFIED;
    });
    EngineDimOrientation([](void*) { return ZYR_ORIENTATION_ALIGNED; });
    object *plane = cad.plane(cad.body(), {0, 0, 0}, {0, 0, 1}), *ball = cad.sphere(cad.body(), {1, 2, 3}, 1);
    cad.fix(plane->owner);
    const auto [a, b] = is_first ? std::pair(plane, ball) : std::pair(ball, plane);
    cad.distance(a, b, 4);
    EXPECT_TRUE(cad.solve());
    // Behind the plane is below z = 0. The distance runs to the surface of the ball, so its centre
    // lies at -(4 + 1).
    EXPECT_NEAR(ball->at.z, -5, 1e-6);
  }
}

// The host doesn't specify on which side of a shaft a plane lies.
TEST(directions, keep_a_plane_outside_of_a_shaft) {
  for (const bool is_shaft_first : {true, false}) {
    host cad;
    object* const shaft = cad.cylinder(cad.body(), {}, {0, 0, 1}, 10);
    object* const face = cad.plane(cad.body(), {12, 0, 0}, {1, 0, 0});
    cad.fix(shaft->owner);
    const auto [a, b] = is_shaft_first ? std::pair(shaft, face) : std::pair(face, shaft);
    constraint* const gap = cad.constrain(ZYR_CODE_DISTANCE, a, b);
    // Made without a value, the constraint measures the gap as drawn: 12 - 10 = 2.
    EXPECT_NEAR(gap->dimension->value(), 2, 1e-9);
    gap->dimension->value(gap->value = 3);
    EXPECT_TRUE(cad.solve());
    // The shaft ends at 10, and 3 are added. Inside the shaft the plane would be at 7, on the far
    // side at -13.
    EXPECT_NEAR(face->at.x, 13, 1e-6);
  }
}

TEST(directions, of_an_angle_are_measured_about_its_hinge) {
  host cad;
  object *frame = cad.body(), *door = cad.body();
  object* axle = cad.line(frame, {0, 0, 0}, {0, 0, 1});
  object* wall = cad.plane(frame, {0, 0, 0}, {1, 0, 0});
  object* leaf = cad.plane(door, {1, 1, 1}, {1, 0.2, 0});
  cad.fix(frame);
  cad.coincide(axle, cad.line(door, {1, 1, 1}, {0, 0, 1}));
  constraint* const opening = cad.constrain(ZYR_CODE_ANGLE, wall, leaf);
  opening->dimension->set_hinge(static_cast<eng_ln*>(axle->element.get()));
  for (const double angle : {2.0, 4.0, -0.7}) {
    opening->dimension->value(angle);
    // The dimension takes the signed angle, but this value is the plain angle between the normals,
    // from 0 to pi. For 4.0 it is 2 pi - 4.0 = 2.283.
    opening->value = std::abs(std::remainder(angle, 2 * std::numbers::pi));
    EXPECT_TRUE(cad.solve());
    // For 4.0, atan2 returns -2.283. The outer remainder removes the full turn from the
    // difference.
    EXPECT_NEAR(std::remainder(std::atan2(leaf->along.y, leaf->along.x) - angle, 2 * std::numbers::pi), 0,
                1e-6);
  }
  object* downwards = cad.line(frame, {0, 0, 0}, {0, 0, -1});
  // The dimension still holds -0.7 from the last pass. About the opposite axis the same value
  // opens to the other side, hence 0.7 below.
  opening->dimension->set_hinge(static_cast<eng_ln*>(downwards->element.get()));
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(std::atan2(leaf->along.y, leaf->along.x), 0.7, 1e-6);
}

// The door leans, and was drawn open to the opposite side.
TEST(directions, of_an_angle_are_right_before_the_hinge_is_constrained) {
  host cad;
  object *frame = cad.body(), *door = cad.body(), *handle = cad.body();
  object* axle = cad.line(frame, {0, 0, 0}, {0, 0, 1});
  object* wall = cad.plane(frame, {0, 0, 0}, {1, 0, 0});
  object* leaf = cad.plane(door, {1, 1, 1}, {0.5, -0.8, -0.2});
  cad.fix(frame);
  cad.coincide(cad.point(handle, {4, 0, 0}), cad.point(door, {1, 1, 1}));
  EXPECT_TRUE(cad.solve());
  // The axle belongs to the frame, and no constraint ties the door to it yet. It still has to give
  // the angle its axis and sense: the leaf starts at a heading of about -1.01 and has to end at
  // 0.3.
  cad.angle(wall, leaf, 0.3)->dimension->set_hinge(static_cast<eng_ln*>(axle->element.get()));
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(std::atan2(leaf->along.y, leaf->along.x), 0.3, 1e-6);
}

// The alignment of its mates isn't given. From where it was, the box would be nearer upside down.
TEST(directions, of_a_box_stay_when_its_arm_turns_by_more_than_a_right_angle) {
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  host cad;
  object *const frame = cad.body(), *const arm = cad.body(), *const box = cad.body();
  cad.fix(frame);
  cad.coincide(cad.line(frame, {}, y), cad.line(arm, {}, y));
  cad.coincide(cad.plane(frame, {}, y), cad.plane(arm, {}, y));
  // The normal of the arm is x rotated about y by 60 degrees, or 1.047 radians, so the first solve
  // turns it just a little, to 1.
  constraint* const opening = cad.angle(cad.plane(frame, {}, x), cad.plane(arm, {}, {0.5, 0, -0.8660254}), 1);
  object *const top = cad.plane(arm, {5, 0, 1}, z), *const bottom = cad.plane(box, {5, 0, 1}, -z);
  cad.coincide(top, bottom);
  for (const double bolt : {0.0, 3.0})
    cad.coincide(cad.line(arm, {5, bolt, 0}, z), cad.line(box, {5, bolt, 0}, z));
  EXPECT_TRUE(cad.solve());
  opening->dimension->value(opening->value = 3);
  EXPECT_TRUE(cad.solve());
  // From 1.047 to 3 the arm turns by 1.953, more than the 1.571 of a right angle, so z becomes cos
  // 1.953, about -0.37. The box has to stay face to face with the arm instead of flipping to the
  // alignment nearer its old direction.
  EXPECT_LT(top->along.z, 0);
  EXPECT_LT(length(top->along + bottom->along), 1e-6);
}

}  // namespace
