/*
 * Checks that a stack keeps its elements in order and at the same address while it grows and
 * shrinks, and that reading outside it gives 0 or null.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "foundation/stack.h"

namespace {

std::vector<int> contents(const HXL3_stack<int>& stack) {
  std::vector<int> result;
  for (const int element : stack) result.push_back(element);
  return result;
}

}  // namespace

TEST(stack, reads_back_from_the_last_element_across_all_chunks) {
  HXL3_stack<int> stack;
  std::vector<int> expected;
  // The sizes probe both sides of 128 and of 3 * 128 = 384.
  for (const int size : {0, 1, 127, 128, 129, 384, 385, 5000}) {
    while (stack.count() < size) {
      // Elements count from 1, so that a 0 can only mean that there is no such element.
      const int element = stack.count() + 1;
      EXPECT_EQ(stack.append(element), element);
      expected.insert(expected.begin(), element);
    }
    EXPECT_EQ(contents(stack), expected);
    EXPECT_EQ(stack.get_from_end(0), size);
    // For the empty stack the index is -1, which must give 0.
    EXPECT_EQ(stack.get_from_end(size - 1), size ? 1 : 0);
    EXPECT_EQ(stack.get_from_end(size), 0);
    EXPECT_EQ(stack.get_from_end(-1), 0);
  }
  for (int left = 5000; left > 0; --left) EXPECT_EQ(stack.pop(), left);
  EXPECT_EQ(stack.pop(), 0);
  EXPECT_TRUE(stack.is_empty());
}

TEST(stack, elements_stay_in_place_while_it_grows_and_shrinks) {
  HXL3_ptr_array<int> stack;
  int value = 0;
  for (int i = 0; i < 200; ++i) stack.append(&value);
  // An array that reallocates as it grows would move this slot.
  int** const last = &stack[199];
  for (int i = 0; i < 1000; ++i) stack.append(nullptr);
  while (stack.count() > 200) stack.pop();
  EXPECT_EQ(&stack[199], last);
  EXPECT_EQ(stack.pop(), &value);
  stack.clear();
  EXPECT_EQ(stack.pop(), nullptr);
}
