#pragma once

#include "linked/linked_bodies.h"
#include "place/place_body.h"

// Takes bodies that hold each other to the nearest places that the constraints allow, while all others stay
// where they are. When that isn't answered with `there`, they haven't gone anywhere.
HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose);
// From where all of them held, before something has changed: where that leads bit by bit.
HXL3_placed HXL3_lead_group(const HXL3_linked_bodies& linked, double size);
