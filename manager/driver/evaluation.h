#pragma once

#include <optional>
#include <vector>

#include "driver/driver_part.h"
#include "linked/linked_nodes.h"

class HXL3_basic_g_node;
struct HXL3_kept_state;

// Evaluates the whole model: where everything can be, what became of it, and what the application hears.
class HXL3_evaluation : HXL3_driver_part {
 public:
  explicit HXL3_evaluation(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode);
  HXL3_solve_type re_evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode);
  HXL3_m_and_e_outcome move_and_evaluate(HXL3_g_node_span moved, const double (*const* matrices)[4],
                                         const double* values, HXL3_move_eval_mode mode);
  void undo_evaluation(HXL3_undo_mode mode);
  void begin_history();  // an undo leads back to here
  // From where all is now. True when it follows an undo to the initial state.
  bool begin_step();
  // Forgets what the last evaluation found out about the graph, as every change of the model must. Nothing to
  // do when nothing was found out, unless forced.
  void reset(bool force = false);

  // --- Its stages, in order ---

  void initialise_graph();
  void resolve(HXL3_g_node_span listed);  // all that can hold, from the beginning
  void find_reasons();                    // of what contradicts itself
  void judge();
  void output_results();
  void output_statuses(HXL3_undo_mode since);
  void adapt_tolerance();  // to the size of the model

 private:
  void evaluate_anew(HXL3_g_node_span listed, HXL3_evaluate_mode asked);
  bool let_newcomers_come();
  void place_what_can_hold(HXL3_g_node_span listed);
  void resolve_geometries(HXL3_g_node_span listed, const std::optional<HXL3_kept_state>& reached);
  bool place_outwards(HXL3_g_node_span listed);
  void find_order_from_here(HXL3_g_node_span listed);  // if all hold
  void choose_among_places(HXL3_g_node_span listed);
  bool goes_outwards(HXL3_g_node_span listed) const;
  std::optional<HXL3_solve_type> follow_changes(HXL3_evaluate_mode asked, HXL3_g_node_span staying = {});
  HXL3_solve_type with_known_order() const;  // what a re-evaluation answers that finds no other
  bool rests_without_geometry() const;       // evaluated, and nothing in it has a place or a value to find
  void ask_all_again();                      // before the next evaluation, whatever the application says
  void reset_constraints();
  HXL3_driver_state undone_state() const;
  void swap_statuses(HXL3_undo_mode which);

  // --- All at once (computation.cpp) ---

  void prepare();
  bool place_together(const HXL3_known_nodes& do_stand = {}, bool one_by_one = true,
                      HXL3_contradictions* contradictions = nullptr);
  void compute();
  std::vector<HXL3_g_node*> free_bodies() const;
  HXL3_linked_bodies all_free() const;  // with what the application asks of them
  void hold_determined_sets();
  void start_pass();
  void update_dependent_geometries();
};
