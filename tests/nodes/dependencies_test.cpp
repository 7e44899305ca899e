/*
 * Constraints derived from others keep their origins, so that a verdict on one reaches what the
 * application asked for. HXL3_record_dependency notes the origins in derived_from and the reverse
 * direction in implies; merge_reported_status passes a status back along the origins.
 */
#include "nodes/dependencies.h"

#include <gtest/gtest.h>

#include "application/model.h"
#include "support/graph.h"

namespace {

using v_nodes = std::vector<HXL3_v_node*>;

class dependencies : public testing::Test, protected graph {
 protected:
  HXL3_g_node& p = point();
  HXL3_g_node& q = point();
  in_memory::dimension of_application;

  HXL3_d_node& mine() { return dimension(HXL3_PARALLEL, p, q); }  // the manager's
  HXL3_d_node& theirs() { return *new HXL3_d_node(nullptr, p, q, lists.d_nodes, &of_application); }
};

TEST_F(dependencies, lead_back_to_what_the_application_asked_for) {
  HXL3_d_node &asked = theirs(), &also_asked = theirs(), &derived = mine(), &derived_again = mine();
  HXL3_record_dependency(derived, asked);
  HXL3_record_dependency(derived, also_asked);
  // derived is the manager's own, so its two origins are recorded for derived_again in its place.
  HXL3_record_dependency(derived_again, derived);
  EXPECT_EQ(derived_again.derived_from, (v_nodes{&asked, &also_asked}));

  derived_again.merge_reported_status(HXL3_D_NOT_CONSISTENT);
  EXPECT_EQ(asked.reported.current, HXL3_D_NOT_CONSISTENT);
}

TEST_F(dependencies, never_go_round_in_circles) {
  HXL3_d_node &a = theirs(), &b = theirs(), &c = theirs();
  HXL3_record_dependency(a, a);
  HXL3_record_dependency(a, b);
  HXL3_record_dependency(b, c);
  // a already comes of c by way of b. This would close the circle, so nothing is recorded.
  HXL3_record_dependency(c, a);
  EXPECT_TRUE(c.derived_from.empty());
  a.merge_reported_status(HXL3_D_OVER_DEFINED);
  EXPECT_EQ(c.reported.current, HXL3_D_OVER_DEFINED);
}

// Each comes of the two before it, so that there are billions of ways back to the first.
TEST_F(dependencies, pass_a_verdict_once_along_each) {
  v_nodes chain{&theirs(), &theirs()};
  while (chain.size() < 60) {
    HXL3_d_node& next = theirs();
    HXL3_record_dependencies_of_list(next, {chain.end()[-1], chain.end()[-2]});
    chain.push_back(&next);
  }
  // chain[2] to chain[59] all come of the first, directly or through others, so none of them may
  // become its origin. The walk back from the last one leaves chain[1], which comes of nothing.
  HXL3_record_dependency(*chain.front(), *chain.back());
  EXPECT_EQ(chain.front()->derived_from, v_nodes{chain[1]}) << "the only one that doesn't come of it";
  chain.back()->merge_reported_status(HXL3_D_NOT_CONSISTENT);
  EXPECT_EQ(chain.front()->reported.current, HXL3_D_NOT_CONSISTENT);
}

TEST_F(dependencies, forget_a_constraint_that_ends) {
  HXL3_d_node &asked = theirs(), &derived = mine(), &derived_again = mine(), &duplicate = mine();
  HXL3_record_dependency(derived, asked);
  HXL3_record_dependency(derived_again, derived);
  HXL3_record_implication(derived, duplicate);
  asked.destroy();
  EXPECT_TRUE(derived.derived_from.empty() && derived_again.derived_from.empty());
  // Ending a constraint also takes it out of implies of the one it was derived from; derived_again
  // stays there, though the origin of both is gone.
  duplicate.destroy();
  EXPECT_EQ(derived.implies, v_nodes{&derived_again});
}

}  // namespace
