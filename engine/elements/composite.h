#pragma once

// The first two parts of axis systems and cones are a point and a line through it.

#include "engine/host.h"

// Moves all parts so that this point and line get the position of the definition.
void move_to_definition(eng_cd& composite, const double* definition);
