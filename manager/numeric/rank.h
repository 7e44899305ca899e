#pragma once

#include <optional>
#include <vector>

#include "numeric/normal_equations.h"

// How many of the equations are independent, at the places where the system was evaluated last.
int HXL3_rank_of(const HXL3_subdiagram& system, HXL3_normal_equations& normal);
// The same where it doesn't take all singular values, which is long for many bodies.
std::optional<int> HXL3_quick_rank(const HXL3_subdiagram& system, HXL3_normal_equations& normal);
// Of a few, such as those of one constraint, from this column on.
int HXL3_rank_of(const std::vector<const HXL3_subdiagram::equation*>& few, int first_column);
