#include "driver/evaluation.h"

#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/changed_placement.h"
#include "driver/idimension_system.h"
#include "driver/kept_outline.h"
#include "driver/model_placement.h"
#include "driver/sparse_motion.h"
#include "foundation/strategies.h"
#include "judge/contradictions.h"
#include "model/frustum.h"
#include "nodes/creation_order.h"
#include "nodes/each_node.h"
#include "order/construction_plan.h"

// The same stages for a changed value and for a new model. If the last construction plan can't be followed,
// the whole model is placed, and a new plan is made.
HXL3_evaluated HXL3_evaluation::run(const HXL3_evaluation_request& asked) {
  HXL3_evaluated found = find_changes(asked);
  const bool have_only_values_changed = system_.has_solution() && !found.has_new_plan;
  const char* obstacle = find_plan_obstacle(found, asked);
  if (!obstacle) obstacle = HXL3_place_changed(system_, found, asked.listed);
  if (obstacle) {
    HXL3_note_strategy(obstacle, false);
    found = place_all(asked, found.are_new_parts_stuck);
    if (asked.listed.empty() && !system_.motion_history.has_gone_back())
      HXL3_keep_outline(system_, found.moved, have_only_values_changed);
  }
  system_.motion_history.record(asked.begins_drag ? std::vector<HXL3_g_node*>() : found.moved.bodies,
                                found.is_whole_model);
  judge(found);
  contradictions_.remember();
  system_.was_moved = false;
  return found;
}

// --- What the application asks ---

void HXL3_evaluation::evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode) {
  const HXL3_timer timer("HXL3_idimension_system::evaluate");
  system_.chirality.mirror_places.clear();  // a chosen mirror solution no longer counts
  system_.drag.end();
  present_step_.begin_history();
  report(run({mode, listed}));
}

HXL3_solve_type HXL3_evaluation::re_evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode mode) {
  const HXL3_timer timer("HXL3_idimension_system::re_evaluate");
  begin_step();
  const bool was_dragged_or_moved = system_.state == HXL3_driver_state::dragged ||
                                    system_.state == HXL3_driver_state::drag_undone || system_.was_moved;
  system_.drag.end();
  if (has_nothing_to_place()) return HXL3_FULL;
  const HXL3_evaluated found = run({mode, listed, true});
  report(found);
  return found.has_new_plan || was_dragged_or_moved ? HXL3_FULL : HXL3_INCREMENTAL;
}

bool HXL3_evaluation::has_nothing_to_place() const {
  return system_.is_computed() && node_lists_.unknown_g_nodes.is_empty() &&
         node_lists_.resolved_g_nodes.is_empty();
}

// --- What has changed ---

namespace {

// Unsatisfied constraints on geometry that the application has moved count as new constraints.
void renew_constraints_of_moved(const HXL3_changes& changes) {
  const std::unordered_set<const HXL3_v_node*> changed(changes.constraints().begin(),
                                                       changes.constraints().end());
  for (HXL3_basic_g_node* node : changes.geometry()) {
    const HXL3_g_node* const g = node->as_any_g_node();
    if (!g || !g->was_moved_by_application || !HXL3_free_body_of(*node)) continue;
    HXL3_for_each_d_node_at(*g, [&changed](HXL3_d_node& d) {
      if (!changed.contains(&d)) d.was_satisfied &= d.is_satisfied();
    });
  }
}

}  // namespace

HXL3_evaluated HXL3_evaluation::find_changes(const HXL3_evaluation_request& asked) {
  // Listed geometry is a reference for the choice among all solutions.
  if (!asked.is_incremental && !asked.listed.empty()) return {};
  system_.last_solution.take_in_members();
  HXL3_evaluated found{.changes = node_lists_.changes,
                       .has_new_plan = system_.last_solution.has_new_graph(),
                       .is_whole_model = false};
  renew_constraints_of_moved(found.changes);
  if (const auto motion = HXL3_frustum::HXL3_motion_of_all()) system_.motion_history.transform(*motion);
  return found;
}

const char* HXL3_evaluation::find_plan_obstacle(const HXL3_evaluated& found,
                                                const HXL3_evaluation_request& asked) const {
  if (found.is_whole_model) return "geometry is listed";
  const bool is_same_graph = system_.last_solution.has_same_graph();
  if (!system_.has_solution()) return "the model is new, or a change has discarded its solution";
  if (!found.has_new_plan && !is_same_graph) return "the changes have made the construction plan invalid";
  if (found.has_new_plan && !asked.listed.empty()) return "the model has changed, and geometry is listed";
  // What a standard evaluation leaves unsolved contradicts itself, and has no solution in another mode
  // either.
  const bool is_as_left =
      !asked.is_incremental && found.changes.are_none() && system_.mode == HXL3_EVALUATE_STANDARD;
  if (system_.mode != asked.mode && !is_as_left) return "the mode is another one";
  if (system_.was_moved && contradictions_.count_unsatisfied() > 0)
    return "a move has left constraints unsatisfied, which may have a solution from here";
  return nullptr;
}

// --- Placing the whole model ---

HXL3_evaluated HXL3_evaluation::place_all(const HXL3_evaluation_request& asked, bool are_new_parts_stuck) {
  const HXL3_timer timer("HXL3_idimension_system::resolve");
  HXL3_moved_start start(node_lists_);
  // After a change, constraints that contradicted others may hold, or all geometry may be back.
  const bool may_all_hold = !contradictions_.is_empty() || system_.motion_history.has_left_plan();
  if (asked.listed.empty() && system_.is_computed() && may_all_hold && HXL3_all_satisfied(node_lists_)) {
    node_lists_.motions_within_sets.clear();  // sides are read from the present positions
    start.move_here();
  }
  reset();
  HXL3_restore_creation_order(node_lists_);
  system_.mode = asked.mode;
  contradictions_.forget();
  HXL3_model_placement(system_, asked.listed).run(start, !are_new_parts_stuck);
  std::vector<HXL3_g_node*> bodies = HXL3_find_free_bodies(node_lists_);
  if (plan_.is_complete && plan_.has_underdetermined_steps()) HXL3_make_motion_sparse(system_, bodies);
  HXL3_choose_among_solutions(system_, asked.listed);
  find_reasons();
  return {.moved = {std::move(bodies)}};
}

void HXL3_evaluation::find_reasons() {
  HXL3_reshape_dependent_geometry(node_lists_);
  contradictions_.find_reasons();
}
