/*
 * Tells whether one constraint alone stands against the rest. Both tests first go to a place,
 * where most hold or as drawn, and count what is unmet there; any number but one ends them with
 * false. Then they ask whether the others rule that one out, with the cheap checks before the
 * searches.
 */
#include "judge/single_conflict.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "decompose/linked_blocks.h"
#include "judge/common_solution.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "place/joint_search.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

// A point at one of its ends may only have been drawn behind the others.
bool is_end_drawn_behind(HXL3_v_node& unmet, const HXL3_linked_nodes& linked) {
  const std::vector<HXL3_basic_g_node*> ends = HXL3_nodes_at(unmet);
  return std::ranges::any_of(ends, [&linked](HXL3_basic_g_node* end) {
    // Only this end is placed, by its own constraints with the unmet one among them.
    constraints own;
    std::ranges::copy_if(linked.constraints, std::back_inserter(own),
                         [end](HXL3_v_node* v) { return std::ranges::count(HXL3_nodes_at(*v), end) > 0; });
    return HXL3_search_joint_place({.linked = HXL3_linked_nodes{{end}, own}.with_numbers()});
  });
}

}  // namespace

constraints HXL3_find_held_off(HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  for (const HXL3_linked_nodes& component : HXL3_find_split_components_around(unmet, block))
    if (constraints found = HXL3_find_opposed_to_unmet(component); !found.empty()) return found;
  return {};
}

bool HXL3_is_one_held_off(const HXL3_linked_nodes& linked) {
  const HXL3_trial only_a_look(linked.with_numbers());
  const constraints unmet = HXL3_go_where_most_hold(linked);
  if (unmet.size() != 1) return false;
  HXL3_linked_nodes others = linked;
  std::erase(others.constraints, unmet.front());
  // HXL3_find_held_off needs all others to hold, so they are solved without the unmet one first.
  if (!HXL3_descend_to_solution(others)) return false;
  const constraints conflict = HXL3_find_held_off(*unmet.front(), linked);
  // The size is tested first, so that a large conflict doesn't start the search. What restarts can
  // solve is no conflict.
  return !conflict.empty() && conflict.size() <= HXL3_most_examined &&
         !HXL3_solve_some(conflict, linked, HXL3_effort::restarts);
}

bool HXL3_is_one_length_too_many(const HXL3_linked_nodes& linked) {
  const HXL3_trial only_a_look(linked.with_numbers());
  only_a_look.before.places.go_as_drawn();
  constraints unmet;
  std::ranges::copy_if(linked.constraints, std::back_inserter(unmet),
                       std::not_fn(&HXL3_v_node::is_satisfied));
  return unmet.size() == 1 && HXL3_is_held_by_others(*unmet.front(), linked) &&
         !is_end_drawn_behind(*unmet.front(), linked);
}
