#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Bodies that are held by parallel planes alone, such as the bricks of a wall or the boards of a shelf: along
// each direction every constraint says how far one is shifted beside the other. So these shifts follow from
// each other, however many constraints say the same. What hangs on nothing that has its place stays there on
// average. False when other constraints hold them, they have to turn, or they don't fit; then they haven't
// gone anywhere.
bool HXL3_shift_onto_planes(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);
