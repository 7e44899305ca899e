/*
 * Gives free radii that a descent has changed their former values again, pins them there, and
 * descends briefly for the other unknowns. If that fails, the solution found before returns, and
 * counts only if no changed radius has almost vanished.
 */
#include "place/restore_radii.h"

#include <utility>
#include <vector>

#include "linked/linked_bodies.h"
#include "nodes/g_node.h"
#include "numeric/levenberg_marquardt.h"

bool HXL3_restore_radii(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  // Smaller radii are mostly those of a descent towards 0, which ends before it arrives.
  const double vanishing = 1e3 * HXL3_linear_resolution();
  HXL3_subdiagram_state found;
  system.save(found);
  HXL3_subdiagram_state restored = found;
  std::vector<std::pair<HXL3_scalar_unknown*, HXL3_parameter_range>> changed;
  bool has_vanished = false;
  for (HXL3_subdiagram_state::mover& each : restored.movers) {
    if (!HXL3_may_have_any_radius(*each.node)) continue;
    const double before = each.start_number - each.node->as_any_g_node()->geometry->growth_since_start();
    if (HXL3_is_zero_length(each.number - before)) continue;
    has_vanished |= each.number < vanishing;
    each.number = before;
    HXL3_scalar_unknown& radius = system.entry(*each.node).number;
    // A range from `before` to `before` keeps the radius fixed in the descent; the former range is
    // kept beside it.
    changed.emplace_back(&radius, std::exchange(radius.range, {before, before, false}));
  }
  if (changed.empty()) return true;
  system.restore(restored);
  const bool is_solved = HXL3_descend(system, normal, HXL3_briefly) == HXL3_termination::solved;
  // Before either return, so that the pins end with this descent.
  for (const auto& [radius, range] : changed) radius->range = range;
  if (is_solved) return true;
  system.restore(found);
  system.evaluate();
  return !has_vanished;
}
