#pragma once

#include <vector>

class HXL3_subdiagram;

// Columns that are eliminated together.
struct HXL3_elimination_block {
  std::vector<int> columns = {};
  // By their places in the order of elimination: the columns of later blocks that it has places in common
  // with.
  std::vector<int> later = {};
  int n_before = 0;  // blocks right before it, and all that these need, that lead on to it first
};

// In which order the columns of a system are eliminated, so that most of its normal matrix stays zero. What
// leads on to a block first stands right before it.
std::vector<HXL3_elimination_block> HXL3_elimination_order(const HXL3_subdiagram& system);
