/*
 * Common part of the groups whose members shall have an equal value: ownership of the members, the
 * order of their entries and the group's steps through the graph. Settled entries stand behind the
 * live ones, so the ends of the circular list tell which member leads. A group can be resolved
 * once no live member remains, and a solved one becomes placed in compute_position().
 */
#include "nodes/quantities/equal_size.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "search/all_connected_data.h"

HXL3_equal_size::HXL3_equal_size(HXL3_g_node_list& list) : HXL3_basic_g_node(&list) {
  type = HXL3_g_node_type::variable;
}

// Destroying a member also destroys its entry, which shortens the list until the loop ends. The
// members need the group while they go, so its own base is destroyed last.
void HXL3_equal_size::destroy() {
  while (!members.is_empty()) members.first()->member.destroy();
  HXL3_basic_g_node::destroy();
}

int HXL3_equal_size::component_number() const {
  HXL3_v_node* free_member = single_free_member();
  if (!free_member) return 0;
  // The member is either a dimension, represented by its first end, or a radius, represented by
  // its geometry.
  HXL3_d_node* dimension = free_member->as_d_node();
  return (dimension ? *dimension->g_node_1() : free_member->as_r_node()->g_node()).component_number();
}

// --- Members ---

void HXL3_equal_size::merge(HXL3_equal_size& other) {
  while (!other.members.is_empty()) other.members.first()->move_to(members);
  other.destroy();
}

// Members retire to the back of the list, so the one that retired last stands there.
HXL3_v_node* HXL3_equal_size::single_free_member() const {
  if (!is_taken_out() || member_count() > 0 || members.is_empty()) return nullptr;
  return &static_cast<HXL3_hes_node*>(members.first()->prev())->member;
}

const HXL3_hes_node& HXL3_equal_size::value_source() const {
  // Needs a non-empty list. Before the group is taken out, the first entry is a live one if there
  // are any.
  return static_cast<const HXL3_hes_node&>(is_taken_out() ? *members.first()->prev() : *members.first());
}

void HXL3_equal_size::visit_members(HXL3_all_connected_data& visitor, HXL3_v_node& arrival) {
  if (!visitor.enter(*this) || !visitor.visit_equal_group(*this, arrival)) return;
  for (HXL3_hes_node& entry : members)
    if (visitor.cross_equal_member(*this, entry.member)) entry.member.walk_ends(visitor);
}

// --- In the graph ---

HXL3_resolvability HXL3_equal_size::mark_resolved(bool) {
  return member_count() > 0 ? HXL3_resolvability::not_now : HXL3_resolvability::now;
}

bool HXL3_equal_size::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list&, HXL3_node_list&) {
  move_to_list(&resolved);
  solve_state = HXL3_solve_state::solved;
  return true;
}

bool HXL3_equal_size::compute_position(bool) {
  if (solve_state == HXL3_solve_state::solved) solve_state = HXL3_solve_state::placed;
  return true;
}
