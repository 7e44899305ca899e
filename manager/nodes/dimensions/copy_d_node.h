#pragma once

#include "nodes/dimensions/d_node.h"

// A copy of a dimension, between the same geometry. It shares the dimension data of the original.
class HXL3_copy_d_node : public HXL3_d_node {
 public:
  HXL3_copy_d_node(HXL3_d_node& original, HXL3_node_list& list)
      : HXL3_d_node(nullptr, *original.g_node_1(), *original.g_node_2(), list, nullptr,
                    original.dimension_type()),
        original_(original) {
    freedom_count_ = original.dof();
  }

  HXL3_d_node* source() override { return &original_; }
  HXL3_dimension_data* dimension_data() const override { return original_.dimension_data(); }

 private:
  HXL3_d_node& original_;
};
