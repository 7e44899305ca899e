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

// Notes anew in which of its mirror solutions each geometry is, after some were placed together with others.
void HXL3_note_mirror_solutions(const HXL3_node_lists& lists);
