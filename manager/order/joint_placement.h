#pragma once

#include "linked/linked_nodes.h"

class HXL3_contradictions;

// Nodes that are placed one after the other can't foresee what those after them need: a linkage may have been
// turned to where its last bar doesn't reach. So bodies that hang together, and have a constraint that
// doesn't hold, are placed all at once from where they started. When that fails as well, they stay as they
// are. What stands already only moves where the others find no place beside it. Where most was drawn far off,
// they may also go one by one, to where as many constraints as possible hold. What doesn't lead straight
// there takes long: before that, the contradictions are asked once whether all is in vain. Then it ends
// there, and is false. They also get to know who was searched for in vain.
bool HXL3_place_failed_together(const HXL3_node_lists& lists, const HXL3_known_nodes& do_stand,
                                bool one_by_one, HXL3_contradictions* contradictions = nullptr);
