#pragma once

#include <vector>

#include "nodes/node_lists.h"

// The degrees of freedom of a model without its constraints (HXL3_enquiries::constraint_balance).

int HXL3_freedoms_of(const HXL3_g_node_list& g_nodes);
// Of a geometry outside of rigid sets, of a rigid set as one body, or of a variable. Internal nodes have
// none.
int HXL3_freedoms_of(HXL3_basic_g_node& node);
int HXL3_count_rigid_freedoms(HXL3_node_lists& lists);

// The number of independent rigid motions that map each of the geometries onto itself; 6 for an empty list.
int HXL3_rigid_freedoms_of_geometries(const std::vector<HXL3_g_node*>& geometry);
