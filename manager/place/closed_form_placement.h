#pragma once

#include <optional>
#include <span>

#include "place/place_body.h"

class HXL3_d_node;
class HXL3_g_node;

// A single geometry by the closed forms for its kind (closed_forms/). None when they don't know the case, or
// lead where not all holds: then it hasn't moved.
std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose);
