#pragma once

#include <functional>
#include <optional>
#include <span>

#include "closed_forms/placed.h"

class HXL3_d_node;
class HXL3_g_node;

// Places a body by known geometry, without a subdiagram. None when that takes the equations of all
// constraints. The body moves only where it finds a place. One that may be loose goes to a place close by,
// unless that may be far.
std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose, bool may_be_far = false);

// Takes a geometry without freedom to all of its places, from the same start each time. False when no closed
// form knows them all.
bool HXL3_visit_places(HXL3_g_node& g, std::span<HXL3_d_node* const> constraints,
                       const std::function<void()>& visit);

// A distance or tangency that makes axes parallel which weren't drawn so. Once they are, they may turn again.
bool HXL3_comes_side_by_side(const HXL3_d_node& d);
