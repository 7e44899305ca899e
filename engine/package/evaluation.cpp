// One evaluation of a package by its solver.

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/mathematics/matrices.h"
#include "engine/package/package.h"
#include "engine/package/package_solver.h"
#include "engine/package/solve.h"
#include "engine/root.h"
#include "engine/trace/trace.h"
#include "platform/process_time.h"

namespace {

void evaluate(eng_s* package, HXL3_evaluate_mode mode) {
  if (package->as_package->solver == nullptr) return;
  ZYRDimensionSystem3* const solver = package->as_package->solver->get();
  fichier_trace_hxl(solver, '1');
  const std::int64_t start = HXL3_process_time();
  {
    // The block ends this scope right after the solver call, so the bookkeeping and tracing below
    // run outside it.
    const current_evaluation scope(package);
    // A sequential package ignores the mode, so asking for relaxation makes a difference only for
    // other packages.
    if (package->is_sequential() != 0)
      solver->re_evaluate(0, HXL3_EVALUATE_STANDARD);
    else
      solver->evaluate(mode);
  }
  package->as_package->solver->has_evaluated_values = true;
  package->as_package->solver->clear_own_motion();
  if (std::ofstream* const out = package == SET_A_LOGGER ? fichier_mov(1) : nullptr)
    *out << "\n CPU " << (solver->solver_kind() == 2 ? "PQV" : "HXL") << " : " << HXL3_process_time() - start
         << '\n';
  fichier_trace_hxl(solver, '2');
}

void trace_unsatisfied(const std::vector<eng_d*>& dimensions) {
  if (!traces_in_detail()) return;
  if (dimensions.empty()) {
    open_trace() << "toutes les contraintes actives verifiees\n";
    return;
  }
  std::string line =
      " nombre de contraintes actives non verifiees : " + std::to_string(dimensions.size()) + " : ";
  const char* separator = "";
  for (eng_d* each : dimensions) {
    line += separator + host::name_of(each->getAPP());
    separator = ", ";
  }
  open_trace() << line << '\n';
}

}  // namespace

// In a sequential package, the constraints of later steps aren't active yet.
std::vector<eng_d*> find_unsatisfied(eng_s* package) {
  std::vector<eng_d*> result;
  for (eng_d* each : dimensions_of(package)) {
    // A released constraint counts even while it isn't activated, so it is still listed when it
    // doesn't hold.
    const bool counts = each->is_activated_in_HXL() != 0 || each->as_constraint->is_released;
    if (counts && !is_satisfied(each)) result.push_back(each);
  }
  return result;
}

evaluation_result evaluate_and_check(eng_s* package) {
  if (traces_in_detail()) open_trace() << "evaluation HXL\n";
  const auto evaluate_once = [package] {
    package->evaluation(1);
    conflict_list conflicts = find_conflicts(package);
    return evaluation_result{std::move(conflicts), find_unsatisfied(package)};
  };
  evaluation_result result = evaluate_once();
  // The solver considers an unsatisfied constraint satisfied when a body has turned over and the constraint
  // now requires another side. The second evaluation asks for the sides again.
  const auto is_known = [&result](eng_d* each) { return is_in_conflict(result.conflicts, each); };
  // With A and B unsatisfied and only A in conflict, B is unexplained and everything is evaluated
  // again. With nothing unsatisfied, all_of is true and one evaluation is enough. The second
  // result replaces the first entirely, and there is no third attempt.
  if (!std::ranges::all_of(result.unsatisfied, is_known)) result = evaluate_once();
  trace_unsatisfied(result.unsatisfied);
  return result;
}

void eng_s::evaluation(int mode) {
  std::optional<pending_motions> motions;
  // If a list is already pending, the motions go there and reporting is left to its owner.
  // Otherwise this call keeps its own list and reports it once the evaluation has succeeded.
  if (as_package->pending == nullptr) motions.emplace(this);
  evaluate(this, mode == 2 ? HXL3_EVALUATE_RELAXATION : HXL3_EVALUATE_STANDARD);
  if (motions) motions->report();
}

void current_evaluation::receive(eng_n* element, double (*motion)[4]) {
  const bool is_stored = received_ == motions::stored;
  const engine_tolerances tolerance = tolerances();
  // Every step of a slow drag is below the tolerance, but their sum isn't.
  const double least = is_stored ? 0 : tolerance.linear / 5;
  // With a linear tolerance of 0.01, least is 0.002, so a shift of 0.001 is dropped here unless
  // motions are stored.
  if (egal_id2(motion, least, tolerance.size) != 0 || body_of(PAQUET_EVALUE, element) != nullptr) return;
  if (is_stored) return element->delayed(motion);
  if (PAQUET_EVALUE->as_package->pending == nullptr) return;  // a query, which moves nothing
  PAQUET_EVALUE->trace_mov(element, motion);
  // The element moves at once, but the motion is reported only after the evaluation.
  PAQUET_EVALUE->as_package->pending->add(element, read_motion(*motion));
}

// --- Pending motions ---

void pending_motions::add(eng_n* element, const HXL3_transform_3d& motion) {
  // Moving comes first, so a move that throws leaves no entry for undo to invert.
  move_without_report(element, motion);
  list_.emplace_back(element, motion);
}
// Goes from last to first because an element may occur twice and transforms don't commute: after A
// then B, the inverse of B has to be applied before that of A.
void pending_motions::undo() {
  for (; !list_.empty(); list_.pop_back())
    move_without_report(list_.back().first, list_.back().second.inverse());
}
void pending_motions::report() {
  // Emptying the list first keeps motions that have been reported from being undone later.
  const auto all = std::exchange(list_, {});
  for (auto each = all.begin(); each != all.end(); ++each) {
    try {
      report_motion(each->first, each->second);
    } catch (...) {
      // If the third of five reports throws, only the fourth and fifth return to the list, and the
      // first three stay moved.
      list_.assign(each + 1, all.end());  // the destructor undoes these
      throw;
    }
  }
}
