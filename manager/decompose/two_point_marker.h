#pragma once

#include <array>

#include "decompose/split_marker_g_node.h"

// For a piece between two nodes. One of them may be left whole: then it is the reference node that stays.
class HXL3_two_point_marker : public HXL3_split_marker_g_node {
 public:
  struct end {
    HXL3_g_node* node = nullptr;
    bool is_split = true;  // and the node is the copy
  };
  struct dimensions {
    std::array<HXL3_d_node*, 3> between_ends{};  // renormalised, on the side of the piece
    HXL3_d_node* pair_dimension = nullptr;       // joined the two before the split
    bool pair_from_piece = false;
    HXL3_d_node* check_dimension = nullptr;  // renormalised, may say the same as the pair dimension
  };

  HXL3_two_point_marker(const std::array<end, 2>& two_ends, const dimensions& across,
                        HXL3_split_piece cut_off, HXL3_g_node_list& list);

  void settle_failure() override;
  bool split_done() const override;
  void close_resolution() override;
  bool position(bool use_set) override;
  bool compute_transform(HXL3_transform_3d& motion, HXL3_g_node* third, const HXL3_g_node* step,
                         bool from_start) override;
  bool is_consistent() override;
  void dissolve() override;
  void move_ends_to_list(HXL3_g_node_list& list) override;

  std::array<end, 2> ends;
  dimensions held;
};
