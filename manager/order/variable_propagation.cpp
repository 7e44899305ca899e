/*
 * Collects the variables and equations that are linked to given equations, and determines
 * variables one after another by substitution. Each value found lowers the number of unknowns in
 * the equations around it, which may make further ones solvable. Equations left without unknowns
 * are checked at the end.
 */
#include "order/variable_propagation.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_linked_variables HXL3_find_linked_variables(std::span<HXL3_e_node* const> equations) {
  HXL3_linked_variables found;
  std::unordered_set<const void*> seen;
  const auto reach = [&seen](auto& all, auto& next) {
    if (seen.insert(&next).second) all.push_back(&next);
  };
  for (HXL3_e_node* e : equations) reach(found.equations, *e);
  std::size_t next_variable = 0;
  // Both lists grow during the search, hence indices and not iterators. Every variable is expanded
  // once, since next_variable never goes back.
  for (std::size_t i = 0; i < found.equations.size(); ++i) {
    for (HXL3_cf_node* link : found.equations[i]->links()) reach(found.variables, link->variable());
    for (; next_variable < found.variables.size(); ++next_variable)
      for (const HXL3_cf_node& link : found.variables[next_variable]->links)
        if (HXL3_e_node* e = link.partner.as_e_node()) reach(found.equations, *e);
  }
  return found;
}

namespace {

// Null when no value of the only unknown satisfies the equation, or only a negative length.
const HXL3_variable_g_node* solve_for_unknown(const HXL3_e_node& e) {
  // The caller ensures that there is an undetermined variable; the result of the search is
  // dereferenced unchecked.
  const auto link = std::ranges::find_if(
      e.links(), [](const HXL3_cf_node* each) { return !each->variable().is_determined; });
  HXL3_variable_g_node& unknown = (*link)->variable();
  double x = 0.0;
  if (!e.value_for(*link, x) || (unknown.is_length() && x < 0.0)) return nullptr;
  unknown.set_value(x);
  unknown.is_determined = true;
  unknown.solve_state = HXL3_solve_state::determined;
  return &unknown;
}

}  // namespace

bool HXL3_propagate_equations(std::span<HXL3_e_node* const> equations) {
  std::unordered_map<const HXL3_e_node*, std::size_t> unknown_count;
  std::vector<const HXL3_e_node*> ready;
  // Earlier results are dropped first, so that values follow from these equations alone.
  for (const HXL3_e_node* e : equations)
    for (const HXL3_cf_node* link : e->links()) link->variable().is_determined = false;
  for (const HXL3_e_node* e : equations)
    if ((unknown_count[e] = e->links().size()) == 1) ready.push_back(e);
  while (!ready.empty()) {
    const HXL3_e_node& next = *ready.back();
    ready.pop_back();
    if (unknown_count[&next] != 1) continue;  // another equation has given the value
    const HXL3_variable_g_node* solved = solve_for_unknown(next);
    if (!solved) return false;
    // With x = 5 and x + y = 8, the counts start at 1 and 2. Solving x makes them 0 and 1, so the
    // second equation is ready and gives y = 3.
    for (const HXL3_cf_node& link : solved->links)
      if (const HXL3_e_node* e = link.partner.as_e_node(); e && --unknown_count[e] == 1) ready.push_back(e);
  }
  // An equation that still has unknowns isn't judged. One without any must hold, including those
  // whose last unknown was given by another equation.
  return std::ranges::all_of(equations, [&unknown_count](const HXL3_e_node* e) {
    return unknown_count[e] > 0 || e->is_satisfied();
  });
}
