#pragma once

#include <cstddef>

class HXL3_joint_solver;

// Restarts from the local minimum of the last descent, with one body moved to another side, flipped or moved
// at random. The best minimum so far is the next start (the basin hopping of Wales and Doye 1997).
bool HXL3_hop_basins(HXL3_joint_solver& solver, std::size_t restarts);
