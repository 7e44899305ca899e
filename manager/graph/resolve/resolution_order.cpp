/*
 * Puts two nodes into an order by a chain of tests, in which the first that does not come out as 0
 * decides. Between two geometries the roles they play for others come first: mirror plane, angle
 * axis, being known, being renormalised in a set. Then the order of the base class decides, and
 * finally the geometries themselves are compared.
 */
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

namespace {

bool carries_mirror_plane(const HXL3_g_node& node) {
  if (node.type != HXL3_g_node_type::plane || !HXL3_current_graph().seen.has_dimension(HXL3_STAR_PLANE))
    return false;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (half.d_node().dimension_type() == HXL3_STAR_PLANE) return true;
  return false;
}

// Tells whether the node is parallel to the axis of an angle constraint on `turned`. It is a
// relation between the two nodes, so the caller asks it both ways round.
bool gives_angle_axis(const HXL3_g_node& node, const HXL3_g_node& turned) {
  if (!node.geometry->has_direction() || !HXL3_current_graph().seen.has_dimension(HXL3_ANGLE)) return false;
  for (const HXL3_h_node& half : turned.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    const HXL3_g_node* axis = d.is_dimension(HXL3_ANGLE) ? d.angle_axis() : nullptr;
    if (axis && node.is_parallel(*axis)) return true;
  }
  return false;
}

bool is_known_in_its_set(HXL3_g_node& node) {
  const HXL3_set_g_node* set = node.home_set();
  return node.as_basic_g_node()->level_not_0() || (set && set->level_not_0());
}

}  // namespace

// What the placing of others depends on is placed early, and so resolved late.
int HXL3_g_node::compare_resolution_order(HXL3_basic_g_node& other_node) {
  if (&other_node == this) return 0;  // a constraint said twice
  HXL3_g_node* other = other_node.as_g_node();
  if (as_g_node() && other) {
    // Gives -1 if only this node has the property, 1 if only the other has it, and 0 if they are
    // alike, which passes the decision on to the next test.
    const auto earlier = [](bool mine, bool others) { return int{others} - int{mine}; };
    if (int order = earlier(carries_mirror_plane(*this), carries_mirror_plane(*other))) return order;
    if (int order = earlier(gives_angle_axis(*this, *other), gives_angle_axis(*other, *this))) return order;
    if (int order = earlier(is_known_in_its_set(*this), is_known_in_its_set(*other))) return order;
    if (int order = earlier(renormalised_in_set, other->renormalised_in_set)) return order;
  }
  // A variable node makes the comparison itself. The roles are swapped by this, so the sign is
  // turned back.
  if (HXL3_variable_g_node* variable = other_node.as_variable_g_node())
    return -variable->compare_resolution_order(*this);
  if (int order = HXL3_basic_g_node::compare_resolution_order(other_node)) return order;
  return other ? HXL3_compare_geometries(*geometry, *other->geometry) : 0;
}
