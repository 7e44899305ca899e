/*
 * Follows HXL3_geometry through an evaluation: values are read from the application into a cache,
 * a motion and a radius are applied, and the result is written out and committed. Reading again
 * then tells whether the application has changed anything since. Later tests ask geometry and its
 * copies for derived facts, such as parameters on a circle, surface normals, closest points and
 * bounding boxes. Curves and surfaces given by formulas cover the kinds that are evaluated by
 * parameter.
 */
#include "model/geometry.h"

#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"
#include "foundation/bounding_box.h"
#include "model/copy_geometry.h"
#include "model/frustum.h"
#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using kind = HXL3_g_node_type;
using std::numbers::pi;

constexpr HXL3_vec_3d up{0, 0, 5};

// If both transforms are equal, undoing b and then applying a leaves everything in place, so one
// test for the identity covers rotation and translation together.
bool same_place(const HXL3_transform_3d& a, const HXL3_transform_3d& b) {
  return (a * b.inverse()).is_identity();
}

class geometry : public testing::Test, protected current_system {
 protected:
  application app;

  // Returns geometry whose cache is already filled, so that a test can ask for positions at once.
  static HXL3_geometry read(application::geometry* object) {
    HXL3_geometry result(object, HXL3_frustum::HXL3_g_identify(object));
    result.update_cache();
    return result;
  }
  // An evaluation that moves the geometry by `motion`.
  static void evaluate(HXL3_geometry& g, const HXL3_transform_3d& motion, double radius = 1) {
    // The order matters: the cache is brought up to date first, the change of the previous
    // evaluation is dropped before the new motion is applied, and commit follows the output.
    g.update_cache();
    g.clear_change();
    g.apply_current(motion);
    g.move_radius_to(radius);
    g.output_to_application();
    g.commit();
  }
};

// --- Source data, and changes by the solver ---

TEST_F(geometry, reports_its_motion_and_undoes_it) {
  auto* ball = app.sphere({1, 2, 3}, 2);
  HXL3_geometry g = read(ball);

  g.clear_change();
  g.apply_current(HXL3_transform_3d::translation_by(up));
  g.move_radius_to(4);
  EXPECT_TRUE(coincident(g.position(), {1, 2, 8}));
  EXPECT_EQ(g.radius(), 4);
  // Up to this point only `g` has moved; the application's ball keeps its old place until the
  // output below.
  EXPECT_EQ(ball->at, (vec{1, 2, 3}));

  g.output_to_application();
  g.commit();
  EXPECT_EQ(ball->at, (vec{1, 2, 8}));
  EXPECT_EQ(ball->radius, 4);

  // After the commit, merge takes the geometry back to the place it was first read from, {1, 2,
  // 3}. The next output then restores both the position and the radius 2 in the application.
  g.update_cache();
  g.merge();
  EXPECT_TRUE(coincident(g.position(), {1, 2, 3}));
  g.output_to_application();
  EXPECT_EQ(ball->at, (vec{1, 2, 3}));
  EXPECT_EQ(ball->radius, 2);
}

TEST_F(geometry, agrees_with_the_application_after_an_evaluation) {
  // 0.6 and 0.8 are the sine and cosine of the angle, so their squares add up to 1. The axis
  // passes through none of the positions below, so every object really moves.
  const HXL3_transform_3d motion =
      HXL3_transform_3d::rotation_about({1, 0, 0}, unit(HXL3_vec_3d{1, 1, 1}), 0.6, 0.8);
  for (auto* object :
       {app.point({1, 2, 3}), app.plane({1, 2, 3}, {1, 2, 2}), app.cylinder({1, 2, 3}, {1, 2, 2}, 4),
        app.cone({1, 2, 3}, {0, 1, 0}, 4, 0.5), app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 3, 2)}) {
    HXL3_geometry g = read(object);
    evaluate(g, motion, g.radius());
    EXPECT_LT(distance(g.position(), HXL3_vec_3d{object->at.x, object->at.y, object->at.z}), 1e-12);
    EXPECT_TRUE(same_place(g.last_change().motion, motion));
    // The values written by the evaluation itself don't count as a change, but a shift of 1e-6
    // made by the application does.
    EXPECT_FALSE(g.update_cache());
    object->at.x += 1e-6;
    EXPECT_TRUE(g.update_cache());
  }
}

TEST_F(geometry, reports_only_changes) {
  auto* ring = app.circle({0, 0, 0}, {0, 0, 1}, 10);
  HXL3_geometry g = read(ring);
  // An identity motion with the radius the ring already has must send nothing. With 10.001 the
  // radius alone is sent, and no move is counted.
  evaluate(g, {}, 10);
  EXPECT_EQ(ring->n_moves + ring->n_radius_changes, 0);
  evaluate(g, {}, 10.001);
  EXPECT_EQ(ring->n_moves, 0);
  EXPECT_EQ(ring->radius, 10.001);
}

TEST_F(geometry, stores_the_position_of_internal_geometry) {
  // There is no application object to hold the result, so the geometry must keep it: {1, 0, 0}
  // moved by {0, 0, 5}, read while an HXL3_as_drawn exists.
  HXL3_geometry g(kind::line, HXL3_geometry_data({{1, 0, 0}, HXL3_dir_3d::x_axis()}));
  evaluate(g, HXL3_transform_3d::translation_by(up));
  const HXL3_as_drawn view;
  EXPECT_TRUE(coincident(g.position(), {1, 0, 5}));
}

TEST_F(geometry, has_the_position_and_direction_of_its_kind) {
  constexpr double half_angle = 0.3;
  // The freedoms are 6 less the motions that map the shape onto itself. A line can slide along and
  // turn about itself, which leaves 4; a circle can only turn, which leaves 5. Torus, cone and
  // ellipse are solved as parametric kinds, which count all 6. The radius is not included.
  struct {
    application::geometry* object;
    kind declared, solved;
    int n_dof;
  } const cases[] = {
      {app.point({1, 2, 3}), kind::point, kind::point, 3},
      {app.line({1, 2, 3}, {1, 1, 0}), kind::line, kind::line, 4},
      {app.circle({1, 2, 3}, {1, 1, 0}, 2), kind::circle, kind::circle, 5},
      {app.plane({1, 2, 3}, {1, 1, 0}), kind::plane, kind::plane, 3},
      {app.cylinder({1, 2, 3}, {1, 1, 0}, 2), kind::cylinder, kind::cylinder, 4},
      {app.sphere({1, 2, 3}, 2), kind::sphere, kind::sphere, 3},
      {app.torus({1, 2, 3}, {1, 1, 0}, 2, 1), kind::torus, kind::parametric_surface, 6},
      {app.cone({1, 2, 3}, {1, 1, 0}, 2, half_angle), kind::cone, kind::parametric_surface, 6},
      {app.ellipse({1, 2, 3}, {1, 1, 0}, {0, 0, 1}, 2, 1), kind::ellipse, kind::parametric_curve, 6},
  };
  for (const auto& c : cases) {
    const HXL3_geometry g = read(c.object);
    SCOPED_TRACE(static_cast<int>(c.declared));
    EXPECT_EQ(g.declared_kind(), c.declared);
    EXPECT_EQ(g.solving_kind(), c.solved);
    EXPECT_EQ(g.n_dof(), c.n_dof);
    EXPECT_TRUE(coincident(g.position(), {1, 2, 3}));
    // Points and spheres have no direction of their own and report the z axis. The others return
    // the {1, 1, 0} they were given, scaled to unit length.
    const bool has_direction = c.declared != kind::point && c.declared != kind::sphere;
    EXPECT_TRUE(equal(g.direction(), has_direction ? unit(HXL3_vec_3d{1, 1, 0}) : HXL3_dir_3d::z_axis()));
  }

  // The torus, cone and ellipse are picked by their place in the table, so a row inserted before
  // them would shift these indices.
  const HXL3_tor_3d torus(read(cases[6].object));
  EXPECT_EQ(torus.circle.radius, 2);
  EXPECT_EQ(torus.minor_radius, 1);
  const HXL3_cone_3d cone(read(cases[7].object));
  EXPECT_NEAR(cone.sin_alpha / cone.cos_alpha, std::tan(half_angle), 1e-12);
  const HXL3_ell_3d ellipse(read(cases[8].object));
  EXPECT_TRUE(equal(ellipse.major_axis.direction, HXL3_dir_3d::z_axis()));
  EXPECT_EQ(ellipse.major_radius, 2);
}

// --- The angle on a circle ---

TEST_F(geometry, keeps_parameters_on_a_moved_circle) {
  auto* ring = app.circle({0, 0, 0}, {1, 2, 3}, 2);
  HXL3_geometry g = read(ring);
  // Remembered before the motion, because the same parameter must later lead to this point,
  // carried along by the motion.
  const HXL3_vec_3d place = g.evaluate(0.5).point;
  // The rotation has a component about the circle's own axis, which the application's data don't show.
  const HXL3_transform_3d motion =
      HXL3_transform_3d::rotation_about({1, 0, 0}, unit(HXL3_vec_3d{1, 1, 1}), 0.6, 0.8);

  g.clear_change();
  g.apply_current(motion);
  EXPECT_TRUE(coincident(g.evaluate(0.5).point, motion.apply_to_point(place)));
  g.output_to_application();
  g.commit();
  // The data are read afresh here. If the turn about the circle's own axis were lost in this step,
  // 0.5 would name a different point of the ring.
  g.update_cache();
  g.clear_change();
  EXPECT_TRUE(coincident(g.evaluate(0.5).point, motion.apply_to_point(place)));
  EXPECT_NEAR(g.parameters_of_point(motion.apply_to_point(place)).u, 0.5, 1e-9);
}

// --- Copies ---

TEST_F(geometry, copies_move_independently) {
  HXL3_geometry g = read(app.sphere({0, 0, 0}, 2));
  g.apply_current(HXL3_transform_3d::translation_by(up));
  g.move_radius_to(3);
  // A new copy starts where its master is now, at {0, 0, 5}, and not where the application has it.
  HXL3_copy_geometry copy(g);
  EXPECT_TRUE(coincident(copy.position(), up));

  // The copy's transform and value count from the source data, not from the master's current
  // state: {0, 0, 0} goes to {1, 0, 0}, and the radius becomes 2 + 0.5 = 2.5 although the master
  // has 3.
  copy.set_transform(HXL3_transform_3d::translation_by({1, 0, 0}));
  copy.set_value(0.5);
  EXPECT_TRUE(coincident(copy.position(), {1, 0, 0}));
  EXPECT_EQ(copy.radius(), 2.5);
  EXPECT_TRUE(coincident(g.position(), up));
  // A copy of a copy refers to the original master, so no chain of copies arises.
  EXPECT_EQ(HXL3_copy_geometry(copy).master(), &g);
}

TEST_F(geometry, copies_of_curves_are_evaluated_at_their_own_position) {
  formula_curve curve(circle_formula({0, 0, 0}, 1), {0, 2 * pi, true});
  // This motion of the master must not show in the copy, whose own transform replaces it. The
  // expected {1, 0, 5} is a point on the circle raised by 5, not its centre.
  curve.apply_current(HXL3_transform_3d::translation_by({9, 9, 9}));
  HXL3_copy_geometry copy(curve);
  copy.set_transform(HXL3_transform_3d::translation_by(up));
  EXPECT_TRUE(coincident(copy.position(), {1, 0, 5}));
  // The range is periodic from 0 to 2 pi, so -pi is brought into it by adding one period.
  EXPECT_NEAR(copy.normalise_parameter(-pi), pi, 1e-12);
}

// --- Points of the boundary ---

TEST_F(geometry, has_a_normal_at_each_help_point) {
  const auto circle = circle_formula({0, 0, 0}, 1);
  formula_sweep sweep(circle, {0, 2 * pi, true});
  // The surface is the point {u, v, uv} with its first derivatives; the second ones are left at
  // zero.
  formula_surface saddle(
      [](double u, double v) {
        return HXL3_surface_evaluation{{u, v, u * v}, {1, 0, v}, {0, 1, u}, {}, {}, {}};
      },
      {-1, 1, false}, {-1, 1, false});
  HXL3_geometry cylinder = read(app.cylinder({0, 0, 7}, {0, 0, 1}, 1)),
                sphere = read(app.sphere({0, 0, 0}, 1));
  for (HXL3_geometry* g : {&cylinder, &sphere, static_cast<HXL3_geometry*>(&sweep)}) {
    // As 0.6 and 0.8 squared add up to 1, the point lies on all three surfaces. The parameter is
    // its angle on the profile circle, so point and parameter name the same place.
    HXL3_help_point where(*g);
    where.set_point({0.6, 0.8, 0});
    where.set_parameter(std::atan2(0.8, 0.6));
    EXPECT_TRUE(equal(g->surface_normal(where), {0.6, 0.8, 0})) << static_cast<int>(g->solving_kind());
  }
  HXL3_help_point middle(saddle);
  // Here the derivatives are {1, 0, 0} and {0, 1, 0}, whose cross product is the z axis.
  middle.set_uv(0, 0);
  EXPECT_TRUE(equal(saddle.surface_normal(middle), HXL3_dir_3d::z_axis()));
}

TEST_F(geometry, has_a_normal_at_its_poles) {
  const HXL3_parameter_range longitudes{0, 2 * pi, true}, latitudes{-pi / 2, pi / 2, false};
  // A unit sphere by longitude and latitude. At the poles `c` is practically 0, so the derivative
  // by longitude vanishes and the product of the first derivatives gives no normal. The mixed
  // derivative -s * east keeps its length there.
  const auto globe = [](double longitude, double latitude) {
    const HXL3_vec_3d out{std::cos(longitude), std::sin(longitude), 0}, east{-out.y, out.x, 0},
        north{0, 0, 1};
    const double c = std::cos(latitude), s = std::sin(latitude);
    return HXL3_surface_evaluation{.point = c * out + s * north,
                                   .u = c * east,
                                   .v = c * north - s * out,
                                   .uu = -c * out,
                                   .uv = -s * east,
                                   .vv = -c * out - s * north};
  };
  formula_surface outside(globe, longitudes, latitudes);
  // The same sphere with its parameters exchanged. The derivatives must change places with them,
  // and the reversed order turns the normal inwards.
  formula_surface inside(
      [&globe](double latitude, double longitude) {
        const HXL3_surface_evaluation at = globe(longitude, latitude);
        return HXL3_surface_evaluation{at.point, at.v, at.u, at.vv, at.uv, at.uu};
      },
      latitudes, longitudes);
  // The ordinary latitudes between the two poles show that the sign of the normal at a pole agrees
  // with its surroundings.
  for (const double latitude : {-pi / 2, -1.0, 0.0, 1.0, pi / 2}) {
    const HXL3_dir_3d outward = unit(globe(4, latitude).point);
    HXL3_help_point on_outside(outside), on_inside(inside);
    on_outside.set_uv(4, latitude);
    on_inside.set_uv(latitude, 4);
    EXPECT_TRUE(equal(outside.surface_normal(on_outside), outward)) << latitude;
    EXPECT_TRUE(equal(inside.surface_normal(on_inside), -outward)) << latitude;
  }
}

TEST_F(geometry, finds_the_closest_point_of_its_boundary_or_centre) {
  // The axis point nearest to {3, 0, 4} is {0, 0, 4}, and one radius towards the point gives {1,
  // 0, 4}. For the sphere, the distance 5 from the centre scales it to {0.6, 0, 0.8}. The extra
  // argument true asks for the axis or centre instead.
  const HXL3_vec_3d point{3, 0, 4};
  const HXL3_geometry cylinder = read(app.cylinder({0, 0, 0}, {0, 0, 1}, 1)),
                      ball = read(app.sphere({0, 0, 0}, 1));
  EXPECT_TRUE(coincident(cylinder.closest_point_to(point), {1, 0, 4}));
  EXPECT_TRUE(coincident(cylinder.closest_point_to(point, true), {0, 0, 4}));
  EXPECT_TRUE(coincident(ball.closest_point_to(point), {0.6, 0, 0.8}));
  EXPECT_TRUE(coincident(ball.closest_point_to(point, true), {0, 0, 0}));
}

TEST_F(geometry, extends_the_bounding_box) {
  HXL3_bounding_box box;
  read(app.sphere({0, 0, 0}, 1)).bounding_box(box);
  EXPECT_EQ(box.largest_extent(), 2);
  // Emptied once, before the first curve; the second curve is added to the box of the first.
  box = {};
  formula_curve(
      [](double t) {
        return HXL3_curve_evaluation{{t, 0, 0}, {}, {}};
      },
      {0, 6, false})
      .bounding_box(box);
  EXPECT_EQ(box.largest_extent(), 6);
  // The start {0, 0, 0} is already inside the box, whereas the far end would stretch it to 9.
  formula_curve(
      [](double t) {
        return HXL3_curve_evaluation{{0, t, 0}, {}, {}};
      },
      {0, 9, true})
      .bounding_box(box);
  EXPECT_EQ(box.largest_extent(), 6);  // the end of a periodic range is its start
}

}  // namespace
