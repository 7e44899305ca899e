#pragma once

#include <vector>

#include "nodes/g_node.h"

// Free geometry that open constraints hold together, and the fixed geometry around it. What is between fixed
// geometry matters only to a piece that touches both.
struct HXL3_free_piece {
  std::vector<HXL3_g_node*> free;
  std::vector<HXL3_g_node*> fixed;
};

std::vector<HXL3_free_piece> HXL3_free_pieces(const HXL3_g_node_list& nodes);
