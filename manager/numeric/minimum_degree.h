#pragma once

#include <vector>

#include "numeric/index_sets.h"

// Bodies that are eliminated together. They are a chain, through HXL3_elimination_tree::next_body.
struct HXL3_elimination_step {
  int first_body = -1, last_body = -1;
  int size = 0;         // in columns
  int border_size = 0;  // columns of later steps that share entries of the matrix with these
  int parent = -1;      // the first of these later steps
};
struct HXL3_elimination_tree {
  std::vector<HXL3_elimination_step> steps;
  std::vector<int> next_body;
};

// An order in which the factor of a sparse symmetric matrix has few entries: next comes always a body of
// approximately minimum degree (Amestoy, Davis and Duff 1996). Bodies of a later stage wait for all of the
// earlier ones. The sizes are those of the bodies, in columns.
HXL3_elimination_tree HXL3_order_by_minimum_degree(const std::vector<int>& sizes,
                                                   const HXL3_index_sets& cliques, std::vector<int> stages);
