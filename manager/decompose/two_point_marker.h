#pragma once

#include <array>

#include "decompose/split_marker_g_node.h"

// For a piece between two nodes, which dimensions tie to each other on either side of the split.
class HXL3_two_point_marker : public HXL3_split_marker_g_node {
 public:
  struct dimensions {
    std::array<HXL3_d_node*, 3> between_ends{};  // renormalised, on the side of the piece
    HXL3_d_node* pair_dimension = nullptr;       // joined the two before the split
    bool pair_from_piece = false;
    HXL3_d_node* check_dimension = nullptr;  // renormalised, may say the same as the pair dimension
  };

  HXL3_two_point_marker(const std::array<HXL3_split_end, 2>& two_ends, const dimensions& across,
                        HXL3_split_piece cut_off, HXL3_g_node_list& list);

  bool is_consistent() override;
  void dissolve() override;

  dimensions held;
};
