/*
 * Answers queries about what is attached to a geometry node, by passing matches to the caller's
 * arrays and returning their count. Dimensions and radius nodes are found by scanning the lists of
 * the whole current graph, whereas parameters and splines come from lists that the node holds
 * itself.
 */
#include <algorithm>

#include "nodes/caller_arrays.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"

namespace {

HXL3_node_lists& model() { return HXL3_current_graph(); }

}  // namespace

int HXL3_g_node::list_connected(int room, HXL3_g_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_g_node> found(room, nodes, pointers);
  for (HXL3_d_node& d : model().d_nodes) {
    // The symmetry plane counts as an end, so a query for the plane yields the geometries at both
    // ends of the dimension.
    HXL3_g_node* const ends[] = {d.g_node_1(), d.g_node_2(), d.symmetry_plane()};
    if (d.is_internal() || std::ranges::find(ends, this) == std::end(ends)) continue;
    // A neighbour joined by two dimensions is passed on twice.
    for (HXL3_g_node* end : ends)
      if (end && end != this) found.add(*end);
  }
  for (HXL3_spline_g_node* spline : point_of_splines) found.add(*spline);
  if (HXL3_spline_g_node* spline = as_spline_g_node())
    for (HXL3_g_node* point : spline->given_points()) found.add(*point);
  return found.count();
}

int HXL3_list_nodes_of_kind(HXL3_g_node& node, int room, HXL3_d_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_d_node> found(room, nodes, pointers);
  if (node.as_set_g_node()) return 0;
  for (HXL3_d_node& d : model().d_nodes) {
    const bool is_end = d.g_node_1() == &node || d.g_node_2() == &node || d.symmetry_plane() == &node;
    // Equal-parameter dimensions are left out here, although list_connected follows them.
    if (is_end && !d.is_internal() && !d.is_dimension(HXL3_EQUAL_PARAMETER)) found.add(d);
  }
  return found.count();
}

int HXL3_g_node::list_p_nodes(int room, HXL3_p_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_p_node> found(room, nodes, pointers);
  for (HXL3_p_node& parameter : p_nodes)
    if (!parameter.is_internal()) found.add(parameter);
  return found.count();
}

int HXL3_g_node::list_radius_nodes(int room, HXL3_r_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_r_node> found(room, nodes, pointers);
  for (HXL3_r_node& radius : model().r_nodes)
    if (&radius.g_node() == this) found.add(radius);
  return found.count();
}
