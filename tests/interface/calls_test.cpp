// Sequences of calls, as an application makes them.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "application/application.h"
#include "interface/hxl3.h"
#include "support/journal_text.h"

namespace {

// The model holds two geometries and one set that contains the first, joined by one distance, one
// radius, one variable and one equation. Every expected count below follows from this: 3 g nodes
// with the set included, 1 of each other kind, and no parameter nodes.
TEST(listing, counts_all_nodes_and_writes_those_that_fit) {
  application app;
  auto *a = app.point({0, 0, 0}), *b = app.circle({1, 0, 0}, {0, 0, 1}, 1);
  auto* body = app.set({a});
  auto* gap = app.distance(a, b, 1);
  auto* size = app.radius(b, 1);
  auto* number = app.value_of(gap);
  auto* sum = app.linear({{1, number}}, -1);
  HXL3_dimension_system* system = app.system();

  HXL3_g_node* nodes[4] = {};
  void* pointers[4] = {};
  // The arrays have room for four but only three nodes exist, so the result is the number of nodes
  // and not the capacity.
  EXPECT_EQ(HXL3_list_g_nodes(system, 4, nodes, pointers), 3);
  EXPECT_EQ(nodes[2], body->node) << "sets come last";
  EXPECT_EQ(pointers[2], body);
  // With room for one, only the first node is written while the result is still 3. An application
  // can therefore ask for the total first and allocate afterwards.
  HXL3_g_node* first = nullptr;
  EXPECT_EQ(HXL3_list_g_nodes(system, 1, &first, nullptr), 3);
  EXPECT_EQ(first, nodes[0]);
  // Capacity 0 with null arrays only counts.
  EXPECT_EQ(HXL3_list_d_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_r_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_v_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_e_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_p_nodes(system, 0, nullptr, nullptr), 0);

  void* found = nullptr;
  // Clears the shared output before each call, so that a function that finds nothing can't appear
  // to succeed with the pointer left by the previous call. The node output is null because only
  // the application pointer is compared.
  const auto get = [&](auto function, auto* node) {
    found = nullptr;
    function(system, node, nullptr, &found);
    return found;
  };
  // The same for functions that can find several nodes. Capacity 1 means that the comparisons
  // below see only the first one found.
  const auto list = [&](auto function, auto* node) {
    found = nullptr;
    function(system, node, 1, nullptr, &found);
    return found;
  };
  EXPECT_EQ(get(HXL3_get_s_of_g, a->node), body);
  EXPECT_EQ(get(HXL3_get_s_of_g, b->node), nullptr);
  EXPECT_EQ(get(HXL3_get_g_of_r, size->r_node), b);
  // The distance got a variable through value_of and the radius didn't, so the first lookup finds
  // it and the second gives null. The next two lookups test the same link from the side of the
  // variable.
  EXPECT_EQ(get(HXL3_get_v_of_d, gap->node), number);
  EXPECT_EQ(get(HXL3_get_v_of_r, size->r_node), nullptr);
  EXPECT_EQ(get(HXL3_get_d_of_v, number->node), gap);
  EXPECT_EQ(get(HXL3_get_r_of_v, number->node), nullptr);
  EXPECT_EQ(list(HXL3_get_r_of_g, b->node), size);
  EXPECT_EQ(list(HXL3_get_d_of_g, b->node), gap);
  // For a geometry this gives the other end of a shared dimension, here the point at the far end
  // of the distance. For a set, as in the next line, it gives a member.
  EXPECT_EQ(list(HXL3_get_g_of_g, b->node), a);
  EXPECT_EQ(list(HXL3_get_g_of_g, body->node), a);
  // Only one end fits, and it is the point because it was passed first to distance.
  EXPECT_EQ(list(HXL3_get_g_of_d, gap->node), a);
  EXPECT_EQ(list(HXL3_get_e_of_v, number->node), sum);
  EXPECT_EQ(list(HXL3_get_v_of_e, sum->node), number);
  EXPECT_EQ(HXL3_application_pointer(system, sum->node), sum);
}

// Two points on opposite sides of one curve are each held at distance 1 at a given parameter,
// which gives the curve two parameter nodes. A further dimension then joins those two nodes, so
// lookups can be tested from the curve, the dimensions and the nodes.
TEST(listing, finds_parameter_nodes_of_curves_and_their_dimensions) {
  application app;
  auto* curve = app.curve(in_memory::along_x);
  auto *above = app.distance(app.point({0, 1, 0}), curve, 1)->to_parameter(curve, 0.25),
       *below = app.distance(app.point({0, -1, 0}), curve, 1)->to_parameter(curve, 0.75);
  auto *first = app.parameter_of(above, curve), *second = app.parameter_of(below, curve);
  auto* together = app.equal_parameter(first, second);
  HXL3_dimension_system* system = app.system();

  void* found[4] = {};
  EXPECT_EQ(HXL3_list_p_nodes(system, 4, nullptr, found), 2);
  EXPECT_EQ(HXL3_get_p_of_g(system, curve->node, 0, nullptr, nullptr), 2);
  // A distance with a parameter at one end has one such node, whereas the dimension between two
  // parameters has both, in the order in which they were given.
  EXPECT_EQ(HXL3_get_p_of_d(system, above->node, 1, nullptr, found), 1);
  EXPECT_EQ(found[0], first);
  EXPECT_EQ(HXL3_get_p_of_d(system, together->node, 2, nullptr, found), 2);
  EXPECT_EQ(found[1], second);
  // The second node belongs to two dimensions: the distance that gave rise to it and the one that
  // makes the parameters equal.
  EXPECT_EQ(HXL3_get_d_of_p(system, second->node, 2, nullptr, found), 2);
  EXPECT_EQ(found[0], below) << "its own dimension comes first";
  EXPECT_EQ(found[1], together);
  EXPECT_TRUE(HXL3_get_g_of_p(system, first->node, nullptr, found));
  EXPECT_EQ(found[0], curve);
  EXPECT_EQ(HXL3_application_p_pointer(system, first->node), first);

  app.fixed(first);
  EXPECT_EQ(app.status(first), HXL3_G_FIXED);
  // Erasing the node takes the dimension between the parameters with it, but the distance that it
  // came from survives. Of the two parameter nodes, the one at 0.75 remains.
  app.erase(first);
  EXPECT_TRUE(together->is_erased);
  EXPECT_FALSE(above->is_erased);
  EXPECT_EQ(HXL3_list_p_nodes(system, 0, nullptr, nullptr), 1);
}

// Passes null nodes to calls that add, change, erase and enquire. Each kind has its own harmless
// answer: null for a new node, the unknown status, or zero or false for an enquiry.
TEST(calls, ignore_null_handles) {
  application app;
  app.distance(app.point({0, 0, 0}), app.point({1, 0, 0}), 1);
  HXL3_dimension_system* system = app.system();
  HXL3_g_node* no_g = nullptr;
  HXL3_d_node* no_d = nullptr;
  HXL3_variable_g_node* no_v = nullptr;
  // The dimension itself is valid, so the null nodes are what the calls have to refuse.
  in_memory::dimension dimension;
  EXPECT_EQ(HXL3_add_d(system, &dimension, no_g, no_g), nullptr);
  EXPECT_EQ(HXL3_add_d3(system, &dimension, no_g, no_g, no_g), nullptr);
  EXPECT_EQ(HXL3_add_r(system, &dimension, no_g), nullptr);
  EXPECT_EQ(HXL3_add_dp(system, &dimension, nullptr, nullptr), nullptr);
  EXPECT_EQ(HXL3_parameter_node(system, nullptr, no_g, no_d), nullptr);
  HXL3_fix(system, no_g);
  HXL3_erase_g(system, no_g);
  HXL3_erase_d(system, no_d);
  HXL3_erase_v(system, no_v);
  EXPECT_EQ(HXL3_status_g(system, no_g), HXL3_G_UNKNOWN);
  EXPECT_EQ(HXL3_status_d(system, no_d), HXL3_D_UNKNOWN);
  EXPECT_EQ(HXL3_enquire_value(system, no_v), 0);
  EXPECT_EQ(HXL3_enquire_transform2(system, no_g, nullptr, nullptr), 0);
  EXPECT_EQ(HXL3_enquire_help_parameter(system, no_g, no_d), 0);
  EXPECT_EQ(HXL3_get_d_of_g(system, no_g, 0, nullptr, nullptr), 0);
  EXPECT_FALSE(HXL3_get_v_of_d(system, no_d, nullptr, nullptr));
  EXPECT_EQ(HXL3_application_pointer(system, no_g), nullptr);
  // A journal that can't be opened is reported by the result, and the system remains usable for
  // the counts that follow.
  EXPECT_FALSE(HXL3_journal2(system, "/no such folder/journal"));
  // The two points and their distance are still there, and nothing was added to them by the
  // refused calls.
  EXPECT_EQ(HXL3_list_g_nodes(system, 0, nullptr, nullptr), 2);
  EXPECT_EQ(HXL3_list_d_nodes(system, 0, nullptr, nullptr), 1);
}

// The equation is 1 * distance + constant = 0, so a constant of -3 asks for a distance of 3 and -4
// for 4. The wall is fixed at the origin, which means that the lamp has to move along x to that
// distance.
TEST(equations, with_a_given_constant_are_satisfied_until_erased) {
  application app;
  auto *wall = app.fixed(app.point({})), *lamp = app.point({5, 0, 0});
  // Once its value is a variable, the 5 is only a starting value that an equation may change.
  auto* reach = app.value_of(app.distance(wall, lamp, 5));
  in_memory::equation linear{.terms = {{1, reach}}, .constant = -4};  // the distance is 4
  // The term is passed by address as the application's pointer, so it has to stay in place while
  // the equation exists. Nothing is added to the vector after this.
  in_memory::term& only = linear.terms[0];
  HXL3_dimension_system* system = app.system();
  // The first pass gives the constant in the call, where -3 takes precedence over the -4 stored in
  // the object. The second pass uses the stored one.
  for (const double constant : {-3, -4}) {
    HXL3_e_node* equation =
        constant == -4 ? HXL3_add_e(system, &linear) : HXL3_add_e_const(system, &linear, -3);
    EXPECT_TRUE(HXL3_add_v_to_e(system, &only, equation, reach->node));
    app.re_evaluate();
    EXPECT_NEAR(lamp->at.x, -constant, 1e-9);
    // Without this, the second pass would ask for distances of 3 and 4 at once, which can't both
    // hold.
    HXL3_erase_e(system, equation);
  }
  EXPECT_EQ(HXL3_list_e_nodes(system, 0, nullptr, nullptr), 0);
}

// The surface is the plane z = 0 with its parameters equal to x and y. Moving the point from
// height 5 to height 2 leaves its foot at (3, 7, 0), so the expected parameters are 3 and 7
// whether they are read before or after the move.
TEST(places_on_surfaces_and_splines, are_reported_by_parameters) {
  application app;
  const auto level = [](double u, double v) {
    return in_memory::surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  auto* floor = app.fixed(app.surface(level, {0, 4}, {0, 9}));
  auto* height = app.distance(app.point({3, 7, 5}), floor, 2);
  // Four control points and eight knots fit degree 3, as 4 + 3 + 1 = 8. The knots repeated four
  // times at each end limit the parameter to the range from 2 to 5.
  auto* curve =
      app.spline({.points = {{}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}}, .knots = {2, 2, 2, 2, 5, 5, 5, 5}});
  app.evaluate();
  double u = 0, v = 0, low = 0, high = 0;
  HXL3_enquire_help_parameters(app.system(), floor->node, height->node, &u, &v);
  EXPECT_NEAR(u, 3, 1e-9);
  EXPECT_NEAR(v, 7, 1e-9);
  // The upper limit is the first output and the lower limit the second. Swapping them would still
  // compile.
  EXPECT_EQ(HXL3_spline_parameter_limits(app.system(), curve->node, &high, &low), HXL3_BS_OK);
  EXPECT_EQ(low, 2);
  EXPECT_EQ(high, 5);
}

// They have the same results as the newer functions.
TEST(older_calls, cannot_be_undone) {
  // Runs three older calls, each with both undo modes and a new application: 0 evaluates again
  // after a changed value, 1 drags by a matrix and 2 drags to a ray. The first evaluation brings
  // the lamp from 5 to 3 on the x axis, which is where each of them starts.
  const vec x{1, 0, 0}, y{0, 1, 0};
  for (const int form : {0, 1, 2})
    for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
      SCOPED_TRACE(form);
      application app;
      auto *wall = app.fixed(app.point({})), *lamp = app.point(5 * x);
      auto* reach = app.distance(wall, lamp, 3);
      app.evaluate();
      HXL3_g_node* node = lamp->node;
      HXL3_drag_result result = HXL3_DRAG_FAILED;
      // Applied to column vectors, this quarter turn about z takes (3, 0, 0) to (0, 3, 0), which
      // is at distance 3 from the wall already.
      const double up[4][4] = {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
      const double above[] = {0, 9, 0}, beside[] = {9, 9, 0}, down[] = {0, -1, 0};
      // Both kinds of drag end at (0, 3, 0). Form 0 replaces this target, since it changes the
      // distance to 4 and leaves the lamp on the x axis.
      vec there = 3 * y;
      if (form == 0) {
        there = 4 * x, reach->value = 4;
        EXPECT_EQ(HXL3_old_re_evaluate(app.system(), false), HXL3_INCREMENTAL);
      } else if (form == 1) {
        HXL3_old_transform_and_evaluate(app.system(), 1, &node, up, HXL3_DRAG_MINIMUM_MOVE, &result,
                                        HXL3_DT_GENERAL);
      } else {
        // The first ray runs down the line x = 9, which never comes within 3 of the wall. The
        // second runs down the y axis and meets the sphere of radius 3 at (0, 3, 0), so only the
        // last ray determines the final place.
        for (const double* from : {beside, above})
          HXL3_old_transform_and_evaluate_ray(app.system(), node, from, down, HXL3_DRAG_MINIMUM_MOVE,
                                              &result);
      }
      // Form 0 has no drag result to write, so the variable keeps its initial value there.
      EXPECT_EQ(result, form == 0 ? HXL3_DRAG_FAILED : HXL3_DRAG_SUCCEEDED);
      EXPECT_LT(length(lamp->at - there), 1e-9);
      // An undo that took back the older call would return the lamp towards (3, 0, 0) or (5, 0,
      // 0). It has to stay where the call left it.
      app.undo(mode);
      EXPECT_LT(length(lamp->at - there), 1e-9);
    }
}

// The lamp goes from 5 to 3 and is then dragged by -6 to -3. With the distance changed to 4 it
// must go to -4, the nearest solution from there. Starting from the first position would give +4
// instead.
TEST(older_calls, start_from_the_present_positions) {
  application app;
  auto *wall = app.fixed(app.point({})), *lamp = app.point({5, 0, 0});
  auto* reach = app.distance(wall, lamp, 3);
  app.evaluate();
  app.drag({lamp}, motion::translation({-6, 0, 0}));
  reach->value = 4;
  HXL3_reset(app.system());  // so that everything is solved again
  HXL3_old_re_evaluate(app.system(), false);
  EXPECT_LT(length(lamp->at - vec{-4, 0, 0}), 1e-9);
}

TEST(calls, that_refuse_an_object_write_the_reason_to_the_journal) {
  const std::string path = testing::TempDir() + "refusals";
  // Opens the file anew for each count while the system may still be writing to it, so a refusal
  // has to reach the file by the time the call returns. Adding the bool counts 1 for each line
  // with the prefix.
  const auto count = [&path] {
    std::ifstream file(path);
    int refusals = 0;
    for (std::string line; std::getline(file, line);) refusals += line.starts_with("# Refused: ");
    return refusals;
  };
  application app;
  in_memory::dimension angle;
  // An angle suits neither a sphere with a point, which have no directions, nor a radius, so both
  // calls below are refused for a different reason.
  angle.type = HXL3_ANGLE;
  // The nodes are made before the journal is switched on, so the file starts with the calls under
  // test.
  HXL3_g_node *ball = app.node(app.sphere({}, 1)), *point = app.node(app.point({}));
  EXPECT_TRUE(HXL3_journal2(app.system(), path.c_str()));
  HXL3_add_d(app.system(), &angle, ball, point);
  HXL3_add_r(app.system(), &angle, point);
  EXPECT_EQ(count(), 2);
  // A second call with the same path ends the journal and returns false. The refusal after it must
  // leave the count at 2.
  EXPECT_FALSE(HXL3_journal2(app.system(), path.c_str()));
  HXL3_add_r(app.system(), &angle, point);
  EXPECT_EQ(count(), 2) << "it is switched off";
  std::filesystem::remove(path);
}

// Here the nodes are valid and the application's own pointer is null, the reverse of the test with
// null handles. The counts afterwards show that no variable or equation was added.
TEST(calls, refuse_objects_without_a_pointer) {
  application app;
  auto *ball = app.sphere({0, 0, 0}, 1), *other = app.sphere({5, 0, 0}, 1);
  auto *gap = app.distance(ball, other, 3), *size = app.radius(ball, 1);
  auto* number = app.free_variable(7);
  auto* sum = app.linear({{1, number}}, -1);
  HXL3_dimension_system* system = app.system();
  // A free variable has the value from its application object at once, without waiting for an
  // evaluation.
  EXPECT_EQ(HXL3_enquire_value(system, number->node), 7);  // before the first evaluation
  EXPECT_EQ(HXL3_add_v(system, nullptr), nullptr);
  EXPECT_EQ(HXL3_add_vd(system, nullptr, gap->node), nullptr);
  EXPECT_EQ(HXL3_add_vr(system, nullptr, size->r_node), nullptr);
  EXPECT_EQ(HXL3_add_e(system, nullptr), nullptr);
  EXPECT_EQ(HXL3_add_e_const(system, nullptr, 1), nullptr);
  EXPECT_FALSE(HXL3_add_v_to_e(system, nullptr, sum->node, number->node));
  EXPECT_EQ(HXL3_list_v_nodes(system, 0, nullptr, nullptr), 1);
  EXPECT_EQ(HXL3_list_e_nodes(system, 0, nullptr, nullptr), 1);

  // A parameter node exists only through a dimension that names a parameter on a curve, so one is
  // set up to have a genuine node for the last call.
  auto* curve = app.curve(in_memory::along_x);
  auto* on_curve = app.distance(ball, curve, 1)->to_parameter(curve, 0.25);
  HXL3_p_node* place = app.parameter_of(on_curve, curve)->node;
  EXPECT_EQ(HXL3_add_dp(system, nullptr, place, place), nullptr);
}

// The outputs are optional, and the result must be the same with and without a structure to fill.
// The temporary structure lives until the two results have been compared.
TEST(calls, accept_null_outputs_for_freedoms) {
  application app;
  EXPECT_EQ(HXL3_underdefined_dof(app.system(), nullptr, nullptr),
            HXL3_underdefined_dof(app.system(), nullptr, std::make_unique<HXL3_freedoms>().get()));
}

// Nodes belong to the system that created them. One foreign node in any position is enough for a
// refusal, and a check that involves one gives the unknown result.
TEST(calls, refuse_geometry_of_another_system) {
  application app, other;
  auto *mine = app.node(app.sphere({0, 0, 0}, 1)), *foreign = other.node(other.sphere({5, 0, 0}, 1));
  in_memory::dimension dimension;
  EXPECT_EQ(HXL3_add_d(app.system(), &dimension, mine, foreign), nullptr);
  // Here both spheres belong to the right system and only the plane of symmetry is foreign, so the
  // third node has to be examined as well.
  HXL3_g_node *twin = app.node(app.sphere({9, 0, 0}, 1)),
              *mirror = other.node(other.plane({5, 0, 0}, {1, 0, 0}));
  dimension.type = HXL3_SYMMETRIC;
  EXPECT_EQ(HXL3_add_d3(app.system(), &dimension, mine, twin, mirror), nullptr);
  EXPECT_EQ(HXL3_add_r(app.system(), &dimension, foreign), nullptr);
  EXPECT_EQ(HXL3_check(app.system(), &dimension, mine, foreign), HXL3_CHECK_UNKNOWN);
}

// While the application evaluates a curve for one system, it uses another system.
TEST(calls, from_a_callback_can_use_another_system) {
  // The callback below refers to this application, its anchor and the counter, so they are
  // declared before the outer application and outlive it.
  application inner(1e-4, 10);
  auto* anchor = inner.fixed(inner.point({0, 0, 7}));
  int asked = 0;
  application app;
  // Each request for a point evaluates the whole inner system first. The curve is the line at the
  // height of the anchor, (t, 0, 7), so its derivative is constant.
  auto* curve = app.fixed(app.curve([&](double t) {
    ++asked;
    inner.evaluate();
    EXPECT_EQ(inner.status(anchor), HXL3_G_FIXED);
    return in_memory::curve_point{{t, 0, anchor->at.z}, {1, 0, 0}, {0, 0, 0}};
  }));
  auto* point = app.fixed(app.point({0, 0, 0}));
  app.evaluate();
  // Without at least one request, the inner system would never have run during the outer
  // evaluation and the test would show nothing.
  EXPECT_GT(asked, 0);
  EXPECT_EQ(app.status(curve), HXL3_G_FIXED);
  EXPECT_EQ(app.status(point), HXL3_G_FIXED);
  // The inner system was created with 1e-4. Finding 1e-8 here shows that its resolution hasn't
  // replaced that of the outer one.
  double linear = 0;
  HXL3_get_resolution(app.system(), &linear, nullptr);
  EXPECT_EQ(linear, 1e-8);
}

// Runs one model with many kinds of geometry and dimension through evaluation, undo, changes of
// sets and erasure. It checks states and links rather than positions, since its purpose is the
// sequence of calls.
TEST(calls, build_evaluate_and_erase_a_model) {
  // The curve callback has to give consistent derivatives: for (t, t²) the first is (1, 2t) and
  // the second (0, 2).
  const auto parabola = [](double t) {
    return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
  };
  application app;
  auto* ground = app.fixed(app.plane({0, 0, 0}, {0, 0, 1}));
  auto *ball = app.sphere({0, 0, 5}, 2), *twin = app.sphere({4, 0, 5}, 3),
       *pipe = app.cylinder({0, 9, 0}, {0, 0, 1}, 1);
  auto *edge = app.line({0, 0, 7}, {1, 0, 0}), *ring = app.circle({0, 9, 4}, {0, 0, 1}, 1),
       *point = app.point({1, 1, 1});
  auto* curve = app.curve(parabola);
  app.ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 3, 2);
  app.torus({0, 0, 20}, {0, 0, 1}, 4, 1);
  app.cone({0, 0, 30}, {0, 0, 1}, 1, 0.5);
  auto* body = app.set({point, edge});
  auto* height = app.distance(ground, ball, 5);
  auto* on_curve = app.distance(point, curve, 1)->to_parameter(curve, 0.5);
  app.symmetric(ball, twin, app.plane({2, 0, 0}, {1, 0, 0}));
  app.equal_radius(ball, twin);
  app.concentric(pipe, ring);
  app.perpendicular(pipe, ground);
  app.angle(edge, ground, 0.5)->about(app.line({0, 0, 0}, {0, 1, 0}));
  app.fixed(app.parameter_of(on_curve, curve));
  // Both values become variables here, so the solver may change the height and the radius to
  // satisfy the equation.
  app.linear({{1, app.value_of(height)}, {-2, app.value_of(app.radius(ball, 2))}});
  app.evaluate();
  EXPECT_EQ(app.status(ground), HXL3_G_FIXED);
  app.re_evaluate(true);
  app.undo();
  app.undo();
  app.undo(HXL3_UNDO_TO_PREVIOUS);
  app.evaluate(HXL3_EVALUATE_RELAXATION);
  // A null set takes the point out of its set without erasing it.
  app.move_to_set(point, nullptr);
  app.free(ground);
  app.evaluate();
  // Erasing a set leaves its members, as the last check shows for the edge, which then belongs to
  // no set. Erasing the ball, however, also erases the dimensions on it, such as the height.
  app.erase(body);
  app.erase(ball);
  app.evaluate();
  EXPECT_TRUE(height->is_erased);
  EXPECT_EQ(HXL3_get_s_of_g(app.system(), app.node(edge), nullptr, nullptr), 0);
}

// --- The journal of a session ---

// Three points at distances from three fixed points, or each from two fixed points and from the two other
// points. In the second case they can only be solved simultaneously. Without propagation, nothing is placed
// outwards.
TEST(a_profiler, receives_statistics) {
  // The profiler's callbacks are lambdas without captures, so their results have to go to static
  // variables.
  static int placed, with_set, in_groups, groups, largest;
  for (const bool is_braced : {false, true})
    for (const auto mode : {HXL3_EVALUATE_STANDARD, HXL3_EVALUATE_NO_PROPAGATION}) {
      // Names the case in a failure message: the tens digit is set for the braced model and the
      // rest is the mode.
      SCOPED_TRACE(is_braced * 10 + mode);
      application app;
      in_memory::geometry *base[3], *top[3];
      const auto on_circle = [](double radius, double turn, double height) {
        return vec{radius * std::cos(turn), radius * std::sin(turn), height};
      };
      // The angle 2.1 is close to a third of a turn but not equal to it, so the points are nearly
      // and not exactly symmetric.
      for (int i = 0; i < 3; ++i) {
        base[i] = app.fixed(app.point(on_circle(4, 2.1 * i, 0)));
        top[i] = app.point(on_circle(3, 2.1 * i + 1, 3));
      }
      // Asking for 99 % of the present distance gives the solver something to do, with a solution
      // close to the starting positions.
      const auto hold = [&app](auto* a, auto* b) { app.distance(a, b, 0.99 * length(a->at - b->at)); };
      // Each upper point gets three distances, nine in all for nine unknown coordinates. In the
      // braced case the third goes to the next upper point, 0 to 1, 1 to 2 and 2 to 0, so none can
      // be placed alone.
      for (int i = 0; i < 3; ++i)
        for (auto* other : {base[i], base[(i + 1) % 3], is_braced ? top[(i + 1) % 3] : base[(i + 2) % 3]})
          hold(top[i], other);
      HXL3_set_profiler(app.system(), {.statistics = [](int a, int b, int, int c, int d, int e) {
                          placed = a, with_set = b, in_groups = c, groups = d, largest = e;
                        }});
      app.evaluate(mode);
      EXPECT_TRUE(app.satisfied());
      // Braced, the three points form one group of three. Otherwise each is placed from fixed
      // points, or, without propagation, solved as a group of its own, which gives three groups
      // whose largest has one member.
      EXPECT_EQ((std::vector{placed, with_set, in_groups, groups, largest}),
                (is_braced                        ? std::vector{0, 0, 3, 1, 3}
                 : mode == HXL3_EVALUATE_STANDARD ? std::vector{3, 0, 0, 0, 0}
                                                  : std::vector{0, 0, 3, 3, 1}));
    }
}

TEST(a_profiler, receives_statistics_of_each_step_of_a_drag) {
  static int reports;
  application app;
  auto* point = app.point({3, 0, 0});
  app.distance(point, app.fixed(app.point({})), 3);
  HXL3_set_profiler(app.system(), {.statistics = [](int, int, int, int, int, int) { ++reports; }});
  // The counter is static and keeps its value if the test is repeated in one process, so it starts
  // again from zero.
  reports = 0;
  // Three drags must give three reports, although no evaluation came before the first one.
  for (const double step : {0.1, 0.2, 0.3}) app.drag({point}, motion::translation({0, step, 0}));
  EXPECT_EQ(reports, 3);
}

TEST(a_profiler, receives_the_duration_of_each_stage) {
  // The clock moves on by one millisecond each time it is read, so durations don't depend on the
  // machine.
  static int now;
  static std::string stages, last_stage;
  application app;
  in_memory::geometry* corners[6];  // of an octahedron
  // Corners 2k and 2k + 1 lie opposite each other on axis k, at -2 and 2.1. For example, corner 3
  // is at (0, 2.1, 0).
  for (int i = 0; i < 6; ++i) {
    const double side = i % 2 ? 2.1 : -2;
    corners[i] = app.point({i / 2 == 0 ? side : 0, i / 2 == 1 ? side : 0, i / 2 == 2 ? side : 0});
    // Connects a corner to all earlier ones except its opposite. Corners 2 and 3 get two distances
    // each, and 4 and 5 get four each, which makes the twelve edges of an octahedron.
    for (int k = 0; k < i - i % 2; ++k) app.distance(corners[i], corners[k], 3);
  }
  HXL3_set_profiler(app.system(), {.clock =
                                       [](int* seconds, int* milliseconds) {
                                         *seconds = 0;
                                         *milliseconds = ++now;
                                       },
                                   .stage = [](const char* text, int) { stages += last_stage = text; }});
  app.evaluate();
  for (const std::string stage :
       {"HXL3_idimension_system::resolve", "HXL3_idimension_system::compute", "HXL3_preproc::find_implied",
        "HXL3_place_by_new_plan", "HXL3_find_coupled_groups", "HXL3_find_implied_motions", "HXL3_judge"})
    EXPECT_NE(stages.find("HXL3_timer <" + stage + " - "), std::string::npos) << stage;
  // The evaluation encloses the other stages and so reports last. The variable holds only the
  // latest text, while the other string collects all of them.
  EXPECT_EQ(last_stage, "HXL3_timer <HXL3_idimension_system::evaluate");

  // An empty profiler replaces the one above. The cleared text has to stay empty through another
  // evaluation.
  HXL3_set_profiler(app.system(), {});
  last_stage.clear();
  app.evaluate();
  EXPECT_EQ(last_stage, "");
}

TEST(journal_of_a_session, contains_each_call_with_its_callbacks) {
  // The path is relative because it appears word for word in the expected journal. A temporary
  // folder would make that text differ between machines.
  const std::string path = "session.jou";
  {
    // 2^-20 is 9.5367431640625e-07 in full, so the journal can show it without rounding. The inner
    // block destroys the application before the file is read, which puts the deletion of the
    // system into the journal.
    application app(0x1p-20, 1024);  // their quotient is exact
    HXL3_dimension_system* system = app.system();
    ASSERT_TRUE(HXL3_journal2(system, path.c_str()));
    in_memory::geometry ball{.type = HXL3_SPHERE, .radius = 2};
    HXL3_g_node* node = HXL3_add_g(system, &ball);
    HXL3_fix(system, node);
    HXL3_status_g(system, node);
    HXL3_set_option(system, HXL3_OP_STATUS_CURRENT);
    HXL3_get_s_of_g(system, node, nullptr, nullptr);
    HXL3_erase_g(system, node);
  }
  // Each distinct address becomes a letter: A is the system, C the ball and E its node. A call
  // appears once on entry and once on return, with a result after the colon, and its callbacks are
  // indented between the two. The constructor comes first although the journal was switched on
  // later.
  EXPECT_EQ(journal_calls(path, journal_addresses::told_apart),
            R"(# A -> HXL3_dimension_system ( B 9.5367431640625e-07 1024 )
# A -> HXL3_dimension_system ( B 9.5367431640625e-07 1024 )
# A -> HXL3_journal2 ( "session.jou" )
# A -> HXL3_journal2 ( "session.jou" ) : TRUE
# A -> HXL3_add_g ( C )
    # HXL3_g_identify ( C )
    # HXL3_g_identify ( C ) : HXL3_SPHERE
    # HXL3_sphere_center ( D C )
    # HXL3_sphere_center ( &( 0 0 0 ) C )
    # HXL3_sphere_radius ( C )
    # HXL3_sphere_radius ( C ) : 2
# A -> HXL3_add_g ( C ) : E
# A -> HXL3_fix ( E )
    # HXL3_g_status ( HXL3_G_UNKNOWN HXL3_G_FIXED C )
    # HXL3_g_status ( HXL3_G_UNKNOWN HXL3_G_FIXED C )
# A -> HXL3_fix ( E )
# A -> HXL3_status_g ( E )
# A -> HXL3_status_g ( E ) : HXL3_G_FIXED
# A -> HXL3_set_option ( HXL3_OP_STATUS_CURRENT )
# A -> HXL3_set_option ( HXL3_OP_STATUS_CURRENT )
# A -> HXL3_get_s_of_g ( E NULL NULL )
# A -> HXL3_get_s_of_g ( E NULL NULL ) : 0
# A -> HXL3_erase_g ( E )
    # HXL3_erased_node ( HXL3_G_NODE E C )
    # HXL3_erased_node ( HXL3_G_NODE E C )
# A -> HXL3_erase_g ( E )
# A -> HXL3_delete_dimension_system ( )
# A -> HXL3_delete_dimension_system ( )
)");
  std::filesystem::remove(path);
}

TEST(journal_of_a_session, shows_splines_and_the_target_of_a_drag) {
  const std::string path = "drag.jou";
  {
    application app;
    auto* point = app.point({1, 2, 3});
    HXL3_g_node* node = app.node(point);
    ASSERT_TRUE(HXL3_journal2(app.system(), path.c_str()));
    // The call is made for its journal entry, so its result is ignored. It makes the library ask
    // for the position of the point, which shows how a vector written by a callback appears.
    in_memory::dimension size;
    HXL3_add_r(app.system(), &size, node);
    app.drag_to_ray(point, {1, 2, 3}, {0, 0, 1});
  }
  const std::string calls = journal_calls(path);
  EXPECT_NE(calls.find("# P -> HXL3_add_r ( P P )\n"
                       "    # HXL3_point_point ( P P )\n"
                       "    # HXL3_point_point ( &( 1 2 3 ) P )\n"),
            std::string::npos)
      << calls;
  // Vectors passed into a call appear in square brackets, unlike the output of a callback above.
  // The ray starts at the point's own position.
  EXPECT_NE(calls.find("# P -> HXL3_dynamic_evaluate_ray ( P [ 1 2 3 ] [ 0 0 1 ] P HXL3_DRAG_MINIMUM_MOVE "
                       "HXL3_DRAG_POSSIBLE )\n"),
            std::string::npos)
      << calls;
  std::filesystem::remove(path);
}

}  // namespace
