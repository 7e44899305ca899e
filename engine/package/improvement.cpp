// Evaluations, and what is tried when they leave something unsatisfied.

#include <string>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/host/settings.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"
#include "engine/trace/trace.h"
#include "platform/process_time.h"

namespace {

void evaluate(eng_s* package, HXL3_evaluate_mode mode) {
  if (package->as_package->solver == nullptr) return;
  ZYRDimensionSystem3* const solver = package->as_package->solver->get();
  fichier_trace_hxl(solver, '1');
  const std::int64_t start = HXL3_process_time();
  {
    const current_evaluation scope(package);
    if (package->is_sequential() != 0)
      solver->re_evaluate(0, HXL3_EVALUATE_STANDARD);
    else
      solver->evaluate(mode);
  }
  if (std::ofstream* const out = package == SET_A_LOGGER ? fichier_mov(1) : nullptr)
    *out << "\n CPU " << (solver->solver_kind() == 2 ? "PQV" : "HXL") << " : " << HXL3_process_time() - start
         << '\n';
  fichier_trace_hxl(solver, '2');
}

// Those of packages below were solved with them; those of steps to come aren't active yet.
std::vector<eng_d*> unsatisfied(eng_s* package) {
  std::vector<eng_d*> result;
  for (eng_c* each : constraints_of(package)) {
    if (each->non_de_type_fixe() == 0 || each->is_activated_in_HXL() == 0) continue;
    if (!holds(static_cast<eng_d*>(each))) result.push_back(static_cast<eng_d*>(each));
  }
  return result;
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

// Leaves out what contradicts the rest until that holds. Answers whether it does.
bool place_rest(eng_s* package) {
  for (;;) {
    tried_motions tried(package);
    if (traces_in_detail()) open_trace() << "evaluation HXL\n";
    package->evaluation(1);
    finding found = analyse(package);
    const std::vector<eng_d*> failing = unsatisfied(package);
    trace_unsatisfied(failing);
    if (package->is_sequential() != 0) return failing.empty() && found.constraints.empty();
    if (failing.empty()) return true;
    if (!leave_out_least_important(package, found)) return false;
  }
}

}  // namespace

void tried_motions::take_back() {
  for (; !list_.empty(); list_.pop_back()) {
    double matrix[4][4];
    list_.back().second.inverse().to_4x4(matrix);
    list_.back().first->maj_and_apply(matrix);
  }
}

void eng_s::evaluation(int mode) {
  evaluate(this, mode == 2 ? HXL3_EVALUATE_RELAXATION : HXL3_EVALUATE_STANDARD);
}

int eng_s::solve_optimize() {
  if (as_package->solver == nullptr) return 1;
  present_solve solve(this);
  bool rest_holds = false;
  do {
    rest_holds = place_rest(this);
  } while (solve.take_up_changed());
  const bool may_release = MODE_SOLVE >= 2 && !has_text(SHPPO);
  const bool has_failed = !rest_holds || (!may_release && !as_package->contradictions.empty());
  solve.end(has_failed);
  return has_failed;
}

// --- The same, step by step ---

int eng_s::modification(int& gives_up, int& n, ZYR_dim_status*& statuses, eng_c**& constraints) {
  const bool goes_on =
      n > 0 && as_package->solver != nullptr && is_sequential() == 0 &&
      leave_out_least_important(this, {{constraints, constraints + n}, {statuses, statuses + n}});
  gives_up = !goes_on;
  return goes_on;
}
int eng_s::reinjection() {
  const bool has_any = !as_package->contradictions.empty();
  take_up_all(this);
  return has_any;
}
void eng_s::annuler() { take_up_all(this); }

void eng_s::remise_a_jour(int end_of_drag) {
  if (end_of_drag == 0) return;
  as_package->n_drag_steps = 0;
  as_package->is_in_drag = false;
  if (as_package->solver != nullptr) as_package->solver->let_go();
}

// A solve makes none: a value that doesn't fit as a value doesn't as a rule either.
void eng_s::annule_all_rigid_dimensions() {}
