#pragma once

#include "foundation/undoable.h"
#include "nodes/basic_g_node.h"
#include "nodes/cf_node.h"

class HXL3_d_node;
class HXL3_e_node;
class HXL3_r_node;
class HXL3_v_node;

// The number that a variable stands for: what it was before, and what evaluations have added to it.
class HXL3_variable_value {
 public:
  HXL3_variable_value(void* application_pointer, bool starts_from_application)
      : application_pointer_(application_pointer), starts_from_application_(starts_from_application) {}

  double value() const { return base_ + change.current(); }
  void set_value(double x) { change.add(x - value()); }
  void set_base(double x);  // for a free variable the application knows better
  void output();            // tells the application when it has changed
  void* application_pointer() const { return application_pointer_; }

  HXL3_undoable_real change;

 private:
  void* application_pointer_;  // none for a variable of the manager's own
  double base_ = 0.0;
  bool starts_from_application_;
};

// A number that has to be solved for, and so it is placed like a geometry: the value of a
// constraint, a term of equations, or both.
class HXL3_variable_g_node : public HXL3_basic_g_node {
 public:
  // For the value of the given constraint, which then follows the variable; or else free, for equations to
  // use.
  HXL3_variable_g_node(void* application_pointer, HXL3_g_node_list& list, HXL3_v_node* main_node = nullptr);
  void destroy() override;

  // --- What it is ---

  HXL3_variable_g_node* as_variable_g_node() override { return this; }
  bool is_auxiliary() const override { return !application_pointer(); }
  void* application_pointer() const { return value_.application_pointer(); }
  // The constraint that it was made for, and the same if it is a dimension or a radius.
  HXL3_v_node* main_node() const { return main_link_ ? &main_link_->partner : nullptr; }
  HXL3_d_node* main_dimension() const;
  HXL3_r_node* main_radius() const;
  bool is_angle() const;   // the main node measures an angle
  bool is_length() const;  // the main node measures one

  // --- Its value ---

  double value() const { return value_.value(); }
  void set_value(double x);  // and that of the constraints that it drives
  void set_value_for_equations(double x) { value_.set_value(x); }  // what it drives doesn't hear of it
  // As its constraint has it now; an angle about an axis goes on from the turn that it was in.
  bool measured_value(double& x) const;

  // --- An evaluation: start, results, undo ---

  void reset() override;
  void start_from_here() { value_.change.reset(); }  // an undo comes back to this value
  void start_step() override;
  void report_status(HXL3_undo_mode since) override;
  void output_to_application() override;
  void undo_to_initial() override;
  void undo_to_previous() override;
  void save_as_previous() override;

  int free_dof() const override { return 1; }

  // For the caller, as far as there is room; answers how many there are.
  int linked_equations(int room, HXL3_e_node** nodes, void** pointers) const;

  HXL3_typed_list<HXL3_cf_node, HXL3_variable_g_node> links{this};
  bool is_determined = false;  // by equations alone: whatever moves, it stays

 private:
  void read_start_value();

  HXL3_variable_value value_;
  HXL3_cf_node* main_link_ = nullptr;
};
