#pragma once

class HXL3_joint_solver;

// Adds one constraint after the other to a system of equations, each on the side on which all constraints so
// far have a solution. This is for many bodies: a few of them on wrong sides trap a descent of all bodies in
// a local minimum.
bool HXL3_assign_sides(HXL3_joint_solver& solver);
