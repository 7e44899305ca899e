#pragma once

#include "nodes/g_node.h"

// After a geometry was taken out of the graph, others may follow: these put them into a list, to be asked
// again.

// All that its constraints tie to it, except what was taken out together with it.
void HXL3_requeue_neighbours(HXL3_g_node& node, HXL3_g_node_list& list,
                             HXL3_g_node::resolved_together excluded);
// What depends on the values of its constraints and on its radius.
void HXL3_requeue_links(HXL3_g_node& node, HXL3_g_node_list& list);
