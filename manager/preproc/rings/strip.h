#pragma once

#include "nodes/node_lists.h"

// Says explicitly what small rings of constraints come to. A point on two parallel lines makes them one line.
// A point on a line that runs along a plane, and on that plane, puts the line into it. And where two lines
// share two points, either the lines are one or the points are.
class HXL3_strip {
 public:
  explicit HXL3_strip(HXL3_node_lists& node_lists) : lists(node_lists) {}

  void strip();  // triangles and diamonds, until nothing changes

 private:
  bool strip_zero_triangles();
  bool strip_zero_diamonds();
  bool strip_perpendicular_diamonds();

  HXL3_node_lists& lists;
};
