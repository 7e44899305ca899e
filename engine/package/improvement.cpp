// Evaluations, and what is tried when they leave something unsatisfied.

#include <algorithm>
#include <iterator>
#include <optional>
#include <ranges>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/host/settings.h"
#include "engine/lists.h"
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
    const current_evaluation scope(package);
    if (package->is_sequential() != 0)
      solver->re_evaluate(0, HXL3_EVALUATE_STANDARD);
    else
      solver->evaluate(mode);
  }
  package->as_package->solver->has_evaluated_values = true;
  package->as_package->solver->forget_own_motion();
  if (std::ofstream* const out = package == SET_A_LOGGER ? fichier_mov(1) : nullptr)
    *out << "\n CPU " << (solver->solver_kind() == 2 ? "PQV" : "HXL") << " : " << HXL3_process_time() - start
         << '\n';
  fichier_trace_hxl(solver, '2');
}

// Those of packages below were solved with them; those of steps to come aren't active yet.
std::vector<eng_d*> unsatisfied(eng_s* package) {
  std::vector<eng_d*> result;
  for (eng_c* each : constraints_of(package)) {
    const bool counts = each->is_activated_in_HXL() != 0 || each->as_constraint->is_released;
    if (each->non_de_type_fixe() == 0 || !counts) continue;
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

bool may_release(eng_s* package) {
  return MODE_SOLVE >= 2 && !has_text(SHPPO) && package->is_sequential() == 0 &&
         package->as_package->n_drag_steps == 0;
}

// An alternative back-end may not keep a distance, and yet find the plane that is so far away.
bool can_hold_as_coincidences(eng_s* package) {
  if (package->as_package->solver->is_built_in() || has_text(SHPPO) || package->is_sequential() != 0)
    return false;
  try {
    if (package->eventually_convert_distances() == 0) return false;
    package->evaluation(1);
  } catch (...) {
    package->eventually_reset_distances();
    throw;
  }
  package->eventually_reset_distances();
  return unsatisfied(package).empty();
}

struct outcome {
  finding contradicting;
  std::vector<eng_d*> failing;
};

outcome evaluate_all(eng_s* package) {
  if (traces_in_detail()) open_trace() << "evaluation HXL\n";
  package->evaluation(1);
  outcome result{analyse(package), unsatisfied(package)};
  // The solver doesn't know of it: what has turned over on its way may have to be on another side now.
  const auto is_known = [&found = result.contradicting](eng_d* each) {
    return find_accused(found, each) != found.end();
  };
  if (!std::ranges::all_of(result.failing, is_known)) {
    package->evaluation(1);
    result = {analyse(package), unsatisfied(package)};
  }
  trace_unsatisfied(result.failing);
  return result;
}

std::vector<eng_n*> free_bodies_at(eng_s* package, eng_c* constraint) {
  std::vector<eng_n*> bodies = bodies_at(package, constraint);
  std::erase_if(bodies, [package](eng_n* each) { return package->as_package->solver->holds(each); });
  return bodies;
}

void turn_around(const std::vector<eng_d*>& contacts) {
  for (eng_d* each : contacts) {
    eng_d::dimension_data& known = *each->as_dimension;
    known.orientation = -each->get_orientation();
    known.is_turned_around = !known.is_turned_around;
  }
}

// Those beside these constraints of which nobody has said whether they touch from inside or outside, if one
// of these was changed since that was chosen.
std::vector<eng_d*> find_open_contacts(eng_s* package, const std::vector<eng_c*>& constraints) {
  std::vector<eng_n*> bodies;
  int latest = 0;
  for (eng_c* each : constraints) {
    std::ranges::copy(free_bodies_at(package, each), std::back_inserter(bodies));
    latest = std::max(latest, last_change(each));
  }
  std::vector<eng_d*> found;
  for (eng_d* each : dimensions_of(package))
    if (each->as_dimension->is_contact_open && each->as_dimension->chosen_at < latest &&
        std::ranges::any_of(free_bodies_at(package, each),
                            [&](eng_n* body) { return contains(bodies, body); }))
      found.push_back(each);
  return found;
}

// Another value may let them touch as they were drawn. What has been added since leaves no more room.
void touch_as_drawn_again(eng_s* package) {
  for (eng_d* each : dimensions_of(package)) {
    if (!each->as_dimension->is_turned_around) continue;
    const auto was_changed = [chosen_at = each->as_dimension->chosen_at](eng_c* other) {
      return last_change(other) > chosen_at && other->as_constraint->made_at <= chosen_at;
    };
    std::vector<eng_c*> changed;
    std::ranges::copy_if(constraints_of(package), std::back_inserter(changed), was_changed);
    if (!contains(find_open_contacts(package, changed), each)) continue;
    turn_around({each});
    each->as_dimension->chosen_at = 0;  // nor has it to stay so
  }
}

// Round things touch from inside or outside, as they were drawn. Where that contradicts others and nobody has
// asked for it, they may do so the other way.
class contacts_as_drawn {
 public:
  contacts_as_drawn(eng_s* package, untold_motions& moved, outcome& present)
      : package_(package), moved_(moved), present_(present) {
    std::vector<eng_c*> blamed(present.failing.begin(), present.failing.end());
    for (const accused& each : present.contradicting) blamed.push_back(each.constraint);
    open_ = find_open_contacts(package, blamed);
  }

  // All at once where the others lead there, then one by one. Most often they aren't to blame at all.
  void try_other_way() {
    if (open_.empty() || open_.size() > few || present_.failing.size() > few) return;
    const std::size_t least = place_others();
    if (least < present_.failing.size()) {
      std::vector<eng_d*> nearer;
      std::ranges::copy_if(open_, std::back_inserter(nearer),
                           [](eng_d* each) { return nearest_contact(*each) != each->get_orientation(); });
      try_other_way(nearer, least);
      for (eng_d* each : open_) try_other_way({each}, least);
    }
    for (eng_d* each : open_) each->as_dimension->chosen_at = latest_change();
    if (!is_present_) present_ = evaluate_from_start();
  }

 private:
  static constexpr std::size_t few = 8;

  // Answers how many of these fail.
  std::size_t place_others() {
    for (eng_d* each : open_) release(package_, each);
    std::vector<eng_d*> failing = evaluate_from_start().failing;
    for (eng_d* each : open_) take_up(package_, each);
    is_present_ = false;
    std::erase_if(failing, [this](eng_d* each) { return contains(open_, each); });
    return failing.size();
  }
  void try_other_way(const std::vector<eng_d*>& some, std::size_t least) {
    if (some.empty() || present_.failing.size() == least) return;
    turn_around(some);
    outcome other = evaluate_from_start();
    is_present_ = other.failing.size() < present_.failing.size();
    is_present_ ? void(present_ = std::move(other)) : turn_around(some);
  }
  outcome evaluate_from_start() {
    moved_.take_back();
    return evaluate_all(package_);
  }

  eng_s* const package_;
  untold_motions& moved_;
  outcome& present_;
  bool is_present_ = true;  // all is where that has led
  std::vector<eng_d*> open_;
};

// Where the package has been moved as a whole since, they lead elsewhere.
void bring_last_motions_along(eng_s* package) {
  const double* const noted = package->as_package->solver->motion_of(package);
  if (noted == nullptr) return;
  const HXL3_transform_3d of_all = read_motion(noted);
  for (auto& [element, motion] : package->as_package->last_motions)
    motion = of_all * motion * of_all.inverse();
}

// To before the last motions. False when something doesn't hold there; then all stay.
bool go_back(eng_s* package) {
  if (!may_go_back(package)) return false;
  untold_motions moved(package);
  for (const auto& [element, motion] : std::vector(package->as_package->last_motions) | std::views::reverse)
    moved.add(element, motion.inverse());
  const outcome present = evaluate_all(package);
  if (!present.contradicting.empty() || !present.failing.empty()) return false;
  package->as_package->last_motions.clear();
  moved.tell();
  return true;
}

// Evaluates until nothing more has to be released.
outcome place_what_can_hold(eng_s* package) {
  bring_last_motions_along(package);
  if (go_back(package)) return {};
  for (;;) {
    untold_motions moved(package);
    outcome present = evaluate_all(package);
    if (!present.failing.empty()) contacts_as_drawn(package, moved, present).try_other_way();
    if (!present.failing.empty()) {
      if (can_hold_as_coincidences(package)) {
        moved.tell();
        return {};
      }
      eng_c* const least = may_release(package) ? find_least_important(present.contradicting) : nullptr;
      const bool is_left_out = package->as_package->solver->is_built_in() && least != nullptr &&
                               least->non_de_type_fixe() != 0;  // by the solver
      if (least != nullptr && !is_left_out) {
        release(package, least);
        continue;
      }
    }
    eng_s::package_data& its = *package->as_package;
    if (its.has_lost_constraint || !moved.all().empty()) its.last_motions = moved.all();
    moved.tell();
    return present;
  }
}

// For the time of a solve, also when an error of the host ends it.
class released_constraints {
 public:
  explicit released_constraints(eng_s* package) : package_(package) {}
  ~released_constraints() { take_up_released(package_); }
  released_constraints(const released_constraints&) = delete;
  released_constraints& operator=(const released_constraints&) = delete;

 private:
  eng_s* const package_;
};

}  // namespace

bool may_go_back(eng_s* package) {
  const eng_s::package_data& its = *package->as_package;
  if (!its.has_lost_constraint || its.last_motions.empty() || package->is_sequential() != 0) return false;
  std::set<eng_n*> moved;
  for (const auto& [element, motion] : its.last_motions) moved.insert(element);
  const auto holds_moved = [package, &moved](eng_c* each) {
    return std::ranges::any_of(bodies_at(package, each),
                               [&moved](eng_n* body) { return moved.contains(body); });
  };
  bool is_held = false;  // what has moved, from above
  for (eng_s* above = package->as_element->owner; above != nullptr; above = above->as_element->owner) {
    is_held = is_held || std::ranges::any_of(constraints_of(above), holds_moved);
    if (is_held && !above->as_package->contradicting.empty()) return true;
  }
  return false;
}

void current_evaluation::receive(eng_n* element, double (*motion)[4]) {
  const bool are_kept = received_ == motions::kept;
  const engine_tolerances tolerance = tolerances();
  const double least = are_kept ? 0 : tolerance.linear / 5;  // the steps of a slow drag are all tiny
  if (egal_id2(motion, least, tolerance.size) != 0 || body_of(PAQUET_EVALUE, element) != nullptr) return;
  if (are_kept) return element->delayed(motion);
  if (PAQUET_EVALUE->as_package->untold == nullptr) return;  // an enquiry, which moves nothing
  PAQUET_EVALUE->trace_mov(element, motion);
  PAQUET_EVALUE->as_package->untold->add(element, read_motion(*motion));
}

void untold_motions::add(eng_n* element, const HXL3_transform_3d& motion) {
  move_untold(element, motion);
  list_.emplace_back(element, motion);
}
void untold_motions::take_back() {
  for (; !list_.empty(); list_.pop_back()) move_untold(list_.back().first, list_.back().second.inverse());
}
void untold_motions::tell() {
  const auto all = std::exchange(list_, {});
  for (auto each = all.begin(); each != all.end(); ++each) {
    try {
      tell_host(each->first, each->second);
    } catch (...) {
      list_.assign(each + 1, all.end());  // which go back
      throw;
    }
  }
}

void eng_s::evaluation(int mode) {
  std::optional<untold_motions> moved;
  if (as_package->untold == nullptr) moved.emplace(this);
  evaluate(this, mode == 2 ? HXL3_EVALUATE_RELAXATION : HXL3_EVALUATE_STANDARD);
  if (moved) moved->tell();
}

int eng_s::solve_optimize() {
  if (as_package->solver == nullptr) return 1;
  const released_constraints released(this);
  touch_as_drawn_again(this);
  const auto [contradicting, failing] = place_what_can_hold(this);
  finding& found = as_package->contradicting = contradicting;
  as_package->has_lost_constraint = false;
  as_package->solved_at = latest_change();
  // What contradicts the rest is released where the host wants that; else the solve has failed.
  const auto is_released = [&](eng_d* each) {
    return each->as_constraint->is_released ||
           (may_release(this) && priority_of(each) > 0 && find_accused(found, each) != found.end());
  };
  const bool has_failed =
      !std::ranges::all_of(failing, is_released) || (is_sequential() != 0 && !found.empty());
  for (eng_d* each : failing) {
    if (find_accused(found, each) == found.end()) found.push_back({each, ZYR_NOT_CONSISTENT});
    if (!has_failed && !each->as_constraint->is_released) each->logaction("has been released");
    for (eng_c* marked = each; marked != nullptr; marked = marked->get_duplique())
      has_failed ? marked->unset_ignored() : marked->set_ignored();
  }
  return has_failed;
}

// --- The same step by step, for a host that evaluates and analyses by itself ---

// Values as rules, like parallel or coincident.
static bool make_rigid(const finding& found) {
  bool result = false;
  for (const accused& each : found) {
    const bool has_value = constraint_type::of(each.constraint->type_viewforhxl()).has_value;
    if (each.status != ZYR_OVER_DEFINED || !has_value) continue;
    eng_d& dimension = *static_cast<eng_d*>(each.constraint);
    if (dimension.get_rigidity() != 0) continue;
    dimension.set_rigidity(1);
    dimension.as_dimension->is_rigid_for_now = result = true;
    dimension.logaction("has been declared as being a  rigid dimension ");
  }
  return result;
}
void eng_s::annule_all_rigid_dimensions() {
  for (eng_d* each : dimensions_of(this)) {
    if (!std::exchange(each->as_dimension->is_rigid_for_now, false)) continue;
    each->set_rigidity(0);
    each->logaction("has been reseted as being a  non rigid dimension ");
  }
}

// Tries what changes least first. A solve only leaves constraints out: in thousands of contradictions nothing
// else has helped.
int eng_s::modification(int& gives_up, int& n, ZYR_dim_status*& statuses, eng_c**& constraints) {
  finding found;
  for (int i = 0; i < n; ++i) found.push_back({constraints[i], statuses[i]});
  const auto changes = [&] {
    if (has_text(SHPPO) || is_sequential() != 0) return false;
    if (eventually_convert_distances() != 0) return true;
    if (!may_release(this)) return false;
    if (make_rigid(found)) return true;
    eng_c* const least = find_least_important(found);
    if (least == nullptr) return false;
    annule_all_rigid_dimensions();  // which hasn't helped
    release(this, least);
    for (eng_c* each : as_package->constraints)
      if (each->as_constraint->is_released) each->set_ignored();
    return true;
  };
  gives_up = !changes();
  return !gives_up;
}

int eng_s::reinjection() {
  std::vector<eng_d*> released = dimensions_of(this);
  std::erase_if(released, [](eng_d* each) { return !each->as_constraint->is_released; });
  take_up_released(this);
  solve_optimize();
  return std::ranges::any_of(released, holds);
}

void eng_s::annuler() {
  for (eng_c* each : as_package->constraints)
    if (each->as_constraint->is_released) each->unset_ignored();
  take_up_released(this);
  annule_all_rigid_dimensions();
  eventually_reset_distances();
}

void eng_s::remise_a_jour(int end_of_drag) {
  if (end_of_drag == 0) return annuler();
  annule_all_rigid_dimensions();
  eventually_reset_distances();
  as_package->n_drag_steps = 0;
  as_package->is_in_drag = false;
  if (as_package->solver != nullptr) as_package->solver->let_go();
}
