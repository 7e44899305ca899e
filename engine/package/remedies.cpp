// Solves one package: evaluates it, and tries remedies as long as constraints are unsatisfied.

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/host/engine_values.h"
#include "engine/host/settings.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/package/package_solver.h"
#include "engine/package/solve.h"

namespace {

// One evaluation with its motions, which are undone unless they are reported.
struct attempt {
  eng_s* const package;
  const std::vector<eng_d*> restored_contacts;
  pending_motions motions;
  evaluation_result result;

  explicit attempt(eng_s* evaluated)
      : package(evaluated),
        restored_contacts(restore_drawn_contacts(evaluated)),
        motions(evaluated),
        result(evaluate_and_check(evaluated)) {}
};

enum class effect {
  evaluated,  // the result is up to date. If constraints are still unsatisfied, the next remedy is tried
  solved,     // all constraints are satisfied
  released,   // a constraint was released: the package has to be evaluated again
};

// --- Remedies ---

bool always(eng_s*) { return true; }
bool may_change_constraints(eng_s* package) { return !has_text(SHPPO) && package->is_sequential() == 0; }
bool may_release(eng_s* package) {
  return MODE_SOLVE >= 2 && may_change_constraints(package) && package->as_package->n_drag_steps == 0;
}
bool may_convert_distances(eng_s* package) {
  return !package->as_package->solver->is_built_in() && may_change_constraints(package);
}

effect try_reversed_contacts(attempt& now) {
  reverse_contacts(now.package, now.motions, now.result, now.restored_contacts);
  return effect::evaluated;
}

// An alternative back-end may fail to satisfy a distance from a plane, but find a coincidence with the
// parallel plane at that distance.
effect try_coincidences(attempt& now) {
  eng_s* const package = now.package;
  try {
    if (package->eventually_convert_distances() == 0) return effect::evaluated;
    package->evaluation(1);
  } catch (...) {
    package->eventually_reset_distances();
    throw;
  }
  package->eventually_reset_distances();
  if (!find_unsatisfied(package).empty()) return effect::evaluated;
  now.result = {};
  return effect::solved;
}

effect release_from_solver(attempt& now) {
  eng_c* const least = find_least_important(now.result.conflicts);
  if (least == nullptr) return effect::evaluated;
  const bool is_dimension = least->non_de_type_fixe() != 0;
  const bool was_left_out_by_solver = is_dimension && now.package->as_package->solver->is_built_in();
  if (was_left_out_by_solver) return effect::evaluated;
  release(now.package, least);
  return effect::released;
}

// In the order in which they are tried.
constexpr struct {
  bool (*applies)(eng_s*);
  effect (*apply)(attempt&);
} remedies[] = {
    {always, try_reversed_contacts},
    {may_convert_distances, try_coincidences},
    {may_release, release_from_solver},
};

effect apply_remedies(attempt& now) {
  for (const auto& [applies, apply] : remedies) {
    if (now.result.unsatisfied.empty()) break;
    if (!applies(now.package)) continue;
    const effect last = apply(now);
    if (last != effect::evaluated) return last;
  }
  return effect::evaluated;
}

evaluation_result evaluate_with_remedies(eng_s* package) {
  if (undo_last_solve(package)) return {};
  for (;;) {
    attempt now(package);
    const effect last = apply_remedies(now);
    if (last == effect::released) continue;
    eng_s::package_data& data = *package->as_package;
    const bool has_moved = !now.motions.all().empty();
    if (last != effect::solved && (data.has_lost_constraint || has_moved)) {
      data.last_motions = now.motions.all();
      // A package is only notified of the deletion of elements that it lists.
      std::erase_if(data.last_motions, [package](const auto& each) {
        return !contains(each.first->as_element->packages, package);
      });
    }
    now.motions.report();
    return now.result;
  }
}

// Restores the released constraints at the end of a solve, also after an exception.
class scoped_release {
 public:
  explicit scoped_release(eng_s* package) : package_(package) {}
  ~scoped_release() { restore_released(package_); }
  scoped_release(const scoped_release&) = delete;
  scoped_release& operator=(const scoped_release&) = delete;

 private:
  eng_s* const package_;
};

}  // namespace

int eng_s::solve_optimize() {
  if (as_package->solver == nullptr) return 1;
  const scoped_release released(this);
  const auto [found_conflicts, unsatisfied] = evaluate_with_remedies(this);
  conflict_list& conflicts = as_package->conflicts = found_conflicts;
  as_package->has_lost_constraint = false;
  as_package->solved_at = latest_change();
  // If the host allows releasing constraints, a solve that leaves only releasable ones unsatisfied has
  // succeeded.
  const auto is_released = [&](eng_d* each) {
    return each->as_constraint->is_released ||
           (may_release(this) && priority_of(each) > 0 && is_in_conflict(conflicts, each));
  };
  const bool has_failed =
      !std::ranges::all_of(unsatisfied, is_released) || (is_sequential() != 0 && !conflicts.empty());
  for (eng_d* each : unsatisfied) {
    if (!is_in_conflict(conflicts, each)) conflicts.push_back({each, ZYR_NOT_CONSISTENT});
    if (!has_failed && !each->as_constraint->is_released) each->logaction("has been released");
    for (eng_c* marked = each; marked != nullptr; marked = marked->get_duplique())
      has_failed ? marked->unset_ignored() : marked->set_ignored();
  }
  return has_failed;
}

// --- Single changes, for a host that controls the solve itself ---

namespace {

bool convert_distances(eng_s* package, const conflict_list&) {
  return package->eventually_convert_distances() != 0;
}

// The values in conflict become as binding as a parallelism or coincidence.
bool make_values_rigid(eng_s*, const conflict_list& conflicts) {
  bool is_changed = false;
  for (const conflicting_constraint& each : conflicts) {
    const bool has_value = constraint_type::of(each.constraint->type_viewforhxl()).has_value;
    if (each.status != ZYR_OVER_DEFINED || !has_value) continue;
    eng_d& dimension = *static_cast<eng_d*>(each.constraint);
    if (dimension.get_rigidity() != 0) continue;
    dimension.set_rigidity(1);
    dimension.as_dimension->is_temporarily_rigid = is_changed = true;
    dimension.logaction("has been declared as being a  rigid dimension ");
  }
  return is_changed;
}

bool release_least_important(eng_s* package, const conflict_list& conflicts) {
  eng_c* const least = find_least_important(conflicts);
  if (least == nullptr) return false;
  package->annule_all_rigid_dimensions();  // which haven't helped
  release(package, least);
  for (eng_c* each : constraints_of(package))
    if (each->as_constraint->is_released) each->set_ignored();
  return true;
}

// The smallest change first. A solve doesn't make values rigid: in thousands of conflicts, that has never
// helped.
constexpr struct {
  bool (*applies)(eng_s*);
  bool (*apply)(eng_s*, const conflict_list&);
} changes[] = {
    {may_change_constraints, convert_distances},
    {may_release, make_values_rigid},
    {may_release, release_least_important},
};

}  // namespace

int eng_s::modification(int& gives_up, int& n, ZYR_dim_status*& statuses, eng_c**& constraints) {
  conflict_list conflicts;
  for (int i = 0; i < n; ++i) conflicts.push_back({constraints[i], statuses[i]});
  const bool is_changed = std::ranges::any_of(
      changes, [&](const auto& each) { return each.applies(this) && each.apply(this, conflicts); });
  gives_up = !is_changed;
  return is_changed;
}

void eng_s::annule_all_rigid_dimensions() {
  for (eng_d* each : dimensions_of(this)) {
    if (!std::exchange(each->as_dimension->is_temporarily_rigid, false)) continue;
    each->set_rigidity(0);
    each->logaction("has been reseted as being a  non rigid dimension ");
  }
}

int eng_s::reinjection() {
  if (is_sequential() != 0) return 0;  // its constraints are active only during their steps
  throw_if_busy(this);
  std::vector<eng_d*> released = dimensions_of(this);
  std::erase_if(released, [](eng_d* each) { return !each->as_constraint->is_released; });
  restore_released(this);
  solve_optimize();
  return std::ranges::any_of(released, is_satisfied);
}

void eng_s::annuler() {
  throw_if_busy(this);
  for (eng_c* each : as_package->constraints)
    if (each->as_constraint->is_released) each->unset_ignored();
  restore_released(this);
  annule_all_rigid_dimensions();
  eventually_reset_distances();
}

void eng_s::remise_a_jour(int end_of_drag) {
  if (end_of_drag == 0) return annuler();
  throw_if_busy(this);
  annule_all_rigid_dimensions();
  eventually_reset_distances();
  as_package->n_drag_steps = 0;
  as_package->is_in_drag = false;
  if (as_package->solver != nullptr) as_package->solver->end_drag();
}
