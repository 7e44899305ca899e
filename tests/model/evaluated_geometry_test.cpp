/*
 * Tests geometry that is evaluated by parameters, either through callbacks of the application or
 * in closed form. The first tests check how steps and tangents behave at discontinuities, how
 * evaluations are cached and when a surface counts as closed. A second group records the calls to
 * the application and compares their order and number. The last group checks the formulas of tori,
 * cones and ellipses against difference quotients. Geometry has to update its cache from the
 * application before it is evaluated.
 */
#include "model/evaluated_geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "application/application.h"
#include "model/frustum.h"
#include "support/current_system.h"
#include "support/journalling_system.h"
#include "support/random_values.h"

namespace {

const double pi = std::acos(-1.0);

TEST(parameter_interval, limits_a_step_at_discontinuities) {
  constexpr HXL3_discontinuity_side lower = HXL3_DS_LOWER, upper = HXL3_DS_UPPER;
  const HXL3_parameter_range bounded{0, 3, false}, periodic{0, 3, true};
  // A step that meets no discontinuity yields 2, which can't be confused with a fraction from 0 to
  // 1.
  const double crosses_none = 2;
  const struct {
    const char* description;
    HXL3_parameter_range range;
    double t, step;
    // Matters if t is at a discontinuity. Seen from the lower side, a step upwards crosses it at
    // once, with fraction 0; seen from the upper side, only a step downwards does.
    HXL3_discontinuity_side side;
    // The part of the step up to the first discontinuity. From 0.5, a step of 2 meets the one at 1
    // after 0.5 / 2 = 0.25. In the periodic range of length 3, a step of 2 from 2.5 meets the one
    // at 1 + 3 = 4 after 1.5 / 2 = 0.75.
    double fraction;
  } cases[] = {
      {"onto the first", bounded, 0.5, 1, upper, 0.5},
      {"across both", bounded, 0.5, 2, upper, 0.25},
      {"back onto the first", bounded, 1.5, -1, upper, 0.5},
      {"short of it", bounded, 0.5, 0.25, upper, crosses_none},
      {"past the end", bounded, 2.5, 2, upper, crosses_none},
      {"through the seam", periodic, 2.5, 2, upper, 0.75},
      {"back through the seam", periodic, 0.5, -2, upper, 0.75},
      {"from a period above", periodic, 3.5, 1, upper, 0.5},
      {"from the near side", bounded, 1, 0.5, lower, 0},
      {"from the far side", bounded, 1, 0.5, upper, crosses_none},
      {"from the far side back", bounded, 1, -0.5, upper, 0},
      {"a hair above, seen from below", periodic, 1 + 1e-15, 0.5, lower, 0},
      {"no step", bounded, 1, 0, upper, crosses_none},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // In the application's order, which needn't be ascending.
    EXPECT_NEAR(HXL3_parameter_interval(c.range, {2, 1}).step_to_discontinuity(c.t, c.step, c.side),
                c.fraction, 1e-12);
  }
}

class evaluated_geometry : public testing::Test, protected current_system {
 protected:
  // Returns geometry whose cache is already filled, so calls counted later don't include this
  // first reading.
  template <class Geometry>
  static std::unique_ptr<Geometry> read(application::geometry* from) {
    auto geometry = std::make_unique<Geometry>(from);
    geometry->update_cache();
    return geometry;
  }

  application app;
};

TEST_F(evaluated_geometry, caches_evaluations) {
  int calls = 0;
  const auto parabola = [&calls](double t) {
    ++calls;
    return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
  };
  const auto curve = read<HXL3_parametric_curve>(app.curve(parabola, {.low = 0, .high = 20}));
  const auto calls_for = [&](double t) {
    calls = 0;
    EXPECT_EQ(curve->evaluate(t).point.x, t);
    return calls;
  };
  // Reading the curve has evaluated both ends already.
  for (const double end : {0.0, 20.0}) EXPECT_EQ(calls_for(end), 0);
  // One point more than the cache holds besides the ends.
  for (int i = 1; i <= 11; ++i) {
    EXPECT_EQ(calls_for(i), 1);
    EXPECT_EQ(calls_for(i), 0);
  }
  // Has to be asked before 1, whose new evaluation may push out another point.
  EXPECT_EQ(calls_for(2), 0);
  EXPECT_EQ(calls_for(1), 1);  // the oldest of eleven evaluations has been dropped
  // The ends are kept however many other points have been evaluated.
  EXPECT_EQ(calls_for(20), 0);

  // Not if only the parameters are close, but not the points.
  const auto steep = [](double t) { return in_memory::curve_point{{1e12 * t, 0, 0}, {1e12, 0, 0}, {}}; };
  const auto line = read<HXL3_parametric_curve>(app.curve(steep));
  // The parameters differ by about 1e-16, but at this slope the points are about 1e-4 apart. A
  // cached result for 0.5 would be wrong here.
  const double next = std::nextafter(0.5, 1.0);
  line->evaluate(0.5);
  EXPECT_EQ(line->evaluate(next).point.x, 1e12 * next);
}

TEST_F(evaluated_geometry, has_two_tangents_at_a_corner) {
  // One period of a triangle wave, which also has a corner at its ends.
  const auto wave = [](double t) {
    const double x = t - std::floor(t);
    const double slope = x < 0.5 ? 1 : -1;
    return in_memory::curve_point{{t, x < 0.5 ? x : 1 - x, 0}, {1, slope, 0}, {}};
  };
  // The corner at 1 is also the seam of the period, so it has to be found at 0 as well.
  const in_memory::interval once_round{.is_periodic = true, .corners = {0.5, 1.0}};
  const auto sweep = read<HXL3_sweep_surface>(app.sweep(wave, {0, 0, 1}, once_round));
  // All three are the corner at 0.5, shifted by whole periods.
  for (const double t : {0.5, 2.5, -0.5}) {
    EXPECT_EQ(sweep->evaluate(t, HXL3_DS_LOWER).first.y, 1);
    EXPECT_EQ(sweep->evaluate(t, HXL3_DS_UPPER).first.y, -1);
  }
  // For -1e-17, t - floor(t) rounds to 1. It still has to count as the corner at the seam, with
  // the falling slope below and the rising one above.
  for (const double t : {0.0, 1.0, -1e-17}) {
    EXPECT_EQ(sweep->evaluate(t, HXL3_DS_LOWER).first.y, -1);
    EXPECT_EQ(sweep->evaluate(t, HXL3_DS_UPPER).first.y, 1);
  }

  const auto roof = [&wave](double u, double v) {
    const in_memory::curve_point rib = wave(u);
    return in_memory::surface_point{rib.point + vec{0, 0, v}, rib.first, {0, 0, 1}, {}, {}, {}};
  };
  const auto surface = read<HXL3_para_surface>(app.surface(roof, {.corners = {0.5}}, {.high = 4}));
  EXPECT_EQ(surface->evaluate_surface(0.5, 3, HXL3_DS_LOWER, HXL3_DS_UPPER).u.y, 1);
  EXPECT_EQ(surface->evaluate_surface(0.5, 3, HXL3_DS_UPPER, HXL3_DS_UPPER).u.y, -1);
  EXPECT_EQ(surface->evaluate_surface(0.5, 3, HXL3_DS_UPPER, HXL3_DS_UPPER).point.z,
            3);  // a different v isn't at the discontinuity
  // Starts at u = 0.25, v = 1 and moves by 1 in both. The corner at u = 0.5 is reached after a
  // quarter of the step, and v has no corners.
  EXPECT_EQ(surface->surface_step_to_discontinuity(0.25, 1, 1, 1, HXL3_DS_UPPER, HXL3_DS_UPPER), 0.25);
}

// A sphere between two identical meridians is closed. A hemisphere isn't, though its meridians also meet at
// the poles.
TEST_F(evaluated_geometry, is_closed_if_opposite_edges_coincide) {
  const auto ball = [](double u, double v) {
    // The radius r of the parallel at latitude v is 0 at the poles, where all u give the same
    // point. Comparing the ends of two meridians would therefore make even the hemisphere look
    // closed.
    const double c = std::cos(u), s = std::sin(u), r = std::cos(v), z = std::sin(v);
    return in_memory::surface_point{{r * c, r * s, z},   {-r * s, r * c, 0}, {-z * c, -z * s, r},
                                    {-r * c, -r * s, 0}, {z * s, -z * c, 0}, {}};
  };
  const in_memory::interval latitudes{.low = -pi / 2, .high = pi / 2};
  for (const bool is_whole : {true, false}) {
    HXL3_parameter_range u, v;
    read<HXL3_para_surface>(app.surface(ball, {.low = 0, .high = is_whole ? 2 * pi : pi}, latitudes))
        ->parametric_surface_limits(u, v);
    EXPECT_EQ(u.periodic, is_whole);
    // The edges at the lowest and highest v are the two poles, 2 apart.
    EXPECT_FALSE(v.periodic);
  }
}

// --- Calls of the application ---

class journalled_geometry : public journalling_system {
 protected:
  // The names of the calls, without their results.
  std::string questions() {
    std::istringstream journal(calls());
    std::string result, sign, name, rest;
    // The journal alternates between a call and its result, and the flag skips every second line.
    // The rest of a line is read even if it isn't used, so that the next name starts on a new
    // line.
    for (bool returns = false; journal >> sign >> name && std::getline(journal, rest); returns = !returns)
      if (!returns) result += name.substr(5) + ' ';
    return result;
  }

  application app;
};

TEST_F(journalled_geometry, queries_position_before_radius) {
  for (auto* object : {app.circle({0, 0, 0}, {0, 0, 1}, 2), app.cylinder({0, 0, 0}, {0, 0, 1}, 2),
                       app.sphere({0, 0, 0}, 2)}) {
    HXL3_geometry g(object, HXL3_frustum::HXL3_g_identify(object));
    g.update_cache();
    // Neither this motion nor the new radius reaches the application before the output.
    g.apply_current(HXL3_transform_3d::translation_by({0, 0, 5}));
    g.move_radius_to(3);
    g.output_to_application();
    EXPECT_EQ(object->radius, 3);
  }
  // For each object, the position is queried first, then the axis if there is one, then the
  // radius. The output sends the transform, queries the radius once more and only then sets it.
  // The strings end with a blank because one follows each name.
  EXPECT_EQ(questions(),
            "g_identify circle_center circle_axis circle_radius transform circle_radius set_radius "
            "g_identify cylinder_center cylinder_axis cylinder_radius transform cylinder_radius set_radius "
            "g_identify sphere_center sphere_radius transform sphere_radius set_radius ");
}

// An evaluation reads all geometry, and then only queries the discontinuities again.
TEST_F(journalled_geometry, is_evaluated_once_at_its_ends) {
  const auto flat = [](double u, double v) {
    return in_memory::surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  HXL3_sweep_surface sweep(app.sweep(in_memory::along_x, {0, 0, 1}));
  HXL3_para_surface surface(app.surface(flat));
  for (HXL3_geometry* g : std::initializer_list<HXL3_geometry*>{&sweep, &surface}) {
    g->update_cache();
    // Asks a second time, since the update has already read the discontinuities.
    g->read_discontinuities();
  }
  // The sweep is evaluated at two parameters, the surface at four pairs of them. The second
  // reading of the discontinuities adds just one query for their number and no further evaluation.
  EXPECT_EQ(questions(),
            "sweep_limits sweep_direction sweep_evaluator sweep_evaluator sweep_n_discons sweep_n_discons "
            "parametric_surface_limits parametric_surface_evaluator parametric_surface_evaluator "
            "parametric_surface_evaluator parametric_surface_evaluator psurf_n_discons psurf_n_discons ");
}

// --- Closed forms ---

void expect_near(const HXL3_vec_3d& a, const HXL3_vec_3d& b, double tolerance) {
  // Compares the distance between the two, so one tolerance applies to the whole vector.
  EXPECT_NEAR(distance(a, b), 0, tolerance);
}

TEST_F(evaluated_geometry, evaluates_tori_cones_and_ellipses) {
  random_values random;
  const HXL3_transform_3d motion = random.motion();
  // The error of a central difference is of the order of h² = 1e-8 times the third derivative,
  // which stays below the tolerance for geometry of this size. A much smaller h would let rounding
  // errors grow.
  const double h = 1e-4, tolerance = 1e-6;
  const auto slope = [h](const HXL3_vec_3d& before, const HXL3_vec_3d& after) {
    return (after - before) / (2 * h);
  };

  const vec centre{1, 2, 3}, axis{1, -1, 2};
  const std::unique_ptr<HXL3_geometry> surfaces[] = {read<HXL3_torus>(app.torus(centre, axis, 5, 2)),
                                                     read<HXL3_cone>(app.cone(centre, axis, 5, pi / 6))};
  for (const auto& surface : surfaces) {
    // The results are compared after a random motion, so derivatives must be rotated but not
    // translated, unlike points.
    surface->set_transform(motion);
    // Angles stay between 0 and 2 pi, also after a step of h, so the parameters found for a point
    // can equal the original ones without a shift by a full turn.
    for (const double u : {0.1, 1.0, 4.0})
      for (const double v : {0.1, 1.5, 6.0}) {
        const HXL3_surface_evaluation at = surface->evaluate_surface(u, v);
        const auto before_u = surface->evaluate_surface(u - h, v),
                   after_u = surface->evaluate_surface(u + h, v);
        const auto before_v = surface->evaluate_surface(u, v - h),
                   after_v = surface->evaluate_surface(u, v + h);
        expect_near(at.u, slope(before_u.point, after_u.point), tolerance);
        expect_near(at.v, slope(before_v.point, after_v.point), tolerance);
        expect_near(at.uu, slope(before_u.u, after_u.u), tolerance);
        expect_near(at.uv, slope(before_v.u, after_v.u), tolerance);
        expect_near(at.vv, slope(before_v.v, after_v.v), tolerance);

        const HXL3_surface_parameters found = surface->parameters_of_point(at.point);
        EXPECT_NEAR(found.u, u, 1e-12);
        EXPECT_NEAR(found.v, v, 1e-12);
        // On the torus, this test for the outside only works where 5 cos a + 2 is positive, with a
        // as the angle around the tube from its outermost circle. An angle of 1.5 gives about
        // 2.35, but one near pi would fail even with a correct normal.
        EXPECT_GT(dot(cross(at.u, at.v), at.point - surface->position()), 0);  // outwards
      }
  }

  // The major axis points along y, so t = 0 is at 2 + 5 = 7. The minor direction is the normal
  // times the major one, (0, 0, 1) x (0, 1, 0) = (-1, 0, 0), which puts t = pi / 2 at x = 1 - 2 =
  // -1.
  const auto ellipse = read<HXL3_ellipse>(app.ellipse(centre, {0, 0, 1}, {0, 1, 0}, 5, 2));
  expect_near(ellipse->evaluate(0).point, {1, 7, 3}, 1e-12);
  expect_near(ellipse->evaluate(pi / 2).point, {-1, 2, 3}, 1e-12);
  ellipse->set_transform(motion);
  for (const double t : {0.1, 2.0, 6.0}) {
    const HXL3_curve_evaluation at = ellipse->evaluate(t), before = ellipse->evaluate(t - h),
                                after = ellipse->evaluate(t + h);
    expect_near(at.first, slope(before.point, after.point), tolerance);
    expect_near(at.second, slope(before.first, after.first), tolerance);
    EXPECT_NEAR(ellipse->parameters_of_point(at.point).u, t, 1e-12);
  }
}

TEST_F(evaluated_geometry, cones_extend_across_the_model) {
  // Returns the range of u, which runs along the axis; the range of v isn't needed.
  const auto range_of = [this](double radius, double half_angle) {
    HXL3_parameter_range u, v;
    read<HXL3_cone>(app.cone({0, 0, 0}, {0, 0, 1}, radius, half_angle))->parametric_surface_limits(u, v);
    return u;
  };
  // The cone starts at its apex, where the radius has shrunk to 0: -2 / tan(pi / 4) = -2. Upwards
  // it ends at the limit of 1000.
  EXPECT_NEAR(range_of(2, pi / 4).low, -2, 1e-7);
  EXPECT_NEAR(range_of(2, pi / 4).high, 1000, 1e-7);
  // Without an angle there is no apex, and with 1e-12 it would be at about -2e12. Both ranges must
  // end at -1000 instead, without a division by zero.
  for (const double half_angle : {0.0, 1e-12}) {
    EXPECT_NEAR(range_of(2, half_angle).low, -1000, 1e-9);
    EXPECT_NEAR(range_of(2, half_angle).high, 1000, 1e-9);
  }
}

}  // namespace
