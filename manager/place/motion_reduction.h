#pragma once

struct HXL3_linked_bodies;
class HXL3_joint_solver;

// The first solution of a search may be farther from the start than needed. Looks for nearer ones: above all,
// bodies return to where they were drawn if they can stay there.
void HXL3_reduce_motion(HXL3_joint_solver& solver);

// For relaxation mode: all bodies share the motion, so that the greatest one of a body is as small as
// possible.
void HXL3_share_motion(const HXL3_linked_bodies& linked);
