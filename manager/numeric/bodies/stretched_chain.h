#pragma once

struct HXL3_linked_bodies;

enum class HXL3_stretch { far_enough, too_short, unknown };

// Where two points are asked to be farther apart than they are, on bodies that hang on each other like the
// links of a chain: these go where that is so, turned over if need be, or it is certain that they reach no
// such place.
HXL3_stretch HXL3_stretch_chains(const HXL3_linked_bodies& linked);
