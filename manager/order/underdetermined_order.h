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

// In which order bodies are placed that can still move. Answers the steps of each connected component, as far
// as none of its bodies is excluded. Nothing moves; only redundant constraints are removed from the graph.
//
// A biconnected component (block) is placed after the body by which it is joined to the rest: it goes with
// that wherever that goes. The first blocks are joined to placed geometry, or else to a base body that stays.
//
// Within a block, the last step is found first: a body that can keep its constraints wherever its neighbours
// go. What is left in the end is coupled (decompose/coupled_groups.h).
std::vector<std::vector<HXL3_planned_step>> HXL3_order_underdetermined_bodies(
    HXL3_body_graph& graph, const std::vector<char>& is_placed, double size);
