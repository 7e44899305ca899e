#pragma once

#include <span>
#include <unordered_set>

class HXL3_v_node;

// Those that ask again for what one before them asks of the same two geometries, on the same sides. They hold
// as soon as that does, and take no freedom. In doubt none is told, so what contradicts another one never is.
std::unordered_set<const HXL3_v_node*> HXL3_find_repeated(std::span<HXL3_v_node* const> constraints);
