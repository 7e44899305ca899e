// Evaluations with a list: what is listed stays in place, the first before the others.
#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

using in_memory::geometry;
const vec x{1, 0, 0}, z{0, 0, 1};

// The order of the list is the order of precedence, so callers put the geometry that must stay
// first. The flag chooses between the two entry points, and both are held to the same
// expectations.
void evaluate(application& app, std::initializer_list<geometry*> listed, bool again) {
  std::vector<HXL3_g_node*> nodes;
  for (geometry* g : listed) nodes.push_back(app.node(g));
  if (again)
    HXL3_re_evaluate(app.system(), int(nodes.size()), nodes.data(), false, HXL3_EVALUATE_STANDARD);
  else
    HXL3_evaluate(app.system(), int(nodes.size()), nodes.data(), HXL3_EVALUATE_STANDARD);
}

class listed : public testing::TestWithParam<bool> {};

TEST_P(listed, first_point_stays_and_second_moves) {
  // Both orders are tried, so that a solver which happens to favour the older point, or the one at
  // the origin, can't pass.
  for (bool swapped : {false, true}) {
    application app;
    auto *a = app.point({0, 0, 0}), *b = app.point({10, 0, 0});
    auto* d = app.distance(a, b, 10);
    // Solves the model as it was built, so that the new value is the only thing left to satisfy in
    // the evaluation below.
    app.evaluate();
    d->value = 20;
    auto *first = swapped ? b : a, *second = swapped ? a : b;
    const vec at = first->at;
    evaluate(app, {first, second}, GetParam());
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(first->at - at), 1e-6) << swapped;
    // The sign is left open because the second point lies on either side: b should go to 20 when a
    // stays, and a to -10 when b stays at 10. Comparing x alone also demands that the move is
    // along the line through both.
    EXPECT_NEAR(std::abs(second->at.x - first->at.x), 20, 1e-6);
  }
}

TEST_P(listed, body_stays_and_its_neighbours_move) {
  for (int which = 0; which < 4; ++which) {
    application app;
    geometry* faces[8];
    geometry* sets[4];
    for (int i = 0; i < 4; ++i) {
      faces[2 * i] = app.plane({10. * i, 0, 0}, x);
      // Body i reaches from 10i to 10i + 5, so body 1 takes up 10 to 15 and body 2 begins at 20.
      // Each gap is therefore 5, which is what the distances ask for at first.
      faces[2 * i + 1] = app.plane({10. * i + 5, 0, 0}, x);
      sets[i] = app.set({faces[2 * i], faces[2 * i + 1], app.point({10. * i, 1, 1})});
    }
    application::dimension* d[3];
    for (int i = 0; i < 3; ++i) d[i] = app.distance(faces[2 * i + 1], faces[2 * i + 2], 5);
    app.evaluate();
    for (auto* each : d) each->value = 9;
    const vec at = sets[which]->members[2]->at;
    // Three of the four bodies are listed, wrapping round at the end: for 3 the list is 3, 0, 1,
    // and body 2 is left out. The listed bodies need not be neighbours of the first in the row.
    evaluate(app, {sets[which], sets[(which + 1) % 4], sets[(which + 2) % 4]}, GetParam());
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(sets[which]->members[2]->at - at), 1e-6) << which;
  }
}

// A triangle of points: the first stays, and the second stays in its direction, the third in their plane.
TEST_P(listed, three_points) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.point({10, 0, 0}), *c = app.point({3, 7, 0});
  auto* ab = app.distance(a, b, 10);
  // The starting lengths fit the points: b to c is 7 across and 7 up, c to a is 3 and 7, giving
  // the roots of 98 and 58. The new sides 12, 11 and 6 still close a triangle, as 11 + 6 is more
  // than 12.
  auto* bc = app.distance(b, c, std::sqrt(98.));
  auto* ca = app.distance(c, a, std::sqrt(58.));
  app.evaluate();
  ab->value = 12;
  bc->value = 11;
  ca->value = 6;
  evaluate(app, {b, a, c}, GetParam());
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(b->at - vec{10, 0, 0}), 1e-6);
  // b holds its place, a may only slide along the x axis they shared, and c may move freely within
  // z = 0.
  EXPECT_LT(std::abs(a->at.y) + std::abs(a->at.z), 1e-6);
  EXPECT_LT(std::abs(c->at.z), 1e-6);
}

// Alone in its list, any geometry stays.
TEST_P(listed, chain_of_points_about_the_listed_end) {
  for (int n : {3, 6, 20}) {
    application app;
    std::vector<geometry*> p;
    std::vector<application::dimension*> d;
    // Heights alternate between 0 and 1, so the chain isn't straight and neighbours are the root
    // of 101 apart. Every link then has to grow to 12 while the far end stays.
    for (int i = 0; i < n; ++i) p.push_back(app.point({10. * i, 0, double(i % 2)}));
    for (int i = 1; i < n; ++i) d.push_back(app.distance(p[i - 1], p[i], std::sqrt(101.)));
    app.evaluate();
    for (auto* each : d) each->value = 12;
    const vec at = p[n - 1]->at;
    evaluate(app, {p[n - 1]}, GetParam());
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(p[n - 1]->at - at), 1e-6) << n;
  }
}

// A group that touches one fixed plane slides on it, and the listed geometry stays.
TEST_P(listed, on_a_table) {
  for (bool second : {false, true}) {
    application app;
    auto* table = app.fixed(app.plane({}, z));
    geometry *legs[2], *sides[2], *sets[2];
    for (int i = 0; i < 2; ++i) {
      legs[i] = app.plane({20. * i, 0, 0}, z);
      sides[i] = app.plane({20. * i, 0, 0}, x);
      sets[i] = app.set({legs[i], sides[i], app.point({20. * i, 1, 0})});
      app.coincident(legs[i], table);
    }
    auto* d = app.distance(sides[0], sides[1], 20);
    app.evaluate();
    // The gap grows by 30, and the group that isn't listed has to make up all of it while its leg
    // stays on the table.
    d->value = 50;
    const vec at = sets[second]->members[2]->at;
    evaluate(app, {sets[second]}, GetParam());
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(sets[second]->members[2]->at - at), 1e-6) << second;
  }
}

// First evaluation of loose parts with new constraints: the listed one stays.
TEST_P(listed, newly_joined_parts) {
  for (bool second : {false, true}) {
    application app;
    geometry *faces[2], *sets[2];
    for (int i = 0; i < 2; ++i) {
      // The second face is turned by 45 degrees about z and stands 20 away, so one of the parts
      // has to turn as well as shift. There is no evaluation before the listed one.
      faces[i] = app.plane({20. * i, 0, 0}, i ? unit(vec{1, 1, 0}) : x);
      sets[i] = app.set({faces[i], app.point({20. * i, 1, 0}), app.point({20. * i, 1, 8})});
    }
    app.coincident(faces[0], faces[1]);
    const vec at = sets[second]->members[1]->at, at2 = sets[second]->members[2]->at;
    // The negated flag serves as the index of the other part, so both are listed and only their
    // order changes.
    evaluate(app, {sets[second], sets[!second]}, GetParam());
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(sets[second]->members[1]->at - at), 1e-6) << second;
    // Two points 8 apart are compared, since one alone would not notice the part turning about it.
    EXPECT_LT(length(sets[second]->members[2]->at - at2), 1e-6) << second;
  }
}

INSTANTIATE_TEST_SUITE_P(all, listed, testing::Bool(), [](auto& i) { return i.param ? "again" : "anew"; });

}  // namespace
