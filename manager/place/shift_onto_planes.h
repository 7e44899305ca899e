#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Bodies with constraints between parallel planes alone, such as the bricks of a wall: along each normal,
// every constraint is an equation for the difference of two shifts. A spanning tree of the bodies solves
// them, whatever is redundant. Connected bodies without known geometry keep their mean position. False with
// other constraints, where bodies would have to turn, and where there is no solution: then nothing has moved.
bool HXL3_shift_onto_planes(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);
