// The way of a solve: the packages below first, then the package itself, with reports of what failed.

#include "engine/package/solve.h"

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

// Of elements that were left to the host.
void read_locations(eng_s* package) {
  for (eng_n* each : std::vector(elements_of(package))) {
    double definition[9] = {};
    if (each->de_type_extern() != 0 && host::read_location(each->getAPP(), definition))
      each->setbmat(definition);
  }
}

// --- What stays where it is ---

// Bodies, and elements in others. What is in an absolute package is absolute, too.
std::vector<eng_n*> find_absolute(eng_s* package) {
  std::vector<eng_n*> found;
  std::vector<std::pair<eng_n*, bool>> open;  // with whether a package above is absolute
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

// A fix constraint that was released doesn't hold its element.
bool is_to_stay(eng_s* package, eng_n* element) {
  if (element == PAQUET_A_FIXER) return true;
  return element->is_specified_fixed() != 0 &&
         (element->rivet() == nullptr ||
          (element->rivet()->inpaq() == package && !element->rivet()->as_constraint->is_released));
}

// --- Reports: each object of the host once, with the status of its first constraint ---

struct report {
  std::vector<void*> objects;
  std::vector<ZYR_dim_status> statuses;

  bool add(eng_c* constraint, ZYR_dim_status status) {
    void* const object = told_as(constraint)->getAPP();
    if (object == nullptr || contains(objects, object)) return false;
    objects.push_back(object);
    statuses.push_back(status);
    return true;
  }
};

// What was released so that the rest holds, and what contradicted it.
bool report_released(eng_s* package, const std::vector<eng_d*>& failing) {
  if (failing.empty()) return false;
  report released;
  for (eng_d* each : failing) released.add(each, ZYR_NOTHING_TO_REPORT);
  int n_against = 0, n_others = 0;
  for (const accused& each : package->as_package->contradicting)
    n_against += released.add(each.constraint, ZYR_NOTHING_TO_REPORT);
  if (NEW_DIAG != nullptr) {
    for (eng_c* each : constraints_of(package)) n_others += released.add(each, ZYR_NOTHING_TO_REPORT);
  }
  close_fichier_mov();
  return host::report_ignored(package->getAPP(), released.objects, n_against, n_others);
}

bool report_failed(eng_s* package) {
  finding found = package->as_package->contradicting;
  for (accused& each : found) each.constraint = told_as(each.constraint);
  std::vector<eng_c*> failing;
  for (eng_d* each : failing_dimensions(package))
    if (each->is_activated_in_HXL() != 0) failing.push_back(told_as(each));  // others are of steps to come
  if (failing.empty()) return false;

  const auto is_fix = [package](eng_c* each) {
    return contains(constraints_of(package), each) && each->non_de_type_fixe() == 0;
  };
  report failed;
  for (const accused& each : found)
    if (contains(failing, each.constraint) || is_fix(each.constraint))
      failed.add(each.constraint, each.status);
  // The solver may have refused a constraint, or seen it hold where the engine doesn't.
  for (eng_c* each : failing) failed.add(each, ZYR_NOT_CONSISTENT);
  close_fichier_mov();
  return host::report_unsatisfied(package->getAPP(), failed.objects, failed.statuses);
}

// --- The package itself ---

bool solve_at_once(eng_s* package) {
  hold_what_stays(package, {});
  int has_failed = package->solve_optimize();
  // What the hand has left somewhere only stays there if it can.
  if (PAQUET_A_FIXER != nullptr && PAQUET_A_FIXER->getinv(nullptr) == package &&
      (has_failed != 0 || !failing_dimensions(package).empty())) {
    const scoped_value no_fixer(PAQUET_A_FIXER, static_cast<eng_s*>(nullptr));
    hold_what_stays(package, {});
    has_failed = package->solve_optimize();
  }
  if (has_failed != 0) return report_failed(package);
  int n;
  eng_d** stale;
  {
    const scoped_value is_checked(package->as_package->is_checked, true);
    package->isuptodate(n, stale);
  }
  const std::vector<eng_d*> failing(stale, stale + n);
  delete[] stale;
  return report_released(package, failing);
}

// A step may lead one end of a dimension past the other. What holds as it begins stays on its side of a plane
// for the time of a solve, unless the host has said more.
class kept_sides {
 public:
  explicit kept_sides(eng_s* package) : package_(package) {
    for (eng_d* each : dimensions_of(package)) {
      const auto [first, second] = ends_seen(each);
      const dimension_check now = check(*each);
      const bool has_side = now.fault == DIMENSION_HOLDS && std::abs(now.side) == 1;
      if (!has_side || is_round(first) || is_round(second) || REFENGINE->get_space(each, first) != 0 ||
          REFENGINE->get_space(each, second) != 0)
        continue;
      auto& side = each->as_dimension->first_side;
      before_[each] = std::exchange(side, now.side);
    }
  }
  ~kept_sides() {  // of those that the host has left
    for (eng_d* each : dimensions_of(package_))
      if (const auto found = before_.find(each); found != before_.end())
        each->as_dimension->first_side = found->second;
  }
  kept_sides(const kept_sides&) = delete;
  kept_sides& operator=(const kept_sides&) = delete;

 private:
  eng_s* const package_;
  std::unordered_map<eng_d*, std::optional<int>> before_;
};

// Each element is placed against those of earlier steps, which stay where they are.
bool solve_in_steps(eng_s* package) {
  // An error may have ended a step early, and a report may have made the host delete constraints.
  const auto end_step = [package] {
    for (eng_c* each : constraints_of(package)) package->activecst(each, -1, 0);
  };
  end_step();
  const kept_sides sides(package);
  bool stops = false;
  for (eng_n* element : std::vector(elements_of(package))) {
    const auto ties = constraints_to_earlier_steps(element);
    std::vector<eng_n*> earlier;
    for (const auto& [constraint, member] : ties) {
      package->activecst(constraint, 1, 1);
      if (member != element) earlier.push_back(member);
    }
    hold_what_stays(package, earlier);
    if (package->solve_optimize() != 0) {
      stops = report_failed(package) || stops;
    } else {
      std::vector<eng_d*> failing;
      for (const auto& [constraint, member] : ties) {
        if (!holds(static_cast<eng_d*>(constraint))) failing.push_back(static_cast<eng_d*>(constraint));
      }
      stops = report_released(package, failing) || stops;
    }
    end_step();
  }
  return stops;
}

// Also what holds as it was drawn, where a value may change later: else the solver would see that for the
// first time then, and take it for a new constraint.
bool has_to_be_solved(eng_s* package) {
  const auto& solver = package->as_package->solver;
  return package->isuptodate() == 0 ||
         (solver && !solver->has_evaluated_values && package->is_sequential() == 0);
}

bool solve_statically(eng_s* package) {
  for (eng_c* each : std::vector(constraints_of(package))) each->refresh(1);
  if (!has_to_be_solved(package) && !may_go_back(package)) {
    // All above have accepted where a deleted constraint has led.
    if (package->as_package->has_lost_constraint) package->as_package->last_motions.clear();
    return false;
  }
  const bool has_fixer = PAQUET_A_FIXER != nullptr && PAQUET_A_FIXER->getinv(nullptr) == package;
  bool stops = false;
  if (package->as_package->solver) {
    const scoped_value current(PAQUET_COURANT, package);
    stops = package->is_sequential() != 0 ? solve_in_steps(package) : solve_at_once(package);
  }
  if (has_fixer) PAQUET_A_FIXER = package;
  if (!stops) package->setuptodate(1);
  return stops;
}

}  // namespace

void hold_what_stays(eng_s* package, std::vector<eng_n*> held) {
  package_solver& solver = *package->as_package->solver;
  solver.update_bodies();
  for (eng_n* each : elements_of(package)) {
    if (is_to_stay(package, each)) held.push_back(each);
  }
  for (eng_n* each : find_absolute(package)) {
    eng_n* const body = body_of(package, each);
    if (body != nullptr && solver.node_of(body) == nullptr) continue;  // nothing moves it
    if (body != nullptr) solver.need_node(each);
    held.push_back(each);
  }
  solver.hold_only(held);
}

void eng_s::solvecourant(int& stop) {
  stop = 0;
  if (de_type_extern() != 0) return host::solve_extern(getAPP());
  if (as_package->n_drag_steps != 0) {
    stop = drag_step(this);
  } else {
    stop = solve_statically(this);
  }
  if (as_package->solver) as_package->solver->forget_motions();
}

// What moves in a package would change one above that is being solved: this is a call from a function of the
// host.
static void refuse_while_solved(eng_s* package) {
  for (eng_s* each = package; each != nullptr; each = each->as_element->owner)
    if (each->as_package->is_at_work || each->as_package->is_being_solved) throw ZYRInputError();
}

// Those below it are done. Answers whether it wants to stop.
static bool solve_alone(eng_s* package) {
  const bool is_extern = package->de_type_extern() != 0;  // the host may use the engine for it
  const scoped_value being_solved(package->as_package->is_being_solved, !is_extern);
  const bool is_dragged = package == PAQUET_A_DRAGGER && ELEM_A_DRAGGER != nullptr && NBR_ELEM_A_DRAGGER > 0;
  const scoped_value in_step(TRANSFORMATION_UNIQUE, bool{is_dragged});
  if (is_dragged && ++package->as_package->n_drag_steps == 1) look_for_clashes_at_start(package);
  int stop;
  package->solvecourant(stop);
  read_locations(package);
  return stop != 0;
}

bool solve_with_all_below(eng_s* package, std::vector<eng_n*>& leaves) {
  struct begun {
    eng_s* package;
    std::vector<eng_n*> elements;
    std::size_t next = 0;
  };
  std::vector<begun> packages;  // each is below the one before
  const auto begin = [&packages](eng_s* each) {
    refuse_while_solved(each);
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
    const bool stops = solve_alone(present);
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
