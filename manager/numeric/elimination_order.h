#pragma once

#include <vector>

class HXL3_equation_system;

// Columns that are eliminated together.
struct HXL3_elimination_block {
  std::vector<int> columns;
  std::vector<int> tied;  // the earlier blocks that it has places in common with, by their numbers
};

// In which order the columns of a system are eliminated, so that most of its normal matrix stays zero.
std::vector<HXL3_elimination_block> HXL3_elimination_order(const HXL3_equation_system& system);
