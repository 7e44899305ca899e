/*
 * Checks how the root combines successive drag matrices.
 */
#include <gtest/gtest.h>

#include "engine/host.h"

TEST(root, accumulates_the_steps_of_a_drag) {
  eng_a root(0.001, 1000, 1);
  double first[] = {0, -1, 0, 1, 1, 0, 0, 2, 0, 0, 1, 3, 0, 0, 0, 1};
  double second[] = {1, 0, 0, 5, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  root.set_matrice_draggante(first);
  root.set_matrice_draggante(second);
  double* sum = root.matrice_draggante();
  double* step = root.cur_matrice_draggante();
  // The sum is first * second: first turns the step of 5 along x into y, so y becomes 2 + 5 = 7
  // and x stays 1.
  EXPECT_EQ(sum[3], 1);
  EXPECT_EQ(sum[7], 7);
  EXPECT_EQ(step[3], 5);
  // The caller owns both arrays.
  delete[] sum;
  delete[] step;
}
