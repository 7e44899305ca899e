#pragma once

#include <optional>

#include "closed_forms/placed.h"

class HXL3_body_conditions;

// Solves for rotation, translation and radius simultaneously, if these depend on each other: for a line that
// touches four spheres, a platform on six rods, or constraints that end on curves and surfaces. Newton's
// method finds a solution near by; if it diverges, its steps are damped. Returns none if only the equations
// of all constraints may still have a solution near by.
std::optional<HXL3_placed> HXL3_iterate_motion(const HXL3_body_conditions& conditions);
