#pragma once

#include <optional>

#include "foundation/vec_3d.h"

class HXL3_g_node;

// The axis of the angle between two geometries that a third one is perpendicular to, pointing the way in
// which the angle counts; none where no angle about an axis joins them. The third is sought among solved
// geometry, or else among what isn't solved yet.
std::optional<HXL3_dir_3d> HXL3_planar_angle_axis_direction(const HXL3_g_node& a, const HXL3_g_node& b,
                                                            bool among_solved);
