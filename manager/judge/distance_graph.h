#pragma once

#include <cstddef>
#include <vector>

#include "preproc/feature_relations.h"

// Distances between features, or angles between directions, in a directed graph. They are inconsistent where
// a path through other nodes is shorter than a known distance: that violates the triangle inequality.
struct HXL3_distance_graph {
  struct edge {
    std::size_t from, to;
    double least, most;                         // with rounding; an upper bound has no valid least
    const HXL3_feature_relation* by = nullptr;  // null within a body
    bool is_exact = true;                       // or only an upper bound
    bool is_straight = false;                   // within a body: there no path is shorter

    int cost() const;  // twice how many constraints state it, since a radius mostly counts for two
  };
  std::vector<edge> edges;
  std::size_t node_count;

  bool is_consistent() const;
  // The inconsistent cycle of the fewest constraints, and of these the one that is violated most.
  std::vector<edge> find_conflict() const;
};
