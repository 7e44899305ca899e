// A solve: the packages below first, then the package itself, then the report of unsatisfied constraints.

#include "engine/package/solve.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <ranges>
#include <unordered_map>
#include <utility>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"
#include "engine/package/package.h"

namespace {

// The host provides the positions of external elements. Packages are solved again if constraints on these
// elements are no longer satisfied.
void read_locations(eng_s* package) {
  for (eng_n* element : std::vector(elements_of(package))) {
    double definition[9] = {};
    if (element->de_type_extern() == 0) continue;
    if (!host::read_location(element->getAPP(), definition)) {
      element->resetlocation();  // its dimensions are measured where it is
      continue;
    }
    element->setbmat(definition);
    for (eng_c* each : std::vector(element->as_element->constraints)) {
      eng_s* const solved = each->inpaq();
      const bool is_valid = solved != nullptr && solved->as_package->solver && solved->isuptodate() != 0;
      if (!is_valid || each->non_de_type_fixe() == 0 || each->as_constraint->is_released) continue;
      if (!is_satisfied(static_cast<eng_d*>(each))) invalidate_last_solve(solved);
    }
  }
}

// --- Fixed elements ---

// The elements below that are fixed in all packages above them (eng_n::fixabsolute): bodies of this package,
// and single elements in bodies.
std::vector<eng_n*> find_absolutely_fixed(eng_s* package) {
  std::vector<eng_n*> found;
  std::vector<std::pair<eng_n*, bool>> open;  // and whether a package above is absolutely fixed
  const auto enter = [&open](eng_s* next, bool is_absolute) {
    for (eng_n* each : elements_of(next) | std::views::reverse) open.emplace_back(each, is_absolute);
  };
  for (enter(package, false); !open.empty();) {
    const auto [element, is_one_above] = open.back();
    open.pop_back();
    const bool is_absolute = is_one_above || element->fixabsolute() != 0;
    const bool is_body = element->getinv(nullptr) == package;
    if (is_absolute && (is_body || !is_package(element)))
      found.push_back(element);
    else if (is_package(element))
      enter(static_cast<eng_s*>(element), is_absolute);
  }
  return found;
}

// A released fix constraint doesn't fix its element.
bool is_to_be_fixed(eng_s* package, eng_n* element) {
  if (element == PAQUET_A_FIXER) return true;
  return element->is_specified_fixed() != 0 &&
         (element->rivet() == nullptr ||
          (element->rivet()->inpaq() == package && !element->rivet()->as_constraint->is_released));
}

// --- Reports: each host object once, with the status of its first constraint ---

struct report {
  std::vector<void*> objects;
  std::vector<ZYR_dim_status> statuses;

  bool add(eng_c* constraint, ZYR_dim_status status) {
    void* const object = constraint_of_host(constraint)->getAPP();
    if (object == nullptr || contains(objects, object)) return false;
    objects.push_back(object);
    statuses.push_back(status);
    return true;
  }
};

// Reports the released constraints, and those that conflict with them.
bool report_released(eng_s* package, const std::vector<eng_d*>& released) {
  if (released.empty()) return false;
  report all;
  for (eng_d* each : released) all.add(each, ZYR_NOTHING_TO_REPORT);
  int n_conflicting = 0, n_others = 0;
  for (const conflicting_constraint& each : package->as_package->conflicts)
    n_conflicting += all.add(each.constraint, ZYR_NOTHING_TO_REPORT);
  if (NEW_DIAG != nullptr) {
    for (eng_c* each : constraints_of(package)) n_others += all.add(each, ZYR_NOTHING_TO_REPORT);
  }
  close_fichier_mov();
  return host::report_ignored(package->getAPP(), all.objects, n_conflicting, n_others);
}

bool report_unsatisfied(eng_s* package) {
  conflict_list conflicts = package->as_package->conflicts;
  for (conflicting_constraint& each : conflicts) each.constraint = constraint_of_host(each.constraint);
  std::vector<eng_c*> unsatisfied;
  for (eng_d* each : unsatisfied_dimensions(package))
    if (each->is_activated_in_HXL() != 0)  // the others belong to later steps
      unsatisfied.push_back(constraint_of_host(each));
  if (unsatisfied.empty()) return false;

  const auto is_fix = [package](eng_c* each) {
    return contains(constraints_of(package), each) && each->non_de_type_fixe() == 0;
  };
  report all;
  for (const conflicting_constraint& each : conflicts)
    if (contains(unsatisfied, each.constraint) || is_fix(each.constraint))
      all.add(each.constraint, each.status);
  // The solver may have no status for a constraint, or consider it satisfied.
  for (eng_c* each : unsatisfied) all.add(each, ZYR_NOT_CONSISTENT);
  close_fichier_mov();
  return host::report_unsatisfied(package->getAPP(), all.objects, all.statuses);
}

// --- One package ---

bool solve_simultaneously(eng_s* package) {
  update_fixed_elements(package, {});
  int has_failed = package->solve_optimize();
  // The package that was dragged last is fixed only if the constraints allow it.
  if (PAQUET_A_FIXER != nullptr && PAQUET_A_FIXER->getinv(nullptr) == package &&
      (has_failed != 0 || !unsatisfied_dimensions(package).empty())) {
    const scoped_value no_fixer(PAQUET_A_FIXER, static_cast<eng_s*>(nullptr));
    update_fixed_elements(package, {});
    has_failed = package->solve_optimize();
  }
  if (has_failed != 0) return report_unsatisfied(package);
  int n;
  eng_d** stale;
  {
    const scoped_value is_checked(package->as_package->is_checked, true);
    package->isuptodate(n, stale);
  }
  const std::vector<eng_d*> unsatisfied(stale, stale + n);
  delete[] stale;
  return report_released(package, unsatisfied);
}

// A step of a sequence may move one end of a dimension past the other one. Dimensions that are satisfied at
// the start of the solve keep their half space, unless the host has specified it.
class preserved_sides {
 public:
  explicit preserved_sides(eng_s* package) : package_(package) {
    for (eng_d* each : dimensions_of(package)) {
      const auto [first, second] = selected_ends(each);
      const dimension_check now = check(*each);
      const bool has_side = now.fault == DIMENSION_SATISFIED && std::abs(now.side) == 1;
      if (!has_side || is_round(first) || is_round(second) || REFENGINE->get_space(each, first) != 0 ||
          REFENGINE->get_space(each, second) != 0)
        continue;
      auto& side = each->as_dimension->first_side;
      before_[each] = std::exchange(side, now.side);
    }
  }
  ~preserved_sides() {  // the host may have deleted some dimensions
    for (eng_d* each : dimensions_of(package_))
      if (const auto found = before_.find(each); found != before_.end())
        each->as_dimension->first_side = found->second;
  }
  preserved_sides(const preserved_sides&) = delete;
  preserved_sides& operator=(const preserved_sides&) = delete;

 private:
  eng_s* const package_;
  std::unordered_map<eng_d*, std::optional<int>> before_;
};

// Each element is placed against the elements of earlier steps, which are fixed.
bool solve_sequentially(eng_s* package) {
  // An exception may have interrupted the last step, and the host may have deleted constraints after a
  // report.
  const auto end_step = [package] {
    for (eng_c* each : constraints_of(package)) package->activecst(each, -1, 0);
  };
  end_step();
  const preserved_sides sides(package);
  bool stops = false;
  std::vector elements(elements_of(package));
  std::ranges::stable_sort(elements, {}, &eng_n::get_order);  // a step may have been inserted
  for (eng_n* element : elements) {
    const auto constraints = constraints_to_earlier_steps(element);
    std::vector<eng_n*> earlier;
    for (const auto& [constraint, member] : constraints) {
      package->activecst(constraint, 1, 1);
      if (member != element) earlier.push_back(member);
    }
    update_fixed_elements(package, earlier);
    if (package->solve_optimize() != 0) {
      stops = report_unsatisfied(package) || stops;
    } else {
      std::vector<eng_d*> unsatisfied;
      for (const auto& [constraint, member] : constraints) {
        eng_d* const dimension = static_cast<eng_d*>(constraint);
        if (!is_satisfied(dimension)) unsatisfied.push_back(dimension);
      }
      stops = report_released(package, unsatisfied) || stops;
    }
    end_step();
  }
  // Each step has replaced the conflicts of the one before. While a constraint of any step is unsatisfied,
  // the package isn't up to date.
  conflict_list& conflicts = package->as_package->conflicts;
  for (eng_d* each : unsatisfied_dimensions(package))
    if (!is_in_conflict(conflicts, each)) conflicts.push_back({each, ZYR_NOT_CONSISTENT});
  return stops;
}

// A satisfied package is solved too when the solver hasn't evaluated its values yet. Otherwise the solver
// would see a value for the first time when it changes, and treat the constraint as new.
bool needs_solve(eng_s* package) {
  const auto& solver = package->as_package->solver;
  return package->isuptodate() == 0 ||
         (solver && !solver->has_evaluated_values && package->is_sequential() == 0);
}

bool solve_without_drag(eng_s* package) {
  for (eng_c* each : std::vector(constraints_of(package))) each->refresh(1);
  if (!needs_solve(package) && !may_undo_last_solve(package)) {
    // The packages above are satisfied with the positions that the removed constraint has left.
    if (package->as_package->has_lost_constraint) package->as_package->last_motions.clear();
    return false;
  }
  const bool has_fixer = PAQUET_A_FIXER != nullptr && PAQUET_A_FIXER->getinv(nullptr) == package;
  bool stops = false;
  if (package->as_package->solver) {
    const scoped_value current(PAQUET_COURANT, package);
    stops = package->is_sequential() != 0 ? solve_sequentially(package) : solve_simultaneously(package);
  }
  if (has_fixer) PAQUET_A_FIXER = package;
  if (!stops) package->setuptodate(1);
  return stops;
}

}  // namespace

void update_fixed_elements(eng_s* package, std::vector<eng_n*> fixed) {
  package_solver& solver = *package->as_package->solver;
  solver.update_bodies();
  for (eng_n* each : elements_of(package)) {
    if (is_to_be_fixed(package, each)) fixed.push_back(each);
  }
  for (eng_n* each : find_absolutely_fixed(package)) {
    eng_n* const body = body_of(package, each);
    // A body without constraints doesn't move.
    if (body != nullptr && solver.node_of(body) == nullptr) continue;
    if (body != nullptr) solver.require_node(each);
    fixed.push_back(each);
  }
  solver.fix_only(fixed);
}

// Without the packages below. Returns whether the packages above must not be solved.
static bool solve_only(eng_s* package) {
  if (package->de_type_extern() != 0) {
    host::solve_extern(package->getAPP());
    return false;
  }
  const eng_s::package_data& data = *package->as_package;
  const bool stops = data.n_drag_steps != 0 ? drag_step(package) : solve_without_drag(package);
  if (data.solver) data.solver->clear_inner_motions();
  return stops;
}

// Throws when a callback solves a package while a package above is being solved: that would move its
// elements.
static void throw_if_being_solved(eng_s* package) {
  for (eng_s* each = package; each != nullptr; each = each->as_element->owner)
    if (each->as_package->is_busy || each->as_package->is_being_solved) throw ZYRInputError();
}

void eng_s::solvecourant(int& stop) {
  throw_if_being_solved(this);
  // This call doesn't visit the packages below, which may be the ones that are being solved.
  if (PAQUET_COURANT != nullptr && est_un_ancetre_de(PAQUET_COURANT) != 0) throw ZYRInputError();
  const scoped_value being_solved(as_package->is_being_solved, de_type_extern() == 0);
  stop = solve_only(this);
}

// The packages below have been solved. Returns whether the packages above must not be solved.
static bool solve_one_package(eng_s* package) {
  const bool is_extern = package->de_type_extern() != 0;  // the host may solve it with the engine
  const scoped_value being_solved(package->as_package->is_being_solved, !is_extern);
  const bool is_dragged = package == PAQUET_A_DRAGGER && ELEM_A_DRAGGER != nullptr && NBR_ELEM_A_DRAGGER > 0;
  const scoped_value in_step(TRANSFORMATION_UNIQUE, bool{is_dragged});
  if (is_dragged && ++package->as_package->n_drag_steps == 1) check_clashes_at_start(package);
  if (!is_extern) read_locations(package);  // the host may have moved elements since the last solve
  const bool stops = solve_only(package);
  read_locations(package);
  if (is_extern) package->setuptodate(1);  // so that the next change reaches the packages above
  return stops;
}

bool solve_with_all_below(eng_s* package, std::vector<eng_n*>& leaves) {
  struct visit {
    eng_s* package;
    std::vector<eng_n*> elements;
    std::size_t next = 0;
  };
  std::vector<visit> packages;  // each lies in the one before it
  const auto begin = [&packages](eng_s* each) {
    throw_if_being_solved(each);
    // The planes of converted distances aren't elements of the host, and may be deleted during the solve.
    if (each->as_package->n_drag_steps == 0) each->eventually_reset_distances();
    packages.push_back({each, elements_of(each)});
  };
  for (begin(package); !packages.empty();) {
    auto& [present, elements, next] = packages.back();
    const bool is_last = next > 0 && present->is_sequential() != 0;
    if (next < elements.size() && !is_last) {
      eng_n* const element = elements[next++];
      element->identify() == ZYR_PACKAGE ? begin(static_cast<eng_s*>(element)) : leaves.push_back(element);
      continue;
    }
    const bool stops = solve_one_package(present);
    packages.pop_back();
    if (!stops) continue;
    if (!packages.empty()) leaves.clear();
    return true;
  }
  return false;
}

eng_s* eng_s::solve(int& stop) {
  std::vector<eng_n*> leaves;
  stop = solve_with_all_below(this, leaves);
  return package_of(leaves);
}
