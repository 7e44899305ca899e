#pragma once

class HXL3_joint_solver;

// Places one body after the other beside the placed ones, the most constrained first. A body without a
// solution takes back the bodies around it, and counts as more constrained from then on: a search with
// backtracking, ordered by weighted degrees (Boussemart, Hemery, Lecoutre and Sais 2004).
//
// Where that fails, some constraints may be left out, and the bodies stay where most hold.
bool HXL3_place_incrementally(HXL3_joint_solver& solver);

// The same, but bodies that are consistent as they were drawn come first, with the places that they have.
bool HXL3_complete_consistent_part(HXL3_joint_solver& solver);
