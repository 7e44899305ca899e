#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

#include "decompose/linked_blocks.h"
#include "foundation/timer.h"
#include "foundation/undoable.h"
#include "judge/conflict_proofs.h"
#include "judge/conflict_search.h"
#include "judge/contradictions.h"
#include "judge/culprit.h"
#include "judge/feasibility.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "preproc/preproc.h"

// Conflicts are resolved one after the other: a minimal conflict set is found, its culprit is set aside, and
// the next one is looked for without it.

namespace {

using constraints = std::vector<HXL3_v_node*>;

bool contains(const constraints& some, const HXL3_v_node* v) { return std::ranges::count(some, v) > 0; }

// The youngest constraint is tried first: it is mostly wrong.
void put_in_order(HXL3_linked_nodes& component) {
  std::ranges::sort(component.constraints, std::greater(), [](HXL3_v_node* v) { return HXL3_order_key(v); });
  std::ranges::sort(component.nodes, {}, &HXL3_basic_g_node::number);
}

bool is_direction(HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_purely_angular(); }

// Constraints that are set aside count again while this exists.
class restored_constraints {
 public:
  restored_constraints() = default;
  ~restored_constraints() {
    for (HXL3_v_node* v : all_) v->set_aside();
  }
  restored_constraints(const restored_constraints&) = delete;
  restored_constraints& operator=(const restored_constraints&) = delete;

  void add(HXL3_v_node& v) {
    if (!v.is_set_aside()) return;
    v.restore_set_aside();
    all_.push_back(&v);
  }
  const constraints& all() const { return all_; }

 private:
  constraints all_;
};

}  // namespace

class HXL3_conflict_resolution {
 public:
  explicit HXL3_conflict_resolution(HXL3_contradictions& known) : known_(known) {}

  // Repeats `find` until it finds no conflict. True when it has found any.
  bool resolve(HXL3_linked_nodes& component, auto find) {
    const HXL3_linked_nodes all = component;
    for (bool has_found = false;; has_found = true) {
      const constraints found = find();
      if (found.empty() || !known_.resolve({found, component}, choose_culprit(found))) return has_found;
      component = all;  // what was set aside for other conflicts may count again
      known_.remove_set_aside(component);
    }
  }

  bool prove_around(const constraints& unsatisfied, HXL3_linked_nodes& component) {
    bool has_found = false;
    for (HXL3_v_node* v : std::vector(component.constraints))
      if (contains(unsatisfied, v))
        has_found |= resolve(component, [&] {
          return known_.is_set_aside(*v) ? constraints()
                                         : HXL3_prove_conflict(*v, HXL3_find_block_around(*v, component));
        });
    return has_found;
  }

  bool search(HXL3_linked_nodes component, const HXL3_kept_state& drawn) {
    put_in_order(component);
    const HXL3_linked_nodes all = component;
    // A proven conflict mostly keeps others from holding: these are placed without it before any search.
    if (prove_around_drawn_off(component, drawn)) return true;
    constraints unsatisfied = HXL3_go_to_feasible_subset(component, drawn);
    const bool are_many = unsatisfied.size() > HXL3_most_searched;
    bool has_found = false;
    // If a culprit ends several conflicts, the culprits of the other ones may count again.
    for (bool again = false; !unsatisfied.empty() && search_around(unsatisfied, component, again);
         again = true) {
      has_found = true;
      if (!are_many) break;  // the next search finds further conflicts, once all bodies are placed anew
      component = all;
      known_.remove_set_aside(component);
      unsatisfied = HXL3_find_unsatisfied(component.constraints);
    }
    return has_found;
  }

 private:
  HXL3_v_node& choose_culprit(const constraints& conflict, const HXL3_v_node* unsatisfied = nullptr) const {
    return *HXL3_choose_culprit(conflict, known_.conflicts_, unsatisfied);
  }

  // A few constraints that didn't hold as drawn are looked at as if they were new. Which direction is wrong
  // shows only where most constraints hold.
  bool prove_around_drawn_off(HXL3_linked_nodes& component, const HXL3_kept_state& drawn) {
    const HXL3_trial only_a_look(component.as_bodies());
    drawn.put_back();
    const constraints unsatisfied = HXL3_find_unsatisfied(component.constraints);
    return unsatisfied.size() <= HXL3_most_searched && std::ranges::none_of(unsatisfied, is_direction) &&
           prove_around(unsatisfied, component);
  }

  // Adds one unsatisfied constraint after the other to the satisfied ones. If they have a solution together,
  // the bodies move there.
  bool search_around(constraints unsatisfied, const HXL3_linked_nodes& component, bool again) {
    bool has_found = false;
    std::ranges::sort(unsatisfied, {}, [](HXL3_v_node* v) { return HXL3_order_key(v); });
    HXL3_linked_nodes held = component;
    std::erase_if(held.constraints, [&unsatisfied](HXL3_v_node* v) { return contains(unsatisfied, v); });
    const bool are_many = unsatisfied.size() > HXL3_most_searched;
    constraints right;  // possible culprits, but without them the remaining constraints have no solution
    for (HXL3_v_node* v : unsatisfied) {
      if (known_.is_set_aside(*v)) continue;  // with its group
      held.constraints.insert(held.constraints.begin(), v);
      if (v->is_satisfied()) continue;
      auto [found, is_proven] = HXL3_find_minimal_conflict({*v, held, are_many, known_.infeasible_});
      // The block around it may have gone to where the other constraints don't hold.
      if (found.empty() && !std::ranges::all_of(held.constraints, &HXL3_v_node::is_satisfied))
        found = HXL3_find_opposed(held);
      if (found.empty()) continue;
      if (!contains(found, v)) found.push_back(v);
      HXL3_v_node* culprit = &choose_culprit(found, v);
      if (culprit != v && !v->is_internal() && HXL3_priority_of(*culprit) == HXL3_priority_of(*v) &&
          (again || contains(right, culprit) || !do_others_hold_without(*culprit, held))) {
        right.push_back(culprit);
        culprit = v;
      }
      HXL3_conflict conflict(std::move(found), component);
      conflict.is_proven = is_proven;
      conflict.is_final = again;
      has_found |= known_.resolve(std::move(conflict), *culprit);
      known_.remove_set_aside(held);
    }
    return has_found;
  }

  // Whether all other constraints have a solution, with the culprits of further conflicts that this one ends.
  // Then the bodies move there.
  bool do_others_hold_without(HXL3_v_node& culprit, HXL3_linked_nodes others) const {
    restored_constraints again;
    for (const HXL3_conflict& each : known_.conflicts_)
      if (contains(each.constraints, &culprit))
        for (HXL3_v_node* v : each.set_aside) again.add(*v);
    others.constraints.insert(others.constraints.end(), again.all().begin(), again.all().end());
    return HXL3_descend_to_solution(others, &culprit);
  }

  HXL3_contradictions& known_;
};

bool HXL3_contradictions::resolve(HXL3_conflict conflict, HXL3_v_node& culprit) {
  const auto joins_none = [](HXL3_v_node* v) { return HXL3_nodes_at(*v).empty(); };
  if (culprit.is_internal() || std::ranges::all_of(conflict.constraints, joins_none)) return false;
  // It ends other conflicts as well: their culprits may count again.
  const auto is_in = [&culprit](const HXL3_conflict& each) { return contains(each.constraints, &culprit); };
  std::erase_if(conflicts_, [&](const HXL3_conflict& each) { return !each.is_new() && is_in(each); });
  for (HXL3_conflict& each : conflicts_)
    if (!each.is_final && is_in(each)) each.set_aside_with(culprit);
  conflict.set_aside_with(culprit);
  conflicts_.push_back(std::move(conflict));
  put_back();
  take_out();
  HXL3_restart_preproc();  // the culprit implies nothing any more, such as that axes lie side by side
  return true;
}

// --- What is looked at ---

void HXL3_contradictions::remove_set_aside(HXL3_linked_nodes& component) const {
  // Internal constraints count only where they hold points on a rigid spline.
  std::erase_if(component.constraints, [this](HXL3_v_node* v) {
    HXL3_d_node* d = v->as_d_node();
    return v->is_internal() ? !d || !d->has_fixed_p_node : is_set_aside(*v);
  });
}

void HXL3_contradictions::prove_around(std::span<HXL3_d_node* const> added) {
  HXL3_conflict_resolution resolution(*this);
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* d : added) std::ranges::copy(HXL3_free_bodies_at(*d), std::back_inserter(ends));
  for (HXL3_linked_nodes& component : HXL3_find_connected_components(ends, {})) {
    put_in_order(component);
    remove_set_aside(component);
    resolution.prove_around({added.begin(), added.end()}, component);
  }
}

bool HXL3_contradictions::prove_all() {
  HXL3_conflict_resolution resolution(*this);
  // Which direction is wrong shows only where most constraints hold.
  const auto may_be_wrong = [](HXL3_v_node* v) { return is_direction(v) && !v->is_satisfied(); };
  bool has_found = false;
  for (HXL3_linked_nodes& component : HXL3_find_connected_components(graph_)) {
    remove_set_aside(component);
    put_in_order(component);
    has_found |= resolution.resolve(component, [&] {
      const constraints found = HXL3_find_proven_conflict(component.as_bodies());
      const HXL3_as_drawn view;
      return std::ranges::any_of(found, may_be_wrong) ? constraints() : found;
    });
  }
  return has_found;
}

bool HXL3_contradictions::search(const HXL3_kept_state& placed) {
  const HXL3_timer timer("HXL3_contradictions::search");
  std::vector<HXL3_linked_nodes> components = HXL3_find_connected_components(graph_);
  std::vector<HXL3_kept_state> drawn;
  for (HXL3_linked_nodes& component : components) {
    remove_set_aside(component);
    drawn.emplace_back(component.as_bodies());
  }
  placed.put_back();
  HXL3_conflict_resolution resolution(*this);
  bool has_found = false;
  for (std::size_t i = 0; i < components.size(); ++i)
    if (!std::ranges::all_of(components[i].constraints, &HXL3_v_node::is_satisfied))
      has_found |= resolution.search(components[i], drawn[i]);
  return has_found;
}

void HXL3_contradictions::note_infeasible(const HXL3_linked_bodies& linked) {
  const auto is_own = [&linked](HXL3_g_node* body) { return std::ranges::count(linked.bodies, body) > 0; };
  // Internal constraints end, and where other bodies only stood, there may be a solution of all.
  const auto may_not_last = [&is_own](HXL3_d_node* d) {
    return d->is_internal() || !std::ranges::all_of(HXL3_free_bodies_at(*d), is_own);
  };
  if (std::ranges::any_of(linked.constraints, may_not_last)) return;
  constraints& asked = infeasible_.emplace_back(linked.constraints.begin(), linked.constraints.end());
  std::ranges::copy_if(linked.radii.value(), std::back_inserter(asked),
                       [&is_own](HXL3_r_node* r) { return is_own(HXL3_free_body_of(r->g_node())); });
}

std::optional<HXL3_conflict> HXL3_contradictions::prove_again(const HXL3_conflict& known) const {
  HXL3_v_node& culprit = *known.set_aside.front();
  HXL3_d_node* const d = culprit.as_d_node();
  if (!d) return {};
  std::vector<HXL3_linked_nodes> around = HXL3_find_connected_components(HXL3_free_bodies_at(*d), {});
  if (around.size() != 1) return {};
  HXL3_linked_nodes& component = around.front();
  remove_set_aside(component);
  if (!contains(component.constraints, &culprit)) component.constraints.push_back(&culprit);
  put_in_order(component);
  constraints found = HXL3_prove_conflict(culprit, HXL3_find_block_around(culprit, component));
  if (!contains(found, &culprit)) return {};
  std::ranges::copy(known.set_aside, std::back_inserter(component.constraints));
  HXL3_conflict again(std::move(found), component);
  again.set_aside_with(culprit);
  return again;
}
