/*
 * Checks the node lists of the graph one by one, and stops at the first that fails.
 */
#include "nodes/node_lists.h"

#include <algorithm>

bool HXL3_node_lists::is_valid() const {
  const std::array<const HXL3_node_list*, 7> lists = {
      &unknown_g_nodes, &resolved_g_nodes, &unresolved_g_nodes, &d_nodes, &extra_d_nodes, &e_nodes, &r_nodes};
  return std::ranges::all_of(lists, [](const HXL3_node_list* list) { return list->check(); });
}
