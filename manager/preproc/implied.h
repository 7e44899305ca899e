#pragma once

#include <span>
#include <unordered_set>

class HXL3_common_planes;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Constraints that follow from others: they hold as soon as these do, and take no freedom. When in doubt a
// constraint isn't among them, so what contradicts others never is.
using HXL3_implied = std::unordered_set<const HXL3_v_node*>;

// Of the same two geometries, with the same value and sides as one before.
HXL3_implied HXL3_find_duplicate_constraints(std::span<HXL3_v_node* const> constraints);
// Three points and their mirror images determine how two bodies are placed relative to each other. Symmetries
// of further pairs follow.
HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints);
// By the rules that are listed there: what closes a loop of parallel planes, or the third bolt through two
// plates. All bodies keep their present sides; where one has to flip, the constraint may be needed again.
HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked, HXL3_common_planes& planes);
