#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/node.h"
#include "nodes/dimensions/d_node.h"
#include "values/help_point.h"

// Where one end of a distance meets a curve or surface, seen as the parameters of that place: one on a curve
// or sweep, two on a surface. They can be fixed, or tied to those of another parameter node on the same
// geometry.
class HXL3_p_node : public HXL3_node {
 public:
  // Made by HXL3_g_node::add_p_node. With a start the end is kept there; that is for nodes of the manager's
  // own.
  HXL3_p_node(HXL3_g_node& g_node, HXL3_h_node& half, void* application_pointer, bool internal,
              const HXL3_help_point* start);
  void destroy() override;

  HXL3_g_node& g_node() const { return *list_owner<HXL3_g_node>(); }
  // At the other end of its dimension.
  HXL3_g_node& other_g_node() const { return *h_node_->partner()->owner(); }
  HXL3_d_node* d_node() const { return h_node_ ? &h_node_->d_node() : nullptr; }  // null once that is gone
  void clear_h_node(const HXL3_h_node& half);  // forgets a half that is about to end
  void* application_pointer() const { return application_pointer_; }
  bool is_internal() const;  // made by the manager, so the application never hears of it
  int n_parameters() const;

  // --- Fixed or free ---

  bool is_fixed() const { return is_fixed_; }
  void toggle_fixed();
  void hold_parameter();      // has the solver keep a fixed parameter during the coming evaluation
  void release_parameter();   // after it; ends an internal node
  void reapply_help_point();  // puts the place back to the start that the node was made with, if any
  double parameter_value(int index) const;  // 0: t or u, 1: v
  // The dimension by which the solver keeps this parameter; null while it is free.
  HXL3_d_node* parameter_dimension(int index) const {
    return parameter_links_[index] ? &parameter_links_[index]->d_node() : nullptr;
  }

  // --- Status ---

  HXL3_g_node_status status() const { return status_; }
  void update_status(bool can_slide);  // where the dimension holds
  void swap_status() { std::swap(status_, previous_status_); }
  void report_status() const;

  std::vector<HXL3_d_node*> ties;  // the dimensions that make it equal to others, oldest first

  // For the caller, as far as there is room: its dimension, and those that tie it to others. Answers how many
  // there are.
  int dimensions(int room, HXL3_d_node** nodes, void** pointers) const;

 private:
  void make_parameter_d_node(int index);

  HXL3_h_node* h_node_;  // of the dimension
  std::array<HXL3_h_node*, 2> parameter_links_{};
  void* const application_pointer_;
  std::optional<HXL3_help_point> start_;
  const bool is_internal_;
  bool is_fixed_ = false;
  HXL3_g_node_status status_ = HXL3_G_UNKNOWN;
  HXL3_g_node_status previous_status_ = HXL3_G_UNKNOWN;
};
