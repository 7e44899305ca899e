#include "driver/new_parts.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <unordered_map>
#include <utility>
#include <vector>

#include "driver/rigid_groups.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "judge/conflict_proofs.h"
#include "judge/contradictions.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "place/joint_search.h"
#include "place/local_change.h"
#include "place/local_subdiagram.h"
#include "place/place_body.h"

namespace {

HXL3_linked_bodies with_constraints(HXL3_g_node& body) {
  HXL3_linked_bodies found{{&body}, {}};
  HXL3_for_each_d_node_on(body, [&found](HXL3_d_node& d) {
    if (!d.between_known) found.constraints.push_back(&d);
  });
  return found;
}

// Whether the constraints that hold leave the body no freedom.
bool is_held(const HXL3_linked_bodies& alone) {
  std::vector<HXL3_d_node*> holding;
  std::ranges::copy_if(alone.constraints, std::back_inserter(holding), &HXL3_d_node::is_satisfied);
  return HXL3_freedoms_left(*alone.bodies.front(), holding, alone.size()) == 0;
}

// A rigid set is reported as well defined when one face is, though it may still slide along that.
bool has_place(HXL3_basic_g_node& node) {
  if (node.status.current != HXL3_G_WELL_DEFINED) return false;
  HXL3_set_g_node* const set = node.as_set_g_node();
  return !set || is_held(with_constraints(*set));
}

HXL3_linked_bodies newest_at(HXL3_d_node& d, const HXL3_linked_bodies& all) {
  HXL3_g_node* newest = nullptr;
  for (HXL3_g_node* body : HXL3_free_bodies_at(d))
    if (std::ranges::count(all.bodies, body) > 0 && (!newest || body->number > newest->number)) newest = body;
  return with_constraints(*newest);
}

// A body with no other constraint can always satisfy this one. And if no body can move, a variable has to
// change.
bool may_contradict(HXL3_d_node& d) {
  const auto count_on = [](HXL3_g_node* body) {
    std::size_t count = 0;
    HXL3_for_each_d_node_on(*body, [&count](const HXL3_d_node& each) { count += !each.between_known; });
    return count;
  };
  const HXL3_bodies_there joined = HXL3_free_bodies_at(d);
  return !joined.empty() && std::ranges::count(joined, 1, count_on) == 0;
}

// --- The problem ---

// New constraints join parts of a connected component. One rigid group of bodies moves after the other, until
// all new constraints hold.
struct new_parts {
  new_parts(HXL3_linked_bodies component, std::span<HXL3_d_node* const> constraints, HXL3_effort its_effort)
      : all(std::move(component)), effort(its_effort) {
    std::ranges::sort(all.bodies, {}, &HXL3_g_node::number);
    std::ranges::sort(all.constraints, {}, &HXL3_d_node::number);
    // If known geometry determines the value of a variable, the constraint has no body that could move.
    const auto can_move = [this](HXL3_g_node* body) { return std::ranges::count(all.bodies, body) > 0; };
    std::ranges::copy_if(constraints, std::back_inserter(new_constraints), [&](HXL3_d_node* d) {
      return std::ranges::count(all.constraints, d) > 0 &&
             std::ranges::any_of(HXL3_free_bodies_at(*d), can_move);
    });
  }
  void put_back() const {
    for (const HXL3_kept_state& each : before | std::views::reverse) each.put_back();
  }

  HXL3_linked_bodies all;
  std::vector<HXL3_d_node*> new_constraints;
  HXL3_effort effort;
  std::vector<HXL3_kept_state> before = {};  // of each group that has moved
  bool has_assembly_moved = false;           // groups that other constraints had joined
};

// The choice of the next group to move, while new constraints are unsatisfied.
struct next_move {
  new_parts& parts;
  std::vector<HXL3_d_node*> unsatisfied;  // new constraints
  HXL3_rigid_groups groups{parts.all, unsatisfied};
};

// --- Moving a group ---

bool place_by(const HXL3_linked_bodies& group, std::span<HXL3_d_node* const> constraints) {
  return group.bodies.size() == 1
             ? HXL3_place_body(*group.bodies.front(), constraints, true) == HXL3_placed::there
             : HXL3_place_as_one(group.bodies, constraints);
}

// The group may be on the wrong side: first only the new constraints, then all with the sides there. What
// holds as drawn keeps its side.
bool place_by_new_first(const HXL3_linked_bodies& group, const new_parts& parts) {
  std::vector<HXL3_d_node*> unsatisfied;
  HXL3_kept_sides sides;
  for (HXL3_d_node* d : group.constraints) {
    if (HXL3_is_new_constraint(*d)) unsatisfied.push_back(d);
    if (d->was_satisfied || std::ranges::count(parts.new_constraints, d) > 0) sides.keep(*d);
  }
  return unsatisfied.size() < group.constraints.size() && place_by(group, unsatisfied) && sides.update() &&
         place_by(group, group.constraints);
}

bool move(new_parts& parts, const HXL3_linked_bodies& group, auto place) {
  if (std::ranges::all_of(group.constraints, &HXL3_d_node::is_satisfied) || !group.can_be_placed() ||
      std::ranges::any_of(group.bodies, HXL3_has_fixed_member))
    return false;
  HXL3_trial moved(group);
  if (!moved.keep(place(group))) return false;
  parts.before.push_back(moved.before);
  parts.has_assembly_moved |=
      std::ranges::any_of(group.constraints, [](const HXL3_d_node* d) { return d->was_satisfied; });
  return true;
}
bool move(new_parts& parts, const HXL3_linked_bodies& group) {
  return move(parts, group, [&parts](const HXL3_linked_bodies& all) {
    return place_by(all, all.constraints) || place_by_new_first(all, parts);
  });
}

// --- The strategies ---

// The newest body of an unsatisfied constraint moves, and its older neighbours stay. Either its other
// constraints leave it no freedom, since it may be on the wrong side. Or they only join it to the assembly,
// along which it may slide.
bool move_newest_body(next_move& next) {
  return std::ranges::any_of(next.unsatisfied, [&next](HXL3_d_node* d) {
    const HXL3_linked_bodies newest = newest_at(*d, next.parts.all);
    return (is_held(newest) || next.groups.is_in_assembly(*newest.bodies.front())) &&
           move(next.parts, newest);
  });
}

// The group stays joined to all groups that don't move.
bool move_beside_all_larger(next_move& next) {
  for (std::size_t rank = 1; rank <= next.groups.count(); ++rank)
    if (move(next.parts, next.groups.joined_to(rank, 0, rank))) return true;
  return false;
}

// The group is joined to a single larger one. Further groups follow one by one.
bool move_beside_one_larger(next_move& next) {
  for (std::size_t rank = 2; rank <= next.groups.count(); ++rank)
    for (std::size_t other = 0; other < rank; ++other)
      if (move(next.parts, next.groups.joined_to(rank, other, other + 1))) return true;
  return false;
}

// A single part that only the new constraints join to others may have to turn over, or to tilt.
bool search_for_loose_part(next_move& next) {
  const std::size_t count = next.groups.count();
  for (std::size_t rank = count; rank > 0; --rank) {
    const HXL3_linked_bodies group = next.groups.joined_to(rank, 0, count + 1);
    const auto is_at_group = [&group](HXL3_d_node* d) {
      return std::ranges::count(group.constraints, d) > 0;
    };
    if (group.bodies.size() == 1 && std::ranges::all_of(next.unsatisfied, is_at_group) &&
        std::ranges::none_of(group.constraints, [](HXL3_d_node* d) { return HXL3_holds_together(*d); }) &&
        move(next.parts, group, [&next](const HXL3_linked_bodies& one) {
          return HXL3_search_joint_place({.linked = one, .effort = next.parts.effort});
        }))
      return true;
  }
  return false;
}

constexpr HXL3_strategy<next_move, bool> strategies[] = {
    {"new parts: newest body", HXL3_always, move_newest_body},
    {"new parts: beside all larger groups", HXL3_always, move_beside_all_larger},
    {"new parts: search for a loose part", HXL3_always, search_for_loose_part},
    {"new parts: beside one larger group", HXL3_always, move_beside_one_larger},
};

// --- Moving the assembly as well ---

bool is_joined_to_known(const HXL3_linked_bodies& all) {
  const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
  return std::ranges::any_of(all.constraints, [&is_known](const HXL3_d_node* d) {
    return std::ranges::any_of(HXL3_ends_of(*d), is_known);
  });
}

// So far, each group has moved beside larger ones that stay. If a group of the existing assembly had to move
// far, there may be a solution close to the drawing, in which all groups move a little. The same holds for a
// new model that is joined to known geometry. But no group turns halfway to meet another one that has to
// turn: HXL3_correct_nearby refuses that.
void move_assembly_as_well(new_parts& parts, double drawn_size) {
  HXL3_linked_bodies& all = parts.all;
  const bool are_all_new =
      std::ranges::all_of(all.bodies, [](const HXL3_g_node* body) { return body->status.is_new(); });
  if (!parts.has_assembly_moved && !(are_all_new && is_joined_to_known(all))) return;
  // Parts that were drawn far off, or have moved far, don't make the model larger.
  const double size = std::min(drawn_size, all.size()), farthest = all.greatest_motion(size);
  if (farthest < HXL3_small_fraction * size) return;
  HXL3_trial together(all);
  parts.put_back();
  const HXL3_kept_state drawn(all);
  const std::vector<HXL3_d_node*> unsatisfied = HXL3_find_unsatisfied(parts.new_constraints);
  const auto may_move = [&all](HXL3_g_node& body) {
    return std::ranges::count(all.bodies, &body) > 0 && !HXL3_has_fixed_member(&body);
  };
  const auto counts = [](HXL3_d_node&) { return true; };
  const double most = HXL3_clearly_less * farthest;
  if (together.keep(HXL3_correct_nearby(unsatisfied, may_move, counts, size, most) &&
                    all.greatest_motion(size) < most)) {
    parts.before = {drawn};
    HXL3_note_strategy("new parts: assembly as well", true);
  }
}

// Mostly a new constraint is wrong if its newest body is already held. A proof takes less time than a
// placement in vain.
bool is_proof_needed(const std::vector<HXL3_d_node*>& unsatisfied, const HXL3_linked_bodies& all) {
  return std::ranges::any_of(unsatisfied, [&all](HXL3_d_node* d) {
    const HXL3_linked_bodies newest = newest_at(*d, all);
    return is_held(newest) || HXL3_are_proven_infeasible(newest);
  });
}

bool join(new_parts& parts) {
  const HXL3_linked_bodies& all = parts.all;
  if (std::ranges::any_of(all.constraints, &HXL3_d_node::is_dependence) ||
      std::ranges::any_of(all.bodies, &HXL3_g_node::can_bend))
    return false;
  const double drawn_size = all.size();
  for (std::size_t i = 0; i < parts.new_constraints.size(); ++i) {
    const std::vector<HXL3_d_node*> unsatisfied = HXL3_find_unsatisfied(parts.new_constraints);
    if (unsatisfied.empty()) break;
    if (parts.effort == HXL3_effort::descent && is_proof_needed(unsatisfied, all)) return false;
    next_move next{parts, unsatisfied};
    if (!HXL3_run_strategies(strategies, next)) return false;
  }
  if (all.bodies.size() > 1 && all.can_be_placed()) move_assembly_as_well(parts, drawn_size);
  return true;
}

// A newly placed body may have come to the wrong side of a plane. If the next constraint holds on another
// side, the body goes there, rather than its older neighbour to the body.
bool move_placed_to_other_side(HXL3_d_node& next, HXL3_effort effort) {
  const HXL3_bodies_there there = HXL3_free_bodies_at(next);
  const HXL3_linked_bodies ends{{there.begin(), there.end()}};
  if (ends.bodies.size() < 2 || next.is_purely_angular()) return false;
  const HXL3_linked_bodies newest = newest_at(next, ends);
  if (!has_place(*newest.bodies.front()) ||
      std::ranges::all_of(ends.bodies, [](HXL3_g_node* end) { return has_place(*end); }))
    return false;
  HXL3_d_node* const added[] = {&next};
  new_parts alone(newest, added, effort);
  return move(alone, newest);
}

}  // namespace

bool HXL3_is_new_constraint(const HXL3_d_node& d) {
  return !d.between_known && !d.was_satisfied && !d.is_satisfied();
}

std::vector<HXL3_d_node*> HXL3_find_doubtful(std::span<HXL3_d_node* const> constraints) {
  std::vector<HXL3_d_node*> doubtful;
  std::ranges::copy_if(constraints, std::back_inserter(doubtful),
                       [](HXL3_d_node* d) { return may_contradict(*d); });
  return doubtful;
}

bool HXL3_join_new_parts(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions) {
  std::vector<HXL3_d_node*> added = HXL3_find_unsatisfied(constraints);
  if (added.size() > HXL3_most_new_constraints) return false;
  const auto is_new = [](const HXL3_d_node* d) { return HXL3_is_new_constraint(*d); };
  if (std::ranges::all_of(added, is_new) && HXL3_join_new_parts(added, HXL3_effort::descent)) return true;
  contradictions.prove_around(HXL3_find_doubtful(added));
  std::erase_if(added, [&is_new](const HXL3_d_node* d) { return d->is_set_aside() || !is_new(d); });
  return HXL3_join_new_parts(std::move(added), HXL3_effort::restarts);
}

bool HXL3_join_new_parts(std::vector<HXL3_d_node*> constraints, HXL3_effort effort) {
  if (constraints.size() == 1 && move_placed_to_other_side(*constraints.front(), effort)) return true;
  std::ranges::sort(constraints, {}, &HXL3_d_node::number);
  std::unordered_map<HXL3_basic_g_node*, bool> placed;  // counting freedoms takes long
  const auto is_known = [&placed](HXL3_basic_g_node& node) {
    const auto [found, is_new] = placed.try_emplace(&node);
    if (is_new) found->second = has_place(node);
    return found->second;
  };
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* d : constraints)
    std::ranges::copy_if(HXL3_free_bodies_at(*d), std::back_inserter(ends),
                         [&is_known](HXL3_g_node* body) { return !is_known(*body); });
  std::vector<new_parts> components;
  for (const HXL3_linked_nodes& linked : HXL3_find_connected_components(ends, is_known))
    components.emplace_back(linked.as_bodies(), constraints, effort);
  if (std::ranges::all_of(components, join) &&
      std::ranges::any_of(components, [](const new_parts& each) { return !each.before.empty(); }) &&
      std::ranges::all_of(constraints, &HXL3_d_node::is_satisfied))
    return true;
  for (const new_parts& each : components) each.put_back();
  return false;
}
