#pragma once

#include <vector>

#include "linked/joined_bodies.h"

// In which order bodies are placed that others don't hold to one place. It is found from its end: a body that
// can keep its constraints wherever its neighbours go is placed after them. Of several it is one that
// needn't grow for that, then the one furthest from what has its place, then one for which the fewest had to
// go before, and then the one furthest along the axes. So a chain is placed from its middle, and what each
// passes on to the next adds up over the shortest way. What is left in the end holds each other in closed
// groups.
//
// Answers the parts of the model that hang together by bodies without a place, the groups of each in the
// order of placing: mostly of one body. A part in which something was left out isn't among them.
//
// Those that hold each other round a ring stand one behind the other, behind the body on which they hang.
struct HXL3_loose_group {
  std::vector<int> bodies;
  bool follows = false;  // those before it, wherever they go
  int ring = 0;
};
std::vector<std::vector<HXL3_loose_group>> HXL3_order_loose_bodies(const HXL3_joined_bodies& model,
                                                                   const std::vector<char>& is_placed,
                                                                   double size);
