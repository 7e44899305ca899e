#pragma once

#include <span>

#include "closed_forms/placed.h"

class HXL3_d_node;
class HXL3_g_node;

// Takes one body to the nearest solution of its constraints, while all others stay where they are. A body
// that may be loose goes no farther than it has to.
HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                            bool may_be_loose = false);

// Takes several bodies to a solution as if they were one. False where there is none: then nothing has moved.
bool HXL3_place_as_one(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);

// Turns a plane, line or circle by half a turn if it then looks rather as it was drawn, and its constraints
// still hold.
void HXL3_flip_back(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
