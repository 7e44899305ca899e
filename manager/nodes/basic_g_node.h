#pragma once

#include <cstdint>

#include "foundation/node.h"
#include "nodes/solve_state.h"
#include "values/g_node_type.h"

class HXL3_g_node;
class HXL3_set_g_node;
class HXL3_spline_g_node;
class HXL3_subdiagram_geometry_entry;
struct HXL3_transform_3d;
class HXL3_variable_g_node;

// Lists of nodes that are solved for: geometry, rigid sets and variables.
using HXL3_g_node_list = HXL3_typed_list<class HXL3_basic_g_node, struct HXL3_node_lists>;

// Base of all nodes that are solved for. The as_… functions return the node as its derived class, or null.
class HXL3_basic_g_node : public HXL3_queried_node {
 public:
  explicit HXL3_basic_g_node(HXL3_g_node_list* list);
  ~HXL3_basic_g_node() override;

  // --- What it is ---

  // Defined with these classes.
  inline HXL3_g_node* as_any_g_node();
  inline HXL3_g_node* as_g_node();  // geometry, but no rigid set
  inline HXL3_spline_g_node* as_spline_g_node();
  inline HXL3_set_g_node* as_set_g_node();
  inline HXL3_variable_g_node* as_variable_g_node();
  bool is_spline_g_node() const { return type == HXL3_g_node_type::spline_curve; }
  virtual bool is_auxiliary() const { return false; }  // made by the manager for itself

  std::uint32_t type_bit() const { return HXL3_kind_bit(type); }
  bool has_type(std::uint32_t kinds) const { return (type_bit() & kinds) != 0; }

  // --- An evaluation: start, results, undo (driver/) ---

  virtual void reset();  // to the state at the start of an evaluation
  virtual void start_step() {}
  void update_dependants();  // reads the application's data again, if they have changed
  virtual void accept_status() { status.accept(); }
  virtual void swap_status(HXL3_undo_mode which) { status.swap(which); }
  virtual void report_status(HXL3_undo_mode) {}  // if the status has changed since then
  virtual void output_to_application() {}
  virtual void undo_to_initial() {}
  virtual void undo_to_previous() { status.swap(HXL3_UNDO_TO_PREVIOUS); }
  virtual void save_as_previous() { status.save_as_previous(); }
  virtual void erase_auxiliary();  // destroys nodes that were made for the last evaluation

  virtual int free_dof() const { return 0; }  // degrees of freedom; 0 while it is fixed

  // --- State ---

  virtual bool is_fixed() const { return is_itself_fixed; }  // itself, or its rigid set
  bool is_placed() const { return solve_state >= HXL3_solve_state::placed; }

  HXL3_g_node_type type = HXL3_g_node_type::none;  // the solving kind: never ellipse, torus or cone
  HXL3_solve_state solve_state = HXL3_solve_state::unsolved;
  bool is_itself_fixed = false;
  std::int32_t number = 0;      // in order of creation, from 1; 0 outside a model
  std::int32_t plan_index = 0;  // of its step in the construction plan (order/construction_plan.h)
  std::int32_t tag = 0;         // its number in the last HXL3_body_graph, implied_motions or moving_points
  HXL3_status_history<HXL3_g_node_status> status;
  HXL3_subdiagram_geometry_entry* geometry_entry = nullptr;  // while it is part of a subdiagram
};
