// How a rigid set can still move.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <sstream>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// --- As a sentence: each kind of freedom, with its point and direction ---

std::string name_of(const double (&v)[3]) {
  std::ostringstream text;
  text << "(";
  // Rounds to six decimals, so that noise can't spoil the comparison of texts. Adding 0.0 turns a
  // negative zero into a plain one: -1e-9 would otherwise print as "-0". The stream itself shows
  // six significant digits, which is why 1.32106 has only five decimals.
  for (int i = 0; i < 3; ++i) text << (i ? " " : "") << std::round(1e6 * v[i]) / 1e6 + 0.0;
  return text.str() + ")";
}

std::string describe(const HXL3_freedoms& f) {
  // Indexed by the kind of a freedom, so the order must match the values of that enumeration. Kind
  // 0 is never printed.
  static const char* const kinds[] = {
      "", " static", " free", " momentary", " static plane", " free plane", " momentary plane"};
  std::ostringstream text;
  const auto add = [&text](const char* word, const HXL3_freedom& freedom) {
    if (freedom.kind) text << kinds[freedom.kind] << word << name_of(freedom.vector);
  };
  // The number before the plus counts finite freedoms, the one after it instantaneous ones: "0+1
  // turns" is a body that can only begin to turn.
  text << f.finite_rotations << "+" << f.instantaneous_rotations << " turns";
  add(" about ", f.rotation_point_1);
  // The axis follows its point without a word for its kind, as in "static about (1 2 0)(0 0 1)".
  // The word comes from the point. Where the kind is zero, as for a body that turns every way
  // about a point, no axis is printed.
  if (f.rotation_axis_1.kind) text << name_of(f.rotation_axis_1.vector);
  add(" about ", f.rotation_point_2);
  if (f.rotation_axis_2.kind) text << name_of(f.rotation_axis_2.vector);
  text << ", " << f.finite_translations << "+" << f.instantaneous_translations << " shifts";
  add(" ", f.translation_1);
  add(" ", f.translation_2);
  return text.str();
}

// Evaluates first, since freedoms are told only of what has been evaluated. The check for erased
// members comes after the query, so it covers the evaluation and the query alike.
std::string freedoms_of(application& app, geometry* set) {
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  HXL3_freedoms freedoms;
  EXPECT_EQ(HXL3_underdefined_dof(app.system(), app.node(set), &freedoms), HXL3_DOF_SUCCEED);
  for (const geometry* member : set->members) EXPECT_FALSE(member->is_erased);
  return describe(freedoms);
}

// --- Joints ---

// A block with a corner at the place, to be held by its edges, faces and corners.
struct block {
  // Members are initialised in the order of their declaration, so set has to stay last: it is made
  // from the others.
  geometry *corner, *edge, *face, *side, *set;

  block(application& app, const vec& at)
      : corner(app.point(at)),
        edge(app.line(at, z)),
        face(app.plane(at, z)),
        side(app.plane(at, y)),
        set(app.set({corner, edge, face, side, app.point(at + vec{2, 3, 4})})) {}
};

struct bar {
  // The set must be declared after the pins here too, because its initialiser uses them.
  geometry *pin, *far_pin, *set;

  bar(application& app, const vec& from, const vec& to)
      : pin(app.line(from, z)), far_pin(app.line(to, z)), set(app.set({pin, far_pin, app.plane({}, z)})) {}
  // Relies on the plane being the last member listed in the constructor. A member listed after it
  // would be taken for the face.
  geometry* face() const { return set->members.back(); }
};

// Bars in the plane, each hinged to the end of the one before it.
std::vector<bar> linkage(application& app, std::initializer_list<vec> joints) {
  // Needs at least one joint, as the first place is read at once. Four joints give three bars. The
  // first bar is hinged to a fixed line, and the far pin of the last bar stays loose until the
  // caller holds it.
  geometry *pin = app.fixed(app.line(*joints.begin(), z)), *ground = app.fixed(app.plane({}, z));
  std::vector<bar> bars;
  for (const vec* at = joints.begin(); at + 1 != joints.end(); ++at) {
    // The reference lasts only until the next emplace_back, which may move the bars. What is
    // carried on to the next round is a pointer to the geometry, which doesn't depend on where the
    // bar is stored.
    const bar& next = bars.emplace_back(app, at[0], at[1]);
    app.coincident(next.pin, pin);
    app.coincident(next.face(), ground);
    pin = next.far_pin;
  }
  return bars;
}

struct joint {
  const char* name;
  // Compared letter by letter with what describe writes, spaces and commas included.
  const char* freedoms;
  geometry* (*draw)(application& app);  // answers the set that is asked about
};

// Each row draws its own model in the application it is given. The functions are plain pointers,
// so the lambdas can't capture anything. The names become parts of test names and must be unique
// and made of letters, digits and underscores.
const joint joints[] = {
    {"free", "3+0 turns free about (1.4 2.6 3.8), 3+0 shifts",
     [](application& app) {
       // The point in the text is the mean of the five places drawn: four at (1, 2, 3) and one at
       // (3, 5, 7) give (7/5, 13/5, 19/5).
       return block(app, {1, 2, 3}).set;
     }},
    {"fixed", "0+0 turns, 0+0 shifts",
     [](application& app) {
       return app.fixed(block(app, {1, 2, 3}).set);
     }},
    {"on_a_table", "1+0 turns free about (1.4 2.6 0)(0 0 1), 2+0 shifts static plane (0 0 1)",
     [](application& app) {
       const block held(app, {1, 2, 3});
       app.coincident(held.face, app.fixed(app.plane({0, 0, 3}, z)));
       return held.set;
     }},
    {"on_a_rail", "0+0 turns, 1+0 shifts static (1 0 0)",
     [](application& app) {
       const block held(app, {1, 2, 3});
       app.coincident(held.face, app.fixed(app.plane({0, 0, 3}, z)));
       // The two faces together leave the direction that lies in both: square to z and to y, so x.
       app.coincident(held.side, app.fixed(app.plane({0, 2, 0}, y)));
       return held.set;
     }},
    {"on_a_shaft", "1+0 turns static about (1 2 0)(0 0 1), 1+0 shifts static (0 0 1)",
     [](application& app) {
       const block held(app, {1, 2, 3});
       app.coincident(held.edge, app.fixed(app.line({1, 2, 0}, z)));
       return held.set;
     }},
    {"in_a_socket", "3+0 turns static about (1 2 3), 0+0 shifts",
     [](application& app) {
       const block held(app, {1, 2, 3});
       app.coincident(held.corner, app.fixed(app.point({1, 2, 3})));
       return held.set;
     }},
    {"with_a_fixed_corner", "3+0 turns static about (1 2 3), 0+0 shifts",
     [](application& app) {
       const block held(app, {1, 2, 3});
       app.fixed(held.corner);
       return held.set;
     }},
    {"in_a_bore_with_a_ball", "0+0 turns, 0+0 shifts",
     [](application& app) {
       // The centre of the ball lies 1 beside the axis of the bore. The bore alone would allow a
       // turn about its axis and a slide along it, and the ball stops both.
       const auto ball = [&app] { return app.sphere({2, 1, 2}, 2); };
       const auto shaft = [&app] { return app.cylinder({2, 0, 2}, z, 2); };
       auto *held_ball = ball(), *bore = shaft(), *own_ball = ball(), *own_shaft = shaft();
       app.fixed(app.set({held_ball, bore}));
       // Both parts are turned by the same motion before they become one set, so they keep their
       // places relative to each other and still fit the fixed pair.
       for (geometry* own : {own_ball, own_shaft}) own->move(motion::rotation({1, 1, 1}, {1, 2, 3}, 0.05));
       app.concentric(bore, own_shaft);
       app.concentric(own_ball, held_ball);
       app.equal_radius(own_ball, held_ball);
       return app.set({own_ball, own_shaft});
     }},
    {"on_a_cord", "3+0 turns free about (1 2 3), 0+2 shifts momentary plane (0 0 1)",
     [](application& app) {
       const block held(app, {1, 2, 3});
       // The corner stays on a sphere of radius 5 about the fixed point. A straight shift leaves
       // the sphere at once, so the two directions square to z count only as momentary.
       app.distance(held.corner, app.fixed(app.point({1, 2, 8})), 5);
       return held.set;
     }},
    {"on_two_cords_that_are_stretched", "3+0 turns free about (1 2 3), 0+2 shifts momentary plane (1 0 0)",
     [](application& app) {
       const block held(app, {1, 2, 3});
       // The fixed points are 10 apart and each is 5 from the corner, so the two spheres touch in
       // one point. The corner can't really leave it, yet to first order the plane across x looks
       // open.
       for (const double at : {-4, 6}) app.distance(held.corner, app.fixed(app.point({at, 2, 3})), 5);
       return held.set;
     }},
    {"on_a_cross", "2+0 turns free about (0 0 0)(0 0 1) free about (0 0 0)(1 0 0), 0+0 shifts",
     [](application& app) {
       const block held(app, {});
       app.coincident(held.corner, app.fixed(app.point({})));
       // The edge can turn about itself and about the fixed x axis, and stays square to that axis
       // in both cases. The third turn would tip it towards x.
       app.perpendicular(held.edge, app.fixed(app.line({}, x)));
       return held.set;
     }},
    {"on_a_screw", "1+0 turns static about (0 0 0)(0 0 1), 0+0 shifts",
     [](application& app) {
       const block held(app, {0, 0, 3});
       auto *axis = app.fixed(app.line({}, z)), *start = app.fixed(app.plane({}, vec{0.8, 0.6, 0}));
       app.coincident(held.edge, axis);
       // The normals (0.8, 0.6, 0) and (0, 1, 0) have the product 0.6, so the angle asked for is
       // the one drawn.
       auto* turned = app.angle(start, held.side, std::acos(0.6))->about(axis);
       auto* height = app.value_of(app.distance(held.face, app.fixed(app.plane({}, z)), 3));
       // Ties height to angle as height - 2 * angle + constant = 0. The constant makes that true
       // as drawn: 3 - 2a + 2a - 3. The body rises only as it turns, so the text counts one turn
       // and no shift.
       app.linear({{1, height}, {-2, app.value_of(turned)}}, 2 * turned->value - 3);
       return held.set;
     }},
    {"on_a_rod_of_what_slides_along_it", "3+0 turns free about (0 2.6 0), 2+0 shifts free plane (0 1 0)",
     [](application& app) {
       auto *foot = app.point({}), *rod = app.line({0, 2, 0}, z);
       app.set({foot, rod});
       // The rod stays 2 away from the line on which its foot slides. A shift of the block along y
       // would change that, so y is the direction across the plane of shifts.
       app.coincident(foot, app.fixed(app.line({}, z)));
       const block held(app, {0, 2, 0});
       app.coincident(held.edge, rod);
       return held.set;
     }},
    {"the_first_arm_of_two", "1+0 turns static about (1 2 0)(0 0 1), 0+0 shifts",
     [](application& app) {
       return linkage(app, {{1, 2, 0}, {4, 2, 0}, {4, 5, 0}})[0].set;
     }},
    {"the_second_arm", "1+0 turns free about (4 2 0)(0 0 1), 0+1 shifts momentary (0 1 0)",
     [](application& app) {
       // The pin of this arm is carried round (1, 2, 0) by the first arm. As that arm lies along
       // x, the pin can only set out along y, and its path bends at once.
       return linkage(app, {{1, 2, 0}, {4, 2, 0}, {4, 5, 0}})[1].set;
     }},
    {"beside_a_leaning_axis_on_an_arm",
     "1+1 turns free about (0 0 0)(0 0 1) momentary about (0.083777 1.32106 -0.067328)(0.626431 0 0.779477), "
     "1+0 shifts free (0 0 1)",
     [](application& app) {
       const vec leaning = unit(vec{1, 0, 1}), third = cross(leaning, y);
       auto *shaft = app.line({}, z), *axis = app.line({3, 0, 0}, leaning);
       auto *end = app.plane({3, 0, 0}, leaning), *side = app.plane({3, 0, 0}, y);
       app.set({shaft, axis, end, side});
       app.coincident(shaft, app.fixed(app.line({}, z)));
       // Steps of 3 and 4 at right angles put this axis 5 from the leaning one, the distance asked
       // for below. The corner leaves the leaning axis along third alone and so lies in both
       // planes, end and side.
       auto *own_axis = app.line(axis->at + 3 * y + 4 * third, leaning),
            *corner = app.point(axis->at + 2 * third);
       app.parallel(own_axis, axis);
       app.distance(own_axis, axis, 5);
       app.coincident(corner, end);
       app.coincident(corner, side);
       return app.set({own_axis, corner});
     }},
    {"the_coupler_of_four_bars", "0+1 turns momentary about (0 6 0)(0 0 1), 0+0 shifts",
     [](application& app) {
       const std::vector<bar> bars = linkage(app, {{}, {0, 2, 0}, {3, 3, 0}, {6, 0, 0}});
       // Closes the loop. The coupler begins to turn about the point where the lines of the two
       // outer arms meet: x = 0 and x + y = 6 cross at (0, 6, 0).
       app.coincident(bars[2].far_pin, app.fixed(app.line({6, 0, 0}, z)));
       return bars[1].set;
     }},
};

class joints_of : public testing::TestWithParam<joint> {};

TEST_P(joints_of, a_body) {
  application app;
  geometry* set = GetParam().draw(app);
  EXPECT_EQ(freedoms_of(app, set), GetParam().freedoms);
}

INSTANTIATE_TEST_SUITE_P(body_freedoms, joints_of, testing::ValuesIn(joints),
                         [](const auto& row) { return std::string(row.param.name); });

// However it lies, and whatever its size is.
TEST(body_freedoms, of_a_corner_on_a_face_last_wherever_it_lies) {
  // The fixed seed repeats the same cases in each run, so the round number printed on failure
  // leads back to its case.
  std::mt19937 random(1);
  const auto any = [&random] { return std::uniform_real_distribution<double>(-1, 1)(random); };
  for (int round = 0; round < 200; ++round) {
    // Sizes run from 0.01 to 100, evenly over the powers of ten. All places are scaled by it,
    // while the normal of the plane is only turned.
    const double size = std::pow(10, 2 * any());
    const motion there = motion::translation({9 * any(), 9 * any(), 9 * any()}) *
                         motion::rotation({}, {any(), any(), any()}, 3 * any());
    application app;
    const auto corner = [&] { return app.point(size * there({any(), any(), any()})); };
    auto* foot = app.point(size * there({}));
    auto* body = app.set({foot, corner(), corner(), corner()});
    app.coincident(foot, app.fixed(app.plane(foot->at, there.turn(z))));
    app.evaluate();
    HXL3_freedoms found;
    ASSERT_EQ(HXL3_underdefined_dof(app.system(), app.node(body), &found), HXL3_DOF_SUCCEED);
    EXPECT_EQ(found.finite_rotations, 3) << round;
    EXPECT_EQ(found.finite_translations, 2) << round;
  }
}

// --- By mathematics of its own: the last body of a chain does what its joints do together ---

using twist = std::array<double, 6>;  // a turn, and how the origin moves

// Gaussian elimination on a copy of the rows. Only the first columns are searched for pivots: 3
// gives the rank of the turns, 6 that of the whole motions. No rows give rank 0.
int rank_of(std::vector<twist> rows, std::size_t columns) {
  int rank = 0;
  for (std::size_t j = 0; j < columns; ++j) {
    const auto size = [j](const twist& row) { return std::abs(row[j]); };
    // Taking the largest entry keeps the factors below at 1 or less, so rounding errors don't
    // grow. Entries under 1e-9 count as zero.
    const auto pivot = std::ranges::max_element(rows.begin() + rank, rows.end(), {}, size);
    // The test for the end must come first: once every row has served as a pivot, there is nothing
    // to look at.
    if (pivot == rows.end() || size(*pivot) < 1e-9) continue;
    std::swap(*pivot, rows[rank]);
    for (std::size_t i = rank + 1; i < rows.size(); ++i) {
      const double factor = rows[i][j] / rows[rank][j];
      for (std::size_t k = 0; k < 6; ++k) rows[i][k] -= factor * rows[rank][k];
    }
    ++rank;
  }
  return rank;
}

// A strut leans on a table as far over as its angle lets it: at first sight it can still turn, but it comes
// back.
TEST(body_freedoms, last_beside_what_is_stretched_wherever_that_lies) {
  std::mt19937 random(1);
  const auto any = [&random] { return std::uniform_real_distribution<double>(-1, 1)(random); };
  for (int round = 0; round < 100; ++round) {
    const motion there = motion::translation({100 * any(), 100 * any(), 100 * any()}) *
                         motion::rotation({}, {any(), any(), any()}, 3 * any());
    application app;
    const vec up = there.turn(z);
    auto *foot = app.plane(there({}), up),
         *strut = app.line(there({1, 2, 0}), there.turn(unit(vec{1, 0, 1})));
    auto* body = app.set({app.point(there({3, -1, 2})), foot, strut});
    app.coincident(foot, app.fixed(app.plane(there({}), up)));
    // Turned by t about the normal of the table, the strut has the cosine cos(t) / sqrt(2) with
    // the fixed line. The angle of 45 degrees needs cos(t) = 1, so t = 0 is the only solution. The
    // cosine is at its highest there and doesn't change to first order, which leaves one
    // instantaneous turn and no finite one.
    app.angle(strut, app.fixed(app.line(there({0, 5, 0}), there.turn(x))), std::numbers::pi / 4);
    app.evaluate();
    HXL3_freedoms told;
    HXL3_underdefined_dof(app.system(), app.node(body), &told);
    EXPECT_EQ(told.finite_rotations, 0) << round;
    EXPECT_EQ(told.instantaneous_rotations, 1) << round;
    EXPECT_EQ(told.finite_translations, 2) << round;
  }
}

TEST(body_freedoms, of_a_chain_are_those_of_its_joints_together) {
  std::mt19937 random(1);
  const auto place = [&random] {
    std::uniform_real_distribution<double> within(-5, 5);
    return vec{within(random), within(random), within(random)};
  };
  for (int round = 0; round < 60; ++round) {
    application app;
    // The chain starts at a fixed body. Each round hangs a new body on the last one, without
    // closing a loop, so the motions of the last body are the sums of what all the joints allow.
    geometry* last = app.fixed(app.set({app.point({})}));
    std::vector<twist> allowed;
    const auto turn = [&allowed](const vec& at, const vec& axis) {
      // A turn about an axis that misses the origin also moves the origin, by the cross product of
      // place and axis. About z through (1, 0, 0) the origin sets out along (0, -1, 0).
      const vec shift = cross(at, axis);
      allowed.push_back({axis.x, axis.y, axis.z, shift.x, shift.y, shift.z});
    };
    const auto slide = [&allowed](const vec& d) { allowed.push_back({0, 0, 0, d.x, d.y, d.z}); };
    const auto length_of_chain = 1 + random() % 3;
    for (std::size_t i = 0; i < length_of_chain; ++i) {
      const vec at = place(), along = unit(place()), beside = across(along), third = cross(along, beside);
      // Each call makes new geometry, one for either side of the joint. The order matters to join:
      // 0 is the point, 1 the line, 2 the plane across along, 3 the plane across beside.
      const auto parts = [&] {
        return std::array{app.point(at), app.line(at, along), app.plane(at, along), app.plane(at, beside)};
      };
      const auto below = parts(), above = parts();
      for (geometry* part : below) app.move_to_set(part, last);
      last = app.set({above[0], above[1], above[2], above[3], app.point(place())});
      const auto join = [&](int part) { app.coincident(above[part], below[part]); };
      // Every case must record exactly the motions its joint leaves: a ball three turns, a shaft a
      // turn and a slide, a face a turn and two slides, a pair of faces one slide along the line
      // they share.
      switch (random() % 4) {
        case 0: join(0), turn(at, along), turn(at, beside), turn(at, third); break;
        case 1: join(1), turn(at, along), slide(along); break;
        case 2: join(2), turn(at, along), slide(beside), slide(third); break;
        case 3: join(2), join(3), slide(third); break;
      }
    }
    app.evaluate();
    ASSERT_TRUE(app.satisfied());
    HXL3_freedoms found;
    ASSERT_EQ(HXL3_underdefined_dof(app.system(), app.node(last), &found), HXL3_DOF_SUCCEED);
    // The rank of the turn columns counts the turns, and what the full rank adds are motions
    // without a turn. A single shaft has two rows: one turn, full rank 2, so one shift. The sums
    // below take finite and instantaneous together, since a rank can't tell them apart.
    const int turns = rank_of(allowed, 3), all = rank_of(allowed, 6);
    EXPECT_EQ(found.finite_rotations + found.instantaneous_rotations, turns) << round;
    EXPECT_EQ(found.finite_translations + found.instantaneous_translations, all - turns) << round;
  }
}

// As parts are that were imported, or drawn with rounded numbers.
TEST(body_freedoms, dont_depend_on_errors_within_the_resolution) {
  const auto count = [](application& app, geometry* set) {
    app.evaluate();
    HXL3_freedoms found;
    EXPECT_EQ(HXL3_underdefined_dof(app.system(), app.node(set), &found), HXL3_DOF_SUCCEED);
    return std::pair(found.finite_rotations, found.finite_translations);
  };
  // Puts one line into each body and makes them coincide. The error moves the upper line only, so
  // the drawing is slightly wrong from the start.
  const auto join = [](application& app, geometry* below, geometry* above, const vec& at, const vec& along,
                       const vec& error = {}) {
    geometry *line = app.line(at, along), *other = app.line(at + error, along);
    app.move_to_set(line, below), app.move_to_set(other, above);
    app.coincident(line, other);
  };
  const auto lay = [](application& app, geometry* below, geometry* above, const vec& at, const vec& normal) {
    geometry *face = app.plane(at, normal), *other = app.plane(at, normal);
    app.move_to_set(face, below), app.move_to_set(other, above);
    app.coincident(face, other);
  };
  {
    application app(1e-3);
    geometry *frame = app.fixed(app.set({app.point({})})), *door = app.set({app.point({9, 0, 0})}),
             *handle = app.set({app.point({30, 5, 50})});
    join(app, frame, door, {}, z);
    // This second line is 70 further up the same hinge and 1e-4 beside it. Taken exactly, two
    // lines of one rigid door couldn't both lie on the axis of the frame. The error is a tenth of
    // the 1e-3 given to the application.
    join(app, frame, door, 70 * z, z, {1e-4, 0, 0});
    lay(app, frame, door, {}, z);
    join(app, door, handle, {30, 0, 50}, y, {1e-4, 0, 1e-4});
    lay(app, door, handle, {30, 0, 50}, y);
    // The door turns about z and the handle about y on the door. The faces laid on each other stop
    // the slides along the hinges, so two turns and no shift remain.
    EXPECT_EQ(count(app, handle), std::pair(2, 0));
  }
  {
    application app(1e-3);  // two slides, one on the other
    geometry* last = app.fixed(app.set({app.point({})}));
    // The directions differ by 1e-5. Taken exactly they would span two shifts, but they have to
    // count as one.
    for (const vec& along : {x, unit({1, 0, 1e-5})}) {
      geometry* slide = app.set({app.point({1, 2, 3})});
      // Two parallel lines, 20 apart, keep each slide from turning about either of them.
      for (const vec& at : {vec{}, 20 * y}) join(app, last, slide, at, along);
      last = slide;
    }
    EXPECT_EQ(count(app, last), std::pair(0, 1));
  }
}

// The arm could turn about its pin. But its face is the mirror image of a fixed face, and the mirror only
// slides along another face of the arm.
TEST(body_freedoms, are_none_where_a_mirror_leaves_a_single_angle) {
  application app;
  const vec across_guide{1, 0, 1}, across_mirror = unit({0, 1, 1}), at{2, 3, 1}, normal = unit({1, 1, 0});
  // Reflects in a plane through the origin, so one formula serves for places and for directions.
  // The place (2, 3, 1) goes to (2, -1, -3).
  const auto image = [&](const vec& v) { return v - 2 * dot(v, across_mirror) * across_mirror; };
  geometry *pin = app.circle({}, z, 1), *hole = app.circle({}, z, 1);
  geometry *face = app.plane(at, normal), *its_image = app.plane(image(at), image(normal));
  geometry *guide = app.plane({}, across_guide), *slide = app.plane({}, across_guide);
  geometry* mirror = app.plane({}, across_mirror);
  app.fixed(app.set({pin, face}));
  geometry* arm = app.set({hole, guide, its_image});
  // As one body, slide and mirror keep their normals at 60 degrees to each other. With the slide
  // lying on the guide of the arm, a turn of the arm takes the mirror along, which then has to
  // match the face and its image as well.
  app.set({slide, mirror});
  app.coincident(hole, pin);
  app.coincident(slide, guide);
  app.symmetric(face, its_image, mirror);
  EXPECT_EQ(freedoms_of(app, arm), "0+0 turns, 0+0 shifts");
}

// A set of one line looks the same however far it slides, and the application may not count that.
TEST(body_freedoms, that_move_no_member_count_only_where_the_application_counts_them) {
  struct set_of {
    const char* name;
    std::function<std::vector<geometry*>(application&)> members;
    // What is expected if only motions that move a member count. A turn about the line through two
    // points moves neither, so 2 turns remain of 3. Two planes slide unseen along their common
    // line, so 2 shifts remain of 3.
    int turns, shifts;
  };
  const set_of sets[] = {
      {"a point", [](application& app) { return std::vector{app.point({})}; }, 0, 3},
      {"two points",
       [](application& app) {
         return std::vector{app.point({}), app.point(x)};
       },
       2, 3},
      {"a line", [](application& app) { return std::vector{app.line({}, x)}; }, 2, 2},
      {"a plane", [](application& app) { return std::vector{app.plane({}, x)}; }, 2, 1},
      {"two planes",
       [](application& app) {
         return std::vector{app.plane({}, x), app.plane({}, y)};
       },
       3, 2},
      {"a ring", [](application& app) { return std::vector{app.circle({}, x, 2)}; }, 2, 3},
  };
  for (const set_of& each : sets)
    for (const bool are_all_counted : {false, true}) {
      application app;
      geometry* set = app.set({});
      // Set before the evaluation, while the set is still empty. Without it the body counts with
      // all its 3 turns and 3 shifts, whatever its members are.
      if (!are_all_counted) set->freedoms = HXL3_DOF_GEOMETRIES_ONLY;
      for (geometry* member : each.members(app)) app.move_to_set(member, set);
      app.evaluate();
      HXL3_freedoms freedoms;
      EXPECT_EQ(HXL3_underdefined_dof(app.system(), app.node(set), &freedoms), HXL3_DOF_SUCCEED);
      EXPECT_EQ(freedoms.finite_rotations, are_all_counted ? 3 : each.turns) << each.name;
      EXPECT_EQ(freedoms.finite_translations, are_all_counted ? 3 : each.shifts) << each.name;
      // The balance is of the whole system. There is just one set and no constraint in it, so the
      // total must equal that set's turns and shifts.
      int all = 0;
      HXL3_constraint_balance(app.system(), &all, nullptr, nullptr);
      EXPECT_EQ(all, are_all_counted ? 6 : each.turns + each.shifts) << each.name;
    }
}

// --- When there is nothing to tell ---

TEST(body_freedoms, are_told_of_evaluated_bodies_alone) {
  application app;
  const block held(app, {});
  HXL3_freedoms freedoms;
  // Every question writes into the same variable, so what an earlier answer left behind would show
  // in the last check.
  const auto ask = [&](geometry* of) {
    return HXL3_underdefined_dof(app.system(), of ? app.node(of) : nullptr, &freedoms);
  };
  EXPECT_EQ(ask(held.set), HXL3_DOF_NOT_EVALUATED);
  app.evaluate();
  EXPECT_EQ(ask(held.set), HXL3_DOF_SUCCEED);
  // A member of a set is not answered for, and neither is a null node.
  EXPECT_EQ(ask(held.corner), HXL3_DOF_UNKNOWN);
  EXPECT_EQ(ask(nullptr), HXL3_DOF_UNKNOWN);
  // Both planes lie at z = 0, so the face would have to be 1 and 2 away from the same plane. No
  // place fulfils that, and after the evaluation the body has no freedoms to tell.
  for (const double height : {1, 2}) app.distance(held.face, app.fixed(app.plane({}, z)), height);
  app.evaluate();
  EXPECT_EQ(ask(held.set), HXL3_DOF_UNKNOWN);
  // The free block had filled this variable before. An unknown answer must leave it empty, not
  // with those old counts.
  EXPECT_EQ(describe(freedoms), "0+0 turns, 0+0 shifts");
}

}  // namespace
