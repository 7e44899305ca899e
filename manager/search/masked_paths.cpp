/*
 * Walks the graph of geometry and constraints in two ways. The cluster functions spread over the
 * nodes that matching constraints join and append the halves left at the rim to the caller's
 * arrays. The path search goes depth first towards a node with the same centre, and each step
 * notes the one before it, so that the dimensions can be read back from the end.
 */
#include "search/masked_paths.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "search/reached_nodes.h"

// --- Clusters ---

void HXL3_collect_cluster_edges(HXL3_g_node& node, HXL3_search_mask mask, HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_ptr_array<HXL3_h_node>* pending) {
  const auto joins = [&](const HXL3_h_node& half) {
    return half.is_open() && HXL3_matches_search_mask(half.d_node(), mask);
  };
  // A null `pending` sets the limit to `open`, which keeps pending halves from the lambda that
  // would dereference it.
  HXL3_for_each_leaving(node, pending ? HXL3_h_state::pending : HXL3_h_state::open, joins,
                        [&](HXL3_h_node& half) { (half.is_open() ? open : *pending).append(&half); });
}

void HXL3_collect_cluster_boundary(HXL3_g_node& node, HXL3_search_mask mask,
                                   HXL3_ptr_array<HXL3_h_node>& edges) {
  // A pending half isn't crossed but still lands in `edges`, even if it matches the mask.
  const auto joins = [&](const HXL3_h_node& half) {
    return half.state() != HXL3_h_state::pending && HXL3_matches_search_mask(half.d_node(), mask);
  };
  HXL3_for_each_leaving(node, HXL3_h_state::used, joins, [&](HXL3_h_node& half) { edges.append(&half); });
}

// --- Paths ---

namespace {

// Where a search has come: by which constraint, none within a rigid set, and after which earlier step.
struct step {
  HXL3_g_node* node;
  HXL3_d_node* by;
  int previous;
};

bool keeps_centre(const HXL3_h_node& half) {
  const HXL3_g_node_type kind = half.owner()->geometry->surface_centre_kind();
  return HXL3_matches_search_mask(half.d_node(), HXL3_search_mask_of_type(kind));
}

bool find_path(HXL3_g_node& from, const HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path) {
  const HXL3_mark mark;
  HXL3_steps_ahead<step> ahead;
  HXL3_stack<step> taken;
  ahead.append({&from, nullptr, -1});
  step next = ahead.take();
  for (; next.node && next.node != &to; next = ahead.take()) {
    // Nodes are marked when taken, not when appended, so one may be waiting several times; later
    // arrivals are dropped here.
    if (next.node->is_marked(mark)) continue;
    next.node->set_mark(mark);
    const int here = taken.append(next) - 1;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*next.node))
      if (keeps_centre(half)) ahead.append({half.partner()->owner(), &half.d_node(), here});
    HXL3_same_centre_class* equals = next.node->local_same_centre_class();
    // Without a mark on the class, each of its n members would append all n again.
    if (!equals || equals->is_marked(mark)) continue;
    equals->set_mark(mark);
    for (const HXL3_same_centre_node& equal : equals->members) ahead.append({&equal.g_node(), nullptr, here});
  }
  // Done before the result is looked at, so that the marks go whether or not a way was found.
  for (const step& each : taken) {
    each.node->clear_mark(mark);
    if (HXL3_same_centre_class* equals = each.node->local_same_centre_class()) equals->clear_mark(mark);
  }
  if (next.node != &to) return false;

  HXL3_ptr_array<HXL3_d_node> way_back;
  // The first step has `previous` -1 and ends the way back. Steps between members of a rigid set
  // have no dimension to give. If start and end are one node, nothing is appended and the answer
  // is still true.
  for (; next.previous >= 0; next = taken[next.previous])
    if (next.by) way_back.append(next.by);
  for (HXL3_d_node* dimension : way_back) path.append(dimension);
  return true;
}

}  // namespace

bool HXL3_same_centre_path(HXL3_g_node& from, HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path) {
  return HXL3_g_node::same_centre(from, to) && find_path(from, to, path);
}
