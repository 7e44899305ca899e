#pragma once

class HXL3_joint_solver;

// Looks for a solution near the start, on the sides as drawn. If there is none, directions are solved without
// distances, the sides are read from there, and a second descent follows.
bool HXL3_descend_from_start(HXL3_joint_solver& solver);

// Nearly parallel axes pass each other far away, so their distance pulls bodies in a wrong direction. The
// next descents make them parallel.
void HXL3_take_leaning_as_parallel(HXL3_joint_solver& solver);
