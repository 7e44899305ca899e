#pragma once

class HXL3_g_node;
class HXL3_set_g_node;
struct HXL3_dir_3d;

// The member of a rigid set that constraints make identical to the node; the node itself when it is a member.
// Null for none.
HXL3_g_node* HXL3_find_identical_in_set(HXL3_g_node& node, const HXL3_set_g_node& set);

// What runs along a direction by what the set knows of its members, in either sense; it may be geometry that
// the set made up for itself.
HXL3_g_node* HXL3_find_parallel_member(const HXL3_set_g_node& set, const HXL3_dir_3d& direction);
