#include "nodes/d_node.h"

// After a geometry was taken out of the graph, others may follow.

bool HXL3_g_node::requeue(HXL3_g_node_list& list) {
  if (is_solved_state()) return false;
  move_to_list(&list);
  return true;
}

void HXL3_g_node::requeue_with_relatives(HXL3_g_node_list& list, bool) { requeue(list); }
