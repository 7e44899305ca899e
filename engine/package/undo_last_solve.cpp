// Undoes the motions of the last solve after a constraint was removed.
//
// Elements stay where a removed constraint has moved them. Only when a package above can't satisfy its
// constraints any more, they return.

#include <algorithm>
#include <ranges>
#include <set>

#include "engine/constraints/constraint.h"
#include "engine/elements/element.h"
#include "engine/mathematics/matrices.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"

// The last motions were recorded at the position that the package had then. It may have moved as a whole
// since.
static void transform_last_motions(eng_s* package) {
  const double* const recorded = package->as_package->solver->motion_of(package);
  if (recorded == nullptr) return;
  const HXL3_transform_3d motion_of_package = read_motion(recorded);
  for (auto& [element, motion] : package->as_package->last_motions)
    motion = motion_of_package * motion * motion_of_package.inverse();
}

bool may_undo_last_solve(eng_s* package) {
  const eng_s::package_data& data = *package->as_package;
  if (!data.has_lost_constraint || data.last_motions.empty() || package->is_sequential() != 0) return false;
  std::set<eng_n*> moved;
  for (const auto& [element, motion] : data.last_motions) moved.insert(element);
  const auto is_on_moved_body = [package, &moved](eng_c* each) {
    return std::ranges::any_of(bodies_at(package, each),
                               [&moved](eng_n* body) { return moved.contains(body); });
  };
  bool is_constrained = false;
  for (eng_s* above = package->as_element->owner; above != nullptr; above = above->as_element->owner) {
    is_constrained = is_constrained || std::ranges::any_of(constraints_of(above), is_on_moved_body);
    if (is_constrained && !above->as_package->conflicts.empty()) return true;
  }
  return false;
}

bool undo_last_solve(eng_s* package) {
  transform_last_motions(package);
  if (!may_undo_last_solve(package)) return false;
  pending_motions motions(package);
  for (const auto& [element, motion] : std::vector(package->as_package->last_motions) | std::views::reverse)
    motions.add(element, motion.inverse());
  const evaluation_result result = evaluate_and_check(package);
  if (!result.conflicts.empty() || !result.unsatisfied.empty()) return false;
  package->as_package->last_motions.clear();
  motions.report();
  return true;
}
