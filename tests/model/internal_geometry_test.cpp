/*
 * Moves a geometry backed by an internal sphere instead of an application object, and checks that
 * output_to_application writes the new centre and radius into that sphere.
 */
#include "model/internal_geometry.h"

#include <gtest/gtest.h>

#include "support/current_system.h"

namespace {

class internal_geometry : public testing::Test, protected current_system {};

TEST_F(internal_geometry, takes_the_result_of_an_evaluation) {
  HXL3_internal_sphere ball({{1, 0, 0}, 2});
  HXL3_geometry g(nullptr, &ball);
  g.apply_current(HXL3_transform_3d::translation_by({0, 5, 0}));
  g.move_radius_to(3);
  g.output_to_application();
  EXPECT_TRUE(coincident(ball.value().point, {1, 5, 0}));
  EXPECT_EQ(ball.value().radius, 3);
}

}  // namespace
