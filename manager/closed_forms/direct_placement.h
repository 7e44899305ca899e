#pragma once

#include <optional>
#include <span>

#include "closed_forms/placed.h"

class HXL3_branch_record;
class HXL3_d_node;
class HXL3_g_node;

// Most of what holds a rigid body, or a geometry that needn't grow, to known geometry only asks for
// directions, and for places on planes, axes or points. First they tell how it is turned, then where it is;
// where distances meet takes a few steps.
std::optional<HXL3_placed> HXL3_place_directly(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                               bool may_be_loose, bool may_be_far);
// The same where it is held, at one of its places after the other.
bool HXL3_place_by_choice(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                          HXL3_branch_record& branches);

// A single geometry that may have any radius, where it is held.
std::optional<HXL3_placed> HXL3_place_and_grow(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                               bool may_be_loose, bool may_be_far);
