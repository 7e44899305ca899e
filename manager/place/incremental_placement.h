#pragma once

class HXL3_joint_solver;

// Places one body after the other, the most constrained first. If a body has no solution, the bodies around
// it lose their places, and it counts as more constrained from then on: a search with backtracking, ordered
// by weighted degrees (Boussemart, Hemery, Lecoutre and Sais 2004).
//
// If that fails, constraints are left out, and the bodies stay where most constraints are satisfied.
bool HXL3_place_incrementally(HXL3_joint_solver& solver);

// The same, beside the bodies that were drawn in place (consistent_bodies.h).
bool HXL3_complete_consistent_part(HXL3_joint_solver& solver);
