/*
 * Checks help points, which mark a place on a geometry by a point, a curve parameter or a pair of
 * surface parameters, depending on its kind. The tests set a place in one form and read it in
 * another, or carry it to a different geometry with place_near. The second half is about equality,
 * which must forgive differences below the linear resolution and rounding errors, but not a
 * different geometry. Formula geometry supplies curves and surfaces with exact derivatives.
 */
#include "values/help_point.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "values/geo_3d.h"

namespace {

using std::numbers::pi;

constexpr HXL3_parameter_range full_turn{0, 2 * pi, true};

// The tube has radius 1, its spine radius 3.
HXL3_surface_evaluation torus(double along, double around) {
  // The reach is the distance from the main axis, so reach - 3 is the cosine of the angle around
  // the tube.
  const double reach = 3 + std::cos(around), height = std::sin(around);
  const HXL3_vec_3d out{std::cos(along), std::sin(along), 0}, ahead{-out.y, out.x, 0};
  // The derivatives follow as along, around, along twice, mixed and around twice. At along = 0,
  // around = pi / 2 the point is (3, 0, 1) and the derivative around the tube is (-1, 0, 0).
  return {reach * out + HXL3_vec_3d{0, 0, height},
          reach * ahead,
          HXL3_vec_3d{0, 0, reach - 3} - height * out,
          -reach * out,
          -height * ahead,
          HXL3_vec_3d{0, 0, -height} - (reach - 3) * out};
}

class help_point : public testing::Test, protected current_system {
 protected:
  static HXL3_help_point at(const HXL3_geometry& geometry, double t) {
    HXL3_help_point result(geometry);
    result.set_parameter(t);
    return result;
  }
  static HXL3_help_point at(const HXL3_geometry& geometry, double u, double v) {
    HXL3_help_point result(geometry);
    result.set_uv(u, v);
    return result;
  }

  formula_curve curve{circle_formula({0, 0, 0}, 2), full_turn};
  formula_sweep sweep{circle_formula({0, 0, 0}, 2), full_turn};
  formula_surface surface{torus, full_turn, full_turn};
};

TEST_F(help_point, stores_a_point_or_parameters_by_kind) {
  const HXL3_ray_3d axis({0, 0, 0}, HXL3_dir_3d::z_axis());
  // The flag on the fourth case makes the help point refer to the circle's axis, so it stores a
  // vector as for a line, without a parameter.
  const struct {
    const char* description;
    HXL3_help_point point;
    bool has_vector, has_parameter, has_uv;
  } cases[] = {
      {"nothing", HXL3_help_point(), false, false, false},
      {"line", HXL3_help_point(HXL3_geo_3d(axis)), true, false, false},
      {"circle", HXL3_help_point(HXL3_geo_3d(HXL3_cir_3d(axis, 2))), true, true, false},
      {"axis of a circle", HXL3_help_point(HXL3_geo_3d(HXL3_cir_3d(axis, 2)), true), true, false, false},
      {"curve", HXL3_help_point(curve), false, true, false},
      {"sweep", HXL3_help_point(sweep), true, true, false},
      {"surface", HXL3_help_point(surface), false, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    EXPECT_EQ(c.point.has_vector(), c.has_vector);
    EXPECT_EQ(c.point.has_parameter(), c.has_parameter);
    EXPECT_EQ(c.point.has_uv(), c.has_uv);
  }
}

TEST_F(help_point, stays_on_a_circle) {
  const HXL3_cir_3d circle({{1, 0, 0}, HXL3_dir_3d::z_axis()}, 2, HXL3_dir_3d::y_axis(),
                           -HXL3_dir_3d::x_axis());
  HXL3_help_point point{HXL3_geo_3d(circle)};
  // The circle measures its angle from the y axis towards -x. The point is brought into the plane
  // and out to the radius, to (1 - 2, 0, 0), a quarter turn from the start.
  point.set_point({-5, 0, 7});
  EXPECT_TRUE(coincident(point.point(), {-1, 0, 0}));
  EXPECT_NEAR(point.parameter(), pi / 2, 1e-12);
  // The parameter is wrapped into one turn: -pi / 2 reads back as 3 * pi / 2.
  point.set_parameter(-pi / 2);
  EXPECT_TRUE(coincident(point.point(), {3, 0, 0}));
  EXPECT_NEAR(point.parameter(), 3 * pi / 2, 1e-12);

  HXL3_help_point beside_it{HXL3_geo_3d(circle.axis)};
  // The axis must keep the point as given. Its projection onto the axis, (1, 0, 7), would be
  // equally far from the whole circle and lose the direction.
  beside_it.set_point({-5, 0, 7});
  point.place_near(beside_it);
  EXPECT_TRUE(coincident(point.point(), {-1, 0, 0}));
  EXPECT_NEAR(point.parameter(), pi / 2, 1e-12);
}

TEST_F(help_point, keeps_its_height_when_it_moves_to_another_ruling) {
  HXL3_help_point point(sweep);
  point.set_point({2, 0, 5});
  // A new parameter changes the ruling only; the height of 5 is kept in the stored point.
  point.set_parameter(pi / 2);
  EXPECT_TRUE(coincident(point.point(), {0, 2, 5}));

  HXL3_help_point other(sweep);
  other.place_near(point);
  EXPECT_TRUE(other.equal(point) && coincident(other.point(), point.point()));
}

TEST_F(help_point, copies_only_data_that_it_stores) {
  HXL3_help_point on_plane{HXL3_geo_3d(HXL3_pla_3d())}, on_curve(curve);
  on_curve.set_point({0, 0, 9});  // an evaluated curve has no closed form for the parameter
  EXPECT_EQ(on_curve.parameter(), 0);
  // Two extra turns are dropped.
  on_curve.set_parameter(pi / 2 + 4 * pi);
  EXPECT_NEAR(on_curve.parameter(), pi / 2, 1e-12);
  on_plane.place_near(on_curve);
  EXPECT_TRUE(coincident(on_plane.point(), {0, 2, 0}));
  // A plane has no parameter to hand over, so the curve goes back to 0 instead of keeping pi / 2.
  on_curve.place_near(on_plane);
  EXPECT_EQ(on_curve.parameter(), 0);
}

TEST_F(help_point, is_equal_within_the_resolution) {
  const double step = 1e-8;  // the linear resolution
  const formula_curve other_curve(circle_formula({0, 0, 0}, 2), full_turn);
  const auto on_line = [](double x) {
    HXL3_help_point point{HXL3_geo_3d(HXL3_ray_3d())};
    point.set_point({x, 0, 0});
    return point;
  };
  // Moves a point along its ruling, without changing the parameter.
  const auto on_ruling = [this](double t, double z) {
    HXL3_help_point point = at(sweep, t);
    point.set_point(point.point() + HXL3_vec_3d{0, 0, z});
    return point;
  };
  // Parameters are compared by the distance they make. On the circle of radius 2, 0.4 steps are
  // 0.8e-8 and within the resolution, 0.6 steps are 1.2e-8 and beyond it. Points on one ruling are
  // equal at any height. The two curves have the same formula but are separate objects, so they
  // differ.
  const struct {
    const char* description;
    HXL3_help_point first, second;
    bool equal;
  } cases[] = {
      {"points", on_line(0), on_line(0.5 * step), true},
      {"distant points", on_line(0), on_line(1.5 * step), false},
      {"a point and a parameter", on_line(2), at(curve, 0), false},
      {"parameters", at(curve, 1), at(curve, 1 + 0.4 * step), true},
      {"distant parameters", at(curve, 1), at(curve, 1 + 0.6 * step), false},
      {"parameters at the seam of a closed curve", at(curve, 0), at(curve, -0.4 * step), true},
      {"curves", at(curve, 1), at(other_curve, 1), false},
      {"one ruling", on_ruling(1, 0), on_ruling(1, 5), true},
      {"two rulings", on_ruling(1, 0), on_ruling(1.1, 0), false},
      {"surface", at(surface, 1, 2), at(surface, 1, 2 + 0.4 * step), true},
      {"surface, distant parameters", at(surface, 1, 2), at(surface, 1, 2 + 2 * step), false},
      {"surface, at its seam", at(surface, 1, 0), at(surface, 1, 2 * pi - 0.4 * step), true},
      {"surface, distant v", at(surface, 1, 0), at(surface, 1, 0 + 1.5 * step), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    EXPECT_EQ(c.first.equal(c.second), c.equal);
    // Equality must not depend on which point is asked.
    EXPECT_EQ(c.second.equal(c.first), c.equal);
  }
  // With the flag set, the comparison is stricter: half a step, equal above, now counts as
  // different.
  EXPECT_FALSE(on_line(0).equal(on_line(0.5 * step), true));
}

// On straight and flat geometry, directions differ only by rounding errors.
TEST_F(help_point, is_equal_on_straight_edges_and_flat_faces) {
  // The two edges are about 0.013 long and differ by only 0.0001 in x, so they meet at less than
  // half a degree. That magnifies rounding errors in a normal made from them.
  const HXL3_vec_3d start{0.1, 0.2, 0.3}, u_end{0.103, 0.207, 0.311}, v_end{0.1031, 0.207, 0.311};
  const auto along = [&](const HXL3_vec_3d& end, double t) {  // as a spline of three points
    const HXL3_vec_3d middle = (start + end) / 2.0;
    // Equals end - start for any t in exact arithmetic. Computed, its last digits vary with t,
    // which is the error that equality has to forgive.
    return 2.0 * ((1.0 - t) * (middle - start) + t * (end - middle));
  };
  const formula_curve edge(
      [&](double t) {
        return HXL3_curve_evaluation{start + t * (u_end - start), along(u_end, t), {}};
      },
      {0, 1, false});
  const formula_surface face(
      [&](double u, double v) {
        const HXL3_vec_3d point = start + u * (u_end - start) + v * (v_end - start);
        return HXL3_surface_evaluation{point, along(u_end, u), along(v_end, v), {}, {}, {}};
      },
      {0, 1, false}, {0, 1, false});
  for (int i = 0; i < 100; ++i) {
    // The step moves the point by only about 1.3e-10, far below the resolution of 1e-8.
    const double t = i / 100.0, next = t + 1e-8;
    EXPECT_TRUE(at(edge, t).equal(at(edge, next))) << t;
    EXPECT_TRUE(at(face, t, 1 - t).equal(at(face, next, 1 - t))) << t;
  }
}

TEST_F(help_point, is_equal_to_itself_on_a_flat_surface_and_at_a_pole) {
  // All second derivatives are zero here, so equality can't rely on curvature.
  const formula_surface flat(
      [](double u, double v) {
        return HXL3_surface_evaluation{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
      },
      {0, 1, false}, {0, 1, false});
  EXPECT_TRUE(at(flat, 0.5, 0.5).equal(at(flat, 0.5, 0.5)));

  const formula_surface disc(
      [](double along, double out) {
        // At the centre, out = 0 makes the derivative along the circle vanish, so the two first
        // derivatives span no tangent plane there.
        const HXL3_vec_3d spoke{std::cos(along), std::sin(along), 0}, ahead{-spoke.y, spoke.x, 0};
        return HXL3_surface_evaluation{out * spoke, out * ahead, spoke, -out * spoke, ahead, {}};
      },
      full_turn, {0, 1, false});
  EXPECT_TRUE(at(disc, 0.5, 0).equal(at(disc, 0.5, 0)));
}

}  // namespace
