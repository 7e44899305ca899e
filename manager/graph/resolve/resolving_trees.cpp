/*
 * Collects the geometry that constraints make identical or parallel to a start node, and picks the
 * one that stands for such a group. Both trees grow by one routine that follows open constraints,
 * takes in free nodes with their constraints and turns back at known ones. A tree is reset before
 * it grows. The parallel tree grows when it is first asked about, and later questions use what was
 * found then.
 */
#include "graph/resolve/resolving_trees.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

namespace {

// Shows `add` the free geometry that `crosses` reaches. What is known is only noted.
template <typename Crosses, typename Add>
bool grow_among_free(HXL3_tree& tree, HXL3_g_node& start, Crosses crosses, Add add) {
  HXL3_reached_nodes group(start, crosses, HXL3_h_state::open);
  for (HXL3_g_node& node : group) {
    // The start goes to `add` even when it is known, so that its constraints are gathered too.
    if (&node == &start || !node.level_not_0()) {
      if (!add(node)) break;
      continue;
    }
    group.turn_back();
    tree.member_list.append(&node);
    // With several known nodes the last one met stays here. Their constraints are not added to the
    // tree.
    tree.known_node = &node;
    tree.in_set |= node.is_in_rigid_set();
  }
  return !group.has_loop();
}

}  // namespace

// --- Identical geometry ---

void HXL3_resolving_sctree::take_start() {
  reset();
  member_list.append(&start_);
  if (start_.level_not_0()) known_node = &start_;
  for (HXL3_h_node& half : start_.h_nodes) {
    // This relies on h_nodes being ordered by state: the first half past pending ends the search.
    if (half.state() > HXL3_h_state::pending) break;
    // A half counts where its partner is in the same state; an open one with a pending partner
    // goes into neither list.
    if (half.partner()->state() == half.state()) (half.is_open() ? open_list : pending_list).append(&half);
  }
}

void HXL3_resolving_sctree::take_group(int most_constraints) {
  reset();
  is_too_large = false;
  has_loop = !grow_among_free(
      *this, start_, [this](const HXL3_h_node& half) { return crosses(half); },
      [&](HXL3_g_node& node) {
        // Two limits apply: one to the node before it is added, one to the sum after. With a limit
        // of 24, two nodes with 15 constraints each pass here, but if 30 are then open, the test
        // below stops the growth.
        is_too_large = node.h_count > most_constraints || member_list.count() == HXL3_most_relatives;
        if (!is_too_large) add(node);
        is_too_large |= open_list.count() > most_constraints;
        return !is_too_large;
      });
  has_loop |= joins_same_centre;
  if (identity_link)
    for (HXL3_ptr_array<HXL3_h_node>* constraints : {&open_list, &pending_list})
      drop_constraints_within(*constraints);
}

// Across a link the group isn't known to be identical, so its own constraints look as if they led out.
void HXL3_resolving_sctree::drop_constraints_within(HXL3_ptr_array<HXL3_h_node>& constraints) {
  const auto is_member = [this](const HXL3_g_node* node) {
    for (const HXL3_g_node* member : member_list)
      if (member == node) return true;
    return false;
  };
  constraints.remove_if([&](const HXL3_h_node* half) {
    const HXL3_d_node& d = half->d_node();
    const bool is_distance = d.type_class() == HXL3_DISTANCE_LIKE;
    // Constraints of other kinds stay in the list, even between two members.
    if (!is_distance && !d.is_dimension(HXL3_PARALLEL)) return false;
    if (!is_member(half->owner()) || !is_member(half->partner()->owner())) return false;
    // A distance between members closes a loop; a parallel is dropped without a word.
    has_loop |= is_distance;
    return true;
  });
}

// --- Parallel geometry ---

void HXL3_resolving_partree::take_group() {
  reset();
  has_grown_ = true;
  is_too_large_ = false;
  grow_among_free(*this, start_, HXL3_joins_parallel, [this](HXL3_g_node& node) {
    is_too_large_ = node.h_count > HXL3_most_open_constraints || member_list.count() == HXL3_most_relatives;
    if (!is_too_large_) add(node, start_);
    return !is_too_large_ && !in_set && !outside_position;  // else it can't become valid any more
  });
}

bool HXL3_resolving_partree::is_valid() {
  if (!has_grown_) take_group();
  // A known member gives the direction already, so no angle may be left to decide it.
  return !is_too_large_ && !in_set && !outside_position && !(known_node && angular_count > 0);
}

bool HXL3_resolving_partree::can_count() {
  // The order matters: is_valid() grows the tree, and open_list is empty before that.
  return is_valid() && !HXL3_repeats_renormalised(open_list, HXL3_ANGLE_LIKE);
}

bool HXL3_repeats_renormalised(const HXL3_ptr_array<HXL3_h_node>& constraints, std::int32_t type_class) {
  const bool is_angle = type_class == HXL3_ANGLE_LIKE;
  for (const HXL3_h_node* half : constraints) {
    if (!half->d_node().is_renormalised() || half->d_node().type_class() != type_class) continue;
    const HXL3_g_node& end = *half->partner()->owner();
    for (const HXL3_h_node* other : constraints) {
      const HXL3_d_node& d = other->d_node();
      if (other == half || d.type_class() != type_class || d.is_star()) continue;
      const HXL3_g_node& other_end = *other->partner()->owner();
      // For example, a renormalised angle to one line is repeated by an angle to another line
      // parallel to it.
      if (is_angle ? end.is_parallel(other_end) : HXL3_g_node::same_centre(end, other_end)) return true;
    }
  }
  return false;
}

// --- The representative of a group ---

namespace {

// How much ties the node to geometry outside the group.
int count_ties(const HXL3_g_node& node, bool by_centre) {
  int ties = 0;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    if (d.is_solved()) break;
    if (d.makes_identical() || d.is_dimension(HXL3_IDENTITY) || d.is_dimension(HXL3_PARALLEL)) continue;
    if (by_centre && d.is_purely_angular()) continue;
    // Two constraints within a rigid set weigh 20, more than nine to the outside.
    ties += d.common_rigid_set() ? 10 : 1;
  }
  return ties;
}

bool is_in_known_set(const HXL3_g_node& node) {
  const HXL3_set_g_node* set = node.home_set();
  return set && set->level_not_0();
}

// Each rule decides just where those before it leave a draw, down to the number. With both nodes
// in rigid sets `a` wins either way round, so this suits the single pass below but is no order to
// sort by.
bool goes_before(HXL3_g_node& a, HXL3_g_node& b, bool by_centre) {
  const auto compare = [](auto mine, auto others) { return (mine > others) - (mine < others); };
  if (a.is_in_rigid_set() || b.is_in_rigid_set()) return a.is_in_rigid_set();
  if (const int order = compare(is_in_known_set(a), is_in_known_set(b))) return order > 0;
  if (const int order = compare(a.tag, b.tag)) return order > 0;
  if (const int order = compare(count_ties(a, by_centre), count_ties(b, by_centre))) return order > 0;
  if (const int order = a.compare_resolution_order(b)) return order > 0;
  return a.number > b.number;
}

}  // namespace

// An empty group gives null.
HXL3_g_node* HXL3_choose_representative(const HXL3_ptr_array<HXL3_g_node>& group, bool by_centre) {
  HXL3_g_node* best = nullptr;
  for (HXL3_g_node* node : group) {
    if (node->level_not_0()) return node;
    if (!best || goes_before(*node, *best, by_centre)) best = node;
  }
  return best;
}
