#pragma once

#include <functional>
#include <optional>
#include <span>

#include "closed_forms/placed.h"

class HXL3_d_node;
class HXL3_g_node;

// Places a body by its constraints to known geometry, without a subdiagram. Returns none if that takes the
// equations of all constraints. Only if the result is `there` has the body moved. A body that may be loose
// only moves to a place close by, unless it may be far.
std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose, bool may_be_far = false);

// Moves a geometry without freedom to each of its solutions, always from the same start. Returns false if no
// closed form finds all of them.
bool HXL3_visit_places(HXL3_g_node& g, std::span<HXL3_d_node* const> constraints,
                       const std::function<void()>& visit);

// Whether a distance or tangency requires parallel axes that aren't parallel now. Once they are, the body may
// have to rotate again.
bool HXL3_comes_side_by_side(const HXL3_d_node& d);
