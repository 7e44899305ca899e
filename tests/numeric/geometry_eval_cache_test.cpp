/*
 * Checks that the point an evaluation cache finds at a dimension's end parameter is that
 * dimension's own help point, on circles moved at random.
 */
#include "numeric/geometry_eval_cache.h"

#include <gtest/gtest.h>

#include "support/graph.h"
#include "support/random_values.h"

namespace {

class eval_cache : public testing::Test, protected graph {};

// A dimension tells the start, and the iteration goes on from there.
TEST_F(eval_cache, counts_the_parameter_of_a_circle_as_its_dimensions_do) {
  random_values random;
  for (int i = 0; i < 10; ++i) {
    HXL3_g_node& ring = circle({random.point(), random.direction()}, 2);
    auto* d = new HXL3_d_node(HXL3_int_dim_tvb(HXL3_DISTANCE, 1), ring, point(random.point()), lists.d_nodes);
    d->reset();
    // The circle moves only after the reset, so the agreement has to outlast the move.
    ring.geometry->apply_current(random.motion());
    const HXL3_geometry_eval_cache present(*ring.geometry);
    EXPECT_LT(distance(present.curve_at(d->end_parameter(ring)).point, d->help_point_position(ring)), 1e-12);
  }
}

}  // namespace
