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

// Where the application asked a geometry to be moved before the evaluation.
struct HXL3_move_record {
  HXL3_transform_3d transform;
  double radius_change = 0.0;
};

// A geometry of a model. It holds the geometry object, the halves of its constraints, its place in a rigid
// set, and what solving has found out about it. Rigid sets and splines derive from it.
class HXL3_g_node : public HXL3_basic_g_node {
 public:
  using h_node_list = HXL3_typed_list<HXL3_h_node, HXL3_g_node>;

  // For a geometry of the application.
  HXL3_g_node(void* application_pointer, HXL3_g_node_list* list, HXL3_g_node_type type);
  // For one that the manager makes up.
  HXL3_g_node(HXL3_g_node_list* list, std::unique_ptr<HXL3_geometry> made);
  ~HXL3_g_node() override;
  void destroy() override;  // with everything that hangs on the node

  // --- What it is ---

  HXL3_g_node* as_g_node() override { return this; }
  HXL3_g_node* as_any_g_node() override { return this; }
  bool is_auxiliary() const override { return !application_pointer() || geometry->is_copy(); }
  // Made for one evaluation. The points by which a flexible spline can bend stay with it.
  bool is_temporary() const { return is_auxiliary() && point_of_splines.empty(); }
  void* application_pointer() const { return geometry->app_pointer(); }
  // For constraints that use the node but don't hang on it, as an angle uses its axis. It outlives the node,
  // and then leads to none.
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
  virtual void rebuild_geometry();  // has the application shape it anew, as other geometry has moved

  // --- Fixed or free ---

  bool is_fixed() const final;
  void toggle_fixed();
  virtual void after_fix_change();  // reports it, and updates the constraints
  int free_dof() const override { return is_itself_fixed ? 0 : geometry->n_dof(); }
  bool radius_free();
  bool may_have_any_radius() { return radius_free() && radius_entries.is_empty(); }  // nothing asks for one

  // --- Rigid sets ---

  HXL3_set_g_node* rigid_set() const { return containing_set; }
  HXL3_g_node* set_or_self();
  bool same_rigid_set(const HXL3_g_node& other) const;
  bool is_rigid_with(const HXL3_g_node& other) const;  // since both are fixed, or in one rigid set

  // --- Its constraints ---

  bool is_first_of_dependence() const;
  bool can_bend();  // others shape it, or its own points do

  // --- Parameters and radii ---

  int n_parameters() const { return geometry->n_parameters(); }
  HXL3_p_node* find_p_node(const HXL3_d_node& dimension);  // where the dimension meets this geometry
  // The existing one, or a new one if the dimension ends at a place of this curve or surface; null otherwise.
  HXL3_p_node* add_p_node(HXL3_d_node& dimension, void* application_pointer);
  HXL3_p_node* add_internal_p_node(HXL3_d_node& dimension, const HXL3_help_point* start = nullptr);

  // --- For the caller (caller_arrays.h); answers how many there are ---

  virtual int list_connected(int room, HXL3_g_node** nodes, void** pointers);
  int list_p_nodes(int room, HXL3_p_node** nodes, void** pointers);
  int list_radius_nodes(int room, HXL3_r_node** nodes, void** pointers);

  // Has a shape that follows other geometry made anew, while that is being placed.
  void rebuild_shape(bool with_dimensions);

  // --- Moving ---

  virtual HXL3_vec_3d centroid() const { return geometry->position(); }  // where it turns without going away
  // The part of a shift that changes nothing: along a line that runs so, or within such a plane.
  HXL3_vec_3d invariant_part(const HXL3_vec_3d& shift, const HXL3_dir_3d& own_direction);
  void apply_motion(const HXL3_transform_3d& motion, double radius_change);
  void apply_move_record();  // puts it where the application has asked for

  // What is asked for most often stands together.
  HXL3_status_history<HXL3_g_node_status> under_status;
  bool was_moved_by_application = false;  // by the application, since the last evaluation
  std::unique_ptr<HXL3_geometry> geometry;
  HXL3_set_g_node* containing_set = nullptr;
  HXL3_si_node* set_entry = nullptr;                                // in the list of that
  h_node_list h_nodes{this};                                        // the halves of its constraints
  HXL3_typed_list<HXL3_hr_node, HXL3_g_node> radius_entries{this};  // the radius nodes on this geometry
  HXL3_typed_list<HXL3_p_node, HXL3_g_node> p_nodes{this};
  std::vector<HXL3_d_node*> symmetries;  // that this plane mirrors, oldest first

  h_node_list set_aside_h_nodes{this};                // the halves of constraints that don't count for now
  std::vector<HXL3_spline_g_node*> point_of_splines;  // the splines that run through this point
  std::shared_ptr<HXL3_move_record> move_record;

 private:
  HXL3_p_node* make_p_node(HXL3_d_node& dimension, void* application_pointer, bool internal,
                           const HXL3_help_point* start);

  std::shared_ptr<HXL3_g_node*> reference_;  // made when it is first asked for
};

// The dimensions on a geometry, listed in the same way.
int HXL3_list_nodes_of_kind(HXL3_g_node& node, int room, HXL3_d_node** nodes, void** pointers);
