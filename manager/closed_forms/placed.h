#pragma once

class HXL3_d_node;

enum class HXL3_placed {
  there,  // all constraints are satisfied
  loose,  // underdetermined: the body can still move, and was left where it is
  lost,   // there is no solution, or none near by
  stuck   // the search has ended in a local minimum. From another start it may find a solution
};

// Whether a constraint may be unsatisfied at a solution of its equations, since it also asks for a side, a
// sense or a radius.
bool HXL3_asks_for_more(const HXL3_d_node& d);
