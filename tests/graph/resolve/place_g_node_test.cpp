#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/quantities/r_node.h"
#include "support/graph.h"

namespace {

TEST(placing, gives_a_geometry_the_radius_that_is_asked_for) {
  struct row {
    double asked;
    HXL3_solve_state state;
    bool is_done;
    double radius;
  };
  for (const row& expected :
       {row{5, HXL3_solve_state::solved, true, 5}, row{5, HXL3_solve_state::unsolved, true, 3},
        row{0, HXL3_solve_state::solved, false, 3}}) {
    in_memory::dimension told;
    told.type = HXL3_RADIUS;
    told.value = expected.asked;
    graph g;
    HXL3_g_node& round = g.circle({{0, 0, 0}, {0, 0, 1}, 3});
    (new HXL3_r_node(round, g.lists.r_nodes, &told))->update_from_application();
    round.solve_state = expected.state;
    EXPECT_EQ(round.place_radius(), expected.is_done);
    EXPECT_DOUBLE_EQ(round.geometry->radius(), expected.radius);
  }
}

// What is known, or placed with others, keeps its place.
TEST(placing, leaves_alone_what_goes_along) {
  graph g;
  HXL3_g_node &known = g.point(), &grouped = g.point(), &unsolved = g.point();
  known.toggle_fixed();
  grouped.freedom_status.code = HXL3_g_node::goes_along;
  for (HXL3_g_node* node : {&known, &grouped}) node->solve_state = HXL3_solve_state::solved;
  for (HXL3_g_node* node : {&known, &grouped, &unsolved}) EXPECT_TRUE(node->compute_position(true));
  EXPECT_EQ(known.solve_state, HXL3_solve_state::placed);
  EXPECT_EQ(grouped.solve_state, HXL3_solve_state::solved);
}

// A bead on a wire, a ball on a dish: whatever carries them moves by 60.
TEST(placing, takes_what_can_slide_along_with_what_carries_it) {
  const auto wire = [](double t) { return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  const auto dish = [](double u, double v) {
    return in_memory::surface_point{
        {u, v, u * u + v * v}, {1, 0, 2 * u}, {0, 1, 2 * v}, {0, 0, 2}, {}, {0, 0, 2}};
  };
  for (const bool is_wire : {true, false}) {
    SCOPED_TRACE(is_wire);
    application app;
    auto* carrier = is_wire ? app.curve(wire, {-3, 3}) : app.surface(dish, {-3, 3}, {-3, 3});
    auto *front = app.plane({}, {1, 0, 0}), *bead = app.point(is_wire ? vec{1, 1, 0} : vec{1, 1, 2});
    app.set({carrier, front, app.point({1, 2, 3})});
    auto* gap = app.distance(front, app.fixed(app.plane({-5, 0, 0}, {1, 0, 0})), 5);
    app.coincident(bead, carrier);
    app.evaluate();
    const vec before = bead->at;
    gap->value = 65;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(bead->at - before - vec{60, 0, 0}), 1e-6);
  }
}

}  // namespace
