/*
 * Checks HXL3_locus, which records the motions still possible as fixed geometry is added piece by
 * piece with reduce. A default one leaves all 6 freedoms, and each piece removes the motions that
 * would not map it onto itself, down to a rigid set with 0. One test covers combinations of pieces
 * in both orders, the other the axis or direction that remains.
 */
#include "model/locus.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "support/current_system.h"

namespace {

using kind = HXL3_locus_kind;

class locus : public testing::Test, protected current_system {};

const HXL3_vec_3d origin{0, 0, 0};
const HXL3_dir_3d x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, minus_z{0, 0, -1}, slanted{0, 0.6, 0.8};

// Some axes point along minus_z and some positions are shifted along the axis, because neither the
// sense nor the place on an axis may affect the result. `all` is left unrestricted.
const HXL3_locus point(kind::point, origin), point_on_z(kind::point, {0, 0, 5}),
    point_beside(kind::point, {1, 0, 0}), line(kind::line, {0, 0, 3}, z),
    line_beside(kind::line, {2, 0, 0}, minus_z), line_across(kind::line, origin, x),
    circle(kind::circle, {0, 0, 1}, minus_z), circle_beside(kind::circle, {2, 0, 0}, z),
    plane(kind::plane, origin, z), plane_across(kind::plane, origin, x),
    plane_slanted(kind::plane, origin, slanted), sweep(kind::sweep, origin, z),
    sweep_across(kind::sweep, origin, x), curve(kind::curve, origin), all;

TEST_F(locus, has_the_motions_that_map_all_fixed_geometry_onto_itself) {
  // The kind names the motion that is left. Two points allow only a turn about the line through
  // them, a circle with 1 freedom; two parallel lines allow only a slide, a sweep with 1. A curve
  // has 0 freedoms but keeps its own kind until a point makes it a set.
  const struct {
    const char* description;
    std::vector<HXL3_locus> fixed;
    kind left;
    int freedoms_left;
  } cases[] = {
      {"nothing", {all}, kind::none, 6},
      {"a point", {point}, kind::point, 3},
      {"a point twice", {point, point}, kind::point, 3},
      {"two points", {point, point_on_z}, kind::circle, 1},
      {"three points in a row", {point, point_on_z, {kind::point, {0, 0, 9}}}, kind::circle, 1},
      {"three points", {point, point_on_z, point_beside}, kind::set, 0},
      {"a line and a point on it", {line, point}, kind::circle, 1},
      {"a line and a point beside it", {line, point_beside}, kind::set, 0},
      {"a line", {line}, kind::line, 2},
      {"parallel lines", {line, line_beside}, kind::sweep, 1},
      {"crossing lines", {line, line_across}, kind::set, 0},
      {"a circle and its axis", {line, circle}, kind::circle, 1},
      {"a circle and a parallel to its axis", {line, circle_beside}, kind::set, 0},
      {"a circle and a point of its axis", {circle, point}, kind::circle, 1},
      {"a circle and a plane across its axis", {circle, plane}, kind::circle, 1},
      {"a circle and a plane along its axis", {circle, plane_across}, kind::set, 0},
      {"a plane", {plane}, kind::plane, 3},
      {"a plane and a point", {plane, point_beside}, kind::circle, 1},
      {"a plane and its normal", {plane, line}, kind::circle, 1},
      {"a plane and a line along it", {plane, line_across}, kind::sweep, 1},
      {"a plane and a line aslant", {plane_slanted, line}, kind::set, 0},
      {"two planes", {plane, plane_across}, kind::sweep, 1},
      {"two planes and a plane across both", {plane, plane_across, {kind::plane, origin, y}}, kind::set, 0},
      {"two planes and a plane along both", {plane, plane_slanted, {kind::plane, origin, y}}, kind::sweep, 1},
      {"a sweep and a line along it", {sweep, line_beside}, kind::sweep, 1},
      {"a sweep and a plane along it", {sweep, plane_across}, kind::sweep, 1},
      {"a sweep and a plane across it", {sweep, plane}, kind::set, 0},
      {"two sweeps", {sweep, sweep_across}, kind::set, 0},
      {"a curve", {curve}, kind::curve, 0},
      {"a curve and a point", {curve, point}, kind::set, 0},
  };
  // Taken by value, because the list of fixed geometry is reversed below.
  for (auto c : cases) {
    // The second pass adds the same pieces in reverse, as the result must not depend on the order.
    for (int order = 0; order < 2; ++order) {
      HXL3_locus left;
      for (const HXL3_locus& fixed : c.fixed) left.reduce(fixed);
      EXPECT_EQ(left.kind(), c.left) << c.description;
      EXPECT_EQ(left.freedoms_left(), c.freedoms_left) << c.description;
      std::reverse(c.fixed.begin(), c.fixed.end());
    }
  }
}

TEST_F(locus, has_the_axis_or_direction_of_the_motion) {
  HXL3_locus turn = plane;
  turn.reduce({kind::line, {1, 2, 7}, minus_z});
  // The remaining axis is the line, and its position is where it meets the plane z = 0, not the
  // given point {1, 2, 7}.
  EXPECT_TRUE(coincident(turn.position(), {1, 2, 0}));
  EXPECT_TRUE(parallel(turn.direction(), z));

  HXL3_locus slide = plane;
  // Two planes can only slide along their common line, which is perpendicular to both normals:
  // here the x axis.
  slide.reduce(plane_slanted);
  EXPECT_TRUE(parallel(slide.direction(), x));

  HXL3_locus axis = point_beside;
  // The axis runs through both points, from {1, 0, 0} to the origin.
  axis.reduce(point);
  EXPECT_TRUE(parallel(axis.direction(), x));
}

}  // namespace
