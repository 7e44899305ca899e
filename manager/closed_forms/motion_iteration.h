#pragma once

#include <optional>

#include "closed_forms/placed.h"

class HXL3_body_conditions;

// Finds rotation, translation and radius together, where they depend on each other: of a line that touches
// four spheres, a platform on six rods, or where constraints end on curves and surfaces. Newton's method goes
// to a solution near by; where it diverges, its steps are damped. None where it finds none near by, but
// equations of all constraints may.
std::optional<HXL3_placed> HXL3_iterate_motion(const HXL3_body_conditions& conditions);
