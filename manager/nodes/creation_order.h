#pragma once

struct HXL3_node_lists;

// Puts all lists in the order in which their nodes were made, the newest first, as in a new system. What an
// evaluation finds mustn't depend on those before it, which have left them in another one. Nor does it depend
// on the order of constraints, which follow the geometry that they join.
void HXL3_restore_creation_order(HXL3_node_lists& lists);
