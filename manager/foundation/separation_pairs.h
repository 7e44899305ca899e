#pragma once

#include <vector>

#include "foundation/graph_blocks.h"

// Cuts a block at the pairs of vertices that separate it. The pieces are appended, each before its parent,
// with the numbers of edges that HXL3_graph_piece describes; `edge_count` is the number of edges of the
// graph. Rings come in triangles, and parallel edges in threes. `numbers` is room for one value for each
// vertex of the graph.
void HXL3_cut_block(const HXL3_graph_block& block, int edge_count, std::vector<int>& numbers,
                    std::vector<HXL3_graph_piece>& pieces);
