#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "decompose/body_graph.h"

struct HXL3_linked_bodies;

// A super set: bodies that hold each other rigidly, and are placed as one (a rigid cluster). Each body is
// determined by earlier ones, so that they can be placed one by one, wherever the first one is.
//
// A planar super set lies on parallel known planes, and is rigid in these.
struct HXL3_super_set {
  std::vector<HXL3_g_node*> bodies;
  std::vector<HXL3_d_node*> constraints;  // of each body to earlier ones, one body after the other
  std::vector<std::size_t> ends;          // of the constraints of each body
  std::vector<char> are_shared;           // bodies that are also in an earlier super set, and move with that

  std::span<HXL3_d_node* const> constraints_placing(std::size_t i) const {
    const std::size_t first = i == 0 ? 0 : ends[i - 1];
    return std::span(constraints).subspan(first, ends[i] - first);
  }
};

// The super sets of some connected bodies. All other bodies count as known. Super sets that are too small to
// save time are left out.
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_body_graph& graph, const std::vector<int>& bodies,
                                                 double size);
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_linked_bodies& linked, double size);
