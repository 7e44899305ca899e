#pragma once

#include <optional>

#include "foundation/transform_3d.h"

// Reads a motion of the application and makes it exactly rigid: as a product of thousands of steps, it has
// rounding errors. None if it isn't a rigid motion.
std::optional<HXL3_transform_3d> HXL3_read_motion(const double (*matrix)[4]);
