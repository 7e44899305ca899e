/*
 * Checks the nodes that stand for the parameters of a help point on a curve or surface. A test
 * makes a coincidence between a point and a shape, asks the shape for the parameter node of that
 * dimension, and then fixes, holds, releases or erases it. The last part ties two such parameters
 * together.
 */
#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/dimensions/equal_parameter_d_node.h"
#include "nodes/quantities/p_node.h"
#include "support/graph.h"

namespace {

// Gives the point and its first and second derivatives by t.
in_memory::curve_point parabola(double t) { return {{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; }
in_memory::surface_point saddle(double u, double v) {
  // After the point come the first derivatives by u and v, then the second ones; of these only the
  // mixed one isn't zero, since z = u * v.
  return {{u, v, u * v}, {1, 0, v}, {0, 1, u}, {}, {0, 0, 1}, {}};
}

// A base class that comes before graph, so it is destroyed after it and is still there when the
// graph reports its nodes as erased.
struct told_objects {
  application app;
  in_memory::parameter pointer;
};

// Dimensions with parameters on a curve and on a surface.
class parameters : public testing::Test, protected told_objects, protected graph {
 protected:
  HXL3_g_node& node(void* told, HXL3_g_node_type type) {
    return *new HXL3_g_node(told, &lists.unknown_g_nodes, type);
  }

  // Puts a new point exactly at the given parameters, so the coincidence holds from the start. On
  // a curve v has no effect on the point. The new point is the first node of the dimension and the
  // shape the second.
  HXL3_d_node& contact(HXL3_g_node& on, double u, double v = 0.0) {
    auto* shape = static_cast<application::geometry*>(on.application_pointer());
    auto* point = app.point(on.n_parameters() == 1 ? parabola(u).point : saddle(u, v).point);
    auto* told = app.coincident(point, shape)->to_parameter(shape, u, v);
    HXL3_d_node& made =
        *new HXL3_d_node(nullptr, node(point, HXL3_g_node_type::point), on, lists.d_nodes, told);
    made.update_from_application();
    return made;
  }
  HXL3_p_node& place(HXL3_g_node& on, double u, double v = 0.0) {
    return *on.add_p_node(contact(on, u, v), &pointer);
  }

  int count_of_type(std::int32_t type) const {
    int count = 0;
    for (const HXL3_d_node& dimension : lists.d_nodes) count += dimension.is_dimension(type);
    return count;
  }

  HXL3_g_node& curve = node(app.curve(parabola), HXL3_g_node_type::parametric_curve);
  HXL3_g_node& surface = node(app.surface(saddle), HXL3_g_node_type::parametric_surface);
};

TEST_F(parameters, are_those_of_help_points_on_curves_and_surfaces) {
  HXL3_d_node& on_curve = contact(curve, 0.25);
  HXL3_p_node* place_on_curve = curve.add_p_node(on_curve, &pointer);
  EXPECT_EQ(place_on_curve->parameter_value(0), 0.25);
  // A dimension has one parameter node per shape: asking again returns the one that exists, even
  // with another pointer.
  EXPECT_EQ(curve.add_p_node(on_curve, nullptr), place_on_curve);
  // A point has no parameters, and a dependence has no help point, so neither gets a node.
  EXPECT_EQ(on_curve.g_node_1()->add_p_node(on_curve, &pointer), nullptr);
  EXPECT_EQ(curve.add_p_node(dimension(HXL3_DEPENDENCE, curve, point()), &pointer), nullptr);

  const HXL3_p_node& place_on_surface = place(surface, 0.25, 0.75);
  EXPECT_EQ(place_on_surface.parameter_value(0), 0.25);
  EXPECT_EQ(place_on_surface.parameter_value(1), 0.75);

  // The parameter node ends with its dimension, and the application's object is told so.
  on_curve.destroy();
  EXPECT_TRUE(pointer.is_erased);
  EXPECT_TRUE(curve.p_nodes.is_empty());
}

TEST_F(parameters, are_constrained_by_internal_dimensions_while_fixed) {
  for (HXL3_g_node* shape : {&curve, &surface}) {
    HXL3_p_node& parameter = place(*shape, 0.25, 0.75);
    const HXL3_geometry& geometry = *shape->geometry;
    parameter.toggle_fixed();
    EXPECT_EQ(parameter.status(), HXL3_G_FIXED);

    const int before = count_of_type(HXL3_SHARED_PARAMETER);
    parameter.hold_parameter();
    // One internal dimension is added per parameter: one on the curve, two on the surface.
    EXPECT_EQ(count_of_type(HXL3_SHARED_PARAMETER) - before, shape->n_parameters());
    EXPECT_TRUE(parameter.d_node()->dimension_data()->help_point_fixed_for(geometry));
    EXPECT_EQ(shape->find_p_node(*parameter.parameter_dimension(0)), &parameter);

    // Has to come before the parameter is freed again; it gives back the help point that
    // hold_parameter() had fixed.
    parameter.release_parameter();
    EXPECT_FALSE(parameter.d_node()->dimension_data()->help_point_fixed_for(geometry));
    parameter.toggle_fixed();
    EXPECT_EQ(parameter.status(), HXL3_G_UNKNOWN);
  }
}

TEST_F(parameters, can_have_another_start) {
  HXL3_help_point start(*curve.geometry);
  // Differs from the 0.25 of the contact, so the check below can tell which of the two was used.
  start.set_parameter(0.5);
  HXL3_p_node& parameter = *curve.add_internal_p_node(contact(curve, 0.25), &start);
  parameter.toggle_fixed();
  parameter.hold_parameter();
  EXPECT_EQ(parameter.parameter_value(0), 0.5);
  // Unlike one asked for by the application, an internal parameter node doesn't outlast its
  // release.
  parameter.release_parameter();
  EXPECT_TRUE(curve.p_nodes.is_empty());
}

TEST_F(parameters, keep_their_start_when_the_help_point_is_queried_again) {
  HXL3_help_point start(*curve.geometry);
  start.set_parameter(0.5);
  HXL3_p_node& parameter = *curve.add_internal_p_node(contact(curve, 0.25), &start);
  parameter.toggle_fixed();
  parameter.hold_parameter();
  // Makes the dimension start afresh. The help point told by the application is still at 0.25 and
  // must not replace the 0.5.
  parameter.d_node()->reset();
  EXPECT_EQ(parameter.parameter_value(0), 0.5);
}

TEST_F(parameters, are_under_defined_if_they_can_move) {
  HXL3_p_node& parameter = place(curve, 0.25);
  for (const bool can_move : {false, true}) {
    parameter.d_node()->reported.current = HXL3_D_SOLVED;
    parameter.update_status(can_move);
    EXPECT_EQ(parameter.status(), can_move ? HXL3_G_UNDER_DEFINED : HXL3_G_WELL_DEFINED);
  }
  // The loop ended with under-defined, and well-defined was the status before it. Swapping brings
  // the earlier one back.
  parameter.swap_status();
  EXPECT_EQ(parameter.status(), HXL3_G_WELL_DEFINED);
}

// --- Equal parameters ---

class equal_parameters : public parameters {
 protected:
  HXL3_equal_parameter_d_node& tie(HXL3_p_node& a, HXL3_p_node& b) {
    auto& made = *new HXL3_equal_parameter_d_node(a, b, lists.d_nodes);
    made.reset();
    return made;
  }
};

TEST_F(equal_parameters, list_three_geometries_and_two_parameter_nodes) {
  HXL3_p_node &a = place(curve, 0.1), &b = place(curve, 0.2);
  HXL3_equal_parameter_d_node& tied = tie(a, b);
  std::array<HXL3_g_node*, 3> nodes{};
  // The curve is shared by both parameters and listed once, followed by the two points: three
  // nodes in all.
  EXPECT_EQ(tied.g_nodes(3, nodes.data(), nullptr), 3);
  EXPECT_EQ(nodes, (std::array{&curve, a.d_node()->g_node_1(), b.d_node()->g_node_1()}));
  std::array<HXL3_p_node*, 2> places{};
  // There is room for one entry, so the second stays null, but the return value is still the full
  // number of 2.
  EXPECT_EQ(tied.p_nodes(1, places.data(), nullptr), 2);
  EXPECT_EQ(places, (std::array<HXL3_p_node*, 2>{&a, nullptr}));
}

}  // namespace
