/*
 * Takes the graph one connected component at a time, finds the pieces in it, and cuts off those
 * that can be split from their parents. Pieces that can't be split give their edges back to the
 * parent. The met nodes keep a component from being entered twice within a pass over the graph.
 */
#include "graph/decompose/split.h"

#include "foundation/timer.h"
#include "nodes/set_g_node.h"

// Known geometry comes first: what hangs on it is cut off from there.
void HXL3_split::split_all_components() {
  HXL3_met_nodes met;
  const auto geometry =
      HXL3_views(lists_.unresolved_g_nodes, [](HXL3_basic_g_node& node) { return node.as_g_node(); });
  for (const bool is_known : {true, false})
    for (HXL3_g_node& g : geometry)
      if (g.level_not_0() == is_known && !met.has(g)) split_connected_component(g, met);
  copies_.move_all_to(lists_.unresolved_g_nodes);
}

void HXL3_split::split_connected_component(HXL3_g_node& start, HXL3_met_nodes& met) {
  const HXL3_timer timer("HXL3_split::split_connected_component");
  graph_.enter_all(start, met);
  graph_.find_components();
  std::vector<HXL3_split_component*> to_cut;
  for (HXL3_split_component& piece : graph_.components) {
    if (!piece.parent) continue;
    if (unsplittable_piece(piece))
      merge_into_parent(piece);
    else
      to_cut.push_back(&piece);
  }
  // Cutting waits until all merging is done, so each piece has the edges of its unsplittable
  // children by then.
  for (HXL3_split_component* piece : to_cut) cut_off(*piece);
  keep_markers();
  graph_.clear();
}

void HXL3_split::merge_into_parent(HXL3_split_component& piece) {
  std::vector<HXL3_split_edge*>& edges = piece.parent->edges;
  // Swapping first means that the shorter list is copied: with 2 edges in the parent and 50 in the
  // piece, only 2. The order of edges isn't kept.
  if (edges.size() < piece.edges.size()) edges.swap(piece.edges);
  edges.insert(edges.end(), piece.edges.begin(), piece.edges.end());
}

// One set after the other: pieces that one of them leaves together may come apart along the next.
void HXL3_split::split_along_sets(HXL3_g_node& start, HXL3_met_nodes& met) {
  graph_.enter_all(start, met);
  const std::vector<HXL3_g_node*> nodes = graph_.nodes();
  graph_.clear();
  for (HXL3_g_node* reference : find_references(nodes)) {
    if (!take_reference(*reference, nodes)) continue;
    // Each reference goes through all the nodes again, so it needs a fresh record. The qualified
    // call below bypasses overrides, so a splitter that calls this from its own
    // split_connected_component doesn't recurse.
    HXL3_met_nodes met_now;
    for (const bool is_known : {true, false})
      for (HXL3_g_node* g : nodes)
        if (g->level_not_0() == is_known && !met_now.has(*g) && !accepts_g_node(*g))
          HXL3_split::split_connected_component(*g, met_now);
  }
  reference_ = nullptr;
}
