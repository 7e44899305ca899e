#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Most of what holds a body to known geometry only asks for directions, and for places on planes, axes or
// points. Where that leaves the body no freedom, it has one place, in closed form. False when the constraints
// ask for anything else, leave it free or contradict each other: then it hasn't moved.
bool HXL3_place_directly(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
