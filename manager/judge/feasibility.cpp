#include "judge/feasibility.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

#include "foundation/undoable.h"
#include "judge/conflict_proofs.h"
#include "judge/culprit.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/joint_search.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

bool are_proven_infeasible(const constraints& some, const HXL3_linked_nodes& linked) {
  return some.size() <= HXL3_most_examined && HXL3_are_proven_infeasible(HXL3_joined_by(some, linked));
}

// With the constraints that keep their ends in a common plane.
constraints with_common_planes(constraints some, const HXL3_linked_nodes& linked) {
  std::unordered_set<const HXL3_g_node*> planes, ends;
  for (HXL3_v_node* v : some)
    if (const HXL3_d_node* d = v->as_d_node(); d && d->common_plane()) {
      planes.insert(d->common_plane());
      ends.insert({d->g_node_1(), d->g_node_2()});
    }
  const auto keeps_in_plane = [&](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    if (!d || !d->is_coincident_or_concentric()) return false;
    const HXL3_g_node *a = d->g_node_1(), *b = d->g_node_2();
    return (planes.contains(a) && ends.contains(b)) || (planes.contains(b) && ends.contains(a));
  };
  const constraints before = some;
  std::ranges::copy_if(linked.constraints, std::back_inserter(some), [&](HXL3_v_node* v) {
    return keeps_in_plane(v) && std::ranges::find(before, v) == before.end();
  });
  return some;
}

}  // namespace

HXL3_linked_bodies HXL3_joined_by(const constraints& some, const HXL3_linked_nodes& linked) {
  return linked.with_only(linked.with_dependences(some)).as_bodies();
}

bool HXL3_solve_some(const constraints& some, const HXL3_linked_nodes& linked, HXL3_effort effort) {
  if (are_proven_infeasible(some, linked)) return false;
  const HXL3_linked_bodies joined = HXL3_joined_by(some, linked);
  // The next search starts where this one ends. So few bodies move as little as possible each time, and many
  // only once all constraints hold, which saves time. So does a single body that is searched for thoroughly.
  const bool are_many = linked.constraints.size() > HXL3_most_examined;
  const bool is_long_search = effort == HXL3_effort::thorough && joined.bodies.size() == 1;
  const bool is_any_enough = some.size() < linked.constraints.size() && (are_many || is_long_search);
  const constraints others = is_any_enough ? linked.constraints : constraints();
  if (HXL3_search_joint_place({.linked = joined, .effort = effort, .others = others})) return true;
  // Bodies that move freely in space may miss the solution of a drawing, which lies in its plane.
  const constraints drawn = effort == HXL3_effort::thorough ? with_common_planes(some, linked) : some;
  if (drawn.size() == some.size()) return false;
  const HXL3_linked_bodies few = HXL3_joined_by(drawn, linked);
  HXL3_trial as_drawn(few);
  as_drawn.before.places.go_as_drawn();
  return as_drawn.keep(HXL3_search_joint_place({.linked = few, .effort = effort, .others = others}));
}

bool HXL3_have_solution_nearby(const constraints& some, const HXL3_linked_nodes& linked) {
  {
    const HXL3_as_drawn view;
    if (std::ranges::all_of(some, &HXL3_v_node::is_satisfied)) return true;
  }
  if (are_proven_infeasible(some, linked)) return false;
  const HXL3_linked_bodies few = HXL3_joined_by(some, linked);
  const HXL3_trial only_a_look(few);
  return HXL3_search_joint_place({.linked = few, .effort = HXL3_effort::descent, .is_any_enough = true});
}

bool HXL3_descend_to_solution(HXL3_linked_nodes component, const HXL3_v_node* without) {
  std::erase(component.constraints, without);
  HXL3_trial solution(component.as_bodies());
  HXL3_minimise_residuals(component);
  return solution.keep(std::ranges::all_of(component.constraints, &HXL3_v_node::is_satisfied));
}

constraints HXL3_go_to_feasible_subset(const HXL3_linked_nodes& component, const HXL3_kept_state& drawn) {
  const HXL3_linked_bodies all = component.as_bodies();
  const HXL3_kept_state placed(all);
  const constraints as_placed = HXL3_find_unsatisfied(component.constraints);
  drawn.put_back();
  drawn.places.go_as_drawn();
  const constraints as_drawn = HXL3_find_unsatisfied(component.constraints);
  if (as_drawn.size() == 1) return as_drawn;
  const HXL3_kept_places start(all);
  const constraints missed = HXL3_solve_most(component);
  HXL3_linked_nodes subset = component;
  std::erase_if(subset.constraints, [&](HXL3_v_node* v) { return std::ranges::count(missed, v) > 0; });
  HXL3_minimise_residuals(subset);
  constraints unsatisfied = HXL3_find_unsatisfied(component.constraints);
  if (unsatisfied.size() > HXL3_most_searched) {  // a single wrong length may keep them all from holding
    HXL3_trial from_start(all);
    start.put_back();
    HXL3_v_node* const one = HXL3_find_drawn_farthest_off(unsatisfied);
    if (from_start.keep(HXL3_descend_to_solution(component, one))) return {one};
  }
  // If most constraints were unsatisfied as drawn, a descent from the placed bodies leads farther. Not for a
  // few unsatisfied constraints, less than a tenth: from there, random models lost a constraint that has a
  // solution.
  const std::size_t few = std::min(component.constraints.size() / 10, HXL3_most_searched);
  if (unsatisfied.size() > few && as_placed.size() < std::min(unsatisfied.size(), as_drawn.size())) {
    placed.put_back();
    HXL3_minimise_residuals(subset);
    unsatisfied = HXL3_find_unsatisfied(component.constraints);
    if (unsatisfied.size() <= as_placed.size()) return unsatisfied;
    placed.put_back();
    return as_placed;
  }
  if (unsatisfied.size() < as_drawn.size()) return unsatisfied;
  start.put_back();
  return as_drawn;
}

bool HXL3_is_one_held_off(const HXL3_linked_nodes& linked) {
  const HXL3_trial only_a_look(linked.as_bodies());
  const constraints unsatisfied = HXL3_solve_most(linked);
  if (unsatisfied.size() != 1 || !HXL3_descend_to_solution(linked, unsatisfied.front())) return false;
  const constraints conflict = HXL3_find_opposed_to(*unsatisfied.front(), linked);
  return !conflict.empty() && conflict.size() <= HXL3_most_examined &&
         !HXL3_solve_some(conflict, linked, HXL3_effort::restarts);
}
