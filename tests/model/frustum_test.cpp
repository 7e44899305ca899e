/*
 * Calls the static functions of HXL3_frustum on objects of an in-memory application, which each
 * test builds and then alters. Most tests look at the returned value, at an output argument or at
 * the application's object afterwards. The last one compares the whole journal text instead, so it
 * depends on the number and order of the calls it makes.
 */
#include "model/frustum.h"

#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"
#include "foundation/transform_3d.h"
#include "support/current_system.h"
#include "support/journalling_system.h"

namespace {

// As a base class, current_system is constructed before `app` and destroyed after it.
class frustum : public testing::Test, protected current_system {
 protected:
  application app;
};

void expect_near(const HXL3_vec_3d& found, const vec& wanted) {
  EXPECT_NEAR(found.x, wanted.x, 1e-15);
  EXPECT_NEAR(found.y, wanted.y, 1e-15);
  EXPECT_NEAR(found.z, wanted.z, 1e-15);
}

TEST_F(frustum, converts_kinds_of_geometry) {
  EXPECT_EQ(HXL3_frustum::HXL3_g_identify(app.plane({0, 0, 0}, {0, 0, 1})), HXL3_g_node_type::plane);
  EXPECT_EQ(HXL3_frustum::HXL3_g_identify(app.ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 2, 1)),
            HXL3_g_node_type::ellipse);
  // A type that matches no known kind is treated as a point.
  in_memory::geometry unknown{.type = HXL3_g_type{1000}};
  EXPECT_EQ(HXL3_frustum::HXL3_g_identify(&unknown), HXL3_g_node_type::point);
}

TEST_F(frustum, reads_directions_as_unit_vectors) {
  // The vector has length 5, so the unit direction is {0, 3/5, 4/5}.
  in_memory::geometry line{.type = HXL3_LINE, .along = {0, 3, 4}};
  expect_near(HXL3_frustum::HXL3_line_direction(&line), {0, 0.6, 0.8});
  line.along = {0, 0, 0};
  // so that no constraint on it is satisfied
  EXPECT_TRUE(std::isnan(HXL3_frustum::HXL3_line_direction(&line).z));
}

TEST_F(frustum, reports_transforms) {
  auto* point = app.point({1, 0, 0});
  HXL3_frustum::HXL3_transform(HXL3_transform_3d::translation_by({0, 0, 5}), point);
  EXPECT_EQ(point->at, (vec{1, 0, 5}));
  EXPECT_EQ(point->n_moves, 1);
}

TEST_F(frustum, reads_only_specified_help_points) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  auto* distance = app.distance(app.point({5, 0, 0}), ball, 3);
  // The sevens show whether the output is written: with HXL3_DIM_TO_CENTRE the point stays as it
  // was, so a caller must look at the result first.
  HXL3_vec_3d point{7, 7, 7};
  EXPECT_EQ(HXL3_frustum::HXL3_dimension_point(point, distance, ball), HXL3_DIM_TO_CENTRE);
  expect_near(point, {7, 7, 7});
  distance->to_point(ball, {2, 0, 0});
  EXPECT_EQ(HXL3_frustum::HXL3_dimension_point(point, distance, ball), HXL3_DIM_TO_HELP_POINT);
  expect_near(point, {2, 0, 0});
}

TEST_F(frustum, ignores_an_invalid_number_of_discontinuities) {
  auto* curve = app.curve(in_memory::along_x, {0, 3});
  curve->u.corners = {1, 2};
  EXPECT_EQ(HXL3_frustum::HXL3_pcurve_discon_values(curve), (std::vector<double>{1, 2}));
  // Both a negative count and a huge one give an empty list, although the two corners are still
  // stored.
  for (int count : {-1, 2'000'000'000}) {
    curve->false_count = count;
    EXPECT_TRUE(HXL3_frustum::HXL3_pcurve_discon_values(curve).empty());
    EXPECT_TRUE(HXL3_frustum::HXL3_psurf_discon_values(curve).u.empty());
  }
}

class journalled_frustum : public journalling_system {
 protected:
  application app;
};

TEST_F(journalled_frustum, shows_the_answers_of_the_application) {
  // The half angle 0 appears in the journal as its sine and cosine, &0 and &1.
  auto* cone = app.cone({1, 2, 3}, {0, 0, 1}, 2, 0);
  auto* line = app.line({0, 0, 0}, {0, 0, 1});
  // Deliberately not a unit vector: the journal has to show {0, 3, 4} as the application gave it,
  // before it is scaled.
  line->along = {0, 3, 4};
  auto* distance = app.distance(cone, line, 7);
  HXL3_vec_3d point;
  double residual = 0;
  in_memory::equation equation;
  HXL3_frustum::HXL3_cone_data(cone);
  HXL3_frustum::HXL3_line_direction(line);
  HXL3_frustum::HXL3_dimension_point(point, distance, line);
  HXL3_frustum::HXL3_dimension_point(point, distance->to_point(line, {0, 0, 1}), line);
  HXL3_frustum::HXL3_equation_residual(&equation, residual);
  // Each call leaves one line on entry and one on return. Outputs that were filled appear as
  // &value in the second line; the first HXL3_dimension_point keeps P for its point because none
  // was specified.
  EXPECT_EQ(calls(),
            "# HXL3_cone_data ( P P P P P P )\n"
            "# HXL3_cone_data ( P &( 1 2 3 ) &( 0 0 1 ) &2 &0 &1 )\n"
            "# HXL3_line_direction ( P P )\n"
            "# HXL3_line_direction ( &( 0 3 4 ) P )\n"
            "# HXL3_dimension_point ( P P P )\n"
            "# HXL3_dimension_point ( P P P ) : HXL3_DIM_TO_CENTRE\n"
            "# HXL3_dimension_point ( P P P )\n"
            "# HXL3_dimension_point ( &( 0 0 1 ) P P ) : HXL3_DIM_TO_HELP_POINT\n"
            "# HXL3_equation_residual ( P P )\n"
            "# HXL3_equation_residual ( P P ) : HXL3_EQUATION_FAIL\n");
}

}  // namespace
