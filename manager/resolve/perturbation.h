#pragma once

#include "nodes/g_node.h"

// A small motion off any special position. It grows with the scale, and is the same for the same arguments.
// It turns about the given point, so that it is as small far from the origin.
HXL3_move_record HXL3_perturbation_transform(const HXL3_vec_3d& about, double scale, bool with_radius);
