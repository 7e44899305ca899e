#pragma once

#include <vector>

#include "nodes/basic_g_node.h"

// The freedoms of a model, as the preparation and the resolution count them
// (HXL3_idimension_system::constraint_balance).
struct HXL3_dof_counter {
  static constexpr int unknown = -999;

  int rigid_freedoms = 0;            // of the model as one rigid body
  int remaining_freedoms = unknown;  // left by the constraints, as the resolution counts

  static int freedoms_of(const HXL3_g_node_list& g_nodes);
  // Of a geometry alone, a rigid set as one body, or a variable. Those of the manager's own have none.
  static int freedoms_of(HXL3_basic_g_node& node);
  static int set_freedoms(HXL3_set_g_node& set);
  // Of the whole model as one rigid body.
  static int free_freedoms(const HXL3_g_node_list& resolved, const HXL3_g_node_list& unresolved);
};

// The rigid motions that leave all of the geometry in place; 6 when there is none.
int HXL3_freedoms_left(const std::vector<HXL3_g_node*>& geometry);
