#pragma once

#include <optional>
#include <unordered_set>

#include "numeric/bodies/linked_bodies.h"

class HXL3_v_node;

using HXL3_constraint_set = std::unordered_set<const HXL3_v_node*>;

// Searches places for the bodies from where they started, in the trial from a little off: first for all at
// once, then for one after the other. None when it has found them. Else all stay where they are, and it
// answers the constraints that contradict each other; in the trial nobody asks for these.
std::optional<HXL3_constraint_set> HXL3_search_joint_place(const HXL3_linked_bodies& linked, bool is_trial);

// Placed one after the other, a body may have to go far for a small difference between two others, where all
// would fit close to their places. Then they are placed like that, and it answers true.
bool HXL3_search_nearer_place(const HXL3_linked_bodies& linked, bool is_trial);
