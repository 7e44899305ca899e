#pragma once

class HXL3_g_node;
class HXL3_identity_class;

// The node of a parallel group that carries the perpendicular constraints of the group; null without a
// direction.
HXL3_g_node* HXL3_find_key_parallel_node(HXL3_g_node& node);
// And the angles between members of one rigid set.
void HXL3_move_perpendicular_constraints(HXL3_g_node& from, HXL3_g_node& to);

// Fills the class of the node again from its constraints.
void HXL3_retidy_parallel_class(HXL3_g_node& node);
// Brings into the class all that is the same geometry as the node.
void HXL3_tidy_identity_class(HXL3_g_node& node, HXL3_identity_class& identity);
