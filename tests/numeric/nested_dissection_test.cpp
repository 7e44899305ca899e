#include "numeric/nested_dissection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

TEST(dissection, cuts_a_long_grid_across_its_middle) {
  constexpr int length = 60, width = 12;
  HXL3_index_sets ties;
  for (int i = 0; i < length; ++i)
    for (int k = 0; k < width; ++k) {
      if (i + 1 < length) ties.add_all({{i * width + k, (i + 1) * width + k}});
      if (k + 1 < width) ties.add_all({{i * width + k, i * width + k + 1}});
    }
  const std::vector<int> turns = HXL3_nested_dissection(ties, length * width);
  const int last = std::ranges::max(turns);
  EXPECT_LE(std::ranges::count(turns, last), width);

  std::vector<int> reached{0};
  std::vector<char> is_reached(turns.size());
  is_reached[0] = true;
  for (std::size_t next = 0; next < reached.size(); ++next)
    for (int t = 0; t < ties.count(); ++t)
      if (std::ranges::count(ties[t], reached[next]) > 0)
        for (const int other : ties[t])
          if (turns[other] < last && !is_reached[other]) {
            is_reached[other] = true;
            reached.push_back(other);
          }
  EXPECT_GE(reached.size(), turns.size() / 4);
  EXPECT_LE(reached.size(), turns.size() * 3 / 4);
}

}  // namespace
