/*
 * Turns public requests to evaluate, re-evaluate, reset, undo, move and drag into lambdas that run
 * on the system's driver. A lambda goes to HXL3_call or HXL3_call_refreshed together with the
 * function's name and the arguments for the journal, and its result comes back through that call.
 * Evaluation, reset and undo go to the driver's `evaluation` part, drags to its `drag` part. The
 * older forms share one more wrapper, which starts a new history after the work, so their order of
 * steps matters.
 */
#include "interface/call.h"
#include "interface/hxl3.h"

using system_driver = HXL3_idimension_system;

// --- Evaluations ---

void HXL3_evaluate(HXL3_dimension_system* system, HXL3_evaluate_mode mode) {
  // The empty list means that no geometry is named to stay in place. The lambda refers to the
  // parameters of this function, so it must not be kept beyond the call.
  HXL3_call_refreshed(
      "HXL3_evaluate", system, [&](system_driver& current) { current.evaluation.evaluate({}, mode); }, mode);
}

void HXL3_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, HXL3_evaluate_mode mode) {
  // `n` and `list` are needed twice: as a span for the driver, and as a counted array for the
  // journal.
  const auto work = [&](system_driver& current) { current.evaluation.evaluate(HXL3_span_of(n, list), mode); };
  HXL3_call_refreshed("HXL3_evaluate", system, work, n, HXL3_journal_array{list, n}, mode);
}

// `full` goes only to the journal and doesn't reach the driver, so both values lead to the same
// work.
HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, bool full, HXL3_evaluate_mode mode) {
  const auto work = [&](system_driver& current) { return current.evaluation.re_evaluate({}, mode); };
  return HXL3_call_refreshed("HXL3_re_evaluate", system, work, full, mode);
}

HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, bool full,
                                 HXL3_evaluate_mode mode) {
  const auto work = [&](system_driver& current) {
    return current.evaluation.re_evaluate(HXL3_span_of(n, list), mode);
  };
  return HXL3_call_refreshed("HXL3_re_evaluate", system, work, n, HXL3_journal_array{list, n}, full, mode);
}

void HXL3_reset(HXL3_dimension_system* system) {
  // The reset has no arguments besides the system, so the journal gets only the name.
  HXL3_call("HXL3_reset", system, [](system_driver& current) { current.evaluation.reset(); });
}

void HXL3_undo_evaluation(HXL3_dimension_system* system, HXL3_undo_mode mode) {
  const auto work = [&](system_driver& current) { current.evaluation.undo_evaluation(mode); };
  HXL3_call("HXL3_undo_evaluation", system, work, mode);
}

// --- Moves and drags ---

HXL3_m_and_e_outcome HXL3_move_and_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                            const double (*const* transforms)[4], const double* values,
                                            HXL3_move_eval_mode mode) {
  // The journal shows the mode and the result of this function as numbers.
  const auto work = [&](system_driver& current) {
    // What earlier evaluations found out is discarded before the geometry moves, so the evaluation
    // can't continue from their construction plan. This calls the driver directly instead of
    // HXL3_reset, so it stays part of the same call.
    current.evaluation.reset();
    return static_cast<int>(
        current.evaluation.move_and_evaluate(HXL3_span_of(n, list), transforms, values, mode));
  };
  // The cast reverses the one in the lambda, so the caller gets the same outcome that the driver
  // returned. `transforms` and `values` run parallel to `list`: entry i of each belongs to
  // geometry i, and all three are journaled with length `n`.
  return static_cast<HXL3_m_and_e_outcome>(HXL3_call_refreshed(
      "HXL3_move_and_evaluate", system, work, n, HXL3_journal_array{list, n},
      HXL3_journal_array{transforms, n}, HXL3_journal_array{values, n}, static_cast<int>(mode)));
}

HXL3_solve_type HXL3_dynamic_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                      const double (*transform)[4], HXL3_drag_result* result,
                                      HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                      HXL3_drag_option option) {
  const auto work = [&](system_driver& current) {
    // The transform is passed on unchanged, not accumulated here. To drag by 2 and then by 3 more,
    // the caller passes a translation by 2 first and by 5 next.
    return current.drag.dynamic_evaluate(HXL3_span_of(n, list), transform, result, transformation, mode,
                                         option);
  };
  return HXL3_call("HXL3_dynamic_evaluate", system, work, n, HXL3_journal_array{list, n}, transform,
                   HXL3_journal_output{result}, transformation, mode, option);
}

HXL3_solve_type HXL3_dynamic_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                          const double* point, const double* direction,
                                          HXL3_drag_result* result, HXL3_drag_mode mode,
                                          HXL3_drag_option option) {
  const auto work = [&](system_driver& current) {
    // The single handle becomes a list of length 1 that points at the parameter itself, so the
    // span is valid only while this function runs. The driver overload is the same one that
    // HXL3_dynamic_evaluate_ray2 uses.
    return current.drag.dynamic_evaluate({&geometry, 1}, point, direction, result, mode, option);
  };
  return HXL3_call("HXL3_dynamic_evaluate_ray", system, work, geometry, HXL3_journal_array{point, 3},
                   HXL3_journal_array{direction, 3}, HXL3_journal_output{result}, mode, option);
}

HXL3_solve_type HXL3_dynamic_evaluate_ray2(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                           const double* point, const double* direction,
                                           HXL3_drag_result* result, HXL3_drag_mode mode,
                                           HXL3_drag_option option) {
  const auto work = [&](system_driver& current) {
    // The order of the list matters: the first geometry is the one drawn to the ray, and the
    // others keep their distance from it.
    return current.drag.dynamic_evaluate(HXL3_span_of(n, list), point, direction, result, mode, option);
  };
  return HXL3_call("HXL3_dynamic_evaluate_ray2", system, work, n, HXL3_journal_array{list, n},
                   HXL3_journal_array{point, 3}, HXL3_journal_array{direction, 3},
                   HXL3_journal_output{result}, mode, option);
}

// --- Older forms, which can't be undone. The journal shows whether the evaluation was incremental ---

namespace {

// Runs `work` so that undo can't return to the state before it. `work` has to return an
// HXL3_solve_type, which travels through the call as a bool.
template <class Work, class... Arguments>
HXL3_solve_type call_without_undo(const char* name, HXL3_dimension_system* system, const Work& work,
                                  const Arguments&... arguments) {
  const auto without_undo = [&](system_driver& current) {
    // The cache has to be up to date before the work uses the model, so this comes first.
    current.building.update_cache();
    const HXL3_solve_type type = work(current);
    // The history begins only after the work, so it starts from the new state. Begun earlier, it
    // would leave the evaluation open to undo. If the work throws, this step is not reached.
    current.present_step.begin_history();
    return type == HXL3_INCREMENTAL;
  };
  // True becomes HXL3_INCREMENTAL again, and false becomes HXL3_FULL. Any type other than
  // HXL3_INCREMENTAL would therefore also be returned as HXL3_FULL.
  return HXL3_call(name, system, without_undo, arguments...) ? HXL3_INCREMENTAL : HXL3_FULL;
}

}  // namespace

HXL3_solve_type HXL3_old_re_evaluate(HXL3_dimension_system* system, bool full) {
  const auto work = [&](system_driver& current) {
    // This form has no mode parameter, so the standard mode is fixed here. As in HXL3_re_evaluate,
    // `full` is only journaled.
    return current.evaluation.re_evaluate({}, HXL3_EVALUATE_STANDARD);
  };
  return call_without_undo("HXL3_old_re_evaluate", system, work, full);
}

HXL3_solve_type HXL3_old_transform_and_evaluate(HXL3_dimension_system* system, int n,
                                                HXL3_g_node* const* list, const double (*transform)[4],
                                                HXL3_drag_mode mode, HXL3_drag_result* result,
                                                HXL3_drag_transformation transformation) {
  const auto work = [&](system_driver& current) {
    // With HXL3_DRAG_POSSIBLE, a drag that stops short of its target because of constraints still
    // counts as a success.
    return current.drag.dynamic_evaluate(HXL3_span_of(n, list), transform, result, transformation, mode,
                                         HXL3_DRAG_POSSIBLE);
  };
  // The journal arguments follow the parameter order of this function, with `mode` before
  // `result`, while the driver takes `mode` after the transformation.
  return call_without_undo("HXL3_old_transform_and_evaluate", system, work, n, HXL3_journal_array{list, n},
                           transform, mode, HXL3_journal_output{result}, transformation);
}

HXL3_solve_type HXL3_old_transform_and_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                                    const double* point, const double* direction,
                                                    HXL3_drag_mode mode, HXL3_drag_result* result) {
  const auto work = [&](system_driver& current) {
    return current.drag.dynamic_evaluate({&geometry, 1}, point, direction, result, mode, HXL3_DRAG_POSSIBLE);
  };
  return call_without_undo("HXL3_old_transform_and_evaluate_ray", system, work, geometry,
                           HXL3_journal_array{point, 3}, HXL3_journal_array{direction, 3}, mode,
                           HXL3_journal_output{result});
}
