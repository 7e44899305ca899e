#pragma once

#include <memory>
#include <vector>

#include "foundation/node_walk.h"
#include "foundation/transform_3d.h"
#include "model/geometry.h"
#include "nodes/basic_g_node.h"
#include "nodes/h_node.h"
#include "nodes/resolution_code.h"
#include "values/freedom_status.h"

class HXL3_ai_node;
class HXL3_all_connected_data;
class HXL3_hr_node;
class HXL3_identity_class;
class HXL3_p_node;
class HXL3_parallel_class;
class HXL3_r_node;
class HXL3_same_centre_class;
class HXL3_si_node;
class HXL3_split_vertex;
class HXL3_star_node;
class HXL3_symmetry_star;

// Where the application asked a geometry to be moved before the evaluation; copies of the geometry share it.
struct HXL3_move_record {
  HXL3_transform_3d transform;
  double radius_change = 0.0;
};

// The record of a node's membership in a relation class (relation_classes.h).
template <typename Class>
class HXL3_relation_node;
using HXL3_identity_node = HXL3_relation_node<HXL3_identity_class>;
using HXL3_same_centre_node = HXL3_relation_node<HXL3_same_centre_class>;
using HXL3_parallel_node = HXL3_relation_node<HXL3_parallel_class>;

// A node's memberships in the relation classes, either of the whole system or of its rigid set.
struct HXL3_relation_links {
  HXL3_identity_node* identity = nullptr;
  HXL3_same_centre_node* same_centre = nullptr;
  HXL3_parallel_node* parallel = nullptr;
};

// A geometry in the constraint graph. It holds the geometry object, the halves of its constraints, its place
// in rigid sets and relation classes, and what solving has found out about it.
//
// Rigid sets, spline nodes and the copies that the stages make for themselves derive from it, some of them
// through a virtual base: go from here to a kind by the as_… views, never by a cast.
class HXL3_g_node : public HXL3_basic_g_node {
 public:
  using h_node_list = HXL3_typed_list<HXL3_h_node, HXL3_g_node>;

  // For a geometry of the application; without one the node only stands in the graph.
  HXL3_g_node(void* application_pointer, HXL3_g_node_list* list, HXL3_g_node_type type);
  // For one that the manager makes up, which lives as long as the node.
  HXL3_g_node(std::unique_ptr<HXL3_internal_geometry> made_up, HXL3_g_node_list* list);
  // A second node for the same geometry, which moves on its own.
  HXL3_g_node(HXL3_g_node_list* list, HXL3_geometry& original);
  HXL3_g_node(HXL3_g_node_list* list, std::unique_ptr<HXL3_geometry> made);
  ~HXL3_g_node() override;
  void destroy() override;  // with everything that hangs on the node

  // --- What it is ---

  HXL3_g_node* as_g_node() override { return this; }
  HXL3_g_node* as_any_g_node() override { return this; }
  virtual HXL3_star_node* as_star_node() { return nullptr; }
  virtual HXL3_symmetry_star* as_symmetry_star() { return nullptr; }
  bool is_auxiliary() const override { return has_copy_geometry() || geometry->is_copy(); }
  bool has_copy_geometry() const;  // made up by the manager, or none as the hub of a star
  // Made for one evaluation. The points by which a flexible spline can bend stay with it.
  bool is_temporary() const { return is_auxiliary() && point_of_splines.empty(); }
  virtual bool is_marker() const { return false; }
  virtual bool is_numerical() const { return false; }
  virtual bool is_angular() const { return false; }
  virtual bool is_radial() const { return false; }
  virtual bool is_alias() const { return false; }
  // What a copy was made from that only keeps the direction, one that has a radius of its own, and one that
  // shares centre and radius.
  virtual HXL3_g_node* angular_source() { return nullptr; }
  virtual HXL3_g_node* radial_source() { return nullptr; }
  virtual HXL3_g_node* alias_source() { return nullptr; }
  void* application_pointer() const { return geometry->app_pointer(); }
  // For constraints that use the node but don't hang on it, as an angle uses its axis. It outlives the node,
  // and then leads to none.
  std::shared_ptr<HXL3_g_node* const> reference();
  bool is_referred_to() const { return reference_.use_count() > 1; }

  // --- An evaluation: start, results, undo (driver/) ---

  void reset() override;
  void start_step() override;
  bool ask_application() override;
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

  HXL3_level level() const override;
  HXL3_level given_level() const override;
  virtual bool is_known() const { return level_not_0(); }
  void toggle_fixed();
  virtual void after_fix_change();  // reports it, and updates the constraints
  void release_fixed();             // after an evaluation that has held it
  int free_dof() const override { return freedoms > 0 ? freedoms : 0; }
  bool radius_free();

  // --- Rigid sets (graph/decompose/) ---

  HXL3_set_g_node* home_set() const;   // the set that the node was added to
  HXL3_set_g_node* rigid_set() const;  // the set that holds its entry now
  bool is_in_rigid_set() const;        // and isn't loose there
  HXL3_g_node* set_or_self();
  bool same_rigid_set(const HXL3_g_node& other) const;
  bool is_rigid_with(const HXL3_g_node& other) const;  // since both are fixed, or in one rigid set
  bool is_set_representative() const;
  bool set_record_active() const;
  bool set_record_idle() const;
  bool constrained_or_active() const;

  // --- Relation classes (relation_classes.h) ---

  static bool same_centre(const HXL3_g_node& a, const HXL3_g_node& b);
  bool is_identical(const HXL3_g_node& other) const;
  bool is_parallel(const HXL3_g_node& other) const;
  bool is_perpendicular(const HXL3_g_node& other) const;
  bool same_radius_class(const HXL3_g_node& other) const;
  bool same_geometry_mark(const HXL3_g_node& other) const;
  bool compatible_types(const HXL3_g_node& other) const;  // could coincide
  HXL3_identity_class* identity_class_record() const;
  HXL3_same_centre_class* same_centre_class_record() const;
  HXL3_parallel_class* parallel_class_record() const;
  HXL3_identity_class* local_identity_class() const;
  HXL3_same_centre_class* local_same_centre_class() const;
  HXL3_parallel_class* local_parallel_class() const;
  // Unites the parallel classes, and makes the dimension that says so.
  HXL3_d_node& record_parallel(HXL3_g_node& other, HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED);
  void leave_relation_classes();

  // --- Its constraints ---

  HXL3_h_node* first_pending() const {
    return first_closed_ && first_closed_->state() == HXL3_h_state::pending ? first_closed_ : nullptr;
  }
  void insert_pending(HXL3_h_node& half);
  void insert_used(HXL3_h_node& half);
  void release_closed(const HXL3_h_node& half);  // before a pending or used half leaves its place
  HXL3_d_node* find_d_node_to(const HXL3_g_node& other) const;  // the first coincidence with the other
  HXL3_d_node* find_any_d_node_to(const HXL3_g_node& other) const;
  // With an alignment, only a dimension of that counts.
  HXL3_d_node* find_open_d_node_to(const HXL3_g_node& other, std::int32_t dimension_type,
                                   HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED) const;
  HXL3_d_node* find_concentric_to(const HXL3_g_node& other) const;
  bool has_dependence_from() const;  // a constraint depends on where it touches this geometry
  bool has_set_renormalised_dimension() const;
  bool is_first_of_dependence() const;
  bool split_candidate();
  void collect_contacts(HXL3_ptr_array<HXL3_g_node>& others, HXL3_ptr_array<HXL3_d_node>& contacts);

  // --- Beyond its own constraints (search/) ---

  void collect_identity_made(HXL3_ptr_array<HXL3_g_node>& group);  // what is made identical to it, and itself
  static bool same_centre_connected(HXL3_g_node& a, HXL3_g_node& b);
  static HXL3_g_node* common_identical_neighbour(HXL3_g_node& a, HXL3_g_node& b);
  // Also a dimension between geometry that is identical to the two.
  HXL3_d_node* find_dimension_to(std::int32_t dimension_type, const HXL3_g_node& other);
  // Whether their constraints leave two concentric geometries no choice but to have one radius. Makes them
  // coincident, when that follows too.
  static bool radius_equality_implied(HXL3_g_node& a, HXL3_g_node& b);
  // How the plane mirrors it onto itself: 1 keeps its sense, -1 turns it round; 0 not at all.
  int is_incident(const HXL3_g_node& plane);
  int is_direction_incident(const HXL3_g_node& plane) const;
  void make_self_symmetric(HXL3_g_node& plane, HXL3_typed_list<HXL3_d_node>& list);

  // --- Parameters and radii ---

  int n_parameters() const { return geometry->n_parameters(); }
  bool place_radius();              // as its radius node asks; false when there is no such radius
  bool radius_nodes_satisfiable();  // no more is asked of the radius than it can follow
  HXL3_p_node* find_p_node(const HXL3_d_node& dimension);  // where the dimension meets this geometry
  // The existing one, or a new one if the dimension ends at a place of this curve or surface; null otherwise.
  HXL3_p_node* add_p_node(HXL3_d_node& dimension, void* application_pointer);
  HXL3_p_node* add_internal_p_node(HXL3_d_node& dimension, const HXL3_help_point* start = nullptr);

  // --- For the caller (caller_arrays.h); answers how many there are ---

  virtual int list_connected(int room, HXL3_g_node** nodes, void** pointers);
  int list_p_nodes(int room, HXL3_p_node** nodes, void** pointers);
  int list_radius_nodes(int room, HXL3_r_node** nodes, void** pointers);

  // --- Levelling (driver/) ---

  int component_number() const override;
  void set_component_number(int value) { component_number_ = value; }
  void spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) override;

  // --- Copies made where the graph is split (graph/decompose/) ---

  virtual HXL3_g_node* split_parent() { return nullptr; }
  virtual void set_split_parent(HXL3_g_node*) {}
  // The parallel dimension that ties it to its parent.
  virtual HXL3_d_node* split_attachment() { return nullptr; }
  virtual void set_split_attachment(HXL3_d_node*) {}
  virtual void set_split_done() {}
  virtual void clear_split_done() {}
  virtual bool split_done() const { return false; }
  virtual void merge_split_copy(HXL3_g_node* /*target*/) {}

  // --- Walking all that is linked (search/) ---

  // Shows the visitor everything that it wants to reach from here.
  void walk_connected(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival = nullptr);
  void walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) override;

  // --- Closed-form resolution (graph/resolve/) ---

  int compare_resolution_order(HXL3_basic_g_node& other) override;
  HXL3_resolvability mark_resolved(bool nearest_first) override;
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                   HXL3_node_list& dimensions) override;
  bool compute_position(bool propagate) override;
  bool check_dimensions() const;  // whether it stands as its constraints ask
  void mark_not_changed() override;
  void discard_change() override;
  void hold_dimensions() override;
  void release_dimensions() override;
  void reopen_dimensions();
  // Has a shape that follows other geometry made anew, while that is being placed.
  void reset_subtree(bool with_dimensions);
  void hand_over_geometry() override;
  virtual void close_resolution() { solve_state = HXL3_solve_state::placed; }
  bool requeue(HXL3_g_node_list& list);
  virtual void requeue_with_relatives(HXL3_g_node_list& list);
  // The other ends of its pending constraints, except those that were resolved together with this node.
  enum class resolved_together { none, same_centre, parallel };
  void requeue_pending_neighbours(HXL3_g_node_list& list,
                                  resolved_together excluded = resolved_together::none);

  // --- Moving ---

  virtual void apply_motion(const HXL3_transform_3d& motion, double radius_change, bool own_members_only);
  void apply_move_record();  // puts it where the application has asked for
  void add_move_record();    // makes the same motion on top of the present one

  // What is asked for most often stands together.
  std::unique_ptr<HXL3_geometry> geometry;
  HXL3_si_node* set_entry = nullptr;
  HXL3_freedom_status freedom_status;
  static constexpr int not_analysed = -1;  // the code while there is no placement to choose from
  static constexpr int goes_along = -4;    // the code when the node is placed with its group or set
  HXL3_resolution_code resolution_code = HXL3_resolution_code::not_asked;
  std::int32_t freedoms = 0;  // negative while the node is fixed
  HXL3_status_history<HXL3_g_node_status> under_status;
  std::int32_t chirality_answer = 0;  // 0 not asked yet, 1 not changeable, 2 changeable
  bool renormalised_in_set = false;
  bool is_put_there = false;  // by the application, since the last evaluation

  // The halves of its constraints: in h_nodes first the open ones, then the pending, then the used.
  std::int32_t h_count = 0;  // of the open ones
  h_node_list h_nodes{this};
  HXL3_typed_list<HXL3_hr_node, HXL3_g_node> radius_entries{this};  // the radius nodes on this geometry
  HXL3_typed_list<HXL3_p_node, HXL3_g_node> p_nodes{this};
  std::vector<HXL3_spline_g_node*> point_of_splines;  // the splines that run through this point
  HXL3_relation_links links;
  HXL3_relation_links local_links;  // within its rigid set

  h_node_list set_aside_h_nodes{this};
  std::vector<HXL3_d_node*> symmetries;  // that this plane mirrors, oldest first

  HXL3_typed_list<HXL3_ai_node, HXL3_g_node> attached_copies{this};  // its angular copies
  HXL3_ai_node* ai_entry = nullptr;  // an angular copy's own entry at its source
  HXL3_g_node* radial_copy = nullptr;
  HXL3_g_node* alias_copy = nullptr;
  std::vector<HXL3_g_node*> children;  // its split copies, newest first

  std::shared_ptr<HXL3_move_record> move_record;

  HXL3_split_vertex* split_vertex = nullptr;  // while the graph is split

 private:
  HXL3_p_node* make_p_node(HXL3_d_node& dimension, void* application_pointer, bool internal,
                           const HXL3_help_point* start);

  bool place_by_constraints(bool propagate);
  void set_orientation_parity();

  bool is_only_renormalised_in_set() const;

  HXL3_h_node* first_closed_ = nullptr;  // where the open halves end
  std::unique_ptr<HXL3_internal_geometry> made_up_geometry_;
  std::shared_ptr<HXL3_g_node*> reference_;  // made when it is first asked for
  int component_number_ = 0;
};

// The dimensions on a geometry, listed in the same way.
int HXL3_list_nodes_of_kind(HXL3_g_node& node, int room, HXL3_d_node** nodes, void** pointers);

// The open halves of a node: `for (HXL3_h_node& half : HXL3_open_h_nodes(node))`.
inline auto HXL3_open_h_nodes(const HXL3_g_node& node) {
  return HXL3_node_walk{HXL3_h_node_iterator(node.h_nodes)};
}

// Of the class that goes with its kind; a plain geometry without a pointer.
std::unique_ptr<HXL3_geometry> HXL3_make_geometry(void* application_pointer, HXL3_g_node_type type);
