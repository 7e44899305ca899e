#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/node.h"
#include "nodes/dimensions/d_node.h"
#include "values/help_point.h"

// The parameters of a dimension's help point on a curve or surface: one on a curve or sweep, two on a
// surface. They can be fixed, or equal to those of another parameter node on the same geometry.
class HXL3_p_node : public HXL3_node {
 public:
  // Created by HXL3_g_node::add_p_node. Only internal nodes have a start: the help point is kept there.
  HXL3_p_node(HXL3_g_node& g_node, HXL3_h_node& half_edge, void* application_pointer, bool internal,
              const HXL3_help_point* start);
  void destroy() override;

  HXL3_g_node& g_node() const { return *list_owner<HXL3_g_node>(); }
  // The geometry at the other end of the dimension.
  HXL3_g_node& other_g_node() const { return *h_node_->partner()->owner(); }
  // null after the dimension is destroyed
  HXL3_d_node* d_node() const { return h_node_ ? &h_node_->d_node() : nullptr; }
  void clear_h_node(const HXL3_h_node& half_edge);  // called before the half-edge is destroyed
  void* application_pointer() const { return application_pointer_; }
  bool is_internal() const;  // created by the manager, and unknown to the application
  int n_parameters() const;

  // --- Fixed or free ---

  bool is_fixed() const { return is_fixed_; }
  void toggle_fixed();
  void hold_parameter();                    // fixes the parameters for the coming evaluation
  void release_parameter();                 // after the evaluation; destroys an internal node
  void reapply_help_point();                // returns the help point to the start, if there is one
  double parameter_value(int index) const;  // 0: t or u; 1: v
  // The internal dimension that fixes this parameter, or null.
  HXL3_d_node* parameter_dimension(int index) const {
    return parameter_links_[index] ? &parameter_links_[index]->d_node() : nullptr;
  }

  // --- Status ---

  HXL3_g_node_status status() const { return status_; }
  void update_status(bool can_slide);  // from that of the dimension
  void swap_status() { std::swap(status_, previous_status_); }
  void report_status() const;

  std::vector<HXL3_d_node*> ties;  // dimensions that make it equal to other parameter nodes, oldest first

  // Lists its dimension and its ties for the application (caller_arrays.h). Returns the number of dimensions.
  int dimensions(int room, HXL3_d_node** nodes, void** pointers) const;

 private:
  void make_parameter_d_node(int index);

  HXL3_h_node* h_node_;  // half-edge of the dimension
  std::array<HXL3_h_node*, 2> parameter_links_{};
  void* const application_pointer_;
  std::optional<HXL3_help_point> start_;
  const bool is_internal_;
  bool is_fixed_ = false;
  HXL3_g_node_status status_ = HXL3_G_UNKNOWN;
  HXL3_g_node_status previous_status_ = HXL3_G_UNKNOWN;
};
