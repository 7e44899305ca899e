/*
 * Checks the search for closest points, the bounding radii and the separation of a moving pair.
 * Expected distances come from the in_memory functions on the same shapes, or from numbers worked
 * out by hand. The randomized tests build geometry with make, turn the application's node geometry
 * into a value and compare the results. The later tests use fixed positions that are hard for an
 * iterative search. A random_values object lives through a whole test, so the shapes of one pair
 * depend on the draws for the pairs before it.
 */
#include "values/closest_pair.h"

#include <gtest/gtest.h>

#include <numbers>
#include <optional>

#include "application/application.h"
#include "application/measure.h"
#include "nodes/g_node.h"
#include "support/random_values.h"
#include "values/bounding_radii.h"

namespace {

using in_memory::curve_point, in_memory::geometry, in_memory::surface_point;
using std::numbers::pi;

vec to_vec(const HXL3_vec_3d& v) { return {v.x, v.y, v.z}; }

// A geometry of each kind. Curves and surfaces are open, with random curvature.
geometry* make(application& app, int kind, random_values& random) {
  // All numbers are drawn before the switch, so the kinds make the same calls on random whether
  // they use the results or not. Another order of these calls would change the geometry of all
  // later pairs.
  const vec at = to_vec(random.point()), along = to_vec(random.direction());
  const double size = random.number(0.5, 2.5), a = random.number(-1, 1), b = random.number(-1, 1);
  // The derivatives must match the point: for t = 1, a = 0.5, b = 1 the offset is (2, 0.5, 1), the
  // first derivative (2, 1, 3) and the second (0, 1, 6). The constant 2 keeps the tangent from
  // vanishing. Capture by copy lets the function be called after make returns.
  const auto arc = [=](double t) {
    return curve_point{
        at + vec{2 * t, a * t * t, b * t * t * t}, {2, 2 * a * t, 3 * b * t * t}, {0, 2 * a, 6 * b * t}};
  };
  switch (kind) {
    case 0: return app.point(at);
    case 1: return app.line(at, along);
    case 2: return app.plane(at, along);
    case 3: return app.circle(at, along, size);
    case 4: return app.cylinder(at, along, size);
    case 5: return app.sphere(at, size);
    // The first radius is at least 1, so it exceeds the 0.5 of the tube and the torus keeps its
    // hole.
    case 6: return app.torus(at, along, size + 0.5, 0.5);
    // The angle is between 0.1 and 0.7 radians, far from both a cylinder and a plane.
    case 7: return app.cone(at, along, size, 0.1 + 0.6 * std::abs(a));
    case 8: return app.ellipse(at, along, across(along), size + 0.5, 0.5 * size);
    case 9: return app.curve(arc, {-1, 1});
    case 10: return app.sweep(arc, along, {-1, 1});
    default:
      return app.surface(
          [=](double u, double v) {
            // The order is point, u, v, uu, uv, vv. The height has no term in v * v, so the last
            // derivative is zero.
            return surface_point{at + vec{2 * u, 2 * v, a * u * u + b * u * v},
                                 {2, 0, 2 * a * u + b * v},
                                 {0, 2, b * u},
                                 {0, 0, 2 * a},
                                 {0, 0, b},
                                 {}};
          },
          {-1, 1}, {-1, 1});
  }
}

TEST(closest_pair, has_the_distance_that_the_application_measures) {
  // Must match the cases of make, where 11 is the surface by default. A larger number would only
  // repeat surfaces.
  constexpr int kinds = 12;
  random_values random;
  // Each unordered pair is taken once. For first = 11 the inner bound drops to 11, which leaves
  // out two surfaces: 78 - 1 = 77 pairs.
  for (int first = 0; first < kinds; ++first)
    for (int second = first; second < kinds - (first == kinds - 1); ++second) {
      application app;
      const geometry *a = make(app, first, random), *b = make(app, second, random);
      const auto value = [&](const geometry* g) {
        return HXL3_new_geo_3d(*app.node(const_cast<geometry*>(g))->geometry);
      };
      const HXL3_closest_pair found = HXL3_find_closest_pair(value(a), value(b));
      EXPECT_NEAR(found.distance, in_memory::gap(in_memory::shape_of(*a), in_memory::shape_of(*b)), 1e-6)
          << first << ' ' << second;
      // The points must be as far apart as the reported distance, so a right number with wrong
      // points fails. As no side is required here, this also rules out a negative distance.
      EXPECT_NEAR(distance(found.first, found.second), found.distance, 1e-6) << first << ' ' << second;
    }
}

// The side of a plane, a cylinder or a sphere.
TEST(closest_pair, has_a_signed_distance_from_a_required_side) {
  random_values random;
  // The numbers are kinds of make: the sided shape is compared with a circle, torus, ellipse,
  // curve and surface.
  for (const int sided : {2, 4, 5})
    for (const int other : {3, 6, 8, 9, 11})
      for (const int side : {1, -1}) {
        application app;
        const geometry *a = make(app, sided, random), *b = make(app, other, random);
        const auto value = [&](const geometry* g) {
          return HXL3_new_geo_3d(*app.node(const_cast<geometry*>(g))->geometry);
        };
        const auto on_side = static_cast<std::int8_t>(side);
        const double asked = in_memory::gap_on_side(in_memory::shape_of(*a), side, in_memory::shape_of(*b));
        EXPECT_NEAR(HXL3_find_closest_pair(value(a), value(b), {on_side, 0}).distance, asked, 1e-6)
            << sided << ' ' << other << ' ' << side;
        // The sides are listed in the order of the values, so the required side moves to the
        // second place. The sign belongs to the sided shape, and swapping the arguments must not
        // change it.
        EXPECT_NEAR(HXL3_find_closest_pair(value(b), value(a), {0, on_side}).distance, asked, 1e-6)
            << sided << ' ' << other << ' ' << side;
      }
}

// The bound is exact for some values with the same centre.
TEST(bounding_radii, limit_the_depth_inside_a_cylinder_or_sphere) {
  random_values random;
  for (const int container : {4, 5})
    for (int other = 0; other < 12; ++other)
      for (int i = 0; i < 20; ++i) {
        application app;
        geometry *outer = make(app, container, random), *inner = make(app, other, random);
        // Even rounds put both shapes at the same centre, where the bound can be reached. Odd
        // rounds keep the random offset and test only the inequality.
        if (i % 2 == 0) inner->move(motion::translation(outer->at - inner->at));
        const HXL3_geo_3d in = HXL3_new_geo_3d(*app.node(inner)->geometry),
                          out = HXL3_new_geo_3d(*app.node(outer)->geometry);
        const auto radii = [](const HXL3_geo_3d& value) {
          return HXL3_find_bounding_radii({value, HXL3_moving_shape::representation::core});
        };
        const double depth = HXL3_find_closest_pair(out, in, {-1, 0}).distance,
                     most = HXL3_max_containment_depth(radii(out), radii(in));
        // Written as a negated comparison because the depth may be NaN: NaN > x is false, so such
        // a pair passes, whereas EXPECT_LE would fail.
        EXPECT_FALSE(depth > most + 1e-9) << container << ' ' << other;
        // A point at the centre of a sphere of radius 2 is 2 deep, and no position is deeper.
        // Likewise a concentric circle, ellipse or sphere attains the bound in a sphere.
        const bool is_exact =
            other == 0 || other == container || (container == 5 && (other == 3 || other == 8));
        if (i % 2 == 0 && is_exact && !std::isnan(depth)) {
          EXPECT_NEAR(depth, most, 1e-9) << container << ' ' << other;
        }
      }
}

// Other local minima are nearly as close, or Newton's method starts at a singular point.
TEST(closest_pair, is_found_in_special_positions) {
  application app;
  const vec x{1, 0, 0}, z{0, 0, 1};
  const double eighth = pi / 4;
  const auto parabola = [](double t) { return curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  const auto wave = [](double t) {
    return curve_point{{t, 3 * std::sin(t), 0}, {1, 3 * std::cos(t), 0}, {0, -3 * std::sin(t), 0}};
  };
  // The second line runs level with the cone's apex at z = -2 and 9 from the axis, so it is 9 *
  // sin(pi / 4) = sqrt(40.5) away. In the third case the apexes lie at z = -1 and 3 - 2.414 =
  // 0.586, hence 1.586 * sin(pi / 4) = 1.121. The circle has the parabola's own radius of
  // curvature at the vertex, 0.5. The end of the wave at t = 3 is 5.77901 from the point, against
  // 5.77886 for the true minimum.
  const struct {
    geometry *first, *second;
    double apart;
  } cases[] = {
      {app.line({}, z), app.cone({}, z, 2, eighth), 0},  // through the apex
      {app.line({9, 0, -2}, {0, 1, 0}), app.cone({}, z, 2, eighth), std::sqrt(40.5)},
      {app.cone({}, z, 1, eighth), app.cone({0, 0, 3}, z, 1, 0.5 * eighth),
       (4 - 1 / std::tan(0.5 * eighth)) * std::sin(eighth)},  // inside the other
      {app.cone({}, z, 1, eighth), app.cone({}, -z, 1, eighth), 0},
      {app.cone({0, 0, 1}, z, 1, eighth), app.cone({0, 0, -1}, -z, 1, eighth), 0},
      {app.cone({0, 0, 3}, z, 1, eighth), app.cone({0, 0, -3}, -z, 1, eighth), 4},
      {app.cone({}, z, 3, eighth), app.torus({}, z, 4, 0.8), 0},  // intersects it all around
      {app.circle({}, z, 2), app.circle({}, z, 3), 1},
      {app.circle({0, 0.5, 0}, z, 0.5), app.curve(parabola, {-1, 1}), 0},   // touches its vertex
      {app.point({4.1, -5.25, 0}), app.curve(wave, {-3, 3}), 5.778861749},  // the end is nearly as close
      {app.sphere({}, 2), app.sphere({0.5, 0, 0}, 1.5), 0},                 // contact from inside
      {app.sphere({1, 2, 3}, 2), app.plane({1, 2, 3}, x), 0},
  };
  int i = 0;
  for (const auto& [first, second, apart] : cases) {
    const auto value = [&app](geometry* g) { return HXL3_new_geo_3d(*app.node(g)->geometry); };
    const HXL3_closest_pair found = HXL3_find_closest_pair(value(first), value(second));
    EXPECT_NEAR(found.distance, apart, 1e-7) << i;
    EXPECT_NEAR(distance(found.first, found.second), apart, 1e-7) << i;
    ++i;
  }
}

// The direction of the closest points doesn't lead to the distance.
TEST(find_separation, leads_out_of_a_ring) {
  application app;
  const auto value = [&](geometry* g) { return HXL3_new_geo_3d(*app.node(g)->geometry); };
  geometry *ring = app.circle({}, {0, 0, 1}, 2), *point = app.point({0.5, 0, 0});
  HXL3_moving_pair pair(value(ring), value(point));
  // The point is 2 - 0.5 = 1.5 from the ring. For a clearance of 3, a rise of sqrt(9 - 2.25) =
  // 2.598 is enough, so the result must be at least 3 - 2.598 = 0.402.
  EXPECT_NEAR(pair.find_separation(1).distance, 1.5, 1e-9);
  // Straight up is one way.
  EXPECT_GE(pair.find_separation(3).distance, 3 - std::sqrt(3 * 3 - 1.5 * 1.5) - 1e-6);
}

// A point in contact with a cone is always separated to the same side, whatever its rounding error.
TEST(find_separation, of_a_contact_does_not_depend_on_rounding) {
  application app;
  const auto value = [&](geometry* g) { return HXL3_new_geo_3d(*app.node(g)->geometry); };
  geometry* cone = app.cone({1, 2, 3}, {0, 0, 1}, 1, 0.4);
  random_values random;
  std::optional<HXL3_dir_3d> side;
  for (int i = 0; i < 20; ++i) {
    // At the height of the cone's centre its radius is 1, so (2, 2, 3) lies on the surface. The
    // offset of 1e-13 puts the point a hair to one side or the other.
    geometry* point = app.point(vec{2, 2, 3} + 1e-13 * to_vec(random.direction()));
    const HXL3_closest_pair found = HXL3_moving_pair(value(cone), value(point)).find_separation(1);
    if (!side) side = found.direction;
    // The first round sets the reference. A flip to the other side would give about -1, while 0.99
    // allows some 8 degrees.
    EXPECT_GT(dot(found.direction, *side), 0.99) << i;
  }
}

// The ball belongs inside of a cone, or in front of a surface. Each search for closest points evaluates the
// surface a few times.
TEST(find_separation, takes_few_searches_to_lead_a_ball_through_a_surface) {
  application app;
  const auto value = [&](geometry* g) { return HXL3_new_geo_3d(*app.node(g)->geometry); };
  int evaluations = 0;
  // Counts through a reference, so the test can measure how much work a search does.
  const auto flat = [&evaluations](double u, double v) {
    ++evaluations;
    return surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  geometry *cone = app.cone({}, {0, 0, 1}, 10, pi / 6), *floor = app.surface(flat, {-90, 90}, {-90, 90});
  for (const double behind : {-1.0, 0.5, 3.0, 6.0}) {  // the centre of the ball
    const double radius = 4, depth = radius + behind;
    // A step of d away from the axis moves the centre only d * cos(pi / 6) from the slanted
    // surface, hence the division. For behind = 3 the centre is at x = 13.46, and the ball must
    // move 4 + 3 = 7. With -1 the centre is already on the right side and 3 remain.
    geometry *outside = app.sphere({10 + behind / std::cos(pi / 6), 0, 0}, radius),
             *below = app.sphere({0, 0, -behind}, radius);
    HXL3_moving_pair at_cone(value(cone), value(outside), {-1, 1}),
        at_floor(value(floor), value(below), {1, 1});
    EXPECT_NEAR(at_cone.find_separation(0).distance, -depth, 1e-6);
    // Reset here so that neither building the pairs nor the cone's search counts.
    evaluations = 0;
    EXPECT_NEAR(at_floor.find_separation(0).distance, -depth, 1e-6);
    EXPECT_LT(evaluations, 500) << behind;
  }
}

}  // namespace
