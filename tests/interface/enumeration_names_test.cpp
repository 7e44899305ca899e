/*
 * Checks that HXL3_name_of gives an enumerator's own spelling, and a null pointer for a number
 * that no enumerator has.
 */
#include "interface/enumeration_names.h"

#include <gtest/gtest.h>

namespace {

TEST(enumeration_names, are_those_of_the_enumerators) {
  EXPECT_STREQ(HXL3_name_of(HXL3_POINT), "HXL3_POINT");
  EXPECT_STREQ(HXL3_name_of(HXL3_SYMMETRIC), "HXL3_SYMMETRIC");
  EXPECT_STREQ(HXL3_name_of(HXL3__M_AND_E_FAILED), "HXL3__M_AND_E_FAILED");
  EXPECT_STREQ(HXL3_name_of(HXL3_BS_RIGIDITY), "HXL3_BS_RIGIDITY");
  EXPECT_STREQ(HXL3_name_of(HXL3_BS_KNOT_VECTOR), "HXL3_BS_KNOT_VECTOR");
}

TEST(enumeration_names, are_null_for_other_numbers) {
  for (int number : {-1, 8, 16, 49, 51}) EXPECT_EQ(HXL3_name_of(HXL3_d_type{number}), nullptr) << number;
  EXPECT_EQ(HXL3_name_of(HXL3_dof{3}), nullptr);
  EXPECT_EQ(HXL3_name_of(HXL3_torus_type{0}), nullptr);
  // Here 3 sets two bits at once: a combination of bits gets no name, just as 0 gets none.
  for (unsigned mask : {0U, 3U, 4096U}) EXPECT_EQ(HXL3_name_of(HXL3_bs_data_mask{mask}), nullptr) << mask;
}

}  // namespace
