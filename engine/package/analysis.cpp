// Queries after an evaluation: conflicts, degrees of freedom, redundant constraints.

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/lists.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"
#include "engine/trace/trace.h"

namespace {

// Lists the active constraints that aren't met. Those the solver left unchanged are checked
// against the geometry and reported as inconsistent if they fail; the others keep the status from
// the solver.
conflict_list read_unsatisfied(eng_s* package) {
  conflict_list result;
  for (eng_d* each : dimensions_of(package)) {
    if (each->is_activated_in_HXL() == 0) continue;
    const ZYR_dim_status status = each->get_status();
    // The solver doesn't check constraints between fixed bodies.
    if (status == ZYR_NOT_CHANGED && !is_satisfied(each))
      result.push_back({each, ZYR_NOT_CONSISTENT});
    else if (status == ZYR_OVER_DEFINED || status == ZYR_NOT_CONSISTENT)
      result.push_back({each, status});
  }
  return result;
}

// Free and instantaneous freedoms along a normal become the same host status, so that difference
// is lost. Unlisted values become "not used".
ZYRSolverDofStatus status_of(HXL3_dof_status status) {
  switch (status) {
    case HXL3_DOF_STATIC: return ZYR_FREEDOM_FIXED;
    case HXL3_DOF_FREE: return ZYR_FREEDOM_FREE;
    case HXL3_DOF_INSTANTANEOUS: return ZYR_FREEDOM_FOR_AN_INSTANT;
    case HXL3_DOF_STATIC_NORMAL: return ZYR_FREEDOM_FIXED_ALONG_NORMAL;
    case HXL3_DOF_FREE_NORMAL:
    case HXL3_DOF_INSTANTANEOUS_NORMAL: return ZYR_FREEDOM_IN_PLANE;
    default: return ZYR_FREEDOM_NOT_USED;
  }
}

}  // namespace

// Returns the unsatisfied constraints, followed by the fix constraints that take part. This isn't
// a pure query: it may evaluate the package again in mode 2, which can change the statuses.
conflict_list find_conflicts(eng_s* package) {
  if (package->as_package->solver == nullptr) return {};
  conflict_list conflicts = read_unsatisfied(package);
  // The built-in solver finds the same conflicts in relaxation mode.
  const bool may_relax = package->as_package->version <= 1 && package->solved_by() != 1;
  // Asks the constraint for its status instead of using the one in the list. An unchanged
  // constraint that failed the geometric check is listed as inconsistent, but doesn't start a
  // relaxation.
  const auto is_inconsistent = [](const conflicting_constraint& each) {
    return each.constraint->get_status() == ZYR_NOT_CONSISTENT;
  };
  if (may_relax && std::ranges::any_of(conflicts, is_inconsistent)) {
    fichier_trace(" apres echec evaluate tentative en mode RELAXATION ", nullptr, nullptr);
    package->evaluation(2);
    // The evaluation may have changed the statuses, so the first list is replaced, not extended.
    conflicts = read_unsatisfied(package);
  }

  // Two fix constraints on the bodies of these constraints are part of the conflict.
  std::vector<eng_n*> bodies;
  // A body shared by several constraints is listed more than once, which doesn't matter because
  // the list is only searched.
  for (const conflicting_constraint& each : conflicts)
    std::ranges::copy(bodies_at(package, each.constraint), std::back_inserter(bodies));
  conflict_list fixes;
  for (eng_c* each : constraints_of(package)) {
    // The value 0 marks a fix constraint, and only for those is the fixed body read below.
    const bool is_active_fix = each->non_de_type_fixe() == 0 && each->is_activated_in_HXL() != 0;
    if (is_active_fix && contains(bodies, each->as_constraint->fixed))
      fixes.push_back({each, ZYR_NOTHING_TO_REPORT});
  }
  // A single fix can't contradict a constraint, since the other body can still move. Example: a
  // distance of 10 between two fixed bodies that are 12 apart adds both fixes; with one body
  // fixed, none is added.
  if (fixes.size() >= 2) std::ranges::copy(fixes, std::back_inserter(conflicts));
  return conflicts;
}

// The two arrays run in parallel: statuses[i] belongs to constraints[i]. The caller must release
// both with delete[]. Without conflicts, n is 0 and both are null.
int eng_s::analyse(int& n, ZYR_dim_status*& statuses, eng_c**& constraints) {
  const conflict_list conflicts = find_conflicts(this);
  std::vector<ZYR_dim_status> all_statuses;
  std::vector<eng_c*> all_constraints;
  for (const conflicting_constraint& each : conflicts) {
    all_constraints.push_back(each.constraint);
    all_statuses.push_back(each.status);
  }
  statuses = new_array(all_statuses, n);
  constraints = new_array(all_constraints, n);
  return 0;
}

// Evaluates the package and asks the solver how the body can still move. All outputs are written
// on a normal return, even if the body is unknown to the solver, so the return value must be
// checked before they are used.
ZYRSolverDoF eng_s::analyzedof2(eng_s* body, int& lasting_rotations, int& instant_rotations,
                                int& lasting_translations, int& instant_translations,
                                ZYRSolverDofStatus& point_1_status, double* point_1,
                                ZYRSolverDofStatus& axis_1_status, double* axis_1,
                                ZYRSolverDofStatus& point_2_status, double* point_2,
                                ZYRSolverDofStatus& axis_2_status, double* axis_2,
                                ZYRSolverDofStatus& translation_1_status, double* translation_1,
                                ZYRSolverDofStatus& translation_2_status, double* translation_2) {
  // These initial values are what the caller receives when the solver isn't asked.
  HXL3_freedoms freedoms;
  HXL3_dof_result_status result = HXL3_DOF_UNKNOWN;
  if (as_package->solver != nullptr && body != nullptr && as_package->solver->node_of(body) != nullptr) {
    // A package that was drawn satisfied isn't solved, so its fixed elements may be unknown to the solver.
    // The package that was dragged last isn't fixed here.
    const scoped_value no_fixer(PAQUET_A_FIXER, static_cast<eng_s*>(nullptr));
    // The order matters: the fixed elements are brought up to date, then evaluated, and only then
    // is the solver asked, so that its answer reflects them.
    update_fixed_elements(this, {});
    evaluation(1);
    // Stays in force until the end of the block, and so covers the solver call and the rethrow.
    const current_evaluation scope(this);
    package_solver& solver = *as_package->solver;
    result = solver->underdefined_dof(solver.node_of(body), freedoms);
    // If this throws, none of the outputs has been written yet.
    pending_error::rethrow();
  }

  lasting_rotations = freedoms.finite_rotations;
  instant_rotations = freedoms.instantaneous_rotations;
  lasting_translations = freedoms.finite_translations;
  instant_translations = freedoms.instantaneous_translations;
  // Each vector needs room for three values. They are copied whatever the status is, so the status
  // decides whether they mean anything.
  const auto write = [](const HXL3_freedom& freedom, ZYRSolverDofStatus& status, double* vector) {
    status = status_of(freedom.kind);
    std::copy_n(freedom.vector, 3, vector);
  };
  write(freedoms.rotation_point_1, point_1_status, point_1);
  write(freedoms.rotation_axis_1, axis_1_status, axis_1);
  write(freedoms.rotation_point_2, point_2_status, point_2);
  write(freedoms.rotation_axis_2, axis_2_status, axis_2);
  write(freedoms.translation_1, translation_1_status, translation_1);
  write(freedoms.translation_2, translation_2_status, translation_2);
  return result == HXL3_DOF_SUCCEED         ? ZYR_FREEDOMS_ANSWERED
         : result == HXL3_DOF_NOT_EVALUATED ? ZYR_FREEDOMS_NOT_EVALUATED
                                            : ZYR_FREEDOMS_UNKNOWN;
}

void eng_s::isormakeredundant(eng_c* constraint, int& is_redundant, int& n1, eng_c**& list1, int& n2,
                              eng_c**& list2) {
  // The outputs are cleared before the first return, so a constraint without a node yields "not
  // redundant" and two empty lists.
  is_redundant = n1 = n2 = 0;
  list1 = list2 = nullptr;
  d_node* const node = constraint == nullptr ? nullptr : constraint->as_constraint->node;
  if (node == nullptr || as_package->solver == nullptr) return;
  void **objects1 = nullptr, **objects2 = nullptr;
  (*as_package->solver)->isormakeredundant(node, is_redundant, n1, objects1, n2, objects2);
  // Copies the solver's array into a typed one for the caller to release, then deletes the
  // original. With n = 0, the result is null and nothing is copied.
  const auto take_over = [](int n, void** objects) {
    eng_c** const result = n > 0 ? new eng_c*[static_cast<std::size_t>(n)] : nullptr;
    // The pointers must be cast from void* to eng_d* first and only then converted to eng_c*. A
    // direct cast to the base class would skip any adjustment of the address.
    std::transform(objects, objects + n, result, [](void* object) { return static_cast<eng_d*>(object); });
    delete[] objects;
    return result;
  };
  list1 = take_over(n1, objects1);
  list2 = take_over(n2, objects2);
}

// Returns the first match in the order of the package, or null. The order of the ends counts: a
// constraint from A to B isn't found when asked for B and A.
eng_d* eng_s::associatedconstraint(ZYR_type_cst type, eng_n* first, eng_n* second) {
  for (eng_c* each : constraints_of(this)) {
    // Fix constraints are skipped before the cast to eng_d below, which isn't checked at run time.
    if (each->non_de_type_fixe() == 0 || each->type() != type) continue;
    const auto [a, b] = selected_ends(each);
    // The null tests keep a constraint with a missing end from matching a null argument.
    if (a != nullptr && b != nullptr && a == first && b == second) return static_cast<eng_d*>(each);
  }
  return nullptr;
}
