/*
 * Checks that HXL3_find_few_ways finds the ways to lay one body on another when they share an axis
 * and one point is tied.
 */
#include "judge/certain_turns.h"

#include <gtest/gtest.h>

#include <optional>
#include <vector>

#include "application/application.h"

namespace {

using tie = HXL3_certain_tie;

tie::end end(int body, tie::shape is, const HXL3_vec_3d& at) { return {body, is, at, {0, 0, 1}}; }

}  // namespace

TEST(few_ways, are_exact_where_rounding_parts_what_lies_together) {
  application app;
  app.system();
  for (const double rounding : {0.0, 1e-16, 4e-16}) {
    using enum tie::shape;
    // Both points are 5 from the shared line, as 3 and 4 give 5, so a turn and a shift along the
    // line join them, with the axis kept or reversed.
    const std::vector<tie> ties{{{end(0, line, {}), end(1, line, {})}, 0.0, 0.0},
                                {{end(0, point, {3, 4, 2}), end(1, point, {5, 0, 0})}, {}, rounding}};
    const std::optional<HXL3_few_ways> found = HXL3_find_few_ways(ties);
    ASSERT_TRUE(found);
    ASSERT_EQ(found->ways.size(), 2) << "upright and turned over";
    for (const HXL3_transform_3d& way : found->ways)
      EXPECT_LT(length(way.apply_to_point({5, 0, 0}) - HXL3_vec_3d(3, 4, 2)), 1e-12) << rounding;
  }
}
