#pragma once

#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Mostly all that hangs together was drawn nearly as it should be but for what was asked last. Where nobody
// finds a place for all, these few are suspected: the others find theirs without them, and then a single look
// tells what contradicts a suspect there. So in a large model that takes no search among all.
std::vector<HXL3_v_node*> HXL3_find_suspects(const HXL3_linked_nodes& linked);
