#pragma once

#include "foundation/undoable.h"
#include "nodes/basic_g_node.h"
#include "nodes/cf_node.h"

class HXL3_d_node;
class HXL3_e_node;
class HXL3_r_node;
class HXL3_v_node;

// The value of a variable: its value before the evaluation, and the change by the evaluation.
class HXL3_variable_value {
 public:
  HXL3_variable_value(void* application_pointer, bool starts_from_application)
      : application_pointer_(application_pointer), starts_from_application_(starts_from_application) {}

  double value() const { return base_ + change.current(); }
  void set_value(double x) { change.add(x - value()); }
  void set_base(double x);  // a free variable takes the application's value instead
  void output();            // reports a changed value to the application
  void* application_pointer() const { return application_pointer_; }

  HXL3_undoable_real change;

 private:
  void* application_pointer_;  // null for an internal variable
  double base_ = 0.0;
  bool starts_from_application_;
};

// An unknown number: the value of a constraint, a variable of equations, or both. It is solved for like the
// position of a geometry.
class HXL3_variable_g_node : public HXL3_basic_g_node {
 public:
  // With `main_node`, the variable drives the value of this constraint. Otherwise it is a free variable of
  // equations.
  HXL3_variable_g_node(void* application_pointer, HXL3_g_node_list& list, HXL3_v_node* main_node = nullptr);
  void destroy() override;

  // --- What it is ---

  bool is_auxiliary() const override { return !application_pointer(); }
  void* application_pointer() const { return value_.application_pointer(); }
  // The constraint that it was created for, or null; the same as a dimension or as a radius.
  HXL3_v_node* main_node() const { return main_link_ ? &main_link_->partner : nullptr; }
  HXL3_d_node* main_dimension() const;
  HXL3_r_node* main_radius() const;
  bool is_angle() const;   // the value of an angle
  bool is_length() const;  // the value of a distance or radius

  // --- Its value ---

  double value() const { return value_.value(); }
  void set_value(double x);  // also sets the target value of the driven constraints
  void set_value_for_equations(double x) { value_.set_value(x); }  // without the driven constraints
  // The present measured value of its constraint. An angle about an axis keeps its number of whole turns.
  bool measured_value(double& x) const;

  // --- An evaluation: start, results, undo ---

  void reset() override;
  void start_from_here() { value_.change.reset(); }  // an undo returns to this value
  void start_step() override;
  void report_status(HXL3_undo_mode since) override;
  void output_to_application() override;
  void undo_to_initial() override;
  void undo_to_previous() override;
  void save_as_previous() override;

  int free_dof() const override { return 1; }

  // Lists its equations for the application (caller_arrays.h). Returns their number.
  int linked_equations(int room, HXL3_e_node** nodes, void** pointers) const;

  HXL3_typed_list<HXL3_cf_node, HXL3_variable_g_node> links{this};
  bool is_determined = false;  // by equations alone, independently of the geometry

 private:
  void read_start_value();

  HXL3_variable_value value_;
  HXL3_cf_node* main_link_ = nullptr;
};

inline HXL3_variable_g_node* HXL3_basic_g_node::as_variable_g_node() {
  return type == HXL3_g_node_type::variable ? static_cast<HXL3_variable_g_node*>(this) : nullptr;
}
