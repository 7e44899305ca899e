/*
 * Checks how HXL3_help_point_pair chooses a point on each of two geometries and writes them to its
 * last two arguments. Without hints it takes points that face each other, while a hint selects a
 * side or a starting place. The tests begin with closed surfaces and go on to bounded sweeps,
 * where the answer can lie on an edge. Each result is tied to its geometry when constructed,
 * before the call fills it.
 */
#include "model/help_point_pair.h"

#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"
#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "support/random_values.h"

namespace {

using std::numbers::pi;

class help_point_pair : public testing::Test, protected current_system {
 protected:
  application app;

  static HXL3_geometry read(application::geometry* object) {
    // The second argument is the place for an internal value; here the application's object is the
    // source.
    HXL3_geometry result(object, nullptr);
    result.update_cache();
    return result;
  }
  static HXL3_help_point at(const HXL3_geometry& geometry, const HXL3_vec_3d& point) {
    HXL3_help_point result(geometry);
    result.set_point(point);
    return result;
  }
};

TEST_F(help_point_pair, faces_the_other_geometry_unless_a_hint_says_otherwise) {
  // Along x the ball reaches from -1 to 1 and the tube from 3 to 7. The sides that face each other
  // are therefore at 1 and 3, the far sides at -1 and 7. A hint on one of them must not alter the
  // choice on the other.
  const HXL3_geometry ball = read(app.sphere({0, 0, 0}, 1));
  const HXL3_geometry tube = read(app.cylinder({5, 0, 0}, {0, 0, 1}, 2));
  const HXL3_help_point far_side_of_ball = at(ball, {-1, 0, 0}), far_side_of_tube = at(tube, {7, 0, 0});
  const struct {
    const char* description;
    const HXL3_help_point *on_ball, *on_tube;
    double x_on_ball, x_on_tube;
  } cases[] = {
      {"no hint", nullptr, nullptr, 1, 3},
      {"hint on the first", &far_side_of_ball, nullptr, -1, 3},
      {"hint on the second", nullptr, &far_side_of_tube, 1, 7},
      {"hints on both", &far_side_of_ball, &far_side_of_tube, -1, 7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_help_point on_ball(ball), on_tube(tube);
    EXPECT_TRUE(HXL3_help_point_pair(ball, c.on_ball, tube, c.on_tube, on_ball, on_tube));
    EXPECT_TRUE(coincident(on_ball.point(), {c.x_on_ball, 0, 0}));
    EXPECT_TRUE(coincident(on_tube.point(), {c.x_on_tube, 0, 0}));
  }
}

TEST_F(help_point_pair, stays_on_its_side_when_the_model_is_moved) {
  using kind = HXL3_g_node_type;
  const auto made = [](kind k, const HXL3_vec_3d& direction, double radius) {
    return HXL3_geometry(k, HXL3_geometry_data({{}, unit(direction)}, radius));
  };
  // In every pair both geometries pass through the origin in such a way that opposite sides are
  // equally good. The choice between them must then not depend on rounding.
  std::pair<HXL3_geometry, HXL3_geometry> pairs[] = {
      {made(kind::cylinder, {0, 0, 1}, 3), made(kind::cylinder, {-1, 1, 0}, 3)},
      {made(kind::cylinder, {0, 2, -1}, 2), made(kind::plane, {5, 0, 0}, 1)},
      {made(kind::sphere, {0, 0, 1}, 2), made(kind::plane, {1, 2, 3}, 1)},
  };
  random_values random;
  for (auto& [a, b] : pairs) {
    HXL3_help_point on_a(a), on_b(b);
    ASSERT_TRUE(HXL3_help_point_pair(a, nullptr, b, nullptr, on_a, on_b));
    const HXL3_vec_3d before = on_a.point();
    for (int i = 0; i < 50; ++i) {
      const auto shift = HXL3_transform_3d::translation_by(random.point());
      // Both get the same shift, counted from the origin each time, so their relative place never
      // changes. A jump to the opposite side would exceed the tolerance by far.
      a.set_transform(shift);
      b.set_transform(shift);
      ASSERT_TRUE(HXL3_help_point_pair(a, nullptr, b, nullptr, on_a, on_b));
      EXPECT_LT(distance(on_a.point(), shift.apply_to_point(before)), 1e-6);
    }
  }
}

TEST_F(help_point_pair, stops_at_the_end_of_a_curve) {
  // The profile is the half circle from {2, 0, 0} over {0, 2, 0} to {-2, 0, 0}. The point has a
  // negative y, so the nearest place on the full circle would lie past the end at pi, and the
  // search must stop there. Height is free along the sweep, which gives 7.
  const formula_sweep half_tube(circle_formula({0, 0, 0}, 2), {0, pi, false});
  const HXL3_geometry point = read(app.point({-3, -1, 7}));
  HXL3_help_point hint(half_tube), on_tube(half_tube), on_point(point);
  for (const double start : {3.0, pi}) {
    hint.set_parameter(start);
    EXPECT_TRUE(HXL3_help_point_pair(half_tube, &hint, point, nullptr, on_tube, on_point));
    EXPECT_TRUE(coincident(on_tube.point(), {-2, 0, 7}));
  }
}

TEST_F(help_point_pair, joins_the_edges_of_two_walls_that_face_each_other) {
  const auto rising = [](double t) { return HXL3_curve_evaluation{{0, 0, t}, {0, 0, 1}, {}}; };
  // The first wall lies in the plane y = 0 with z from 0 to 2, the second in x = 0 with z from 5
  // to 9. They come closest on the z axis, between the edges at 2 and 5.
  const formula_sweep low(rising, {0, 2, false}, unit(HXL3_vec_3d{1, 0, 0}));
  const formula_sweep high(rising, {5, 9, false}, unit(HXL3_vec_3d{0, 1, 0}));
  for (const double start : {0.3, 1.9}) {
    HXL3_help_point on_low(low), on_high(high);
    on_low.set_parameter(start);
    on_high.set_parameter(9 - start);
    // Hints and results are the same objects here, so the starting values must be read before they
    // are overwritten.
    EXPECT_TRUE(HXL3_help_point_pair(low, &on_low, high, &on_high, on_low, on_high));
    EXPECT_TRUE(coincident(on_low.point(), {0, 0, 2}));
    EXPECT_TRUE(coincident(on_high.point(), {0, 0, 5}));
  }
}

// A sweep has neither axis nor centre, whatever it looks like.
TEST_F(help_point_pair, starts_a_sweep_where_its_partner_is) {
  const formula_sweep tube(circle_formula({0, 0, 0}, 2), {0, 2 * pi, true});
  const HXL3_geometry line = read(app.line({0, -5, 0}, {0, 0, 1}));
  const HXL3_help_point hint = at(line, {0, -5, 40});
  HXL3_help_point on_tube(tube), on_line(line);
  EXPECT_TRUE(HXL3_help_point_pair(tube, nullptr, line, &hint, on_tube, on_line));
  EXPECT_TRUE(coincident(on_line.point(), {0, -5, 40}));
  // Any point of the profile will do, as long as the sweep has been followed to the height 40 of
  // its partner.
  const HXL3_vec_3d on_profile = tube.evaluate(on_tube.parameter()).point;
  EXPECT_TRUE(coincident(on_tube.point(), on_profile + HXL3_vec_3d{0, 0, 40}));
}

}  // namespace
