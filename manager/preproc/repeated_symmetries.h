#pragma once

#include <span>

#include "preproc/implied.h"

// Three points and their mirror images determine how two bodies are placed relative to each other. Symmetries
// of further pairs are redundant.
HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints);
