#pragma once

#include <cstddef>

// Numbers that several searches share. What follows from the resolution of a model stands in tolerance.h, and
// what only one search needs stands there.

// --- How a solution near by is told from one far off ---

// A step that goes farther, in what is to be corrected, leads to another solution.
inline constexpr double HXL3_astray = 30.0;
// Newton's method doubles the exact digits of a solution near by: already its second step is much shorter.
inline constexpr double HXL3_shrinking = 0.25;
inline constexpr int HXL3_most_steps = 20;  // so many suffice from anywhere near by, and else it is in vain

// --- What gives way first ---

// A body is shifted, turned if no shift leads there, and grows last; places on curves slide for nothing. By
// HXL3_column_kind.
inline constexpr double HXL3_reluctance[] = {1.0, 1e3, 1e5, 1.0};
// Holds what the equations leave open, and is felt by nothing else: half of the digits of a double.
inline constexpr double HXL3_damping = 1e-9;

// --- What can hardly be told from nothing ---

// The sine between directions that are nearly parallel: what holds by that would have to be exact to a
// thousandth of the way that it leaves.
inline constexpr double HXL3_hardly_crossing = 1e-3;
// Of a length, or an angle: a square root of the digits of a double, with some room for the rounding of many.
inline constexpr double HXL3_hardly_any = 1e-6;

// --- How many can be looked at ---

// Bodies or constraints that are placed or searched all at once in a moment, since that takes a time by their
// number and more.
inline constexpr std::size_t HXL3_many = 300;
// Constraints for which it is still worth while to look for a place that is hard to find.
inline constexpr std::size_t HXL3_many_for_a_search = 100;
