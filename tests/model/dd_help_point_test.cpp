/*
 * Exercises a place on a curve or surface that a solver moves step by step. A place has a base,
 * set first by parameter, by point or from another help point, and a motion relative to it. The
 * tests move a place and then undo, reset or rebase it. Others move the geometry underneath, to
 * see whether the place follows, or compare places by their parameters where their positions can't
 * tell them apart.
 */
#include "model/dd_help_point.h"

#include <gtest/gtest.h>

#include <numbers>

#include "model/geometry.h"
#include "support/current_system.h"
#include "support/formula_geometry.h"

namespace {

using std::numbers::pi;

// The last member makes the range periodic, so parameters that differ by 2 pi name the same point.
constexpr HXL3_parameter_range full_turn{0, 2 * pi, true};
constexpr HXL3_parameter_range half_turn{0, pi, false};

HXL3_surface_evaluation plane_z0(double u, double v) { return {{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}}; }

class dd_help_point : public testing::Test, protected current_system {
 protected:
  static HXL3_geometry cylinder(double radius) {
    return {HXL3_g_node_type::cylinder, HXL3_geometry_data({{0, 0, 0}, HXL3_dir_3d::z_axis()}, radius)};
  }

  formula_curve ring{circle_formula({0, 0, 0}, 2), full_turn};
  formula_curve arc{circle_formula({0, 0, 0}, 2), half_turn};
  formula_surface square{plane_z0, {0, 1, false}, {0, 1, false}};
};

TEST_F(dd_help_point, exists_for_geometry_but_not_for_rigid_sets) {
  EXPECT_TRUE(HXL3_make_dd_help_point(ring));
  EXPECT_TRUE(HXL3_make_dd_help_point(cylinder(2)));
  EXPECT_FALSE(HXL3_make_dd_help_point(HXL3_geometry(HXL3_g_node_type::set, {})));
}

TEST_F(dd_help_point, returns_to_its_base) {
  HXL3_dd_help_point place(ring);
  place.set_base_parameter(1);
  place.set_undo_change();
  // A full turn is taken off, so the place goes from 1 to 3, a motion of 2.
  place.move_parameter_to(2 * pi + 3);
  EXPECT_NEAR(place.parameter(), 3, 1e-14);
  EXPECT_TRUE(coincident(place.position(), ring.evaluate(3).point));
  EXPECT_TRUE(place.has_moved());

  // Applies the opposite motion to the base: 1 - 2 = -1. The result isn't wrapped into the range.
  place.undo();
  // the base is that before the motion; after it, the result would be 1
  EXPECT_NEAR(place.parameter(), -1, 1e-14);
  place.reset();
  EXPECT_EQ(place.parameter(), 1);
  EXPECT_FALSE(place.has_moved());

  place.move_parameter_to(2);
  // Makes the current place the new base, so the reset that follows stays at 2 instead of going
  // back to 1.
  place.rebase();
  place.reset();
  EXPECT_NEAR(place.parameter(), 2, 1e-14);
}

TEST_F(dd_help_point, returns_to_the_start_of_the_step_with_its_geometry) {
  HXL3_geometry pipe = cylinder(2);
  HXL3_dd_help_point place(pipe);
  place.set_base_point({2, 0, 0});
  pipe.apply_current(HXL3_transform_3d::translation_by({5, 0, 0}));
  // With the pipe given, its motion in this step is taken off the point: (5, 2, 0) becomes (0, 2,
  // 0). Without it, the call below takes the point as it is.
  place.move_to_point({5, 2, 0}, &pipe);
  EXPECT_TRUE(coincident(place.position(), {0, 2, 0}));
  place.move_to_point({5, 2, 0});
  EXPECT_TRUE(coincident(place.position(), {5, 2, 0}));
}

TEST_F(dd_help_point, keeps_its_angle_on_a_moved_circle) {
  HXL3_geometry circle(HXL3_g_node_type::circle, HXL3_geometry_data({{0, 0, 0}, HXL3_dir_3d::z_axis()}, 2));
  HXL3_dd_help_point place(circle);
  // The point is off the circle. The place goes to the nearest point, at 45 degrees, where both
  // coordinates are 2 / sqrt(2) = sqrt(2), while the reported point remains the one that was
  // given.
  place.set_base_point({3, 3, 5});
  EXPECT_TRUE(coincident(place.position(), {std::sqrt(2), std::sqrt(2), 0}));
  EXPECT_TRUE(coincident(place.reported_point(), {3, 3, 5}));

  circle.apply_current(HXL3_transform_3d::translation_by({5, 0, 0}));
  EXPECT_TRUE(coincident(place.position(), {5 + std::sqrt(2), std::sqrt(2), 0}));
  // The nearest point is sought on the circle where it is now, with its centre at (5, 0, 0), hence
  // 5 + 2 = 7.
  place.move_to_point({9, 0, 0}, &circle);
  EXPECT_TRUE(coincident(place.position(), {7, 0, 0}));
}

TEST_F(dd_help_point, does_not_depend_on_the_reference_direction_of_a_circle) {
  HXL3_geometry_data data({{0, 0, 0}, HXL3_dir_3d::z_axis()}, 2);
  const HXL3_geometry circle(HXL3_g_node_type::circle, data);
  // Equal parameters now lie opposite each other on the two circles. A base that copied the
  // parameter of the start would end up at (0, -2, 0).
  data.reference = -data.reference;
  const HXL3_geometry same(HXL3_g_node_type::circle, data);
  HXL3_help_point start(circle);
  start.set_point({0, 2, 0});
  HXL3_dd_help_point place(same);
  place.set_base_from_help_point(start);
  EXPECT_TRUE(coincident(place.position(), {0, 2, 0}));
}

// At the pole u = 0, all v are the same point.
TEST_F(dd_help_point, has_moved_on_a_surface_if_its_parameters_have_changed) {
  const formula_surface disc(
      [](double u, double v) {
        // Both are unit vectors. The derivative by v is u * along, which vanishes at the pole.
        const HXL3_vec_3d out{std::cos(v), std::sin(v), 0}, along{-std::sin(v), std::cos(v), 0};
        return HXL3_surface_evaluation{u * out, out, u * along, {}, along, -u * out};
      },
      {0, 1, false}, full_turn);
  HXL3_dd_help_point place(disc);
  place.set_base_uv_parameters(0, 1);
  EXPECT_FALSE(place.has_moved());
  // The position stays at the origin, so the motion only shows in v.
  place.move_uv_to(0, 1.5);
  EXPECT_TRUE(place.has_moved());
}

TEST_F(dd_help_point, keeps_fixed_parameters) {
  HXL3_dd_help_point place(square);
  place.set_base_uv_parameters(0.25, 0.5);
  // Set after the base, which is still to be taken over; the move that follows is ignored.
  place.is_fixed = true;
  place.move_uv_to(0.75, 0.75);
  EXPECT_EQ(place.uv_parameters().u, 0.25);
  EXPECT_EQ(place.uv_parameters().v, 0.5);
}

}  // namespace
