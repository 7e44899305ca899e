
/*
 * Links a geometry node with its rigid set: the entry's constructor and destroy() set and clear
 * both back pointers of the member together, and the queries read them.
 */
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

// The relation between a geometry node and its rigid set.

HXL3_si_node::HXL3_si_node(HXL3_set_g_node& set, HXL3_g_node& member_node)
    : HXL3_node(&set.member_list), member(member_node) {
  member.set_entry = this;
  member.containing_set = &set;
}

void HXL3_si_node::destroy() {
  member.set_entry = nullptr;
  member.containing_set = nullptr;
  HXL3_node::destroy();
}

HXL3_g_node* HXL3_g_node::set_or_self() { return containing_set ? containing_set : this; }

bool HXL3_g_node::same_rigid_set(const HXL3_g_node& other) const {
  const HXL3_set_g_node* set = rigid_set();
  // A null set never matches, so two nodes outside a set don't count as sharing one.
  return set && set == other.rigid_set();
}

bool HXL3_g_node::is_rigid_with(const HXL3_g_node& other) const {
  return same_rigid_set(other) || (is_fixed() && other.is_fixed());
}

bool HXL3_g_node::is_fixed() const {
  return is_itself_fixed || (containing_set && containing_set->is_itself_fixed);
}
