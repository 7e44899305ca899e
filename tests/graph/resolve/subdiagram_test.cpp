/*
 * Takes groups of nodes that can only be solved together from the first trial to their final
 * place. A HXL3_subdiagram grows from one node, and solve() tries it without moving the geometry.
 * After that either solve_dense() places the nodes, or the group is handed to a
 * HXL3_numerical_g_node, which places them in compute_position() and can put them back. Several
 * models take their distances from known places and are then moved away, so that a solution is
 * sure to exist.
 */
#include "graph/resolve/subdiagram.h"

#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

// Points with distances between them, all of them as they are in the places given first.
class points_apart : public graph {
 public:
  explicit points_apart(const std::vector<HXL3_vec_3d>& places) {
    for (const HXL3_vec_3d& place : places) points.push_back(&point(place));
  }

  // Measures the distance as the points stand now. It has to be called before they are moved if
  // the places given first are to remain a solution.
  HXL3_d_node& hold(int a, int b) {
    const double apart = distance(points[a]->geometry->position(), points[b]->geometry->position());
    return *held.emplace_back(&dimension(HXL3_DISTANCE, *points[a], *points[b], apart));
  }
  // Takes each pair once, so four points get six distances. The first one held is that between
  // points 1 and 0.
  void hold_all() {
    for (int i = 0; i < std::ssize(points); ++i)
      for (int j = 0; j < i; ++j) hold(i, j);
  }
  // Shifts each point by an amount of its own, at most by along each axis. The sines stand in for
  // random numbers and are the same in each run.
  void disturb(double by) {
    for (int i = 0; i < std::ssize(points); ++i)
      points[i]->geometry->apply_current(HXL3_transform_3d::translation_by(
          by * HXL3_vec_3d{std::sin(1.0 + 5 * i), std::sin(2.0 + 7 * i), std::sin(3.0 + 9 * i)}));
  }

  std::vector<HXL3_g_node*> points;
  std::vector<HXL3_d_node*> held;
};

const std::vector<HXL3_vec_3d> corners = {{0, 0, 0}, {4, 1, 0}, {1, 5, 1}, {2, 1, 6}, {5, 5, 5}};

TEST(subdiagram, places_points_that_hold_each_other) {
  points_apart g({corners.begin(), corners.begin() + 4});
  g.hold_all();
  g.disturb(0.5);
  const HXL3_vec_3d start = g.points[0]->geometry->position();

  HXL3_subdiagram tetrahedron(*g.points[0], true);
  ASSERT_TRUE(tetrahedron.solve());
  EXPECT_EQ(tetrahedron.g_nodes().size(), 4);
  EXPECT_EQ(distance(start, g.points[0]->geometry->position()), 0.0) << "a trial moves nothing";
  EXPECT_FALSE(g.held[0]->is_met());

  EXPECT_TRUE(tetrahedron.solve_dense());
  for (const HXL3_d_node* d : g.held) EXPECT_TRUE(d->is_met());
  // Nothing is fixed, so the tetrahedron could satisfy its distances anywhere. It has to stay near
  // the place where it started.
  EXPECT_LT(distance(start, g.points[0]->geometry->position()), 1.0);
}

TEST(subdiagram, stays_where_its_constraints_hold) {
  points_apart g({{0, 0, 0}, {3, 0, 0}});
  // The points stand 3 apart and are to be 1 apart, so the first call has to move them.
  g.dimension(HXL3_DISTANCE, *g.points[0], *g.points[1], 1);
  HXL3_subdiagram bar(*g.points[0], true);
  ASSERT_TRUE(bar.solve());
  ASSERT_TRUE(bar.solve_dense());
  const HXL3_vec_3d place = g.points[0]->geometry->position();
  EXPECT_TRUE(bar.solve_dense());
  // Compares with exactly zero: where the constraints hold already, not even a rounding step may
  // be made.
  EXPECT_EQ(distance(place, g.points[0]->geometry->position()), 0.0);
}

// Wherever it starts by then.
TEST(subdiagram, goes_where_its_trial_has_found_a_place) {
  points_apart g(corners);
  for (int i : {0, 1, 2}) g.points[i]->toggle_fixed();
  // Six distances for the six coordinates of points 3 and 4. Distances to three fixed points leave
  // two mirrored places for point 4, so a solution need not be the one in corners.
  for (const auto& [a, b] : {std::pair(3, 0), {3, 1}, {3, 4}, {4, 0}, {4, 1}, {4, 2}}) g.hold(a, b);
  const auto move = [&g](const HXL3_vec_3d& by) {
    for (int i : {3, 4}) g.points[i]->geometry->apply_current(HXL3_transform_3d::translation_by(by));
  };
  move({0.3, -0.2, 0.1});
  HXL3_subdiagram group(*g.points[3], true);
  ASSERT_TRUE(group.solve());

  for (const HXL3_vec_3d& by : {HXL3_vec_3d{}, {0.1, 0.1, 0.1}, {-2, 3, 1}}) {
    // Apart from the first round, which starts at the place of the trial, each shift starts from
    // the corners that the round before has reached. The last one is longer than 3, and the group
    // must still come back to the same solution.
    move(by);
    ASSERT_TRUE(group.solve_dense());
    for (int i : {3, 4}) EXPECT_LT(distance(g.points[i]->geometry->position(), corners[i]), 1e-9);
  }
}

TEST(subdiagram, is_not_tried_again_where_it_got_stuck) {
  points_apart g({corners.begin(), corners.begin() + 4});
  g.hold_all();
  // Points 0 and 1 are already held at about 4.1, so no place can satisfy both distances.
  HXL3_d_node& impossible = g.dimension(HXL3_DISTANCE, *g.points[0], *g.points[1], 100);
  HXL3_stuck_groups stuck;
  HXL3_subdiagram group(*g.points[0], true);
  EXPECT_FALSE(group.solve(&stuck));
  EXPECT_TRUE(stuck.contains(group));

  impossible.destroy();
  // The same four points with one constraint less must not be taken for the group that got stuck.
  EXPECT_TRUE(HXL3_subdiagram(*g.points[0], true).solve(&stuck));
}

TEST(subdiagram, hands_over_what_it_has_solved) {
  points_apart g({corners.begin(), corners.begin() + 3});
  g.hold_all();
  auto group = std::make_unique<HXL3_subdiagram>(*g.points[0], true);
  ASSERT_TRUE(group->solve());
  // Taken before the move below, which leaves the pointer empty. The subdiagram itself lives on in
  // the node.
  HXL3_subdiagram& solved = *group;
  auto* node = new HXL3_numerical_g_node(std::move(group), g.lists.resolved_g_nodes);
  solved.mark_nodes(g.lists.resolved_g_nodes, g.lists.unknown_g_nodes);
  // The three points and the numerical node itself.
  EXPECT_EQ(g.lists.resolved_g_nodes.count(), 4);
  for (const HXL3_d_node* d : g.held) EXPECT_TRUE(d->is_solved());
  EXPECT_TRUE(node->compute_position(true));
  for (const HXL3_g_node* point : g.points) EXPECT_TRUE(point->is_placed());
}

// A triangle that hangs on three hooks by six distances, and two numbers with a sum and a difference.
TEST(subdiagram, puts_back_all_that_it_has_moved) {
  graph g;
  const std::array corners_of_body = {&g.point({0, 0, 1}), &g.point({3, 0, 1}), &g.point({0, 3, 1})};
  HXL3_set_g_node& body = g.rigid_set();
  for (HXL3_g_node* corner : corners_of_body) body.add_member(*corner);
  const std::array hooks = {&g.point({0, 0, 5}), &g.point({5, 0, 4}), &g.point({0, 5, 4})};
  for (HXL3_g_node* hook : hooks) hook->toggle_fixed();
  for (int i = 0; i < 6; ++i) {
    // Gives the pairs 0-0, 0-1, 1-1, 1-2, 2-2 and 2-0 of corner and hook, so that each corner
    // hangs on two hooks and each hook holds two corners.
    HXL3_g_node &corner = *corners_of_body[i / 2], &hook = *hooks[(i + 1) / 2 % 3];
    const double apart = distance(corner.geometry->position(), hook.geometry->position());
    // Asks for 0.1 more than there is, so that the body has to move.
    g.dimension(HXL3_DISTANCE, corner, hook, apart + 0.1);
  }
  std::array<in_memory::variable, 2> told{{{.value = 1}, {.value = 1}}};
  std::array<in_memory::equation, 2> asked;
  std::array<HXL3_variable_g_node*, 2> numbers;
  for (int i = 0; i < 2; ++i) {
    numbers[i] = new HXL3_variable_g_node(&told[i], g.lists.unknown_g_nodes);
    numbers[i]->reset();
  }
  for (int i = 0; i < 2; ++i) {
    // The numbers start at 1 and 1, with the sum 2 and the difference 0. That meets neither
    // equation, so solving has to change them.
    auto* equation = new HXL3_e_node(&asked[i], g.lists.e_nodes, i == 0 ? -5 : -1);
    new HXL3_cf_node(*numbers[0], *equation, 1.0);
    new HXL3_cf_node(*numbers[1], *equation, i == 0 ? 1.0 : -1.0);
    equation->reset();
  }

  // Serves the numbers and the rigid body alike: has_moved must say yes after the placing and no
  // after mark_not_changed(). A failed ASSERT leaves only this lambda, and the test goes on with
  // the next call.
  const auto place_and_put_back = [&g](HXL3_basic_g_node& owner, auto has_moved) {
    auto group = std::make_unique<HXL3_subdiagram>(owner, false);
    ASSERT_TRUE(group->solve());
    HXL3_subdiagram& solved = *group;
    auto* node = new HXL3_numerical_g_node(std::move(group), g.lists.resolved_g_nodes);
    solved.mark_nodes(g.lists.resolved_g_nodes, g.lists.unknown_g_nodes);
    ASSERT_TRUE(node->compute_position(true));
    EXPECT_TRUE(has_moved());
    node->mark_not_changed();
    EXPECT_FALSE(has_moved());
  };
  place_and_put_back(*numbers[0], [&] { return numbers[0]->value() != 1 || numbers[1]->value() != 1; });
  place_and_put_back(body, [&] {
    return std::ranges::any_of(corners_of_body, [](const HXL3_g_node* corner) {
      return !corner->geometry->current_transform().is_identity(HXL3_strict);
    });
  });
}

// A ball on a table, with the point of contact: there the tangency only repeats what the point says, to first
// order, and an iteration that relied on it would end short of the place.
TEST(subdiagram, finds_a_contact_to_the_last_digit) {
  graph g;
  HXL3_g_node &table = g.plane({{0, 0, 0}, {0, 0, 1}}), &contact = g.point({0.7, 0.5, 0.2}),
              &post = g.point({3, 0, 0});
  // The center is 2.3 above the table and the radius is 2, so the ball hovers 0.3 too high. The
  // contact starts off the table as well.
  HXL3_g_node& ball = g.node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d({1, 1, 2.3}, 2)));
  for (HXL3_g_node* node : {&table, &post}) node->toggle_fixed();
  g.dimension(HXL3_TANGENT, ball, table);
  g.dimension(HXL3_COINCIDENT, contact, table);
  g.dimension(HXL3_COINCIDENT, contact, ball);
  g.dimension(HXL3_DISTANCE, contact, post, 2);
  for (HXL3_d_node& d : g.lists.d_nodes) d.reset();
  HXL3_subdiagram group(ball, true);
  ASSERT_TRUE(group.solve());
  EXPECT_TRUE(group.solve_dense());
  // The contact may end anywhere on the circle of radius 2 around the post. The check therefore
  // compares it with the lowest point of the ball instead of a fixed place.
  const HXL3_vec_3d below = ball.geometry->position() - ball.geometry->radius() * HXL3_dir_3d::z_axis();
  EXPECT_LT(distance(below, contact.geometry->position()), 1e-9);
}

}  // namespace
