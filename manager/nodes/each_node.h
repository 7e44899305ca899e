#pragma once

#include "foundation/node_walk.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

// Loops over all nodes, or over all nodes of one kind.

// The geometry of a list, without its rigid sets.
inline auto HXL3_geometry_of(const HXL3_g_node_list& list) {
  return HXL3_views(list, [](HXL3_basic_g_node& node) { return node.as_g_node(); });
}

// Empty without a loop over the list if the model has never had a rigid set.
inline auto HXL3_sets_of(const HXL3_g_node_list& list) {
  static const HXL3_g_node_list none;
  const bool has_sets =
      !list.owner() || HXL3_current_graph().seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::set));
  return HXL3_views(has_sets ? list : none, [](HXL3_basic_g_node& node) { return node.as_set_g_node(); });
}

template <typename Step>
void HXL3_for_each_g_node(HXL3_node_lists& lists, Step step) {
  for (const HXL3_g_node_list* list : lists.g_node_lists())
    for (HXL3_basic_g_node& node : *list) step(node);
}

// The dimensions that end on the geometry, and the symmetries that it is the plane of.
template <typename Step>
void HXL3_for_each_d_node_at(const HXL3_g_node& g, Step step) {
  for (const HXL3_h_node& half_edge : g.h_nodes) step(half_edge.d_node());
  for (HXL3_d_node* d : g.symmetries) step(*d);
}

// For a rigid set, including the dimensions of its members.
template <typename Step>
void HXL3_for_each_d_node_on(HXL3_g_node& body, Step step) {
  HXL3_for_each_in_body(body, [&step](const HXL3_g_node& g) { HXL3_for_each_d_node_at(g, step); });
}

// Dimensions, equations and radii.
template <typename Step>
void HXL3_for_each_v_node(const HXL3_node_lists& lists, Step step) {
  for (HXL3_d_node& d : lists.d_nodes) step(d);
  for (HXL3_e_node& e : lists.e_nodes) step(e);
  for (HXL3_r_node& r : lists.r_nodes) step(r);
}
