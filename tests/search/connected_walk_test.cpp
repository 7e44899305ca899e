/*
 * Checks which geometry a connected walk reaches, and in what order, by having a visitor write
 * down one letter for each node it is shown. The plain listener keeps the default answers to the
 * questions about crossing sets, copies, equations and equal radii. The traveller says yes to all
 * of them, so comparing the two strings shows what each kind of link adds.
 */
#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/equal_radius.h"
#include "nodes/quantities/variable_g_node.h"
#include "search/all_connected_data.h"
#include "search/drawn_graph.h"

namespace {

// Notes the geometry that it is shown, and goes on from all but one.
class listener : public HXL3_all_connected_data {
 public:
  explicit listener(const drawn_graph& drawn, char refused = 0) : drawn_(drawn), refused_(refused) {}

  std::string heard;

  bool visit(HXL3_g_node& node) override {
    // The letter is noted before the answer, so a refused node is still heard, but the walk
    // doesn't go on from it.
    heard += drawn_.name(node);
    return heard.back() != refused_;
  }

 private:
  const drawn_graph& drawn_;
  const char refused_;
};

// Follows every link there is.
class traveller : public listener {
 public:
  using listener::listener;

  bool visit_equal_group(HXL3_equal_size&, HXL3_v_node&) override { return true; }
  bool cross_inside_set() override { return true; }
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_to_linked(HXL3_g_node&) override { return true; }
  bool cross_from_angular(HXL3_g_node&) override { return true; }
  bool cross_to_attached(HXL3_g_node&) override { return true; }
  bool cross_relation(HXL3_cf_node&) override { return true; }
  bool cross_use(HXL3_cf_node&) override { return true; }
  bool cross_equal_member(HXL3_equal_size&, HXL3_v_node&) override { return true; }
};

template <typename Visitor>
std::string heard(drawn_graph& g, char start, bool with_all_members = false) {
  // Each call needs a new visitor, since one that is used again doesn't hear nodes it has already
  // been shown.
  Visitor visitor(g);
  visitor.with_all_members = with_all_members;
  g[start].walk_connected(visitor);
  return visitor.heard;
}

TEST(connected_walk, visits_each_geometry_once) {
  drawn_graph g("a-b a|d b<c c=a x-y");
  {
    listener visitor(g);
    // The walk goes deep first: from a it reaches c through b before it comes to d. Starting at b
    // then adds nothing, and x opens the other part.
    for (char start : std::string("abx")) g[start].walk_connected(visitor);
    EXPECT_EQ(visitor.heard, "abcdxy");
  }
  EXPECT_FALSE(g.has_marks());

  listener visitor(g, 'c');  // c is also reached from a, but has been refused
  g['b'].walk_connected(visitor);
  EXPECT_EQ(visitor.heard, "badc");
}

TEST(connected_walk, needs_no_stack_for_long_chains) {
  drawn_graph g;
  HXL3_g_node* last = &g['a'];
  // A walk that called itself for each step would go 100000 calls deep here. The new points have
  // no letter and are heard as question marks, which with a makes 100001.
  for (int i = 0; i < 100000; ++i) {
    HXL3_g_node& next = g.point();
    g.dimension(HXL3_DISTANCE, *last, next);
    last = &next;
  }
  listener visitor(g);
  g['a'].walk_connected(visitor);
  EXPECT_EQ(visitor.heard.size(), 100001);
}

TEST(connected_walk, needs_no_stack_for_long_rows_of_equations) {
  in_memory::equation told;
  drawn_graph g("a-b c-d");
  // The first variable drives the distance from a to b and the last one that from c to d. Those
  // between drive nothing, so the equations are the only way across.
  auto* variable = new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, &g.between('a', 'b'));
  for (int i = 0; i < 100000; ++i) {
    auto& equation = *new HXL3_e_node(&told, g.lists.e_nodes, 0.0);
    new HXL3_cf_node(*variable, equation, 1.0);
    const bool is_last = i == 99999;
    variable =
        new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, is_last ? &g.between('c', 'd') : nullptr);
    new HXL3_cf_node(*variable, equation, 1.0);
  }
  EXPECT_EQ(heard<traveller>(g, 'a'), "abcd");
}

TEST(connected_walk, passes_through_rigid_sets) {
  drawn_graph g("a-b b-c c-d e-f");
  g.rigid_set('S', "bce").member_list.first()->loose = true;  // e, which came last
  // b and c are in one set, so the plain listener doesn't cross the distance between them.
  EXPECT_EQ(heard<listener>(g, 'a'), "ab");
  // The loose e is left out, and with it f, which hangs only on e. The next walk asks for all
  // members and hears both.
  EXPECT_EQ(heard<traveller>(g, 'a'), "abcdS");
  EXPECT_EQ(heard<traveller>(g, 'S', true), "Sefcbad");
}

TEST(connected_walk, passes_between_geometry_and_its_copies) {
  drawn_graph g;
  // C is an angular node made from a, with constraints of its own, so no drawn constraint joins
  // the two.
  g.give('C', *new HXL3_angular_g_node(g['a'], g.lists.unknown_g_nodes));
  g.draw("a-x C<y");
  EXPECT_EQ(heard<listener>(g, 'x'), "xa");
  EXPECT_EQ(heard<traveller>(g, 'x'), "xaCy");
  EXPECT_EQ(heard<listener>(g, 'y'), "yC");
  EXPECT_EQ(heard<traveller>(g, 'y'), "yCax");
}

TEST(connected_walk, passes_along_equations) {
  in_memory::equation told;
  in_memory::dimension size;
  size.type = HXL3_RADIUS;
  drawn_graph g("a-b c-d");
  auto* radius = new HXL3_r_node(g.give('R', g.circle()), g.lists.r_nodes, &size);
  HXL3_e_node& sum = *new HXL3_e_node(&told, g.lists.e_nodes, 0.0);
  // One equation ties the radius of R to both distances, so the traveller gets from either of the
  // three to the others.
  for (HXL3_v_node* driven :
       std::initializer_list<HXL3_v_node*>{radius, &g.between('a', 'b'), &g.between('c', 'd')})
    new HXL3_cf_node(*new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, driven), sum, 1.0);
  EXPECT_EQ(heard<listener>(g, 'a'), "ab");
  EXPECT_EQ(heard<traveller>(g, 'a'), "abRcd");
  EXPECT_EQ(heard<traveller>(g, 'R'), "Rabcd");
}

TEST(connected_walk, passes_along_equal_radii) {
  drawn_graph g;
  HXL3_make_equal_radius_group(g.give('C', g.circle()), g.give('D', g.circle()));
  g.draw("C-x D-y");
  EXPECT_EQ(heard<listener>(g, 'x'), "xC");
  EXPECT_EQ(heard<traveller>(g, 'x'), "xCDy");
}

}  // namespace
