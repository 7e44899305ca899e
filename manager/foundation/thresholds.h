#pragma once

#include <cstddef>

// Constants that several searches share. Tolerances that depend on the resolution of a model are in
// tolerance.h. A constant of a single search stands next to it.

// --- Newton's method ---

// Near a solution, each step doubles the number of exact digits. A step longer than this share of the last
// one shows that the solution isn't near.
inline constexpr double HXL3_newton_contraction = 0.25;
inline constexpr int HXL3_max_newton_steps = 20;  // enough from any start near a solution

// --- Least squares ---

// Weights of the unknowns, by HXL3_unknown_kind: translation, rotation, radius, parameter. A body is
// translated first, rotated when no translation is enough, and its radius changes last. Parameters are free.
inline constexpr double HXL3_unknown_weights[] = {1.0, 1e3, 1e5, 1.0};
// Added to squared derivatives, it fixes unknowns that the equations leave free. It lies between the rounding
// errors of squares (1e-16) and the weakest equation that counts (HXL3_nearly_parallel squared, 1e-6).
inline constexpr double HXL3_damping = 1e-9;

// --- Relative errors ---

// Sine between directions that count as parallel. A constraint that depended on it would amplify errors a
// thousand times.
inline constexpr double HXL3_nearly_parallel = 1e-3;
// Sine between axes that were probably meant to be parallel.
inline constexpr double HXL3_roughly_parallel = 0.25;
// Error of a length or angle after a search. Searches end at 1e-8, half of the digits. This is a hundred
// times as much, since errors add up.
inline constexpr double HXL3_negligible = 1e-6;
// Error at a double root, as where a sphere just fits between two others: half of the digits above are lost.
inline constexpr double HXL3_double_root_error = 1e-4;
// A squared derivative below this has no effect. Its root is a ten-thousandth: nearly parallel directions and
// short levers fix nothing.
inline constexpr double HXL3_negligible_square = 1e-8;
// Rounding error of a sum, relative to its terms: of the 16 digits of a double, long sums lose 4.
inline constexpr double HXL3_relative_rounding = 1e-12;

// --- Comparisons ---

// A tenth: of two lengths, the smaller one is neglected; of a sine, directions nearly agree.
inline constexpr double HXL3_small_fraction = 0.1;
// Half: a solution closer by this factor justifies another branch or side.
inline constexpr double HXL3_clearly_less = 0.5;

// A solution is near when the motion to it is at most this many times the error that it corrects. Otherwise a
// rotation, or the motion of a neighbour, may lead to a nearer one.
inline constexpr double HXL3_nearby_factor = 2.0;
// A solution farther than this many times the error lies on another branch. Chosen by trial on linkages:
// their levers have ratios of 1 to 10, and other branches are mostly much farther.
inline constexpr double HXL3_divergence_factor = 30.0;

// --- Visible changes ---

// A translation in sizes of the model, or a rotation in radians: a hundredth of the picture, or half a
// degree. A user doesn't notice a smaller motion.
inline constexpr double HXL3_noticeable = 0.01;

// --- Sizes of searches ---

// Bodies of which each one is tried elsewhere, with a descent of all others: about ten descents.
inline constexpr std::size_t HXL3_few_bodies = 8;
// Bodies, constraints or directions that are tried one by one or in pairs: a few hundred trials.
inline constexpr std::size_t HXL3_few = 20;
// Bodies or constraints that are solved together. Chosen by trial: so many take a moment, and the time grows
// faster than their number.
inline constexpr std::size_t HXL3_many = 300;
