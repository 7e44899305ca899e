#pragma once

#include <unordered_map>

#include "nodes/node_lists.h"

class HXL3_g_node;

// Directions that are tied to each other by more than that they lie so at present: they belong to one block,
// and each looks the way of its block or the opposite one.
struct HXL3_certain_sense {
  const void* block = nullptr;
  int sign = 0;
};
using HXL3_certain_senses = std::unordered_map<const HXL3_g_node*, HXL3_certain_sense>;

// Finds out which way geometry must look from what all dimensions together say about it, and marks the
// geometry of a parallel class accordingly. Answers what is certain of it.
HXL3_certain_senses HXL3_infer_alignments(HXL3_node_lists& lists);
