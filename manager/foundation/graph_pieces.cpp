/*
 * Cuts a graph into pieces block by block and links each piece to its parent. An edge number from
 * edge_count on stands for a piece: edge_count + i, found among a piece's edges, means that piece
 * i hangs there. HXL3_cut_graph gathers the pieces of the blocks, reads the parents from the
 * holders of these numbers, hangs the blocks on one another and lets unite merge and renumber at
 * the end.
 */
#include "foundation/graph_pieces.h"

#include <utility>

#include "foundation/graph_blocks.h"
#include "foundation/separation_pairs.h"

namespace {

using shape = HXL3_graph_piece::shape;

// For each edge the piece that it is in, with those that stand for pieces.
std::vector<int> find_holders(const std::vector<HXL3_graph_piece>& pieces, int edge_count) {
  std::vector<int> holders(edge_count + pieces.size(), -1);
  for (int i = 0; const HXL3_graph_piece& piece : pieces) {
    for (int edge : piece.edges) holders[edge] = i;
    ++i;
  }
  return holders;
}

// Rings and parallel edges that were cut into several are one again.
std::vector<HXL3_graph_piece> unite(std::vector<HXL3_graph_piece> pieces, int edge_count) {
  if (pieces.size() == 1) return pieces;
  std::vector<int> target(pieces.size());
  // Backwards, because target[piece.parent] must be settled first: a parent has to come after its
  // parts.
  for (int i = static_cast<int>(pieces.size()) - 1; i >= 0; --i) {
    const HXL3_graph_piece& piece = pieces[i];
    const bool is_part =
        piece.hangs_at_two() && piece.kind != shape::tight && piece.kind == pieces[piece.parent].kind;
    target[i] = is_part ? target[piece.parent] : i;
  }
  std::vector<int> numbers(pieces.size());
  int count = 0;
  // The remaining pieces are numbered without gaps: targets {2, 1, 2} give piece 1 number 0 and
  // piece 2 number 1. A merged piece has a number only through its target.
  for (std::size_t i = 0; i < pieces.size(); ++i)
    if (target[i] == static_cast<int>(i)) numbers[i] = count++;

  std::vector<HXL3_graph_piece> united(count);
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const HXL3_graph_piece& piece = pieces[i];
    HXL3_graph_piece& to = united[numbers[target[i]]];
    for (int edge : piece.edges) {
      // An edge that stands for a merged piece is dropped, since both its sides are now in one
      // piece.
      const int stands_for = edge - edge_count;
      if (stands_for < 0)
        to.edges.push_back(edge);
      else if (target[stands_for] == stands_for)
        to.edges.push_back(edge_count + numbers[stands_for]);
    }
    if (target[i] != static_cast<int>(i)) continue;
    to.kind = piece.kind;
    to.ends = piece.ends;
    to.parent = piece.parent < 0 ? -1 : numbers[target[piece.parent]];
  }
  return united;
}

}  // namespace

std::vector<HXL3_graph_piece> HXL3_cut_graph(const HXL3_graph& graph) {
  const std::vector<HXL3_graph_block> blocks = HXL3_find_blocks(graph, graph.vertex_count);
  const int edge_count = static_cast<int>(graph.edges.size());
  std::vector<HXL3_graph_piece> pieces;
  std::vector<int> numbers(graph.vertex_count), roots;
  for (const HXL3_graph_block& block : blocks) {
    HXL3_cut_block(block, edge_count, numbers, pieces);
    roots.push_back(static_cast<int>(pieces.size()) - 1);
  }

  const std::vector<int> holders = find_holders(pieces, edge_count);
  for (std::size_t i = 0; i < pieces.size(); ++i) pieces[i].parent = holders[edge_count + i];
  // The last block is left out, as no later block can hold it.
  for (std::size_t i = 0; i + 1 < blocks.size(); ++i) {
    pieces[roots[i]].ends[0] = blocks[i].top();
    pieces[roots[i]].parent = holders[blocks[i].edge_above];
  }
  return unite(std::move(pieces), edge_count);
}
