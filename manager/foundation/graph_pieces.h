#pragma once

#include <array>
#include <vector>

#include "foundation/graph_blocks.h"

// What no two vertices cut apart (a triconnected component): it hangs together with other pieces at pairs of
// vertices alone. Edges that follow each other round a ring are one piece, and so are all that hang on one
// pair.
struct HXL3_graph_piece {
  struct joint {
    std::array<int, 2> pair;  // the lower one first
    int other;                // piece
  };
  bool is_pair() const { return edges.size() <= 1 && joints.size() > 1 && joints[0].pair == joints[1].pair; }

  std::vector<int> edges;
  std::vector<joint> joints;
};

// Of the edges of one block.
std::vector<HXL3_graph_piece> HXL3_find_pieces(const HXL3_graph_block& block);
