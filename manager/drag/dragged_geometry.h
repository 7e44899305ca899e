#pragma once

#include "nodes/g_node.h"

// Whether the node, a dimension on it or its rigid set was not solved.
bool HXL3_has_bad_status(const HXL3_g_node& node);
