#pragma once

#include <algorithm>

// How the geometry of a system was placed, for those who want to know.
struct HXL3_resolution_statistics {
  int alone = 0;        // geometry and rigid sets that were placed one after the other
  int held_by_set = 0;  // geometry that went with its rigid set
  int groups = 0;       // that were placed together
  int in_groups = 0;
  int largest_group = 0;

  void add_group(int size) {
    ++groups;
    in_groups += size;
    largest_group = std::max(largest_group, size);
  }
};
