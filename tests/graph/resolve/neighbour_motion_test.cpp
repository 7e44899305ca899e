/*
 * Checks which motion a node takes over from the neighbours it is constrained to. For each row a
 * new graph is built, the neighbours get their motions, and the current transform of the node is
 * compared after carry().
 */
#include "graph/resolve/neighbour_motion.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

const HXL3_transform_3d shift = HXL3_transform_3d::translation_by({3, 0, 0});
const HXL3_transform_3d turn = HXL3_transform_3d::rotation_about({1, 2, 0}, HXL3_dir_3d(0, 0, 1), 1.0, 0.0);

// A point at a distance from its neighbours, each of which has moved or not.
TEST(neighbour_motion, carries_a_geometry_along) {
  struct row {
    std::vector<HXL3_transform_3d> moves;
    HXL3_transform_3d expected;
  };
  const HXL3_transform_3d still;
  const HXL3_transform_3d back = shift.inverse();
  // One moved neighbour beside one at rest still carries the point along. Two opposite motions, or
  // one against three at rest, leave it where it is.
  for (const row& expected :
       {row{{}, still}, row{{shift}, shift}, row{{still, shift}, shift}, row{{turn, still}, turn},
        row{{shift, back}, still}, row{{still, still, still, shift}, still}}) {
    graph g;
    HXL3_g_node& node = g.point({1, 1, 1});
    for (const HXL3_transform_3d& move : expected.moves) {
      HXL3_g_node& neighbour = g.point({5, 0, 0});
      g.dimension(HXL3_DISTANCE, node, neighbour);
      neighbour.geometry->apply_current(move);
    }
    HXL3_neighbour_motion(node).carry(*node.geometry, 1);
    EXPECT_TRUE(node.geometry->current_transform().equals(expected.expected));
  }
}

}  // namespace
