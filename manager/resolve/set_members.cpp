/*
 * Decides whether a member of a rigid set can leave the graph, takes it out with the free geometry
 * that hangs on it, and afterwards places it by the motion of the set. HXL3_member_resolution_code
 * tests the member's region by position and then, where needed, by direction;
 * HXL3_resolve_set_member expects the answer in member.resolution_code and collects the region
 * again. Constraints on the region's boundary must also hold for geometry found without the
 * member. Parallel and concentric ties that ran through the member are replaced by new
 * constraints.
 */
#include "resolve/set_members.h"

#include <algorithm>
#include <vector>

#include "decompose/set_g_node.h"
#include "foundation/resolution_statistics.h"
#include "nodes/make_d_node.h"
#include "nodes/renormalise_d_node.h"
#include "nodes/star_nodes.h"
#include "resolve/repeated_constraint.h"
#include "resolve/requeue.h"
#include "resolve/take_out.h"
#include "search/reached_nodes.h"

namespace {

using code = HXL3_resolution_code;
using together = HXL3_g_node::resolved_together;

// Between two circles the constraint must be identity making as well; with another type at either
// end the first test decides alone.
bool joins_positions(const HXL3_h_node& half) {
  const HXL3_d_node& d = half.d_node();
  const bool are_circles = half.owner()->type == HXL3_g_node_type::circle &&
                           half.partner()->owner()->type == HXL3_g_node_type::circle;
  return d.makes_identical() && (!are_circles || d.is_identity_making());
}

// Within the set, a constraint can't be violated; but a renormalised one stands for something outside.
bool has_link_within_set(const HXL3_g_node& member, bool positional_only) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(member)) {
    const HXL3_d_node& d = half.d_node();
    if (d.common_rigid_set() && d.is_renormalised() && (!positional_only || d.position_dof() > 0))
      return true;
  }
  return false;
}

// --- What hangs on a member ---

// The member and the free geometry that shares its centre, or its direction, and the constraints that lead
// on.
class region {
 public:
  // Stops at the first thing that forbids it, so nodes and boundary are complete only while
  // is_closed is true.
  region(HXL3_g_node& member, code how) : member_(member), by_position_(how == code::position) {
    HXL3_reached_nodes group(
        member, [this](const HXL3_h_node& half) { return role_of(half) == role::inside; },
        HXL3_h_state::open);
    for (HXL3_g_node& node : group) {
      nodes.push_back(&node);
      // The member itself may have a set and a level; the other nodes may have neither, since they
      // are to be taken out along with it.
      is_closed &= &node == &member || (!node.is_in_rigid_set() && !node.level_not_0());
      is_closed &= by_position_ || node.solve_state != HXL3_solve_state::over_defined;
      for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
        const role found = role_of(half);
        is_closed &= found != role::forbidden;
        if (found == role::boundary) boundary.push_back(&half);
      }
      if (!is_closed) return;
    }
  }
  bool is_member_alone() const { return nodes.size() == 1; }

  bool is_closed = true;  // nothing else hangs on it
  std::vector<HXL3_g_node*> nodes;
  // The halves on the region's side; the partner is the end that has to be replaced.
  std::vector<HXL3_h_node*> boundary;

 private:
  enum class role { inside, boundary, skipped, forbidden };

  role role_of(const HXL3_h_node& half) const {
    const HXL3_d_node& d = half.d_node();
    const HXL3_g_node &node = *half.owner(), &end = *half.partner()->owner();
    const bool is_on_member = &node == &member_;
    const bool is_positional = d.position_dof() > 0;
    if (d.common_rigid_set()) return is_on_member ? role::skipped : role::forbidden;

    const bool joins = by_position_ ? !is_positional || joins_positions(half) : d.is_dimension(HXL3_PARALLEL);
    if (joins) {
      if (!end.is_in_rigid_set()) return role::inside;
      // Boundary includes the way back from a free node to the member itself, not just to other
      // members of its set. A second rigid set can't be drawn into the region, so it forbids
      // closing.
      return end.rigid_set() == member_.rigid_set() ? role::boundary : role::forbidden;
    }
    if (by_position_) return repeats_centre(half) ? role::forbidden : role::boundary;
    // The pass by position has already dealt with the member's own positional constraints; those
    // of the other nodes are unchecked, so they forbid it.
    if (is_positional) return is_on_member ? role::skipped : role::forbidden;
    return end.is_parallel(node) ? role::forbidden : role::boundary;
  }

  // With a star node all of its geometries must share the centre: if first and second do but the
  // plane doesn't, the answer is false.
  static bool repeats_centre(const HXL3_h_node& half) {
    const HXL3_g_node& node = *half.owner();
    HXL3_star_node* star = half.d_node().star_node();
    if (!star) return HXL3_g_node::same_centre(node, *half.partner()->owner());
    const HXL3_mirrored_g_nodes mirrored = star->g_nodes();
    for (const HXL3_g_node* other : {mirrored.first, mirrored.second, mirrored.plane})
      if (other != &node && !HXL3_g_node::same_centre(node, *other)) return false;
    return true;
  }

  HXL3_g_node& member_;
  const bool by_position_;
};

// Geometry outside the set that constraints make identical, or parallel, to a node.
HXL3_g_node* find_outside(HXL3_g_node& node, const HXL3_set_g_node& set, code how) {
  const auto is_member = [&](const HXL3_g_node& g) { return g.is_in_rigid_set() && g.rigid_set() == &set; };
  const auto joins = [&](const HXL3_h_node& half) {
    if (how == code::whole) return half.d_node().is_dimension(HXL3_PARALLEL);
    return half.owner()->type == HXL3_g_node_type::circle ? half.d_node().is_identity_making()
                                                          : half.d_node().makes_identical();
  };
  bool is_known = false;
  for (HXL3_g_node& reached : HXL3_reached_nodes(node, joins)) {
    if (!is_member(reached)) return &reached;
    is_known |= reached.level_not_0();
  }
  // The way along constraints comes first; only if it met a member with a level are present
  // directions or centres compared instead.
  if (!is_known) return nullptr;
  for (HXL3_si_node& entry : set.member_list) {
    HXL3_g_node& member = entry.member;
    if (member.solve_state == HXL3_solve_state::solved || !member.is_in_rigid_set()) continue;
    if (how == code::whole ? member.is_parallel(node) : HXL3_g_node::same_centre(member, node))
      return &member;
  }
  return nullptr;
}

// Some geometry outside stands in for the one at the other end, and is where the constraint wants it.
bool holds_without(const HXL3_h_node& half, HXL3_g_node& member, code how) {
  HXL3_d_node& d = half.d_node();
  if (!d.is_logical() || d.variable_link) return false;
  const HXL3_g_node* outside = find_outside(*half.partner()->owner(), *member.rigid_set(), how);
  if (!outside || !HXL3_constraint_satisfied(member, *outside, d)) return false;
  if (how == code::position || !d.is_dimension(HXL3_PERPENDICULAR)) return true;
  // A renormalised perpendicular constraint has a counterpart, which must lie within a set or be
  // implied through its group too.
  HXL3_d_node* other_side = d.next_renormalised();
  return !other_side || other_side->common_rigid_set() ||
         HXL3_implied_through_group(*other_side) != HXL3_repetition::none;
}

// Tests is_closed first because the boundary is cut short without it. An empty boundary passes.
bool is_closed_by(const region& around, HXL3_g_node& member, code how) {
  return around.is_closed && std::ranges::all_of(around.boundary, [&](const HXL3_h_node* half) {
           return holds_without(*half, member, how);
         });
}

}  // namespace

// The pass by position is enough when free geometry hangs on the member or it has no direction. A
// lone member with a direction must pass by direction as well; if that fails, the answer is
// not_now and doesn't fall back to position.
HXL3_resolution_code HXL3_member_resolution_code(HXL3_g_node& member) {
  if (!member.is_in_rigid_set() || member.solve_state == HXL3_solve_state::over_defined) return code::not_now;
  const HXL3_set_g_node& set = *member.rigid_set();
  if (set.level_not_0() ? member.level() == HXL3_level::fixed && set.level() != HXL3_level::fixed
                        : member.level_not_0())
    return code::not_now;

  const region by_position(member, code::position);
  if (!is_closed_by(by_position, member, code::position)) return code::not_now;
  if (!by_position.is_member_alone() || !member.geometry->has_direction())
    return has_link_within_set(member, true) ? code::not_now : code::position;

  const region by_direction(member, code::whole);
  if (by_direction.is_member_alone() && has_link_within_set(member, false)) return code::not_now;
  return is_closed_by(by_direction, member, code::whole) ? code::whole : code::not_now;
}

// --- Taking it out ---

namespace {

// What was tied by way of the member must stay tied.
class bridges {
 public:
  void add(HXL3_g_node& node, std::int32_t type) {
    (type == HXL3_PARALLEL ? parallel_ : identical_).push_back(&node);
  }
  // Parallel is tested first, so a constraint enters one list at most; those of other kinds need
  // no bridge.
  void add(const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    if (d.is_dimension(HXL3_PARALLEL))
      add(*half.partner()->owner(), HXL3_PARALLEL);
    else if (d.makes_identical())
      add(*half.partner()->owner(), HXL3_CONCENTRIC);
  }
  void add_within_set(const HXL3_g_node& member) {
    for (const HXL3_h_node& half : HXL3_open_h_nodes(member))
      if (half.d_node().common_rigid_set()) add(half);
  }
  // Ties the nodes to the last one in their list: a, b, c gives c-a and c-b. A repeated entry of
  // the last node is skipped, and an empty list or a single node makes nothing.
  void make(HXL3_node_list& dimensions) const {
    const auto join = [&](const std::vector<HXL3_g_node*>& nodes, std::int32_t type) {
      for (HXL3_g_node* node : nodes)
        if (node != nodes.back()) HXL3_make_d_node(*nodes.back(), *node, type, dimensions).set_quiet();
    };
    join(parallel_, HXL3_PARALLEL);
    join(identical_, HXL3_CONCENTRIC);
  }

 private:
  std::vector<HXL3_g_node*> parallel_, identical_;
};

// Collects the region anew, because the member carries only the code and not the nodes or the
// boundary.
bool resolve_region(HXL3_g_node& member, HXL3_resolution& resolution) {
  const code how = member.resolution_code;
  const region around(member, how);
  if (!around.is_closed) return false;
  bridges to_make;
  for (const HXL3_h_node* half : around.boundary) {
    to_make.add(*half);
    half->d_node().make_pending();
  }

  const bool by_position = how == code::position;
  const auto aspect =
      by_position ? HXL3_resolution::aspect::without_direction : HXL3_resolution::aspect::whole;
  const together taken = by_position ? together::same_centre : together::parallel;
  for (HXL3_g_node* node : around.nodes) {
    if (node == &member) continue;
    if (!resolution.take_out(*node, aspect)) return false;
    HXL3_requeue_neighbours(*node, resolution.unknown, taken);
  }

  const bool keeps_direction = by_position && member.geometry->has_direction();
  if (!keeps_direction && !has_link_within_set(member, false)) {
    // Reads the member's open constraints, so it has to come before the member is taken out.
    to_make.add_within_set(member);
    resolution.take_out_placed(member);
    to_make.make(resolution.dimensions);
    HXL3_requeue_neighbours(member, resolution.unknown, together::none);
    return true;
  }
  if (around.is_member_alone()) {
    // Nothing was taken out and the member stays, so the constraints made pending above are reset.
    for (const HXL3_h_node* half : around.boundary) half->d_node().reset_h_nodes();
    return false;
  }
  // Added last, the member becomes the node that bridges::make ties the others to.
  to_make.add(member, HXL3_PARALLEL);
  to_make.add(member, HXL3_CONCENTRIC);
  to_make.make(resolution.dimensions);
  member.move_to_list(&resolution.unknown);
  return true;
}

}  // namespace

bool HXL3_resolve_set_member(HXL3_g_node& member, HXL3_resolution& resolution) {
  const code how = member.resolution_code;
  if ((how != code::position && how != code::whole) || !resolve_region(member, resolution)) return false;
  member.rigid_set()->move_to_list(&resolution.unknown);
  return true;
}

// --- Placing it ---

HXL3_placement HXL3_place_set_member(HXL3_set_g_node& set, HXL3_g_node& member) {
  ++HXL3_current_idimsys_hxl3_globals().statistics->held_by_set;
  if (member.solve_state == HXL3_solve_state::solved) {
    HXL3_transform_3d motion;
    set.member_transform(member, motion);
    // The old change is cleared and a recorded move put back first, so that the motion of the set
    // comes on top of them.
    member.geometry->clear_change();
    if (member.move_record) member.apply_move_record();
    member.geometry->apply_current(motion);
  }
  // Runs for a member that isn't solved too. On a violated constraint the member keeps the place
  // it was just given, and only the result tells.
  for (const HXL3_h_node& half : member.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    // Relies on the order of h_nodes, where used halves come after the others.
    if (half.state() == HXL3_h_state::used) break;
    if (!d.between_known && !d.variable_link && d.status() != HXL3_solve_state::over_defined &&
        d.check_satisfied() == HXL3_satisfaction::violated)
      return HXL3_placement::inconsistent;
  }
  return HXL3_placement::placed;
}
