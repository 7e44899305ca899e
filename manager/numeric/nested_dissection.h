#pragma once

#include <vector>

#include "numeric/index_sets.h"

// Cuts a graph into halves by a thin separator, these again, and so on (nested dissection; George 1973).
// Returns for each body the stage in which it is eliminated: first all that are in no separator, and the
// first separator last.
std::vector<int> HXL3_nested_dissection(const HXL3_index_sets& cliques, int body_count);
