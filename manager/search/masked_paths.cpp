#include "search/masked_paths.h"

#include "nodes/d_node.h"
#include "nodes/relation_classes.h"
#include "search/coincident_planes.h"
#include "search/reached_nodes.h"

// --- Clusters ---

void HXL3_collect_cluster_edges(HXL3_g_node& node, HXL3_search_mask mask, HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_ptr_array<HXL3_h_node>* pending) {
  const auto is_open = [](const HXL3_h_node& half) { return half.state() == HXL3_h_state::open; };
  const auto joins = [&](const HXL3_h_node& half) {
    return is_open(half) && HXL3_matches_search_mask(half.d_node(), mask);
  };
  HXL3_for_each_leaving(node, pending ? HXL3_h_state::pending : HXL3_h_state::open, joins,
                        [&](HXL3_h_node& half) { (is_open(half) ? open : *pending).append(&half); });
}

void HXL3_collect_cluster_boundary(HXL3_g_node& node, HXL3_search_mask mask,
                                   HXL3_ptr_array<HXL3_h_node>& edges) {
  const auto joins = [&](const HXL3_h_node& half) {
    return half.state() != HXL3_h_state::pending && HXL3_matches_search_mask(half.d_node(), mask);
  };
  HXL3_for_each_leaving(node, HXL3_h_state::used, joins, [&](HXL3_h_node& half) { edges.append(&half); });
}

// --- Planes ---

void HXL3_collect_coincident_planes(HXL3_g_node& node, HXL3_ptr_array<HXL3_g_node>& planes) {
  using kind = HXL3_g_node_type;
  if (node.geometry->n_parameters() > 0) return;
  const auto is_plane = [](const HXL3_g_node& g) { return g.type == kind::plane; };
  const auto is_circle = [](const HXL3_g_node& g) { return g.type == kind::circle; };
  // What coincides with a circle only lies in its plane if it is flat as well.
  const auto stays_in_plane = [&](const HXL3_h_node& half) {
    const HXL3_g_node &near = *half.owner(), &far = *half.partner()->owner();
    return half.d_node().is_dimension(HXL3_COINCIDENT) &&
           (is_plane(far) || (is_circle(far) && (is_plane(near) || is_circle(near))));
  };
  HXL3_reached_nodes reached(node, stays_in_plane);
  for (HXL3_g_node& member : reached) {
    if (is_plane(member)) planes.append(&member);
    if (const HXL3_same_centre_class* in_set = member.local_same_centre_class())
      for (const HXL3_same_centre_node& equal : in_set->members) reached.add(equal.g_node());
  }
}

HXL3_g_node* HXL3_coincident_plane(HXL3_g_node& node) {
  if (node.type == HXL3_g_node_type::plane) return &node;
  HXL3_ptr_array<HXL3_h_node> edges;
  HXL3_collect_cluster_edges(node, HXL3_search_mask_of_type(node.type), edges, &edges);
  for (const HXL3_h_node* half : edges) {
    HXL3_g_node* far = half->partner()->owner();
    if (half->d_node().is_coincident() && far->type == HXL3_g_node_type::plane) return far;
  }
  return nullptr;
}

// --- Paths ---

namespace {

// `Chain` says which constraints a path takes, and where it can go without one.
template <typename Chain>
class path_search {
 public:
  path_search(const HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path) : to_(to), path_(path) {}
  ~path_search() {
    for (HXL3_g_node* node : seen_) node->clear_mark(mark_);
  }

  bool leads_on(HXL3_g_node& node) {
    if (&node == &to_) return true;
    if (node.is_marked(mark_)) return false;
    node.set_mark(mark_);
    seen_.append(&node);
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      if (!Chain::crosses(half)) continue;
      path_.append(&half.d_node());
      if (leads_on(*half.partner()->owner())) return true;
      path_.pop();
    }
    const HXL3_same_centre_class* equals = Chain::equals(node);
    if (!equals) return false;
    for (const HXL3_same_centre_node& equal : equals->members)
      if (leads_on(equal.g_node())) return true;
    return false;
  }

 private:
  const HXL3_g_node& to_;
  HXL3_ptr_array<HXL3_d_node>& path_;
  const HXL3_mark mark_;
  HXL3_ptr_array<HXL3_g_node> seen_;
};

struct same_centre_chain {
  static bool crosses(const HXL3_h_node& half) {
    const HXL3_g_node_type kind = half.owner()->geometry->surface_centre_kind();
    return HXL3_matches_search_mask(half.d_node(), HXL3_search_mask_of_type(kind));
  }
  static const HXL3_same_centre_class* equals(const HXL3_g_node& node) {
    return node.local_same_centre_class();
  }
};

struct parallel_chain {
  static bool crosses(const HXL3_h_node& half) { return half.d_node().is_dimension(HXL3_PARALLEL); }
  static const HXL3_same_centre_class* equals(const HXL3_g_node&) { return nullptr; }
};

}  // namespace

bool HXL3_same_centre_path(HXL3_g_node& from, HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path) {
  return HXL3_g_node::same_centre(from, to) && path_search<same_centre_chain>(to, path).leads_on(from);
}

bool HXL3_parallel_path(HXL3_g_node& from, HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path) {
  return &from == &to || (from.is_parallel(to) && path_search<parallel_chain>(to, path).leads_on(from));
}
