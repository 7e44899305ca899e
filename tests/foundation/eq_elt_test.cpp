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

TEST(eq_elt, a_joined_class_lists_its_members_in_the_order_of_joining) {
  HXL3_eq_elt e[5];
  HXL3_eq_elt::join(e[0], e[1]);
  HXL3_eq_elt::join(e[2], e[3]);
  HXL3_eq_elt::join(e[0], e[3]);
  HXL3_eq_elt::join(e[4], e[2]);
  HXL3_eq_elt::join(e[1], e[4]);  // in one class already
  for (HXL3_eq_elt& element : e)
    EXPECT_EQ(members(element), (std::vector<HXL3_eq_elt*>{&e[4], &e[0], &e[1], &e[2], &e[3]}));
}

TEST(eq_elt, the_smaller_class_goes_under_the_larger_and_the_first_of_equals_under_the_second) {
  HXL3_eq_elt e[4];
  HXL3_eq_elt::join(e[0], e[1]);
  EXPECT_EQ(e[0].find(), &e[1]);
  HXL3_eq_elt::join(e[0], e[2]);
  HXL3_eq_elt::join(e[3], e[2]);
  for (HXL3_eq_elt& element : e) EXPECT_EQ(element.find(), &e[1]);
}
