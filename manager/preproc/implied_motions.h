#pragma once

#include <optional>
#include <vector>

#include "linked/mobility.h"

// Finds the nodes that can move while all constraints hold. Mostly, one motion of all nodes together shows
// them (common_motion.h). Otherwise they are found block by block, from known geometry outwards, since a
// block can follow its cut body: from the joints between bodies (joint.h), or by equations. Returns nothing
// if equations are needed for all nodes together.
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_implied_motions(const HXL3_linked_nodes& linked);
