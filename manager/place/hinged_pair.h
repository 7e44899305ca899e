#pragma once

struct HXL3_linked_bodies;

// Two bodies that each turn on a hinge of their own, such as the arms of a crane or a crank and its rod: they
// swing to where a pin that both have meets, on the side where it is. Whether all else holds there has to be
// seen. False where they aren't held so, or hardly reach each other: then they may be anywhere.
bool HXL3_swing_together(const HXL3_linked_bodies& linked, double size);
