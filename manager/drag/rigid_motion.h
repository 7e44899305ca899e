#pragma once

#include <optional>

#include "foundation/transform_3d.h"

// What the application asks for, such as the product of thousands of steps: a rigid motion but for rounding.
// None when it isn't one.
std::optional<HXL3_transform_3d> HXL3_read_motion(const double (*matrix)[4]);
