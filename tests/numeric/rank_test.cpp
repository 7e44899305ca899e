#include "numeric/rank.h"

#include <gtest/gtest.h>

#include <array>

#include "numeric/row_assembly.h"
#include "support/graph.h"

namespace {

// Points at distances from three others. The lower a point lies above these, the smaller is the singular
// value of its height. Singular values count up to the first wide gap. The factorisation alone tells only
// that all are clear.
TEST(rank, counts_singular_values_before_a_wide_gap) {
  struct {
    std::array<double, 3> heights;
    int rank;
    bool is_clear = false;
  } const cases[] = {{{1, 1, 1}, 9, true}, {{1, 1, 1e-3}, 9},    {{1, 1, 1e-7}, 8},   {{1, 1, 0}, 8},
                     {{1, 1e-3, 1e-6}, 9}, {{1, 1e-3, 1e-8}, 8}, {{1, 1e-7, 1e-8}, 7}};
  for (const auto& [heights, rank, is_clear] : cases) {
    SCOPED_TRACE(testing::Message() << heights[1] << " and " << heights[2]);
    graph g;
    HXL3_subdiagram system(1);
    std::vector<HXL3_v_node*> distances;
    // No axis lies in the plane of the others.
    const auto point = [&g](double x, double y, double height) -> HXL3_g_node& {
      return g.point(HXL3_vec_3d(x, y, -x - y) + height * HXL3_vec_3d(1, 1, 1));
    };
    for (const double height : heights) {
      HXL3_g_node& held = point(0.3, 0.3, height);
      system.add_unknown(held);
      for (HXL3_g_node* corner : {&point(0, 0, 0), &point(1, 0, 0), &point(0, 1, 0)})
        distances.push_back(&g.dimension(HXL3_DISTANCE, held, *corner, 1));
    }
    HXL3_build_rows(system, distances);
    ASSERT_TRUE(system.evaluate());
    HXL3_normal_equations normal(system);
    std::array<double, 9> step;
    normal.read(system);
    normal.solve(1e-13, step);
    EXPECT_EQ(normal.determine_all_unknowns(), is_clear);
    EXPECT_EQ(HXL3_rank_of(system, normal), rank);
  }
}

}  // namespace
