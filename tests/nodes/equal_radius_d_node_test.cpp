#include "nodes/dimensions/equal_radius_d_node.h"

#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/quantities/equal_radius.h"
#include "support/graph.h"

namespace {

struct told_dimension {
  told_dimension() { told.type = HXL3_EQUAL_RADIUS; }

  in_memory::dimension told;
};

class equal_radius_dimension : public testing::Test, protected told_dimension, protected graph {
 protected:
  HXL3_g_node &a = circle(), &b = circle();
  HXL3_equal_radius_d_node& d = *new HXL3_equal_radius_d_node(a, b, lists.d_nodes, &told);

  HXL3_equal_radius_d_node& ready() {
    d.reset();
    return d;
  }
};

TEST_F(equal_radius_dimension, has_the_graver_status_of_its_radii) {
  ready();
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_EQ(HXL3_equal_radius::group_of(a), HXL3_equal_radius::group_of(b));
  HXL3_radius_entry_of(a)->reported.current = HXL3_D_SOLVED;
  HXL3_radius_entry_of(b)->reported.current = HXL3_D_NOT_CONSISTENT_DIMENSIONS;
  d.merge_reported_status(HXL3_D_SOLVED);
  EXPECT_EQ(d.reported.current, HXL3_D_NOT_CONSISTENT_DIMENSIONS);
}

// The next evaluation leaves it alone, but not the radii that were made for the last one.
TEST_F(equal_radius_dimension, forgets_its_radii_between_fixed_geometry) {
  ready();
  a.raw_level = b.raw_level = HXL3_level::fixed;
  d.update_internal_status();
  EXPECT_EQ(told.status, HXL3_D_BETWEEN_FIXED);
  lists.r_nodes.destroy_nodes();
  d.merge_reported_status(HXL3_D_BETWEEN_FIXED);
  EXPECT_EQ(d.reported.current, HXL3_D_BETWEEN_FIXED);
}

}  // namespace
