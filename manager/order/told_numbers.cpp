/*
 * Walks the links between equations and variables in both directions. One walk gathers whatever is
 * connected to some starting equations. The other passes on values: an equation with one untold
 * variable tells it, which may leave a further equation with just one. Results stay in the
 * variables themselves, in their value, told flag and solve state, even when the outcome is false.
 */
#include "order/told_numbers.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_tied_numbers HXL3_find_tied_numbers(std::span<HXL3_e_node* const> around) {
  HXL3_tied_numbers found;
  std::unordered_set<const void*> seen;
  const auto enter = [&seen](auto& all, auto& next) {
    if (seen.insert(&next).second) all.push_back(&next);
  };
  for (HXL3_e_node* e : around) enter(found.equations, *e);
  std::size_t next_number = 0;
  // The list grows during the loop, hence the index. next_number carries on between rounds, so the
  // links of each variable are read once.
  for (std::size_t i = 0; i < found.equations.size(); ++i) {
    for (HXL3_cf_node* link : found.equations[i]->links()) enter(found.numbers, link->variable());
    for (; next_number < found.numbers.size(); ++next_number)
      for (const HXL3_cf_node& link : found.numbers[next_number]->links)
        if (HXL3_e_node* e = link.partner.as_e_node()) enter(found.equations, *e);
  }
  return found;
}

namespace {

// The only variable of the equation that isn't told yet. False when there is no such value, or only one that
// a length can't have.
bool tell(const HXL3_e_node& by, HXL3_variable_g_node*& told) {
  // The caller must make sure that one variable is still untold, since the result of the search is
  // dereferenced unchecked.
  const auto link =
      std::ranges::find_if(by.links(), [](const HXL3_cf_node* each) { return !each->variable().is_told; });
  double x = 0.0;
  told = &(*link)->variable();
  if (!by.value_for(*link, x) || (told->is_length() && x < 0.0)) return false;
  told->set_value(x);
  told->is_told = true;
  told->solve_state = HXL3_solve_state::held;
  return true;
}

}  // namespace

bool HXL3_find_told_numbers(const HXL3_node_lists& lists) {
  std::vector<HXL3_e_node*> equations;
  for (HXL3_e_node& e : lists.e_nodes) equations.push_back(&e);
  return HXL3_find_told_numbers(equations);
}

bool HXL3_find_told_numbers(std::span<HXL3_e_node* const> equations) {
  std::unordered_map<const HXL3_e_node*, std::size_t> open;  // how many variables of each aren't told
  std::vector<const HXL3_e_node*> ready;
  for (const HXL3_e_node* e : equations)
    for (const HXL3_cf_node* link : e->links()) link->variable().is_told = false;
  // Links are counted, not distinct variables: one that occurs twice counts as two and can't be
  // told from here.
  for (const HXL3_e_node* e : equations)
    if ((open[e] = e->links().size()) == 1) ready.push_back(e);
  while (!ready.empty()) {
    const HXL3_e_node& next = *ready.back();
    ready.pop_back();
    HXL3_variable_g_node* told = nullptr;
    if (open[&next] != 1) continue;  // another equation has told it
    if (!tell(next, told)) return false;
    // With two links, an equation drops from 2 to 1 here and gets its turn; telling its own
    // variable brings it to 0.
    for (const HXL3_cf_node& link : told->links)
      if (const HXL3_e_node* e = link.partner.as_e_node(); e && --open[e] == 1) ready.push_back(e);
  }
  // Equations with untold variables pass untested.
  return std::ranges::all_of(equations,
                             [&open](const HXL3_e_node* e) { return open[e] > 0 || e->is_satisfied(); });
}
