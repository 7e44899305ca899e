/*
 * Runs visitors over drawn graphs and checks which nodes and constraints they collect. The first
 * group walks from a start node to find what has to move along with a step in x, and whether the
 * geometry that stays allows that step. The second group gathers the unknowns, the known boundary
 * and the constraints of a subdiagram. The fixture is itself the graph, so further calls of draw()
 * add to it.
 */
#include <gtest/gtest.h>

#include <vector>

#include "nodes/quantities/equal_radius.h"
#include "search/drawn_graph.h"
#include "search/piece_visitors.h"
#include "search/subdiagram_visitor.h"

namespace {

using state = HXL3_solve_state;

const HXL3_transform_3d step_along_x = HXL3_transform_3d::translation_by({5, 0, 0});

class visitors : public testing::Test, protected drawn_graph {
 protected:
  void fix(char name) { (*this)[name].raw_level = HXL3_level::fixed; }
  // The first was placed from the second: what is to be placed last leaves the graph first.
  void place_from(char placed, char known) { half(known, placed).set_used(); }
};

// --- Behind a split ---

class pieces : public visitors {
 protected:
  struct piece {
    std::string moved;
    bool ok;
  };
  piece behind_split(char start, bool only_translates = false, char direction = 0,
                     bool keeps_unaffected = false) {
    HXL3_ptr_array<HXL3_g_node> nodes;
    // The visitor fills nodes by reference during the walk, so both nodes and ok are read only
    // after it. A direction of 0 passes no node.
    HXL3_two_point_data visitor(step_along_x, only_translates, direction ? &(*this)[direction] : nullptr,
                                nullptr, nullptr, keeps_unaffected, nodes);
    (*this)[start].walk_connected(visitor);
    return {names(nodes), visitor.ok};
  }
};

TEST_F(pieces, end_at_known_geometry_which_has_to_stay) {
  give('k', point({0, 0, 0}));
  give('l', line({{0, 1, 0}, HXL3_dir_3d::x_axis()}));  // the motion runs along it
  draw("a-b b-l l-x b-s s-y");
  fix('l');
  (*this)['s'].solve_state = state::solved;
  // The step maps l onto itself, so the walk ends there with ok still true and x stays out. The
  // solved s ends it too, before y.
  EXPECT_EQ(behind_split('a').moved, "ab");
  EXPECT_TRUE(behind_split('a').ok);

  draw("b-k");
  fix('k');
  EXPECT_EQ(behind_split('a').moved, "ab");
  // The step would take the fixed point k from x = 0 to x = 5, so the same nodes now come with ok
  // false.
  EXPECT_FALSE(behind_split('a').ok);
}

TEST_F(pieces, leave_out_what_a_translation_does_not_change) {
  give('p', plane({{0, 0, 0}, HXL3_dir_3d::z_axis()}));
  give('q', plane({{0, 0, 0}, HXL3_dir_3d::x_axis()}));
  draw("a-p a-q a<b");
  EXPECT_EQ(behind_split('a').moved, "apqb");
  // The step keeps the plane p, whose normal is z, but shifts q from x = 0 to x = 5. A translation
  // changes no angle, so b drops out of both this result and the next, p only where unaffected
  // nodes are kept.
  EXPECT_EQ(behind_split('a', true).moved, "apq");
  EXPECT_EQ(behind_split('a', false, 0, true).moved, "aq");
}

TEST_F(pieces, behind_two_points_leave_out_what_runs_along_their_axis) {
  const auto along = [](const HXL3_dir_3d& direction) { return HXL3_ray_3d{{0, 0, 0}, direction}; };
  give('i', line(along(HXL3_dir_3d::x_axis())));
  give('j', line(along(HXL3_dir_3d::x_axis())));
  give('n', line(along(HXL3_dir_3d::y_axis())));
  draw("a-j a-n");
  relate(relations.parallel, "ij");

  HXL3_ptr_array<HXL3_g_node> nodes;
  HXL3_two_point_data visitor(step_along_x, false, nullptr, &(*this)['i'], nullptr, false, nodes);
  (*this)['a'].walk_connected(visitor);
  // j runs along the axis of i and is left out, while n runs along y and has to move.
  EXPECT_EQ(names(nodes), "an");
}

// --- Gathering ---

TEST_F(visitors, gather_a_subdiagram_with_each_constraint_once) {
  draw("a-b b-c c-a c-f f-g a-s a-u");
  fix('f');
  (*this)['s'].solve_state = state::solved;
  between('a', 'u').h_nodes_to_used();
  HXL3_subdiagram_data found(false);
  found.gather((*this)['a']);
  std::string unknowns, constraints, known;
  for (int i = 0; i < found.g_nodes.count(); ++i) unknowns += name(*found.g_nodes[i]->as_any_g_node());
  for (int i = 0; i < found.boundary.count(); ++i) known += name(*found.boundary[i]->as_any_g_node());
  for (int i = 0; i < found.v_nodes.count(); ++i) constraints += names(*found.v_nodes[i]->as_d_node()) + ' ';
  // f is fixed and becomes the boundary, so g isn't reached. The solved s appears only through its
  // constraint, and the used half to u brings neither u nor a constraint.
  EXPECT_EQ(unknowns, "abc");
  EXPECT_EQ(constraints, "ab ca as bc cf ");
  EXPECT_EQ(known, "f");
}

TEST_F(visitors, gather_all_constraints_of_a_body_that_also_shares_a_radius) {
  give('p', circle());
  give('c', circle());
  rigid_set('S', "cm");
  HXL3_make_equal_radius_group((*this)['p'], (*this)['c']);
  const auto gather = [this] {
    HXL3_subdiagram_data found(false);
    found.gather((*this)['p']);
    std::string constraints;
    for (int i = 0; i < found.v_nodes.count(); ++i)
      if (const HXL3_d_node* d = found.v_nodes[i]->as_d_node()) constraints += names(*d) + ' ';
    return constraints;
  };
  draw("p-f c-f");
  fix('f');
  EXPECT_EQ(gather(), "pf ") << "the radius alone doesn't tie them together";
  // p-m reaches the body S through its member m, and with the body comes c-f of its other member.
  draw("p-m");
  EXPECT_EQ(gather(), "pm pf cf ");
}

}  // namespace
