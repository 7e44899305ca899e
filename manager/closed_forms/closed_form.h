#pragma once

#include <functional>
#include <optional>
#include <span>

#include "closed_forms/placed.h"

class HXL3_d_node;
class HXL3_g_node;

// Places a body without equations, where it is held by known geometry that says in closed form how the body
// is turned, and then where it is. None when anything else is asked for, or they contradict each other. Only
// when it is there it has moved. What may be loose goes to a place close by, unless that may be far.
std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose, bool may_be_far = false);

// Takes a geometry that is held to all of its places, from the same start each time. False when nobody knows
// them all in closed form.
bool HXL3_visit_places(HXL3_g_node& g, std::span<HXL3_d_node* const> constraints,
                       const std::function<void()>& visit);

// Axes that are led side by side, but weren't drawn so: they aren't held there by that.
bool HXL3_comes_side_by_side(const HXL3_d_node& d);
