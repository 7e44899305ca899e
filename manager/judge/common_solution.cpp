/*
 * Decides whether some constraints of a component can hold together, and moves the bodies there if
 * the caller wants that. For a subset, a cheap proof of infeasibility may settle the matter before
 * the joined bodies are searched. Searches move the bodies themselves, so a trial wraps those
 * whose outcome may be dropped: unless keep is told true, the bodies go back.
 */
#include "judge/common_solution.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>

#include "foundation/undoable.h"
#include "judge/conflict_proofs.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/joint_search.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

// False means only that there is no proof: larger sets aren't examined, and the callers go on to
// search.
bool are_proven_infeasible(const constraints& some, const HXL3_linked_nodes& linked) {
  return some.size() <= HXL3_most_examined && HXL3_are_proven_infeasible(HXL3_joined_by(some, linked));
}

// With what keeps their ends in a common plane.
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
  // Constraints given on entry aren't added again, so an unchanged size means that nothing was
  // added. HXL3_solve_some relies on this.
  const constraints before = some;
  std::ranges::copy_if(linked.constraints, std::back_inserter(some), [&](HXL3_v_node* v) {
    return keeps_in_plane(v) && std::ranges::find(before, v) == before.end();
  });
  return some;
}

}  // namespace

HXL3_linked_bodies HXL3_joined_by(const constraints& some, const HXL3_linked_nodes& linked) {
  return linked.with_only(linked.with_dependences(some)).with_numbers();
}

bool HXL3_solve_some(const constraints& some, const HXL3_linked_nodes& linked, HXL3_effort effort) {
  if (are_proven_infeasible(some, linked)) return false;
  const HXL3_linked_bodies joined = HXL3_joined_by(some, linked);
  // The sizes can be compared because some has to be a subset of the component: with 5 of 8
  // constraints all 8 are passed, with 8 of 8 none.
  const constraints others = some.size() < linked.constraints.size() ? linked.constraints : constraints();
  if (HXL3_search_joint_place({.linked = joined, .effort = effort, .others = others})) return true;
  // Bodies that move freely in space may miss the solution of a drawing, which lies in its plane.
  const constraints drawn = effort == HXL3_effort::thorough ? with_common_planes(some, linked) : some;
  if (drawn.size() == some.size()) return false;
  const HXL3_linked_bodies few = HXL3_joined_by(drawn, linked);
  // Opened before the bodies go to their drawn places, so that a failed search takes back this
  // move too.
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
  // Never told to keep, so the bodies go back even when a solution was found.
  const HXL3_trial only_a_look(few);
  return HXL3_search_joint_place({.linked = few, .effort = HXL3_effort::descent, .is_any_enough = true});
}

bool HXL3_descend_to_solution(const HXL3_linked_nodes& linked) {
  HXL3_trial solution(linked.with_numbers());
  // The descent may come to rest where some constraints still fail, so they are checked before the
  // places are kept.
  HXL3_go_where_balanced(linked);
  return solution.keep(std::ranges::all_of(linked.constraints, &HXL3_v_node::is_satisfied));
}
