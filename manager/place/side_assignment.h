#pragma once

class HXL3_joint_solver;

// Finds for one constraint after the other the side on which it holds together with all earlier constraints.
// For many bodies, since a few that were drawn behind their planes keep a descent of all from a solution.
bool HXL3_assign_sides(HXL3_joint_solver& solver);
