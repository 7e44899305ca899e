#pragma once

#include <optional>

#include "foundation/stack.h"

class HXL3_g_node;
class HXL3_h_node;

// Takes a geometry to the place near by that its open constraints and its radius nodes ask for, all at once.
bool HXL3_place_by_iteration(HXL3_g_node& node);

// Whether there is one by these constraints, with its neighbours where they are. Nothing moves. Answers how
// well the place is determined, see HXL3_conditioning.
std::optional<double> HXL3_try_by_iteration(HXL3_g_node& node,
                                            const HXL3_ptr_array<HXL3_h_node>& constraints);
