/*
 * The test cuts a grid of 60 by 12 nodes and checks that the last stage is no larger than one cut
 * across the short side and parts the others into two sizable pieces.
 */
#include "numeric/nested_dissection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

TEST(nested_dissection, cuts_a_long_grid_across_its_middle) {
  constexpr int length = 60, width = 12;
  HXL3_index_sets edges;
  for (int i = 0; i < length; ++i)
    for (int k = 0; k < width; ++k) {
      if (i + 1 < length) edges.add_all({{i * width + k, (i + 1) * width + k}});
      if (k + 1 < width) edges.add_all({{i * width + k, i * width + k + 1}});
    }
  const std::vector<int> stages = HXL3_nested_dissection(edges, length * width);
  const int last = std::ranges::max(stages);
  EXPECT_LE(std::ranges::count(stages, last), width);

  // Spreads from node 0 without entering the last stage. The list grows while the loop runs
  // through it, which ends when no neighbour is new.
  std::vector<int> reached{0};
  std::vector<char> is_reached(stages.size());
  is_reached[0] = true;
  for (std::size_t next = 0; next < reached.size(); ++next)
    for (int e = 0; e < edges.count(); ++e)
      if (std::ranges::count(edges[e], reached[next]) > 0)
        for (const int other : edges[e])
          if (stages[other] < last && !is_reached[other]) {
            is_reached[other] = true;
            reached.push_back(other);
          }
  // Of 720 nodes, 180 to 540 must lie on this side.
  EXPECT_GE(reached.size(), stages.size() / 4);
  EXPECT_LE(reached.size(), stages.size() * 3 / 4);
}

}  // namespace
