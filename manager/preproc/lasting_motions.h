#pragma once

#include <optional>

#include "values/motion_space.h"

class HXL3_g_node;
struct HXL3_linked_nodes;

// The motions of a body at the end of a chain of joints from known geometry, which it keeps wherever it goes
// by them. They are seen from a centre, with rotations as lengths on a lever of this size. None where they
// change on the way, where a loop takes part, or where only equations can tell.
std::optional<HXL3_motion_space> HXL3_find_lasting_motions(const HXL3_g_node& body,
                                                           const HXL3_linked_nodes& linked,
                                                           const HXL3_vec_3d& centre, double size);
