#pragma once

#include "closed_forms/placed.h"
#include "linked/linked_bodies.h"

// Moves connected bodies to the nearest solution of their constraints, while all other bodies stay. Unless
// they may be loose, the constraints have to determine their places. Only if the result is `there` have
// bodies moved.
HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose = true);

// The same for any number of bodies, of which most are almost in place.
bool HXL3_place_many(const HXL3_linked_bodies& linked);
