#pragma once

#include <span>

#include "preproc/implied.h"

// Symmetries that say nothing new: three points and their images tell all of two bodies, and each further
// pair lies where it has to.
HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints);
