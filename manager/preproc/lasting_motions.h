#pragma once

#include <optional>

#include "values/motion_space.h"

class HXL3_g_node;
struct HXL3_linked_nodes;

// All that a body can do where each body on the way to what stands hangs on the next one alone: what their
// joints allow adds up, and it has the same motions wherever it goes by them. Seen from a place, with turns
// as in this size. None where that changes on the way, or only equations know.
std::optional<HXL3_motion_space> HXL3_find_lasting_motions(const HXL3_g_node& body,
                                                           const HXL3_linked_nodes& linked,
                                                           const HXL3_vec_3d& centre, double size);
