#pragma once

#include <array>

#include "decompose/split_marker_g_node.h"

// For a rigid set that was cut loose at three members. Side i leads from end i to the next one.
class HXL3_three_point_marker : public HXL3_split_marker_g_node {
 public:
  using sides = std::array<HXL3_d_node*, 3>;  // renormalised dimensions, any may be null

  HXL3_three_point_marker(const std::array<HXL3_g_node*, 3>& end_copies, const sides& first,
                          const sides& second, HXL3_split_piece cut_off, HXL3_g_node_list& list);

  void settle_failure() override;
  bool split_done() const override;
  void close_resolution() override;
  bool position(bool use_set) override;
  bool compute_transform(HXL3_transform_3d& motion, HXL3_g_node* third, const HXL3_g_node* step,
                         bool from_start) override;

  std::array<HXL3_g_node*, 3> end_nodes;
  sides side_dimensions, second_side_dimensions;
};
