#pragma once

#include <functional>
#include <span>
#include <vector>

class HXL3_g_node;
class HXL3_h_node;

// If a plane mirrors both geometries of a pair, what holds between them holds between the images too. The
// symmetries of a model lead from one such pair to the next.

// What the symmetries must mirror, and what makes geometry the same or parallel on the way.
enum class HXL3_mirrored { centre, direction };

// Gets a node, and what corresponds to it in pairs. Answers whether to go on.
using HXL3_pair_visitor = std::function<bool(HXL3_g_node& node, std::span<HXL3_g_node* const> counterparts)>;

// From the pair itself to all that chains of symmetries make of it, which starts with those of the first
// node.
void HXL3_visit_mirrored_pairs(HXL3_g_node& node, HXL3_g_node& other, HXL3_mirrored what,
                               const HXL3_pair_visitor& visit);

// The open constraints that leave what is identical to the node, or parallel to it.
std::vector<HXL3_h_node*> HXL3_edges_leaving(HXL3_g_node& node, HXL3_mirrored what);
