/*
 * The tests gather points that hold each other at distances into a subdiagram, starting from one
 * of them, and solve it. Distances are taken from the given places, so a solution is known to
 * exist even after the points are disturbed. The trial with solve(false) comes first and leaves
 * the points alone, while solve_dense() moves them. A solved group can then be handed to a node
 * that places its members.
 */
#include "numeric/subdiagram.h"

#include <gtest/gtest.h>

#include "nodes/geometry_node_kinds.h"
#include "support/graph.h"

namespace {

// Points with distances between them, all of them as they are in the places given first.
class points_apart : public graph {
 public:
  explicit points_apart(const std::vector<HXL3_vec_3d>& places) {
    for (const HXL3_vec_3d& place : places) points.push_back(&point(place));
  }

  HXL3_d_node& hold(int a, int b) {
    // Measured where the points are now, so hold() has to come before disturb().
    const double apart = distance(points[a]->geometry->position(), points[b]->geometry->position());
    return *held.emplace_back(&dimension(HXL3_DISTANCE, *points[a], *points[b], apart));
  }
  void hold_all() {
    for (int i = 0; i < std::ssize(points); ++i)
      for (int j = 0; j < i; ++j) hold(i, j);
  }
  void disturb(double by) {
    // Sines give each point another shift that is the same in every run, by no more than the given
    // length along each axis.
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
  ASSERT_EQ(tetrahedron.solve(false), HXL3_subdiagram_outcome::solved);
  EXPECT_EQ(tetrahedron.g_nodes().size(), 4);
  EXPECT_EQ(distance(start, g.points[0]->geometry->position()), 0.0) << "a trial moves nothing";
  EXPECT_FALSE(g.held[0]->is_met());

  EXPECT_TRUE(tetrahedron.solve_dense());
  for (const HXL3_d_node* d : g.held) EXPECT_TRUE(d->is_met());
  // Nothing ties the tetrahedron to a place, but it should stay near where it was.
  EXPECT_LT(distance(start, g.points[0]->geometry->position()), 1.0);
}

TEST(subdiagram, is_not_solved_with_more_distances_than_fit) {
  points_apart g(corners);
  // Five points have 15 coordinates, of which 6 are left to the whole, so 9 distances fit. There
  // are 10, until one is destroyed.
  g.hold_all();
  EXPECT_EQ(HXL3_subdiagram(*g.points[0], true).solve(false), HXL3_subdiagram_outcome::not_solved);
  g.held.back()->destroy();
  EXPECT_EQ(HXL3_subdiagram(*g.points[0], true).solve(false), HXL3_subdiagram_outcome::solved);
}

TEST(subdiagram, hands_over_what_it_has_solved) {
  points_apart g({corners.begin(), corners.begin() + 3});
  g.hold_all();
  auto group = std::make_unique<HXL3_subdiagram>(*g.points[0], true);
  ASSERT_EQ(group->solve(false), HXL3_subdiagram_outcome::solved);
  int freedoms = 0;
  // Taken before the move, which leaves group empty. The subdiagram itself stays where it is.
  HXL3_subdiagram& solved = *group;
  auto* node = new HXL3_numerical_g_node(std::move(group), g.lists.resolved_g_nodes);
  solved.mark_nodes(g.lists.resolved_g_nodes, g.lists.unknown_g_nodes, freedoms);
  // Nine coordinates less three distances: the triangle can still shift and turn.
  EXPECT_EQ(freedoms, 6);
  // Three points and the node that stands for them.
  EXPECT_EQ(g.lists.resolved_g_nodes.count(), 4);
  for (const HXL3_d_node* d : g.held) EXPECT_EQ(d->status(), HXL3_solve_state::solved);
  EXPECT_EQ(node->compute_position(true, true), HXL3_placement::placed);
  for (const HXL3_g_node* point : g.points) EXPECT_EQ(point->solve_state, HXL3_solve_state::under_defined);
}

}  // namespace
