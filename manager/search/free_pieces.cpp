#include "search/free_pieces.h"

#include "foundation/mark.h"
#include "nodes/h_node.h"

namespace {

bool is_fixed(const HXL3_g_node& node) { return node.level() == HXL3_level::fixed; }

}  // namespace

std::vector<HXL3_free_piece> HXL3_free_pieces(const HXL3_g_node_list& nodes) {
  const HXL3_mark mark;
  std::vector<HXL3_free_piece> pieces;
  for (HXL3_basic_g_node& node : nodes) {
    HXL3_g_node* start = node.as_g_node();
    if (!start || start->is_marked(mark) || start->h_count == 0 || is_fixed(*start)) continue;
    HXL3_free_piece& piece = pieces.emplace_back();
    const auto reach = [&](HXL3_g_node& reached) {
      if (reached.is_marked(mark)) return;
      reached.set_mark(mark);
      (is_fixed(reached) ? piece.fixed : piece.free).push_back(&reached);
    };
    reach(*start);
    for (std::size_t i = 0; i < piece.free.size(); ++i)
      for (const HXL3_h_node& half : HXL3_open_h_nodes(*piece.free[i])) reach(*half.partner()->owner());
    // Other pieces may touch these too.
    for (HXL3_g_node* touched : piece.fixed) touched->clear_mark(mark);
  }
  for (const HXL3_free_piece& piece : pieces)
    for (HXL3_g_node* reached : piece.free) reached->clear_mark(mark);
  return pieces;
}
