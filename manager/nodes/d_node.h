#pragma once

#include "nodes/g_node.h"
#include "nodes/v_node.h"
#include "values/alignment_code.h"

class HXL3_copy_d_node;
class HXL3_equal_para_d_node;
class HXL3_graph_d_node;
class HXL3_parameter_d_node;
class HXL3_renormalise_d_node;

// A dimension: an edge of the constraint graph between two geometry nodes, hung into each by a half-edge (h_node.h).
//
// For each end there are two nodes. The given node is the one that the dimension was made on, and never changes; the end
// node (g_node_1, g_node_2) is where the half hangs now, since the stages move halves to copies and identical geometry.
// Graph walks use the end nodes, measuring uses the given ones.
class HXL3_d_node : public HXL3_v_node {
 public:
  // The type is only needed for kinds whose record is made without geometry.
  HXL3_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list,
              void* application_pointer = nullptr, const std::int32_t* type = nullptr);
  // A dimension between other geometry that asks for the same as the source.
  HXL3_d_node(HXL3_d_node& source, HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);
  void destroy() override;

  // --- What it is ---

  HXL3_d_node* as_d_node() override { return this; }
  virtual HXL3_parameter_d_node* as_parameter_d_node() { return nullptr; }
  virtual HXL3_equal_para_d_node* as_equal_para_d_node() { return nullptr; }
  virtual HXL3_d_node* source() { return this; }  // what a copy was made from
  virtual std::int32_t dimension_type() const;    // HXL3_d_type, or a type that only the manager uses
  virtual std::int32_t type_class() const;        // 0 distance-like, 1 angle-like, 103 symmetric, else the type
  bool is_angle_like() const override { return type_class() == 1; }
  virtual bool is_minimum() const { return false; }
  virtual bool is_renormalised() const { return false; }
  virtual bool is_star() const { return false; }  // an arm of a star
  virtual bool is_symmetry() const { return false; }
  bool is_rigid() const;  // the application wants its geometry not to move against each other

  // --- An evaluation: start, results, undo (driver/) ---

  void reset() override;
  void start_step() override;
  void refresh_between_known() override;
  void merge_reported_status(HXL3_d_node_status s) override;
  void report_status(HXL3_undo_mode since) override;
  void output_help_points() override;
  void move_help_points() override;
  void save_as_previous() override;
  bool status_is_consistent() const override;
  virtual void update_record();

  // --- Its ends ---

  HXL3_h_node& h_node_1() const { return *first_half_; }
  HXL3_h_node& h_node_2() const { return *first_half_->partner(); }
  HXL3_g_node* g_node_1() const { return h_node_1().owner(); }
  HXL3_g_node* g_node_2() const { return h_node_2().owner(); }
  HXL3_g_node* given_g_node_1() const { return h_node_1().given_g_node(); }
  HXL3_g_node* given_g_node_2() const { return h_node_2().given_g_node(); }
  HXL3_g_node* other_end(const HXL3_g_node* end) const { return end == g_node_1() ? g_node_2() : g_node_1(); }
  bool ends_not_open() const;
  void reset_h_nodes();    // both halves to open
  void h_nodes_to_used();  // or to used
  void restore_ends();     // to where they were made
  bool ends_reversed() const;  // an odd number of ends sit on copies that look the other way

  void walk_ends(HXL3_all_connected_data* visitor, std::uint32_t mark, bool flag) override;
  bool is_between_known() const override;
  bool ends_known() const override;
  bool is_set_aside() const override;
  void set_aside(HXL3_solve_state state) override;
  void restore_set_aside() override;
  void mark_ends_used() override { h_nodes_to_used(); }
  void mark_used_and_solved() override;
  void release_ends() override;
  void requeue_ends(HXL3_g_node_list& list) override;
  bool make_pending();  // with the dimensions that depend on it; true when it acted
  void reset_ends_state();

  virtual HXL3_set_g_node* common_rigid_set() const;
  virtual bool ends_fixed() const;
  virtual bool given_ends_fixed() const;
  virtual bool given_ends_fixed_or_in_one_set() const;
  virtual bool given_ends_fixed_or_in_one_outer_set() const;
  bool is_between_fixed_or_set() const { return ends_fixed() || common_rigid_set(); }
  HXL3_set_g_node* common_set() const;  // none when a variable drives the value
  HXL3_set_g_node* common_set_if_renormalised() const { return is_renormalised() ? common_set() : nullptr; }
  HXL3_set_g_node* given_common_rigid_set() const;
  bool ends_in_same_rigid_set() const;
  bool ends_related(bool by_centre) const;  // same centre, or else parallel
  bool ends_fixed_or_levelled(bool fixed) const;
  bool basic_ends_fixed() const;

  // --- What is asked for (dimension_measure.cpp) ---

  virtual bool stated_value(double& value) const;
  // Between the reference elements of the ends, with radii and alignment taken in.
  virtual bool required_value(double& value, bool circle_as_centre) const;
  virtual bool known_value(double* value) const;  // of a constraint that has no value of its own to vary
  virtual HXL3_g_node* angle_axis() const;
  virtual HXL3_alignment_code alignment_code_for(const HXL3_g_node& end) const;
  virtual HXL3_alignment_code centre_alignment_code_for(const HXL3_g_node& end) const;
  int half_space_code() const;  // 0 none, 1 and 2 positive and negative on end 1, 3 and 4 on end 2
  HXL3_half_space half_space_of(const HXL3_g_node& end) const;
  bool has_surface_orientation() const;
  HXL3_surface_orientation surface_orientation() const;
  HXL3_position_code position_code() const;
  HXL3_position_code recompute_position_code(bool circle_as_centre);
  void update_position_code();

  // --- What is measured (dimension_measure.cpp) ---

  bool measure(double& value, const HXL3_geometry* g1 = nullptr, const HXL3_geometry* g2 = nullptr, bool try_hard = false,
               double expected = 0.0, HXL3_help_point* help1 = nullptr, HXL3_help_point* help2 = nullptr) const override;
  virtual bool is_satisfied_now() const;  // strictly, within the resolutions
  virtual HXL3_satisfaction check_satisfied(HXL3_g_node* g1 = nullptr, HXL3_g_node* g2 = nullptr) const;
  bool is_met() const override { return check_satisfied() != HXL3_satisfaction::violated; }
  bool sense_ok() const;
  bool sides_ok() const;
  double sense_key() const;  // to sort dimensions by how well their ends are aligned
  virtual bool depends_on_help_points() const;
  HXL3_vec_3d help_point_position(const HXL3_g_node& end) const;
  bool end_parameter(const HXL3_g_node& end, double& parameter) const;
  double* value_holder() override;

  // --- Freedoms that it removes ---

  virtual void compute_dof();
  virtual int dof();
  virtual int direction_dof();
  virtual int position_dof();
  virtual int radius_dof() { return 0; }
  bool constrains_direction() { return direction_dof() > 0; }

  // --- Predicates of the solving stages (dimension_predicates.cpp) ---

  bool is_dimension(HXL3_d_type type) const { return dimension_type() == type; }
  bool is_logical() const;  // a constraint without a value
  bool is_logical_not_perpendicular() const;
  bool is_coincident_or_concentric() const;
  bool is_coincident() const;
  bool is_coincident_given() const;
  bool is_concentric() const;
  bool acts_as_type(std::int32_t type) const;
  bool makes_identical() const;
  bool makes_identical_free() const;
  bool is_identity_102() const;
  bool is_identity_making() const;
  bool is_radius_coincidence() const;
  bool is_curved_coincidence() const;
  bool is_circle_on_plane_or_sphere() const;
  bool is_purely_angular() const;
  bool is_dependence() const { return is_dimension(HXL3_DEPENDENCE); }
  bool is_planar_angle() const override;
  bool radius_end_moved() const;
  bool ends_not_used() const;
  bool fixes_direction() const;
  virtual bool implies_parallel() const;  // makes the ends parallel without being a parallel dimension
  bool implies_perpendicular() const;
  int symmetry_sign() const;
  bool is_compatible_with_direction(const HXL3_vec_3d& translation) const;
  bool constrains_against_plane(const HXL3_g_node& node) const;
  HXL3_g_node* common_coplanar_plane() const;
  bool depends_on(const HXL3_g_node& node) const;
  bool is_redundant_to(const HXL3_g_node& circle) const;
  bool can_solve_end(const HXL3_g_node& node) const;
  bool share_linked_value(const HXL3_d_node& other) const;
  bool links_dragged_sets() const;
  bool perpendicular_is_supported() const;
  bool same_help_points_with(const HXL3_g_node& node, const HXL3_d_node& other, double tolerance) const;
  bool radius_coincidence_ok() const;
  double circle_on_plane_or_sphere_distance() const;
  HXL3_d_node* find_parallel_twin(bool all_states) const;
  HXL3_d_node* make_implied_parallel(HXL3_node_list& list, bool force);

  // --- Parameter nodes on its ends (p_node.h) ---

  virtual HXL3_p_node* parameter_p_node() { return nullptr; }
  virtual int parameter_index() const { return 0; }
  int end_p_nodes(HXL3_p_node*& first, HXL3_p_node*& second) const;  // answers how many are fixed
  bool fix_help_point(const HXL3_g_node& end);
  void unfix_help_point(const HXL3_g_node& end);
  void update_equal_para_flag();

  // --- Equal-size groups and equal parameters (equal_size.h) ---

  virtual class HXL3_hes_node* equality_link() { return nullptr; }
  HXL3_equal_size* equal_size_group();
  virtual int group_member_count() { return 0; }
  virtual HXL3_g_node* second_g_node() { return nullptr; }
  virtual HXL3_g_node* second_other_g_node() { return nullptr; }
  virtual HXL3_p_node* first_p_node() { return nullptr; }
  virtual HXL3_p_node* second_p_node() { return nullptr; }
  virtual HXL3_p_node* member_p_node() { return nullptr; }

  // --- Stars and symmetry (star_nodes.h) ---

  virtual HXL3_star_g_node* star_node() { return nullptr; }
  virtual HXL3_g_node* other_arm_g_node(const HXL3_g_node*) { return nullptr; }
  virtual HXL3_g_node* star_plane_g_node() { return nullptr; }
  virtual HXL3_g_node* arm1_original_g_node() { return nullptr; }
  virtual HXL3_g_node* arm2_original_g_node() { return nullptr; }
  virtual HXL3_g_node* symmetry_plane() { return star_plane_g_node(); }
  virtual HXL3_star_g_node* symmetry_star() { return star_node(); }

  // --- Rings of dimensions that stand for one another across a split (renormalise_d_node.h) ---

  virtual HXL3_renormalise_d_node* next_renormalised() { return nullptr; }
  virtual bool angle_reversed_for(const HXL3_g_node&) const { return false; }
  virtual bool offset_vector(HXL3_vec_3d&) const { return false; }
  virtual bool marker_split_done() const { return false; }
  virtual void reopen_paired_member() {}
  virtual void use_last_member() {}
  virtual void reopen_last_member() {}

  // --- Numerical solution (numeric/) ---

  virtual void note_solved();
  void mark_solved_numerically() override;
  void leave_subdiagram(HXL3_subdiagram& subdiagram) override;
  void hand_over(HXL3_g_node_list& list) override;
  void hand_over_outside_end(HXL3_subdiagram& subdiagram, HXL3_g_node_list& list) override;

  // --- For the caller: nodes and their application pointers, as far as there is room; answers how many there are ---

  virtual int g_nodes(int room, HXL3_g_node** nodes, void** pointers);
  virtual int p_nodes(int room, HXL3_p_node** nodes, void** pointers);
  bool linked_variable(HXL3_variable_g_node*& node, void*& pointer) const;

  // A quiet dimension changes without being counted as a change of the system.
  bool is_quiet() const { return quiet_; }
  void set_quiet(bool on, bool note);
  bool test_and_toggle_mark(std::uint32_t mark);

  HXL3_d_node* substitute = nullptr;       // the identity dimension that redirects this one while it is collected
  HXL3_graph_d_node* graph_edge = nullptr;  // while super sets are formed
  bool beside_dependence = false;           // joins the two geometries of a dependence
  bool derived_from_linked = false;
  bool has_fixed_p_node = false;  // a parameter node on one of its ends holds its parameter

 protected:
  std::int32_t freedom_count_ = -1;  // -1: not counted yet

 private:
  void make_dimension_data(std::unique_ptr<HXL3_internal_dimension> internal, void* application_pointer,
                           const std::int32_t* type);
  void join(HXL3_g_node& g1, HXL3_g_node& g2);

  HXL3_h_node* first_half_ = nullptr;
  bool quiet_ = false;
  bool has_equal_para_partner_ = false;
};
