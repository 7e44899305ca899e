#pragma once

#include <functional>

class HXL3_g_node;
class HXL3_set_g_node;
struct HXL3_dir_3d;

// The member of a rigid set that constraints make identical to the node; the node itself when it is a member.
// Null for none.
HXL3_g_node* HXL3_find_identical_in_set(HXL3_g_node& node, const HXL3_set_g_node& set);

// The same from the set's own relation classes: a member of the first class that fits.
HXL3_g_node* HXL3_find_member_with_relation(const HXL3_set_g_node& set, const HXL3_g_node& parallel_to);
HXL3_g_node* HXL3_find_member_matching(const HXL3_set_g_node& set,
                                       const std::function<bool(HXL3_g_node&)>& has_wanted_direction);
// What runs along a direction, in either sense; it may be geometry that the set made up for itself.
HXL3_g_node* HXL3_find_parallel_member(const HXL3_set_g_node& set, const HXL3_dir_3d& direction);
