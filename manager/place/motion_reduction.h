#pragma once

struct HXL3_linked_bodies;
class HXL3_joint_solver;

// The first solution that is found may be farther from the start than needed. Looks for nearer ones: above
// all, bodies that can stay where they were drawn go back there.
void HXL3_reduce_motion(HXL3_joint_solver& solver);

// For relaxation mode: the greatest motion of a body gets as small as possible, and all bodies share it.
void HXL3_share_motion(const HXL3_linked_bodies& linked);
