#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "decompose/body_graph.h"

struct HXL3_linked_bodies;

// A super set: bodies that hold each other rigidly, so that they are placed as one (a rigid cluster). They
// are found by growing: each comes after those that hold it to one place beside them, so they can be placed
// one by one, wherever the first one is. Where none is held so, the smallest group of them that others hold
// comes next, and then they are placed all at once. What lies over one known plane, and can only move along
// it, counts that as well.
struct HXL3_super_set {
  std::vector<HXL3_g_node*> bodies;
  std::vector<HXL3_d_node*> constraints;  // of one after the other, to those before it
  std::vector<std::size_t> counts;        // of these up to each body
  std::vector<char> are_shared;           // with a super set before, which they move with

  std::span<HXL3_d_node* const> held_by(std::size_t i) const {
    const std::size_t before = i == 0 ? 0 : counts[i - 1];
    return std::span(constraints).subspan(before, counts[i] - before);
  }
};

// Among some that hang together, as if all others were known. What is too small to save anything isn't told.
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_body_graph& model, const std::vector<int>& part,
                                                 double size);
std::vector<HXL3_super_set> HXL3_find_super_sets(const HXL3_linked_bodies& linked, double size);
