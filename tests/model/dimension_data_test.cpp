/*
 * Tests how a dimension reads the help points of its ends, keeps them on geometry that moves, and
 * reports them to the application. Joining a dimension gives its data and the two geometries g1
 * and g2. The tests then change a place or a geometry and compare the data with what the
 * application holds. Whether an end is measured at its centre, its boundary or a help point
 * decides which distance results.
 */
#include "model/dimension_data.h"

#include <gtest/gtest.h>

#include "model/dimension_help_points.h"
#include "support/dimension_fixture.h"

namespace {

class dimension_data : public dimension_fixture {
 protected:
  // The data takes a help point rather than a position, so the target is first turned into a place
  // on the geometry.
  static void move_place(HXL3_dimension_data& data, const HXL3_geometry& end, const HXL3_vec_3d& to) {
    HXL3_help_point place(end);
    place.set_point(to);
    data.set_help_parameters_for(end, place);
  }
};

TEST_F(dimension_data, queries_help_points_only_on_curved_geometry) {
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* distance = app.distance(app.point({0, 0, 0}), ball, -3);
  EXPECT_EQ(joined(*this, distance->to_centre()).data.n_help_points(), 0);
  joined d(*this, distance->to_boundary());
  EXPECT_EQ(d.data.n_help_points(), 0);

  distance->to_point(ball, {3, 0, 0});
  // The data was joined before the dimension had a help point, so it has to be read again. The
  // requested -3 is then given as the value 3.
  d.data.reload_cache();
  EXPECT_EQ(d.data.value(), 3);
  EXPECT_FALSE(d.data.has_help_point_for(d.g1));
  EXPECT_EQ(d.data.help_status(d.g1), HXL3_DIM_TO_CENTRE);
  EXPECT_EQ(d.data.help_status(d.g2), HXL3_DIM_TO_HELP_POINT);
  EXPECT_TRUE(coincident(d.data.help_point_position(d.g2), {3, 0, 0}));
}

TEST_F(dimension_data, reports_moved_help_points) {
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* distance = app.distance(app.point({0, 0, 0}), ball, 3)->to_point(ball, {3, 0, 0});
  joined d(*this, distance);
  move_place(d.data, d.g2, {5, 2, 0});
  // Only now does the moved place reach the application.
  d.data.output_help_points();
  EXPECT_EQ(distance->second.point.y, 2);

  distance->second.point = {5, 0, 2};  // without another motion, nothing is reported
  // Drops the motion that was already reported, so the next output leaves the application's new
  // point alone.
  d.data.reset_help_point_for(d.g2);
  d.data.output_help_points();
  EXPECT_EQ(distance->second.point.z, 2);
}

TEST_F(dimension_data, keeps_its_help_point_on_moved_geometry) {
  for (auto* round : {app.sphere({0, 0, 0}, 2), app.circle({0, 0, 0}, {0, 0, 1}, 2)}) {
    joined d(*this, app.distance(round, app.point({9, 0, 0}), 7)->to_point(round, {2, 0, 0}));
    // Carries the help point along, from (2, 0, 0) to (22, 3, 0). The centre is then at (20, 3,
    // 0), so the place set below, 2 above it, is on the geometry again.
    d.g1.apply_current(HXL3_transform_3d::translation_by({20, 3, 0}));
    HXL3_help_point place(d.g1);
    EXPECT_TRUE(HXL3_help_point_location(d.g1, d.data, place));
    EXPECT_TRUE(coincident(place.point(), {22, 3, 0}));
    place.set_point({20, 5, 0});
    d.data.set_help_parameters_for(d.g1, place);
    EXPECT_TRUE(HXL3_help_point_location(d.g1, d.data, place));
    EXPECT_TRUE(coincident(place.point(), {20, 5, 0}));
  }
}

TEST_F(dimension_data, ends_at_the_boundary_if_requested) {
  const HXL3_geometry& ball = known(app.sphere({5, 0, 0}, 2));
  const HXL3_geometry& point = known(app.point({0, 0, 0}));
  HXL3_dimension_data to_centre(nullptr, HXL3_int_dim_tv(HXL3_DISTANCE, 1), nullptr, &point, &ball);
  // Differs from the one before only in its type value, which requests the boundary. The distance
  // from the point to the ball is then 5 - 2 = 3 instead of 5.
  HXL3_dimension_data to_boundary(nullptr, HXL3_int_dim_tvb(HXL3_DISTANCE, 1), nullptr, &point, &ball);
  EXPECT_EQ(to_centre.help_status(ball), HXL3_DIM_TO_CENTRE);
  EXPECT_EQ(to_boundary.help_status(ball), HXL3_DIM_TO_BOUNDARY);

  double measured = 0;
  EXPECT_TRUE(HXL3_dimension_measured_distance(to_centre, measured, point, ball, {}));
  EXPECT_NEAR(measured, 5, 1e-12);
  EXPECT_TRUE(HXL3_dimension_measured_distance(to_boundary, measured, point, ball, {}));
  EXPECT_NEAR(measured, 3, 1e-12);
}

}  // namespace
