#include "engine/package/conflicts.h"

#include <array>
#include <iterator>
#include <utility>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/package/package.h"

namespace {

std::vector<eng_c*> members_of_group(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  if (group == nullptr) return {constraint};
  return {group->list().begin(), group->list().end()};
}

// --- Which constraint of a conflict is released ---

int is_fix(eng_c* constraint) { return constraint->non_de_type_fixe() == 0; }
int is_unsatisfied(eng_c* constraint) {
  return !is_fix(constraint) && !is_satisfied(static_cast<eng_d*>(constraint));
}

// In the order of their weight. The constraint with the greatest value goes first.
constexpr int (*release_criteria[])(eng_c*) = {
    priority_of,     // as set by the host
    is_fix,          // fixed only for the time being: see eng_n::manage_fix
    is_unsatisfied,  // releasing it moves nothing
    last_change,     // the latest change has most likely caused the conflict
};

auto rank(const conflicting_constraint& each) {
  std::array<int, std::size(release_criteria)> values;
  std::ranges::transform(release_criteria, values.begin(),
                         [&each](auto criterion) { return criterion(each.constraint); });
  return values;
}

}  // namespace

int priority_of(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  return group == nullptr ? constraint->get_priority() : group->get_priority();
}

eng_c* find_least_important(const conflict_list& conflicts) {
  if (conflicts.empty()) return nullptr;
  eng_c* const least = std::ranges::max_element(conflicts, {}, rank)->constraint;
  return priority_of(least) > 0 ? least : nullptr;
}

void release(eng_s* package, eng_c* constraint) {
  for (eng_c* each : members_of_group(constraint)) {
    each->as_constraint->is_released = true;
    each->logaction("has been released");
    package->as_package->solver->deactivate(*each);
  }
}

// A restored fix constraint fixes its element at its present position.
static void restore_member(eng_s* package, eng_c* constraint) {
  if (!std::exchange(constraint->as_constraint->is_released, false)) return;
  constraint->logaction("has been re-added");
  package->as_package->solver->activate(*constraint);
}
void restore(eng_s* package, eng_c* constraint) {
  for (eng_c* each : members_of_group(constraint)) restore_member(package, each);
}
void restore_released(eng_s* package) {
  for (eng_c* each : constraints_of(package)) restore_member(package, each);
}
