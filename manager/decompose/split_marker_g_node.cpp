/*
 * Enters a marker in the list of the rigid set that owns its piece, if there is one, and takes it
 * out again on destruction, so that no dead marker stays listed.
 */
#include "decompose/split_marker_g_node.h"

#include <utility>

#include "decompose/set_g_node.h"
#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"

HXL3_split_marker_g_node::HXL3_split_marker_g_node(HXL3_split_piece cut_off, HXL3_g_node_list& list)
    : HXL3_marker_g_node(list), piece(std::move(cut_off)) {
  ++HXL3_current_idimsys_hxl3_globals().statistics->markers;
  if (!piece.owner_set) return;
  piece.owner_set->markers.push_back(this);
  set_component_number(piece.owner_set->component_number());
}

HXL3_split_marker_g_node::~HXL3_split_marker_g_node() {
  if (piece.owner_set) std::erase(piece.owner_set->markers, this);
}
