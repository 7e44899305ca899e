#pragma once

struct HXL3_linked_bodies;

enum class HXL3_directions_end { solved, unknown, infeasible };

// Solves directions and offsets before all else. Bodies whose faces and axes have to be parallel share
// directions, and along each of these their distances are a problem in one dimension. That shows which bodies
// have to be flipped, and which change sides. The bodies go to the nearest solution that is soon found; what
// doesn't depend on directions stays as it is. Planes at their distance as drawn may only be flipped if all
// may.
HXL3_directions_end HXL3_solve_parallel_directions(const HXL3_linked_bodies& linked, bool may_flip_planes);
