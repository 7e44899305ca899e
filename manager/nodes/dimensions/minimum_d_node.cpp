/*
 * Registers a dimension with the rigid or home sets of its ends and keeps its status in step with
 * them. A new status spreads to the minimum dimensions that imply this one, directly or through
 * others.
 */
#include "nodes/dimensions/minimum_d_node.h"

#include <algorithm>

#include "nodes/set_g_node.h"

void HXL3_minimum_d_node::destroy() {
  // Attaching can use either kind of set, so both are searched. The same set can come up more than
  // once.
  for (const HXL3_g_node* end : {g_node_1(), g_node_2()})
    for (HXL3_set_g_node* set : {end->rigid_set(), end->home_set()})
      if (set) set->remove_member_dimension(*this);
  HXL3_d_node::destroy();
}

// --- The rigid sets that it joins ---

bool HXL3_minimum_d_node::joins_two_sets() const {
  const HXL3_set_g_node *set1 = g_node_1()->rigid_set(), *set2 = g_node_2()->rigid_set();
  return set1 && set2 && set1 != set2 && !ends_fixed();
}

bool HXL3_minimum_d_node::attach_to_sets(bool outer) {
  const auto set_of = [outer](const HXL3_g_node& end) { return outer ? end.home_set() : end.rigid_set(); };
  HXL3_set_g_node *set1 = set_of(*g_node_1()), *set2 = set_of(*g_node_2());
  if (set1) set1->add_member_dimension(*this);
  // Ends in the same set register the dimension once, and the result is then false.
  if (set2 && set2 != set1) set2->add_member_dimension(*this);
  return set1 && set2 && set1 != set2;
}

void HXL3_minimum_d_node::to_minimum_lists() {
  h_node_1().set_minimum();
  h_node_2().set_minimum();
}

// --- Its status ---

void HXL3_minimum_d_node::set_min_status(HXL3_min_d_status status) {
  std::vector<HXL3_minimum_d_node*> reached{this};
  // The list grows during the walk, hence the index. The search before each addition stops cycles
  // of implications.
  for (std::size_t i = 0; i < reached.size(); ++i) {
    reached[i]->min_status_.current = status;
    for (HXL3_v_node* source : reached[i]->implied_by) {
      HXL3_d_node* d = source->as_d_node();
      if (!d || !d->is_minimum()) continue;
      auto* minimum = static_cast<HXL3_minimum_d_node*>(d);
      if (std::ranges::find(reached, minimum) == reached.end()) reached.push_back(minimum);
    }
  }
}

void HXL3_minimum_d_node::reset() {
  HXL3_d_node::reset();
  min_status_.accept();
}

void HXL3_minimum_d_node::update_internal_status() {
  // The two flags normally differ. Equal values mean that the ends have since joined or parted, so
  // the flag flips and the status is swapped.
  if (between_known != joins_two_sets()) return;
  between_known = !between_known;
  min_status_.swap(HXL3_UNDO_TO_PREVIOUS);
  min_status_.accept();
}
