#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Places bodies with constraints between parallel planes alone, such as the bricks of a wall. Along each
// normal, every constraint is an equation for the difference of two translations. A spanning tree of the
// bodies solves these, however many are redundant. Connected bodies without known geometry keep their mean
// position. Returns false if there are other constraints, if a body had to rotate, or without a solution:
// then no body has moved.
bool HXL3_shift_onto_planes(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);
