/*
 * Takes a geometry out of the graph unless it has too many constraints: counts its freedoms,
 * settles its constraints, moves it to the resolved list and, in try_resolve, requeues the
 * neighbours.
 */
#include "resolve/take_out.h"

#include "nodes/d_node.h"
#include "nodes/r_node.h"
#include "resolve/fixed_constraint_list.h"
#include "resolve_single/single_resolver.h"

namespace {

void settle_constraints(HXL3_g_node& node) {
  for (HXL3_h_node& half : HXL3_removable(node.h_nodes)) {
    if (half.state() > HXL3_h_state::pending) break;
    HXL3_d_node& d = half.d_node();
    d.set_status(HXL3_solve_state::solved);
    // Closes only the far half; the near one is left as it is, and try_resolve reaches the
    // neighbours by it.
    half.partner()->set_used();
    d.note_solved();
  }
}

// How many freedoms the constraints leave. Remembers which of the mirror solutions is the present one.
int count_freedoms(HXL3_g_node& node) {
  HXL3_fixed_constraint_list list(*node.geometry, false);
  for (HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (!list.collect(node, half)) return -1;
  node.freedom_status = list.freedom_status();
  return list.freedoms_left;
}

}  // namespace

bool HXL3_resolution::take_out(HXL3_g_node& node) {
  // Freedoms add up over the nodes taken out with one resolution, which is why try_resolve starts
  // from 0.
  freedoms += count_freedoms(node);
  if (node.freedom_status.code == HXL3_TOO_MANY_CONSTRAINTS) return false;
  node.solve_state = HXL3_solve_state::solved;
  settle_constraints(node);
  node.move_to_list(&resolved);
  return true;
}

bool HXL3_g_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                              HXL3_node_list* dimensions, int& freedoms_left) {
  freedoms_left = 0;
  HXL3_resolution resolution{resolved, unknown, dimensions, freedoms_left};
  if (!resolution.take_out(*this)) return false;
  for (HXL3_h_node& half : HXL3_open_h_nodes(*this))
    half.partner()->owner()->requeue_with_relatives(unknown, true);
  return true;
}
