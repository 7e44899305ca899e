#pragma once

#include <span>
#include <unordered_set>

class HXL3_common_planes;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Constraints that follow from others: they hold as soon as these do, and take no freedom. A constraint that
// contradicts others is never among them.
using HXL3_implied = std::unordered_set<const HXL3_v_node*>;

// Constraints between the same two geometries as an earlier one, with the same value and sides.
HXL3_implied HXL3_find_duplicate_constraints(std::span<HXL3_v_node* const> constraints);
// Three points and their mirror images determine how two bodies are placed relative to each other. Symmetries
// of further pairs follow.
HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints);
// The last distance in a loop of parallel planes, the third bolt through two plates, and what else follows by
// the rules in implied.cpp. If a body flips to another side, such a constraint may be needed again.
HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked, HXL3_common_planes& planes);
