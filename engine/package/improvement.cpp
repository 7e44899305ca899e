// Evaluations, and what is tried when they leave something unsatisfied.

#include <memory>
#include <string>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/host/settings.h"
#include "engine/package/package.h"
#include "engine/package/records.h"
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

std::vector<eng_c*> as_told(const finding& found) {
  std::vector<eng_c*> result(found.constraints.size());
  std::ranges::transform(found.constraints, result.begin(), told_as);
  return result;
}

bool may_change(eng_s* package) { return !has_text(SHPPO) && package->is_sequential() == 0; }
bool may_release(eng_s* package) {
  return may_change(package) && MODE_SOLVE >= 2 && package->as_package->n_drag_steps == 0;
}

std::vector<eng_c*> released_in(eng_s* package) {
  std::vector<eng_c*> result;
  for (const auto& each : package->as_package->records)
    if (each->kind() == RELEASES) result.push_back(static_cast<modif_release&>(*each).released());
  return result;
}

// Without what was released before and still fails. So it is told from where the rest belongs what
// contradicts it. Answers what the rest holds without.
std::vector<eng_c*> place_rest_first(eng_s* package) {
  if (!may_release(package)) return {};
  const std::vector<eng_c*> released = still_failing(constraints_of(package));
  if (released.empty()) return {};
  for (eng_c* each : released) {
    package->as_package->records.push_back(std::make_unique<modif_release>(package, each));
    package->as_package->records.back()->retry();
  }
  package->evaluation(1);
  const bool holds = unsatisfied(package).empty();
  package->remise_a_jour(0);
  return holds ? released : std::vector<eng_c*>();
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

// When an error of the host ends a solve, what was tried is taken back.
class changes_for_a_solve {
 public:
  explicit changes_for_a_solve(eng_s* package) : package_(package) {}
  ~changes_for_a_solve() {
    auto& records = package_->as_package->records;
    for (; !has_ended_ && !records.empty(); records.pop_back()) {
      try {
        records.back()->cancel();
      } catch (...) {  // the host hears of the error that came first
      }
    }
  }
  changes_for_a_solve(const changes_for_a_solve&) = delete;
  changes_for_a_solve& operator=(const changes_for_a_solve&) = delete;

  void end() { has_ended_ = true; }

 private:
  eng_s* const package_;
  bool has_ended_ = false;  // a host's runtime may count its errors apart from ours
};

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
  bool is_satisfied = false, is_modified = false;
  as_package->contradicting.clear();
  changes_for_a_solve changes(this);
  const std::vector<eng_c*> released_before = place_rest_first(this);
  tried_motions tried(this);
  for (int gives_up = 0; gives_up == 0 && !is_satisfied;) {
    if (traces_in_detail()) open_trace() << "evaluation HXL\n";
    evaluation(1);
    finding found = ::analyse(this);
    const std::vector<eng_d*> rest = unsatisfied(this);
    trace_unsatisfied(rest);
    int n = static_cast<int>(found.constraints.size());
    is_satisfied = rest.empty() && (is_sequential() == 0 || n == 0);
    if (is_satisfied) break;
    as_package->contradicting = as_told(found);
    ZYR_dim_status* statuses = found.statuses.data();
    eng_c** constraints = found.constraints.data();
    if (modification(gives_up, n, statuses, constraints) != 0) is_modified = true;
    // The rest has gone back to where it holds without these.
    is_satisfied =
        !released_before.empty() && std::ranges::is_permutation(released_in(this), released_before);
  }
  if (is_modified && is_satisfied) {
    reinjection();
    remise_a_jour(0);
  } else if (is_modified) {
    annuler();
  }
  changes.end();
  return !is_satisfied;
}

// Tries what changes least first.
int eng_s::modification(int& gives_up, int& n, ZYR_dim_status*&, eng_c**& constraints) {
  auto& records = as_package->records;
  const std::size_t n_before = records.size();
  const auto try_out = [&records](std::unique_ptr<criteria> way) {
    try {
      if (!way->retry()) return;
    } catch (...) {
      way->cancel();
      throw;
    }
    records.push_back(std::move(way));
  };
  if (may_change(this)) try_out(std::make_unique<modif_distances>(this));
  if (records.size() == n_before && may_release(this)) {
    const std::vector<eng_c*> released = least_important({constraints, constraints + n});
    if (!released.empty() && as_package->tried != nullptr) as_package->tried->take_back();
    for (eng_c* each : released) try_out(std::make_unique<modif_release>(this, each));
  }
  gives_up = records.size() == n_before;
  return !gives_up;
}

// Some of what was released may hold after all, now that the rest does.
int eng_s::reinjection() {
  if (is_sequential() != 0) return 0;
  const auto& records = as_package->records;
  // The last solve has tried all that it has released as well.
  if (std::ranges::none_of(records, [](const auto& each) { return each->releases_anew(); })) return 0;
  // One alone has just failed beside the same rest, unless that has moved since.
  const bool has_moved = as_package->tried != nullptr && !as_package->tried->is_empty();
  if (records.size() == 1 && !has_moved) return 0;
  int result = 0;
  for (std::size_t i = records.size(); i > 0;) {
    criteria& record = *records[--i];
    if (record.kind() != RELEASES || record.single_unverified() || !record.is_applied()) continue;
    record.apply(0);
    tried_motions tried(this);
    if (traces_in_detail()) open_trace() << "evaluation HXL\n";
    evaluation(1);
    const std::vector<eng_d*> rest = unsatisfied(this);
    trace_unsatisfied(rest);
    if (rest.empty()) {
      result = 1;
      i = records.size();
    } else {
      if (i + 1 == records.size()) as_package->contradicting.clear();  // now it is known better
      std::ranges::copy(as_told(::analyse(this)), std::back_inserter(as_package->contradicting));
      tried.take_back();
      record.apply(1);
    }
  }
  return result;
}

void eng_s::annuler() {
  auto& records = as_package->records;
  for (; !records.empty(); records.pop_back()) records.back()->cancel();
}

void eng_s::remise_a_jour(int end_of_drag) {
  auto& records = as_package->records;
  for (; !records.empty(); records.pop_back()) records.back()->apply(0);
  if (end_of_drag == 0) return;
  as_package->n_drag_steps = 0;
  as_package->is_in_drag = false;
  if (as_package->solver != nullptr) as_package->solver->let_go();
}

// A solve makes none: a value that doesn't fit as a value doesn't as a rule either.
void eng_s::annule_all_rigid_dimensions() {}
