#pragma once

struct HXL3_linked_bodies;

enum class HXL3_line_up_end { lined_up, unknown, impossible };

// Faces and axes that have to be parallel tell how bodies can be turned, and the distances between them where
// these can stand: some may have to be turned over, or to change sides. The bodies go where all of that fits
// together, as near as is soon found; what isn't told by it stays as it is. Planes that were drawn at their
// distance may only look the other way when all may turn over.
HXL3_line_up_end HXL3_go_into_line(const HXL3_linked_bodies& linked, bool may_turn_over);
