#pragma once

#include <limits>
#include <span>

#include "foundation/undoable_transform.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// On which side of a plane something was drawn may mean nothing: parts are inserted at the origin, all on
// each other, and mated then. What would have to turn on the sides as drawn, or has no solution there, is
// shifted to other sides. Only bodies that were well defined stay on their sides, and two bodies between
// which all constraints hold as drawn, but for heights over planes that are nearly right.

// Takes bodies by shifts alone to a solution near by. False where there is none, or none that is nearer than
// the given length: then nothing has moved. Where only values have changed, all stays on its sides.
bool HXL3_shift_across(const HXL3_linked_bodies& linked,
                       double farthest = std::numeric_limits<double>::infinity());
// The same from where the bodies were before they were placed, or found no solution: it has to be nearer than
// where they are.
bool HXL3_shift_across(const HXL3_linked_bodies& linked, std::span<const HXL3_geometry_change> before,
                       bool are_placed);

// Noticeably, since then.
bool HXL3_has_turned(HXL3_g_node& body, const HXL3_geometry_change& before);
