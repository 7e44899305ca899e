#pragma once

class HXL3_d_node;
class HXL3_g_node;
class HXL3_set_g_node;

// The member of a rigid set that constraints make identical or parallel to the node; the node itself when it
// is a member. Null for none. The walk doesn't cross the excluded dimension.
HXL3_g_node* HXL3_find_identical_in_set(HXL3_g_node& node, HXL3_set_g_node& set, const HXL3_d_node* excluded);
HXL3_g_node* HXL3_find_parallel_in_set(HXL3_g_node& node, HXL3_set_g_node& set, const HXL3_d_node* excluded);
