#pragma once

#include <optional>
#include <vector>

#include "linked/mobility.h"

// What linked nodes can do together where their constraints hold. Mostly all can go as one. Else it is told
// ring by ring, since what hangs on a single body can follow it: how those that hold each other move while
// the body before them stays. Often that are two, and what they have between them tells it (preproc/joint.h).
// Nothing where only equations know, as where not all moves as rigid bodies.
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_implied_motions(const HXL3_linked_nodes& linked);
