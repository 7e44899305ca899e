#pragma once

#include "foundation/main_axes.h"
#include "foundation/transform_3d.h"

class HXL3_g_node;

// An axis for half a turn of the body that reverses the direction. It is a main axis of the body, or else of
// the model, as nearly as it can be. So a box remains parallel to its neighbours, also in a rotated model.
HXL3_dir_3d HXL3_half_turn_axis(HXL3_g_node& body, const HXL3_dir_3d& direction);
// The rotation between two directions by the smallest angle, or half a turn about that axis.
HXL3_rotation HXL3_shortest_rotation(HXL3_g_node& body, const HXL3_dir_3d& from, const HXL3_dir_3d& to);
// The axes that are parallel to most geometry of the model.
HXL3_main_axes HXL3_axes_of_model();
