#pragma once

#include <span>

#include "numeric/bodies/place_body.h"

// Takes bodies that hold each other to the nearest places that the constraints allow, while all others stay
// where they are. When that isn't answered with `there`, they haven't gone anywhere.
HXL3_placed HXL3_place_group(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints,
                             double size, bool may_be_loose);
