#pragma once

#include <vector>

#include "driver/driver_part.h"
#include "linked/linked_nodes.h"

struct HXL3_model_part;

// What the application asks of an evaluation.
struct HXL3_evaluation_request {
  HXL3_evaluate_mode mode = HXL3_EVALUATE_STANDARD;
  HXL3_g_node_span listed = {};  // stay where they are, as far as constraints allow that
  bool is_incremental = false;   // a re-evaluation
  bool begins_drag = false;      // its motions count as those of the drag
};

// The nodes that an evaluation concerns: each stage passes them on to the next one. By default these are all
// nodes of the model.
struct HXL3_evaluated {
  HXL3_changes changes = {};  // since the last evaluation
  bool has_new_plan = true;   // of placement, and not that of the last evaluation
  bool are_new_parts_stuck = false;
  bool is_whole_model = true;  // all nodes are judged and reported, and not only these:
  HXL3_linked_bodies moved = {};
  std::vector<HXL3_linked_nodes> judged = {};
};

// Places the model, judges it and reports to the application.
class HXL3_evaluation : HXL3_driver_part {
 public:
  explicit HXL3_evaluation(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode);
  HXL3_solve_type re_evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode);
  HXL3_m_and_e_outcome move_and_evaluate(HXL3_g_node_span moved, const double (*const* matrices)[4],
                                         const double* values, HXL3_move_eval_mode mode);

  // All stages but the report, to which a drag adds its first step.
  HXL3_evaluated run(const HXL3_evaluation_request& asked);
  void report(const HXL3_evaluated& found);
  void report_moved(const HXL3_linked_bodies& moved);
  void find_reasons();  // of contradictions

  // --- The graph before a placement (graph_start.cpp) ---

  // Discards what the last evaluation has found out about the graph, before the model changes.
  void reset();
  void initialise_graph();
  void initialise_part(const HXL3_model_part& part);
  void start_over();       // from where all geometry was drawn
  void adapt_tolerance();  // to the size of the model

  // --- Undo (undo.cpp) ---

  void undo_evaluation(HXL3_undo_mode mode);

 private:
  HXL3_evaluated find_changes(const HXL3_evaluation_request& asked);
  // Why the construction plan of the last evaluation can't be used again; null when it can.
  const char* find_plan_obstacle(const HXL3_evaluated& found, const HXL3_evaluation_request& asked) const;
  HXL3_evaluated place_all(const HXL3_evaluation_request& asked, bool are_new_parts_stuck);
  void judge(HXL3_evaluated& found);
  bool judge_part(HXL3_evaluated& found);
  bool judge_around(const HXL3_linked_bodies& concerned, HXL3_evaluated& found);
  bool has_nothing_to_place() const;  // evaluated before, and without geometry
  void clear_graph();
  void initialise(auto&& geometry, auto&& constraints, auto&& radii, auto&& equations);
  void free_determined_sets();
  void report_all(HXL3_undo_mode since);
  void begin_step();  // an undo to the previous state will return here
  void swap_statuses(HXL3_undo_mode which);
};
