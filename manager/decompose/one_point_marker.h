/*
 * Declares the split marker for a piece with a single end, overriding how it is positioned,
 * checked and dissolved.
 */
#pragma once

#include "decompose/split_marker_g_node.h"

// For a piece that hangs at one node.
class HXL3_one_point_marker : public HXL3_split_marker_g_node {
 public:
  HXL3_one_point_marker(HXL3_g_node& end_copy, HXL3_split_piece cut_off, HXL3_g_node_list& list);

  void settle_failure() override;
  void close_resolution() override;
  bool position(bool use_set) override;
  bool compute_transform(HXL3_transform_3d& motion, HXL3_g_node* third, const HXL3_g_node* step,
                         bool from_start) override;
  bool is_consistent() override;
  void dissolve() override;
  void move_ends_to_list(HXL3_g_node_list& list) override;

  // Bound once at construction and not owned, so the node has to outlive its use here.
  HXL3_g_node& end_node;
};
