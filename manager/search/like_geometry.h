#pragma once

#include <map>

class HXL3_g_node;
class HXL3_geometry;

// What two geometries have in common where they now are.
enum class HXL3_likeness {
  whole,      // they are the same
  centre,     // the centre, axis or plane; circles only have it in common with circles
  direction,  // in either sense
};

// Sorts any number of nodes into classes of like geometry, without comparing each with all others.
class HXL3_like_geometry {
 public:
  explicit HXL3_like_geometry(HXL3_likeness likeness) : likeness_(likeness) {}

  // The first node of the same group that this one is like. The node itself, if none was asked for before it.
  HXL3_g_node& first_like(HXL3_g_node& node, int group = 0);

 private:
  bool are_alike(const HXL3_g_node& a, const HXL3_g_node& b) const;
  double key_of(const HXL3_geometry& geometry) const;
  double key_tolerance(const HXL3_geometry& geometry) const;

  const HXL3_likeness likeness_;
  std::multimap<std::pair<int, double>, HXL3_g_node*> first_nodes_;  // by group and key
};
