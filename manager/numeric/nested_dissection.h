#pragma once

#include <vector>

#include "numeric/index_sets.h"

// Cuts what is tied together into halves that share nothing but a thin cut, these again, and so on (nested
// dissection, George 1973). Each tie joins some of so many bodies. Answers in which turn each of them is
// eliminated: the parts that are left first, then cuts, the first one last.
std::vector<int> HXL3_nested_dissection(const HXL3_index_sets& ties, int body_count);
