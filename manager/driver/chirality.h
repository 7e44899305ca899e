#pragma once

#include "foundation/transform_3d.h"
#include "values/freedom_status.h"

class HXL3_g_node;
struct HXL3_node_lists;

// One of the mirror solutions of a geometry, to which the next re-evaluation takes it.
struct HXL3_chosen_place {
  HXL3_g_node* node;
  HXL3_freedom_status status;
  HXL3_transform_3d motion;  // from the present place
};

// Where a geometry was before the application began to lead it through its mirror solutions. Each is found
// from the one before, which may not lead back; a full round ends there all the same.
struct HXL3_round_of_places {
  const HXL3_g_node* node = nullptr;
  int changes = 0;               // so far
  HXL3_freedom_status status{};  // there, like the rest
  HXL3_vec_3d position{};
  HXL3_dir_3d direction{};  // if it has one
};

// Notes anew in which of its mirror solutions each geometry is, after some were placed together with others.
void HXL3_note_mirror_solutions(const HXL3_node_lists& lists);
