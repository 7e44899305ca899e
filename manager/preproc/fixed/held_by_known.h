#pragma once

#include <unordered_set>
#include <vector>

#include "nodes/basic_g_node.h"
#include "preproc/fixed/fitting.h"

// What the constraints of a node to known geometry say about it. Known is also what has constraints that make
// it identical to such geometry.

// Planes that lie where a known circle does. They are known, though no constraint makes them identical to
// something known.
class HXL3_planes_of_known_circles {
 public:
  explicit HXL3_planes_of_known_circles(const HXL3_g_node_list& nodes);
  bool contains(const HXL3_g_node& node) const { return planes_.contains(&node); }

 private:
  std::unordered_set<const HXL3_g_node*> planes_;
};

struct HXL3_hold {
  int freedoms = 0;                  // that these constraints take
  HXL3_g_node* direction = nullptr;  // known geometry that the node is parallel to
};
HXL3_hold HXL3_hold_by_known(HXL3_g_node& node, const HXL3_planes_of_known_circles& known_planes);

// The known geometry at the other end of a constraint, or that is identical to it; null for none.
HXL3_g_node* HXL3_known_end(const HXL3_h_node& half);

// A point, sphere, line, cylinder or plane.
bool HXL3_is_plain(const HXL3_g_node& node);
