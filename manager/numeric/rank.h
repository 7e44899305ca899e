#pragma once

#include <optional>
#include <vector>

#include "numeric/normal_equations.h"

// The number of independent equations at the last evaluated state, by a factorisation. Near a singular state
// it takes singular values, though rarely all of them.
int HXL3_rank_of(const HXL3_subdiagram& system, HXL3_normal_equations& normal);
// The same without all singular values, which take long for many bodies. None where these would be needed.
std::optional<int> HXL3_quick_rank(const HXL3_subdiagram& system, HXL3_normal_equations& normal);
// Of a few equations, such as those of one constraint, by their unknowns from this column on.
int HXL3_rank_of(const std::vector<const HXL3_subdiagram::equation*>& few, int first_column);
