#pragma once

#include <vector>

// Bodies that hold each other, by their numbers. Body 0 is all that is known.
struct HXL3_body_ring {
  int top;                               // on which it hangs
  std::vector<int> bodies, constraints;  // without the top
};
// Of constraints that each join some bodies. Each ring comes before those that hang on it. What ties a body
// only to itself is in none.
std::vector<HXL3_body_ring> HXL3_find_body_rings(const std::vector<std::vector<int>>& joined, int body_count);

// The same, cut at pairs of bodies as well (split_components.h): the constraints that are in one piece with
// this one. Where it joins such a pair, several pieces hang there, and the smallest comes first.
std::vector<std::vector<int>> HXL3_find_body_split_components(const std::vector<std::vector<int>>& joined,
                                                              int body_count, int constraint);
