/*
 * Numbers the nodes of a model and registers them for the application's answers until they are
 * destroyed.
 */
#include "nodes/basic_g_node.h"

#include "nodes/node_lists.h"

HXL3_basic_g_node::HXL3_basic_g_node(HXL3_g_node_list* list) : HXL3_queried_node(list) {
  // Without an owned list the node keeps number 0 and isn't registered, so update_dependants
  // queries the application directly.
  if (!list || !list->owner()) return;
  number = ++HXL3_current_graph().node_count;
  HXL3_current_graph().geometry_answers.add(*this);
}

HXL3_basic_g_node::~HXL3_basic_g_node() {
  if (answer_index >= 0) HXL3_current_graph().geometry_answers.remove(*this);
}

// --- An evaluation ---

void HXL3_basic_g_node::update_dependants() {
  if (answer_index < 0)
    query_application();
  else
    HXL3_current_graph().geometry_answers.refresh(*this);
}

void HXL3_basic_g_node::reset() {
  solve_state = HXL3_solve_state::unsolved;
  plan_index = tag = -1;
  geometry_entry = nullptr;
}

void HXL3_basic_g_node::erase_auxiliary() {
  if (is_auxiliary()) destroy();
}
