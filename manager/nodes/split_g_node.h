#pragma once

#include "nodes/geometry_node_kinds.h"

// Stands for a geometry in a piece that is cut off from the graph there: the first of the children of that
// geometry, its split parent.
class HXL3_split_g_node final : public HXL3_deputy_g_node {
 public:
  HXL3_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list);
  void destroy() override;

  HXL3_g_node* angular_source() override { return direction_source_; }
  HXL3_g_node* split_parent() override { return source_; }
  void set_split_parent(HXL3_g_node* parent) override;
  HXL3_d_node* split_attachment() override { return attachment_; }
  void set_split_attachment(HXL3_d_node* parallel) override { attachment_ = parallel; }
  void set_split_done() override { split_done_ = true; }
  void clear_split_done() override { split_done_ = false; }
  bool split_done() const override { return split_done_; }

  void take_place_in_set();                             // of the parent, which the set lets go
  void merge_split_copy(HXL3_g_node* target) override;  // hands back what the copy took over, and ends it

 private:
  HXL3_g_node* const direction_source_;
  HXL3_d_node* attachment_ = nullptr;
  bool split_done_ = false;  // the marker has placed the piece
};

HXL3_split_g_node& HXL3_make_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list);
