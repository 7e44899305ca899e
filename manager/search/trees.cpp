/*
 * Gathers geometry nodes that open constraints join into groups, and sorts the constraints that
 * lead out of a group into open and pending ones. Each tree hands add_member a test for one
 * constraint half, and the test also updates the tree's own flags and counters. Results pile up
 * over successive calls until reset().
 */
#include "search/trees.h"

#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

bool HXL3_joins_identical(const HXL3_h_node& half) {
  return half.partner()->is_open() && half.d_node().makes_identical();
}

bool HXL3_joins_parallel(const HXL3_h_node& half) {
  return half.partner()->is_open() && half.d_node().is_dimension(HXL3_PARALLEL);
}

void HXL3_tree::reset() {
  member_list.clear();
  open_list.clear();
  pending_list.clear();
  known_node = nullptr;
  in_set = false;
}

bool HXL3_tree::any_reached_renormalised() const {
  for (const HXL3_g_node* node : member_list)
    if (node->has_set_renormalised_dimension()) return true;
  return false;
}

// `leads_out` is asked for the open and the pending constraints of the node.
template <typename LeadsOut>
void HXL3_tree::add_member(HXL3_g_node& node, LeadsOut leads_out) {
  member_list.append(&node);
  if (node.level_not_0()) known_node = &node;
  in_set |= node.is_in_rigid_set();

  for (HXL3_h_node& half : node.h_nodes) {
    // The halves have to be ordered by state, because the first one past pending ends the loop and
    // whatever follows it goes unseen.
    if (half.state() > HXL3_h_state::pending) break;
    const bool is_open = half.is_open();
    // Both halves have to be in the same state, so a constraint that is open here but already used
    // at the far end isn't listed. A pending one whose ends_fixed() holds is dropped too.
    if (half.partner()->state() != half.state() || (!is_open && half.d_node().ends_fixed())) continue;
    if (leads_out(half)) (is_open ? open_list : pending_list).append(&half);
  }
}

// --- Identical geometry ---

void HXL3_identity_tree::reset() {
  HXL3_tree::reset();
  identity_link = nullptr;
  joins_same_centre = false;
  links_ahead_.clear();
}

bool HXL3_identity_tree::grow(HXL3_g_node& start) {
  HXL3_reached_nodes group(
      start, [this](const HXL3_h_node& half) { return crosses(half); }, HXL3_h_state::open);
  for (HXL3_g_node& node : group) add(node);
  return !group.has_loop();
}

bool HXL3_identity_tree::crosses(const HXL3_h_node& half) {
  if (HXL3_joins_identical(half)) return true;
  if (!follows_links_ || !half.partner()->is_open() || !half.d_node().is_identity_102()) return false;
  links_ahead_.append(&half);
  return true;
}

void HXL3_identity_tree::add(HXL3_g_node& node) {
  // crosses() has to note a link before the node behind it is added, since the node finds the link
  // by the owner of its far half. With several matches the last one noted stays.
  for (const HXL3_h_node* link : links_ahead_)
    if (link->partner()->owner() == &node) identity_link = &link->d_node();
  add_member(node, [this](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    const bool is_open = half.is_open();
    const bool shares_centre = HXL3_g_node::same_centre(*half.owner(), *half.partner()->owner());
    if (d.makes_identical() || (is_open && follows_links_ && d.is_identity_102())) return false;
    if (shares_centre && d.is_dimension(HXL3_PARALLEL)) return false;
    joins_same_centre |= is_open && shares_centre;
    return true;
  });
}

// --- Parallel geometry ---

void HXL3_parallel_tree::reset() {
  HXL3_tree::reset();
  angular_count = 0;
  outside_position = false;
}

void HXL3_parallel_tree::add(HXL3_g_node& node, const HXL3_g_node& start) {
  const bool is_held_with_start = HXL3_g_node::same_centre(node, start) || node.level() == HXL3_level::fixed;
  add_member(node, [&](const HXL3_h_node& half) {
    HXL3_d_node& d = half.d_node();
    if (d.is_dimension(HXL3_PARALLEL)) return false;
    // This comes before the return below, so an open constraint that isn't purely angular still
    // counts its rotations, although it isn't listed.
    if (half.is_open()) {
      angular_count += d.direction_dof();
      outside_position |= d.position_dof() > 0 && !is_held_with_start;
    }
    return d.is_purely_angular();
  });
}
