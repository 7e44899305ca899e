#pragma once

#include <span>

#include "closed_forms/incidence.h"
#include "closed_forms/orientation.h"

// Two incidences together tell something of a direction of the body: the normal of a plane through two known
// points is perpendicular to the line between them. Adds what follows from all pairs.
void HXL3_add_directions_of_pairs(std::span<const HXL3_incidence> incidences, bool is_single,
                                  HXL3_orientation& orientation);
