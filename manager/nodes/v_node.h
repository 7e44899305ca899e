#pragma once

#include <memory>

#include "foundation/node.h"
#include "model/dimension_data.h"
#include "nodes/basic_g_node.h"
#include "nodes/solve_state.h"

class HXL3_cf_node;
class HXL3_d_node;
class HXL3_e_node;
class HXL3_r_node;

// Base of all constraints: dimensions, radii and equations. It has the data of the constraint, the variable
// that may drive its value, and its status. The default implementations are for a constraint without ends.
class HXL3_v_node : public HXL3_queried_node {
 public:
  // --- What it is ---

  virtual HXL3_d_node* as_d_node() { return nullptr; }
  virtual HXL3_r_node* as_r_node() { return nullptr; }
  virtual HXL3_e_node* as_e_node() { return nullptr; }
  virtual HXL3_dimension_data* dimension_data() const { return data_.get(); }
  bool is_internal() const { return is_internal_; }  // created by the manager, and unknown to the application
  virtual bool is_angle_like() const { return false; }
  virtual bool is_planar_angle() const { return false; }
  virtual void* application_pointer() const;

  // --- An evaluation: start, results, undo (driver/) ---

  virtual void reset();
  virtual void start_step();
  void update_from_application();  // reads the application's data again, if they have changed
  bool query_application() override;
  virtual void refresh_between_known() {}
  virtual void report_status(HXL3_undo_mode since);
  virtual void output_help_points() {}
  virtual void move_help_points() {}
  virtual void undo_to_initial();
  virtual void undo_to_previous();
  virtual void save_as_previous() { reported.save_as_previous(); }
  void update_internal_status();  // after its ends have become known or unknown

  // --- Its ends ---

  virtual bool is_between_known() const { return false; }
  virtual HXL3_set_g_node* common_rigid_set() const { return nullptr; }  // which contains all ends

  // Evaluations ignore it: it is left out because of a conflict, or lies between known geometry.
  bool is_set_aside() const { return is_set_aside_; }
  virtual void set_aside() { is_set_aside_ = true; }
  virtual void restore_set_aside() { is_set_aside_ = false; }

  // --- Its value ---

  virtual bool measure(double& value) const = 0;  // with the present geometry
  virtual bool is_satisfied() const = 0;          // by the present geometry, including sides and orientation
  // A solved value, which overrides the application's one. An equation has none.
  double* value_holder() { return data_ ? &data_->value_holder() : nullptr; }
  void clear_value_holder();
  HXL3_variable_g_node* variable_node() const;
  virtual bool unlink_variable(HXL3_cf_node* link);

  // --- Status ---

  HXL3_cf_node* variable_link = nullptr;  // link to the variable that drives its value
  HXL3_status_history<HXL3_d_node_status> reported;
  bool between_known = false;  // its ends can't move relative to each other: evaluations ignore it
  bool has_new_value = false;  // the target value has changed, and the constraint hasn't been satisfied since
  const std::int32_t number;   // in order of creation

 private:
  bool is_set_aside_ = false;

 protected:
  HXL3_v_node(HXL3_node_list& list, bool is_internal);
  ~HXL3_v_node() override;

  bool is_internal_;
  mutable std::unique_ptr<HXL3_dimension_data> data_;  // also stores results of constant functions
};
