#include <algorithm>
#include <vector>

#include "foundation/timer.h"
#include "graph/resolve/take_out.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "place/place_body.h"
#include "place/single_body.h"

// A rigid set is taken out of the graph as one, and placed by all constraints between its members and the
// geometry around them.

namespace {

void for_each_outer_half(const HXL3_set_g_node& set, auto step) {
  for (const HXL3_si_node& entry : HXL3_live_entries(set.member_list)) {
    if (entry.loose) continue;
    for (HXL3_h_node& half : HXL3_open_h_nodes(entry.member))
      if (!half.d_node().common_rigid_set()) step(half);
  }
}

// Fixed geometry counts as one.
const HXL3_g_node* body_at(const HXL3_h_node& end) {
  return end.owner()->level() == HXL3_level::fixed ? nullptr : end.g_node_or_set();
}

struct outer_constraints {
  explicit outer_constraints(const HXL3_set_g_node& set) {
    const HXL3_g_node* body = nullptr;
    for_each_outer_half(set, [&](HXL3_h_node& half) {
      const HXL3_g_node* const end = body_at(*half.partner());
      if (all.empty()) body = end;
      all.push_back(&half.d_node());
      lead_to_one_body &= body == end && !half.d_node().variable_link;  // on which other bodies may hang
      freedoms += half.d_node().dof();
    });
  }

  std::vector<HXL3_d_node*> all;
  int freedoms = 0;
  bool lead_to_one_body = true;
};

// No constraint may depend on the others then, at least where all are now. A third geometry or a variable may
// need the set before.
bool has_place_wherever_others_go(HXL3_set_g_node& set, const outer_constraints& outer) {
  const auto concerns_others = [](const HXL3_d_node* d) { return d->is_star() || d->is_dependence(); };
  const auto is_driven = [](const HXL3_d_node* d) { return d->variable_link != nullptr; };
  if (std::ranges::any_of(outer.all, concerns_others) || std::ranges::count_if(outer.all, is_driven) > 1)
    return false;
  return HXL3_can_be_placed(set, outer.all, outer.freedoms);
}

// By half a turn, to where it lies on the same sides, but looks another way.
bool turn_round(HXL3_set_g_node& set, const std::vector<HXL3_d_node*>& constraints) {
  const HXL3_linked_bodies linked{{&set}, constraints};
  const HXL3_kept_places start(linked);
  HXL3_kept_sides sides;
  for (HXL3_d_node* d : constraints) sides.keep(*d);
  HXL3_forgotten_senses any_way_round;
  for (const HXL3_si_node& entry : set.member_list) any_way_round.forget(*entry.member.geometry);
  const auto has_sense = [](const HXL3_d_node* d) {
    return d->given_g_node_1()->geometry->has_direction() && d->given_g_node_2()->geometry->has_direction();
  };
  const HXL3_vec_3d centre = set.centroid();
  for (const HXL3_dir_3d& axis : {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()}) {
    set.geometry->apply_current(HXL3_transform_3d::rotation_about(centre, axis, 0.0, -1.0));
    set.rebase_free_members();
    for (HXL3_d_node* d : constraints)
      if (has_sense(d)) HXL3_read_sides(*d);
    const bool is_there = HXL3_single_body(set, constraints, linked.size()).descend();
    set.rebase_free_members();
    if (is_there && linked.hold()) return true;
    sides.restore();
    start.put_back();
  }
  return false;
}

}  // namespace

// What hangs on one body can be placed after that, whatever the constraints between the two are. Any other
// set waits until there is nothing else to take out, for it may come to hang on one, too.
HXL3_resolvability HXL3_set_g_node::mark_resolved(bool nearest_first) {
  const HXL3_timer timer("HXL3_set_g_node::mark_resolved");
  const outer_constraints outer(*this);
  resolution_code = HXL3_resolution_code::whole;
  if (outer.all.empty()) return HXL3_resolvability::now;
  measure = nearest_first ? 0.0 : 3.0 + 1.0 / (1 + outer.freedoms);
  const bool has_room = !level_not_0() && (outer.lead_to_one_body || outer.freedoms <= dof_count());
  resolution_code = has_room ? HXL3_resolution_code::by_its_members : HXL3_resolution_code::not_now;
  if (!has_room) return HXL3_resolvability::not_now;
  return outer.lead_to_one_body ? HXL3_resolvability::after_others : HXL3_resolvability::last;
}

bool HXL3_set_g_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                                  HXL3_node_list& dimensions) {
  if (is_taken_out()) return true;
  const outer_constraints outer(*this);
  if (!outer.lead_to_one_body && !has_place_wherever_others_go(*this, outer)) return false;

  HXL3_resolution resolution{resolved, unknown, dimensions};
  std::vector<HXL3_g_node*> members, ends;
  for (HXL3_g_node& member : HXL3_members_to_place(*this)) members.push_back(&member);
  for_each_outer_half(*this, [&](const HXL3_h_node& half) { ends.push_back(half.partner()->owner()); });
  // What is said of members among themselves is true wherever the set will be.
  for (const HXL3_g_node* member : members)
    for (HXL3_h_node& half : HXL3_removable(member->h_nodes))
      if (half.state() != HXL3_h_state::used && half.d_node().common_rigid_set())
        half.d_node().mark_used_and_solved();
  for (HXL3_g_node* member : members) resolution.take_out_placed(*member);
  for (HXL3_g_node* end : ends) end->requeue_with_relatives(unknown);
  solve_state = HXL3_solve_state::solved;
  move_to_list(&resolved);
  return true;
}

bool HXL3_set_g_node::compute_position(bool) {
  const std::vector<HXL3_d_node*> constraints = outer_constraints(*this).all;
  if (constraints.empty()) return true;
  const HXL3_geometry_change before = geometry->current_change();
  HXL3_placed found = HXL3_place_body(*this, constraints);
  if (found == HXL3_placed::loose) found = HXL3_place_body(*this, constraints, true);
  if (found == HXL3_placed::there) return true;
  geometry->set_change(before);
  rebase_free_members();
  return status.current == HXL3_G_WELL_DEFINED && turn_round(*this, constraints);
}
