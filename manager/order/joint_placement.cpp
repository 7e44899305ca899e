/*
 * Looks for connected components with a constraint that doesn't hold, and searches places for
 * their bodies simultaneously, then incrementally if that is allowed. Both searches have the same
 * signature, so place_failed can hand either to the placement by blocks. The lambdas of the main
 * function share has_ended: once the contradictions prove that all is in vain, the remaining
 * components are skipped.
 */
#include "order/joint_placement.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "decompose/linked_blocks.h"
#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "judge/conflict_proofs.h"
#include "judge/contradictions.h"
#include "judge/single_conflict.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "place/joint_search.h"
#include "place/local_subdiagram.h"
#include "place/place_body.h"
#include "place/shift_across.h"
#include "preproc/preproc.h"

namespace {

using way_to_place = std::function<bool(const HXL3_linked_bodies&)>;

bool search_at_once(const HXL3_linked_bodies& linked, const std::function<bool()>& is_infeasible = {},
                    const std::function<bool()>& is_one_length_wrong = {}) {
  const HXL3_timer timer("HXL3_search_joint_place");
  return HXL3_search_joint_place({.linked = linked,
                                  .start = HXL3_start::step,
                                  .may_flip_planes = true,
                                  .effort = HXL3_effort::thorough,
                                  .is_infeasible = is_infeasible,
                                  .is_one_length_wrong = is_one_length_wrong});
}

bool search_incrementally(const HXL3_linked_bodies& linked) {
  // The cheap condition comes first: bodies that were mostly drawn in place aren't searched for
  // incrementally.
  return HXL3_were_mostly_drawn_off(linked) &&
         HXL3_search_joint_place(
             {.linked = linked, .start = HXL3_start::step, .may_flip_planes = true, .is_incremental = true});
}

// A component where all constraints hold is left alone, so a later round costs little for what an
// earlier one has solved.
void place_failed(const HXL3_linked_nodes& nodes, const way_to_place& place, bool is_last) {
  if (std::ranges::all_of(nodes.constraints, &HXL3_v_node::is_satisfied)) return;
  HXL3_linked_bodies linked = nodes.with_numbers();
  const bool has_numbers = !linked.numbers.empty();
  if (!has_numbers && !linked.can_be_placed()) return;
  if (is_last && linked.bodies.size() > HXL3_few && HXL3_were_mostly_drawn_off(linked) &&
      HXL3_is_one_held_off(nodes))
    return;
  // Implied constraints are taken out only for the search. The checks above still see all of them.
  const HXL3_implied repeated = HXL3_current_preproc().find_repeated(nodes.constraints);
  std::erase_if(linked.constraints, [&repeated](const HXL3_d_node* d) { return repeated.contains(d); });
  // Components with numbers are searched as a whole, without the given way to place and its checks
  // for infeasibility.
  if (has_numbers ? search_at_once(linked) : HXL3_place_by_blocks(linked, place))
    HXL3_current_globals().statistics->add_group(static_cast<int>(linked.bodies.size()));
}

}  // namespace

bool HXL3_place_failed_together(const HXL3_node_lists& lists, const HXL3_known_nodes& do_stand,
                                bool one_by_one, HXL3_contradictions* contradictions) {
  // Without contradictions the question counts as asked, so the pointer is never used. Otherwise
  // prove_all runs once at most, and later calls repeat its answer.
  bool has_asked = !contradictions, has_ended = false;
  const auto ends = [&] {
    if (!std::exchange(has_asked, true)) has_ended = contradictions->prove_all();
    return has_ended;
  };
  const auto place_all_at_once = [&](const HXL3_linked_bodies& block) {
    // Further blocks of the same component may still arrive after the end.
    if (has_ended) return false;
    const auto is_infeasible = [&] { return ends() || HXL3_are_proven_infeasible(block); };
    const auto is_one_length_wrong = [&] {
      return HXL3_is_one_length_too_many(
          {{block.bodies.begin(), block.bodies.end()}, {block.constraints.begin(), block.constraints.end()}});
    };
    // If the search fails before it has asked, ends() asks below, so that a block is noted only
    // when the proof hasn't ended everything.
    if (search_at_once(block, is_infeasible, is_one_length_wrong)) return true;
    // Several may still find places one after the other.
    if (!ends() && contradictions && block.bodies.size() == 1) contradictions->note_infeasible(block);
    return false;
  };
  const auto place_all = [&](const way_to_place& place, bool is_last) {
    for (const HXL3_linked_nodes& each : HXL3_find_connected_components(lists, do_stand))
      if (!has_ended) place_failed(each, place, is_last);
    if (!do_stand || has_ended) return;
    // The second round lets standing nodes move. Components without any are the same as before,
    // and aren't tried again.
    for (const HXL3_linked_nodes& each : HXL3_find_connected_components(lists))
      if (!has_ended && std::ranges::any_of(each.nodes, [&](auto* node) { return do_stand(*node); }))
        place_failed(each, place, is_last);
  };
  place_all(place_all_at_once, false);
  if (one_by_one && !has_ended) place_all(search_incrementally, true);
  // True doesn't mean that all have found places, only that no proof has ended the search.
  return !has_ended;
}
