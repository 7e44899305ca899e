#pragma once

struct HXL3_node_lists;

// Nodes that are placed one after the other can't foresee what those after them need: a linkage may have been
// turned to where its last bar doesn't reach. So bodies that hang together, and have a constraint that
// doesn't hold, are placed all at once from where they started. When that fails as well, they stay as they
// are.
void HXL3_place_failed_together(const HXL3_node_lists& lists);
