/*
 * Builds small drawings of points, lines and circles, has a constraint solver place them, and
 * checks which of several valid solutions it picks. A typical test draws shapes near or at a
 * solution, adds constraints and calls evaluate; it then changes a value or adds a constraint and
 * calls re_evaluate, which has to go on from the solved state. Positions, directions and radii are
 * read back through the same geometry pointers, so anything needed from before a solve must be
 * copied first. Each drawing has its own application object, so drawings share only constants and
 * helper functions. Being satisfied is often not enough: further checks rule out mirrored,
 * collapsed or needlessly displaced results that obey the same constraints.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "application/application.h"

// Points, lines and circles in one plane.

namespace {

using in_memory::dimension, in_memory::geometry;
using std::numbers::pi;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
// The angle is in radians from x towards y, and the result has length 1, so a multiple of it is a
// point at that distance from the origin.
vec direction_at(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

// Adds a fixed frame to the application: the plane z = 0, the origin and the x axis. Shapes made
// directly with point, line or circle are not bound to the plane; they have to pass through draw.
struct sketch : application {
  geometry *paper = fixed(plane({}, z)), *origin = fixed(point({})), *base = fixed(line({}, x));

  geometry* draw(geometry* drawn) { return coincident(drawn, paper), drawn; }
  geometry* point_at(double at_x, double at_y) { return draw(point({at_x, at_y, 0})); }
  // The direction is the difference of the two positions, so the points must be apart when this is
  // called. Both coincidences are needed to make the line follow its points later; the initial
  // values alone bind nothing.
  geometry* line_through(geometry* from, geometry* to) {
    geometry* drawn = draw(line(from->at, to->at - from->at));
    return coincident(from, drawn), coincident(to, drawn), drawn;
  }
  // Only the distance to the first end sets the starting radius. The other end should be drawn
  // equally far from the centre, or the solver has to move something at once. The radius itself
  // stays free until a caller gives it a dimension.
  geometry* arc(geometry* centre, geometry* from, geometry* to) {
    geometry* drawn = draw(circle(centre->at, z, length(from->at - centre->at)));
    return concentric(centre, drawn), coincident(from, drawn), coincident(to, drawn), drawn;
  }
  // Other dimensions may be assigned before this call; they then take effect in the same solve, as
  // in the flange test.
  void re_evaluate_with(dimension* changed, double value) {
    changed->value = value;
    re_evaluate();
    EXPECT_TRUE(satisfied()) << value;
  }
};

// The centre (12, 16) is 20 from the origin, so the drawing is a solution from the start.
// Afterwards the centre has to be one radius from the origin and 36 from a fixed point.
TEST(sketches, lead_a_circle_through_its_point_at_every_radius) {
  for (const double radius : {15, 25, 50}) {
    sketch drawing;
    geometry* round = drawing.draw(drawing.circle({12, 16, 0}, z, 20));
    dimension* size = drawing.radius(round, 20);
    drawing.coincident(drawing.origin, round);
    drawing.evaluate();
    EXPECT_EQ(drawing.status(round), HXL3_G_UNDER_DEFINED);  // it can roll about the origin
    // 36 is the distance from the centre, 16 + 20, not from the rim. The fixed point is about 23.3
    // from the origin, so a centre exists for radii from about 12.7 to 59.3, which covers all
    // three that are tried.
    drawing.distance(round, drawing.fixed(drawing.point({12, -20, 0})), 36);
    drawing.evaluate();
    EXPECT_EQ(drawing.status(round), HXL3_G_WELL_DEFINED);
    drawing.re_evaluate_with(size, radius);
  }
}

// Across the line the end of an arc is held well, but along it only by touching.
double kink(const geometry* line, const geometry* arc, const geometry* end) {
  // This is the cosine of the angle between line and radius, times the length of the line's
  // direction: zero when they are perpendicular. It shows errors that a distance hides: with
  // radius 10, an end that is 0.001 off along the line gives 1e-4 here, while its distance from
  // the circle is wrong by only about 5e-8.
  return std::abs(dot(line->along, unit(end->at - arc->at)));
}

TEST(sketches, let_arcs_go_on_from_lines_without_a_kink) {
  for (const bool are_sides_fixed : {false, true})
    for (const double off : {0.3, 0.001}) {
      sketch plate;
      // With off at zero, the sides y = 0 and x = 50 would touch a circle of radius 10 about (40,
      // 10) at (40, 0) and (50, 10). Each part is shifted differently, so no constraint between
      // them holds at first.
      geometry *lower = plate.draw(plate.line({20, 0, 0}, x)),
               *right = plate.draw(plate.line({50, 40, 0}, y));
      geometry *from = plate.point_at(40 - off, off), *to = plate.point_at(50 + off, 10 - 2 * off);
      geometry* corner = plate.draw(plate.circle({40 + off, 10, 0}, z, 10 - off));
      for (const auto& [side, end] : {std::pair{lower, from}, {right, to}}) {
        // With fixed sides, only the ends and the corner can make up for the errors. No radius is
        // given, so many corners would fit, and the test checks the touching but no position.
        if (are_sides_fixed) plate.fixed(side);
        for (geometry* each : {side, corner}) plate.coincident(end, each);
        plate.tangent(side, corner);
      }
      plate.evaluate();
      EXPECT_TRUE(plate.satisfied());
      EXPECT_LT(kink(lower, corner, from), 1e-10) << are_sides_fixed << off;
      EXPECT_LT(kink(right, corner, to), 1e-10) << are_sides_fixed << off;
    }
}

TEST(sketches, touch_at_a_known_point_without_a_kink) {
  for (const bool is_line_known : {false, true}) {
    sketch drawing;
    geometry* end = drawing.fixed(drawing.point_at(6, 8));
    // (-8, 6) is perpendicular to (6, 8), and (6, 8) is 10 from the origin, so line and circle
    // touch exactly at the end before one of them is shifted.
    geometry* line = drawing.draw(drawing.line(end->at, {-8, 6, 0}));
    geometry* arc = drawing.draw(drawing.circle({}, z, 10));
    drawing.fixed(is_line_known ? line : arc);
    geometry* moved = is_line_known ? arc : line;
    // Only the shape that isn't fixed is displaced. The solver has to bring it back to the known
    // point and make it touch there.
    moved->at = moved->at + vec{0.2, -0.1, 0};
    drawing.coincident(end, moved);
    drawing.tangent(line, arc);
    drawing.evaluate();
    EXPECT_TRUE(drawing.satisfied());
    EXPECT_LT(kink(line, arc, end), 1e-10) << is_line_known;
  }
}

// The line is nearly parallel to the base. Sliding along it, the end would go 70 to get there.
TEST(sketches, turn_a_line_with_its_tangent_arc_so_that_its_end_stays_close) {
  sketch drawing;
  geometry *start = drawing.point_at(10, 2), *end = drawing.point_at(40, 1.4),
           *line = drawing.line_through(start, end);
  // The centre lies 10 to the left of the line, square to it at the start, so the arc already
  // touches the line there. When the line turns, the arc has to swing about the start with it.
  geometry* arc = drawing.draw(drawing.circle(start->at + 10 * cross(z, unit(line->along)), z, 10));
  drawing.radius(arc, 10);
  drawing.coincident(start, arc);
  drawing.tangent(line, arc);
  drawing.evaluate();
  // This is copied after the first solve, so that only the move caused by the next constraint is
  // measured. The end is 1.4 above the base; turning the line about its start needs a move of
  // about that size, which the limit of 2 allows.
  const vec before = end->at;
  drawing.coincident(end, drawing.base);
  drawing.re_evaluate();
  EXPECT_TRUE(drawing.satisfied());
  EXPECT_LT(length(end->at - before), 2);
}

TEST(sketches, tell_that_a_point_can_go_round_its_circle) {
  sketch drawing;
  // The bead is drawn exactly on the circle, as 3, 4 and 5 form a right triangle. Its constraint
  // is satisfied without a move, and the status still has to report the freedom along the circle.
  geometry *round = drawing.draw(drawing.circle({}, z, 5)), *bead = drawing.point_at(3, 4);
  drawing.fixed(round);
  drawing.coincident(bead, round);
  drawing.evaluate();
  EXPECT_EQ(drawing.status(bead), HXL3_G_UNDER_DEFINED);
}

// Both distances alone would turn it.
TEST(sketches, leave_out_a_distance_that_a_parallel_line_cannot_keep) {
  sketch drawing;
  geometry* line = drawing.draw(drawing.line({0, 30, 0}, unit({2, 1, 0})));
  drawing.parallel(line, drawing.fixed(drawing.draw(drawing.line({}, line->along))));
  drawing.distance(drawing.origin, line, 30 * line->along.x);
  drawing.evaluate();
  // Direction and distance from the origin already determine the line y = 30 + x / 2. The point
  // (50, 0) is about 49.2 from it, so 60 contradicts them.
  dimension* wrong = drawing.distance(drawing.fixed(drawing.point_at(50, 0)), line, 60);
  drawing.evaluate();
  EXPECT_FALSE(drawing.satisfied(wrong));
  EXPECT_EQ(drawing.status(wrong), HXL3_D_OVER_DEFINED);
  // The refused distance must not have displaced the line on the way to being rejected.
  EXPECT_EQ(line->n_moves, 0);
}

// Only the radius of one end is given. The other one could change for whatever does.
TEST(sketches, shift_a_slot_before_its_free_end_grows) {
  for (const bool is_moved : {false, true})
    for (const double change : {-9, -2, 1, 3, 10}) {
      sketch plate;
      geometry *a = plate.point_at(20, 20), *b = plate.point_at(70, 20), *c = plate.point_at(70, 40),
               *d = plate.point_at(20, 40), *left = plate.point_at(20, 30), *right = plate.point_at(70, 30);
      // Nothing makes the upper side parallel to the lower one. If the free end changed its
      // radius, the slot could become a wedge that still satisfies every constraint, so the radius
      // has to be checked separately.
      geometry *lower = plate.line_through(a, b), *upper = plate.line_through(c, d),
               *end = plate.arc(right, b, c), *free_end = plate.arc(left, d, a);
      for (geometry* arc : {end, free_end})
        for (geometry* side : {lower, upper}) plate.tangent(arc, side);
      plate.parallel(lower, plate.base);
      plate.radius(end, 10);
      plate.distance(left, plate.fixed(plate.line({}, y)), 20);
      // From here on, length names this dimension and hides the vector function in the rest of the
      // loop body.
      dimension *length = plate.distance(left, right, 50), *height = plate.distance(lower, plate.base, 20);
      plate.evaluate();
      is_moved ? plate.re_evaluate_with(height, 20 + change) : plate.re_evaluate_with(length, 50 + change);
      EXPECT_NEAR(free_end->radius, 10, 1e-6) << change;
    }
}

// If the two circles fell together, they would have equal radii and touch the same two lines, so
// every constraint would hold. They are drawn 13 apart and have to stay more than 10 apart.
TEST(sketches, keep_the_ends_of_a_slot_apart_when_their_radii_become_equal) {
  for (const double radius : {3.0, 4.0, 4.3, 4.6}) {
    sketch plate;
    geometry *left = plate.draw(plate.circle({25, 10, 0}, z, radius)),
             *right = plate.draw(plate.circle({38, 10, 0}, z, 4.7));
    for (const double side : {-radius, radius}) {
      geometry* line = plate.draw(plate.line({25, 10 + side, 0}, x));
      for (geometry* end : {left, right}) {
        plate.tangent(line, end);
        // Solving after each tangent makes every step start from the previous result. The sides
        // fit the left circle exactly, so the right one, with radius 4.7, is what brings in the
        // errors.
        plate.re_evaluate();
      }
    }
    plate.equal_radius(left, right);
    plate.re_evaluate();
    EXPECT_TRUE(plate.satisfied());
    EXPECT_GT(length(right->at - left->at), 10) << radius;
  }
}

// The corner only has to go a little sideways. Along its side, it would pass the next corner.
TEST(sketches, keep_the_order_of_the_corners) {
  sketch profile;
  geometry *up = profile.fixed(profile.line({}, y)), *low = profile.point_at(19.3, 19),
           *high = profile.point_at(15.5, 25);
  profile.line_through(low, high);
  geometry* top = profile.draw(profile.line(high->at, -x));
  profile.coincident(high, top);
  profile.parallel(top, profile.base);
  profile.distance(low, up, 19.3);
  profile.distance(low, profile.base, 19);
  profile.evaluate();
  // The upper corner has to go from x = 15.5 to 19.7. Sliding along its side, which reaches the
  // lower corner at x = 19.3, it would end up at about y = 18.4, below that corner.
  profile.distance(high, up, 19.7);
  profile.re_evaluate();
  EXPECT_TRUE(profile.satisfied());
  EXPECT_GT(high->at.y, low->at.y + 3);
}

// Alone, the second corner would pass the other end of its groove, or go through the side above.
TEST(sketches, take_the_neighbours_of_a_corner_along) {
  const struct {
    std::vector<vec> corners;
    vec from, to;  // a line at a distance, and the way of the corner
    std::size_t opposite;
  } cases[] = {
      {{{5, 5, 0}, {40, 6, 0}, {41, 20, 0}, {55, 21, 0}, {54, 5, 0}, {90, 6, 0}, {88, 70, 0}, {7, 71, 0}},
       y,
       {18, 0, 0},
       4},
      {{{5, 20, 0}, {55, 21, 0}, {104, 20, 0}, {105, 28, 0}, {4, 29, 0}}, x, {0, 11, 0}, 3}};
  for (const auto& drawn : cases) {
    sketch plate;
    std::vector<geometry*> corners;
    for (const vec& at : drawn.corners) corners.push_back(plate.point_at(at.x, at.y));
    for (std::size_t i = 0; i < corners.size(); ++i)
      plate.line_through(corners[i], corners[(i + 1) % corners.size()]);
    plate.evaluate();
    const vec& to = drawn.to;
    // The fixed line runs through the origin square to the way, so the projection of the target is
    // its distance. In the first case, 40 + 18 gives 58, which is beyond the opposite corner at x
    // = 54; in the second, 21 + 11 gives 32, above the corner at y = 28.
    plate.distance(corners[1], plate.fixed(plate.line({}, drawn.from)), dot(corners[1]->at + to, unit(to)));
    plate.re_evaluate();
    EXPECT_TRUE(plate.satisfied());
    // A positive projection means that the opposite corner still lies ahead of the moved one, so
    // it was pushed along and not overtaken.
    EXPECT_GT(dot(corners[drawn.opposite]->at - corners[1]->at, unit(to)), 0);
  }
}

// The bottom moves by more than it is thick. Its inner face is only connected with it through the legs.
TEST(sketches, move_both_faces_of_a_thin_wall) {
  sketch channel;
  std::vector<geometry*> corners, sides;
  for (const vec& at : {vec{14, 22, 0},
                        {60, 22, 0},
                        {60, 160, 0},
                        {50, 160, 0},
                        {50, 27, 0},
                        {24, 27, 0},
                        {24, 158, 0},
                        {14, 158, 0}})
    corners.push_back(channel.point_at(at.x, at.y));
  for (std::size_t i = 0; i < corners.size(); ++i)
    sides.push_back(channel.line_through(corners[i], corners[(i + 1) % corners.size()]));
  channel.parallel(sides[0], channel.base);
  channel.evaluate();
  // Only one corner gets the distance; the parallel side has to take the other along. The bottom
  // rises from 22 to 30, past the inner face that was drawn at 27.
  channel.distance(corners[0], channel.base, 30);
  channel.re_evaluate();
  EXPECT_TRUE(channel.satisfied());
  EXPECT_GT(corners[4]->at.y, 31);
}

// Alone, the upper side would run over the hole, or the plate would go down through its base.
TEST(sketches, keep_a_hole_in_its_plate_and_the_plate_above_its_base) {
  sketch plate;
  std::vector<geometry*> corners, sides;
  for (const vec& at : {vec{10, 10, 0}, {80, 10, 0}, {80, 70, 0}, {10, 70, 0}})
    corners.push_back(plate.point_at(at.x, at.y));
  for (std::size_t i = 0; i < corners.size(); ++i)
    sides.push_back(plate.line_through(corners[i], corners[(i + 1) % corners.size()]));
  geometry* hole = plate.draw(plate.circle({45, 55, 0}, z, 5));
  plate.parallel(sides[0], plate.base);
  plate.parallel(sides[2], plate.base);
  plate.evaluate();
  // The upper side comes down from 70 to 40, but the hole reaches from 50 to 60. Shifting the
  // whole plate by 30 would put its lower side at -20, so the hole has to move and the plate has
  // to become lower as well.
  plate.distance(sides[2], plate.base, 40);
  plate.re_evaluate();
  EXPECT_TRUE(plate.satisfied());
  EXPECT_LT(hole->at.y + hole->radius, 40);
  EXPECT_GT(hole->at.y - hole->radius, corners[0]->at.y);
  EXPECT_GT(corners[0]->at.y, 0);
}

// The arc has no circle: its ends have the same distance from its centre. After a long way, the other side of
// the chord is nearer.
TEST(sketches, keep_the_centre_of_an_arc_on_its_side) {
  sketch drawing;
  geometry *up = drawing.fixed(drawing.line({}, y)), *centre = drawing.point_at(25, 25),
           *from = drawing.point_at(30, 25), *to = drawing.point_at(25, 30);
  for (geometry* end : {from, to}) {
    // The second point mirrors the end through (25, 25), so both lines are drawn through the
    // centre.
    drawing.line_through(end, drawing.point_at(50 - end->at.x, 50 - end->at.y));
    drawing.distance(centre, end, 5);
    // The distances shift both ends by 12 to the left and 8 down, to (18, 17) and (13, 22). Two
    // centres are 5 from both: (13, 17), on the drawn side of the chord, and (18, 22), which is
    // nearer to the drawn centre (25, 25).
    drawing.distance(end, up, end->at.x - 12);
    drawing.distance(end, drawing.base, end->at.y - 8);
  }
  drawing.evaluate();
  EXPECT_LT(length(centre->at - vec{13, 17, 0}), 1e-6);
  int count, number;
  // Asks for the other solution explicitly, so the next solve has to give the mirrored centre. The
  // two output numbers are required by the call but not used.
  HXL3_change_chirality(drawing.system(), drawing.node(centre), &count, &number);
  drawing.re_evaluate();
  EXPECT_LT(length(centre->at - vec{18, 22, 0}), 1e-6);
}

TEST(sketches, end_in_the_same_places_wherever_the_paper_lies) {
  // Solves one outline on a displaced plane. It uses a plain application because a sketch would
  // fix the paper at z = 0. Points go through the whole motion, but directions only through its
  // turn, since a shift must not change them.
  const auto corners_on = [](const motion& paper) {
    application app;
    geometry *plane = app.fixed(app.plane(paper({}), paper.turn(z))),
             *base = app.fixed(app.line(paper({}), paper.turn(x)));
    std::vector<geometry*> corners, sides;
    for (const vec& at : {vec{37, 3, 0}, {191, 6, 0}, {195, 60, 0}, {124, 55, 0}, {116, 58, 0}, {33, 51, 0}})
      app.coincident(corners.emplace_back(app.point(paper(at))), plane);
    for (std::size_t i = 0; i < corners.size(); ++i) {
      geometry *from = corners[i], *to = corners[(i + 1) % corners.size()];
      app.coincident(sides.emplace_back(app.line(from->at, unit(to->at - from->at))), plane);
      for (geometry* end : {from, to}) app.coincident(end, sides[i]);
    }
    app.evaluate();
    // Each parallel is solved before the next is added, so the result depends on this sequence. It
    // has to be the same on every paper for the corners to be comparable.
    for (const int side : {2, 4, 0}) app.parallel(sides[side], base), app.re_evaluate();
    app.distance(corners[3], base, 70);
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    std::vector<vec> found;
    for (const geometry* corner : corners) {
      // Undoes the motion: taking off the shift and projecting on the turned axes gives
      // coordinates in the paper, which can be compared with those of the paper that wasn't moved.
      const vec offset = corner->at - paper.shift;
      found.push_back({dot(offset, paper.turn(x)), dot(offset, paper.turn(y)), 0});
    }
    return found;
  };
  const std::vector<vec> expected = corners_on({});
  // The first motion turns the drawing within its plane; the second tilts the plane itself, so all
  // three coordinates are involved.
  for (const motion& paper : {motion::rotation({}, z, 0.7), motion::rotation({50, 20, 0}, {1, 2, 3}, 1.1)}) {
    const std::vector<vec> found = corners_on(paper);
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_LT(length(found[i] - expected[i]), 1e-3) << i;
  }
}

// If both corners of the bottom fell together, it would be parallel to anything.
TEST(sketches, keep_the_corners_of_a_symmetric_groove_apart) {
  sketch groove;
  std::vector<geometry*> corners, sides;
  for (const vec& at : {vec{25, 41, 0}, {12, 41, 0}, {8, 15, 0}, {-8, 15, 0}, {-13, 41, 0}, {-26, 37, 0}})
    corners.push_back(groove.point_at(at.x, at.y));
  for (std::size_t i = 0; i < corners.size(); ++i)
    sides.push_back(groove.line_through(corners[i], corners[(i + 1) % corners.size()]));
  groove.symmetric(corners[2], corners[3], groove.fixed(groove.plane({}, x)));
  groove.evaluate();
  // Points mirrored at x = 0 have the same height, so the bottom stays horizontal while its
  // corners are apart. The slanting side, which drops 4 over 13, has to turn instead.
  groove.parallel(sides[4], sides[2]);
  groove.re_evaluate();
  EXPECT_TRUE(groove.satisfied());
  EXPECT_GT(length(corners[2]->at - corners[3]->at), 10);
}

TEST(sketches, move_one_corner_for_a_changed_length) {
  for (const double factor : {0.4, 0.6, 1.2, 1.5}) {
    sketch profile;
    std::vector<geometry*> corners;
    for (const vec& at : {vec{0, 0, 0}, {10, 0, 0}, {12, 9, 0}, {25, 14, 0}, {28, 30, 0}, {2, 26, 0}})
      corners.push_back(profile.point_at(at.x, at.y));
    for (std::size_t i = 0; i < corners.size(); ++i)
      profile.line_through(corners[i], corners[(i + 1) % corners.size()]);
    dimension* side = profile.distance(corners[3], corners[4], length(corners[3]->at - corners[4]->at));
    profile.evaluate();
    // The factor applies to the drawn length of about 16.3, as the product is computed before the
    // value is replaced; 0.4 gives about 6.5.
    profile.re_evaluate_with(side, factor * side->value);
    // Counts the corners that were not moved. Exactly five of the six have to stay, so the solver
    // may not spread the change over both ends of the side.
    EXPECT_EQ(std::ranges::count(corners, 0, &geometry::n_moves), 5) << factor;
  }
}

// With the shorter side, the corners only meet on the other side of the base. The way back is long.
TEST(sketches, return_when_a_value_is_changed_back) {
  sketch profile;
  geometry* up = profile.fixed(profile.line({}, y));
  std::vector<geometry*> corners, sides;
  for (const vec& at : {vec{96, 67, 0}, {73, 93.5, 0}, {39.5, 52.5, 0}, {61.5, 19, 0}})
    corners.push_back(profile.point_at(at.x, at.y));
  // The positions are copied because the solver changes those of the corners; the last check needs
  // the original ones.
  const std::vector<vec> drawn{corners[0]->at, corners[1]->at, corners[2]->at, corners[3]->at};
  std::vector<dimension*> lengths;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    geometry *from = corners[i], *to = corners[(i + 1) % corners.size()];
    sides.push_back(profile.line_through(from, to));
    lengths.push_back(profile.distance(from, to, length(to->at - from->at)));
  }
  profile.distance(corners[0], up, 96);
  profile.distance(corners[2], up, 39.5);
  profile.distance(corners[1], profile.base, 93.5);
  profile.angle(sides[1], sides[2], std::acos(dot(unit(sides[1]->along), unit(sides[2]->along))));
  profile.evaluate();
  const double before = lengths[3]->value;
  // The side was about 59.1 long. At 39.2, it and the first side reach 74.3 together, less than
  // the 75.4 between the second and the fourth corner as drawn, so the outline can't close in its
  // old shape.
  profile.re_evaluate_with(lengths[3], 39.2);
  EXPECT_GT(length(corners[0]->at - drawn[0]), 100);
  profile.re_evaluate_with(lengths[3], before);
  for (std::size_t i = 0; i < corners.size(); ++i) EXPECT_LT(length(corners[i]->at - drawn[i]), 1e-5) << i;
}

// The line slants. Extended to the left, it would pass below the middle of the base.
TEST(sketches, keep_a_line_on_the_side_on_which_it_was_drawn) {
  for (const bool is_base_first : {false, true}) {
    sketch drawing;
    geometry* line = drawing.line_through(drawing.point_at(60, 12), drawing.point_at(72, 17));
    // Both orders of the arguments are tried, since the side must not depend on which line is
    // named first.
    is_base_first ? drawing.distance(drawing.base, line, 17) : drawing.distance(line, drawing.base, 17);
    drawing.evaluate();
    EXPECT_NEAR(line->at.y, 17, 1e-6) << is_base_first;
  }
}

// The eye of a bar was drawn far off. Its fillet goes with it, and doesn't change to its other side.
TEST(sketches, keep_a_fillet_on_its_side_of_a_circle) {
  for (const double to : {13, 20, 28}) {
    sketch bar;
    geometry *eye = bar.draw(bar.circle({11.6, 11, 0}, z, 6.1)), *web = bar.draw(bar.line({18.8, 8.4, 0}, x)),
             *fillet = bar.draw(bar.circle({18.8, 5.3, 0}, z, 3.1));
    bar.tangent(fillet, eye);
    bar.tangent(web, fillet);
    bar.radius(fillet, 3.1);
    bar.radius(eye, 6.1);
    bar.parallel(web, bar.base);
    bar.distance(eye, web, 2.6);
    bar.distance(eye, bar.base, 11);
    // The eye moves from x = 11.6 to as far as 28, well past the fillet drawn at 18.8. The fillet
    // touches both eye and web about 7.2 to the right of the eye or equally far to the left; only
    // the right one is accepted.
    bar.distance(eye, bar.fixed(bar.line({}, y)), to);
    bar.evaluate();
    EXPECT_TRUE(bar.satisfied());
    EXPECT_GT(fillet->at.x, eye->at.x) << to;
  }
}

// The first point is on the line. A spacing of zero would be equal as well.
std::vector<geometry*> equally_spaced(sketch& drawing, int count, geometry* round, geometry* line) {
  // Puts points on the circle, starting in the direction of the line, and makes all their spacings
  // equal. The line should pass through the centre, or the first point isn't drawn on it. The
  // circle needs its radius and the line its direction before the call.
  std::vector<geometry*> points;
  std::vector<in_memory::variable*> steps;
  for (int i = 0; i < count; ++i) {
    const motion turn = motion::rotation(round->at, z, 2 * pi * i / count);
    points.push_back(drawing.draw(drawing.point(turn(round->at + round->radius * unit(line->along)))));
    drawing.coincident(points[i], round);
  }
  drawing.coincident(points[0], line);
  for (int i = 0; i < count; ++i) {
    geometry *from = points[i], *to = points[(i + 1) % count];
    // The spacing becomes a variable instead of a fixed number, so it can follow the radius. Four
    // points on a radius of 18 start about 25.5 apart.
    steps.push_back(drawing.value_of(drawing.distance(from, to, length(to->at - from->at))));
    // Each equation says that the first spacing minus this one is zero. For the first spacing
    // itself it would say nothing, so it is left out.
    if (i > 0) drawing.linear({{1, steps[0]}, {-1, steps[i]}});
  }
  return points;
}

TEST(sketches, take_the_holes_of_a_flange_along) {
  sketch drawing;
  geometry *arm = drawing.draw(drawing.line({}, direction_at(0.4))),
           *centre = drawing.draw(drawing.point(50 * arm->along)),
           *rim = drawing.draw(drawing.circle(centre->at, z, 18));
  drawing.coincident(drawing.origin, arm);
  drawing.coincident(centre, arm);
  drawing.concentric(centre, rim);
  dimension *turn = drawing.angle(arm, drawing.base, 0.4), *size = drawing.radius(rim, 18),
            *way = drawing.distance(centre, drawing.origin, 50);
  const std::vector<geometry*> holes = equally_spaced(drawing, 4, rim, arm);
  drawing.evaluate();
  struct {
    double turn, distance, radius;
  } const changes[] = {{0.4, 100, 18}, {0.4, 20, 30}, {0.4, 90, 10}, {0.9, 90, 10}, {0.7, 90, 10}};
  for (const auto& to : changes) {
    turn->value = to.turn, size->value = to.radius;
    drawing.re_evaluate_with(way, to.distance);
    const vec centre_at = to.distance * direction_at(to.turn);
    for (int i = 0; i < 4; ++i)
      EXPECT_LT(length(holes[i]->at - centre_at - to.radius * direction_at(to.turn + i * pi / 2)), 1e-6)
          << to.turn << ' ' << to.distance;
  }
}

// Without a construction plan, the end of the pipe would fold back.
TEST(sketches, turn_a_pipe_as_it_is_beside_equally_spaced_points) {
  for (const double change : {0.1, 0.7, 1.5}) {
    sketch drawing;
    geometry *start = drawing.draw(drawing.point(4 * direction_at(0.3))),
             *first = drawing.line_through(drawing.origin, start),
             *bend = drawing.draw(drawing.circle(start->at + direction_at(0.3 + pi / 2), z, 1)),
             *stop = drawing.draw(drawing.point(bend->at + direction_at(1.3 - pi / 2))),
             *end = drawing.draw(drawing.point(stop->at + 3 * direction_at(1.3))),
             *second = drawing.line_through(stop, end);
    drawing.coincident(start, bend), drawing.tangent(first, bend);
    drawing.coincident(stop, bend), drawing.tangent(second, bend);
    drawing.distance(start, drawing.origin, 4), drawing.distance(end, stop, 3), drawing.radius(bend, 1);
    // The bend is fixed relative to the first part, 1.3 - 0.3, so changing the angle to the base
    // has to turn the whole pipe rigidly about the origin. The expected end is computed that way.
    drawing.angle(second, first, 1);
    dimension* turn = drawing.angle(first, drawing.base, 0.3);
    equally_spaced(drawing, 3, drawing.fixed(drawing.draw(drawing.circle({-50, 0, 0}, z, 4))), drawing.base);
    drawing.evaluate();
    const vec expected = motion::rotation({}, z, change)(end->at);
    drawing.re_evaluate_with(turn, 0.3 + change);
    EXPECT_LT(length(end->at - expected), 1e-6) << change;
  }
}

TEST(sketches, keep_flat_triangles_on_their_side_when_their_base_turns) {
  for (const double change : {0.05, 0.2, -0.4, 0.8}) {
    sketch truss;
    geometry* base = truss.draw(truss.line({}, direction_at(0.5)));
    std::vector<geometry*> points{truss.origin};
    for (int i = 1; i < 14; ++i) {
      points.push_back(truss.draw(truss.point(motion::rotation({}, z, 0.5)({4.0 * i, i % 2 * 1.0, 0}))));
      // Each point is tied to the two before it, which leaves two mirrored places for it. The
      // triangles are 8 long and only 1 high, so these places are just 2 apart and easy to
      // confuse.
      for (int k = std::max(0, i - 2); k < i; ++k)
        truss.distance(points[i], points[k], length(points[i]->at - points[k]->at));
    }
    truss.coincident(truss.origin, base), truss.coincident(points[2], base);
    dimension* turn = truss.angle(base, truss.base, 0.5);
    truss.evaluate();
    const vec expected = motion::rotation({}, z, change)(points.back()->at);
    truss.re_evaluate_with(turn, 0.5 + change);
    EXPECT_LT(length(points.back()->at - expected), 1e-6) << change;
    truss.undo(HXL3_UNDO_TO_PREVIOUS);
    // No value is set after the undo, so the solver has to find the same result a second time.
    truss.re_evaluate();
    EXPECT_LT(length(points.back()->at - expected), 1e-6) << change << " again";
  }
}

// At once, the small discs would lie outside the large one before that has grown.
TEST(sketches, keep_their_shape_when_all_gets_larger_or_smaller) {
  for (const double scale : {0.1, 0.3, 3.0, 10.0}) {
    sketch plate;
    const auto disc = [&plate](geometry* centre, double radius) {
      geometry* round = plate.draw(plate.circle(centre->at, z, radius));
      return plate.concentric(centre, round), round;
    };
    geometry *first = plate.point_at(30, 0), *second = plate.point_at(-7, -24);
    // Both discs touch the rim from inside: 30 + 20 and 25 + 25 are 50. Their centres are about
    // 44.1 apart.
    geometry *rim = disc(plate.origin, 50), *discs[] = {disc(first, 20), disc(second, 25)};
    plate.coincident(first, plate.base);
    for (geometry* each : discs) plate.tangent(rim, each);
    std::vector<dimension*> sizes{plate.radius(rim, 50), plate.radius(discs[0], 20),
                                  plate.radius(discs[1], 25),
                                  plate.distance(first, second, length(first->at - second->at))};
    plate.evaluate();
    for (dimension* each : sizes) each->value *= scale;
    plate.re_evaluate();
    EXPECT_TRUE(plate.satisfied()) << scale;
    // Mirrored placements would satisfy the same distances. The signs of these two coordinates
    // show that neither disc changed sides.
    EXPECT_NEAR(first->at.x, 30 * scale, 1e-6);
    EXPECT_NEAR(second->at.y, -24 * scale, 1e-6);
  }
}

// The upper ones go farther than their tetrahedra are high.
TEST(a_tower_of_points, keeps_its_shape_when_it_grows) {
  for (const double scale : {0.2, 3.0, 10.0}) {
    application tower;
    std::vector<geometry*> points;
    std::vector<dimension*> lengths;
    for (int i = 0; i < 14; ++i)
      points.push_back(tower.point({10 * std::cos(2.2 * i) - 10, 10 * std::sin(2.2 * i), 8.0 * i}));
    const vec top = points.back()->at;
    // Each point is tied to up to three before it, which makes 36 distances. Together with the 6
    // conditions below, they match the 42 coordinates of the 14 points, but each new point could
    // still be mirrored through the plane of its three predecessors.
    for (int i = 0; i < 14; ++i)
      for (int k = std::max(0, i - 3); k < i; ++k)
        lengths.push_back(tower.distance(points[i], points[k], length(points[i]->at - points[k]->at)));
    const vec first = unit(points[1]->at), normal = unit(cross(points[1]->at, points[2]->at));
    // A fixed point, a line through it and a plane containing both stop the tower from shifting
    // and turning, so the top can be compared with its scaled position.
    tower.fixed(points[0]);
    tower.coincident(points[1], tower.fixed(tower.line({}, first)));
    tower.coincident(points[2], tower.fixed(tower.plane({}, normal)));
    tower.evaluate();
    for (dimension* each : lengths) each->value *= scale;
    tower.re_evaluate();
    EXPECT_TRUE(tower.satisfied());
    EXPECT_LT(length(points.back()->at - scale * top), 1e-3) << scale;
  }
}

// They could also meet where the lines cross.
TEST(sketches, keep_two_points_apart_that_lie_on_two_lines) {
  application app;
  auto *base = app.fixed(app.line({4.44, 2.93, -1.33}, unit({-0.97, 0.05, -0.24}))),
       *line = app.line({4.55, 3.14, -1.14}, unit({0.27, 0.35, -0.9}));
  auto *a = app.point({4.43, 3.22, -1.28}), *b = app.point({4.58, 3.11, -1.14});
  // Two separate points can only lie on both lines if the lines coincide, so the free line has to
  // fall onto the base. The points are drawn about 0.23 apart.
  for (auto* point : {a, b})
    for (auto* on : {base, line}) app.coincident(point, on);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_GT(length(a->at - b->at), 0.1);
}

}  // namespace
