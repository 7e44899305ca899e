#pragma once

struct HXL3_linked_bodies;

// Of all distances that are asked between two points, the longest may need the bodies between them, which
// hang on each other like the links of a chain, to be stretched. They go where the points are so far apart,
// turned over if need be. False when they stay, since the chain is too short or doesn't tell.
bool HXL3_stretch_chain(const HXL3_linked_bodies& linked);
