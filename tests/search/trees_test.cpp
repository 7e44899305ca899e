/*
 * Grows trees from nodes of drawn graphs and compares the lists they fill with the names of nodes
 * and constraints. An identity tree collects its whole group in one call of grow() and sorts the
 * halves that lead out of it by state, whereas a parallel tree gets its members one by one through
 * add(). Between two calls of grow() on the same tree comes a reset().
 */
#include "search/trees.h"

#include <gtest/gtest.h>

#include "search/drawn_graph.h"

namespace {

TEST(identity_tree, knows_what_leads_out_of_the_group) {
  drawn_graph g("a=b b=c b-x c<y a-z c-w x-y");
  g.between('a', 'z').make_pending();
  g.between('c', 'w').h_nodes_to_used();

  HXL3_identity_tree tree;
  EXPECT_TRUE(tree.grow(g['a']));
  EXPECT_EQ(g.names(tree.member_list), "abc");
  // Each pair begins with the member, so b-x gives bx. The used half to w is in neither list, and
  // x-y touches no member.
  EXPECT_EQ(g.names(tree.open_list), "bx cy");
  EXPECT_EQ(g.names(tree.pending_list), "az");
  EXPECT_EQ(tree.known_node, nullptr);
  EXPECT_FALSE(tree.in_set);
  EXPECT_FALSE(g.has_marks());

  tree.reset();
  EXPECT_TRUE(tree.grow(g['z']));
  EXPECT_EQ(g.names(tree.member_list), "z");
  EXPECT_EQ(g.names(tree.open_list), "");
}

TEST(identity_tree, finds_a_loop_and_known_members) {
  drawn_graph g("a=b b=c c=a");
  g['b'].toggle_fixed();
  HXL3_identity_tree tree;
  EXPECT_FALSE(tree.grow(g['a']));
  EXPECT_EQ(tree.known_node, &g['b']);
}

TEST(identity_tree, follows_links_if_asked_to) {
  drawn_graph g("a=b bIc c-d");
  HXL3_identity_tree plain, following(true);
  plain.grow(g['a']);
  EXPECT_EQ(g.names(plain.member_list), "ab");
  EXPECT_EQ(g.names(plain.open_list), "bc");
  following.grow(g['a']);
  EXPECT_EQ(g.names(following.member_list), "abc");
  EXPECT_EQ(g.names(following.open_list), "cd");
  EXPECT_EQ(following.identity_link, &g.between('b', 'c'));

  // The way to c is taken after the one to b and d.
  drawn_graph fork("aIb aIc bId");
  HXL3_identity_tree all(true);
  all.grow(fork['a']);
  EXPECT_EQ(fork.names(all.member_list), "abdc");
  // The links are crossed in the order ab, bd, ac, and the tree keeps the last.
  EXPECT_EQ(all.identity_link, &fork.between('a', 'c'));
}

TEST(parallel_tree, counts_the_rotations_that_others_hold) {
  drawn_graph g("a|b b|c a<x b<y y<z c-x");
  HXL3_parallel_tree tree;
  tree.add(g['a'], g['a']);
  tree.add(g['b'], g['a']);
  EXPECT_EQ(g.names(tree.member_list), "ab");
  EXPECT_EQ(g.names(tree.open_list), "ax by");
  // a<x and b<y make 2, as y<z touches no member. Once c is in, its distance to x sets
  // outside_position.
  EXPECT_EQ(tree.angular_count, 2);
  EXPECT_FALSE(tree.outside_position);
  tree.add(g['c'], g['a']);
  EXPECT_TRUE(tree.outside_position);
}

}  // namespace
