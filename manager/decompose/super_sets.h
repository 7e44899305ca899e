#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "decompose/body_graph.h"

struct HXL3_linked_bodies;

// A super set: bodies that hold each other rigidly, and are placed as one (a rigid cluster). Each body is
// determined by those before it, so that they can be placed one by one, wherever the first one is. Only the
// first few, which have to determine each other, are placed simultaneously.
//
// A planar one lies on known planes that are parallel, and is rigid in these.
struct HXL3_super_set {
  std::vector<HXL3_g_node*> bodies;
  std::vector<HXL3_d_node*> constraints;  // of each body to those before it, one body after the other
  std::vector<std::size_t> ends;          // of the constraints of each body
  std::vector<char> are_shared;           // bodies that an earlier super set has as well: they move with that

  std::span<HXL3_d_node* const> constraints_placing(std::size_t i) const {
    const std::size_t first = i == 0 ? 0 : ends[i - 1];
    return std::span(constraints).subspan(first, ends[i] - first);
  }
};

// Among some connected bodies, as if all others were known. Super sets that are too small to save time aren't
// answered.
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_body_graph& graph, const std::vector<int>& bodies,
                                                 double size);
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_linked_bodies& linked, double size);
