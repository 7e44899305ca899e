#pragma once

#include "closed_forms/placed.h"
#include "linked/linked_bodies.h"

// Takes bodies that hold each other to the nearest solution of their constraints, while all others stay where
// they are. If they mustn't be loose, the constraints have to determine where they are. Unless the answer is
// `there`, nothing has moved.
HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose = true);

// The same for any number of bodies, of which most are almost in place.
bool HXL3_place_many(const HXL3_linked_bodies& linked);
// But only where few constraints don't hold.
bool HXL3_settle_group(const HXL3_linked_bodies& linked);
