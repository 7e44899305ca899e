/*
 * Puts two geometries at a distance, on a common axis or in the same place, evaluates, and checks
 * that the result holds. Most tests draw their pairs at random through the fixture, over many
 * combinations of types. The others start from chosen places close to a solution, or where several
 * solutions exist, and check that the solver takes a near one or the one on the side that is
 * asked. Where a test limits the movement, satisfied constraints alone are not enough.
 */
#include <gtest/gtest.h>

#include <random>

#include "application/application.h"

namespace {

// Each test gets a new fixture and so starts the generator from the same seed, whichever tests ran
// before it.
class pair_of_geometries : public testing::Test {
 protected:
  double between(double low, double high) { return std::uniform_real_distribution<>(low, high)(random_); }
  vec somewhere(double reach) {
    return {between(-reach, reach), between(-reach, reach), between(-reach, reach)};
  }
  // Sizes stay in ranges that later tests rely on: tori and ellipses have the same size each time
  // and cones the same angle, so that two of a type can coincide.
  application::geometry* make(application& app, HXL3_g_type type) {
    const vec at = somewhere(5), along = unit(somewhere(1));
    switch (type) {
      case HXL3_POINT: return app.point(at);
      case HXL3_LINE: return app.line(at, along);
      case HXL3_PLANE: return app.plane(at, along);
      case HXL3_CIRCLE: return app.circle(at, along, between(0.5, 3));
      case HXL3_CYLINDER: return app.cylinder(at, along, between(0.5, 3));
      case HXL3_TORUS: return app.torus(at, along, 3, 1);
      case HXL3_CONE: return app.cone(at, along, between(0.5, 3), 0.4);
      case HXL3_ELLIPSE: return app.ellipse(at, along, across(along), 3, 2);
      default: return app.sphere(at, between(0.5, 3));
    }
  }

  std::mt19937 random_{1};
};

// The types for which the tests choose between a distance to the centre and one to the boundary.
bool is_round(HXL3_g_type type) {
  return type == HXL3_CIRCLE || type == HXL3_CYLINDER || type == HXL3_SPHERE;
}

// Near or far, inside or outside: there is always a place at the distance.
TEST_F(pair_of_geometries, finds_every_distance) {
  // Runs through the types by their numbers, so the enumerators from point to sphere have to
  // follow each other without gaps.
  for (int fixed = HXL3_POINT; fixed <= HXL3_SPHERE; ++fixed)
    for (int moved = HXL3_POINT; moved <= HXL3_SPHERE; ++moved)
      for (int centres = 0; centres < 4; ++centres)
        for (int start = 0; start < 3; ++start) {
          application app;
          const auto fixed_type = HXL3_g_type(fixed), moved_type = HXL3_g_type(moved);
          auto* d = app.distance(app.fixed(make(app, fixed_type)), make(app, moved_type), between(0.2, 6));
          // Bit 0 of centres belongs to the fixed geometry and bit 1 to the moved one: 1 measures
          // from the centre of the fixed to the boundary of the moved. Where a type is not round,
          // its bit only adds more random starts.
          if (is_round(fixed_type)) d->first.meets = centres & 1 ? HXL3_DIM_TO_CENTRE : HXL3_DIM_TO_BOUNDARY;
          if (is_round(moved_type)) d->second.meets = centres & 2 ? HXL3_DIM_TO_CENTRE : HXL3_DIM_TO_BOUNDARY;
          app.evaluate();
          EXPECT_EQ(app.status(d), HXL3_D_SOLVED) << fixed << ' ' << moved << ' ' << centres;
          EXPECT_TRUE(app.satisfied());
        }
}

// A suite of its own, because gtest does not allow TEST and TEST_F under one suite name.
TEST(pair_of_round_geometries, hardly_moves_when_it_is_hardly_off) {
  for (const double tilt : {-0.003, 0.003}) {
    application app;
    // Without the tilt the rim passes through (0, 3, 4), which is 4 from the centre of the ball
    // and 2 from its surface, just as asked. A tilt of 0.003 puts it off by about 0.009, too
    // little to or too much by its sign, so a large move would mean another solution was taken.
    auto* ring = app.circle({0, 0, 4}, unit({-1, tilt, 0}), 3);
    app.distance(ring, app.fixed(app.sphere({4, 3, 4}, 2)), 2)->to_boundary();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(ring->at - vec{0, 0, 4}), 0.1);
  }
  // The inner ball has 3 - 1 = 2 of room when centred, so the gaps ask for centres 0.1, 0.01 and 0
  // apart. The last is the limit at which the two are concentric. The bound of 0.11 just admits
  // the first.
  for (const double gap : {1.9, 1.99, 2.0}) {
    application app;
    auto* inner = app.sphere({0.01, 0, 0}, 1);
    app.distance(inner, app.fixed(app.sphere({0, 0, 0}, 3)), gap)->to_boundary();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(inner->at), 0.11);
  }
}

// Also where there is no room inside of the circle, or a place in which the two are linked.
TEST_F(pair_of_geometries, stays_at_its_distance_from_the_rim) {
  for (HXL3_g_type type : {HXL3_LINE, HXL3_PLANE, HXL3_CIRCLE})
    for (int start = 0; start < 60; ++start) {
      application app;
      auto *rim = app.fixed(make(app, HXL3_CIRCLE)), *moved = make(app, type);
      auto* d = app.distance(rim, moved, between(0.2, 6))->to_boundary();
      app.evaluate();
      EXPECT_EQ(app.status(d), HXL3_D_SOLVED) << type << ' ' << start;
      EXPECT_TRUE(app.satisfied());
      // A second evaluation starts from a solved place and has to leave it alone.
      const vec placed = moved->at;
      app.evaluate();
      EXPECT_LT(length(moved->at - placed), 1e-6) << type << ' ' << start;
    }
}

TEST_F(pair_of_geometries, hardly_moves_when_it_is_hardly_off) {
  for (HXL3_g_type fixed : {HXL3_LINE, HXL3_CIRCLE, HXL3_CYLINDER, HXL3_SPHERE, HXL3_TORUS, HXL3_ELLIPSE})
    for (HXL3_g_type moved : {HXL3_POINT, HXL3_LINE, HXL3_CIRCLE, HXL3_CYLINDER, HXL3_TORUS, HXL3_ELLIPSE})
      for (int start = 0; start < 5; ++start) {
        application app;
        auto* free = make(app, moved);
        auto* d = app.distance(free, app.fixed(make(app, fixed)), between(0.2, 2))->to_boundary();
        // The radius is held at its present value, so that a change of size cannot make up for the
        // nudge.
        if (is_round(moved)) app.radius(free, free->radius);
        app.evaluate();
        // Some of these pairs may have no solution at the drawn distance, and only a solved one
        // can be tested for staying put.
        if (app.status(d) != HXL3_D_SOLVED) continue;
        free->at = free->at + 1e-6 * somewhere(1);
        const vec placed = free->at;
        app.evaluate();
        EXPECT_LT(length(free->at - placed), 1e-4) << fixed << ' ' << moved << ' ' << start;
      }
}

TEST_F(pair_of_geometries, stays_inside_a_rim) {
  for (HXL3_g_type type : {HXL3_POINT, HXL3_SPHERE}) {
    application app;
    // Both start 0.9 inside the rim: 2 - 1.1 for the point, 2 - 0.6 - 0.5 for the ball. To be 1
    // away they have to move inwards by 0.1, whereas a solution outside would lie beyond the
    // bound.
    auto* inside = type == HXL3_POINT ? app.point({1.1, 0, 0}) : app.sphere({0.6, 0, 0}, 0.5);
    if (type == HXL3_SPHERE) app.radius(inside, 0.5);
    app.distance(inside, app.fixed(app.circle({}, {0, 0, 1}, 2)), 1)->to_boundary();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(inside->at), 1.1);
  }
}

// Though a plane or line that leans runs out of the cylinder somewhere.
TEST_F(pair_of_geometries, stays_inside_a_cylinder_while_it_leans) {
  for (HXL3_g_type type : {HXL3_LINE, HXL3_CYLINDER}) {
    application app;
    const vec at{0, 0.98, 0}, along{0.001, 0, 1};
    auto *drum = app.fixed(app.cylinder({}, {0, 0, 1}, 1.5)),
         *inside = type == HXL3_LINE ? app.line(at, along) : app.cylinder(at, along, 0.2);
    if (type == HXL3_CYLINDER) app.radius(inside, 0.2);
    app.parallel(inside, drum);
    app.distance(inside, drum, type == HXL3_CYLINDER ? 0.3 : 0.5)->to_boundary();
    // Tells inside from outside. With the axes 1 apart the gap within the drum is 1.5 - 1 = 0.5,
    // or 0.3 for the cylinder of radius 0.2, so both distances hold together only inside.
    app.distance(inside, drum, 1)->to_centre();
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

TEST_F(pair_of_geometries, stays_beside_two_rails_while_it_leans) {
  application app;
  // At radius 2 the axis belongs 4.2 from one rail and 5 from the other, which is near y = 2.97
  // and z = 2.97. It starts close to that and only leans.
  auto* drum = app.cylinder({0, 3, 3}, unit({1, 0.02, -0.01}), 2);
  auto *rail = app.fixed(app.line({2, 0, 0}, {1, 0, 0})), *other = app.fixed(app.line({1, 7, 0}, {1, 0, 0}));
  app.parallel(drum, rail);
  app.distance(drum, rail, 2.2)->to_boundary();
  app.distance(drum, other, 3)->to_boundary();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST_F(pair_of_geometries, keeps_a_whole_circle_on_the_side_that_is_asked) {
  for (HXL3_half_space side : {HXL3_HALF_SPACE_POSITIVE, HXL3_HALF_SPACE_NEGATIVE}) {
    application app;
    // The tilted circle reaches 2 * 0.6 = 1.2 below and above its centre. At this tilt the centre
    // belongs at z = 1.9 or -1.9, and for the negative side the whole circle has to pass through
    // the floor.
    auto *circle = app.circle({0, 0, 4}, {0.6, 0, 0.8}, 2), *floor = app.fixed(app.plane({}, {0, 0, 1}));
    app.radius(circle, 2);
    app.distance(circle, floor, 0.7)->to_boundary()->on_side(floor, side);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

TEST_F(pair_of_geometries, finds_its_distance_on_the_side_that_is_asked) {
  const vec up = {0, 0, 1};
  // The radii add up to 2, so the pipe starts overlapping the post at 0.3 and 1.5 and clear of it
  // at 3.5. The side has to decide, not the start.
  for (double start : {0.3, 1.5, 3.5})
    for (HXL3_half_space side : {HXL3_HALF_SPACE_POSITIVE, HXL3_HALF_SPACE_NEGATIVE})
      for (bool is_of_post : {false, true}) {
        application app;
        auto *post = app.fixed(app.cylinder({}, up, 1)), *pipe = app.cylinder({start, 0, 0}, up, 1);
        app.radius(pipe, 1);
        app.parallel(pipe, post);
        app.distance(pipe, post, 0.7)->to_boundary()->on_side(is_of_post ? post : pipe, side);
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
      }
}

// The distance is as large as the radius, so that an axis that touches the cone would seem to keep it.
TEST_F(pair_of_geometries, is_measured_along_a_common_normal) {
  application app;
  auto *cone = app.fixed(app.cone({}, {0, 0, 1}, 1, 0.4)), *cylinder = app.cylinder({-4, 0, 0}, {1, 1, 1}, 1);
  app.radius(cylinder, 1);
  auto* gap = app.distance(cylinder, cone, 1)->to_boundary();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  vec places[2];
  for (int i : {0, 1}) {
    double at[3];
    // Fetches the point at which the distance touches each surface, first on the cone and then on
    // the cylinder.
    HXL3_enquire_help_point(app.system(), app.node(i == 0 ? cone : cylinder), app.node(gap), at);
    places[i] = {at[0], at[1], at[2]};
  }
  const vec across = places[1] - places[0];
  // The outward normal of the cone at the point found: radial, but tilted down by the half angle
  // of 0.4, as the cone widens upwards. The connection has to run along it and also be
  // perpendicular to the cylinder's axis.
  const vec normal = std::cos(0.4) * unit({places[0].x, places[0].y, 0}) - std::sin(0.4) * vec{0, 0, 1};
  EXPECT_LT(length(cross(across, normal)), 1e-6);
  EXPECT_LT(std::abs(dot(across, cylinder->along)), 1e-6);
}

// Ellipses, cones and tori are evaluated, and have an axis all the same.
TEST_F(pair_of_geometries, has_common_axes_and_places) {
  const auto join = [this](HXL3_d_type type, HXL3_g_type fixed, HXL3_g_type moved) {
    application app;
    auto *held = app.fixed(make(app, fixed)), *free = make(app, moved);
    auto* d = type == HXL3_CONCENTRIC ? app.concentric(held, free) : app.coincident(held, free);
    app.evaluate();
    EXPECT_EQ(app.status(d), HXL3_D_SOLVED) << type << ' ' << fixed << ' ' << moved;
    EXPECT_TRUE(app.satisfied());
  };
  for (HXL3_g_type evaluated : {HXL3_CONE, HXL3_ELLIPSE}) {
    for (HXL3_g_type other : {HXL3_POINT, HXL3_LINE, HXL3_CIRCLE, HXL3_CYLINDER, HXL3_SPHERE, HXL3_CONE}) {
      join(HXL3_CONCENTRIC, evaluated, other);
      join(HXL3_CONCENTRIC, other, evaluated);
    }
  }
  // Cones of different radius but equal angle still coincide after a shift along the axis: radii 1
  // and 2 need one of 1 / tan(0.4), about 2.37.
  for (HXL3_g_type type : {HXL3_TORUS, HXL3_CONE, HXL3_ELLIPSE}) join(HXL3_COINCIDENT, type, type);
}

}  // namespace
