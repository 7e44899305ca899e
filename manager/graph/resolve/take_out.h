#pragma once

#include "nodes/g_node.h"

// Where nodes go when they are taken out of the graph, and what that leads to.
struct HXL3_resolution {
  enum class aspect {
    whole,
    without_direction,  // a copy sees to that, if constraints hold it
    without_centre,     // the same for the centre; what touches the boundary stays
  };

  // Takes out a single geometry. Its constraints will place it, and the geometry at their other ends is rid
  // of them. False when it can't be placed.
  bool take_out(HXL3_g_node& node, aspect which = aspect::whole);
  void take_out_placed(HXL3_g_node& node);  // it gets its place otherwise

  HXL3_g_node_list& resolved;
  HXL3_g_node_list& unknown;   // to be looked at again
  HXL3_node_list& dimensions;  // for new ones
};
