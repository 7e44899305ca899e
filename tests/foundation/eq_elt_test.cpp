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

TEST(sign_elt, keeps_all_relations_of_a_class_consistent) {
  std::mt19937 engine;
  std::vector<HXL3_sign_elt> elements(200);
  const auto true_sign = [](std::size_t i) { return i % 3 == 0 ? -1 : 1; };
  for (int step = 0; step < 2000; ++step) {
    const std::size_t a = engine() % 200, b = engine() % 200;
    if (a % 2 != b % 2) continue;  // two classes in the end
    HXL3_sign_elt::join_with_sign(elements[a], elements[b], 5 * true_sign(a) * true_sign(b));
    ASSERT_EQ(HXL3_sign_elt::relative_sign(elements[a], elements[b]), true_sign(a) * true_sign(b));
  }
  HXL3_sign_elt::join_with_sign(elements[0], elements[1], 0);
  for (std::size_t i = 0; i < 200; ++i)
    for (std::size_t j = 0; j < 200; ++j)
      ASSERT_EQ(HXL3_sign_elt::relative_sign(elements[i], elements[j]),
                i % 2 == j % 2 ? true_sign(i) * true_sign(j) : 0);
}
