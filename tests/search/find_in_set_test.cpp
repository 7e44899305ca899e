/*
 * Checks that a line is matched to the member of a rigid set it is identical to, through chains of
 * constraints.
 */
#include "search/find_in_set.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

class members_of_a_set : public testing::Test, protected graph {
 protected:
  HXL3_g_node &held = line(), &linked = line(), &behind = line(), &parallel_line = line({{0, 0, 5}, {}});
  HXL3_set_g_node& set = rigid_set({&held});
};

TEST_F(members_of_a_set, are_found_by_the_constraints_that_lead_there) {
  dimension(HXL3_CONCENTRIC, behind, linked);
  HXL3_d_node& link = dimension(HXL3_COINCIDENT, linked, held);
  dimension(HXL3_PARALLEL, parallel_line, held);
  EXPECT_EQ(HXL3_find_identical_in_set(held, set), &held);
  // Two steps lead there, over linked. Once the link is pending, the chain is broken and nothing
  // is found.
  EXPECT_EQ(HXL3_find_identical_in_set(behind, set), &held);
  EXPECT_EQ(HXL3_find_identical_in_set(parallel_line, set), nullptr);
  link.make_pending();
  EXPECT_EQ(HXL3_find_identical_in_set(behind, set), nullptr);
}

}  // namespace
