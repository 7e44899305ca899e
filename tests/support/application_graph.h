#pragma once

#include "application/application.h"
#include "support/graph.h"

struct with_application {
  application app;
};

// A graph that can have nodes for geometry of an application too, which outlives it.
class application_graph : public with_application, public graph {
 public:
  HXL3_g_node& of_application(in_memory::geometry* geometry, HXL3_g_node_type kind) {
    return *new HXL3_g_node(geometry, &lists.unknown_g_nodes, kind);
  }
};
