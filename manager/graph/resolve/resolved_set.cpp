/*
 * A marker node stands behind a leader and the geometry placed along with it. It resolves at once,
 * counts as placed unless the leader is lost, and hands on that nothing changed to the followers
 * between the two.
 */
#include "graph/resolve/resolved_set.h"

#include "nodes/dimensions/d_node.h"

// They stand between the leader and this node in the list of what is resolved.
std::vector<HXL3_g_node*> HXL3_resolved_set::followers() const {
  std::vector<HXL3_g_node*> found;
  // The test for this node ends the walk if it comes round without meeting the leader.
  for (HXL3_node* node = prev(); node != &leader_ && node != this; node = node->prev()) {
    HXL3_g_node* follower = static_cast<HXL3_basic_g_node*>(node)->as_any_g_node();
    if (!follower) continue;
    if (by_centre_ ? HXL3_g_node::same_centre(*follower, leader_) : follower->is_parallel(leader_))
      found.push_back(follower);
  }
  return found;
}

int HXL3_resolved_set::component_number() const { return leader_.component_number(); }

bool HXL3_resolved_set::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list&, HXL3_node_list&) {
  solve_state = HXL3_solve_state::solved;
  move_to_list(&resolved);
  return true;
}

bool HXL3_resolved_set::compute_position(bool) { return leader_.solve_state != HXL3_solve_state::lost; }

void HXL3_resolved_set::mark_not_changed() {
  for (HXL3_g_node* follower : followers()) follower->mark_not_changed();
  solve_state = HXL3_solve_state::lost;
}
