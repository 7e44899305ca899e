#pragma once

#include "driver/driver_part.h"

struct HXL3_linked_bodies;

// In a drawing of points, lines and circles, few bodies move for a change. So a corner may slide along its
// side past the next corner, two corners may fall together, sides may cross or run over a hole, an arc may
// turn over, or the drawing may pass its axes. Then all corners move a little instead, unless that is worse.
// Adds the bodies that move for that. For a new constraint, they already do so if a side becomes much longer
// or shorter. For a changed value, that is meant.
void HXL3_keep_outline(HXL3_idimension_system& system, HXL3_linked_bodies& moved,
                       bool have_only_values_changed);
