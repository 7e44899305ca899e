#pragma once

#include <vector>

// A block (biconnected component) of the graph whose vertices are bodies and whose edges are constraints.
// Body 0 stands for all fixed geometry.
struct HXL3_body_block {
  int cut_body;                          // in an earlier block of the list, or body 0
  std::vector<int> bodies, constraints;  // without the cut body
};
// `joined` has the bodies of each constraint. A block comes before those that are joined to one of its
// bodies. Constraints within a single body are in no block.
std::vector<HXL3_body_block> HXL3_find_body_blocks(const std::vector<std::vector<int>>& joined,
                                                   int body_count);

// The constraints of the split component (split_components.h) that contains this constraint. When it lies
// between the two bodies of a separation pair, those of all components at this pair, the smallest first.
std::vector<std::vector<int>> HXL3_find_body_split_components(const std::vector<std::vector<int>>& joined,
                                                              int body_count, int constraint);
