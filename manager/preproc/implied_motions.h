#pragma once

#include <optional>
#include <vector>

#include "linked/mobility.h"

// What can move while the constraints hold. Mostly all linked nodes can move as one, which tells it. Else it
// is found block by block, from known geometry outwards, since what hangs on one body can follow that. In
// most blocks, the joints between bodies tell it (joint.h). None where it takes equations for all together.
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_implied_motions(const HXL3_linked_nodes& linked);
