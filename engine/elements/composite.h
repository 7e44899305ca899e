#pragma once

// What axis systems and cones have in common: their first parts are a point, and a line through it.

#include "engine/host.h"

// Moves all parts, so that the point and the line come to lie as the definition says.
void carry_onto(eng_cd& composite, const double* definition);
