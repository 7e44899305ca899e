#pragma once

#include <vector>

#include "numeric/bodies/certain_ties.h"

// Bodies on a common axis can only turn about it and slide along it. False when two of them fit together in
// no way to do so, as all turns tell, a small range of them at a time.
bool HXL3_can_turn_to_fit(const std::vector<HXL3_certain_tie>& ties);
