#include "search/free_pieces.h"

#include "search/reached_nodes.h"

std::vector<HXL3_free_piece> HXL3_free_pieces(const HXL3_g_node_list& nodes) {
  const auto starts_free = [](const HXL3_h_node& half) { return half.owner()->level() != HXL3_level::fixed; };
  const HXL3_mark in_piece;
  std::vector<HXL3_free_piece> pieces;
  for (HXL3_basic_g_node& node : nodes) {
    HXL3_g_node* start = node.as_g_node();
    if (!start || start->is_marked(in_piece) || start->h_count == 0 || start->level() == HXL3_level::fixed)
      continue;
    HXL3_free_piece& piece = pieces.emplace_back();
    for (HXL3_g_node& reached : HXL3_reached_nodes(*start, starts_free, HXL3_h_state::open)) {
      const bool is_fixed = reached.level() == HXL3_level::fixed;
      if (!is_fixed) reached.set_mark(in_piece);
      (is_fixed ? piece.fixed : piece.free).push_back(&reached);
    }
  }
  for (const HXL3_free_piece& piece : pieces)
    for (HXL3_g_node* node : piece.free) node->clear_mark(in_piece);
  return pieces;
}
