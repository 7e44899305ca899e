#pragma once

#include <span>

#include "closed_forms/placed.h"

class HXL3_d_node;
class HXL3_g_node;

// Takes one body to the nearest place that the constraints allow, while all others stay where they are. One
// that may be loose goes no further than it has to.
HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                            bool may_be_loose = false);

// Takes several there as one body, with nothing between them changed. False when that leads nowhere; then
// they stay.
bool HXL3_place_as_one(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);

// The same plane, line or circle may as well look the way that it did.
void HXL3_look_back(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
