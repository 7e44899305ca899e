/*
 * Checks that constraints between the mirror images of two lines are also found for the lines
 * themselves. The fixture sets up the nodes and their symmetries, and the test adds one constraint
 * that can be reflected and one that can't.
 */
#include "resolve/symmetry_pairs.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/relation_classes.h"
#include "support/graph.h"

namespace {

// A point and a line, and their images in a plane.
class symmetry_pairs : public testing::Test, protected graph {
 protected:
  symmetry_pairs() {
    // The lines get a parallel class each, as they have directions; the points are left out.
    for (HXL3_g_node* node : {&l, &l_image, &m, &m_image}) {
      auto& parallels = *new HXL3_parallel_class(HXL3_current_globals().relations->parallel);
      new HXL3_parallel_node(parallels, *node);
    }
    for (auto [a, b] : {std::pair(&p, &p_image), {&l, &l_image}, {&m, &m_image}})
      (new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), *a, *b, mirror, lists.d_nodes))->reset();
  }

  HXL3_g_node& mirror = plane({{}, HXL3_dir_3d::x_axis()});
  HXL3_g_node &p = point({1, 0, 0}), &p_image = point({-1, 0, 0});
  HXL3_g_node &l = line({{1, 0, 0}, HXL3_dir_3d::y_axis()}),
              &l_image = line({{-1, 0, 0}, HXL3_dir_3d::y_axis()});
  HXL3_g_node &m = line({{1, 0, 0}, HXL3_dir_3d::z_axis()}),
              &m_image = line({{-1, 0, 0}, HXL3_dir_3d::z_axis()});
};

TEST_F(symmetry_pairs, share_their_constraints) {
  HXL3_d_node& d = dimension(HXL3_PERPENDICULAR, l_image, m_image);
  // This one joins a line to the image of the other across the mirror, so it says nothing about l
  // and m and must not be collected.
  dimension(HXL3_PERPENDICULAR, l, m_image);
  HXL3_ptr_array<HXL3_d_node> found;
  HXL3_collect_symmetry_pair_constraints(l, m, found);
  ASSERT_EQ(found.count(), 1);
  // What is found is the node between the images itself, not a new one for l and m.
  EXPECT_EQ(found[0], &d);
}

}  // namespace
