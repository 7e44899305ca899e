// Bodies that have to be placed simultaneously.

#include "decompose/coupled_groups.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A rigid body whose two pins are lines along z, so bars joined at their pins turn about z.
struct bar {
  geometry *start, *end, *set;
};

// The pins enter the set first, start before end, and code that reads members[0] and members[1]
// relies on this order.
bar add_bar(application& app, const vec& from, const vec& to) {
  const bar made{app.line(from, z), app.line(to, z), app.set({})};
  for (geometry* pin : {made.start, made.end}) app.move_to_set(pin, made.set);
  return made;
}

// Linkages of four bars on a table, each on the coupler of the one before, all drawn a little off.
struct linkages {
  application app;
  std::vector<geometry*> bars;  // three for each
  std::vector<dimension*> cranks;

  explicit linkages(int count) {
    geometry* table = app.fixed(app.plane({}, z));
    bar base = add_bar(app, {}, 10 * x);
    app.fixed(base.set);
    for (int i = 0; i < count; ++i) {
      // The next linkage builds on the places of the base pins as drawn. For the first one, p =
      // (0, 0, 0) and q = (10, 0, 0) put a at (1, 8, 0.01) and b at (9, 7, -0.02).
      const vec p = base.start->at, q = base.end->at, a = p + vec{1, 8, 0.01}, b = q + vec{-1, 7, -0.02};
      const bar crank = add_bar(app, p + 0.03 * z, a), coupler = add_bar(app, a + 0.02 * x, b),
                rocker = add_bar(app, b - 0.02 * x, q);
      for (const bar& each : {crank, coupler, rocker}) {
        // A face on the table keeps each bar from tilting or lifting, so only movement within the
        // table's plane is left to the pins.
        geometry* face = app.plane(each.start->at, z);
        app.move_to_set(face, each.set);
        app.coincident(face, table);
        bars.push_back(each.set);
      }
      app.concentric(crank.start, base.start);
      app.concentric(crank.end, coupler.start);
      app.concentric(coupler.end, rocker.start);
      app.concentric(rocker.end, base.end);
      // The two planes start out parallel, one on the crank and one on the base. Their angle takes
      // the single freedom that a four-bar linkage has, and changing its value turns the crank.
      geometry *own_side = app.plane(p, x), *side = app.plane(p, x);
      app.move_to_set(own_side, crank.set);
      app.move_to_set(side, base.set);
      cranks.push_back(app.angle(side, own_side, 0)->about(base.start));
      // The coupler carries the next linkage, so each one depends on those before it but not on
      // those after it.
      base = coupler;
    }
  }
};

TEST(coupled_groups, are_placed_one_after_the_other) {
  linkages model(4);
  model.app.evaluate();
  EXPECT_TRUE(model.app.satisfied());
  for (geometry* bar : model.bars) EXPECT_EQ(model.app.status(bar), HXL3_G_WELL_DEFINED);
}

TEST(coupled_groups, move_only_when_a_change_leads_to_them) {
  linkages model(4);
  model.app.evaluate();
  // The middle of the two pins, which are the first members of each set.
  const auto middle = [](const geometry* bar) { return 0.5 * (bar->members[0]->at + bar->members[1]->at); };
  std::vector<vec> before;
  for (const geometry* bar : model.bars) before.push_back(middle(bar));
  model.cranks[2]->value += 0.05;
  EXPECT_EQ(model.app.re_evaluate(), HXL3_INCREMENTAL);
  EXPECT_TRUE(model.app.satisfied());
  // There are three bars for each linkage, so the crank at index 2 drives bars 6 to 11. Bars 0 to
  // 5 come before it and must stay within 1e-3.
  for (std::size_t i = 0; i < model.bars.size(); ++i)
    EXPECT_EQ(length(middle(model.bars[i]) - before[i]) > 1e-3, i >= 6) << i;
}

TEST(coupled_groups, stay_unfolded_however_far_a_change_leads) {  // the seat of a chair on crossed legs
  application app;
  geometry *table = app.fixed(app.plane({}, z)), *floor = app.fixed(app.plane({}, y));
  // The legs are 20 long and their feet 10 apart, which puts the seat at the root of 400 - 100,
  // about 17.32.
  const double half = 5, height = std::sqrt(400 - 4 * half * half);
  const bar leg = add_bar(app, {-half, 0, 0}, {half, height, 0}),
            other = add_bar(app, {half, 0, 0}, {-half, height, 0});
  const bar seat = add_bar(app, leg.end->at, leg.end->at + x);
  // Returns the part after moving it, so that a new part can be added to a body within the call
  // that constrains it.
  const auto add = [&](const bar& to, geometry* part) { return app.move_to_set(part, to.set), part; };
  geometry* top = add(seat, app.plane(leg.end->at, y));
  for (const bar& each : {leg, other, seat}) app.coincident(add(each, app.plane({}, z)), table);
  // The legs cross at half height, where one pivot joins their middles.
  app.concentric(add(leg, app.line({0, height / 2, 0}, z)), add(other, app.line({0, height / 2, 0}, z)));
  app.concentric(leg.start, app.fixed(app.line(leg.start->at, z)));
  app.concentric(leg.end, seat.start);
  app.coincident(other.start, floor);
  app.coincident(other.end, top);
  dimension* lift = app.distance(top, floor, height);
  app.evaluate();
  // Near the full length of 20 the legs are almost upright and the two ways to fold them lie close
  // together. The sequence returns to 19.7 between large changes to provoke a jump to the wrong
  // one.
  for (const double changed : {19.7, 8.0, 19.7, 14.0, 19.7, 3.0}) {
    lift->value = changed;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied());
    // One foot is fixed at x = -5 and the other stands the root of 400 - changed² to its right. At
    // 8.0 that is 18.33 - 5 = 13.33, while the folded solution would lie to the left of the fixed
    // foot.
    EXPECT_NEAR(other.start->at.x, std::sqrt(400 - changed * changed) - half, 1e-6) << changed;
  }
}

TEST(coupled_groups, keep_the_sense_of_angles_about_an_axis) {
  // Each size comes with both signs, since an angle without a sense would accept either side.
  for (const double angle : {0.4, -0.4, 2.0, -2.0}) {
    application app;
    geometry *axis = app.fixed(app.line({}, z)), *side = app.fixed(app.plane({}, x));
    geometry *pin = app.line({0.01, 0, 0}, z), *top = app.plane({}, z);
    // Drawn 0.1 beyond the angle, near enough to show which side is meant.
    geometry* own_side = app.plane({}, {std::cos(angle + 0.1), std::sin(angle + 0.1), 0});
    app.set({pin, top, own_side});
    app.concentric(pin, axis);
    app.coincident(top, app.fixed(app.plane({}, z)));
    app.angle(side, own_side, angle)->about(axis);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The arc tangent of both components keeps the sign and the quadrant, so -2.0 isn't mistaken
    // for 2.0.
    EXPECT_NEAR(std::atan2(own_side->along.y, own_side->along.x), angle, 1e-3);
  }
}

// Pins hold a plate upright, and the plate holds them, however far apart they are. Only its height is free,
// and both heads lie on it.
TEST(coupled_groups, join_a_large_plate_and_one_of_its_small_pins) {
  application app;
  geometry *base = app.set({}), *plate = app.set({}), *top = app.plane(z, z);
  app.move_to_set(top, plate);
  HXL3_model_part part;
  // The plate comes first and the pins follow, so they have the indices 0, 1 and 2 used below. The
  // base is fixed and isn't among the bodies, although the mates refer to its lines.
  std::vector<geometry*> bodies{plate};
  std::vector<dimension*> mates;
  for (const vec& at : {vec{}, 20 * x}) {
    geometry *lower = app.line(at, z), *upper = app.line(at, z), *pin = app.line(at, z),
             *head = app.plane(at + z, z);
    app.move_to_set(lower, base);
    app.move_to_set(upper, plate);
    bodies.push_back(app.set({pin, head}));
    for (dimension* each :
         {app.coincident(pin, lower), app.coincident(pin, upper), app.coincident(head, top)})
      mates.push_back(each);
  }
  app.fixed(base);
  app.evaluate();
  for (geometry* body : bodies) {
    // Each body is followed directly by its members.
    part.nodes.push_back(app.node(body));
    for (geometry* member : body->members) part.nodes.push_back(app.node(member));
  }
  for (dimension* mate : mates) part.constraints.push_back(app.node(mate));
  const auto groups = HXL3_find_coupled_groups(HXL3_body_graph(part), {0, 1, 2}, {0, 0, 0}, 20);
  ASSERT_EQ(groups.size(), 2);
  EXPECT_EQ(groups[0].size(), 1);  // the pin that doesn't determine the height
  EXPECT_EQ(groups[1].size(), 2);
}

// Each disc touches the two others, and one of them rests on the floor.
TEST(coupled_groups, of_circles_in_a_plane_touch_as_drawn) {
  application app;
  geometry *paper = app.fixed(app.plane({}, z)), *floor = app.fixed(app.line({}, x));
  // Discs that touch have centres as far apart as their radii add up to. With the first centre at
  // (0, 5) and the second at height 9, 5 + 3 = 8 puts the second at x = 6.93, close to the drawn
  // 7.1. The third could lie on either side of the line between them and must stay on the drawn
  // one.
  const vec drawn[] = {{0, 5.1, 0.02}, {7.1, 9, 0}, {1.6, 13.1, -0.03}};
  const double radii[] = {5, 3, 3.5};
  std::vector<geometry*> discs;
  for (int i = 0; i < 3; ++i) {
    discs.push_back(app.circle(drawn[i], unit(vec{0.01, 0, 1}), radii[i]));
    app.coincident(discs[i], paper);
    app.radius(discs[i], radii[i]);
  }
  for (int i = 0; i < 3; ++i) app.tangent(discs[i], discs[(i + 1) % 3]);
  app.tangent(discs[0], floor);
  app.distance(discs[0], app.fixed(app.point({0, 5, 0})), 0);
  app.distance(discs[1], floor, 9)->to_centre();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(app.status(discs[i]), HXL3_G_WELL_DEFINED);
    EXPECT_LT(length(discs[i]->at - drawn[i]), 0.5);
  }
}

// A roof of pyramids with redundant bars: around a small core, its points are placed one after the other.
TEST(coupled_groups, leave_a_wide_roof_exact_and_in_place) {
  // Two layers of 39 by 39 points, 3042 in all, with the lower one shifted by half a cell.
  constexpr int n = 38, row = n + 1;
  application app;
  std::vector<vec> places;
  std::vector<geometry*> nodes;
  for (const vec& first : {vec{0, 0, 1}, vec{0.5, 0.5, 0.3}})
    for (int i = 0; i < row * row; ++i) {
      // Small waves in the height keep the layers from being exactly flat and regular.
      places.push_back(first + vec{double(i / row), double(i % row), 0.05 * std::sin(i)});
      nodes.push_back(
          app.point(places.back() + 0.02 * vec{std::sin(7 * i), std::sin(11 * i), std::sin(13 * i)}));
    }
  std::vector<std::pair<int, int>> bars;
  for (int i = 0; i < std::ssize(places); ++i)
    for (int k = 0; k < i; ++k)
      if (length(places[i] - places[k]) < 1.2) bars.push_back({i, k});
  // The limit of 1.2 takes neighbours along the grid, about 1 apart, and the sides of the
  // pyramids, at most about 1.07, but not the diagonals of a cell at 1.41. This gives 11857 bars
  // for 9126 coordinates, and they can all hold because their lengths come from the same places.
  const auto length_of = [&places](const auto& bar) {
    return length(places[bar.first] - places[bar.second]);
  };
  for (const auto& bar : bars) app.distance(nodes[bar.first], nodes[bar.second], length_of(bar));
  app.evaluate();
  // Nothing is fixed here, so the lengths alone would also allow the whole roof to drift or turn.
  // This check rules that out.
  for (std::size_t i = 0; i < places.size(); ++i) ASSERT_LT(length(nodes[i]->at - places[i]), 0.02);
  for (const auto& bar : bars)
    ASSERT_NEAR(length(nodes[bar.first]->at - nodes[bar.second]->at), length_of(bar), 2e-10);
}

}  // namespace
