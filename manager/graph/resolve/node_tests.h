#pragma once

class HXL3_d_node;
class HXL3_g_node;

// Whether the node, or what stands for all that is identical to it, can be resolved now; with a constraint,
// only if that takes part.
bool HXL3_resolvable_with(HXL3_g_node& node, const HXL3_d_node* dimension = nullptr);

// One node, or two that constraints make identical. Circles never are, since they may turn about themselves.
bool HXL3_same_identity(HXL3_g_node& a, HXL3_g_node& b);
