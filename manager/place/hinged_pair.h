#pragma once

struct HXL3_linked_bodies;

// Two bodies that each turn on a hinge of their own, such as the arms of a crane or a crank and its rod: they
// swing to where a pin that both have meets, on the side where it is. False where they aren't held so, hardly
// reach each other, or don't hold all that is asked there: then they may be anywhere.
bool HXL3_swing_together(const HXL3_linked_bodies& linked, double size);
