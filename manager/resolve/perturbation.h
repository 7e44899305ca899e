#pragma once

#include "nodes/g_node.h"

// A small motion off any special position. It grows with the scale, and is the same for the same arguments.
HXL3_move_record HXL3_perturbation_transform(double scale, bool with_radius, bool translation_only = false);
