#pragma once

class HXL3_dragged_mechanism;
class HXL3_subdiagram;

// Axes that lean against each other, however little, have their distance where they cross, and there alone.
// Where a step makes parallel axes lean so, what touched is apart for all to see. From now on they have to
// stay parallel; and so have all parallel axes where the mechanism is stuck, since none of them could lean
// without changing its distance. False where there are no further ones.
bool HXL3_hold_slipped_axes(HXL3_dragged_mechanism& mechanism, HXL3_subdiagram& system, bool is_stuck);
