#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "search/all_connected_data.h"

// The walk over all that is linked to a geometry, kind by kind.

namespace {

// A value leads on to what it has in common with others: the equal-size group, and the variable that drives
// it.
void follow_value(HXL3_all_connected_data& visitor, HXL3_v_node& constraint, HXL3_equal_size* group) {
  if (group) group->visit_members(visitor, constraint);
  HXL3_cf_node* link = constraint.variable_link;
  if (link && visitor.cross_relation(*link)) link->variable().walk_links(visitor);
}

}  // namespace

bool HXL3_all_connected_data::shows(HXL3_basic_g_node& node) {
  HXL3_variable_g_node* variable = node.as_variable_g_node();
  return variable ? visit_owner(*variable) : visit(*node.as_any_g_node());
}

void HXL3_all_connected_data::walk_to(HXL3_basic_g_node& node, const HXL3_h_node* arrival) {
  ahead_.append({&node, arrival});
  if (is_walking_) return;
  is_walking_ = true;
  for (step next = ahead_.take(); next.node; next = ahead_.take())
    if (enter(*next.node) && shows(*next.node)) next.node->walk_on(*this, next.arrival);
  is_walking_ = false;
}

void HXL3_g_node::walk_connected(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) {
  visitor.walk_to(*this, arrival);
}

void HXL3_g_node::walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) {
  for (HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    HXL3_g_node& other = *half.partner()->owner();
    const bool is_inside = is_in_rigid_set() && other.is_in_rigid_set() && same_rigid_set(other);
    if (is_inside && !d.is_renormalised() && !d.variable_link && !visitor.cross_inside_set()) continue;
    if (&half == arrival) continue;
    if (visitor.cross_edge(half)) other.walk_connected(visitor, half.partner());
    follow_value(visitor, d, d.equal_size_group());
  }

  for (HXL3_g_node* copy : children)
    if (visitor.cross_to_member(*copy)) copy->walk_connected(visitor);
  HXL3_g_node* parent = split_parent();
  if (parent && visitor.cross_to_outer(*this)) parent->walk_connected(visitor);
  if (!attached_copies.is_empty() && visitor.cross_to_linked(*this))
    attached_copies.first()->copy.walk_connected(visitor);
  if (radial_copy && visitor.cross_to_attached(*this)) radial_copy->walk_connected(visitor);
  if (is_in_rigid_set() && visitor.cross_to_rigid_set(*rigid_set())) rigid_set()->walk_connected(visitor);

  for (HXL3_hr_node& entry : HXL3_live_entries(radius_entries))
    follow_value(visitor, entry.r_node, entry.r_node.group_of_link());
  for (HXL3_h_node& half : h_nodes) {
    HXL3_g_node* target = half.d_node().is_renormalised() ? visitor.edge_target(half) : nullptr;
    if (target) target->walk_connected(visitor);
  }
}

void HXL3_set_g_node::walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node*) {
  for (HXL3_si_node& entry : member_list) {
    if (!visitor.with_all_members && !entry.is_live()) break;
    if (visitor.with_all_members || !entry.loose) entry.member.walk_connected(visitor);
  }
  if (outer_set) outer_set->walk_connected(visitor);
  for (HXL3_set_g_node* set : merged_sets) set->walk_connected(visitor);
}

void HXL3_variable_g_node::walk_links(HXL3_all_connected_data& visitor) { visitor.walk_to(*this); }

void HXL3_variable_g_node::walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node*) {
  for (HXL3_cf_node& link : links)
    if (visitor.cross_use(link)) link.partner.walk_ends(visitor);
}

void HXL3_e_node::walk_ends(HXL3_all_connected_data& visitor) {
  if (!visitor.enter(*this) || !visitor.visit_equation(*this)) return;
  for (HXL3_cf_node* link : links())
    if (visitor.cross_relation(*link)) link->variable().walk_links(visitor);
}

void HXL3_deputy_g_node::walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) {
  HXL3_g_node::walk_on(visitor, arrival);
  if (leads_back(visitor)) source_->walk_connected(visitor);
}

void HXL3_d_node::walk_ends(HXL3_all_connected_data& visitor) {
  for (HXL3_g_node* end : ends()) end->walk_connected(visitor);
}

void HXL3_renormalise_d_node::walk_ends(HXL3_all_connected_data& visitor) {
  if (next_ == this) return;
  next_->g_node_1()->walk_connected(visitor, &h_node_1());
  next_->g_node_2()->walk_connected(visitor, &h_node_2());
}

void HXL3_r_node::walk_ends(HXL3_all_connected_data& visitor) { g_node().walk_connected(visitor); }
