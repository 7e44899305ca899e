#pragma once

#include <vector>

#include "decompose/body_graph.h"

// In which order bodies are placed that others don't hold to one place: ring by ring, from inside to outside.
// What hangs on one body alone goes wherever that goes, so each ring stands behind the body on which it
// hangs. The first ones hang on what has its place, or else on the body that stands.
//
// The order in a ring is found from its end: a body that can keep its constraints wherever its neighbours go
// is placed after them. Of several it is one that needn't grow for that, then the one furthest from what has
// its place, then one for which the fewest had to go before, and then the one furthest along the axes. What
// is left in the end holds each other in closed groups.
//
// Answers the parts of the model that hang together by bodies without a place, the groups of each in the
// order of placing: mostly of one body. A part in which something was left out isn't among them. Where bodies
// hold each other, what says nothing new is left out of the model.
struct HXL3_loose_group {
  std::vector<int> bodies;
  bool follows = false;  // those before it, wherever they go
  int ring = 0;
};
std::vector<std::vector<HXL3_loose_group>> HXL3_order_loose_bodies(HXL3_body_graph& model,
                                                                   const std::vector<char>& is_placed,
                                                                   double size);
