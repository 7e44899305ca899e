/*
 * Puts geometry beside curves, sweeps and surfaces and checks where it ends up. The fixture's
 * tests build one constraint by hand, tie it to given parameters of the curve or surface and solve
 * a list with it, then compare the result with a place worked out beforehand or with a projection
 * onto the known geometry. Tests that move a curve, sweep or surface set up the same chain
 * themselves, with the roles swapped. The last tests instead build a whole application, evaluate
 * it and look at where its geometry is afterwards.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "closed_forms/fixed_constraint_list.h"
#include "support/dimension_fixture.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

// Geometry that is placed beside a curve or surface, where its constraint ends on that.
class contact : public dimension_fixture {
 protected:
  // Solves for one constraint and returns where the moved geometry is then. The parameters go into
  // the dimension before its data is made and the cache reloaded, so that the constraint is tied
  // to that place. The constraint only points to the data, which therefore has to live until the
  // list is solved.
  HXL3_ray_3d place(application::geometry* moved, application::dimension* asked, application::geometry* on,
                    double u, double v = 0) {
    HXL3_geometry &moving = known(moved), &fixed = known(on);
    asked->to_parameter(on, u, v);
    // The geometries are passed in the order in which the dimension names them. Callers make it
    // from the curve or surface first, so the fixed one comes first here.
    HXL3_dimension_data data(asked, nullptr, nullptr, &fixed, &moving);
    data.reload_cache();
    HXL3_fixed_constraint constraint(moving, fixed, asked->type, asked->value);
    constraint.dimension = &data;
    HXL3_fixed_constraint_list list(moving, false);
    list.add(constraint);
    EXPECT_GE(list.freedom_status().code, 0);
    EXPECT_EQ(list.solve(), HXL3_closed_form::placed);
    return HXL3_ray_3d(moving);
  }
  void expect_point(const vec& from, application::geometry* on, double u, double v,
                    const HXL3_vec_3d& place_of) {
    application::geometry* p = app.point(from);
    const HXL3_vec_3d found = place(p, app.distance(on, p, 2), on, u, v).point;
    EXPECT_LT(distance(found, place_of), 1e-8) << found.x << ' ' << found.y << ' ' << found.z;
  }
  // The expected point only has to lie on the line that was found, since a line may have its own
  // point anywhere along itself. The directions are compared with their sense: a reversed line
  // would differ by 2.
  void expect_line(application::geometry* l, application::dimension* asked, application::geometry* on,
                   double u, double v, const HXL3_ray_3d& place_of) {
    const HXL3_ray_3d found = place(l, asked, on, u, v);
    EXPECT_LT(found.distance_to_point(place_of.point), 1e-8)
        << found.point.x << ' ' << found.point.y << ' ' << found.point.z;
    EXPECT_LT(distance(found.direction, place_of.direction), 1e-8);
  }

  application::geometry* curve = app.curve(in_memory::along_x);
  application::geometry* sweep = app.sweep(in_memory::along_x, {0, 0, 1});
  // This is the plane z = 0 with x and y as its parameters, so (0.5, 0.25) is the point (0.5,
  // 0.25, 0).
  application::geometry* surface = app.surface([](double u, double v) {
    return in_memory::surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  });
};

TEST_F(contact, of_a_point_with_a_curve_stays_on_its_side) {
  // Seen from the curve at (0.5, 0, 0), the point is at (4.5, 0, -1). Without the part along the
  // tangent that is (0, 0, -1), which at a distance of 2 leads to (0.5, 0, -2).
  expect_point({5, 0, -1}, curve, 0.5, 0, {0.5, 0, -2});
}
TEST_F(contact, of_a_point_with_a_sweep_keeps_its_height) {
  // The ruling runs along z and leaves the height of 7 alone. The point starts at y = -1 and stays
  // on that side, at y = -2.
  expect_point({5, -1, 7}, sweep, 0.5, 0, {0.5, -2, 7});
}
TEST_F(contact, of_a_point_with_a_surface_is_on_its_normal) {
  expect_point({5, 5, 5}, surface, 0.5, 0.25, {0.5, 0.25, 2});
}

TEST_F(contact, of_a_line_with_a_curve_keeps_its_direction_unless_it_is_tangent) {
  application::geometry* l = app.line({5, 7, -1}, {0, 1, 0});
  expect_line(l, app.distance(curve, l, 2), curve, 0.5, 0, {{0.5, 0, -2}, {0, 1, 0}});
  // Its product with the curve's tangent is -0.8, so the nearer of the two tangent directions is
  // -x, and the line must not turn round to +x.
  l = app.line({5, 7, 0}, {-0.8, 0.6, 0});
  expect_line(l, app.tangent(curve, l), curve, 0.5, 0, {{0.5, 0, 0}, {-1, 0, 0}});
}
TEST_F(contact, of_a_line_with_a_surface_is_parallel_to_it) {
  // Without its part along the normal z, the direction (0.6, 0, 0.8) becomes (1, 0, 0).
  application::geometry* l = app.line({5, 7, 1}, {0.6, 0, 0.8});
  expect_line(l, app.distance(surface, l, 2), surface, 0.5, 0.25, {{0.5, 0.25, 2}, {1, 0, 0}});
  l = app.line({5, 7, 1}, {0.6, 0.8, 0});
  // Height 1 is kept along the ruling. The expected y = -2 lies towards (1, 0, 0) x (0, 0, 1) =
  // (0, -1, 0), although the line's own point starts at y = 7.
  expect_line(l, app.distance(sweep, l, 2), sweep, 0.5, 0, {{5, -2, 1}, {1, 0, 0}});
}

// A curve and a surface move as one body, until the place where the constraint ends on them is where the
// known geometry wants it.
TEST_F(contact, of_a_curve_or_surface_takes_it_along) {
  application::geometry* const moved[] = {
      app.curve([](double t) {
        return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
      }),
      app.surface([](double u, double v) {
        return in_memory::surface_point{{u, v, u * v}, {1, 0, v}, {0, 1, u}, {}, {0, 0, 1}, {}};
      })};
  application::geometry* const fixed[] = {app.point({4, 1, 2}), app.line({4, 1, 2}, {1, 2, 0.5}),
                                          app.plane({4, 1, 2}, {1, 2, 0.5})};
  for (application::geometry* each : moved)
    for (application::geometry* partner : fixed) {
      HXL3_geometry &moving = known(each), &other = known(partner);
      application::dimension* asked = app.distance(each, partner, 2)->to_parameter(each, 0.3, 0.6);
      HXL3_dimension_data data(asked, nullptr, nullptr, &moving, &other);
      data.reload_cache();
      HXL3_fixed_constraint constraint(moving, other, HXL3_DISTANCE, 2);
      constraint.dimension = &data;
      HXL3_fixed_constraint_list list(moving, false);
      list.add(constraint);
      ASSERT_EQ(list.solve(), HXL3_closed_form::placed);

      const bool is_curve = each->type == HXL3_PARAMETRIC_CURVE;
      const HXL3_curve_evaluation on_curve = moving.evaluate(0.3);
      const HXL3_surface_evaluation on_surface = moving.evaluate_surface(0.3, 0.6);
      const HXL3_vec_3d place = is_curve ? on_curve.point : on_surface.point;
      // The nearest point of the known geometry has to be 2 away, and the way to it square to the
      // curve's tangent, or to both tangents of the surface. For a curve the two checks of that
      // are the same.
      const HXL3_vec_3d foot = HXL3_new_geo_3d(other).project(place);
      EXPECT_NEAR(distance(place, foot), 2, 1e-9);
      EXPECT_NEAR(dot(place - foot, is_curve ? on_curve.first : on_surface.u), 0, 1e-9);
      EXPECT_NEAR(dot(place - foot, is_curve ? on_curve.first : on_surface.v), 0, 1e-9);
    }
}

// An angle directs the rulings of a sweep, which then touches the known geometry where it can.
TEST_F(contact, of_a_sweep_leaves_its_direction_to_angles) {
  application::geometry* axis = app.line({}, {0.6, 0, 0.8});
  // The plane's normal is square to the axis, as 0.8 * 0.6 - 0.6 * 0.8 = 0. Rulings along the axis
  // are then parallel to the plane; otherwise they would cross it and could not stay 2 away.
  application::geometry* const fixed[] = {app.point({4, 1, 2}), app.line({4, 1, 2}, {1, 2, 0.5}),
                                          app.plane({4, 1, 2}, {0.8, 0.3, -0.6})};
  for (const bool is_directed : {false, true})
    for (application::geometry* partner : fixed) {
      application::geometry* moved = app.sweep(
          [](double t) {
            return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
          },
          {0.1, 0, 1}, {-2, 2});
      HXL3_geometry &moving = known(moved), &other = known(partner);
      application::dimension* asked = app.distance(moved, partner, 2)->to_parameter(moved, 0.3);
      HXL3_dimension_data data(asked, nullptr, nullptr, &moving, &other);
      data.reload_cache();
      HXL3_fixed_constraint constraint(moving, other, HXL3_DISTANCE, 2);
      constraint.dimension = &data;
      HXL3_fixed_constraint_list list(moving, false);
      if (is_directed) list.add({moving, known(axis), HXL3_PARALLEL, 0});
      list.add(constraint);
      ASSERT_EQ(list.solve(), HXL3_closed_form::placed);

      EXPECT_TRUE(!is_directed || equal(moving.direction(), known(axis).direction()));
      // Where the surface and the other geometry face each other.
      const HXL3_geo_3d moved_value = HXL3_new_geo_3d(moving), known_value = HXL3_new_geo_3d(other);
      HXL3_help_point here(moved_value), there(known_value);
      here.set_parameter(0.3);
      // The parameter 0.3 picks a ruling, but not the place along it, so the point of the profile
      // needn't be the one that is 2 away. It and its projection are only the start from which
      // both points are brought to face each other.
      there.set_point(known_value.project(moving.evaluate(0.3).point));
      ASSERT_TRUE(moved_value.pair_solve(here, known_value, there, here, there));
      EXPECT_NEAR(distance(here.point(), there.point()), 2, 1e-8);
    }
}

// --- Whole models ---

in_memory::curve_point gutter(double t) { return {{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}}; }

TEST(contacts, leave_a_sweep_where_it_is_right) {
  application app;
  auto* free = app.sweep(gutter, {0, 0, 1}, {-8, 8});
  // The ruling through gutter(0) = (0, 0, 0) already contains this point, so nothing has to move.
  app.coincident(free, app.fixed(app.point({0, 0, 5})));
  app.evaluate();
  EXPECT_LT(length(free->at), 1e-6);
}

TEST(contacts, lay_a_line_onto_the_ruling_next_to_it) {
  application app;
  // The line starts at gutter(2) = (2, 1, 0), tilted by only 1e-4. Every other ruling would
  // satisfy the constraint too, but would take it away from there.
  auto* line = app.line({2, 1, 0}, {1e-4, 0, 1});
  app.coincident(line, app.fixed(app.sweep(gutter, {0, 0, 1}, {-8, 8})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(std::hypot(line->at.x - 2, line->at.y - 1), 0.01);
}

// A ball that turns its parameters about an upright axis has no tangent along them at its poles.
TEST(contacts, are_found_at_a_pole) {
  const auto ball = [](double u, double v) {
    const double a = std::cos(u), b = std::sin(u), c = 3 * std::cos(v), s = 3 * std::sin(v);
    // After the point come the derivatives by u and v, then the second ones by uu, uv and vv. At v
    // = pi / 2 the cosine in c vanishes, and with it the derivative by u.
    return in_memory::surface_point{{a * c, b * c, s},   {-b * c, a * c, 0}, {-a * s, -b * s, c},
                                    {-a * c, -b * c, 0}, {b * s, -a * s, 0}, {-a * c, -b * c, -s}};
  };
  for (const vec& start : {vec{0, 0, 5}, {0, 0, -5}, {1e-7, 0, 5}, {0.01, 0.02, 3.5}, {0, 0, 2}}) {
    application app;
    auto *globe = app.fixed(app.surface(ball, {0, 2 * std::numbers::pi, true},
                                        {-std::numbers::pi / 2, std::numbers::pi / 2})),
         *p = app.point(start);
    app.distance(p, globe, 1)->to_boundary()->to_parameter(globe, 0);
    app.evaluate();
    // The ball has a radius of 3 and the point is to be 1 from it: a start inside, at z = 2, ends
    // 3 - 1 = 2 from the centre, one outside 3 + 1 = 4. The cross product shows that it stays on
    // its line through the centre.
    EXPECT_NEAR(length(p->at), length(start) < 3 ? 2 : 4, 1e-6);
    EXPECT_LT(length(cross(p->at, start)), 1e-6);
  }
}

}  // namespace
