#pragma once

#include "closed_forms/placed.h"
#include "linked/linked_bodies.h"

// Takes bodies that hold each other to the nearest places that the constraints allow, while all others stay
// where they are. When there are none, or these have to hold them but don't, they haven't gone anywhere; the
// answer tells which.
HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose = true);

// The same where only few constraints don't hold: also of very many.
bool HXL3_settle_group(const HXL3_linked_bodies& linked);

// The same of very many that hold each other.
bool HXL3_place_many(const HXL3_linked_bodies& linked);
