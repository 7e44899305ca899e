#pragma once

#include "nodes/g_node.h"

// While a drag is solved, free geometry that is dragged counts as fixed.
void HXL3_flip_for_drag(HXL3_g_node& node);
void HXL3_restore_after_drag(HXL3_g_node& node);

// Moves what is solved and hangs on the node. False for a split copy that isn't solved.
bool HXL3_propagate_transform_to_connected(HXL3_g_node& node, const HXL3_transform_3d& transform);
// Whether the node, a dimension on it or its rigid set was not solved.
bool HXL3_has_bad_status(const HXL3_g_node& node);
