#pragma once

#include <limits>
#include <span>

#include "foundation/undoable_transform.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// New parts are often inserted at the origin and constrained later, so the side of a plane on which they were
// drawn may have no meaning. If bodies have no solution on these sides, or would have to rotate there, they
// are shifted to other sides. A body stays on its side of a plane if it was well defined, or if nothing else
// between the two bodies is unsatisfied (`is_on_its_side`).

// Moves bodies by translations alone to a solution that is nearer than the given length. Returns false if
// there is none; then nothing has moved. If only values have changed, all bodies stay on their sides.
bool HXL3_shift_across(const HXL3_linked_bodies& linked,
                       double farthest = std::numeric_limits<double>::infinity());
// The same, starting from the positions before the bodies were placed. If they have found a solution, the new
// one has to be nearer.
bool HXL3_shift_across(const HXL3_linked_bodies& linked, std::span<const HXL3_geometry_change> before,
                       bool are_placed);

// Moves bodies by translations alone if all constraints are between planes or axes that are parallel already.
// A descent with rotations would tilt a flange and its bolts, even if all were drawn upright. If there is no
// solution, nothing has moved, and the result is false.
bool HXL3_shift_parallel_bodies(const HXL3_linked_bodies& linked);

// Whether the body has rotated noticeably since then.
bool HXL3_has_turned(HXL3_g_node& body, const HXL3_geometry_change& before);
