/*
 * Solves whole connected components that still have an unsatisfied constraint. Each component is
 * reduced to linked bodies without repeated constraints, then split into blocks for a solver that
 * the caller passes in, or searched as a whole if it has variables. A thorough pass comes first
 * and an incremental one may follow. Both share one flag for a proven contradiction, which ends
 * the remaining work as soon as it is set.
 */
#include "order/simultaneous_placement.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "decompose/linked_blocks.h"
#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "judge/conflict_proofs.h"
#include "judge/contradictions.h"
#include "judge/feasibility.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/joint_search.h"
#include "preproc/preproc.h"

namespace {

using block_solver = std::function<bool(const HXL3_linked_bodies&)>;

bool search_thoroughly(const HXL3_linked_bodies& linked, const std::function<bool()>& is_infeasible = {}) {
  const HXL3_timer timer("HXL3_search_joint_place");
  return HXL3_search_joint_place({.linked = linked,
                                  .start = HXL3_start::step,
                                  .may_flip_planes = true,
                                  .effort = HXL3_effort::thorough,
                                  .is_infeasible = is_infeasible});
}

// The test for bodies drawn far off comes first, so other blocks fail without the cost of a
// search.
bool search_incrementally(const HXL3_linked_bodies& linked) {
  return HXL3_were_mostly_drawn_off(linked) &&
         HXL3_search_joint_place(
             {.linked = linked, .start = HXL3_start::step, .may_flip_planes = true, .is_incremental = true});
}

// Returns nothing, since success shows in the constraints: a component solved in one pass is
// skipped at the first line in the next.
void solve_component(const HXL3_linked_nodes& nodes, const block_solver& solve, bool is_incremental) {
  if (std::ranges::all_of(nodes.constraints, &HXL3_v_node::is_satisfied)) return;
  HXL3_linked_bodies linked = nodes.as_bodies();
  const bool has_variables = !linked.variables.empty();
  if (!has_variables && !linked.can_be_placed()) return;
  if (is_incremental && linked.bodies.size() > HXL3_few && HXL3_were_mostly_drawn_off(linked) &&
      HXL3_is_one_held_off(nodes))
    return;
  const HXL3_implied repeated = HXL3_current_preproc().find_repeated(nodes.constraints);
  std::erase_if(linked.constraints, [&repeated](const HXL3_d_node* d) { return repeated.contains(d); });
  // With variables, `solve` isn't used, so neither the contradiction check nor the incremental
  // search applies to such a component.
  if (has_variables ? search_thoroughly(linked) : HXL3_place_by_blocks(linked, solve))
    HXL3_current_globals().statistics->add_group(static_cast<int>(linked.bodies.size()));
}

}  // namespace

bool HXL3_place_simultaneously(const HXL3_node_lists& lists, const HXL3_known_nodes& is_placed,
                               bool also_incrementally, HXL3_contradictions* contradictions) {
  // Without contradictions the question counts as asked already, so the null pointer is never
  // followed and the flag stays false.
  bool was_asked = !contradictions, is_infeasible = false;
  const auto find_contradiction = [&] {
    // The exchange lets the proof run once at most; later calls return the stored answer.
    if (!std::exchange(was_asked, true)) is_infeasible = contradictions->prove_all();
    return is_infeasible;
  };
  const auto solve_block = [&](const HXL3_linked_bodies& block) {
    if (is_infeasible) return false;
    const auto do_contradict = [&] { return find_contradiction() || HXL3_are_proven_infeasible(block); };
    // The search can end early through the callback. After a failure the proof is still asked for,
    // in case the search never did so.
    if (search_thoroughly(block, do_contradict)) return true;
    // Several bodies may still be placed incrementally.
    if (!find_contradiction() && contradictions && block.bodies.size() == 1)
      contradictions->note_infeasible(block);
    return false;
  };
  const auto solve_all = [&](const block_solver& solve, bool is_incremental) {
    for (const HXL3_linked_nodes& beside_placed : HXL3_find_connected_components(lists, is_placed))
      if (!is_infeasible) solve_component(beside_placed, solve, is_incremental);
    // Without a filter, the second sweep would only repeat the components of the first.
    if (!is_placed || is_infeasible) return;
    for (const HXL3_linked_nodes& with_placed : HXL3_find_connected_components(lists))
      if (!is_infeasible &&
          std::ranges::any_of(with_placed.nodes, [&](auto* node) { return is_placed(*node); }))
        solve_component(with_placed, solve, is_incremental);
  };
  solve_all(solve_block, false);
  if (also_incrementally && !is_infeasible) solve_all(search_incrementally, true);
  // True means only that no contradiction was proven; constraints may still be unsatisfied.
  return !is_infeasible;
}
