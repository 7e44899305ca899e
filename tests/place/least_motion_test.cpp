#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>
#include <utility>
#include <vector>

#include "application/application.h"

// A change moves only what it must: what the constraints don't ask to turn keeps its direction.

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

struct scene {
  geometry* seen;  // keeps its direction
  dimension* changed;
  double value;  // that it gets
};

scene part_before_a_wall(application& app, const vec& at) {
  geometry *corner = app.point(at + vec{5, 0, 0}), *side = app.plane(at + vec{5, 0, 0}, x);
  app.set({corner, side, app.plane(at + vec{5, 10, 0}, y), app.point(at + vec{25, 10, 10})});
  return {side, app.distance(corner, app.fixed(app.plane(at, x)), 5), 12};
}

scene part_in_a_corner(application& app, const vec& at) {
  geometry *corner = app.point(at + vec{10, 20, 0}), *side = app.plane(at + vec{10, 20, 0}, x);
  app.set({corner, side, app.point(at + vec{10, 50, 0}), app.point(at + vec{40, 20, 30})});
  app.distance(corner, app.fixed(app.plane(at, y)), 20);
  return {side, app.distance(corner, app.fixed(app.plane(at, x)), 10), 15};
}

scene plane_beside_a_point(application& app, const vec& at) {
  geometry* plane = app.plane(at + vec{5, 5, 0}, x);
  return {plane, app.distance(plane, app.fixed(app.point(at)), 5), 6};
}

scene circle_over_a_floor(application& app, const vec& at) {
  geometry* circle = app.circle(at + 2 * z, z, 2);
  app.radius(circle, 2);
  return {circle, app.distance(circle, app.fixed(app.plane(at, z)), 2)->to_boundary(), 0.5};
}

TEST(changed_distance, shifts_without_a_turn) {
  for (const auto draw : {part_before_a_wall, part_in_a_corner, plane_beside_a_point, circle_over_a_floor})
    for (const vec& origin : {vec{}, vec{300, -200, 100}})
      for (const bool is_first : {true, false}) {
        application app;
        const scene drawn = draw(app, origin);
        const vec before = drawn.seen->along;
        if (!is_first) app.evaluate();
        drawn.changed->value = drawn.value;
        is_first ? app.evaluate() : (void)app.re_evaluate();
        EXPECT_TRUE(app.satisfied());
        EXPECT_LT(length(drawn.seen->along - before), 1e-9);
      }
}

// Both have to come down, but only one has to go aside.
TEST(free_bodies, shift_only_as_needed) {
  application app;
  const auto draw = [&app](const vec& corner) {
    return std::array{app.plane(corner, -z), app.plane(corner + 30 * z, z), app.plane(corner, -x)};
  };
  const auto lower = draw({40, 20, 20}), upper = draw({60, 70, 130});
  for (const auto& box : {lower, upper}) app.set({box[0], box[1], box[2]});
  app.coincident(app.fixed(app.plane({}, z)), lower[0]);
  app.coincident(lower[1], upper[0]);
  app.distance(lower[2], upper[2], 5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(lower[2]->at.x, 40, 1e-9);
  EXPECT_NEAR(std::abs(upper[2]->at.x - 40), 5, 1e-7);
}

// Three faces of a box and its corner.
struct box {
  geometry* corner;
  std::array<geometry*, 3> faces;
  box(application& app, const vec& at)
      : corner(app.point(at)), faces{app.plane(at, x), app.plane(at, y), app.plane(at, z)} {
    app.set({corner, faces[0], faces[1], faces[2], app.point(at + vec{10, 8, 6})});
  }
};

// One of three leans by 0.007. It is enough that each turns by less.
TEST(bodies, turn_no_further_than_they_need) {
  application app;
  struct block {
    geometry *front, *top;
  };
  const auto draw = [&](const vec& at, const vec& up) {
    const vec side = unit(cross(y, up));
    const block made{app.plane(at, cross(up, side)), app.plane(at, up)};
    app.set({app.plane(at, side), made.front, made.top});
    return made;
  };
  const block a = draw({0, 0, 1}, z), b = draw({3, 0, 1}, unit({0.0005, 0.0073, 1})), c = draw({1, 0, 2}, z);
  app.parallel(c.top, a.top);
  app.perpendicular(c.front, b.top);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_GT(dot(c.front->along, y), 0.99);
}

// Drawn a degree off, or moved by a degree after they were solved. Placed one by one, the last box would have
// to be perpendicular to two faces that are nearly parallel, and fall on its side.
TEST(bodies, lean_a_little_to_be_perpendicular) {
  for (const bool are_new : {true, false}) {
    application app;
    const box a(app, {}), b(app, {50, 30, 20}), c(app, {20, 40, 60});
    app.perpendicular(b.faces[0], a.faces[2]);
    app.distance(b.corner, a.faces[1], 30);
    app.perpendicular(c.faces[2], b.faces[1]);
    app.perpendicular(c.faces[1], a.faces[2]);
    app.distance(c.faces[2], b.faces[2], 40);
    if (!are_new) app.evaluate();
    for (const auto& [corner, axis] : {std::pair(a.corner, vec{1, 2, 1}), {b.corner, y}, {c.corner, x}})
      for (geometry* member : corner->set->members) member->move(motion::rotation(corner->at, axis, 0.02));
    are_new ? app.evaluate() : (void)app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    for (const box& each : {a, b, c}) {
      EXPECT_GT(each.faces[1]->along.y, 0.99) << are_new;
      EXPECT_GT(each.faces[2]->along.z, 0.99) << are_new;
    }
  }
}

// It is 1 above a ramp that rises by 0.05: to shift there takes 20. That its edge leans as well makes no
// difference.
TEST(bodies, turn_a_little_rather_than_shift_far) {
  for (const double lean : {0.0, 0.1, 0.3, 0.6}) {
    application app;
    geometry *foot = app.point({10, 0, 0}), *tip = app.point({10, 10, 0.5});
    geometry* edge = app.line({10, 0, 0}, {std::cos(lean), std::sin(lean), 0});
    app.set({foot, tip, edge});
    app.coincident(foot, app.fixed(app.plane({}, z)));
    app.coincident(tip, app.fixed(app.plane({}, unit({0.05, 0, 1}))));
    app.parallel(edge, app.fixed(app.line({0, 0, 5}, x)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(foot->at - vec{10, 0, 0}), 5) << lean;
  }
}

// Nor far along its rail, which leads to the wall at last.
TEST(bodies, turn_rather_than_run_along_a_rail) {
  application app;
  geometry *bead = app.point({-5, 4, 0}), *tip = app.point({1, 2, 2});
  app.set({bead, tip});
  app.coincident(bead, app.fixed(app.line({}, y)));
  app.distance(tip, app.fixed(app.plane({5, 2, 2}, unit({0.93, -0.01, -0.36}))), 1.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(bead->at - vec{-5, 4, 0}), 10);
}

// Alone, the second box would have to turn.
TEST(changed_distance, shifts_a_neighbour_along_before_it_turns_a_part) {
  application app;
  const box first(app, {5, 5, 5}), second(app, {25, 5, 5});
  for (int i = 0; i < 3; ++i) app.distance(first.faces[i], second.corner, i == 0 ? 20 : 0);
  geometry *wall = app.fixed(app.plane({}, x)), *floor = app.fixed(app.plane({}, z));
  app.distance(first.corner, floor, 5);
  app.distance(second.corner, wall, 27);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(first.corner->at - vec{7, 5, 5}), 1e-8);
  EXPECT_LT(length(second.corner->at - vec{27, 5, 5}), 1e-8);
}

// One of the two is enough, whichever was made first.
TEST(changed_distance, leaves_the_others_where_they_are) {
  for (const bool is_reversed : {false, true}) {
    application app;
    const auto made = [&](const vec& at) { return box(app, at).corner; };
    const vec places[] = {{0, 0, 0}, {20, 3, 4}, {40, 0, 7}};
    std::array<geometry*, 3> corners{};
    for (const int i : is_reversed ? std::array{2, 1, 0} : std::array{0, 1, 2}) corners[i] = made(places[i]);
    app.distance(app.fixed(app.point({-5, 0, 0})), corners[0], 5);
    app.distance(corners[0], corners[1], length(places[1]));
    app.distance(corners[1], corners[2], length(places[2] - places[1]) + 0.5);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(corners[0]->at - places[0]), 1e-8);
    EXPECT_LT(length(corners[1]->at - places[1]), 1e-8);
    EXPECT_NEAR(length(corners[2]->at - places[2]), 0.5, 1e-8);
  }
}

// Three plates hang together in a ring, by four rods.
TEST(changed_distance, moves_a_single_plate_if_that_is_enough) {
  application app;
  geometry *first[] = {app.point({1, -9, 2}), app.point({4, 4, 9}), app.point({9, 5, 2})},
           *second[] = {app.point({3, -7, 2}), app.point({-9, 8, -3}), app.point({-5, -6, 0})},
           *third[] = {app.point({0, 4, -2}), app.point({-6, 5, -5}), app.point({1, 4, 4})};
  for (const auto& plate : {first, second, third}) app.set({plate[0], plate[1], plate[2]});
  const auto join = [&app](geometry* a, geometry* b) { return app.distance(a, b, length(a->at - b->at)); };
  dimension* const rod = join(first[0], second[0]);
  join(first[1], second[1]), join(second[2], third[0]), join(third[1], first[2]);
  app.evaluate();
  rod->value += 1;
  const vec places[] = {first[1]->at, second[1]->at, third[1]->at};
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  const geometry* now[] = {first[1], second[1], third[1]};
  int moved = 0;
  for (int i = 0; i < 3; ++i) moved += length(now[i]->at - places[i]) > 1e-6;
  EXPECT_EQ(moved, 1);
}

// Beside the fixed floor and wall the first box can slide. Two others hang on it, one on the other.
TEST(changed_distance, moves_the_few_rather_than_the_many) {
  for (const bool is_first : {true, false}) {
    application app;
    const box slide(app, {5, 0, 0}), table(app, {25, 0, 0}), lamp(app, {45, 0, 0});
    app.coincident(slide.faces[1], app.fixed(app.plane({}, y)));
    app.coincident(slide.faces[2], app.fixed(app.plane({}, z)));
    dimension* const reach = app.distance(slide.faces[0], table.faces[0], 20);
    app.distance(table.faces[0], lamp.faces[0], 20);
    for (const int i : {1, 2})
      app.coincident(slide.faces[i], table.faces[i]), app.coincident(table.faces[i], lamp.faces[i]);
    if (!is_first) app.evaluate();
    reach->value = 22;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(slide.corner->at.x, 3, 1e-8) << is_first;
    EXPECT_NEAR(lamp.corner->at.x, 45, 1e-8) << is_first;
  }
}

// The one in the middle stands, whichever was made first.
TEST(free_bodies, dont_depend_on_the_order_in_which_they_were_made) {
  const vec places[] = {{0, 0, 0}, {20, 3, 4}, {15, 9, 7}, {-8, 2, 5}, {-3, -9, 1}};
  std::array<vec, 5> expected{};
  for (std::array<int, 5> order{0, 1, 2, 3, 4}; const int round : {0, 1, 2, 3, 4, 5}) {
    application app;
    std::array<geometry*, 5> corners{};
    for (const int i : order) corners[i] = box(app, places[i]).corner;
    for (const int i : order)
      if (const int next = (i + 1) % 5; i != 4)
        app.distance(corners[i], corners[next], length(places[i] - places[next]) + 0.1 * i + 0.2);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(corners[2]->at - places[2]), 1e-9);
    for (int i = 0; i < 5; ++i) {
      if (round == 0) expected[i] = corners[i]->at;
      EXPECT_LT(length(corners[i]->at - expected[i]), 1e-7) << round;
    }
    for (int i = 0; i < 17; ++i) std::ranges::next_permutation(order);
  }
}

// Whichever end of each was picked first. The part leans much, so each end sees the other in its own way.
TEST(mates, lead_to_one_place) {
  using mate = void (*)(application&, geometry * a, geometry * b);
  const auto apart = [](application& app, geometry* a, geometry* b) { app.distance(a, b, 7); };
  const auto touch = [](application& app, geometry* a, geometry* b) { app.tangent(a, b); };
  const auto mated = [&](auto make, mate join, double turn, bool is_first) {
    application app;
    geometry *own = make(app, 5), *corner = app.point({30, 4, 2}), *tip = app.point({40, 4, 2});
    geometry* held = app.fixed(make(app, 4));
    geometry* part = app.set({corner, tip, own});
    const motion lean = motion::translation({9, -20, 6}) * motion::rotation({30, 4, 2}, {1, 2, -1}, turn);
    for (geometry* each : part->members) each->move(lean);
    is_first ? join(app, own, held) : join(app, held, own);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    return std::array{corner->at, tip->at};
  };
  const auto plane = [](application& app, double) { return app.plane({20, 4, 2}, x); };
  const auto drum = [](application& app, double radius) {
    geometry* made = app.cylinder({20, 4, 2 * radius}, z, radius);
    return app.radius(made, radius), made;
  };
  const auto hoop = [](application& app, double radius) {
    geometry* made = app.circle({20, 4, 2 * radius}, z, radius);
    return app.radius(made, radius), made;
  };
  for (const double turn : {-1.4, -0.9, -0.3, -0.1, 0.1, 0.3, 0.9, 1.4}) {
    const auto expect_same = [&](auto make, mate join) {
      const auto first = mated(make, join, turn, true), second = mated(make, join, turn, false);
      for (const int i : {0, 1}) EXPECT_LT(length(first[i] - second[i]), 1e-6) << turn;
    };
    expect_same(plane, apart);
    expect_same(drum, touch);
    expect_same(hoop, touch);
  }
}

// All lengths of a braced ring grow, and it is free: who stays mustn't depend on which end was picked first.
TEST(braced_ring, grows_to_one_place) {
  const auto at = [](int i) { return vec{3 * std::cos(0.8 * i), 3 * std::sin(0.8 * i), 0.2 * (i % 3)}; };
  const auto grown = [&at](int swapped) {
    application app;
    std::vector<geometry*> corners;
    for (int i = 0; i < 8; ++i) corners.push_back(app.point(at(i)));
    for (int i = 0; i < 12; ++i) {
      const int from = i < 8 ? i : 2 * (i - 8), to = (from + (i < 8 ? 1 : 3)) % 8;
      const auto [first, second] = i == swapped ? std::pair(to, from) : std::pair(from, to);
      app.distance(corners[first], corners[second], 1.1 * length(at(from) - at(to)));
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    std::vector<vec> places;
    for (const geometry* each : corners) places.push_back(each->at);
    return places;
  };
  const std::vector<vec> expected = grown(-1);
  for (int swapped = 0; swapped < 12; ++swapped) {
    const std::vector<vec> found = grown(swapped);
    for (int i = 0; i < 8; ++i) EXPECT_LT(length(found[i] - expected[i]), 1e-9) << swapped;
  }
}

// Alone, the roller would have to go far along its axle until it touches the floor.
TEST(mates, move_neighbours_where_one_part_would_go_far) {
  application app;
  const vec along = unit({1, 0, 0.05});
  geometry *plate = app.plane({}, y), *hole = app.line({0, 30, 20}, along);
  geometry *roller = app.cylinder({0, 31, 28}, y, 5), *axle = app.line({0, 30, 23}, along);
  app.radius(roller, 5);
  app.set({plate, hole}), app.set({roller, axle});
  app.coincident(plate, app.fixed(app.plane({}, -y)));
  app.tangent(roller, app.fixed(app.plane({0, 0, 23}, z)));
  app.evaluate();
  const vec before = axle->at;
  app.coincident(axle, hole);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(axle->at - before), 10);
}

// A sleeve turns on its pin until its knob is near a face of that. The face looks more or less across the
// pin, which would have to go farther along itself.
TEST(mates, turn_a_sleeve_rather_than_shift_its_pin_far) {
  for (const double lean : {0.01, 0.25}) {
    application app;
    geometry *knob = app.point({3, 0, 6}), *bore = app.line({3, 0, 0}, x);
    geometry *face = app.plane({0, 5, 0}, unit({lean, 1, 0})), *pin = app.line({}, x);
    app.set({knob, bore}), app.set({face, pin});
    app.perpendicular(face, app.fixed(app.plane({}, z)));
    app.coincident(pin, bore);
    app.evaluate();
    app.distance(knob, face, 1);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(face->at - vec{0, 5, 0}), 10) << lean;
  }
}

// A part that only has to look another way turns where it is, wherever the origin may be.
TEST(parallel_edges, turn_a_part_about_its_middle) {
  application app;
  const vec middle{500, 300, 100};
  geometry* edge = app.line(middle, unit({1, 0.2, 0}));
  app.set({edge, app.point(middle + 10 * y), app.point(middle - 10 * y)});
  app.parallel(edge, app.fixed(app.line({}, x)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(edge->at - middle), 1e-6);
}

// Nearly parallel, they cross each other far off at another distance than they have here. A slight turn
// brings them side by side; a shift would have to be long.
TEST(nearly_parallel, come_side_by_side) {
  const vec start{2.001, 0, 0}, along = unit({0.001, 0.0003, 1});
  for (const bool are_drums : {false, true}) {
    application app;
    geometry *held = are_drums ? app.cylinder({}, z, 1) : app.line({}, z),
             *other = are_drums ? app.cylinder(start, along, 1) : app.line(start, along);
    app.fixed(held);
    are_drums ? app.tangent(held, other) : app.distance(held, other, 2);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(other->at - start), 0.1);
  }
}

// The axis runs along a plane, so it can't cross that of the drum where they are far enough apart.
TEST(nearly_parallel, can_only_fit_side_by_side) {
  for (const double height : {0.0, 0.5}) {
    application app;
    geometry *drum = app.cylinder({}, z, 1), *slot = app.plane({0, height, 0}, y);
    app.fixed(app.set({drum, slot}));
    const vec start{std::sqrt(4 - height * height) + 0.01, height + 0.01, 0};
    geometry *roller = app.cylinder(start, unit({0.01, 0.01, 1}), 1), *axis = app.line(start, roller->along),
             *body = app.set({roller, axis});
    app.tangent(roller, drum);
    app.coincident(axis, slot);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << height;
    EXPECT_EQ(app.status(body), HXL3_G_WELL_DEFINED) << height;  // it only slides along itself
  }
}

// Each rests on the floor and against the one before it, and they lean this way and that.
TEST(nearly_parallel, rollers_on_a_floor_come_side_by_side) {
  for (const double lean : {1e-4, 0.01, 0.05}) {
    application app;
    geometry *before = app.cylinder({}, z, 1), *floor = app.plane({0, -1, 0}, y);
    app.fixed(app.set({before, floor}));
    for (int i = 1; i < 5; ++i) {
      const vec at{2.0 * i + 0.001, -0.002, 0},
          along = unit({lean * std::sin(2 * i), lean * std::cos(3 * i), 1});
      geometry* roller = app.cylinder(at, along, 1);
      app.set({roller, app.plane(at, along)});
      app.tangent(before, roller);
      app.tangent(roller, floor);
      before = roller;
    }
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << lean;
    EXPECT_LT(length(before->at - vec{8, 0, 0}), 0.1) << lean;
    EXPECT_LT(length(cross(before->along, z)), 1e-8) << lean;
  }
}

// They are said to be parallel, and lean so much that their axes cross near by.
TEST(nearly_parallel, a_roller_stays_outside_the_drum) {
  for (int i = 0; i < 40; ++i) {
    application app;
    geometry *drum = app.cylinder({}, z, 1), *up = app.line({}, z);
    app.fixed(app.set({drum, up}));
    const vec start{1.6, 0, 0};
    geometry* roller =
        app.cylinder(start, unit({0.15 * std::cos(0.15 * i), 0.15 * std::sin(0.15 * i), 1}), 0.5);
    app.set({roller, app.plane(start, roller->along)});
    app.tangent(roller, drum);
    app.parallel(roller, up);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(std::hypot(roller->at.x, roller->at.y), 1.5, 1e-7);
  }
}

// A door on its pin, with something far from that, opens on in its sense.
TEST(changed_angle, goes_on_in_its_sense) {
  application app;
  geometry *frame = app.plane({}, -y), *sill = app.plane({}, -z), *pin = app.cylinder({100, 0, 50}, z, 1);
  app.fixed(app.set({frame, sill, pin}));
  const vec at{100.3, 0.2, 2};
  geometry *front = app.plane(at, -y), *bottom = app.plane(at, -z), *eye = app.cylinder({100, 0, 60}, z, 1);
  app.set({front, bottom, eye, app.sphere({170, -3, 100}, 2), app.plane(at + vec{80, 4, 190}, x)});
  app.concentric(pin, eye);
  app.distance(bottom, sill, 2);
  dimension* angle = app.angle(front, frame, 0.1);
  app.evaluate();
  const double sense = front->along.x < 0 ? -1 : 1;
  for (const double value : {1.0, 2.0, 0.1, 2.5}) {
    angle->value = value;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(sense * std::atan2(front->along.x, -front->along.y), value, 1e-6);
  }
}

// Below the floor, down to it and away again, also when the model has got another point in the meantime.
TEST(changed_distance, keeps_its_side_through_zero) {
  for (const bool is_another_added : {false, true}) {
    application app;
    geometry *floor = app.fixed(app.plane({}, z)), *point = app.point({1, 2, -5});
    dimension* height = app.distance(point, floor, 5);
    for (const double value : {5.0, 0.0, 3.0}) {
      if (is_another_added && value == 3.0) app.distance(app.point({50, 0, 9}), floor, 9);
      height->value = value;
      app.evaluate();
      EXPECT_NEAR(point->at.z, -value, 1e-6);
    }
  }
}

// A door that was shut opens to the side where it was, and what has come together parts the way that it came.
TEST(changed_value, leads_back_through_zero) {
  using make = geometry* (*)(application&, const vec&);
  const make point = [](application& app, const vec& at) { return app.point(at); };
  const make post = [](application& app, const vec& at) { return app.line(at, z); };
  const make arm = [](application& app, const vec& at) {
    geometry* made = app.line({}, unit(at));
    app.coincident(made, app.fixed(app.point({})));
    return made;
  };
  const struct {
    make held, moving;
    vec at;
  } cases[] = {{point, point, {3, 4, 0}}, {post, point, {3, -4, 2}}, {post, post, {-3, 4, 0}},
               {post, arm, {0.3, 0, 1}},  {post, arm, {-0.3, 0, 1}}, {post, arm, {0, 0.3, -1}}};
  for (const auto& [held, moving, at] : cases)
    for (const bool is_full : {false, true}) {
      application app;
      geometry *first = app.fixed(held(app, {})), *second = moving(app, at);
      const vec along = second->along;
      dimension* between =
          moving == arm ? app.angle(first, second, std::acos(dot(along, z))) : app.distance(first, second, 5);
      for (const double value : {between->value, 0.0, between->value}) {
        between->value = value;
        is_full ? app.evaluate() : void(app.re_evaluate());
        EXPECT_TRUE(app.satisfied());
      }
      EXPECT_LT(length(second->at - (moving == arm ? vec{} : at)) + length(second->along - along), 1e-6);
    }
}

// As soon as one leaned, they would pass each other far off.
TEST(changed_angle, leaves_axes_side_by_side) {
  for (const bool do_touch : {false, true}) {
    application app(1e-8, 1000);
    auto* pin = app.fixed(app.cylinder({0, 12, 0}, {1, 0, 0}, 4));
    auto* roller = app.cylinder({0, 0, 0}, {1, 0, 0}, 8);
    auto* wall = app.fixed(app.plane({0, 0, 0}, unit({2, 1, 0})));
    auto* face = app.plane({0, 5, 0}, unit({0.2, 0.5, 1}));
    auto* far_end = app.point({0, 0, 20});
    app.set({roller, face, far_end});
    do_touch ? app.tangent(roller, pin) : app.distance(roller, pin, 12);
    auto* angle = app.angle(face, wall, std::acos(dot(face->along, wall->along)));
    app.evaluate();
    const vec before = far_end->at;
    angle->value += 0.02;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(far_end->at - before), 2);
  }
}

// It is shut, turned round on the table, and opened.
TEST(changed_angle, opens_a_laptop_away_from_its_keys) {
  application app;
  geometry *keys = app.line({}, x), *hinge = app.line({}, y), *pin = app.line({}, y);
  geometry* screen = app.line({}, {std::cos(2.0), 0, std::sin(2.0)});
  app.fixed(app.set({keys, hinge}));
  app.set({screen, pin});
  app.coincident(hinge, pin);
  dimension* angle = app.angle(keys, screen, 2);
  for (const double value : {2.0, 0.0}) {
    angle->value = value;
    app.evaluate();
  }
  for (geometry* each : {keys, hinge, pin, screen})
    each->along = motion::rotation({}, z, 3).turn(each->along);
  angle->value = 2;
  app.evaluate();
  EXPECT_NEAR(screen->along.z, std::sin(2.0), 1e-6);
}

// A part that got or lost a face while it lay on another one, or was turned there.
TEST(changed_distance, leads_back_after_its_parts_have_changed) {
  enum { gets_face, loses_face, is_turned };
  for (const auto what : {gets_face, loses_face, is_turned}) {
    application app;
    const vec at{3, 4, 0};
    geometry *corner = app.point({}), *edge = app.line({}, x), *face = app.plane({}, y);
    geometry *part = app.set({corner, edge, face}), *end = app.point(at);
    app.set({end, app.line(at, x), app.line(at, y)});
    dimension* between = app.distance(corner, end, 5);
    for (const double value : {5.0, 0.0}) {
      between->value = value;
      app.evaluate();
    }
    if (what == gets_face) app.move_to_set(app.plane({}, {1, 2, 3}), part);
    if (what == loses_face) app.erase(face);
    if (what == is_turned)
      for (geometry* each : {edge, face}) each->along = motion::rotation({}, z, 2).turn(each->along);
    for (const double value : {0.0, 5.0}) {
      between->value = value;
      app.evaluate();
    }
    EXPECT_LT(length(end->at - corner->at - at), 1e-6) << what;
  }
}

// A step that would take the radius below zero comes out on the other side.
TEST(free_radius, is_never_negative) {
  for (const double from : {2.0, 3.0, 5.0}) {
    application app;
    geometry* ball = app.sphere({from, 0, 0}, 1);
    app.concentric(ball, app.fixed(app.point({})));
    app.coincident(app.fixed(app.point({1, 0, 0})), ball);
    app.evaluate();
    EXPECT_NEAR(ball->radius, 1, 1e-7);
  }
}

// A ring beside another one, drawn leaning: it needn't grow around that.
TEST(free_radius, stays_where_a_ring_only_has_to_turn) {
  application app;
  const vec axis = unit({0.86, -0.343, 0.379});
  auto* ring = app.circle({-2.929, -4.763, -7.322}, unit({0.778, -0.215, 0.59}), 2.71);
  app.tangent(ring, app.fixed(app.circle({-3.33, 1.897, -4.926}, axis, 2.78)));
  app.concentric(ring, app.fixed(app.line({-3.497, -3.867, -5.108}, axis)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ring->radius, 2.71, 0.02);
}

// Drawn roughly: one side has to lean a little, or else the other end would be smaller.
TEST(free_radius, stays_where_a_line_beside_it_can_turn) {
  application app;
  auto *sheet = app.fixed(app.plane({}, {0, 0, 1})), *level = app.fixed(app.line({}, {1, 0, 0}));
  auto *left = app.circle({1, 1, 0}, {0, 0, 1}, 0.55), *right = app.circle({5, 1.1, 0}, {0, 0, 1}, 0.5);
  auto *top = app.line({3, 1.6, 0}, unit({1, 0.02, 0})), *bottom = app.line({3, 0.45, 0}, unit({1, 0.03, 0}));
  for (auto* each : {left, right, top, bottom}) app.coincident(each, sheet);
  for (auto* round : {left, right})
    for (auto* side : {top, bottom}) app.tangent(round, side);
  app.parallel(top, level);
  app.radius(left, 0.5);
  app.distance(left, right, 4);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_DOUBLE_EQ(right->radius, 0.5);
}

// Two plates of three points each. A rod ties points of both, or a point to the ground.
struct rod {
  int from, to;  // from 6 on, on the ground
};
struct linkage {
  std::vector<vec> points;  // of the plates, and then on the ground
  std::vector<rod> rods;
  int longer;
};

TEST(linked_plates, go_no_further_than_a_longer_rod_asks) {
  const linkage linkages[] = {
      {{{2, 2, 0}, {1, 1, 0}, {2, 2, 2}, {5, 1, 2}, {3, 1, 1}, {5, 1, 1}, {4, 1, -2}, {2, 1, -2}},
       {{0, 6}, {3, 7}, {3, 1}, {5, 2}},
       0},
      {{{0, 1, 0}, {1, 2, 1}, {2, 2, 0}, {4, 2, 2}, {5, 2, 1}, {3, 1, 1}, {4, 1, -2}, {3, 2, -2}},
       {{2, 6}, {4, 7}, {4, 2}, {3, 1}, {5, 1}},
       2},
  };
  for (const auto& [points, rods, longer] : linkages)
    for (const bool is_first : {true, false}) {
      application app;
      std::vector<geometry*> at;
      for (const vec& each : points) at.push_back(app.point(each));
      app.set({at[0], at[1], at[2]});
      app.set({at[3], at[4], at[5]});
      for (geometry* each : std::span(at).subspan(6)) app.fixed(each);
      std::vector<dimension*> lengths;
      for (const auto& [from, to] : rods)
        lengths.push_back(app.distance(at[from], at[to], length(points[from] - points[to])));
      if (!is_first) app.evaluate();
      lengths[longer]->value += 0.3;
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      for (std::size_t i = 0; i < at.size(); ++i) EXPECT_LT(length(at[i]->at - points[i]), 0.7) << i;
    }
}

// What each link asks for adds up towards both ends, and not along the whole chain.
TEST(a_chain_that_grows, stays_where_its_middle_is) {
  application app;
  std::vector<geometry*> planes;
  constexpr int count = 41;
  for (int i = 0; i < count; ++i) {
    planes.push_back(app.plane(i * x, x));
    if (i > 0) app.distance(planes[i - 1], planes[i], 1.1);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < count; ++i) EXPECT_LT(std::abs(planes[i]->at.x - i), 2.01);
}

// Five shafts that turn together hang on it, and a lid on the last of them.
TEST(a_housing, stays_when_its_shafts_turn) {
  application app;
  geometry *floor = app.plane({}, z), *side = app.plane({}, x), *housing = app.set({floor, side});
  geometry* before = side;
  dimension* crank = nullptr;
  for (int i = 0; i < 5; ++i) {
    const vec at = 10 * i * x;
    geometry *bore = app.line(at, z), *shaft = app.line(at, z), *foot = app.plane(at, z),
             *flat = app.plane(at, x);
    app.move_to_set(bore, housing);
    app.set({shaft, foot, flat});
    app.coincident(shaft, bore);
    app.coincident(foot, floor);
    i == 0 ? void(crank = app.angle(flat, side, 0)) : void(app.parallel(flat, before));
    before = flat;
  }
  geometry* lid = app.plane({5, 5, 8}, -z);
  app.set({lid, app.plane({5, 5, 8}, x)});
  app.distance(before->set->members[1], lid, 8);
  app.evaluate();
  crank->value = 0.25;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(side->along, x);
}

// Each brick lies flush with those beside and below it, which says most things twice. Drawn with gaps, all
// come together around where they are.
TEST(a_wall_with_gaps, closes_around_its_middle) {
  application app;
  struct brick {
    geometry *left, *right, *bottom, *top, *front;
  };
  constexpr int width = 10;
  std::vector<brick> bricks;
  std::vector<vec> drawn;
  for (int i = 0; i < width * width; ++i) {
    const vec at{2.1 * (i % width), 0.1 * (i % 3), 1.1 * (i / width)};
    const brick b{app.plane(at, -1 * x), app.plane(at + 2 * x, x), app.plane(at, -1 * z),
                  app.plane(at + z, z), app.plane(at, -1 * y)};
    app.set({b.left, b.right, b.bottom, b.top, b.front});
    const brick* beside = i % width != 0 ? &bricks[i - 1] : nullptr;
    const brick* below = i >= width ? &bricks[i - width] : nullptr;
    if (beside) app.coincident(b.left, beside->right);
    if (below) app.coincident(b.bottom, below->top);
    if (beside && !below) app.coincident(b.bottom, beside->bottom);
    if (below && !beside) app.coincident(b.left, below->left);
    for (const brick* other : {beside, below})
      if (other) app.coincident(b.front, other->front);
    bricks.push_back(b);
    drawn.push_back(at);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  vec gone{};
  for (int i = 0; i < width * width; ++i) gone = gone + bricks[i].left->at - drawn[i];
  EXPECT_LT(length(gone), 1e-6);
}

// Its square is infinite, so no way there is the nearest.
TEST(a_distance_without_end, moves_nothing) {
  for (const double asked : {1e308, std::numeric_limits<double>::infinity()}) {
    application app;
    geometry* point = app.point({1, 2, 3});
    dimension* endless = app.distance(point, app.fixed(app.point({})), asked);
    app.evaluate();
    EXPECT_NE(app.status(endless), HXL3_D_SOLVED);
    EXPECT_EQ(point->at, (vec{1, 2, 3}));
  }
}

TEST(a_point_without_end, does_not_take_its_body_along) {
  application app;
  geometry *edge = app.line({0, 1, 0.5}, {1, 0.1, 0}), *corner = app.point({5, 2, 2});
  geometry* endless = app.point({std::numeric_limits<double>::infinity(), 2, 2});
  app.set({edge, corner, endless});
  app.parallel(edge, app.fixed(app.line({}, x)));
  app.coincident(corner, app.fixed(app.point({})));
  app.distance(endless, app.fixed(app.point({0, 9, 0})), 3);
  app.evaluate();
  EXPECT_TRUE(std::isfinite(length(edge->at)));
  EXPECT_TRUE(std::isfinite(length(corner->at)));
}

TEST(least_motion, keeps_radii_that_need_not_change) {
  application app;
  geometry* ring = app.circle({-0.82, 1.9, -2.54}, y, 1);
  app.tangent(ring, app.fixed(app.sphere({2.24, -0.71, 0.64}, 1)));
  app.tangent(ring, app.fixed(app.sphere({-0.57, 1.53, 1.75}, 1)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ring->radius, 1, 1e-9);
}

// A line through two points, all in a plane.
std::vector<geometry*> segment(application& app, geometry* in, const vec& from, const vec& to) {
  const std::vector<geometry*> drawn{app.line(from, to - from), app.point(from), app.point(to)};
  for (geometry* each : drawn) app.coincident(each, in);
  for (int i : {1, 2}) app.coincident(drawn[i], drawn[0]);
  return drawn;
}

TEST(segments, lean_a_little_to_stand_across_each_other) {
  application app;
  const auto on_floor = segment(app, app.fixed(app.plane({}, z)), {-5, 9.965, 0}, {5, 10.035, 0}),
             on_wall = segment(app, app.fixed(app.plane({}, x)), {0, -5, 4.9}, {0, 5, 5.1});
  app.angle(on_wall[0], on_floor[0], std::numbers::pi / 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_GT(std::abs(on_wall[0]->along.y), 0.9);
}

// Their lines cross 2 away.
TEST(segments, meet_where_their_ends_are) {
  application app;
  geometry* paper = app.fixed(app.plane({}, z));
  const vec end{10, 0, 0}, begin{9.92, 0.08, 0};
  const auto first = segment(app, paper, {}, end),
             second = segment(app, paper, begin, begin + vec{10, -0.3, 0});
  app.coincident(first[2], second[1]);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(first[2]->at - end), 0.3);
}

}  // namespace
