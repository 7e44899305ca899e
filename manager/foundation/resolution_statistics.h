#pragma once

#include <algorithm>
#include <vector>

// How the geometry of a system was placed: a log for developers.
struct HXL3_resolution_statistics {
  int alone = 0;        // geometries and rigid sets that were placed one after the other
  int held_by_set = 0;  // geometries that moved with their rigid set
  int groups = 0;       // groups of bodies that were placed simultaneously
  int in_groups = 0;    // bodies in them
  int largest_group = 0;
  std::vector<const char*> strategies;  // that have solved a problem (strategies.h)

  void add_strategy(const char* name) {
    if (std::ranges::find(strategies, name) == strategies.end()) strategies.push_back(name);
  }
  void add_group(int size) {
    ++groups;
    in_groups += size;
    largest_group = std::max(largest_group, size);
  }
};
