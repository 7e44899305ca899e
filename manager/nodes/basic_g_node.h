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

// What is placed, one after the other: geometry, rigid sets, variables.
using HXL3_g_node_list = HXL3_typed_list<class HXL3_basic_g_node, struct HXL3_node_lists>;

// Whatever the solver can place. The kinds answer the as_… views of what they are.
class HXL3_basic_g_node : public HXL3_queried_node {
 public:
  explicit HXL3_basic_g_node(HXL3_g_node_list* list);
  ~HXL3_basic_g_node() override;

  // --- What it is ---

  virtual HXL3_g_node* as_g_node() { return nullptr; }  // ordinary geometry, not a set
  virtual HXL3_g_node* as_any_g_node() { return nullptr; }
  virtual HXL3_spline_g_node* as_spline_g_node() { return nullptr; }
  virtual HXL3_variable_g_node* as_variable_g_node() { return nullptr; }
  virtual HXL3_set_g_node* as_set_g_node() { return nullptr; }
  bool is_spline_g_node() { return as_spline_g_node() != nullptr; }
  virtual bool is_auxiliary() const { return false; }  // made by the manager for itself

  std::uint32_t type_bit() const { return HXL3_kind_bit(type); }
  bool has_type(std::uint32_t kinds) const { return (type_bit() & kinds) != 0; }

  // --- An evaluation: start, results, undo (driver/) ---

  virtual void reset();  // to the start of an evaluation, with the present status as history
  virtual void start_step() {}
  void update_dependants();  // re-reads what the application says, if that is news
  virtual void accept_status() { status.accept(); }
  virtual void swap_status(HXL3_undo_mode which) { status.swap(which); }
  virtual void report_status(HXL3_undo_mode) {}  // what changed since then
  virtual void output_to_application() {}
  virtual void undo_to_initial() {}
  virtual void undo_to_previous() { status.swap(HXL3_UNDO_TO_PREVIOUS); }
  virtual void save_as_previous() { status.save_as_previous(); }
  virtual void erase_auxiliary();  // destroys what the manager made for the last evaluation

  virtual int free_dof() const { return 0; }  // none while it is fixed

  // --- State ---

  virtual bool is_fixed() const { return is_itself_fixed; }  // or with its set
  bool is_placed() const { return solve_state >= HXL3_solve_state::placed; }

  HXL3_g_node_type type = HXL3_g_node_type::none;  // as it is solved: never ellipse, torus or cone
  HXL3_solve_state solve_state = HXL3_solve_state::unsolved;
  bool is_itself_fixed = false;
  std::int32_t number = 0;      // in order of creation, from 1; 0 outside a model
  std::int32_t plan_index = 0;  // in the construction plan (order/construction_plan.h)
  std::int32_t tag = 0;         // the number of its body, while these are joined (decompose/body_graph.h)
  HXL3_status_history<HXL3_g_node_status> status;
  HXL3_subdiagram_geometry_entry* geometry_entry = nullptr;  // while the node is solved numerically
};
