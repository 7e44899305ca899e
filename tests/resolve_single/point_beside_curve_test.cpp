/*
 * Solves for a free point that must lie 2 away from a known curve, sweep or surface at a given
 * parameter. The tests pass a geometry, a start position and parameters to place, which builds one
 * parametric distance, runs the list solver on it and returns the position for expect_at to
 * compare.
 */
#include <gtest/gtest.h>

#include "resolve/fixed_constraint_list.h"
#include "support/dimension_fixture.h"

namespace {

// Known geometry that a distance meets at one of its parameters.
class point_beside : public dimension_fixture {
 protected:
  // Where a point comes to lie, 2 away from there.
  HXL3_vec_3d place(application::geometry* on, const HXL3_vec_3d& from, double u, double v = 0) {
    HXL3_geometry& fixed = known(on);
    HXL3_geometry& moving = known(app.point({from.x, from.y, from.z}));
    application::dimension* asked = app.distance(on, app.point({}), 2)->to_parameter(on, u, v);
    HXL3_dimension_data data(asked, nullptr, nullptr, &fixed, &moving);
    data.reload_cache();
    HXL3_fixed_constraint constraint(moving, fixed, HXL3_DISTANCE, 2);
    constraint.dimension = &data;
    HXL3_fixed_constraint_list list(moving, false);
    list.add(constraint);
    EXPECT_EQ(list.freedom_status().code, 0);
    EXPECT_TRUE(list.is_parametric_case);
    EXPECT_EQ(list.solve(), HXL3_closed_form::placed);
    return moving.position();
  }
  static void expect_at(const HXL3_vec_3d& found, const HXL3_vec_3d& expected) {
    EXPECT_LT(distance(found, expected), 1e-8) << found.x << ' ' << found.y << ' ' << found.z;
  }
};

TEST_F(point_beside, a_curve_stays_on_its_side) {
  // The start offset across the curve is (0, 0, -1), so the point goes 2 down from (0.5, 0, 0),
  // not 2 up.
  expect_at(place(app.curve(in_memory::along_x), {5, 0, -1}, 0.5), {0.5, 0, -2});
}

TEST_F(point_beside, a_sweep_keeps_its_height) {
  expect_at(place(app.sweep(in_memory::along_x, {0, 0, 1}), {5, -1, 7}, 0.5), {0.5, -2, 7});
}

TEST_F(point_beside, a_surface_goes_to_its_normal) {
  const auto flat = [](double u, double v) {
    return in_memory::surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  // The start doesn't count here: the tangents x and y give the normal z, and the point stands 2
  // along it.
  expect_at(place(app.surface(flat), {5, 5, 5}, 0.5, 0.25), {0.5, 0.25, 2});
}

}  // namespace
