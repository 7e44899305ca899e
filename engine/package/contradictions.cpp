#include "engine/package/contradictions.h"

#include <tuple>
#include <utility>

#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/group.h"
#include "engine/host/engine_values.h"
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

bool release_least_important(eng_s* package, const finding& found, bool by_engine) {
  // What is fixed for the time being gives way, then what doesn't hold, and of that what was changed last.
  const auto rank = [](const accused& each) {
    eng_c* const constraint = each.constraint;
    const bool fails = !is_fix(constraint) && !holds(static_cast<eng_d*>(constraint));
    return std::tuple(priority_of(constraint), is_fix(constraint), fails, last_change(constraint));
  };
  if (found.empty()) return false;
  eng_c* const first = std::ranges::max_element(found, {}, rank)->constraint;
  const bool leaves_out_itself = by_engine && package->as_package->solver->is_built_in() && !is_fix(first);
  if (priority_of(first) <= 0 || leaves_out_itself) return false;
  for (eng_c* each : all_of(first)) {
    each->as_constraint->is_released = true;
    each->logaction("has been released");
    package->as_package->solver->deactivate(*each);
  }
  return true;
}

// What a fix constraint has let go is held where it is now.
void take_up_released(eng_s* package) {
  for (eng_c* each : constraints_of(package)) {
    if (!std::exchange(each->as_constraint->is_released, false)) continue;
    each->logaction("has been re-added");
    package->as_package->solver->activate(*each);
  }
}
