#pragma once

#include "foundation/node_walk.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

// What is done to all nodes, or to those of one kind.

// The geometry of a list, without its rigid sets.
inline auto HXL3_geometry_of(const HXL3_g_node_list& list) {
  return HXL3_views(list, [](HXL3_basic_g_node& node) { return node.as_g_node(); });
}

// Many models have none: then there is nothing to walk.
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

// The dimensions that end there, and the symmetries that it mirrors.
template <typename Step>
void HXL3_for_each_d_node_at(const HXL3_g_node& g, Step step) {
  for (const HXL3_h_node& half : g.h_nodes) step(half.d_node());
  for (HXL3_d_node* d : g.symmetries) step(*d);
}

// With those of its members, where it is a rigid set.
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
