/*
 * Moves the bodies to where few constraints are unmet, by comparing descents from the drawing with
 * the result of the placement. Constraints are judged at the current places of the bodies, so each
 * list of unmet ones belongs to the places at which it was made. The returned list therefore has
 * to go with the places where the bodies are left.
 */
#include "judge/feasible_subset.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "judge/common_solution.h"
#include "judge/culprit.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

}  // namespace

constraints HXL3_find_unmet(const HXL3_linked_nodes& component) {
  constraints unmet;
  std::ranges::copy_if(component.constraints, std::back_inserter(unmet),
                       std::not_fn(&HXL3_v_node::is_satisfied));
  return unmet;
}

bool HXL3_descend_without(HXL3_v_node& one, HXL3_linked_nodes component) {
  std::erase(component.constraints, &one);
  return HXL3_descend_to_solution(component);
}

constraints HXL3_go_to_feasible_subset(const HXL3_linked_nodes& component, const HXL3_kept_state& drawn) {
  const HXL3_linked_bodies all = component.with_numbers();
  const HXL3_kept_state placed(all);
  const constraints as_placed = HXL3_find_unmet(component);
  drawn.put_back();
  drawn.places.go_as_drawn();
  const constraints as_drawn = HXL3_find_unmet(component);
  if (as_drawn.size() == 1) return as_drawn;
  const HXL3_kept_places start(all);
  const constraints missed = HXL3_go_where_most_hold(component);
  HXL3_linked_nodes subset = component;
  std::erase_if(subset.constraints, [&](HXL3_v_node* v) { return std::ranges::count(missed, v) > 0; });
  HXL3_go_where_balanced(subset);
  constraints unmet = HXL3_find_unmet(component);
  if (unmet.size() > HXL3_most_searched) {  // a single wrong length may keep them all from holding
    // Made before the bodies return to the start, so that a failed trial ends at the places to
    // which unmet belongs.
    HXL3_trial from_start(all);
    start.put_back();
    HXL3_v_node* const one = HXL3_find_drawn_farthest_off(unmet);
    if (from_start.keep(HXL3_descend_without(*one, component))) return {one};
  }
  // Where most constraints were drawn off, a descent from there gets stuck sooner than from the placed
  // bodies.
  const std::size_t few = std::min(component.constraints.size() / 10, HXL3_most_searched);
  // With 40 constraints, few is 4. If 12 were unmet as drawn, 7 are now and 3 were as placed, then
  // 7 > 4 and 3 < 7, so the placed bodies are tried.
  if (unmet.size() > few && as_placed.size() < std::min(unmet.size(), as_drawn.size())) {
    placed.put_back();
    HXL3_go_where_balanced(subset);
    unmet = HXL3_find_unmet(component);
    if (unmet.size() <= as_placed.size()) return unmet;
    placed.put_back();
    return as_placed;
  }
  // Bodies leave the drawing only for a real gain: at equal counts they go back.
  if (unmet.size() < as_drawn.size()) return unmet;
  start.put_back();
  return as_drawn;
}
