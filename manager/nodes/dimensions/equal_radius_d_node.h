#pragma once

#include "nodes/dimensions/d_node.h"

// Two radii that the application wants to be equal. The dimension itself takes no part in the graph: there it
// joins the two geometries in an equal-radius group (equal_radius.h).
class HXL3_equal_radius_d_node : public HXL3_d_node {
 public:
  HXL3_equal_radius_d_node(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list, void* application_pointer)
      : HXL3_d_node(nullptr, g1, g2, list, application_pointer) {}

  void enter_graph() override;
};
