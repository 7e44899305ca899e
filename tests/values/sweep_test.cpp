#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "support/random_values.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using std::numbers::pi;

constexpr HXL3_parameter_range full_turn{0, 2 * pi, true};

// A straight segment along x up to t = 1, then a parabola that curves to the left.
HXL3_curve_evaluation straight_then_curved(double t) {
  const double bend = std::max(0.0, t - 1);
  return {{t, bend * bend, 0}, {1, 2 * bend, 0}, {0, t > 1 ? 2.0 : 0.0, 0}};
}

// The outline of a square with straight sides of length 2 and rounded corners, by its length.
struct rounded_square {
  double radius;
  double start;  // where the parameter begins

  double quarter() const { return 2 + radius * pi / 2; }
  HXL3_parameter_range range(bool periodic) const { return {start, start + 4 * quarter(), periodic}; }
  std::vector<double> discontinuities() const {
    std::vector<double> result;
    for (int k = 0; k < 4; ++k)
      for (const double t : {k * quarter(), k * quarter() + 2}) result.push_back(start + t);
    return result;
  }
  HXL3_curve_evaluation operator()(double t) const {
    const double side = std::floor((t - start) / quarter());
    const double along = t - start - side * quarter(), angle = std::max(0.0, along - 2) / radius;
    const double sine = std::sin(angle), cosine = std::cos(angle);
    HXL3_curve_evaluation at{{along - 1, -1 - radius, 0}, {1, 0, 0}, {}};
    if (along > 2)
      at = {{1 + radius * sine, -1 - radius * cosine, 0},
            {cosine, sine, 0},
            {-sine / radius, cosine / radius, 0}};
    const auto turn = [side](const HXL3_vec_3d& v) {
      const int quarters = static_cast<int>(side) & 3;
      return quarters == 0   ? v
             : quarters == 1 ? HXL3_vec_3d{-v.y, v.x, 0}
             : quarters == 2 ? -v
                             : HXL3_vec_3d{v.y, -v.x, 0};
    };
    return {turn(at.point), turn(at.first), turn(at.second)};
  }
};

class sweep : public testing::Test, protected current_system {
 protected:
  // The paired help points, from a start with this parameter and point on the sweep.
  struct pair {
    HXL3_help_point on_sweep, on_other;
    bool found;
  };
  static pair solve(const HXL3_geo_3d& value, double t, const HXL3_vec_3d& near, const HXL3_geo_3d& other,
                    double other_t = 0) {
    pair result{HXL3_help_point(value), HXL3_help_point(other), false};
    result.on_sweep.set_parameter(t);
    result.on_sweep.set_point(near);
    result.on_other.set_parameter(other_t);
    result.found =
        value.pair_solve(result.on_sweep, other, result.on_other, result.on_sweep, result.on_other);
    return result;
  }

  // A cylinder of radius 2, given as a sweep.
  formula_sweep tube{circle_formula({0, 0, 0}, 2), full_turn};
};

TEST_F(sweep, pairs_its_closest_ruling_with_values_of_closed_form) {
  const HXL3_vec_3d near{2, 0, 40};
  const struct {
    const char* description;
    HXL3_geo_3d other;
    HXL3_vec_3d on_sweep, on_other;
  } cases[] = {
      {"point", HXL3_vec_3d{0, 5, 7}, {0, 2, 7}, {0, 5, 7}},
      {"line across", HXL3_ray_3d({0, 5, 7}, unit(HXL3_vec_3d{1, 0, 1})), {0, 2, 7}, {0, 5, 7}},
      {"line along", HXL3_ray_3d({0, 5, 7}, HXL3_dir_3d::z_axis()), {0, 2, 40}, {0, 5, 40}},
      {"plane", HXL3_pla_3d({0, 5, 7}, HXL3_dir_3d::y_axis()), {0, 2, 40}, {0, 5, 40}},
      {"sphere", HXL3_sph_3d({0, 5, 7}, 1), {0, 2, 7}, {0, 4, 7}},
      {"cylinder across", HXL3_cyl_3d({{0, 5, 7}, HXL3_dir_3d::x_axis()}, 1), {0, 2, 7}, {0, 4, 7}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    const pair p = solve(HXL3_swp_3d(tube), 1.2, near, c.other);
    EXPECT_TRUE(p.found);
    EXPECT_NEAR(p.on_sweep.parameter(), pi / 2, 1e-9);
    EXPECT_LT(distance(p.on_sweep.point(), c.on_sweep), 1e-8);
    EXPECT_LT(distance(p.on_other.point(), c.on_other), 1e-8);
  }
}

// Only two of the corners have a tangent plane. A large parameter has few digits after the point.
TEST_F(sweep, and_curve_pair_in_a_rounded_corner_from_any_start) {
  random_values random;
  for (const double radius : {0.01, 0.2, 1.0})
    for (const double start : {0.0, 20000.0})
      for (int i = 0; i < 25; ++i) {
        const rounded_square outline{radius, start};
        formula_sweep prism(outline, outline.range(true));
        formula_curve wire(outline, outline.range(true));
        prism.set_discontinuities(outline.discontinuities());
        wire.set_discontinuities(outline.discontinuities());
        const double angle = random.number(0, 2 * pi), from = start + random.number(0, 4 * outline.quarter());
        const HXL3_dir_3d normal(std::cos(angle), std::sin(angle), 0), along(-normal.y, normal.x, 0);
        const HXL3_vec_3d far_off = 9 * normal + 2 * along;
        const formula_sweep bar(circle_formula(far_off, 1), full_turn),
            pipe(circle_formula(far_off, 1), full_turn, unit(along + HXL3_dir_3d::z_axis()));
        for (const HXL3_geo_3d& other :
             {HXL3_geo_3d(HXL3_pla_3d(far_off, normal)),
              HXL3_geo_3d(HXL3_ray_3d(far_off, unit(along + HXL3_dir_3d::z_axis()))), HXL3_geo_3d(far_off),
              HXL3_geo_3d(HXL3_swp_3d(bar)), HXL3_geo_3d(HXL3_swp_3d(pipe))})
          for (const HXL3_geo_3d& value : {HXL3_geo_3d(HXL3_swp_3d(prism)), HXL3_geo_3d(HXL3_par_3d(wire))}) {
            const pair p = solve(value, from, outline(from).point, other);
            ASSERT_TRUE(p.found) << radius << ' ' << start << ' ' << angle;
            const HXL3_vec_3d gap = p.on_other.point() - p.on_sweep.point();
            EXPECT_NEAR(dot(unit(gap), outline(p.on_sweep.parameter()).first), 0, 1e-6);
          }
      }
}

TEST_F(sweep, pairs_with_another_sweep) {
  const formula_sweep along({circle_formula({5, 0, 0}, 1)}, full_turn);
  const pair parallel = solve(HXL3_swp_3d(tube), 0.3, {2, 0, 40}, HXL3_swp_3d(along), pi - 0.4);
  EXPECT_TRUE(parallel.found);
  EXPECT_LT(distance(parallel.on_sweep.point(), {2, 0, 40}), 1e-8);
  EXPECT_LT(distance(parallel.on_other.point(), {4, 0, 40}), 1e-8);

  // Around the line x = 5, z = 7.
  const formula_sweep across(
      [](double t) {
        const HXL3_vec_3d spoke{std::cos(t), 0, std::sin(t)};
        return HXL3_curve_evaluation{HXL3_vec_3d{5, 0, 7} + spoke, {-spoke.z, 0, spoke.x}, -spoke};
      },
      full_turn, HXL3_dir_3d::y_axis());
  const pair skew = solve(HXL3_swp_3d(tube), 0.3, {2, 0, 40}, HXL3_swp_3d(across), pi - 0.4);
  EXPECT_TRUE(skew.found);
  EXPECT_LT(distance(skew.on_sweep.point(), {2, 0, 7}), 1e-8);
  EXPECT_LT(distance(skew.on_other.point(), {4, 0, 7}), 1e-8);
}

// Three more pairs of points have a common normal.
TEST_F(sweep, pairs_with_closed_values_at_the_closest_points) {
  const formula_sweep small_tube(circle_formula({6, 0, 0}, 1), full_turn);
  const HXL3_cir_3d ring(HXL3_ray_3d({6, 0, 3}, HXL3_dir_3d::z_axis()), 1);
  for (const HXL3_geo_3d& other : {HXL3_geo_3d(ring), HXL3_geo_3d(HXL3_swp_3d(small_tube))})
    for (double t = 0.1; t < 2 * pi; t += 0.4)
      for (double other_t = 0.2; other_t < 2 * pi; other_t += 0.4) {
        const pair p = solve(HXL3_swp_3d(tube), t, {}, other, other_t);
        EXPECT_TRUE(p.found);
        EXPECT_NEAR(distance(p.on_sweep.point(), p.on_other.point()), 3, 1e-8) << t << " and " << other_t;
      }
}

TEST_F(sweep, finds_the_tangent_plane_from_a_straight_segment) {
  const formula_sweep surface(straight_then_curved, {0, 3, false});
  const HXL3_dir_3d slope = unit(HXL3_vec_3d{-2, 1, 0});  // where the tangent is (1, 2)
  const pair p = solve(HXL3_swp_3d(surface), 0.5, {0.5, 0, 0}, HXL3_pla_3d({0, 0, 0}, slope));
  EXPECT_TRUE(p.found);
  EXPECT_NEAR(p.on_sweep.parameter(), 2, 1e-9);
}

TEST_F(sweep, has_no_normal_where_its_profile_is_parallel_to_the_direction) {
  const formula_sweep along_y(circle_formula({0, 0, 0}, 2), full_turn, HXL3_dir_3d::y_axis());
  EXPECT_FALSE(HXL3_swp_3d(along_y).has_normal(0));
  EXPECT_TRUE(HXL3_swp_3d(along_y).has_normal(0.4));
}

TEST_F(sweep, interpolates_the_curvature_of_a_straight_segment) {
  const rounded_square outline{0.5, 0};
  const auto ellipse_like = [&](double t) {  // twice the curvature from the second corner on
    HXL3_curve_evaluation at = outline(t);
    if (t > outline.quarter()) at.second = 2 * at.second;
    return at;
  };
  // Two arcs that curve to opposite sides.
  const auto wave = [](double t) {
    const double side = t < 0 ? -1 : 1;
    return HXL3_curve_evaluation{{t, side * t * t, 0}, {1, 2 * side * t, 0}, {0, 2 * side, 0}};
  };
  const auto straight = [](double t) { return HXL3_curve_evaluation{{t, 0, 0}, {1, 0, 0}, {}}; };
  const struct {
    const char* description;
    formula_curve::formula profile;
    HXL3_parameter_range range;
    double t;
    std::optional<HXL3_vec_3d> expected;
  } cases[] = {
      {"circle", circle_formula({}, 2), full_turn, pi / 2, HXL3_vec_3d{0, -4, 0}},
      {"inflection", wave, {-1, 1, false}, 0, HXL3_vec_3d{0, 1, 0}},
      {"side of a square", outline, outline.range(true), 1, HXL3_vec_3d{0, 2, 0}},
      {"between two corners", ellipse_like, outline.range(false), outline.quarter() + 1,
       HXL3_vec_3d{-3, 0, 0}},
      {"line", straight, {0, 1, false}, 0.5, std::nullopt},
  };
  for (const auto& c : cases) {
    const formula_sweep surface(c.profile, c.range);
    const std::optional<HXL3_vec_3d> found = HXL3_swp_3d(surface).curvature_vector(c.t);
    ASSERT_EQ(found.has_value(), c.expected.has_value()) << c.description;
    if (found) {
      EXPECT_LT(distance(*found, *c.expected), 1e-6) << c.description;
    }
  }
}

TEST_F(sweep, has_a_reference_point_beside_the_start_of_its_profile) {
  const HXL3_swp_3d value(tube);
  EXPECT_TRUE(coincident(value.reference_point(), tube.evaluate(pi / 6).point));
}

}  // namespace
