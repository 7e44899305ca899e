/*
 * Finds the members that hold a rigid set from outside and chooses up to three leaders whose
 * places settle that of the set. The constructor gathers and sorts the members, gives each a
 * leader and derives the resolution code. From these leaders find_ties lists the dimensions needed
 * once the members stand alone, and HXL3_can_go_one_by_one tries whether they could then be taken
 * away singly. The reasoning is by counting: freedoms of the geometry against motions held and
 * freedoms that ties take.
 */
#include "graph/resolve/set_boundary.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "graph/resolve/implied_link.h"
#include "graph/resolve/pair_ties.h"
#include "model/dimension_type.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

namespace {

int freedoms_of(const HXL3_boundary_member& m) {
  const HXL3_geometry& g = *m.node->geometry;
  return m.only_direction ? g.n_rotation_dof() : g.n_dof();
}

HXL3_held_geometry held_at(const HXL3_boundary_member& m) {
  return {m.node->geometry.get(), m.only_direction};
}

int motions_held_by(const std::vector<const HXL3_boundary_member*>& group) {
  std::vector<HXL3_held_geometry> held;
  for (const HXL3_boundary_member* m : group) held.push_back(held_at(*m));
  return HXL3_motions_held_by(held);
}

// The leader must come first in the array, for the second count takes the first entry alone. If it
// holds three motions and both together hold three, the other adds nothing; if both hold five, it
// does.
bool follows(const HXL3_boundary_member& follower, const HXL3_boundary_member& leader) {
  const std::array both{held_at(leader), held_at(follower)};
  return HXL3_motions_held_by(both) == HXL3_motions_held_by(std::span(both).first(1));
}

}  // namespace

HXL3_set_boundary::HXL3_set_boundary(HXL3_set_g_node& set) : set_(set) {
  collect();
  if (members.empty()) {
    code = HXL3_resolution_code::whole;
    return;
  }
  // The code stays not_now here, and no leaders are chosen.
  if (set.level_not_0()) {  // the others come to it
    leads_to_one_body = false;
    return;
  }

  std::vector<const HXL3_boundary_member*> leaders;
  for (HXL3_boundary_member& m : members) {
    const int own = static_cast<int>(&m - members.data());
    // Leaders are sought among earlier members, whose own leader is set by then, so this has to
    // run in the order of the list.
    m.leader = find_leader(m);
    if (m.leader == own) leaders.push_back(&m);
    // A fourth leader leaves the code at not_now; the members after it keep the leader index 0
    // from collect().
    if (leaders.size() > 3) return;
  }
  if (!are_tied(leaders)) return;
  constexpr HXL3_resolution_code codes[] = {HXL3_resolution_code::set_by_one_member,
                                            HXL3_resolution_code::set_by_two_members,
                                            HXL3_resolution_code::set_by_three_members};
  // The first member always leads itself, so there are one to three leaders here and the index is
  // 0 to 2.
  code = codes[leaders.size() - 1];
}

namespace {

// Fixed geometry counts as one.
const HXL3_g_node* body_at(const HXL3_h_node& end) {
  return end.owner()->level() == HXL3_level::fixed ? nullptr : end.g_node_or_set();
}

}  // namespace

// What holds the set in most of its motions goes first.
void HXL3_set_boundary::collect() {
  // Null stands for all that is fixed, so it takes an optional to tell that from no body seen yet.
  std::optional<const HXL3_g_node*> body;
  const auto lead_to_body = [&body](const HXL3_g_node& m) {
    for (const HXL3_h_node& half : HXL3_open_h_nodes(m)) {
      if (half.d_node().common_rigid_set()) continue;
      if (half.d_node().variable_link) return false;  // other bodies may hang on the variable
      if (!body) body = body_at(*half.partner());
      if (*body != body_at(*half.partner())) return false;
    }
    return true;
  };
  leads_to_one_body = true;
  for (HXL3_g_node& m : HXL3_members_to_place(set_)) {
    const HXL3_member_tie tie = set_.member_tie(m);
    if (tie == HXL3_member_tie::none) continue;
    members.push_back({&m, tie == HXL3_member_tie::by_direction, 0});
    leads_to_one_body = leads_to_one_body && lead_to_body(m);
  }
  // Known members come first, even with fewer freedoms: free ones with 3 and 5 and a known one
  // with 2 end up as 2, 5, 3. The sort must come before leaders are chosen, since those are stored
  // as indices.
  std::ranges::stable_sort(members, {}, [](const HXL3_boundary_member& m) {
    return std::pair(!m.node->level_not_0(), -freedoms_of(m));
  });
}

int HXL3_set_boundary::find_leader(const HXL3_boundary_member& follower) const {
  for (const HXL3_boundary_member& leader : members) {
    if (&leader == &follower) break;
    const int index = static_cast<int>(&leader - members.data());
    // Followers are passed over, so a leader is always its own leader and no chains arise.
    if (leader.leader == index && follows(follower, leader) && are_tied({&leader, &follower})) return index;
  }
  return static_cast<int>(&follower - members.data());
}

namespace {

// Of parallel geometries, the first one has the angles to all others.
bool has_angles_of_its_own(const HXL3_boundary_member& m,
                           const std::vector<const HXL3_boundary_member*>& group) {
  const HXL3_geometry& g = *m.node->geometry;
  for (const HXL3_boundary_member* other : group) {
    // Addresses stand for the order of members, so the group and `m` must point into the same
    // vector, with the group in that order.
    if (other >= &m) break;
    const HXL3_geometry& earlier = *other->node->geometry;
    if (g.has_direction() && earlier.has_direction() && HXL3_directions_parallel(g, earlier)) return false;
  }
  return true;
}

// What holds the two together as the set does, apart from angles that follow from others in the group.
std::vector<HXL3_pair_tie> ties_in(const std::vector<const HXL3_boundary_member*>& group,
                                   const HXL3_boundary_member& a, const HXL3_boundary_member& b) {
  std::vector<HXL3_pair_tie> ties =
      HXL3_ties_between(*a.node->geometry, *b.node->geometry, a.only_direction || b.only_direction);
  const bool have_angles = has_angles_of_its_own(a, group) && has_angles_of_its_own(b, group);
  // Parallel ties stay, for the dropped angles follow from them. With A parallel to B and C askew,
  // the ties keep A to B and the angle from A to C, but not the angle from B to C.
  std::erase_if(ties, [have_angles](const HXL3_pair_tie& tie) {
    const bool is_angle = HXL3_dimension_type_class(tie.type) == HXL3_ANGLE_LIKE;
    return is_angle && tie.type != HXL3_PARALLEL && !have_angles;
  });
  return ties;
}

}  // namespace

// Whether the dimensions between them hold them together as the set does.
bool HXL3_set_boundary::are_tied(const std::vector<const HXL3_boundary_member*>& group) const {
  // Two points with 3 freedoms each that together hold 5 motions, and a distance that takes 1,
  // leave 6 - 5 - 1 = 0, so they are tied. Without the distance 1 is left, and they are not.
  int loose = -motions_held_by(group);
  for (const HXL3_boundary_member* a : group) {
    loose += freedoms_of(*a);
    for (const HXL3_boundary_member* b : group) {
      // Stopping at the same member counts each pair once.
      if (a == b) break;
      for (const HXL3_pair_tie& tie : ties_in(group, *a, *b)) loose -= tie.freedoms;
    }
  }
  return loose <= 0;
}

// --- What will tie the members to one another ---

std::vector<HXL3_boundary_tie> HXL3_set_boundary::find_ties(HXL3_node_list& dimensions) const {
  std::vector<HXL3_boundary_tie> found;
  std::vector<const HXL3_boundary_member*> leaders;
  for (const HXL3_boundary_member& m : members)
    if (is_leader(static_cast<int>(&m - members.data()))) leaders.push_back(&m);
  const int count = static_cast<int>(members.size());
  for (int i = 0; i < count; ++i)
    for (int j = 0; j < i; ++j) {
      // A follower is tied to its own leader alone. With leaders 0 and 1, and 2 following 0, the
      // pairs are 0-1 and 0-2. A leader stands before its followers, so j below i is enough.
      if (!is_leader(j) || (!is_leader(i) && members[i].leader != j)) continue;
      const HXL3_boundary_member &a = members[j], &b = members[i];
      for (const HXL3_pair_tie& tie : ties_in(leaders, a, b))
        if (!HXL3_link_is_implied(*a.node, *b.node, tie.type, set_, dimensions))
          found.push_back({j, i, tie.type, tie.freedoms});
    }
  return found;
}

namespace {

// How many freedoms a member keeps beside what holds it from outside; negative for too many constraints.
int freedoms_kept(const HXL3_boundary_member& m) {
  const HXL3_geometry& g = *m.node->geometry;
  int turns = 0, shifts = 0;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*m.node)) {
    const HXL3_d_node& d = half.d_node();
    if (d.common_rigid_set()) continue;
    turns += d.fixes_direction() ? 2 : d.direction_dof();
    shifts += d.position_dof();
  }
  // Surplus angles are cut off at zero, so that they don't use up shifts. With 3 freedoms, 2 of
  // them turns, a constraint that fixes the direction and one shift leave 0; another shift leaves
  // -1.
  const int kept_turns = std::max(0, g.n_rotation_dof() - turns);
  return m.only_direction ? kept_turns : kept_turns + g.n_dof() - g.n_rotation_dof() - shifts;
}

}  // namespace

bool HXL3_can_go_one_by_one(const HXL3_set_boundary& boundary, const std::vector<HXL3_boundary_tie>& ties) {
  const auto concerns_places = [](const HXL3_boundary_tie& tie) {
    return HXL3_dimension_type_class(tie.type) != HXL3_ANGLE_LIKE;
  };
  if (std::ranges::any_of(ties, concerns_places)) return false;
  const int count = static_cast<int>(boundary.members.size());
  std::vector<bool> is_gone(count, false);
  for (int left = count; left > 0; --left) {
    // Ties to members already gone no longer count. If 0 has ties of one freedom to 1 and to 2,
    // and each keeps one, 0 can't go at first, as 2 > 1; 1 goes, then 0, then 2. A member with
    // less than zero left can't go at all, and the answer is false.
    const auto can_go = [&](int i) {
      int taken = 0;
      for (const HXL3_boundary_tie& tie : ties)
        if ((tie.first == i && !is_gone[tie.second]) || (tie.second == i && !is_gone[tie.first]))
          taken += tie.freedoms;
      return !is_gone[i] && taken <= freedoms_kept(boundary.members[i]);
    };
    int next = 0;
    while (next < count && !can_go(next)) ++next;
    if (next == count) return false;
    is_gone[next] = true;
  }
  return true;
}

// --- What ties a member to the outside ---

HXL3_member_tie HXL3_set_g_node::member_tie(HXL3_g_node& member) const {
  // A known member holds a free set by itself, whatever constraints it has.
  if (member.level_not_0() && !level_not_0()) return HXL3_member_tie::known;
  HXL3_member_tie tie = HXL3_member_tie::none;
  for (const HXL3_h_node& half : member.h_nodes) {
    if (half.state() == HXL3_h_state::used) break;
    const HXL3_d_node& d = half.d_node();
    if (d.common_rigid_set()) continue;
    // One constraint on the place outweighs any number on the direction, so the search can end.
    if (d.position_dof() > 0) return HXL3_member_tie::by_position;
    tie = HXL3_member_tie::by_direction;
  }
  return tie;
}
