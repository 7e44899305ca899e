#pragma once

struct HXL3_linked_bodies;

// Two bodies that each turn on a hinge of their own and share a pin, such as the arms of a crane: the pin is
// where two circles cross, on the side where it is drawn. False for other bodies, near a dead centre, and
// where other constraints don't hold there. Then nothing has moved.
bool HXL3_place_hinged_pair(const HXL3_linked_bodies& linked, double size);
