#pragma once

#include "nodes/ap_node.h"

class HXL3_d_node;
class HXL3_graph_d_node;
class HXL3_h_node;

// The graph in which super sets are found: its vertices are the rigid sets and the geometry outside them, its
// edges the dimensions between these.

// One end of an edge, in the list of the geometry node or set where the dimension ends.
class HXL3_graph_h_node : public HXL3_ap_node {
 public:
  HXL3_graph_h_node(HXL3_h_node& half, HXL3_graph_d_node& edge);

  HXL3_h_node& half;
  HXL3_graph_d_node& edge;
  HXL3_graph_h_node* partner = nullptr;
};

// The edge knows its dimension, and the dimension its edge.
class HXL3_graph_d_node : public HXL3_node {
 public:
  HXL3_graph_d_node(HXL3_d_node& dimension, HXL3_node_list& edges);
  void destroy() override;  // with both ends

  HXL3_graph_h_node* first_entry = nullptr;
};
