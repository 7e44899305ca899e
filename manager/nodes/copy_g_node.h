#pragma once

#include "nodes/g_node.h"

// Stands in a system of its own for a geometry of another one.
class HXL3_copy_g_node : public HXL3_g_node {
 public:
  HXL3_copy_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
      : HXL3_g_node(source.application_pointer(), &list, source.geometry->declared_kind()), source_(source) {}

  HXL3_g_node* copy_source() override { return &source_; }
  HXL3_basic_g_node* as_basic_g_node() override { return source_.as_basic_g_node(); }
  bool is_auxiliary() const override { return true; }

 private:
  HXL3_g_node& source_;
};
