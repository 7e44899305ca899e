/*
 * Chooses which constraint to give up when several can't hold together, and switches constraints
 * off and on in the solver of the package. find_least_important only chooses; release and take_up
 * act, on the whole group if the constraint has one. The is_released flag links them: release sets
 * it, and taking up clears it.
 */
#include "engine/package/contradictions.h"

#include <tuple>
#include <utility>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/package/package.h"

namespace {

bool is_fix(eng_c* constraint) { return constraint->non_de_type_fixe() == 0; }

std::vector<eng_c*> all_of(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  if (group == nullptr) return {constraint};
  return {group->list().begin(), group->list().end()};
}

}  // namespace

int priority_of(eng_c* constraint) {
  eng_md* const group = constraint->defined_with();
  return group == nullptr ? constraint->get_priority() : group->get_priority();
}

eng_c* find_least_important(const finding& found) {
  // What is fixed for the time being gives way, then what doesn't hold, and of that what was changed last.
  const auto rank = [](const accused& each) {
    eng_c* const constraint = each.constraint;
    // The test for fix comes first, so that a fix constraint is never cast to eng_d.
    const bool fails = !is_fix(constraint) && !holds(static_cast<eng_d*>(constraint));
    // Compared from left to right, and the greatest goes: with priorities 5 and 3, the 5 is chosen
    // even if only the 3 fails.
    return std::tuple(priority_of(constraint), is_fix(constraint), fails, last_change(constraint));
  };
  if (found.empty()) return nullptr;
  eng_c* const least = std::ranges::max_element(found, {}, rank)->constraint;
  // The greatest priority was chosen, so if it isn't above 0, no other one is either.
  return priority_of(least) > 0 ? least : nullptr;
}

void release(eng_s* package, eng_c* constraint) {
  for (eng_c* each : all_of(constraint)) {
    each->as_constraint->is_released = true;
    each->logaction("has been released");
    package->as_package->solver->deactivate(*each);
  }
}

// What a fix constraint has let go is held where it is now.
static void take_up_alone(eng_s* package, eng_c* constraint) {
  // Reads and clears the flag at once: a constraint that wasn't released is neither logged nor
  // activated a second time.
  if (!std::exchange(constraint->as_constraint->is_released, false)) return;
  constraint->logaction("has been re-added");
  package->as_package->solver->activate(*constraint);
}
void take_up(eng_s* package, eng_c* constraint) {
  for (eng_c* each : all_of(constraint)) take_up_alone(package, each);
}
void take_up_released(eng_s* package) {
  for (eng_c* each : constraints_of(package)) take_up_alone(package, each);
}
