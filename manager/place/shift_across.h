#pragma once

#include <limits>
#include <span>

#include "foundation/undoable_transform.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// On which side of a plane something was drawn may mean nothing: parts are inserted at the origin, all on
// each other, and mated then. Only what has had a single place stays on its sides, and two bodies between
// which all holds as it is. So what would have to turn on the sides as drawn, or has no place there, is
// shifted across while it is being mated: where only values have changed, it stays on its sides.

// To where all constraints hold, as near as is soon found. False when no shifts lead there, or only such that
// are longer than the way by which they have `gone` to another place; then the bodies haven't gone anywhere.
bool HXL3_shift_across(const HXL3_linked_bodies& linked,
                       double gone = std::numeric_limits<double>::infinity());
// The same from where they were before they were placed, or weren't.
bool HXL3_shift_across(const HXL3_linked_bodies& linked, std::span<const HXL3_geometry_change> before,
                       bool are_placed);

// Clearly, since it was there.
bool HXL3_has_turned(HXL3_g_node& body, const HXL3_geometry_change& before);
