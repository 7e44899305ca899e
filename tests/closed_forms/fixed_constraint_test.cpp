#include "closed_forms/fixed_constraint.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/renormalise_d_node.h"
#include "support/graph.h"

namespace {

// Two points are as far apart, and in the same direction, as two others on the far side of a split.
class identity_across_a_split : public testing::Test, protected graph {
 protected:
  identity_across_a_split() {
    link.join_ring(
        HXL3_make_renormalise_d_node(point({1, 1, 1}), point({2, 3, 4}), lists.d_nodes, HXL3_IDENTITY));
    a.geometry->relations().same_centre_class = 1;
    b.geometry->relations().same_centre_class = 2;
  }

  static void expect_at(const HXL3_fixed_constraint& constraint, const HXL3_vec_3d& place) {
    EXPECT_LT(distance(constraint.point(), place), 1e-12);
  }

  const HXL3_vec_3d apart{1, 2, 3};
  HXL3_g_node &a = point({5, 0, 0}), &b = point({0, 7, 0});
  HXL3_renormalise_d_node& link = HXL3_make_renormalise_d_node(a, b, lists.d_nodes, HXL3_IDENTITY);
};

TEST_F(identity_across_a_split, places_one_from_the_other) {
  expect_at(HXL3_fixed_constraint(a, link.h_node_1()), b.geometry->position() - apart);
  expect_at(HXL3_fixed_constraint(b, link.h_node_2()), a.geometry->position() + apart);
}

// What holds a holds b as well, as far away as the two are.
TEST_F(identity_across_a_split, hands_constraints_from_one_to_the_other) {
  HXL3_g_node& c = point();
  for (const auto& [held, placed, offset] : {std::tuple{&a, &b, apart}, std::tuple{&b, &a, -apart}}) {
    HXL3_d_node& d = dimension(HXL3_DISTANCE, *held, c, 4);
    d.substitute = &link;
    expect_at(HXL3_fixed_constraint(*placed, d.h_node_1()), c.geometry->position() + offset);
  }
}

}  // namespace
