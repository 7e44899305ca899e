/*
 * Checks the unit tangent of a curve with its derivative, and how a parameter is brought into its
 * range. Small structs with an evaluate method stand in for curves, next to a real circle.
 * Expected derivatives come from a difference quotient or from geometry.
 */
#include "values/curve_tangent.h"

#include <gtest/gtest.h>

#include "support/current_system.h"
#include "values/cir_3d.h"

namespace {

class curve_tangent : public testing::Test, protected current_system {};

// A parabola with varying speed.
struct parabola {
  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side = HXL3_DS_UPPER) const {
    return {{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
  }
};

TEST_F(curve_tangent, agrees_with_its_derivative) {
  const HXL3_curve_tangent here = evaluate_tangent(parabola(), 0.7);
  const HXL3_curve_tangent next = evaluate_tangent(parabola(), 0.7 + 1e-6);
  EXPECT_TRUE(here.is_defined());
  EXPECT_LT(distance((next.tangent - here.tangent) / 1e-6, here.tangent_change), 1e-5);
}

TEST_F(curve_tangent, has_a_derivative_towards_the_centre_of_a_circle) {
  const HXL3_cir_3d circle({{1, 2, 3}, HXL3_dir_3d::z_axis()}, 5);
  const HXL3_curve_tangent at = evaluate_tangent(circle, 1.2);
  // By angle, a unit tangent turns at rate 1 towards the centre. The vector to the centre has
  // length 5, hence the division.
  EXPECT_LT(distance(at.tangent_change, (circle.axis.point - at.point) / 5), 1e-12);
}

TEST_F(curve_tangent, is_undefined_where_the_first_derivative_vanishes) {
  struct {
    HXL3_curve_evaluation evaluate(double, HXL3_discontinuity_side) const {
      return {{1, 1, 1}, {}, {1, 0, 0}};
    }
  } resting;
  const HXL3_curve_tangent at = evaluate_tangent(resting, 0);
  EXPECT_FALSE(at.is_defined());
  // The change must be zero as well, not the NaN that dividing by a zero length would give.
  EXPECT_EQ(length(at.tangent_change), 0);
}

TEST(parameter_range, wraps_or_clamps_a_parameter) {
  // A closed range excludes its upper end, so 5 becomes 2, and 12.5 loses three periods of 3 to
  // give 3.5. An open range includes both ends.
  const struct {
    HXL3_parameter_range range;
    double t, inside;
  } cases[] = {
      {{0, 1, false}, 1.5, 1}, {{0, 1, false}, -0.2, 0}, {{0, 1, false}, 0.3, 0.3},
      {{2, 5, true}, 5, 2},    {{2, 5, true}, 1, 4},     {{2, 5, true}, 12.5, 3.5},
  };
  for (const auto& c : cases) EXPECT_NEAR(HXL3_clamp_or_wrap_parameter(c.range, c.t), c.inside, 1e-12) << c.t;
  EXPECT_EQ(HXL3_clamp_or_wrap_parameter({0, 1, true}, -1e-20), 0);  // not 1, to which it rounds
  // The tolerance grows with the length of the range, here 3 - (-2) = 5.
  EXPECT_EQ((HXL3_parameter_range{-2, 3, false}.tolerance()), 5 * HXL3_singular);
}

}  // namespace
