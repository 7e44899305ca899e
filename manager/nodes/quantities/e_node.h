#pragma once

#include <vector>

#include "nodes/v_node.h"

// An equation between variables: either the sum of its terms and a constant is 0, or a residual that the
// application computes. It determines one variable from the others, or is part of a system of equations.
class HXL3_e_node : public HXL3_v_node {
 public:
  HXL3_e_node(void* application_pointer, HXL3_node_list& list);                   // of any kind
  HXL3_e_node(void* application_pointer, HXL3_node_list& list, double constant);  // linear
  void destroy() override;

  // --- What it is ---

  HXL3_e_node* as_e_node() override { return this; }
  void* application_pointer() const override { return application_pointer_; }
  bool is_linear_type() const { return type_ == HXL3_LINEAR_EQUATION; }
  bool is_non_linear_type() const { return type_ == HXL3_NON_LINEAR_EQUATION; }
  bool is_angular() const;  // linear, with only angles as variables
  double constant() const { return constant_; }
  bool has_given_constant() const { return has_given_constant_; }

  // --- Its terms, in the order in which they were added ---

  const std::vector<HXL3_cf_node*>& links() const { return links_; }
  HXL3_cf_node* link_to(const HXL3_variable_g_node& variable) const;
  bool unlink_variable(HXL3_cf_node* link) override;
  // for the application (caller_arrays.h)
  int variables(int room, HXL3_variable_g_node** nodes, void** pointers) const;

  // --- Residual and derivatives at the present values of the variables ---

  bool residual(double& value) const;
  bool derivative(HXL3_cf_node& link, double& value) const;
  bool is_satisfied() const override;
  // Solves the equation for the variable of this link, with the present values of the other variables.
  bool value_for(HXL3_cf_node* link, double& value) const;
  bool measure(double&) const override { return false; }

  // --- An evaluation ---

  bool query_application() override;
  void report_status(HXL3_undo_mode since) override;

 private:
  friend HXL3_cf_node;  // adds itself
  void add_link(HXL3_cf_node& link);

  void* const application_pointer_;
  const HXL3_e_type type_ = HXL3_LINEAR_EQUATION;
  const bool has_given_constant_ = false;
  double constant_ = 0.0;
  std::vector<HXL3_cf_node*> links_;
};
