/*
 * Keeps the list of conflicts and answers from it which constraints are unsatisfied, blamed or set
 * aside. While bodies are placed, take_out() removes the constraints that are set aside;
 * afterwards find_reasons() prunes the list and completes what is reported. remember() then stores
 * the conditions of each conflict, and do_remain() checks them once the bodies have followed a
 * change. find_reasons(), leave() and forget() erase from the list, so references to its elements
 * must not be held across these calls.
 */
#include "judge/contradictions.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>

#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"

namespace {

bool contains(const auto& nodes, const auto* node) { return std::ranges::find(nodes, node) != nodes.end(); }

}  // namespace

// --- What is known ---

bool HXL3_contradictions::is_set_aside(HXL3_v_node& v) const {
  // Looks in the conflicts rather than in set_aside_, so the answer stays the same after
  // put_back().
  return std::ranges::any_of(conflicts_,
                             [&v](const HXL3_conflict& each) { return contains(each.set_aside, &v); });
}

bool HXL3_contradictions::is_unsatisfied(HXL3_v_node& v) const {
  return !v.between_known && !v.is_satisfied() && !v.is_internal() && !is_set_aside(v);
}

std::size_t HXL3_contradictions::count_unsatisfied() const {
  std::size_t count = 0;
  HXL3_for_each_v_node(graph_, [&](HXL3_v_node& v) { count += is_unsatisfied(v); });
  return count;
}

HXL3_blame HXL3_contradictions::blame_of(const HXL3_v_node& v) const {
  HXL3_blame found = HXL3_blame::none;
  // If several conflicts share the constraint, the greatest reason wins. This relies on the order
  // of the values of HXL3_blame, with none as the lowest.
  for (const HXL3_conflict& each : conflicts_)
    if (contains(each.constraints, &v)) found = std::max(found, each.reason);
  return found;
}

HXL3_blame HXL3_contradictions::blame_of(const HXL3_basic_g_node& node) const {
  HXL3_blame found = HXL3_blame::none;
  for (const HXL3_conflict& each : conflicts_)
    if (each.geometry == &node) found = std::max(found, each.reason);
  return found;
}

void HXL3_contradictions::take_out() {
  for (const HXL3_conflict& each : conflicts_)
    for (HXL3_v_node* v : each.constraints)
      if (is_set_aside(*v)) set_aside_.add(*v);
}

// --- Reported to the application ---

void HXL3_contradictions::find_reasons() {
  // Goes first, so that a conflict that has ended can't claim a culprit below and push out one
  // that still exists.
  std::erase_if(conflicts_, [](const HXL3_conflict& each) {
    return std::ranges::all_of(each.constraints, &HXL3_v_node::is_satisfied);
  });
  // A constraint that is set aside for one conflict may end another as well.
  std::unordered_set<const HXL3_v_node*> culprits;
  // Keeps the first conflict of each culprit: if the first and the third both set aside v, the
  // second insertion of v fails and the third is erased. No set_aside may be empty here, since
  // front() isn't checked.
  std::erase_if(conflicts_, [&culprits](const HXL3_conflict& each) {
    return !culprits.insert(each.set_aside.front()).second;
  });
  for (HXL3_conflict& each : conflicts_) {
    if (!each.is_new()) continue;
    // Comes before the reason and the geometry, which have to fit the constraints that are
    // reported in the end.
    if (std::optional<HXL3_conflict> again = prove_again(each)) each = std::move(*again);
    each.find_reason();
    each.find_geometry();
  }
}

HXL3_linked_bodies HXL3_contradictions::newly_found() const {
  std::vector<HXL3_v_node*> found;
  for (const HXL3_conflict& each : conflicts_)
    if (each.is_new()) found.insert(found.end(), each.constraints.begin(), each.constraints.end());
  return HXL3_with_nodes(std::move(found)).as_bodies();
}

std::vector<HXL3_basic_g_node*> HXL3_contradictions::find_geometry_anew() {
  std::vector<HXL3_basic_g_node*> changed;
  for (HXL3_conflict& each : conflicts_) {
    const HXL3_basic_g_node* const before = each.geometry;
    each.find_geometry();
    if (each.geometry == before) continue;
    // The old geometry is only compared by address, so it is returned only if it is still at the
    // constraint. A change from A to B returns both if both are there.
    std::ranges::copy_if(HXL3_nodes_at(*each.set_aside.front()), std::back_inserter(changed),
                         [&](HXL3_basic_g_node* node) { return node == before || node == each.geometry; });
  }
  return changed;
}

// --- From one evaluation to the next ---

HXL3_conditions HXL3_contradictions::conditions_of(const HXL3_conflict& conflict) const {
  return {conflict.constraints, [this](HXL3_v_node& v) { return is_set_aside(v); }};
}

void HXL3_contradictions::remember() {
  for (HXL3_conflict& each : conflicts_) each.conditions = conditions_of(each);
  infeasible_.clear();
}

// Also under other conditions, if the same constraints are still proven to be in conflict.
bool HXL3_contradictions::remains(const HXL3_conflict& known) const {
  if (std::ranges::all_of(known.constraints, &HXL3_v_node::is_satisfied) || !known.is_reason_valid())
    return false;
  // Reads the stored conditions without a check, so remember() must have gone over this conflict
  // before.
  if (HXL3_are_conditions_kept(*known.conditions, conditions_of(known), known.is_proven)) return true;
  const std::optional<HXL3_conflict> again = prove_again(known);
  // The order doesn't matter: {a, b, c} is the same conflict as {c, a, b}.
  return again && again->minimal_size == known.minimal_size &&
         std::ranges::is_permutation(again->constraints, known.constraints);
}

// A new conflict at the same bodies may be one with a known one.
bool HXL3_contradictions::do_remain() const {
  std::unordered_set<HXL3_basic_g_node*> at_new;
  for (const HXL3_conflict& each : conflicts_)
    if (each.is_new()) at_new.merge(HXL3_nodes_at(each.constraints));
  const auto is_at_new = [&at_new](HXL3_basic_g_node* node) { return at_new.contains(node); };
  // Comparing the bodies comes before remains(), which may need a new proof. One known conflict
  // that fails makes the whole answer false; without conflicts it is true.
  return std::ranges::all_of(conflicts_, [&](const HXL3_conflict& each) {
    return each.is_new() ||
           (std::ranges::none_of(HXL3_nodes_at(each.constraints), is_at_new) && remains(each));
  });
}

void HXL3_contradictions::forget() {
  // The choice is recorded in set_aside_ and in conflicts_, so both have to be undone.
  put_back();
  conflicts_.clear();
}

void HXL3_contradictions::leave_at(const HXL3_g_node& ending, HXL3_changes& changes) {
  const auto ends_there = [&ending](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    const HXL3_r_node* r = v->as_r_node();
    return (d && contains(HXL3_ends_of(*d), &ending)) || (r && &r->g_node() == &ending);
  };
  // Collected first, since leave() erases from the list that is walked here. A constraint of two
  // conflicts is collected twice; the second leave() finds nothing, because the first has erased
  // both conflicts.
  std::vector<HXL3_v_node*> ended;
  for (const HXL3_conflict& each : conflicts_)
    std::ranges::copy_if(each.constraints, std::back_inserter(ended), ends_there);
  for (HXL3_v_node* v : ended) leave(*v, changes);
}

void HXL3_contradictions::leave(HXL3_v_node& ending, HXL3_changes& changes) {
  // Erases the whole conflict, not just the one constraint. The others are passed to changes as
  // well, since they are no longer blamed for it.
  std::erase_if(conflicts_, [&](const HXL3_conflict& each) {
    if (!contains(each.constraints, &ending)) return false;
    for (HXL3_v_node* v : each.constraints) changes.add(*v);
    for (HXL3_basic_g_node* node : HXL3_nodes_at(*each.set_aside.front()))
      if (node == each.geometry) changes.add(*node);
    return true;
  });
}
