/*
 * Checks both views of an equivalence class after joins: the ring of its members, whose order is
 * fixed, and the root that find() returns for each of them.
 */
#include "foundation/eq_elt.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

std::vector<HXL3_eq_elt*> members(HXL3_eq_elt& element) {
  std::vector<HXL3_eq_elt*> result{element.first_member()};
  for (auto* member = result[0]->next_member(); member != result[0]; member = member->next_member())
    result.push_back(member);
  return result;
}

}  // namespace

TEST(eq_elt, join_appends_the_members_of_the_second_class) {
  HXL3_eq_elt e[5];
  HXL3_eq_elt::join(e[0], e[1]);
  HXL3_eq_elt::join(e[2], e[3]);
  HXL3_eq_elt::join(e[0], e[3]);
  // The class of the first argument leads, even if it is smaller: e[4] comes before the four
  // others.
  HXL3_eq_elt::join(e[4], e[2]);
  HXL3_eq_elt::join(e[1], e[4]);  // already in one class
  for (HXL3_eq_elt& element : e)
    EXPECT_EQ(members(element), (std::vector<HXL3_eq_elt*>{&e[4], &e[0], &e[1], &e[2], &e[3]}));
}

TEST(eq_elt, join_makes_the_root_of_the_larger_or_else_the_second_class_the_root) {
  HXL3_eq_elt e[4];
  HXL3_eq_elt::join(e[0], e[1]);
  EXPECT_EQ(e[0].find(), &e[1]);
  // The class of e[0] has two members and e[2] is alone, so e[1] stays the root although it
  // belongs to the first argument.
  HXL3_eq_elt::join(e[0], e[2]);
  HXL3_eq_elt::join(e[3], e[2]);
  for (HXL3_eq_elt& element : e) EXPECT_EQ(element.find(), &e[1]);
}
