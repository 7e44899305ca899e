// Bodies that were drawn far from a solution: turned over, or on wrong sides.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "application/application.h"
#include "support/small_stack.h"
#include "support/solved_by.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A part and its surroundings, at a solution.
struct places {
  application& app;
  std::vector<geometry*> part = {}, around = {};

  // Both functions return what they are given, so a model can note geometry on its way into a
  // constraint.
  geometry* of_part(geometry* made) { return part.emplace_back(made); }
  geometry* beside(geometry* made) { return around.emplace_back(made); }
};

// A build has to make everything at a solution. The part is moved off and the two bodies are
// formed afterwards.
struct model {
  std::string name;
  std::function<void(places&)> build;
};

// The axes are 0.7 apart, the sum of the radii 0.3 and 0.4, so the rollers touch from outside.
// This needs an away of length 1 at a right angle to x.
void put_roller_beside_roller(places& p, const vec& away) {
  p.app.coincident(p.of_part(p.app.plane({}, z)), p.beside(p.app.plane({3, 1, 0}, z)));
  p.app.tangent(p.of_part(p.app.cylinder({1, 2, 3}, x, 0.3)),
                p.beside(p.app.cylinder(vec{1, 2, 3} + 0.7 * away, x, 0.4)));
}

const std::vector<model> models{
    {"rollers on a table", [](places& p) { put_roller_beside_roller(p, y); }},
    {"rollers of which one is higher", [](places& p) { put_roller_beside_roller(p, unit(y + z)); }},
    {"a ring that lies flat over a table",
     [](places& p) {
       geometry* table = p.beside(p.app.plane({}, z));
       p.app.distance(p.of_part(p.app.circle({0, 0, 2}, z, 1)), table, 2);
       p.app.distance(p.of_part(p.app.point({1, 0, 1})), table, 1);
       p.app.distance(p.of_part(p.app.point({0, 2, 3})), table, 3);
     }},
    {"two balls in a corner",
     [](places& p) {
       // Each value holds where it is drawn: a ball of radius 0.5 lies at height 0.5 over the
       // floor, and one of radius 0.3 at 0.3 from the wall.
       p.app.tangent(p.of_part(p.app.sphere({1, 2, 0.5}, 0.5)), p.beside(p.app.plane({}, z)));
       p.app.tangent(p.of_part(p.app.sphere({0.3, -1, 1}, 0.3)), p.beside(p.app.plane({}, x)));
       p.app.coincident(p.of_part(p.app.point({1, 1, 1})), p.beside(p.app.line({1, 0, 1}, y)));
       p.app.distance(p.of_part(p.app.line({2, -1, 0}, x)), p.beside(p.app.plane({}, y)), 1);
     }},
    {"distances of which only the sum is known",
     [](places& p) {
       geometry* floor = p.beside(p.app.plane({}, z));
       p.app.distance(p.of_part(p.app.point({1, 0, 3})), floor, 3);
       auto* up = p.app.distance(p.of_part(p.app.plane({0, 0, 2}, z)), floor, 2);
       auto* out = p.app.distance(p.of_part(p.app.line({4, 1, 1}, y)), p.beside(p.app.line({1, 0, 1}, y)), 3);
       // The terms and the constant add up to zero: 2 + 3 - 5 as drawn. Either distance may change
       // if the other makes up for it.
       p.app.linear({{1, p.app.value_of(up)}, {1, p.app.value_of(out)}}, -5);
     }},
};

TEST(joint_search, solves_from_far_off) {
  for (const model& each : models)
    for (const double off : {0.3, 1.0, 2.5}) {
      SCOPED_TRACE(each.name + ", off by " + std::to_string(off));
      application app;
      places made{app};
      each.build(made);
      // At 2.5 this is a turn by about 143 degrees with a shift by (2.5, -2.5, 1.25), so the part
      // is nearly upside down.
      const motion away =
          motion::translation({off, -off, 0.5 * off}) * motion::rotation({}, {0.3, 0.2, 1}, off);
      // Just the part is moved, and the constraints keep their values, so undoing this motion is a
      // solution.
      for (geometry* g : made.part) g->move(away);
      for (const auto* body : {&made.part, &made.around}) {
        geometry* set = app.set({});
        for (geometry* g : *body) app.move_to_set(g, set);
        if (body == &made.around) app.fixed(set);
      }
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
    }
}

// It has eight orientations, and few of them satisfy all distances.
TEST(joint_search, finds_the_orientation_of_a_block) {
  struct placement {
    // The first three are directions at the solution. The last two say how far the block is turned
    // away from it when drawn.
    vec face, wall, edge, turned_about;
    double angle;
  };
  for (const placement& p : {placement{{2, -1, 1}, {-1, 1, 1}, z, x, 2},
                             {{2, -1, 1}, {-1, 1, 1}, {1, 2, 3}, {3, 1, -1}, 1},
                             {x, {0, 1, 2}, {3, 1, -1}, x, 3}}) {
    application app;
    const vec face = unit(p.face), wall = unit(p.wall), edge = unit(p.edge);
    const motion away = motion::translation({2, -1, 1}) * motion::rotation({}, unit(p.turned_about), p.angle);
    geometry *side = app.plane(away({1, 2, 0}), away.turn(face)), *corner = app.point(away({2, 0, 1})),
             *rim = app.line(away({0, 1, 3}), away.turn(edge));
    app.set({side, corner, rim});
    // Each fixed plane is put as far along its normal from the block's true place as its distance
    // asks. So undoing away satisfies these two, and the rim as well.
    app.distance(side, app.fixed(app.plane(vec{1, 2, 0} + 2 * face, face)), 2);
    app.distance(corner, app.fixed(app.plane(vec{2, 0, 1} + 3 * wall, wall)), 3);
    app.coincident(rim, app.fixed(app.line({0, 1, 3}, edge)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// A rigid curve has no direction, but it can turn.
TEST(joint_search, turns_a_curve_until_it_runs_through_three_points) {
  struct placement {
    double rise;
    vec turned_about;
    double angle;
  };
  for (const auto& [rise, axis, angle] : {placement{0.03, x, 1.5}, {0.1, {1, 2, 3}, 3}}) {
    // Gives the point and its first two derivatives by t. For rise = 0.1 and t = 2 these are (2,
    // 1.6, 0.8), (1, 1.6, 1.2) and (0, 0.8, 1.2).
    const auto bow = [rise](double t) -> in_memory::curve_point {
      return {{t, 0.4 * t * t, rise * t * t * t}, {1, 0.8 * t, 3 * rise * t * t}, {0, 0.8, 6 * rise * t}};
    };
    application app;
    geometry* curve = app.curve(bow, {-4, 4});
    const motion away = motion::rotation({}, unit(axis), angle);
    // The points are moved here and the curve isn't, so the curve has to take the whole motion to
    // run through them.
    for (const double t : {-3.0, 0.5, 2.0}) app.coincident(curve, app.fixed(app.point(away(bow(t).point))));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// Its face comes to the other side of the floor.
TEST(joint_search, turns_a_block_over_onto_two_axles) {
  const struct {
    vec turned_about, off, pin, at;
  } blocks[] = {{{-3, -1, 0}, {0, 0, -3}, {-3, -1, -3}, {-3, -2, 3}},
                {{3, 0, -2}, {0, 2, 3}, {3, 2, 1}, {2, 1, 0}},
                {{1, 2, 0}, {3, 2, -1}, {0, -2, -1}, {1, -2, 1}}};
  for (const auto& [turned_about, off, pin, at] : blocks) {
    application app;
    // A turn by 3.1 is about 178 degrees, so the block is drawn almost upside down. Undoing it is
    // a solution, with the face at z = 1 and both axes in place.
    const motion away = motion::translation(off) * motion::rotation({}, unit(turned_about), 3.1);
    geometry *face = app.plane(away({1, 2, 1}), away.turn(z)), *bore = app.line(away({}), away.turn(z)),
             *second = app.line(away(at), away.turn(unit(pin)));
    app.set({face, bore, second});
    app.distance(face, app.fixed(app.plane({}, z)), 1);
    app.concentric(bore, app.fixed(app.line({}, z)));
    app.concentric(second, app.fixed(app.line(at, unit(pin))));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// The drawing tells whether the frame has to turn over, and where the wire is.
TEST(joint_search, may_flip_a_body_on_a_wire) {
  application app;
  geometry *wire = app.curve(in_memory::along_x, {0, 10}), *face = app.plane({1, 2, 3}, -x);
  app.set({wire, face});
  app.coincident(app.fixed(app.point(5 * x)), wire);
  // The plane at x = -3 asks for a face at x = -5 or -1, and the point below asks for 1 or -1, so
  // it has to come to -1.
  app.distance(face, app.fixed(app.plane(-3 * x, -x)), 2);
  app.distance(face, app.fixed(app.point({0, 9, 1})), 1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Its constraints held as drawn, but none asked for that orientation.
TEST(joint_search, flips_a_part_for_a_mate_without_another_solution) {
  application app;
  geometry *foot = app.plane(2 * z, z), *tip = app.point({1, 2, 3});
  app.set({foot, tip});
  app.distance(foot, app.fixed(app.plane({}, z)), 2);
  app.evaluate();
  // The tip is 1 from the foot, and this rail runs at height 1. A foot at height 2 has its tip at
  // 3 or, turned over, at 1. At -2 it would have it at -1 or -3. So turning over at height 2 is
  // the one way to meet the rail.
  const auto rail = [](double t) -> in_memory::curve_point { return {{t, 0, 1}, {1, 0, 0}, {}}; };
  app.coincident(tip, app.fixed(app.curve(rail, {0, 10})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// An arm on an axle slides along a wall. Its tip has a wrong distance from a post.
TEST(joint_search, flips_no_part_for_a_value_with_another_solution) {
  const struct {
    vec led, end, post, wall;
  } arms[] = {{{3, -2, -1}, {-3, -2, 0}, {3, -3, 1}, z},
              {{-1, 3, -3}, {-1, 3, -3}, {3, 0, 2}, -x},
              {{3, 0, -1}, {-1, 0, 2}, {0, 1, -2}, unit(-x - y)}};
  for (const auto& [led, end, post, wall] : arms) {
    application app;
    geometry *axle = app.line({}, y), *guide = app.point(led), *tip = app.point(end);
    app.set({axle, guide, tip});
    app.coincident(axle, app.fixed(app.line({}, y)));
    // The wall is put 3 behind the guide as drawn, so this distance holds from the start. What is
    // wrong is the tip, which is 6.2, 7.1 and 4.2 from its post in the three drawings, and not 5.
    app.distance(guide, app.fixed(app.plane(led - 3 * wall, wall)), 3);
    app.distance(tip, app.fixed(app.point(post)), 5);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The axle would lie on the same line when turned over, so its direction has to tell whether
    // that happened.
    EXPECT_GT(axle->along.y, 0) << led.x;
  }
}

// Blocks on a table, with distances between their marks. Only all of them together determine orientations and
// sides.
TEST(joint_search, flips_some_blocks_of_a_row) {
  constexpr int count = 4;
  // The gaps grow from block to block, so no two of them can be exchanged.
  const auto ahead = [](int i) { return vec{3.0 * i + 0.1 * i * i, 0.3 * i, 0}; };
  for (const std::vector<int>& turned :
       std::vector<std::vector<int>>{{1}, {3}, {4}, {1, 2}, {1, 3}, {2, 3}}) {
    application app;
    geometry *table = app.fixed(app.plane({}, z)), *wall = app.fixed(app.plane({}, y)),
             *mark = app.fixed(app.plane({}, x)), *post = app.fixed(app.point({0, 0, 1})), *corner = nullptr;
    for (int i = 1; i <= count; ++i) {
      const vec at = ahead(i), next = at + vec{0.7 + 0.2 * i, 0, 0};
      const bool is_turned = std::ranges::count(turned, i) > 0;
      // Half a turn about an upright axis 1 ahead of the block's place. The foot stays in the
      // table's plane and the side keeps its distance from the wall, but back and front change
      // places.
      const motion drawn = is_turned ? motion::rotation(at + x, z, std::numbers::pi) : motion{};
      geometry *foot = app.plane(at, z), *side = app.plane(drawn(at), drawn.turn(y)),
               *back = app.plane(drawn(at), drawn.turn(x)), *front = app.plane(drawn(next), drawn.turn(x));
      corner = app.point(drawn(next + vec{0.3, 0.4, 2}));
      app.set({foot, side, back, front, corner});
      app.coincident(app.point(corner->at), corner);  // which goes with it
      app.coincident(foot, table);
      app.distance(side, wall, at.y);
      // Measured from the front of the block before, which lies at ahead(i - 1).x + 0.5 + 0.2 * i.
      // For i = 2 that is 3.1 + 0.9 = 4, and the back is at 6.4, so the gap is 2.4.
      app.distance(back, mark, i == 1 ? at.x : at.x - ahead(i - 1).x - 0.5 - 0.2 * i);
      mark = front;
    }
    // The true place of the last corner, whether or not its block is drawn turned. This one
    // distance ties the whole row together.
    const vec last = ahead(count) + vec{0.7 + 0.2 * count + 0.3, 0.4, 2};
    app.distance(corner, post, length(last - vec{0, 0, 1}));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_TRUE(was_solved_by(app, "parallel directions"));
  }
}

// Six faces determine the second block, and three the third one: beside all of them, there are several
// solutions.
TEST(joint_search, lines_up_a_block_where_that_is_near) {
  application app;
  // Where the planes of each pair lie along their axis, the first number for first and the second
  // for second. The axes x, y and z take turns.
  const double at[][2] = {{-4, -4}, {3, 1}, {0, 2}, {4, 5}, {0, 4}, {3, 0}, {4, 6}, {-2, -2}, {-4, -7}};
  std::vector<geometry*> first, second;  // of each pair
  for (const auto& [here, there] : at) {
    const vec along = std::array{x, y, z}[first.size() % 3];
    first.push_back(app.plane(here * along, along)), second.push_back(app.plane(there * along, along));
  }
  const motion off = motion::translation({0, 1, -4}) * motion::rotation({}, unit(vec{2, -1, 4.5}), -0.2),
               last_off = motion::translation({-3, 2, 1}) * motion::rotation({}, unit(vec{-2, -2, 4.5}), 0.6);
  // The second block consists of second[0] to second[5] and first[6] to first[8], so all of these
  // take the same motion. The third block takes the other one, and the first block stays.
  for (std::size_t i = 0; i < first.size(); ++i) {
    (i < 6 ? second : first)[i]->move(off);
    if (i >= 6) second[i]->move(last_off);
  }
  app.set({first[0], first[1], first[2], first[3], first[4], first[5]});
  app.set({second[0], second[1], second[2], second[3], second[4], second[5], first[6], first[7], first[8]});
  app.set({second[6], second[7], second[8]});
  for (std::size_t i = 0; i < first.size(); ++i)
    app.distance(first[i], second[i], std::abs(at[i][1] - at[i][0]));
  const vec drawn[] = {second[6]->at, second[7]->at, second[8]->at};
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Distances have no side, so the third block could also satisfy them elsewhere. This wants it
  // within 5 of where it was drawn.
  for (std::size_t i = 0; i < 3; ++i) EXPECT_LT(length(second[i + 6]->at - drawn[i]), 5);
}

struct chance {
  std::minstd_rand random;

  explicit chance(unsigned seed) : random(seed) {}
  // From -1 to 1, both included: 0 gives -1, 500000000 gives 0 and 1000000000 gives 1. The
  // standard fixes the numbers of minstd_rand but not those of its distributions, so doing without
  // these keeps a net the same with every library.
  double operator()() { return 2e-9 * double(random() % 1000000001) - 1; }
  vec way() { return {(*this)(), (*this)(), (*this)()}; }
};

// The first part is fixed, and the others are drawn off. Geometry is given at a solution.
struct drawn_parts {
  application app;
  chance any;
  std::vector<geometry*> sets = {app.fixed(app.set({}))};
  // One motion that leaves the first part in place. It has to grow together with sets, since a
  // part's number is an index into both.
  std::vector<motion> off{1};

  explicit drawn_parts(unsigned seed) : any(seed) {}
  // By up to so much.
  void add(double distance, double angle) {
    sets.push_back(app.set({}));
    // The distance bounds each coordinate, so add(10, 1.2) can shift by up to 17.3 altogether, and
    // turns by up to 1.2 either way.
    const vec by = distance * any.way(), axis = unit(any.way());
    off.push_back(motion::translation(by) * motion::rotation({}, axis, angle * any()));
  }
  geometry* put(int part, geometry* made) {
    app.move_to_set(made, sets[part]);
    return made;
  }
  // Takes the place at the solution and draws it where the part is. Points that are given the same
  // place on two parts thus meet once both parts are put right.
  geometry* point(int part, const vec& at) { return put(part, app.point(off[part](at))); }
  geometry* ball(int part, const vec& at) { return put(part, app.sphere(off[part](at), 1)); }
  geometry* plane(int part, const vec& at, const vec& normal) {
    return put(part, app.plane(off[part](at), off[part].turn(normal)));
  }
  geometry* line(int part, const vec& at, const vec& along) {
    return put(part, app.line(off[part](at), off[part].turn(along)));
  }
  geometry* roller(int part, const vec& at, const vec& along) {
    return put(part, app.cylinder(off[part](at), off[part].turn(along), 1));
  }
};

// Each is joined to two others by a ball joint and a face. From so far off, a simultaneous solve fails, and
// one wrong part mustn't spoil the others.
TEST(joint_search, solves_many_that_were_drawn_anywhere) {
  const struct {
    int count;
    unsigned seed;
    int wrong = 0;
  } nets[] = {{16, 29}, {24, 10}, {24, 17}, {16, 29, 9}, {24, 10, 20}};
  for (const auto& [count, seed, wrong] : nets) {
    drawn_parts net(seed);
    std::vector<application::dimension*> asked;
    for (int i = 1; i < count; ++i) {
      net.add(10, 1.2);
      // For part 1 both of these are part 0, which it is then joined to twice.
      for (const int other : {i - 1, i / 2}) {
        const vec joint = 9 * net.any.way(), face = 9 * net.any.way(), way = unit(net.any.way());
        asked.push_back(net.app.coincident(net.point(other, joint), net.point(i, joint)));
        // The faces are 2 apart at the solution. The wrong part asks for 3 in one of its two
        // joints, the one to i / 2: part 9 to part 4, and part 20 to part 10.
        asked.push_back(net.app.distance(net.plane(other, face, way), net.plane(i, face + 2 * way, way),
                                         i == wrong && other < i - 1 ? 3 : 2));
      }
    }
    net.app.evaluate();
    const auto fails = [&net](const application::dimension* d) { return !net.app.satisfied(d); };
    // With a wrong part exactly one constraint may fail, so the search has to satisfy everything
    // else and not give up on the net.
    EXPECT_EQ(std::ranges::count_if(asked, fails), wrong == 0 ? 0 : 1) << count;
    EXPECT_TRUE(wrong > 0 || was_solved_by(net.app, "incremental placement"));
  }
}

// Half of the parts of a net with many loops were drawn in place. The others come to these, and hardly any of
// these moves.
TEST(joint_search, keeps_the_parts_that_were_drawn_in_place) {
  drawn_parts net(7);
  // A number from 0 to part - 1, so parts are joined to earlier ones, and all hang together with
  // the fixed part 0.
  const auto any_before = [&net](int part) { return int(net.any.random() % unsigned(part)); };
  std::vector<std::pair<geometry*, vec>> standing;
  for (int i = 1; i < 150; ++i) {
    const bool stands = net.any() < 0;
    stands ? net.add(0, 0) : net.add(15, 0.6);
    const int neighbour = any_before(i), second = any_before(i);
    const int last = net.any() < 0.2 ? 1 : 0;  // at 0 it closes a loop
    // Counts down through one to three joints to the neighbour. If last is 0, which happens for
    // about 40 % of the parts, one more goes to the second part.
    for (int left = 1 + any_before(3); left >= last; --left) {
      const int other = left > 0 ? neighbour : second;
      const vec at = 9 * net.any.way(), way = unit(net.any.way());
      geometry* const end = net.point(i, at);
      // In two of the cases below, this point gets no constraint. It still belongs to the part,
      // and so it tells whether that was moved.
      if (stands) standing.emplace_back(end, at);
      switch (any_before(4)) {
        case 0: net.app.coincident(net.point(other, at), end); break;
        case 1: net.app.distance(net.plane(other, at - 2 * way, way), net.plane(i, at, way), 2); break;
        case 2: net.app.coincident(net.line(other, at, way), net.line(i, at, way)); break;
        default: net.app.distance(net.point(other, at - 3 * way), end, 3);
      }
    }
  }
  net.app.evaluate();
  EXPECT_TRUE(net.app.satisfied());
  EXPECT_TRUE(was_solved_by(net.app, "consistent part"));
  const auto has_moved = [](const auto& each) { return length(each.first->at - each.second) > 1e-6; };
  // Fewer than a tenth of the points may have moved. A part with more joints has more points and
  // counts for more.
  EXPECT_LT(10 * std::ranges::count_if(standing, has_moved), std::ssize(standing));
}

// Faces and points lie 1 in front of other faces. Some of the parts were drawn behind these.
TEST(joint_search, changes_the_sides_of_parts_behind_their_faces) {
  drawn_parts net(93);
  for (int i = 1; i < 32; ++i) {
    net.add(1, 0.2);
    for (const int other : {i - 1, i - 1, i / 2}) {
      // As way has length 1, at + way is just 1 in front of the face, as the distance asks.
      const vec at = 9 * net.any.way(), way = unit(net.any.way());
      geometry* const face = net.plane(other, at, way);
      net.app.distance(face, net.any() < 0 ? net.plane(i, at + way, way) : net.point(i, at + way), 1);
    }
  }
  net.app.evaluate();
  EXPECT_TRUE(net.app.satisfied());
}

// A ball joint holds each part to the one before, and rollers or balls touch others. As drawn, some
// intersect, and axes cross that have to be parallel.
TEST(joint_search, finds_the_sides_of_many_rollers) {
  drawn_parts net(1);
  for (int i = 1; i < 40; ++i) {
    net.add(0.5, 0.15);
    const vec joint = 9 * net.any.way();
    net.app.coincident(net.point(i - 1, joint), net.point(i, joint));
    for (const int other : {i - 1, i / 2, i / 3}) {
      // This puts beside at 2 from the axis and square to it. That is the sum of both radii, which
      // are 1, so the roller touches the ball or the other roller from outside.
      const vec at = 9 * net.any.way(), axis = unit(net.any.way()),
                beside = at + 2 * unit(cross(axis, net.any.way()));
      geometry* const roller = net.roller(other, at, axis);
      net.app.tangent(roller, net.any() < 0 ? net.ball(i, beside) : net.roller(i, beside, axis));
    }
  }
  net.app.evaluate();
  EXPECT_TRUE(net.app.satisfied());
  EXPECT_TRUE(was_solved_by(net.app, "side assignment"));
}

// Three rods or marks hold each part to the one before, and one to another. Parts that were placed first may
// have to move again.
TEST(joint_search, backtracks_to_earlier_parts) {
  drawn_parts net(2);
  for (int i = 1; i < 24; ++i) {
    net.add(10, 1.2);
    for (const int other : {i - 1, i - 1, i - 1, i / 2}) {
      const vec at = 9 * net.any.way(), way = unit(net.any.way());
      const bool is_rod = net.any.random() % 2 == 0;
      // A rod keeps two points 3 apart, and a mark is a point 2 in front of a plane. The end is
      // put at just that distance.
      const double length = is_rod ? 3 : 2;
      geometry* const end = net.point(i, at + length * way);
      net.app.distance(is_rod ? net.point(other, at) : net.plane(other, at, way), end, length);
    }
  }
  net.app.evaluate();
  EXPECT_TRUE(net.app.satisfied());
}

// The rod lies on its axis only where the block under it is turned over as well, to either side.
TEST(joint_search, flips_a_rod_with_the_block_under_it) {
  application app;
  geometry *top = app.plane({0, 0, 1}, z), *back = app.plane({-5, 0, 0}, -x), *axis = app.line({}, y);
  app.fixed(app.set({top, back, axis}));
  geometry *foot = app.plane({0, 0, 1}, -z), *left = app.plane({-1, 0, 2}, -x),
           *head = app.plane({0, 0, 3}, z), *right = app.plane({1, 0, 2}, x),
           *front = app.plane({0, 1, 2}, y);
  app.set({foot, left, head, right, front});
  geometry *below = app.plane({0, 2, -1}, -z), *aside = app.plane({3, 2, 2}, x),
           *behind = app.plane({0, 1, 2}, -y), *rod = app.line({0, 2, 2}, y);
  app.set({below, aside, behind, rod});
  app.coincident(top, foot);
  app.distance(back, left, 4);
  app.coincident(front, behind);
  // The rod has to come to height 0, so below lies at -3 or, turned over, at 3. The head is at 3
  // or, with its block turned over, at -1. Of these, 3 and -1 are the one pair 4 apart, so both
  // bodies have to turn over.
  app.distance(head, below, 4);
  app.distance(right, aside, 2);
  app.coincident(axis, rod);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The nearer one is out of reach of the other ball, which has to roll around a third one.
TEST(joint_search, takes_a_ball_to_the_farther_of_two_places) {
  application app;
  auto *hub = app.fixed(app.sphere({}, 1)), *floor = app.fixed(app.plane({0, 0, -1}, z));
  // The numbers hold as drawn. Both balls rest on the floor at -1, since 0.628 = 1.628 - 1 and
  // -0.407 = 0.593 - 1, and their centres are as far apart as their radii add up to.
  auto *large = app.sphere({2.552, 0, 0.628}, 1.628), *small = app.sphere({4.517, 0, -0.407}, 0.593);
  app.radius(large, 1.628);
  app.radius(small, 0.593);
  for (const auto& [ball, other] : {std::pair(large, hub), {small, large}}) {
    app.tangent(ball, other);
    app.tangent(ball, floor);
  }
  app.distance(small, app.fixed(app.plane({0, -20, 0}, y)), 20);
  app.evaluate();
  const vec pin{2.409, 2.89, -1.908};
  // With y = 0 and z = -0.407, the small ball can be at x = 2.409 - 3.043 = -0.634 or at 2.409 +
  // 3.043 = 5.452. The latter is nearer to where it starts, but it gets no farther out than 2.552
  // + 1.965 = 4.517.
  app.distance(small, app.fixed(app.point(pin)), length(vec{-0.634, 0, -0.407} - pin));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// In a ring, each shaft is perpendicular to the next. So two opposite ones have to be parallel, and none are
// as drawn.
TEST(joint_search, turns_shafts_at_right_angles_until_two_are_parallel) {
  application app;
  struct block {
    geometry *foot, *head, *front, *back, *shafts[3];
  };
  // The second argument is half the size along each axis. All faces have their normals outwards,
  // and the three shafts cross in the middle.
  const auto add = [&app](const vec& at, const vec& half) {
    const block made{app.plane(at - half.z * z, -z),
                     app.plane(at + half.z * z, z),
                     app.plane(at - half.y * y, -y),
                     app.plane(at + half.y * y, y),
                     {app.line(at, x), app.line(at, y), app.line(at, z)}};
    app.set({made.foot, made.head, made.front, made.back, made.shafts[0], made.shafts[1], made.shafts[2]});
    return made;
  };
  const block base = add({0, 0, 0}, {5, 5, 1}), b = add({0, 0, 3}, {2, 3, 2}), c = add({0, 4, 3}, {1, 1, 1}),
              d = add({0, 4, 7}, {3, 3, 3}), e = add({5, 4, 7}, {2, 1, 1}), f = add({5, 8, 7}, {1, 3, 1}),
              last = add({5, 8, 10}, {3, 1, 2});
  app.fixed(base.foot->set);
  // The next block can still turn about the common shaft, and that is all.
  const auto hinge = [&app](const block& below, const block& next) {
    app.coincident(below.head, next.foot);
    app.coincident(below.shafts[2], next.shafts[2]);
  };
  hinge(base, b);
  app.coincident(b.shafts[1], c.shafts[1]);
  app.parallel(b.head, c.head);
  hinge(c, d);
  app.coincident(d.shafts[0], e.shafts[0]);
  app.coincident(e.back, f.front);
  app.coincident(e.foot, f.foot);
  hinge(f, last);
  // This closes the ring. All other joints hold as drawn, but these two shafts are 11.2 apart, so
  // turns have to be found all along the chain to bring them together.
  app.coincident(base.shafts[1], last.shafts[1]);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_TRUE(was_solved_by(app, "basin hopping"));
}

// The holes of two blocks only meet once these are turned over, and a tower stands on one of them.
TEST(joint_search, flips_a_block_that_carries_a_tower) {
  application app;
  struct block {
    geometry *foot, *head, *side, *hole, *shaft;
  };
  // The hole and the shaft cross at half the height, so a hole stays as far from the foot when its
  // block is turned over.
  const auto add = [&app](double from, double to) {
    const vec middle{0, 0, (from + to) / 2};
    const block made{app.plane({0, 0, from}, -z), app.plane({0, 0, to}, z), app.plane({-1, 0, 0}, -x),
                     app.line(middle, y), app.line(middle, z)};
    app.set({made.foot, made.head, made.side, made.hole, made.shaft});
    return made;
  };
  const auto put_on = [&app](const block& below, const block& next) {
    app.coincident(below.head, next.foot);
    app.coincident(below.shaft, next.shaft);
    app.parallel(below.side, next.side);
  };
  const block base = add(-1, 1), low = add(1, 3), high = add(3, 9), other = add(1, 3);
  app.fixed(base.foot->set);
  app.coincident(base.head, low.foot);
  app.coincident(base.shaft, low.shaft);
  put_on(low, high);
  app.coincident(base.head, other.foot);
  // The other block stands on z = 1 with its hole at height 2 or, turned over, at 0. The high one
  // has it 3 from its foot at height 3, so at 6 or, turned over, at 0. Thus they meet at 0 when
  // both are turned over.
  app.coincident(high.hole, other.hole);
  block below = high;
  // Fifteen more blocks of height 2. They are joined to the high one and to one another, so they
  // have to go wherever it goes.
  for (double at = 9; at < 39; at += 2) {
    const block next = add(at, at + 2);
    put_on(below, next);
    below = next;
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// It is long enough only with some of its blocks turned over, and just so.
TEST(joint_search, unfolds_a_chain) {
  const vec axes[] = {x, y, z};
  const auto does_reach = [&axes](double distance) {
    application app;
    struct block {
      geometry *behind[3], *ahead[3], *shafts[3], *corner;
    };
    const auto add = [&](const vec& at, const vec& half) {
      block made{{}, {}, {}, app.point(at + half)};
      geometry* body = app.set({made.corner});
      for (int i = 0; i < 3; ++i) {
        // The part of half along this axis. For half = (2, 1, 1) and x it is (2, 0, 0), so the
        // faces lie 2 before and behind the middle.
        const vec face = dot(half, axes[i]) * axes[i];
        app.move_to_set(made.behind[i] = app.plane(at - face, -axes[i]), body);
        app.move_to_set(made.ahead[i] = app.plane(at + face, axes[i]), body);
        app.move_to_set(made.shafts[i] = app.line(at, axes[i]), body);
      }
      return made;
    };
    const auto hinge = [&app](const block& one, const block& next, int axis) {
      app.coincident(one.ahead[axis], next.behind[axis]);
      app.coincident(one.shafts[axis], next.shafts[axis]);
    };
    const block middle = add({0, 0, 0}, {2, 1, 1}), above = add({0, 0, 3}, {2, 2, 2}),
                first = add({3, 0, 3}, {1, 3, 1}), aside = add({0, 2, 0}, {1, 1, 3}),
                last = add({0, 2, 6}, {3, 2, 3});
    hinge(middle, above, 2);
    hinge(above, first, 0);
    hinge(middle, aside, 1);
    app.coincident(aside.ahead[2], last.behind[2]);
    app.distance(aside.behind[0], last.behind[0], 2);
    app.distance(aside.ahead[1], last.ahead[1], 1);
    // The corners are drawn at (4, 3, 4) and (3, 4, 9), which is 5.2 apart. Everything else holds
    // as drawn, so this distance alone makes the chain move.
    app.distance(first.corner, last.corner, distance);
    app.evaluate();
    return app.satisfied();
  };
  EXPECT_TRUE(does_reach(17));
  // No way of turning the blocks reaches this far, so the search has to come to an end without a
  // solution.
  EXPECT_FALSE(does_reach(22));
}

// There is a solution on either side of the pins, with the direction as drawn.
TEST(joint_search, flips_no_plane_without_need) {
  application app;
  const vec drawn = unit(vec{0.53, 0.71, -0.47}), edge{0.2, -0.8, 2.5}, along = unit(vec{0.3, 0.4, 0.9}),
            there = unit(cross(along, vec{0.8, -0.2, -0.3}));
  geometry* plane = app.plane({-3.1, -3.6, -6.2}, drawn);
  app.coincident(plane, app.fixed(app.line(edge, along)));
  // Measured for the plane through the edge whose normal is there, so that plane is a solution.
  for (const vec& pin : {vec{4.7, -3.2, 2.9}, vec{4.1, -5.8, 0.4}})
    app.distance(plane, app.fixed(app.point(pin)), std::abs(dot(pin - edge, there)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The same plane with its normal reversed satisfies the constraints as well, so it takes this
  // check to see whether it was flipped.
  EXPECT_GT(dot(plane->along, drawn), 0);
}

// Their crossing point moves far with the slightest turn.
TEST(joint_search, places_axes_that_are_nearly_parallel) {
  application app;
  auto *pin = app.fixed(app.point({3, 7, 3})), *axis = app.line({3, 6.25, 5.75}, z);
  // The axis leans from z by about 0.0125. At that slope it takes some 250 along it to bridge the
  // 3.16 that it is asked to be away from the other axis.
  auto* roller = app.cylinder({2, 3, 4.25}, {0.011, 0.006, -1}, 2.25);
  app.distance(roller, pin, 6);
  app.distance(pin, axis, 1);
  app.distance(axis, app.line({5.75, 4.25, 5.75}, z), 4);
  app.distance(roller, axis, 3.1622776601683795);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Drawn only a little off, but their axes cross far away.
TEST(joint_search, lays_rollers_side_by_side_that_were_drawn_leaning) {
  constexpr int blocks = 15, joints = 30;
  for (const unsigned seed : {25U, 26U, 31U}) {
    drawn_parts net(seed);
    for (int i = 1; i < blocks; ++i) net.add(0.1, 0.01);
    for (int i = 0; i < joints; ++i) {
      const auto one_of = [&net](int count) { return static_cast<int>(net.any.random() % count); };
      // The first 14 joints tie each part to an earlier one, so that none is left loose. The other
      // 16 join parts at random.
      const int a = i < blocks - 1 ? i + 1 : one_of(blocks);
      // Adding 1 to 14 to a and wrapping at 15 gives any part but a itself, so no part is joined
      // to itself. For a = 14 and a draw of 13 it is 28 % 15 = 13.
      const int b = i < blocks - 1 ? one_of(i + 1) : (a + 1 + one_of(blocks - 1)) % blocks;
      const vec at = 9 * net.any.way(), along = unit(net.any.way()),
                across = unit(cross(along, net.any.way()));
      if (i % 2 == 0)
        net.app.coincident(net.line(a, at, along), net.line(b, at, along));
      else
        net.app.tangent(net.roller(a, at, along), net.roller(b, at + 2 * across, along));
    }
    net.app.evaluate();
    EXPECT_TRUE(net.app.satisfied()) << seed;
  }
}

// The only solution is parallel, however it was drawn.
TEST(joint_search, lays_a_sweep_along_a_cylinder) {
  const auto bow = [](double t) -> in_memory::curve_point {
    return {{t, 0.2 * t * t, 0}, {1, 0.4 * t, 0}, {0, 0.4, 0}};
  };
  // A point beside the bow, square to it. A positive distance goes to its inner side: above(0,
  // 0.8) is (0, 0.8, 0), and above(0, -0.8) lies opposite, where a ball of radius 0.8 touches the
  // bow at the origin.
  const auto above = [bow](double t, double by) { return bow(t).point + by * unit(cross(z, bow(t).first)); };
  for (const double angle : {0.05, 0.3, 1.0, 2.0}) {
    application app;
    geometry* trough = app.sweep(bow, z, {-6, 6});
    app.tangent(trough, app.fixed(app.plane(bow(-1).point, bow(-1).point - above(-1, 1))));
    app.tangent(trough, app.fixed(app.cylinder(above(2, 0.5), z, 0.5)));
    app.tangent(trough, app.fixed(app.sphere(above(0, -0.8), 0.8)));
    // Up to here the sweep touches all three as asked, so turning it back is a solution.
    trough->move(motion::rotation({}, unit({1, -1, 0.5}), angle));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << angle;
  }
}

// It was drawn leaning, and a little too far over what it touches.
TEST(joint_search, takes_a_body_to_its_place_near_by_on_the_other_side) {
  application app;
  geometry *ring = app.circle({3.5, 0, 0}, z, 0.5), *roller = app.cylinder({0, 5, 2}, x, 0.5),
           *face = app.plane({4, 4, 4}, unit({1, 2, 2})), *rim = app.circle({1, 6, 5}, y, 0.5);
  app.tangent(ring, app.fixed(app.circle({}, z, 3)));
  app.tangent(roller, app.fixed(app.cylinder({0, 5, -0.5}, x, 2)));
  // The normal is (1, 2, 2) / 3, whose product with x is 1 / 3, so the angle holds before the body
  // is moved off.
  app.angle(face, app.fixed(app.plane({}, x)), std::acos(1.0 / 3.0));
  app.tangent(rim, app.fixed(app.plane({1.5, 6, 5}, x)));
  const motion off = motion::translation({0, -0.3, 0}) * motion::rotation({0, 5, 2}, x, -0.1);
  std::vector<vec> drawn;
  double drawn_off = 0, gone = 0;
  for (geometry* each : {ring, roller, face, rim}) {
    const vec right = each->at;
    each->move(off);
    drawn.push_back(each->at);
    // Adds up how far the four were moved from a solution that is known.
    drawn_off += length(each->at - right);
  }
  app.set({ring, roller, face, rim});
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_TRUE(was_solved_by(app, "closed form"));
  // This has to go through the four in the same order as the loop that filled drawn.
  for (std::size_t i = 0; geometry * each : {ring, roller, face, rim}) gone += length(each->at - drawn[i++]);
  // Going back would take drawn_off. A nearer solution is welcome, but one with more way to go,
  // such as on the wrong side of what it touches, isn't.
  EXPECT_LT(gone, drawn_off + 1e-5);
}

// The carriage can slide along both pins.
TEST(joint_search, keeps_a_carriage_near_its_cage) {
  application app;
  const motion cage = motion::translation({-18, 2, -21}) *
                      motion::rotation({10, 20, 30}, unit({-2, 1, -1}), 2.2),
               carriage =
                   motion::translation({33, 38, 49}) * motion::rotation({10, 20, 30}, unit({-2, 1, 1}), -2.1);
  std::vector<geometry*> of_house, of_cage, of_carriage;
  // Makes one pin twice, on both parts that share it. Its place is given as at the solution, and
  // each part's motion takes it to where that part is drawn, so undoing the motions brings both
  // lines together.
  const auto pin = [&](std::vector<geometry*>& holder, const motion& held_at, std::vector<geometry*>& part,
                       const motion& part_at, const vec& at, const vec& along) {
    holder.push_back(app.line(held_at(at), held_at.turn(along)));
    part.push_back(app.line(part_at(at), part_at.turn(along)));
    app.coincident(holder.back(), part.back());
  };
  for (const double side : {-20, 20}) pin(of_house, {}, of_cage, cage, {side, 0, 0}, z);
  for (const double height : {30, 35}) pin(of_cage, cage, of_carriage, carriage, {0, 0, height}, y);
  of_house.push_back(app.plane({}, z));
  of_cage.push_back(app.plane(cage({0, 0, 30}), cage.turn(z)));
  app.distance(of_house.back(), of_cage.back(), 30);
  of_house.push_back(app.plane({0, 0, -5}, z));
  of_carriage.push_back(app.point(carriage({5, 5, 45})));
  app.distance(of_house.back(), of_carriage.back(), 50);
  for (const auto* members : {&of_house, &of_cage, &of_carriage}) {
    geometry* part = app.set({});
    for (geometry* g : *members) app.move_to_set(g, part);
    if (members == &of_house) app.fixed(part);
  }
  // The point was added last to the carriage, so back() is that point here and below.
  const vec start = of_carriage.back()->at;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Any slide along the pins satisfies the constraints, so this bound is what keeps the carriage
  // from ending up far away.
  EXPECT_LT(length(of_carriage.back()->at - start), 300);
}

// The distance is measured differently where both are parallel.
TEST(joint_search, leads_a_circle_beside_an_axis) {
  application app;
  auto *line = app.fixed(app.line({5, 5, 1}, -y)), *other = app.fixed(app.circle({6, 1, 6}, -y, 3.1));
  auto *plane = app.plane({4.157, 0, 0}, x), *axis = app.line({4, 7.25, 2.25}, y);
  auto* circle = app.circle({3.25, 5.25, 4.75}, unit(vec{0.053, -1, -0.032}), 2);
  app.distance(plane, line, 1);
  app.distance(line, circle, std::sqrt(20));
  // The circle is drawn with its normal leaning from y by about 0.06. This makes it parallel to
  // the line, and so changes how their distance is measured on the way to the solution.
  app.parallel(circle, other);
  app.distance(other, axis, std::sqrt(20));
  app.distance(circle, axis, std::sqrt(10));
  app.distance(axis, plane, 0);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// A chain between two posts, with pins in different directions.
TEST(joint_search, has_no_recursion_as_deep_as_a_chain) {
  constexpr int links = 300;
  // On a small stack, recursion that gets deeper with the number of links shows up as a crash.
  run_with_small_stack([] {
    application app;
    std::mt19937 random(7);
    const auto off = [&random] { return std::uniform_real_distribution(-0.02, 0.02)(random); };
    // The chain sags between two ends at the same height: link 0 starts at the origin, the middle
    // is at (120, 0, -22.5), and the last link ends at (240, 0, 0).
    const auto at = [](int i) { return vec{0.8 * i, 0, 0.3 * i * (1.0 * i / links - 1)}; };
    geometry *last_pin = nullptr, *last_end = nullptr;
    for (int i = 0; i < links; ++i) {
      geometry *ends[2], *pins[2], *link = app.set({});
      const motion away = motion::translation({off(), off(), off()}) *
                          motion::rotation(at(i), unit({off(), off(), 0.02}), off());
      for (const int k : {0, 1}) {
        // At a right angle to the chain, whose direction is taken from the joints before and
        // after, and to y. So the pins, which are mixed from this and y, lie across the chain.
        const vec square = unit(cross(at(i + k + 1) - at(i + k - 1), y));
        // Pins alternate by about a quarter turn and twist slowly besides. The angle depends on i
        // + k alone, so the second pin of a link agrees with the first one of the next.
        const double turn = 1.57 * ((i + k) % 2) + 0.05 * (i + k);
        pins[k] = app.line(at(i + k), unit(std::cos(turn) * square + std::sin(turn) * y));
        ends[k] = app.point(at(i + k));
        for (geometry* each : {pins[k], ends[k]}) {
          // The first and last links are the posts. They are fixed, so they have to stay where the
          // chain fits.
          if (i > 0 && i < links - 1) each->move(away);
          app.move_to_set(each, link);
        }
      }
      if (i == 0 || i == links - 1) app.fixed(link);
      if (i > 0) {
        app.coincident(last_pin, pins[0]);
        app.coincident(last_end, ends[0]);
      }
      last_pin = pins[1], last_end = ends[1];
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  });
}

// Each has three distances from earlier ones, and is drawn off by 3 % of the model. Some descents get stuck
// near a fold.
TEST(joint_search, solves_a_hundred_measured_points) {
  for (const unsigned seed : {55, 62, 97, 120}) {
    std::mt19937 random(seed);
    // Computed from the raw 32 bits, since the results of a distribution differ between libraries
    // and these seeds were chosen for their numbers. It lies from -5 up to, but not including, 5.
    const auto number = [&] { return -5 + 10 * (static_cast<double>(random()) / 4294967296.0); };
    const auto place = [&] {
      const double at_x = number(), at_y = number(), at_z = number();
      return vec{at_x, at_y, at_z};
    };
    // Taking just what falls into the unit ball spreads the directions evenly, which scaling all
    // of a cube wouldn't. Very short ones are dropped too.
    const auto direction = [&] {
      for (;;)
        if (const vec way = 0.2 * place(); length(way) > 0.2 && length(way) < 1) return unit(way);
    };
    application app;
    std::vector<geometry*> points;
    for (int i = 0; i < 4; ++i) points.push_back(app.fixed(app.point(place())));
    const auto three_not_in_a_row = [&] {
      for (;;) {
        std::vector<geometry*> some(3);
        for (geometry*& each : some) each = points[points.size() - 1 - random() % points.size()];
        // The pointers have to be compared first, as there is no direction between a point and
        // itself. A sine of 0.3 keeps the three at least 17 degrees off a common line.
        if (some[0] != some[1] && some[0] != some[2] && some[1] != some[2] &&
            length(cross(unit(some[1]->at - some[0]->at), unit(some[2]->at - some[0]->at))) >= 0.3)
          return some;
      }
    };
    for (int i = 0; i < 100; ++i) {
      const std::vector<geometry*> from = three_not_in_a_row();
      geometry* point = app.point(place());
      // Measured before the points are moved below, so the places drawn here remain a solution.
      for (geometry* each : from) app.distance(point, each, length(point->at - each->at));
      points.push_back(point);
      three_not_in_a_row();  // only these numbers lead to such a fold
    }
    // Starts at 4 to leave out the fixed points. The shift of 0.3 is 3 % of the 10 that the
    // coordinates range over.
    for (std::size_t i = 4; i < points.size(); ++i) points[i]->at = points[i]->at + 0.3 * direction();
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// Each body has four distances from the next two, and two from fixed points. There are folds as well.
TEST(joint_search, solves_a_measured_ring_of_bodies) {
  for (const unsigned seed : {24, 105, 164, 235}) {
    std::mt19937 random(seed);
    const auto number = [&] { return -1 + 2 * (static_cast<double>(random()) / 4294967296.0); };
    const auto way = [&] {
      const double at_x = number(), at_y = number(), at_z = number();
      return vec{at_x, at_y, at_z};
    };
    application app;
    std::vector<geometry*> corners, bodies;
    for (const vec& corner : {vec{0, 0, 0}, vec{3, 0, 0}, vec{0, 3, 0}})
      corners.push_back(app.fixed(app.point(corner)));
    constexpr int count = 60;
    for (int i = 0; i < count; ++i) {
      const double turn = 2 * std::numbers::pi * i / count;
      // The middles lie on a circle of radius 40 about the x axis, alternately at x = 0 and x = 2,
      // so that the ring isn't flat.
      const vec at{2.0 * (i % 2), 40 * std::cos(turn), 40 * std::sin(turn)};
      bodies.push_back(app.set({}));
      for (int k = 0; k < 6; ++k) app.move_to_set(app.point(at + way()), bodies.back());
    }
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < 6; ++k) {
        geometry* from = bodies[i]->members[k];
        // Members 0 and 1 go to the next body, 2 and 3 to the one after it, 4 and 5 to fixed
        // corners. The last body, 59, goes on to 0 and 1, which closes the ring. Each body thus
        // brings six distances, as many as it has freedoms.
        geometry* to = k < 4 ? bodies[(i + 1 + k / 2) % count]->members[(k + i) % 6] : corners[(k + i) % 3];
        app.distance(from, to, length(from->at - to->at));
      }
    for (geometry* body : bodies) {
      const vec shift = 0.2 * way(), axis = way();
      const motion away =
          motion::translation(shift) * motion::rotation(body->members.front()->at, axis, 0.2 * number());
      // All members take the same motion, so the body keeps its shape and can return as a whole.
      for (geometry* member : body->members) member->move(away);
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << seed;
  }
}

// At 1e15, rounding errors are larger than the resolution, and no restart can help.
TEST(joint_search, gives_up_soon_on_a_ring_that_is_too_far_away) {
  int evaluations = 0;
  // Counting the calls measures the effort without a clock, so the limit below doesn't depend on
  // the speed of the machine.
  const auto bowl = [&evaluations](double u, double v) {
    ++evaluations;
    const double a = u - 0.5, b = v - 0.5;
    // The point comes first, then the derivatives by u and v, and then the second ones by uu, uv
    // and vv. The one by uv is zero, as no term mixes both.
    return in_memory::surface_point{
        10 * vec{a, b, 0.5 * (a * a + b * b)}, {10, 0, 10 * a}, {0, 10, 10 * b}, {0, 0, 10}, {}, {0, 0, 10}};
  };
  application app;
  geometry *const shell = app.surface(bowl), *const wall = app.plane({1, 2, 3}, {0, 0.6, 0.8}),
                  *const ring = app.fixed(app.circle({1e15, -5, 0}, z, 0.5));
  // Doubles near 1e15 are 0.125 apart, so the place where the parts should touch can't be
  // expressed any finer.
  app.tangent(shell, wall);
  app.coincident(ring, wall);
  app.distance(shell, ring, 5.6);
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
  EXPECT_LT(evaluations, 300000);
}

}  // namespace
