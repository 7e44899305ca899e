/*
 * Declares the node that takes part in resolution and placement on behalf of a rigid set, and owns
 * the subdiagram for it.
 */
#pragma once

#include <memory>

#include "nodes/geometry_node_kinds.h"

class HXL3_set_subdiagram;

// Stands for a rigid set that is placed by numerical iteration.
class HXL3_numerical_set_g_node : public HXL3_marker_g_node {
 public:
  HXL3_numerical_set_g_node(HXL3_set_g_node& set, HXL3_g_node_list& list);
  // Has to be defined where HXL3_set_subdiagram is complete, as the unique_ptr deletes it there.
  ~HXL3_numerical_set_g_node() override;

  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown, HXL3_node_list* dimensions,
                   int& freedoms) override;
  HXL3_placement compute_position(bool real_pass, bool propagate) override;
  void mark_not_changed(bool real_pass) override;
  void settle_failure() override;
  void hold_dimensions() override;
  void release_dimensions() override;

 private:
  std::unique_ptr<HXL3_set_subdiagram> subdiagram_;
};
