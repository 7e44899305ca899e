#pragma once

#include <algorithm>
#include <map>
#include <string_view>

// How the geometry of a system was placed, for those who want to know.
struct HXL3_resolution_statistics {
  int alone = 0;        // geometry and rigid sets that were placed one after the other
  int held_by_set = 0;  // geometry that went with its rigid set
  int groups = 0;       // that were placed together
  int in_groups = 0;
  int largest_group = 0;
  // How many joint problems and steps of a drag, by strategy (place/joint_search.cpp, drag/projection.cpp).
  std::map<std::string_view, int> solved_by;

  void add_group(int size) {
    ++groups;
    in_groups += size;
    largest_group = std::max(largest_group, size);
  }
};
