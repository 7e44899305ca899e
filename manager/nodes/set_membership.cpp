#include <algorithm>

#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"

// What a geometry node knows of the rigid set that holds it.

HXL3_si_node::HXL3_si_node(HXL3_set_g_node& set, HXL3_g_node& member_node)
    : HXL3_ap_node(set.member_list), member(member_node), home(set) {
  member.set_entry = this;
}

void HXL3_si_node::destroy() {
  member.set_entry = nullptr;
  HXL3_ap_node::destroy();
}

void HXL3_si_node::move_to_set(HXL3_set_g_node& set) { move_to(set.member_list); }

void HXL3_si_node::return_home() {
  move_to_set(home);
  loose = false;
}

HXL3_set_g_node* HXL3_g_node::home_set() const { return set_entry ? &set_entry->home : nullptr; }

// The geometry that a set made up for itself has no entry, but is in the set's own relation classes. There a
// former member stays too, until the next evaluation.
HXL3_set_g_node* HXL3_g_node::rigid_set() const {
  if (set_entry) return &set_entry->holding_set();
  const bool is_made_up = local_links.identity && has_copy_geometry();
  return is_made_up ? local_links.identity->class_owner().registry().owner_set() : nullptr;
}

bool HXL3_g_node::is_in_rigid_set() const { return set_entry ? !set_entry->loose : rigid_set() != nullptr; }

HXL3_g_node* HXL3_g_node::set_or_self() { return is_in_rigid_set() ? rigid_set() : this; }

bool HXL3_g_node::same_rigid_set(const HXL3_g_node& other) const {
  const HXL3_set_g_node* set = rigid_set();
  return set && set == other.rigid_set();
}

bool HXL3_g_node::is_rigid_with(const HXL3_g_node& other) const {
  return same_rigid_set(other) || (level() == HXL3_level::fixed && other.level() == HXL3_level::fixed);
}

HXL3_level HXL3_g_node::given_level() const {
  return set_entry && !set_entry->loose ? std::max(raw_level, set_entry->home.raw_level) : raw_level;
}

// What is held to a fixed body is as good as fixed.
HXL3_level HXL3_g_node::level() const {
  const HXL3_set_g_node* set = rigid_set();
  const bool is_loose = !set || (set_entry && set_entry->loose);
  return is_loose ? raw_level : std::max(given_level(), set->raw_level);
}

int HXL3_g_node::component_number() const {
  return is_in_rigid_set() ? rigid_set()->component_number() : component_number_;
}

bool HXL3_g_node::is_set_representative() const {
  const HXL3_set_g_node* set = rigid_set();
  return set && list() == &set->direction_list;
}

bool HXL3_g_node::set_record_active() const { return set_entry && set_entry->is_live(); }
bool HXL3_g_node::set_record_idle() const { return set_entry && !set_entry->is_live(); }
bool HXL3_g_node::constrained_or_active() const {
  return is_in_rigid_set() ? set_record_active() : !h_nodes.is_empty();
}
