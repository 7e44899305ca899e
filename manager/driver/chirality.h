#pragma once

#include <vector>

#include "foundation/transform_3d.h"

class HXL3_g_node;
struct HXL3_node_lists;

// The mirror solutions of one geometry, which the application can lead it through: the next re-evaluation
// takes it to the chosen one. They are remembered from one to the next, since from each of them others may be
// found.
struct HXL3_mirror_places {
  HXL3_g_node* node;
  std::vector<HXL3_transform_3d> motions;  // from the first to each of them
  int before_first = 0;                    // how many of them have lower numbers than the first
  int present = 0;
  int chosen = 0;

  int count() const { return static_cast<int>(motions.size()); }
  int number() const { return (chosen + before_first) % count() + 1; }
  void choose_next() { chosen = (chosen + 1) % count(); }
  bool is_to_move() const { return chosen != present; }
  HXL3_transform_3d motion() const { return motions[chosen] * motions[present].inverse(); }
};

// Notes anew in which of its mirror solutions each geometry is, after some were placed together with others.
void HXL3_note_mirror_solutions(const HXL3_node_lists& lists);
