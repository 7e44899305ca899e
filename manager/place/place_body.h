#pragma once

#include <span>

#include "closed_forms/placed.h"
#include "foundation/transform_3d.h"

class HXL3_d_node;
class HXL3_g_node;

// Moves one body to the nearest solution of its constraints, while all other bodies stay. Unless it may be
// loose, the constraints have to determine its place.
HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose);

// Moves several bodies to a solution as if they were one. Returns false without a solution: then no body has
// moved.
bool HXL3_place_as_one(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);

// Reverses the direction of a plane, line or circle if that brings it closer to the one at the start, and all
// constraints are still satisfied. By default, it starts as drawn.
void HXL3_flip_back(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                    const HXL3_transform_3d& start = {});
