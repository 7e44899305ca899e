/*
 * Builds a small graph by hand and notes the same distance twice, before and after a coincidence
 * makes two planes one.
 */
#include "preproc/common_plane.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

// Lines have a distance only within a plane that holds both.
TEST(common_plane, makes_lines_with_a_distance_parallel) {
  graph g;
  HXL3_g_node &a = g.line(), &b = g.line(), &plane1 = g.plane(), &plane2 = g.plane();
  HXL3_d_node& d = g.dimension(HXL3_DISTANCE, a, b, 1);
  g.dimension(HXL3_COINCIDENT, a, plane1);
  g.dimension(HXL3_COINCIDENT, b, plane2);
  HXL3_common_planes().note(d);
  EXPECT_FALSE(d.implies_parallel());
  // Now both planes are one, so plane1 holds b as well as a.
  g.dimension(HXL3_COINCIDENT, plane2, plane1);
  HXL3_common_planes().note(d);
  EXPECT_EQ(d.common_plane(), &plane1);
  EXPECT_TRUE(d.implies_parallel());
}

}  // namespace
