#pragma once

#include <memory>
#include <vector>

#include "foundation/transform_3d.h"
#include "model/geometry.h"
#include "nodes/basic_g_node.h"
#include "nodes/h_node.h"

class HXL3_hr_node;
class HXL3_p_node;
class HXL3_r_node;
class HXL3_si_node;

// The motion that HXL3_move_and_evaluate applies to a geometry before the evaluation.
struct HXL3_move_record {
  HXL3_transform_3d transform;
  double radius_change = 0.0;
};

// A vertex of the constraint graph: a geometry of the model. It owns the geometry object and knows its
// constraints, its rigid set, and the results of the last evaluation. Rigid sets and splines are derived from
// it.
class HXL3_g_node : public HXL3_basic_g_node {
 public:
  using h_node_list = HXL3_typed_list<HXL3_h_node, HXL3_g_node>;

  // For a geometry of the application.
  HXL3_g_node(void* application_pointer, HXL3_g_node_list* list, HXL3_g_node_type type);
  // For an internal geometry, which the application doesn't know.
  HXL3_g_node(HXL3_g_node_list* list, std::unique_ptr<HXL3_geometry> made);
  ~HXL3_g_node() override;
  void destroy() override;  // with all constraints on the node

  // --- What it is ---

  bool is_auxiliary() const override { return !application_pointer() || geometry->is_copy(); }
  // Destroyed after the evaluation. The internal control points of a flexible spline stay.
  bool is_temporary() const { return is_auxiliary() && point_of_splines.empty(); }
  void* application_pointer() const { return geometry->app_pointer(); }
  // A weak reference to the node, for constraints that aren't in its lists: an angle refers to its axis in
  // this way. It outlives the node, and is null then.
  std::shared_ptr<HXL3_g_node* const> reference();
  bool is_referred_to() const { return reference_.use_count() > 1; }

  // --- An evaluation: start, results, undo (driver/) ---

  void reset() override;
  void start_step() override;
  bool query_application() override;
  void accept_status() override;
  void swap_status(HXL3_undo_mode which) override;
  void report_status(HXL3_undo_mode since) override;
  void output_to_application() override;
  void undo_to_initial() override;
  void undo_to_previous() override;
  void save_as_previous() override;
  void erase_auxiliary() override;
  virtual void rebuild_geometry();  // updates a shape that depends on other geometry

  // --- Fixed or free ---

  bool is_fixed() const final;
  void toggle_fixed();
  virtual void after_fix_change();  // reports the status, and updates the constraints
  int free_dof() const override { return is_itself_fixed ? 0 : geometry->n_dof(); }
  bool radius_free();
  // no constraint specifies it
  bool may_have_any_radius() { return radius_free() && radius_entries.is_empty(); }

  // --- Rigid sets ---

  HXL3_set_g_node* rigid_set() const { return containing_set; }
  HXL3_g_node* set_or_self();
  bool same_rigid_set(const HXL3_g_node& other) const;
  bool is_rigid_with(const HXL3_g_node& other) const;  // both are fixed, or in the same rigid set

  // --- Its constraints ---

  bool is_first_of_dependence() const;
  bool can_bend();  // its shape depends on other geometry, or on its own points

  // --- Parameters and radii ---

  int n_parameters() const { return geometry->n_parameters(); }
  HXL3_p_node* find_p_node(const HXL3_d_node& dimension);  // of the dimension's help point on this geometry
  // Returns the existing parameter node, or a new one. Null if the dimension has no parameters on this
  // geometry.
  HXL3_p_node* add_p_node(HXL3_d_node& dimension, void* application_pointer);
  HXL3_p_node* add_internal_p_node(HXL3_d_node& dimension, const HXL3_help_point* start = nullptr);

  // --- Lists for the application (caller_arrays.h); return the number of nodes ---

  virtual int list_connected(int room, HXL3_g_node** nodes, void** pointers);
  int list_p_nodes(int room, HXL3_p_node** nodes, void** pointers);
  int list_radius_nodes(int room, HXL3_r_node** nodes, void** pointers);

  // Updates a shape that depends on other geometry during the evaluation, and optionally reads the data of
  // its dimensions again.
  void rebuild_shape(bool with_dimensions);

  // --- Moving ---

  virtual HXL3_vec_3d centroid() const { return geometry->position(); }  // centre for rotations
  // The part of a translation that maps the geometry onto itself: along a line, or within a plane.
  HXL3_vec_3d invariant_part(const HXL3_vec_3d& shift, const HXL3_dir_3d& own_direction);
  void apply_motion(const HXL3_transform_3d& motion, double radius_change);
  void apply_move_record();  // applies the motion of HXL3_move_and_evaluate
  void apply_asked_radius();

  // Frequently read members come first.
  HXL3_status_history<HXL3_g_node_status> under_status;
  bool was_moved_by_application = false;  // since the last evaluation
  std::int32_t step_when_fixed = 0;       // the last evaluation step before it was fixed
  std::unique_ptr<HXL3_geometry> geometry;
  HXL3_set_g_node* containing_set = nullptr;
  HXL3_si_node* set_entry = nullptr;                                // in the member list of the rigid set
  h_node_list h_nodes{this};                                        // the half-edges of its constraints
  HXL3_typed_list<HXL3_hr_node, HXL3_g_node> radius_entries{this};  // the radius nodes on this geometry
  HXL3_typed_list<HXL3_p_node, HXL3_g_node> p_nodes{this};
  // symmetries in this plane, and equal parameters that involve this node; oldest first
  std::vector<HXL3_d_node*> symmetries;

  h_node_list set_aside_h_nodes{this};                // half-edges of constraints that are set aside
  std::vector<HXL3_spline_g_node*> point_of_splines;  // the splines that run through this point
  std::shared_ptr<HXL3_move_record> move_record;

 private:
  HXL3_p_node* make_p_node(HXL3_d_node& dimension, void* application_pointer, bool internal,
                           const HXL3_help_point* start);

  std::shared_ptr<HXL3_g_node*> reference_;  // created on demand
};

inline HXL3_g_node* HXL3_basic_g_node::as_any_g_node() {
  return type < HXL3_g_node_type::variable ? static_cast<HXL3_g_node*>(this) : nullptr;
}
inline HXL3_g_node* HXL3_basic_g_node::as_g_node() {
  return type < HXL3_g_node_type::set ? static_cast<HXL3_g_node*>(this) : nullptr;
}

// Lists the dimensions on a geometry.
int HXL3_list_nodes_of_kind(HXL3_g_node& node, int room, HXL3_d_node** nodes, void** pointers);
