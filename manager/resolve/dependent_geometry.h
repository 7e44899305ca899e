#pragma once

#include "nodes/g_node.h"

// Geometry whose shape follows other geometry (HXL3_DEPENDENCE), among the copies that were split off a node.
// It is settled when it is the first end of a dependence, or solved.

bool HXL3_dependants_settled(const HXL3_g_node& node);  // all copies, and theirs
