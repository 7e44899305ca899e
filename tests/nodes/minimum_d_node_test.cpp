/*
 * Checks dimensions to be minimised, which here lie between two points. They are listed in the
 * rigid sets that hold their ends, share their status with the dimensions they were copied from,
 * and don't count as constraints on their ends. The heap that orders them by priority is checked
 * on its own.
 */
#include "nodes/dimensions/minimum_d_node.h"

#include <gtest/gtest.h>

#include "nodes/dependencies.h"
#include "nodes/set_g_node.h"
#include "support/graph.h"

namespace {

class minimum_dimensions : public testing::Test, protected graph {
 protected:
  HXL3_g_node &a = point(), &b = point({3, 0, 0});
  HXL3_minimum_d_node& first =
      *new HXL3_minimum_d_node(HXL3_int_dim_tv(HXL3_DISTANCE), a, b, lists.minimum_d_nodes);

  HXL3_minimum_d_node& copy_of(HXL3_minimum_d_node& source) {
    auto* copy = new HXL3_minimum_d_node(source, a, b, lists.minimum_d_nodes);
    // This record is what connects the copy to its source; a status set on one reaches the other
    // along it.
    HXL3_record_dependency(*copy, source);
    copy->reset();
    return *copy;
  }
};

TEST_F(minimum_dimensions, are_known_to_the_rigid_sets_that_they_join) {
  HXL3_set_g_node &one = rigid_set(), &other = rigid_set();
  one.add_member(a);
  one.add_member(b);
  // Both ends are in the same set. The dimension is still listed there, though attach_to_sets()
  // returns false.
  EXPECT_FALSE(first.joins_two_sets());
  EXPECT_FALSE(first.attach_to_sets());
  EXPECT_EQ(one.dimension_list.count(), 1);

  other.add_member(b);
  EXPECT_TRUE(first.joins_two_sets());
  EXPECT_TRUE(copy_of(first).attach_to_sets());
  EXPECT_EQ(other.dimension_list.count(), 1);
  lists.minimum_d_nodes.destroy_nodes();
  EXPECT_TRUE(one.dimension_list.is_empty());
  EXPECT_TRUE(other.dimension_list.is_empty());
}

TEST_F(minimum_dimensions, share_the_status_with_what_they_were_copied_from) {
  first.priority = 2;
  HXL3_minimum_d_node &second = copy_of(first), &third = copy_of(second);
  EXPECT_EQ(third.priority, 2);
  // An ordinary dimension among the sources has no minimum status and must not disturb the passing
  // on.
  HXL3_record_dependency(third, dimension(HXL3_DISTANCE, a, b));
  second.set_min_status(HXL3_MIN_D_MINIMISED);
  first.set_min_status(HXL3_MIN_D_IGNORED);
  // The second one is minimised already, yet the status has to travel through it to the first.
  third.set_min_status(HXL3_MIN_D_MINIMISED);
  EXPECT_EQ(first.min_status(), HXL3_MIN_D_MINIMISED) << "beyond one that has it already";
  third.undo_to_previous();
  EXPECT_EQ(third.min_status(), HXL3_MIN_D_UNKNOWN);
}

TEST_F(minimum_dimensions, are_no_constraints_on_their_ends) {
  first.to_minimum_lists();
  EXPECT_EQ(a.h_count, 0);
  EXPECT_FALSE(a.minimum_h_nodes.is_empty());
  EXPECT_FALSE(first.joins_two_sets());
  first.update_internal_status();
  EXPECT_TRUE(first.between_known);
  first.destroy();
  EXPECT_TRUE(a.minimum_h_nodes.is_empty());
}

TEST(minimum_priority_heap, hands_out_the_highest_first) {
  HXL3_minimum_priority_heap heap;
  // Equal priorities are kept as separate entries, so 5 comes out twice.
  for (const double priority : {2.0, 5.0, 1.0, 5.0, 3.0}) heap.push({nullptr, priority});
  for (const double priority : {5.0, 5.0, 3.0, 2.0, 1.0}) EXPECT_EQ(heap.pop().priority, priority);
  EXPECT_TRUE(heap.is_empty());
}

}  // namespace
