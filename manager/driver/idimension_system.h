#pragma once

#include <memory>
#include <optional>
#include <span>
#include <unordered_set>

#include "driver/chirality.h"
#include "driver/small_step.h"
#include "foundation/bounding_box.h"
#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "foundation/stack.h"
#include "foundation/timer.h"
#include "interface/enumerations.h"
#include "linked/linked_nodes.h"
#include "model/class_pair_table.h"
#include "nodes/node_lists.h"

class HXL3_bs_curve;
class HXL3_cf_node;
class HXL3_dimension_system;
class HXL3_drag_data;
class HXL3_level_queue;
class HXL3_contradictions;
class HXL3_later_start;
class HXL3_outward_order;
class HXL3_p_node;
class HXL3_stuck_groups;
class HXL3_v_node;
struct HXL3_freedoms;
struct HXL3_level_queues;
struct HXL3_model_part;
struct HXL3_spline_definition;
struct HXL3_tied_numbers;
struct HXL3_transform_3d;

// How far the system has been taken since it was made or changed.
enum class HXL3_driver_state : std::int32_t {
  changed = -1,  // since it was computed, and what was found out about the rest of the graph still holds
  made = 0,
  reset = 1,
  prepared = 2,
  resolved = 3,
  computed = 4,  // evaluated, and the results are handed out
  dragged = 5,
  undone = 6,  // back where it was before the evaluation
  drag_undone = 7,
};

// How the evaluation that runs treats the model; what the application asks for in three enumerations of its
// own.
enum class HXL3_driver_mode : std::int32_t {
  standard = 0,
  minimum_move = 1,
  relaxation = 3,
  no_propagation = 4,
};

// What kind of evaluation runs.
enum class HXL3_prepare_kind : std::int32_t {
  full = 0,
  incremental = 3,  // every node is placed as the last full evaluation found out
  move = 6,
};

// The driver of a dimension system: it owns the graph and takes it through the stages of an evaluation. The
// interface functions call it, while its system is current; the stages below reach its graph by themselves
// (HXL3_current_graph).
class HXL3_idimension_system {
 public:
  // Geometry as the application lists it; entries may be null.
  using g_node_span = std::span<HXL3_g_node* const>;

  HXL3_idimension_system(double linear_resolution, double model_size, HXL3_dimension_system* system);
  ~HXL3_idimension_system();
  HXL3_idimension_system(const HXL3_idimension_system&) = delete;
  HXL3_idimension_system& operator=(const HXL3_idimension_system&) = delete;

  // --- Building the model (model_building.cpp). What can't be made is answered by null ---

  HXL3_g_node* add_g(void* application_pointer);  // or a rigid set
  HXL3_d_node* add_d(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2);
  HXL3_d_node* add_d3(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2, HXL3_g_node* plane);
  HXL3_d_node* add_dp(void* application_pointer, HXL3_p_node* p1, HXL3_p_node* p2);
  HXL3_r_node* add_r(void* application_pointer, HXL3_g_node* g);
  HXL3_e_node* add_e(void* application_pointer);
  HXL3_e_node* add_e_const(void* application_pointer, double constant);
  HXL3_variable_g_node* add_v(void* application_pointer, HXL3_v_node* owner = nullptr);
  HXL3_p_node* parameter_node(void* application_pointer, HXL3_g_node* g, HXL3_d_node* d);
  // A second term between the same two takes the first one away, and answers false.
  bool add_v_to_e(void* application_pointer, HXL3_e_node* e, HXL3_variable_g_node* v);
  bool add_v_to_e_value(double coefficient, HXL3_e_node* e, HXL3_variable_g_node* v);

  void erase_g(HXL3_g_node* g);
  void erase_d(HXL3_d_node* d);
  void erase_r(HXL3_r_node* r);
  void erase_e(HXL3_e_node* e);
  void erase_v(HXL3_variable_g_node* v);
  void erase_p(HXL3_p_node* p);

  void fix(HXL3_g_node* g);  // or frees it
  void fix_p(HXL3_p_node* p);
  bool move_to_set(HXL3_g_node* g, HXL3_g_node* set);  // null: out of its set
  void set_p3_mode(bool on);
  void set_option(HXL3_option option);
  void set_resolution(double linear, double model_size);
  void get_resolution(double* linear, double* model_size) const;
  void update_cache();  // re-reads everything that the application may have changed

  // --- Spline curves ---

  HXL3_g_node* add_spline_g(void* application_pointer, const HXL3_bs_data* data, HXL3_bs_status* status);
  HXL3_bs_status update_spline(HXL3_g_node* g, const HXL3_bs_data* data);
  HXL3_bs_status enquire_spline(HXL3_g_node* g, HXL3_bs_data* data);
  HXL3_bs_status transform_spline(HXL3_g_node* g, const double (*matrix)[4]);
  HXL3_bs_status spline_parameter_limits(HXL3_g_node* g, double* high, double* low);
  HXL3_bs_status spline_evaluator(HXL3_g_node* g, double t, int n_derivatives, HXL3_discontinuity_side side,
                                  double* values);
  HXL3_bs_status spline_discontinuities(HXL3_g_node* g, int continuity, int* count, double* values);

  // --- Evaluation (evaluation.cpp) ---

  void evaluate(HXL3_evaluate_mode mode);
  void evaluate(g_node_span listed, HXL3_evaluate_mode mode);
  HXL3_solve_type re_evaluate(bool full, HXL3_evaluate_mode mode);
  HXL3_solve_type re_evaluate(g_node_span listed, bool full, HXL3_evaluate_mode mode);
  void undo_evaluation(HXL3_undo_mode mode);
  // Forgets what the last evaluation found out about the graph, as every change of the model must. Nothing to
  // do when nothing was found out, unless forced.
  void reset(bool force = false);

  // --- Drags and moves (dynamic_evaluate.cpp, move_and_evaluate.cpp) ---

  HXL3_solve_type dynamic_evaluate(g_node_span dragged, const double (*matrix)[4], HXL3_drag_result* result,
                                   HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                   HXL3_drag_option option);
  HXL3_solve_type dynamic_evaluate(HXL3_g_node* dragged, const double* point, const double* direction,
                                   HXL3_drag_result* result, HXL3_drag_mode mode, HXL3_drag_option option);
  HXL3_solve_type dynamic_evaluate(g_node_span dragged, const double* point, const double* direction,
                                   HXL3_drag_result* result, HXL3_drag_mode mode, HXL3_drag_option option);
  HXL3_m_and_e_outcome move_and_evaluate(g_node_span moved, const double (*const* matrices)[4],
                                         const double* values, HXL3_move_eval_mode mode);

  // --- Enquiries (enquiries.cpp); a null node gives a neutral answer ---

  HXL3_g_node_status status_g(const HXL3_basic_g_node* node) const;  // of geometry and variables
  HXL3_d_node_status status_d(const HXL3_v_node* node) const;        // of dimensions, radii and equations
  HXL3_g_node_status status_p(const HXL3_p_node* p) const;
  int underdefined_status_g(const HXL3_g_node* g) const;
  int enquire_transform2(HXL3_g_node* g, double (*matrix)[4], double* radius_change);
  double enquire_value(HXL3_variable_g_node* v) const;
  void enquire_help_point(HXL3_g_node* g, HXL3_d_node* d, double* point);
  double enquire_help_parameter(HXL3_g_node* g, HXL3_d_node* d);
  void enquire_help_parameters(HXL3_g_node* g, HXL3_d_node* d, double* first, double* second);
  HXL3_check_result check(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2);
  HXL3_chirality_status chirality(HXL3_g_node* node, int* n_placements, int* placement, bool change);
  HXL3_consbal_status constraint_balance(int* freedoms, int* constrained, int* rigid_freedoms);
  HXL3_dof_result_status underdefined_dof(HXL3_g_node* set, HXL3_freedoms* freedoms);
  bool debug_xmit(const char* path, int samples, bool in_phase);

  // --- The stages of an evaluation, in order (evaluation.cpp) ---

  bool prepare();  // false: there is nothing to solve
  void initialise_graph();
  bool resolve();  // the same answer
  void compute();
  void process_soft_references(g_node_span listed);
  void apply_soft_references();

  // --- The resolution loop (resolution_loop.cpp) ---

  void resolve_geometries();
  void resolve_more();

  // --- What the stages ask and note ---

  bool mode_is_minimum_move() const { return mode == HXL3_driver_mode::minimum_move; }
  bool mode_is_relaxation() const { return mode == HXL3_driver_mode::relaxation; }
  HXL3_evaluate_mode evaluate_mode() const;
  void set_mode(HXL3_evaluate_mode asked);
  void set_mode(HXL3_move_eval_mode asked);

  HXL3_node_lists node_lists;

  HXL3_driver_state state = HXL3_driver_state::made;
  HXL3_driver_mode mode = HXL3_driver_mode::standard;
  HXL3_prepare_kind prepare_kind = HXL3_prepare_kind::full;
  bool was_undone = false;  // when the evaluation began

  HXL3_set_g_node* p3_set = nullptr;  // in P3 mode: holds all geometry that is in no other set
  std::unique_ptr<HXL3_drag_data> drag_data;

  void (*report_statistics)(int, int, int, int, int, int) = nullptr;  // see HXL3_profiler

  HXL3_dimension_system* const dimension_system;

 private:
  bool is_prepared() const { return state >= HXL3_driver_state::prepared; }
  bool is_computed() const {
    return state == HXL3_driver_state::computed || state == HXL3_driver_state::undone;
  }

  // --- Building the model ---

  bool is_mine(const HXL3_g_node* g);
  HXL3_g_node* take_in(HXL3_g_node& node);  // a new one
  std::optional<HXL3_bs_curve> make_curve(const std::optional<HXL3_spline_definition>& definition);
  void erase_node(HXL3_node* node);
  void place_again(HXL3_g_node& g, HXL3_set_g_node& set);

  // --- The passes of an evaluation or a drag (evaluation.cpp, computation.cpp) ---

  void evaluate_anew(g_node_span listed, HXL3_evaluate_mode asked);
  void place_anew(g_node_span listed);  // all that can hold, from the beginning
  bool let_newcomers_come();
  bool place_what_can_hold(g_node_span listed, HXL3_later_start& start);
  void place_all(g_node_span listed);
  // As the last evaluation has found out; false when that leaves something unsolved.
  bool place_as_before(HXL3_evaluate_mode asked);
  bool keeps_order(HXL3_evaluate_mode asked);
  void keep_sides();
  bool rests_without_geometry() const;  // evaluated, and nothing in it has a place or a value to find
  void adapt_tolerance();               // to the size of the model
  void ask_all_again();                 // before the next evaluation, whatever the application says
  void reset_constraints();
  void clear_marks();
  HXL3_driver_state undone_state() const;
  void swap_statuses(HXL3_undo_mode which);
  void save_as_previous();
  void place_geometries();
  void hand_out();
  void hold_determined_sets();
  void loosen_bodies();
  bool start_pass();
  void follow_originals();
  void settle();
  void settle_node(HXL3_basic_g_node& node);
  void follow_shapes();

  void find_reasons();  // of what contradicts itself
  void judge();
  void output_results();
  void output_statuses(HXL3_undo_mode since);
  void output_statistics() const;

  // What has to be told of an evaluation that leaves most alone.
  struct news {
    HXL3_linked_bodies moved = {};
    std::vector<HXL3_linked_nodes> judged = {};
    bool concerns_all = false;
  };

  // --- A drag (dynamic_evaluate.cpp) ---

  HXL3_solve_type drag(std::unique_ptr<HXL3_drag_data> asked, HXL3_drag_result& result);
  news begin_drag(std::unique_ptr<HXL3_drag_data> asked);
  void continue_drag();
  HXL3_solve_type refuse_drag();
  bool has_drag_left_all() const;
  void open_step(const HXL3_linked_bodies& moving);
  void output_drag();
  void undo_drag_step();
  void end_drag();                  // and leave it as evaluated, if nothing else has changed
  HXL3_linked_bodies leave_drag();  // answers what is to be judged anew, once the changes since are followed
  void judge_led(const HXL3_linked_bodies& led);

  // --- The short road (outward_evaluation.cpp) ---

  using body_set = std::unordered_set<HXL3_g_node*>;
  bool place_outward(const body_set& unsettled = {});  // false when some of the model needs more than that
  bool find_what_leaves_no_place(bool are_all_looked_at);
  void finish_outward();
  body_set left_without_place();  // while others are held beside them

  // --- A re-evaluation in which little has changed (small_step.cpp) ---

  bool is_all_known(HXL3_evaluate_mode asked) const;  // what was found out about the graph still holds
  void expect_any_change();                           // the next evaluation looks at everything
  bool may_follow_changes(HXL3_evaluate_mode asked) const;
  bool evaluate_changes(HXL3_evaluate_mode asked);  // false when it takes more than that
  // Places what the changes concern, if that is all that they concern, and none of it could stay that should.
  enum class small_step { done, leaves_others, impossible };
  small_step follow_changes(news& found, g_node_span staying = {});
  std::optional<HXL3_tied_numbers> tell_numbers_anew(HXL3_changes& changes);
  // Not what numbers that only geometry tells, or curves and surfaces that are known by evaluation, have a
  // part in.
  static bool can_be_judged_alone(HXL3_v_node& v);
  std::optional<std::vector<HXL3_linked_nodes>> judge_around(const HXL3_linked_bodies& moved);
  void judge_all_anew();
  void tell(const news& found);
  static void report_statuses(const HXL3_linked_nodes& part);
  void output_moved(const HXL3_linked_bodies& moved);

  // --- A change of the graph, and the evaluation after it (changed_graph.cpp) ---

  bool is_rest_known() const;
  bool keeps_rest();  // what was found out about it; else the system is reset
  void open(HXL3_basic_g_node& node);
  void open_around(HXL3_g_node& g);
  void open_for_new(HXL3_d_node& d);
  void note_terms(HXL3_e_node& e, HXL3_variable_g_node& v);  // which it gets or loses
  void open_for_erasing(HXL3_g_node& g);
  std::optional<news> place_changed_graph(HXL3_evaluate_mode asked);  // none when it takes more than that
  void take_in_members();
  bool goes_with_model(const HXL3_model_part& part) const;
  std::vector<HXL3_linked_nodes> judge_anew(const HXL3_model_part& part,
                                            const std::vector<HXL3_g_node*>& bodies);

  // --- The resolution loop (resolution_loop.cpp) ---

  // What a search accepts for a group to be solved by iteration. The next one is tried when one finds none.
  enum class group_search {
    strict,   // constraints that lead into no rigid set
    lenient,  // also into rigid sets
  };

  void empty_unknown_list(HXL3_level_queues& queues);
  void enter_level(HXL3_basic_g_node& node, HXL3_level_queues& queues);
  HXL3_resolvability when_to_resolve(HXL3_basic_g_node& node) const;
  bool resolve_node(HXL3_basic_g_node& node);
  bool resolve_level_zero(HXL3_g_node_list& level_zero);
  bool resolve_level_one(HXL3_level_queue& level);
  bool split();
  bool resolve_numerical_set();
  bool seek_numerical(group_search search, HXL3_stuck_groups& stuck);
  bool solve_group_from(HXL3_basic_g_node& seed, group_search search, HXL3_stuck_groups& stuck);

  std::unique_ptr<HXL3_contradictions> contradictions_;
  std::unique_ptr<HXL3_outward_order> outward_order_;  // known when the last evaluation took the short road
  HXL3_present_step present_step_;
  bool are_statuses_undone_ = false;  // told are those of an earlier evaluation
  bool searches_thoroughly_ = false;
  bool is_place_chosen_ = false;                   // by the application, among mirror solutions
  std::vector<HXL3_mirror_places> mirror_places_;  // the same for what was placed outwards
  std::vector<HXL3_g_node*>
      with_other_members_;  // sets to be judged: the one that told how they move has gone
  std::unique_ptr<HXL3_relation_registries> relations_;
  HXL3_class_pair_table class_pair_table_;
  HXL3_timer_registry timer_registry_;
  HXL3_resolution_statistics statistics_;
};
