#include <gtest/gtest.h>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, z{0, 0, 1};

// Bars of 2 that lie on a table, hinged to each other.
struct linkage {
  explicit linkage(double at_height = 0) : table(app.fixed(app.plane(at_height * z, z))) {}

  geometry* add_bar(geometry* hinge, const vec& at) {
    geometry *from = app.line(at, z), *to = app.line(at + 2 * x, z), *foot = app.plane(at, -z);
    app.set({from, to, foot});
    others.push_back(app.coincident(table, foot));
    others.push_back(app.coincident(hinge, from));
    return to;
  }

  application app;
  geometry* table;
  std::vector<application::dimension*> others;
};

}  // namespace

TEST(joint_loop, closes_as_far_as_its_bars_reach) {
  for (const double way : {0.5, 5.0, 7.99, 8.01, 20.0, 1e300}) {
    SCOPED_TRACE(way);
    linkage bars;
    application& app = bars.app;
    geometry* end = app.fixed(app.line({}, z));
    std::vector<geometry*> hinges;
    for (int i = 0; i < 4; ++i) hinges.push_back(end = bars.add_bar(end, 2 * i * x));
    const std::size_t in_ring = bars.others.size();
    geometry* beside = hinges[1];
    for (int i = 2; i < 5; ++i) beside = bars.add_bar(beside, 2 * i * x);
    app.evaluate();
    auto* last = app.coincident(end, app.fixed(app.line(way * x, z)));
    app.evaluate();
    EXPECT_EQ(static_cast<bool>(app.satisfied(last)), way < 8);
    for (std::size_t i = 0; i < bars.others.size(); ++i) {
      EXPECT_TRUE(app.satisfied(bars.others[i]));
      if (i >= in_ring) {
        EXPECT_EQ(app.status(bars.others[i]), HXL3_D_SOLVED);
      }
    }
  }
}

// A slab on a plate, and a sleeve on a pin that leans by half a degree: their faces become parallel only
// where the sleeve is turned to one side.
TEST(joint_loop, closes_by_a_turn_that_is_hardly_felt) {
  for (const double turned : {0.1, 1.0, 2.5}) {
    application app;
    const vec leaning = unit({0, 0.01, 1});
    const motion drawn = motion::rotation({}, leaning, turned);
    auto *top = app.plane({}, z), *pin = app.line({}, leaning);
    app.fixed(app.set({top, pin}));
    auto *foot = app.plane({}, -z), *wall = app.plane(5 * x, x);
    app.set({foot, wall});
    auto *hole = app.line({}, leaning), *side = app.plane(drawn(2 * x), drawn.turn(x));
    app.set({hole, side});
    app.coincident(top, foot);
    app.coincident(pin, hole);
    app.evaluate();
    app.coincident(wall, side);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << turned;
  }
}

// Plates lie on each other between a floor and a shelf. For each height of the shelf, one combination of
// plates has to be turned over.
TEST(joint_loop, closes_whichever_plates_have_to_turn_over) {
  constexpr int count = 5;
  for (int turned_over = 0; turned_over < 1 << count; ++turned_over) {
    application app;
    geometry* below = app.fixed(app.plane({}, z));
    double drawn_at = 0, height = 0;
    for (int i = 0; i < count; ++i) {
      const double thickness = 1 << i;
      geometry *bottom = app.plane(drawn_at * z, z), *top = app.plane((drawn_at += thickness) * z, z);
      app.set({bottom, top});
      app.coincident(below, bottom);
      app.evaluate();
      below = top;
      height += turned_over & 1 << i ? -thickness : thickness;
    }
    app.coincident(below, app.fixed(app.plane(height * z, z)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << height;
  }
}

// Plates on a table, joined by a pin. The groove of one leans by a little more than the angular tolerance.
TEST(joint_loop, closes_where_only_tolerances_add_up) {
  for (const double leaning : {1e-12, 1.2e-11, 1.8e-11}) {
    application app;
    const vec y{0, 1, 0};
    const motion drawn = motion::rotation({}, z, 0.3) * motion::rotation({}, x, leaning);
    auto *table = app.plane({}, z), *rail = app.line({}, y);
    app.fixed(app.set({table, rail}));
    auto *foot = app.plane({}, -z), *groove = app.line({}, drawn.turn(y)), *pin = app.line(5 * x, z);
    app.set({foot, groove, pin});
    auto *other_foot = app.plane({}, -z), *hole = app.line(8 * x, z);
    app.set({other_foot, hole});
    app.coincident(table, foot);
    app.coincident(table, other_foot);
    app.coincident(pin, hole);
    app.evaluate();
    app.coincident(rail, groove);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << leaning;
  }
}

// Two axes hold a bracket on a wall, where a picture hangs askew. Their edges are only apart if they are
// parallel.
TEST(joint_loop, closes_where_lines_become_parallel) {
  for (const double turned : {0.1, 0.3, 0.7}) {
    application app;
    const vec y{0, 1, 0};
    auto *wall = app.plane({}, y), *upright = app.line({}, z), *level = app.line({}, x);
    app.fixed(app.set({wall, upright, level}));
    auto *first = app.line({}, z), *second = app.line({}, x), *bracket = app.line(5 * z, x);
    app.set({first, second, bracket});
    auto *back = app.plane({}, -y), *picture = app.line(4.3 * z, motion::rotation({}, y, turned).turn(x));
    app.set({back, picture});
    app.coincident(upright, first);
    app.coincident(level, second);
    app.coincident(wall, back);
    app.evaluate();
    app.distance(bracket, picture, 1);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << turned;
  }
}
