#pragma once

#include <vector>

#include "decompose/body_graph.h"
#include "order/construction_plan.h"

// A step before its bodies are placed. They are numbers in the graph.
struct HXL3_planned_step {
  std::vector<int> bodies;
  HXL3_step_kind kind;
  int block = 0;  // the biconnected component, from 0 on
};

// Finds the order in which underdetermined bodies are placed: the steps of each connected component without
// an excluded body. No body moves. Redundant constraints are removed from the graph.
//
// Blocks (biconnected components) are placed from known geometry outwards, or else from a base body that
// stays. A block can follow its cut vertex rigidly. Within a block, the last step is found first: a body that
// can satisfy its constraints wherever its neighbours are. The bodies that remain are coupled
// (decompose/coupled_groups.h).
std::vector<std::vector<HXL3_planned_step>> HXL3_order_underdetermined_bodies(
    HXL3_body_graph& graph, const std::vector<char>& is_placed, double size);
