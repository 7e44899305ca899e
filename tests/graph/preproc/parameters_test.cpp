// Geometry that meets a curve or surface at one place.

#include <gtest/gtest.h>

#include <cmath>

#include "graph/preproc/prepared_application.h"

namespace {

using geometry = in_memory::geometry;

in_memory::curve_point slope(double t) {
  return {{t, std::exp(t), 0}, {1, std::exp(t), 0}, {0, std::exp(t), 0}};
}

// A point on a curve, and the tangent there.
class places_on_a_curve : public testing::Test, protected prepared_application {
 protected:
  bool is_open(application::dimension* d) { return !app.node(d)->ends_not_open(); }
  static int count(const HXL3_preproc& preproc, std::int32_t type) {
    int found = 0;
    for (const HXL3_d_node& d : preproc.node_lists.d_nodes) found += d.is_dimension(type);
    return found;
  }

  const vec at = slope(0.5).point, along = slope(0.5).first;
  geometry* curve = app.curve(slope, {-2, 2});
  geometry* point = app.point(at);
  geometry* tangent = app.line(at + along, along);
  application::dimension* of_point = app.coincident(point, curve)->to_parameter(curve, 0.5);
  application::dimension* of_tangent = app.tangent(tangent, curve)->to_parameter(curve, 0.5);
};

TEST_F(places_on_a_curve, that_are_one_tell_that_the_point_lies_on_the_tangent) {
  auto* tie = app.coincident(point, tangent);
  HXL3_preproc& preproc = prepare();
  classify();
  preproc.imply_equal_p_nodes();
  EXPECT_FALSE(is_open(tie));
  EXPECT_EQ(count(preproc, HXL3_EQUAL_PARAMETER), 1);
}

TEST_F(places_on_a_curve, that_are_apart_tell_nothing) {
  auto* tie = app.coincident(point, tangent);
  point->at = slope(1).point;
  of_point->to_parameter(curve, 1);
  HXL3_preproc& preproc = prepare();
  classify();
  preproc.imply_equal_p_nodes();
  EXPECT_TRUE(is_open(tie));
  EXPECT_EQ(count(preproc, HXL3_EQUAL_PARAMETER), 0);
}

// Two curves that a point and its tangent have in common touch there.
TEST_F(places_on_a_curve, are_shared_with_a_second_one) {
  geometry* second = app.curve([this](double t) {
    return in_memory::curve_point{at + t * along, along, {}};
  });
  app.coincident(point, tangent);
  app.coincident(point, second)->to_parameter(second, 0);
  app.tangent(tangent, second)->to_parameter(second, 0);
  HXL3_preproc& preproc = prepare();
  classify();
  const int before = count(preproc, HXL3_TANGENT);
  preproc.imply_equal_p_nodes();
  EXPECT_EQ(count(preproc, HXL3_TANGENT), before + 1);
  EXPECT_NE(app.node(curve)->find_dimension_to(HXL3_TANGENT, *app.node(second)), nullptr);
}

// One of the two curves keeps the point, also where several lines say that they touch.
TEST_F(places_on_a_curve, that_several_share_with_a_second_one_are_kept_by_one_contact) {
  geometry* second = app.curve([this](double t) {
    return in_memory::curve_point{at + t * along, along, {}};
  });
  geometry* other = app.line(at - along, along);
  app.tangent(other, curve)->to_parameter(curve, 0.5);
  auto* of_point_there = app.coincident(point, second)->to_parameter(second, 0);
  for (geometry* line : {tangent, other}) {
    app.coincident(point, line);
    app.tangent(line, second)->to_parameter(second, 0);
  }
  HXL3_preproc& preproc = prepare();
  classify();
  preproc.imply_equal_p_nodes();
  EXPECT_TRUE(is_open(of_point) || is_open(of_point_there));
}

// A point on a curve and its tangent, disturbed.
TEST(tangents, go_through_the_points_where_they_touch) {
  for (int i = 0; i < 40; ++i) {
    application app;
    const double t = -1.5 + 0.07 * i;
    const auto [at, along, bend] = slope(t);
    auto* curve = app.curve(slope, {-2, 2});
    auto *point = app.point(at + vec{0.3, -0.2, 0.1}),
         *tangent = app.line(at - along, along + vec{0, 0.2, 0.1});
    app.coincident(point, curve)->to_parameter(curve, t);
    app.tangent(tangent, curve)->to_parameter(curve, t);
    app.coincident(point, tangent);
    if (i % 2 == 0) app.fixed(curve);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
  }
}

}  // namespace
