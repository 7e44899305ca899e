#pragma once

#include <array>

#include "nodes/dof_counter.h"
#include "nodes/kinds_seen.h"

class HXL3_d_node;
class HXL3_e_node;
class HXL3_r_node;
class HXL3_soft_reference;

// The graph of a dimension system. The driver owns it; the stages work on it by reference.
struct HXL3_node_lists {
  explicit HXL3_node_lists(HXL3_idimension_system* driver)
      : unknown_g_nodes(driver),
        resolved_g_nodes(driver),
        unresolved_g_nodes(driver),
        over_defined_g_nodes(driver) {}

  // Every vertex is in one of these four. Between evaluations, after a reset, all are in the first.
  HXL3_g_node_list unknown_g_nodes;       // still to be looked at
  HXL3_g_node_list resolved_g_nodes;      // taken out of the graph, the last one first: the order of placing
  HXL3_g_node_list unresolved_g_nodes;    // can't be taken out, at least not now
  HXL3_g_node_list over_defined_g_nodes;  // back among the unresolved when the resolution ends

  HXL3_typed_list<HXL3_d_node> d_nodes;
  HXL3_typed_list<HXL3_d_node> extra_d_nodes;    // made between geometry that stands for a rigid set
  HXL3_typed_list<HXL3_d_node> minimum_d_nodes;  // distances to be minimised (HXL3_minimum_d_node)
  HXL3_typed_list<HXL3_e_node> e_nodes;
  HXL3_typed_list<HXL3_r_node> r_nodes;

  HXL3_g_node_list* seek_list = nullptr;  // the unresolved, while a numerical group is sought among them
  HXL3_typed_list<HXL3_soft_reference> soft_reference_nodes;
  HXL3_dof_counter resolution_tally;
  HXL3_kinds_seen seen;

  std::array<HXL3_g_node_list*, 4> g_node_lists() {
    return {&unknown_g_nodes, &resolved_g_nodes, &unresolved_g_nodes, &over_defined_g_nodes};
  }
  bool is_valid() const;
};
