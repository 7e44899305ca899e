#pragma once

#include "foundation/heap.h"
#include "nodes/dimensions/d_node.h"

// A distance that isn't imposed, but made as small as the constraints allow: it ties dragged geometry to
// where it is dragged. It is the manager's own, so its status and its priority are never heard of outside.
class HXL3_minimum_d_node : public HXL3_d_node {
 public:
  HXL3_minimum_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
                      HXL3_node_list& list)
      : HXL3_d_node(std::move(internal), g1, g2, list) {}
  HXL3_minimum_d_node(HXL3_minimum_d_node& source, HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list)
      : HXL3_d_node(source, g1, g2, list), priority(source.priority) {}
  void destroy() override;

  bool is_minimum() const override { return true; }
  bool joins_two_sets() const;
  // Enters the node in the rigid sets that hold its ends now, or in those that they were added to. True for
  // two sets.
  bool attach_to_sets(bool outer = false);
  void to_minimum_lists();  // both halves, see HXL3_h_state

  HXL3_min_d_status min_status() const { return min_status_.current; }
  // Also that of the minimum dimensions that imply this one.
  void set_min_status(HXL3_min_d_status status);

  void reset() override;
  bool update_from_application() override { return false; }
  void undo_to_previous() override { min_status_.swap(HXL3_UNDO_TO_PREVIOUS); }
  void save_as_previous() override { min_status_.save_as_previous(); }
  void update_internal_status() override;

  double priority = 0.0;  // among those that join rigid sets

 private:
  HXL3_status_history<HXL3_min_d_status> min_status_;
};

// A rigid set that minimum dimensions lead to.
struct HXL3_prioritised_set {
  HXL3_set_g_node* set = nullptr;
  double priority = 0.0;
};
struct HXL3_compare_priority {
  int operator()(const HXL3_prioritised_set& a, const HXL3_prioritised_set& b) const {
    return int{a.priority < b.priority} - int{a.priority > b.priority};
  }
};
// Hands out the sets with the highest priority first.
using HXL3_minimum_priority_heap = HXL3_heap<HXL3_prioritised_set, HXL3_compare_priority>;
