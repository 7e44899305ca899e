#pragma once

#include "nodes/g_node.h"

// Stands in a system of its own for a geometry of another one, at the place that its source gives. Nothing of
// what solving found out there is known here.
class HXL3_copy_g_node : public HXL3_g_node {
 public:
  HXL3_copy_g_node(HXL3_g_node& source, HXL3_g_node_list& list)
      : HXL3_g_node(&list, *source.geometry), source_(source) {
    geometry->update_cache();
    geometry->reset();
    geometry->relations() = {};
    geometry->set_geometry_mark(0);
    geometry->clear_tags();
  }

  HXL3_g_node* copy_source() override { return &source_; }
  HXL3_basic_g_node* as_basic_g_node() override { return source_.as_basic_g_node(); }
  bool is_auxiliary() const override { return true; }

 private:
  HXL3_g_node& source_;
};
