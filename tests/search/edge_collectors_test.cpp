/*
 * Checks the searches that collect the constraints leading away from a group of identical
 * geometry, and the functions that join geometry into such a group. The first fixture holds a ring
 * of coincident lines with other geometry around it, and the tests compare what lies at the far
 * ends of the collected halves. The second fixture gives nodes the relation classes that joining
 * them works on.
 */
#include "search/edge_collectors.h"

#include <gtest/gtest.h>

#include "graph/preproc/classes/join_geometry.h"
#include "nodes/relation_classes.h"
#include "support/graph.h"

namespace {

using g_nodes = std::set<const HXL3_g_node*>;

// The geometry that the collected constraints lead to.
g_nodes far_ends(const HXL3_half_edges& edges) {
  // A set hides order and repeats, so a constraint collected twice shows only in the count of the
  // edges.
  g_nodes ends;
  for (const HXL3_h_node* half : edges) ends.insert(half->partner()->owner());
  return ends;
}

// Three lines made identical in a ring, so that walks could run in circles, with geometry around them.
class identical_lines : public testing::Test, protected graph {
 protected:
  identical_lines() {
    dimension(HXL3_COINCIDENT, a, b);
    dimension(HXL3_COINCIDENT, b, c);
    dimension(HXL3_COINCIDENT, c, a);
    dimension(HXL3_DISTANCE, a, p, 5);
    dimension(HXL3_COINCIDENT, b, floor);
    dimension(HXL3_PARALLEL, c, d);
    dimension(HXL3_ANGLE, d, e, 1);
  }

  HXL3_g_node &a = line(), &b = line(), &c = line(), &d = line(), &e = line();
  HXL3_g_node &p = point(), &floor = plane();
  HXL3_half_edges edges;
};

TEST_F(identical_lines, are_left_by_the_constraints_of_them_all) {
  // The ring itself is left out: what remains is the distance from a, the floor from b and the
  // parallel from c. The angle hangs on d, which is merely parallel, and isn't reached.
  HXL3_collect_edges_across_identities(a, edges);
  EXPECT_EQ(edges.count(), 3);
  EXPECT_EQ(far_ends(edges), (g_nodes{&p, &floor, &d}));
}

TEST_F(identical_lines, can_be_asked_for_constraints_of_one_type) {
  HXL3_collect_edges_across_coincidences(c, HXL3_COINCIDENT, edges);
  EXPECT_EQ(far_ends(edges), g_nodes{&floor});
  edges.clear();
  HXL3_collect_edges_across_coincidences(c, HXL3_DISTANCE, edges);
  EXPECT_EQ(far_ends(edges), g_nodes{&p});

  // A new half stands before the older ones, so the first on a belongs to the distance to p, made
  // after the ring.
  a.h_nodes.first()->d_node().h_node_1().set_pending();  // the distance is taken up
  edges.clear();
  HXL3_collect_edges_across_coincidences(c, HXL3_DISTANCE, edges);
  EXPECT_TRUE(edges.is_empty());
  // Pending constraints are passed over unless the last argument asks for them.
  HXL3_collect_edges_across_coincidences(c, HXL3_DISTANCE, edges, true);
  EXPECT_EQ(far_ends(edges), g_nodes{&p});
}

TEST(identical_circles, have_one_radius) {
  graph g;
  HXL3_g_node &a = g.circle(), &b = g.circle(), &around = g.circle(), &p = g.point();
  g.dimension(HXL3_COINCIDENT, a, b);
  g.dimension(HXL3_CONCENTRIC, b, around);
  g.dimension(HXL3_DISTANCE, around, p, 5);
  g.dimension(HXL3_DISTANCE, b, p, 5).make_pending();

  HXL3_half_edges edges, pending;
  // This walk crosses the concentric constraint as well, so it arrives at the distance that hangs
  // on the outer circle.
  HXL3_collect_edges_across_identities(a, edges);
  EXPECT_EQ(far_ends(edges), g_nodes{&p});  // of the one around them
  edges.clear();
  // This one stops at the concentric constraint and reports it as an edge, and puts the pending
  // distance in its own list.
  HXL3_collect_edges_across_identity_makers(a, edges, &pending);
  EXPECT_EQ(far_ends(edges), g_nodes{&around});
  EXPECT_EQ(far_ends(pending), g_nodes{&p});
}

TEST_F(identical_lines, are_represented_by_a_known_one) {
  // Without a fixed line in the ring there is no representative, however many lines are identical.
  EXPECT_EQ(HXL3_find_identity_representative(a), nullptr);
  c.toggle_fixed();
  EXPECT_EQ(HXL3_find_identity_representative(a), &c);
}

// As the preprocessor fills them.
class classified_geometry : public testing::Test, protected graph {
 protected:
  HXL3_g_node& classified(HXL3_g_node& node) {
    HXL3_relation_registries& relations = *HXL3_current_globals().relations;
    // Each node starts alone in classes of its own, so whatever is related later was made so by
    // the calls under test.
    new HXL3_identity_node(*new HXL3_identity_class(relations.identity), node);
    new HXL3_same_centre_node(*new HXL3_same_centre_class(relations.same_centre), node);
    if (node.geometry->has_direction())
      new HXL3_parallel_node(*new HXL3_parallel_class(relations.parallel), node);
    return node;
  }
};

TEST_F(classified_geometry, becomes_one_geometry_when_it_shares_a_centre) {
  HXL3_g_node &free = classified(point()), &fixed = classified(point()), &other = classified(point());
  dimension(HXL3_DISTANCE, free, other, 3);
  fixed.raw_level = HXL3_level::fixed;

  const std::vector<HXL3_d_node*> made = HXL3_make_same_centre(free, fixed, false);
  ASSERT_EQ(made.size(), 1);
  EXPECT_TRUE(made[0]->is_dimension(HXL3_CONCENTRIC));
  EXPECT_TRUE(free.is_identical(fixed));
  EXPECT_NE(fixed.find_any_d_node_to(other), nullptr);  // which the free one has handed over
  // Only the new concentric constraint is left on the free point.
  EXPECT_EQ(free.h_nodes.count(), 1);
  // Asking again, even the other way round, must not make a second constraint.
  EXPECT_TRUE(HXL3_make_same_centre(fixed, free, false).empty());
}

TEST_F(classified_geometry, becomes_parallel_once) {
  HXL3_g_node &a = classified(line()), &b = classified(plane()), &c = classified(line());
  HXL3_d_node* made = HXL3_make_parallel(a, b, false, HXL3_ALIGNMENT_ALIGN);
  ASSERT_NE(made, nullptr);
  EXPECT_EQ(made->dimension_data()->alignment(), HXL3_ALIGNMENT_ALIGN);
  EXPECT_TRUE(a.is_parallel(b));
  EXPECT_EQ(HXL3_make_parallel(b, a, false), nullptr);

  // a is already parallel to b, so joining c to a has to make c parallel to b too.
  EXPECT_EQ(HXL3_make_same_centre(a, c, false).size(), 2);
  EXPECT_TRUE(c.is_parallel(b));
}

}  // namespace
