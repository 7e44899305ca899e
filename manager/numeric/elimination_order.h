#pragma once

#include <vector>

class HXL3_subdiagram;

// Columns that are eliminated together, since they have nearly the same rows in the factor.
struct HXL3_supernode {
  std::vector<int> columns = {};
  std::vector<int> border = {};  // later columns with entries in these rows, by their positions in the order
  int child_count = 0;           // supernodes before it that have their first border column here
};

// The order in which the normal matrix of a system is eliminated, with few entries in its factor. It is a
// postorder of the elimination tree: right before a supernode stand its children, each with its own subtree.
std::vector<HXL3_supernode> HXL3_elimination_order(const HXL3_subdiagram& system);
