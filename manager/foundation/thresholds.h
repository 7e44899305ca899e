#pragma once

#include <cstddef>

// Numbers that several searches share. What follows from the resolution of a model stands in tolerance.h, and
// what only one search needs stands there.

// --- How a solution near by is told from one far off ---

// Newton's method doubles the exact digits of a solution near by: already its second step is much shorter.
inline constexpr double HXL3_shrinking = 0.25;
inline constexpr int HXL3_most_steps = 20;  // so many suffice from anywhere near by, and else it is in vain

// --- What gives way first ---

// A body is shifted, turned if no shift leads there, and grows last; places on curves slide for nothing. By
// HXL3_unknown_kind.
inline constexpr double HXL3_reluctance[] = {1.0, 1e3, 1e5, 1.0};
// Holds what the equations leave open. It is added to squares: there, rounding errors are 1e-16, and what
// holds least (HXL3_hardly_crossing) is 1e-6.
inline constexpr double HXL3_damping = 1e-9;

// --- What can hardly be told from nothing ---

// The sine between directions that are nearly parallel: what holds by that would have to be exact to a
// thousandth of the way that it leaves.
inline constexpr double HXL3_hardly_crossing = 1e-3;
// Axes with such a sine between them were mostly meant to lie side by side.
inline constexpr double HXL3_leaning_a_little = 0.25;
// Of a length, or an angle. A search ends when half of the digits are exact (1e-8); this is a hundred times
// as much, since the errors of many add up.
inline constexpr double HXL3_hardly_any = 1e-6;
// Of a way that seems open. Where something only just touches, as a ball does that has one place between two
// others, half of the digits of that place are lost.
inline constexpr double HXL3_hardly_room = 1e-4;
// How much of an equation is felt, squared: by a ten-thousandth, directions that are nearly parallel and
// levers that are short hold nothing.
inline constexpr double HXL3_hardly_felt = 1e-8;
// Of what something is made of, where nothing should be left: a double has 16 digits, and long sums lose 4.
inline constexpr double HXL3_only_rounding = 1e-12;

// --- What counts less than another ---

// A tenth of it, or of a right angle's sine: it may be left out of account, and directions nearly agree.
inline constexpr double HXL3_slight = 0.1;
// Half of it: so much nearer is worth another way to get there, or another side.
inline constexpr double HXL3_clearly_less = 0.5;

// A place is close by when the way there is no longer than this, in what is to be corrected. Else a turn, or
// a neighbour that gives way, may lead to a nearer one.
inline constexpr double HXL3_close_by = 2.0;
// One that is farther, in the same measure, is another solution. Chosen by trying: linkages have levers of 1
// to 10, and other solutions are mostly much farther.
inline constexpr double HXL3_astray = 30.0;

// --- What can be seen ---

// A way of so many sizes of the model, or a turn of so many radians: a hundredth of the picture, or half a
// degree. Whoever moves less hasn't left its place for a user.
inline constexpr double HXL3_noticeable = 0.01;

// --- How many can be looked at ---

// Bodies of which each is tried elsewhere by itself, with a descent of all others: some ten descents.
inline constexpr std::size_t HXL3_few_bodies = 8;
// Bodies, constraints or directions of which each is tried by itself, or with each other one: a few hundred
// trials.
inline constexpr std::size_t HXL3_few = 20;
// Bodies or constraints that are looked at all together. Chosen by trying: so many take a moment, and the
// time grows faster than their number.
inline constexpr std::size_t HXL3_many = 300;
