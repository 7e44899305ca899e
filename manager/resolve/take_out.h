#pragma once

#include "nodes/g_node.h"

// Where a node goes when it is taken out of the graph, and what that leads to.
struct HXL3_resolution {
  HXL3_g_node_list& resolved;
  HXL3_g_node_list& unknown;   // to be looked at again
  HXL3_node_list* dimensions;  // for new ones
  int& freedoms;               // that the nodes keep

  // Takes out a single geometry. Its open constraints will place it; the other ends are rid of them. False
  // when there are too many.
  bool take_out(HXL3_g_node& node);
};
