/*
 * Finds which members of a rigid set are held from outside and whether one to three of them can
 * stand for the whole set. The constructor collects and sorts the members, gives each a leader,
 * then checks that the leaders are tied to each other as firmly as the set ties them. Where a step
 * fails, the code stays at not_now; a set without such members is whole.
 */
#include "resolve/set_boundary.h"

#include <algorithm>

#include "decompose/pair_ties.h"
#include "nodes/d_node.h"

namespace {

int freedoms_of(const HXL3_boundary_member& m) {
  const HXL3_geometry& g = *m.node->geometry;
  return m.only_direction ? g.n_rotation_dof() : g.n_dof();
}

int motions_held_by(const std::vector<const HXL3_boundary_member*>& group) {
  std::vector<HXL3_held_geometry> held;
  for (const HXL3_boundary_member* m : group) held.push_back({m->node->geometry.get(), m->only_direction});
  return HXL3_motions_held_by(held);
}

}  // namespace

HXL3_set_boundary::HXL3_set_boundary(HXL3_set_g_node& set) {
  if (set.solve_state == HXL3_solve_state::over_defined) return;
  collect(set);
  if (members.empty()) {
    code = HXL3_resolution_code::whole;
    return;
  }
  if (set.level_not_0()) return;

  std::vector<const HXL3_boundary_member*> leaders;
  // The order matters, because find_leader reads the leader index of earlier members, and the 0
  // that collect writes is just a placeholder. The first member becomes its own leader, so the
  // list of leaders isn't empty when it picks the code below.
  for (HXL3_boundary_member& m : members) {
    const int own = static_cast<int>(&m - members.data());
    m.leader = find_leader(m);
    if (m.leader == own) leaders.push_back(&m);
  }
  if (leaders.size() > 3 || !are_tied(leaders)) return;
  constexpr HXL3_resolution_code codes[] = {HXL3_resolution_code::set_by_one_member,
                                            HXL3_resolution_code::set_by_two_members,
                                            HXL3_resolution_code::set_by_three_members};
  code = codes[leaders.size() - 1];
}

// What holds the set in most of its motions goes first.
void HXL3_set_boundary::collect(HXL3_set_g_node& set) {
  for (HXL3_g_node& m : HXL3_members_to_place(set)) {
    const HXL3_member_tie tie = set.member_tie(m);
    if (tie != HXL3_member_tie::none) members.push_back({&m, tie == HXL3_member_tie::by_direction, 0});
  }
  // False sorts before true, so members whose level isn't 0 come first, then those with more
  // freedoms.
  std::ranges::stable_sort(members, {}, [](const HXL3_boundary_member& m) {
    return std::pair(!m.node->level_not_0(), -freedoms_of(m));
  });
}

int HXL3_set_boundary::find_leader(const HXL3_boundary_member& follower) const {
  for (const HXL3_boundary_member& leader : members) {
    if (&leader == &follower) break;
    const int index = static_cast<int>(&leader - members.data());
    if (leader.leader == index && motions_held_by({&leader, &follower}) == motions_held_by({&leader}) &&
        are_tied({&leader, &follower}))
      return index;
  }
  return static_cast<int>(&follower - members.data());
}

// Whether the dimensions between them hold them together as the set does.
bool HXL3_set_boundary::are_tied(const std::vector<const HXL3_boundary_member*>& group) const {
  // Counts the freedoms of the members, less what their ties remove and less the motions they
  // hold. Two points that hold five motions and have one tie of one freedom give 3 + 3 - 1 - 5 =
  // 0, which counts as tied; without that tie 1 would be left.
  int loose = -motions_held_by(group);
  for (const HXL3_boundary_member* a : group) {
    loose += freedoms_of(*a);
    for (const HXL3_boundary_member* b : group) {
      if (a == b) break;
      for (const HXL3_pair_tie& tie :
           HXL3_ties_between(*a->node->geometry, *b->node->geometry, a->only_direction || b->only_direction))
        loose -= tie.freedoms;
    }
  }
  return loose <= 0;
}

// --- What ties a member to the outside ---

HXL3_member_tie HXL3_set_g_node::member_tie(HXL3_g_node& member) const {
  if (member.level_not_0() && !level_not_0()) return HXL3_member_tie::known;
  HXL3_member_tie tie = HXL3_member_tie::none;
  // The scan relies on used constraints standing behind the others, and stops at the first one. A
  // hold on position ends it too, as it outranks a hold on direction.
  for (const HXL3_h_node& half : member.h_nodes) {
    if (half.state() == HXL3_h_state::used) break;
    const HXL3_d_node& d = half.d_node();
    if (d.common_rigid_set()) continue;
    if (d.position_dof() > 0) return HXL3_member_tie::by_position;
    tie = HXL3_member_tie::by_direction;
  }
  return tie;
}
