/*
 * Checks the questions that geometry nodes answer about each other: whether circles must have one
 * radius, which constraints make a node its own mirror image, and what is found through equal
 * neighbours. The fixtures enter the relation classes by hand next to the constraints, because the
 * answers depend on both.
 */
#include <gtest/gtest.h>

#include "model/class_pair_table.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "search/drawn_graph.h"

namespace {

// Two circles with one centre, and a point on each.
class round_geometry : public testing::Test, protected drawn_graph {
 protected:
  round_geometry() {
    give('a', circle());
    give('b', circle());
    give('p', point({1, 0, 0}));
    give('q', point({1, 0, 0}));
    dimension(HXL3_CONCENTRIC, a(), b());
    relate(relations.same_centre, "ab");
    on_a = &dimension(HXL3_COINCIDENT, a(), (*this)['p']);
    dimension(HXL3_COINCIDENT, b(), (*this)['q']);
  }

  HXL3_g_node& a() { return (*this)['a']; }
  HXL3_g_node& b() { return (*this)['b']; }

  HXL3_d_node* on_a = nullptr;
};

TEST_F(round_geometry, has_one_radius_when_one_point_lies_on_both) {
  // p and q have the same coordinates, but that proves nothing until they are related as having
  // one centre.
  EXPECT_FALSE(HXL3_g_node::radius_equality_implied(a(), b()));
  // The concentric constraint is there all along, but this search doesn't return one until the
  // radii are known to be equal.
  EXPECT_EQ(a().find_d_node_to(b()), nullptr);
  relate(relations.same_centre, "pq");
  EXPECT_TRUE(HXL3_g_node::radius_equality_implied(a(), b()));
  EXPECT_NE(a().find_d_node_to(b()), nullptr);
}

TEST_F(round_geometry, has_one_radius_also_when_a_constraint_has_moved_to_an_equal_node) {
  relate(relations.same_centre, "pq");
  dimension(HXL3_COINCIDENT, a(), give('c', circle()));
  // The point now hangs on c, so the search has to look at the circles equal to a and not just at
  // a itself.
  on_a->h_node_1().move_to_g_node((*this)['c']);
  EXPECT_TRUE(HXL3_g_node::radius_equality_implied(a(), b()));
}

// A mirror that stands across the x axis.
class mirrored_geometry : public testing::Test, protected drawn_graph {
 protected:
  using types = std::vector<std::int32_t>;

  HXL3_g_node& with_direction(HXL3_g_node& node) {
    new HXL3_parallel_node(*new HXL3_parallel_class(relations.parallel), node);
    return node;
  }
  static types made(const HXL3_g_node& node) {
    types found;
    for (const HXL3_h_node& half : node.h_nodes) found.push_back(half.d_node().dimension_type());
    return found;
  }

  const HXL3_dir_3d across{1, 0, 0}, along{0, 1, 0};
  // Must stay below across, which its initializer reads.
  HXL3_g_node& mirror = with_direction(plane({{0, 0, 0}, across}));
};

TEST_F(mirrored_geometry, is_its_own_image_by_the_constraints_that_suit_it) {
  struct row {
    HXL3_g_node& node;
    types made;
  };
  // A point only has to lie in the mirror. A line across the normal has to be square to it and lie
  // in it too, while a plane is its own image by being square to the mirror or by coinciding with
  // it.
  for (const row& expected : {row{point(), {HXL3_CONCENTRIC}},
                              row{with_direction(line({{}, along})), {HXL3_PERPENDICULAR, HXL3_CONCENTRIC}},
                              row{with_direction(plane({{}, along})), {HXL3_PERPENDICULAR}},
                              row{with_direction(plane({{}, across})), {HXL3_COINCIDENT}}}) {
    expected.node.make_self_symmetric(mirror, lists.d_nodes);
    EXPECT_EQ(made(expected.node), expected.made);
    EXPECT_EQ(expected.node.is_perpendicular(mirror), expected.made.front() == HXL3_PERPENDICULAR);
  }
}

TEST_F(mirrored_geometry, is_its_own_image_when_it_stands_on_the_mirror) {
  HXL3_g_node& axis = with_direction(line({{}, across}));
  // A line along the normal is its own image wherever it stands, so one parallel constraint is
  // enough.
  axis.make_self_symmetric(mirror, lists.d_nodes);
  EXPECT_EQ(made(axis), types{HXL3_PARALLEL});
  EXPECT_TRUE(axis.is_parallel(mirror));
  EXPECT_EQ(axis.is_incident(mirror), -1);
}

TEST(constraints, are_found_also_on_equal_geometry) {
  drawn_graph g("a=b b-c");
  EXPECT_EQ(g['a'].find_dimension_to(HXL3_DISTANCE, g['c']), &g.between('b', 'c'));
  EXPECT_EQ(g['a'].find_dimension_to(HXL3_PARALLEL, g['c']), nullptr);
  // Asking for d creates it as a new line without constraints.
  EXPECT_EQ(g['a'].find_dimension_to(HXL3_DISTANCE, g['d']), nullptr);
}

TEST(lines, share_the_last_plane_that_both_lie_in) {
  // In the last drawing both lines lie in both planes. The answer follows the order on a, where q
  // comes last, and not that on b, where p does.
  for (const auto& [drawing, shared] :
       {std::pair{"a=p b=q", '-'}, std::pair{"a=p b=p", 'p'}, std::pair{"a=p a=q b=q b=p", 'q'}}) {
    drawn_graph g;
    // Both need their letters before drawing, or they would become lines.
    g.give('p', g.plane());
    g.give('q', g.plane());
    g.draw(drawing);
    const HXL3_g_node* found = HXL3_g_node::common_identical_neighbour(g['a'], g['b']);
    EXPECT_EQ(found ? g.name(*found) : '-', shared) << drawing;
  }
}

}  // namespace
