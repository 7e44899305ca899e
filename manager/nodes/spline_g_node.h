#pragma once

#include "nodes/g_node.h"

// A spline curve, which the manager owns. Its points can be geometry of the model.
class HXL3_spline_g_node : virtual public HXL3_g_node {
 public:
  HXL3_spline_g_node* as_spline_g_node() override { return this; }
  void on_point_destroyed(HXL3_g_node& point);
  void prepare_internal_nodes();      // of its control points, for the coming evaluation
  void update_from_control_points();  // after it
};
