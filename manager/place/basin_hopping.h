#pragma once

#include <cstddef>

class HXL3_joint_solver;

// Restarts from where the last descent got stuck, with one body moved to another side, flipped or thrown
// somewhere. What has led closer to a solution is the next to start from (the basin hopping of Wales and
// Doye 1997).
bool HXL3_hop_basins(HXL3_joint_solver& solver, std::size_t restarts);
