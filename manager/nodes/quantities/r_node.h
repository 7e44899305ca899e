#pragma once

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/v_node.h"

class HXL3_hes_node;

// The radius that a circle, cylinder or sphere shall have. It hangs in the geometry node by its entry, which
// retires when the radius has been dealt with.
class HXL3_r_node : public HXL3_v_node {
 public:
  HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list, void* application_pointer);
  void destroy() override;

  HXL3_r_node* as_r_node() override { return this; }

  // --- Its geometry ---

  HXL3_g_node& g_node() const { return radius_link_->owner(); }  // that carries the radius now
  HXL3_g_node& given_g_node() const { return radius_link_->given_g_node; }
  void restore_link();  // to the given node, after the stages have moved it
  bool is_open() const { return radius_link_->is_live(); }

  bool is_between_known() const override;
  HXL3_set_g_node* common_rigid_set() const override;
  bool ends_known() const override;
  bool is_set_aside() const override { return !is_open(); }
  void set_aside() override;
  void restore_set_aside() override;
  void mark_ends_used() override { radius_link_->retire(); }
  void mark_used_and_solved() override;
  void release_ends() override { radius_link_->activate(); }
  void requeue_ends(HXL3_g_node_list& list) override;
  void walk_ends(HXL3_all_connected_data& visitor) override;

  // --- Its value ---

  virtual bool required_value(double& value) const;
  bool measure(double& value, const HXL3_geometry* g1 = nullptr, const HXL3_geometry* g2 = nullptr,
               bool try_hard = false, double expected = 0.0, HXL3_help_point* help1 = nullptr,
               HXL3_help_point* help2 = nullptr) const override;
  HXL3_satisfaction check_radius() const;
  bool is_met() const override { return check_radius() != HXL3_satisfaction::violated; }
  bool is_met_as_given() const;  // also while it is set aside

  // --- Equal-radius groups (equal_radius.h) ---

  virtual HXL3_hes_node* group_link() const { return nullptr; }
  HXL3_equal_size* group_of_link() const;

  // --- An evaluation ---

  void reset() override;
  void mark_radius_solved();  // by the closed-form resolution
  virtual void on_solved() {}

 protected:
  // For a radius that the manager itself asks for.
  HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list, std::unique_ptr<HXL3_internal_dimension> internal);

 private:
  HXL3_satisfaction check_radius_of(const HXL3_g_node& node) const;

  HXL3_hr_node* radius_link_;
};
