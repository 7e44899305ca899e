/*
 * Checks a symmetric store of what is known of pairs of classes: a mark for perpendicular ones and
 * an attached dimension. The tests fill a table, merge classes and query by either number of a
 * pair. The last test enters its table in the settings of the current system, where related_class
 * finds it.
 */
#include "model/class_pair_table.h"

#include <gtest/gtest.h>

#include "foundation/vec_3d.h"
#include "support/current_system.h"

namespace {

// The table never looks into a dimension.
HXL3_d_node* dimension(int number) {
  // Numbers from 1 on give distinct non-null pointers, which may be compared but not dereferenced.
  return reinterpret_cast<HXL3_d_node*>(static_cast<std::intptr_t>(16 * number));
}

TEST(class_pair_table, keeps_what_it_knows_of_a_pair) {
  HXL3_class_pair_table table;
  table.mark(3, 1);
  table.attach(2, 3, dimension(1));
  // This is the pair 2, 3 again, and the dimension attached first is kept.
  table.attach(3, 2, dimension(2));
  // Class 0 takes no part in relations, so this leaves no mark.
  table.mark(0, 2);
  for (int i = 1; i <= 4; ++i)
    for (int j = 1; j <= 4; ++j) EXPECT_EQ(table.is_marked(i, j), (i == 1 && j == 3) || (i == 3 && j == 1));
  EXPECT_EQ(table.attached(3, 2), dimension(1));
  EXPECT_EQ(table.attached(4, 2), nullptr);
  EXPECT_FALSE(table.is_marked(0, 0));
  EXPECT_FALSE(table.is_marked(0, 2));
}

TEST(class_pair_table, shares_relations_when_classes_merge) {
  HXL3_class_pair_table table;
  table.mark(7, 2);
  table.attach(1, 5, dimension(1));
  table.attach(3, 2, dimension(2));
  table.attach(3, 5, dimension(3));
  // Afterwards 2 and 5 share their relations. Both have a dimension to class 3, and that of 2
  // stays.
  table.merge_classes(2, 5);
  EXPECT_TRUE(table.is_marked(7, 2) && table.is_marked(7, 5));
  EXPECT_FALSE(table.is_marked(1, 2) || table.is_marked(7, 1));
  EXPECT_EQ(table.attached(1, 2), dimension(1));
  EXPECT_EQ(table.attached(3, 2), dimension(2));
  table.mark(5, 8);
  EXPECT_TRUE(table.is_marked(2, 8));
}

// Each of many lines is perpendicular to the one before it.
TEST(class_pair_table, grows_with_the_relations_not_with_their_square) {
  HXL3_class_pair_table table;
  constexpr int last = 50000;
  for (int i = 1; i < last; ++i) table.mark(i, i + 1);
  EXPECT_TRUE(table.is_marked(last, last - 1));
  // Once the odd classes are one, each even class is perpendicular to class 1 through its odd
  // neighbours.
  for (int i = 3; i <= last; i += 2) table.merge_classes(1, i);
  for (int i = 2; i <= last; i += 2) EXPECT_TRUE(table.is_marked(i, 1));
}

TEST(class_pair_table, tells_perpendicular_directions_by_their_classes) {
  current_system system;
  // The last argument is the class. A direction without one isn't related even to itself.
  const HXL3_dir_3d a(1, 0, 0, 1), b(0, 1, 0, 2), c(0, 0, 1, 3), unclassed;
  EXPECT_FALSE(related_class(a, b));  // no table yet
  HXL3_class_pair_table table;
  system.settings.class_pair_table = &table;
  table.mark(1, 2);
  EXPECT_TRUE(related_class(b, a));
  EXPECT_FALSE(related_class(a, c));
  EXPECT_FALSE(related_class(unclassed, unclassed));
}

}  // namespace
