#pragma once

#include <functional>

#include "nodes/relation_classes.h"

// What belongs into a relation class (relation_classes.h) follows from the constraints. These bring into a
// class all that they relate to a node in that way. A constraint that only says again what the class says
// already is left pending: it is checked, but no longer needed to place anything.

void HXL3_add_to_same_centre_class(HXL3_g_node& node, HXL3_same_centre_class& same_centre);
void HXL3_add_to_parallel_class(HXL3_g_node& node, HXL3_parallel_class& parallel);
// All that is the same as the circle: with its axis, in its plane and of its radius. Centres and radii have
// been classified before.
using HXL3_in_one_plane = std::function<bool(HXL3_g_node&, HXL3_g_node&)>;
void HXL3_add_identical_circles(HXL3_g_node& circle, HXL3_identity_class& identity,
                                const HXL3_in_one_plane& in_one_plane);

// Fills the class of the node again from its constraints.
void HXL3_retidy_parallel_class(HXL3_g_node& node);

// The node of a parallel group that carries the perpendicular constraints of the group, or else a fixed one.
// Null when there is neither, or no direction.
HXL3_g_node* HXL3_find_key_parallel_node(HXL3_g_node& node);
// And the angles between members of one rigid set.
void HXL3_move_perpendicular_constraints(HXL3_g_node& from, HXL3_g_node& to);
