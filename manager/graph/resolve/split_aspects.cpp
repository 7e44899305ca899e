/*
 * Splits one aspect of a geometry node, its direction, centre or radius, off into a node of its
 * own, so that it can be solved apart. Each function makes the copy, moves the constraints on that
 * aspect over to it, and then links the two.
 */
#include "graph/resolve/split_aspects.h"

#include "model/internal_dimension.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/equal_radius.h"

namespace {

HXL3_node_lists& graph() { return HXL3_current_graph(); }

// A symmetry concerns direction and place at once. For the direction there is one of its own, to the copy.
void mirror_direction(HXL3_g_node& node, HXL3_g_node& copy, HXL3_star_node& star) {
  // The copy takes the place of the node among the three ends; the others stay as they are.
  const auto present = [&](HXL3_g_node* end) -> HXL3_g_node& { return end == &node ? copy : *end; };
  const auto& [first, second, plane] = star.g_nodes();
  auto* symmetry = new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), present(first), present(second),
                                             present(plane), graph().d_nodes);
  symmetry->build_star();
  // The new symmetry has taken over the direction, which would otherwise be constrained twice.
  star.drop_rotations();
}

}  // namespace

void HXL3_make_angular_g_node(HXL3_g_node& node) {
  auto* copy = new HXL3_angular_g_node(node, graph().unknown_g_nodes);
  for (HXL3_h_node& half : HXL3_removable(node.h_nodes)) {
    if (half.state() == HXL3_h_state::used) break;
    HXL3_d_node& d = half.d_node();
    if (d.is_star() && d.constrains_direction())
      mirror_direction(node, *copy, *d.star_node());
    else if (d.is_purely_angular() && !d.is_within_set())
      half.move_to_g_node(*copy);
  }
  // The link is made after the loop, which would else move this purely angular constraint to the
  // copy as well.
  HXL3_make_d_node(node, *copy, HXL3_PARALLEL, graph().d_nodes);
}

void HXL3_make_alias_g_node(HXL3_g_node& node) {
  auto* copy = new HXL3_alias_g_node(node, graph().unknown_g_nodes);
  for (HXL3_h_node& half : HXL3_removable(node.h_nodes)) {
    if (half.state() == HXL3_h_state::used) break;
    if (half.d_node().can_solve_end(node)) half.move_to_g_node(*copy);
  }
  HXL3_make_d_node(node, *copy, HXL3_CONCENTRIC, graph().d_nodes);
  // A centre that is a line has a direction to share, too.
  if (node.geometry->centre_kind() == HXL3_g_node_type::line)
    HXL3_make_d_node(node, *copy, HXL3_PARALLEL, graph().d_nodes);
}

void HXL3_make_radial_g_node(HXL3_g_node& node) {
  auto* copy = new HXL3_radial_g_node(node, graph().unknown_g_nodes);
  for (HXL3_hr_node& entry : HXL3_removable(node.radius_entries)) entry.move_to(copy->radius_entries);
  HXL3_make_equal_radius_group(node, *copy);
}
