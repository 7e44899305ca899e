#pragma once

struct HXL3_linked_bodies;

enum class HXL3_stretch { far_enough, too_short, unknown };

// Of all distances that are asked between two points, the longest may need the bodies between them, which
// hang on each other like the links of a chain, to be stretched. They go where the points are so far apart,
// turned over if need be. Else they stay, and it may be certain that the chain is too short.
HXL3_stretch HXL3_stretch_chain(const HXL3_linked_bodies& linked);
