#include "driver/new_parts.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <ranges>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/eq_elt.h"
#include "foundation/thresholds.h"
#include "judge/conflict_proofs.h"
#include "judge/contradictions.h"
#include "judge/feasibility.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/node_lists.h"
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

// A parallel body can be anywhere.
bool joins_bodies(HXL3_d_node& d) { return d.is_satisfied() && !d.is_purely_angular(); }

// The connected components of the constraints that hold. But the two ends of an unmet constraint stay in two
// components: what would join these is left out.
class rigid_groups {
 public:
  rigid_groups(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> unmet) : unmet_(unmet) {
    for (HXL3_g_node* body : all.bodies)
      if (HXL3_eq_elt& own = bodies_[body]; HXL3_has_fixed_member(body)) HXL3_eq_elt::join(fixed_, own);
    for (HXL3_d_node* d : all.constraints)
      if (joins_bodies(*d))
        for (HXL3_g_node* end : HXL3_ends_of(*d))
          if (end) join(*group_of(*d->g_node_1()), *group_of(*end));

    std::unordered_map<const HXL3_eq_elt*, std::vector<HXL3_g_node*>> found;
    for (HXL3_g_node* body : all.bodies)
      if (const HXL3_eq_elt* group = bodies_.at(body).find(); group != fixed_.find())
        found[group].push_back(body);
    for (auto& [group, bodies] : found) in_order_.push_back(std::move(bodies));
    std::ranges::sort(in_order_, {}, [](const std::vector<HXL3_g_node*>& group) {
      return std::pair(-static_cast<std::ptrdiff_t>(group.size()), group.front()->number);
    });
    for (std::size_t i = 0; i < in_order_.size(); ++i) ranks_[group_of(*in_order_[i].front())] = i + 1;
  }

  // The largest group first, and of equal ones the oldest. Bodies that are fixed or have their places are in
  // none.
  const std::vector<std::vector<HXL3_g_node*>>& in_order() const { return in_order_; }
  std::size_t rank_of(HXL3_g_node& end) {  // from 1; 0 for a body that is in none
    const auto found = ranks_.find(group_of(end));
    return found == ranks_.end() ? 0 : found->second;
  }

 private:
  HXL3_eq_elt* group_of(HXL3_g_node& end) {
    const auto found = bodies_.find(HXL3_free_body_of(end));
    return found == bodies_.end() ? fixed_.find() : found->second.find();
  }
  void join(HXL3_eq_elt& a, HXL3_eq_elt& b) {
    const auto is_between = [&](HXL3_d_node* d) {
      const auto leads_to = [&](const HXL3_eq_elt& group) {
        return std::ranges::any_of(HXL3_ends_of(*d),
                                   [&](HXL3_g_node* end) { return end && group_of(*end) == &group; });
      };
      return leads_to(a) && leads_to(b);
    };
    if (&a != &b && std::ranges::none_of(unmet_, is_between)) HXL3_eq_elt::join(a, b);
  }

  std::span<HXL3_d_node* const> unmet_;
  HXL3_eq_elt fixed_;  // bodies that are, or have their places
  std::unordered_map<const HXL3_g_node*, HXL3_eq_elt> bodies_;
  std::vector<std::vector<HXL3_g_node*>> in_order_;
  std::unordered_map<const HXL3_eq_elt*, std::size_t> ranks_;
};

HXL3_linked_bodies newest_at(HXL3_d_node& d, const HXL3_linked_bodies& all) {
  HXL3_g_node* newest = nullptr;
  for (HXL3_g_node* body : HXL3_free_bodies_at(d))
    if (std::ranges::count(all.bodies, body) > 0 && (!newest || body->number > newest->number)) newest = body;
  return with_constraints(*newest);
}

std::vector<HXL3_d_node*> find_unmet(std::span<HXL3_d_node* const> constraints) {
  std::vector<HXL3_d_node*> unmet;
  std::ranges::copy_if(constraints, std::back_inserter(unmet),
                       [](const HXL3_d_node* d) { return !d->between_known && !d->is_satisfied(); });
  return unmet;
}

// A quick test of one body, as if all others were fixed. With few constraints, or when half of them end at
// this body, the proof itself takes no longer.
bool may_contradict(HXL3_d_node& d) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(d);
  if (joined.empty()) return false;  // a variable has to change
  const auto count_on = [](HXL3_g_node* body) {
    std::size_t count = 0;
    HXL3_for_each_d_node_on(*body, [&count](const HXL3_d_node& each) { count += !each.between_known; });
    return count;
  };
  if (std::ranges::count(joined, 1, count_on) > 0) return false;  // nothing else holds the body
  const std::size_t here = count_on(joined.back()), few = std::max(2 * here, HXL3_most_examined);
  std::size_t all = 0;
  for (auto each = HXL3_current_graph().d_nodes.begin(); each != std::default_sentinel && all <= few; ++each)
    ++all;
  return here > HXL3_most_examined || all <= few ||
         HXL3_are_proven_infeasible(with_constraints(*joined.back()));
}

// In one connected component, with the new constraints.
class new_parts {
 public:
  new_parts(HXL3_linked_bodies all, std::span<HXL3_d_node* const> new_constraints, HXL3_effort effort)
      : all_(std::move(all)), effort_(effort) {
    std::ranges::sort(all_.bodies, {}, &HXL3_g_node::number);
    std::ranges::sort(all_.constraints, {}, &HXL3_d_node::number);
    std::ranges::copy_if(new_constraints, std::back_inserter(new_constraints_),
                         [this](HXL3_d_node* d) { return std::ranges::count(all_.constraints, d) > 0; });
  }

  bool join() {
    if (std::ranges::any_of(all_.constraints, &HXL3_d_node::is_dependence) ||
        std::ranges::any_of(all_.bodies, &HXL3_g_node::can_bend))
      return false;
    const double drawn_size = all_.size();
    for (std::size_t i = 0; i < new_constraints_.size(); ++i) {
      const std::vector<HXL3_d_node*> unmet = find_unmet(new_constraints_);
      if (unmet.empty()) break;
      if (!move_next(unmet)) return false;
    }
    if (all_.bodies.size() > 1 && all_.can_be_placed()) move_others_instead(drawn_size);
    return true;
  }
  void go_back() const {
    for (const HXL3_kept_state& each : drawn_ | std::views::reverse) each.put_back();
  }
  bool have_moved() const { return !drawn_.empty(); }

 private:
  // One group after the other moves to all larger ones together, or else to one of them, and the others
  // follow. A part that others hold already may be on the wrong side, but mostly the new constraint is wrong.
  // So a descent doesn't try that.
  bool move_next(std::span<HXL3_d_node* const> unmet) {
    for (HXL3_d_node* d : unmet) {
      const HXL3_linked_bodies newest = newest_at(*d, all_);
      const bool is_newest_held = is_held(newest);
      if (effort_ == HXL3_effort::descent && (is_newest_held || HXL3_are_proven_infeasible(newest)))
        return false;
      if (is_newest_held && move(newest)) return true;
    }
    rigid_groups groups(all_, unmet);
    for (std::size_t moving = 1; moving <= groups.in_order().size(); ++moving) {
      if (move(joined_to(groups, moving, 0, moving))) return true;
      for (std::size_t other = 0; moving > 1 && other < moving; ++other)
        if (move(joined_to(groups, moving, other, other + 1))) return true;
    }
    if (effort_ == HXL3_effort::descent) return false;
    // A single loose part with all new constraints may have to turn over.
    for (std::size_t moving = groups.in_order().size(); moving > 0; --moving) {
      const HXL3_linked_bodies group = joined_to(groups, moving, 0, groups.in_order().size() + 1);
      const auto is_at_group = [&group](HXL3_d_node* d) {
        return std::ranges::count(group.constraints, d) > 0;
      };
      if (group.bodies.size() == 1 && std::ranges::all_of(unmet, is_at_group) &&
          std::ranges::none_of(group.constraints, [](HXL3_d_node* d) { return joins_bodies(*d); }) &&
          move(group, [this](const HXL3_linked_bodies& one) {
            return HXL3_search_joint_place({.linked = one, .effort = effort_});
          }))
        return true;
    }
    return false;
  }
  // The group with its constraints to others of these ranks. Nothing when these hold.
  HXL3_linked_bodies joined_to(rigid_groups& groups, std::size_t moving, std::size_t first, std::size_t end) {
    HXL3_linked_bodies found{groups.in_order()[moving - 1], {}};
    std::ranges::copy_if(all_.constraints, std::back_inserter(found.constraints), [&](HXL3_d_node* d) {
      bool is_own = false, leads_there = false;
      for (HXL3_g_node* node : HXL3_ends_of(*d)) {
        if (!node) continue;
        const std::size_t rank = groups.rank_of(*node);
        if (rank != moving && (rank < first || rank >= end)) return false;
        (rank == moving ? is_own : leads_there) = true;
      }
      return is_own && leads_there;
    });
    const bool is_there = std::ranges::all_of(found.constraints, &HXL3_d_node::is_satisfied);
    return is_there ? HXL3_linked_bodies() : found;
  }

  bool move(const HXL3_linked_bodies& group) {
    return move(group, [this](const HXL3_linked_bodies& all) { return place(all); });
  }
  bool move(const HXL3_linked_bodies& group, auto place) {
    if (group.bodies.empty() || !group.can_be_placed() ||
        std::ranges::any_of(group.bodies, HXL3_has_fixed_member))
      return false;
    HXL3_trial moved(group);
    if (!moved.keep(place(group))) return false;
    drawn_.push_back(moved.before);
    were_joined_ |=
        std::ranges::any_of(group.constraints, [](const HXL3_d_node* d) { return d->was_satisfied; });
    return true;
  }

  bool place(const HXL3_linked_bodies& group) const {
    const bool is_one = group.bodies.size() == 1;
    const auto place_by = [&](std::span<HXL3_d_node* const> constraints) {
      return is_one ? HXL3_place_body(*group.bodies.front(), constraints, true) == HXL3_placed::there
                    : HXL3_place_as_one(group.bodies, constraints);
    };
    if (place_by(group.constraints)) return true;
    // The group may be on the wrong side: first only the new constraints, then all with the sides there. What
    // holds as drawn keeps its side.
    std::vector<HXL3_d_node*> unmet;
    HXL3_kept_sides sides;
    for (HXL3_d_node* d : group.constraints) {
      if (HXL3_is_new_constraint(*d)) unmet.push_back(d);
      if (d->was_satisfied || std::ranges::count(new_constraints_, d) > 0) sides.keep(*d);
    }
    return unmet.size() < group.constraints.size() && place_by(unmet) && sides.update() &&
           place_by(group.constraints);
  }

  // Where new parts move far along the assembly, all may fit close by if the assembly moves a little as well.
  // In a new model that only matters where something is fixed.
  void move_others_instead(double drawn_size) {
    const bool are_all_new =
        std::ranges::all_of(all_.bodies, [](const HXL3_g_node* body) { return body->status.is_new(); });
    if (!were_joined_ && !(are_all_new && hang_on_fixed())) return;
    // Parts that were drawn far off, or have moved far, don't make the model larger.
    const double size = std::min(drawn_size, all_.size()), gone = all_.greatest_motion(size);
    if (gone < HXL3_small_fraction * size) return;
    HXL3_trial together(all_);
    go_back();
    const HXL3_kept_state drawn(all_);
    const std::vector<HXL3_d_node*> unmet = find_unmet(new_constraints_);
    const auto may_move = [this](HXL3_g_node& body) {
      return std::ranges::count(all_.bodies, &body) > 0 && !HXL3_has_fixed_member(&body);
    };
    const auto counts = [](HXL3_d_node&) { return true; };
    const double most = HXL3_clearly_less * gone;
    if (together.keep(HXL3_correct_nearby(unmet, may_move, counts, size, most) &&
                      all_.greatest_motion(size) < most))
      drawn_ = {drawn};
  }

  bool hang_on_fixed() const {
    const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
    return std::ranges::any_of(all_.constraints, [&is_known](const HXL3_d_node* d) {
      return std::ranges::any_of(HXL3_ends_of(*d), is_known);
    });
  }

  HXL3_linked_bodies all_;
  const HXL3_effort effort_;
  std::vector<HXL3_d_node*> new_constraints_;
  std::vector<HXL3_kept_state> drawn_;  // one for each group that has moved
  bool were_joined_ = false;            // moved groups, by other constraints
};

}  // namespace

bool HXL3_is_new_constraint(const HXL3_d_node& d) {
  return !d.between_known && !d.was_satisfied && !d.is_satisfied();
}

std::vector<HXL3_d_node*> HXL3_find_new_constraints(std::span<HXL3_d_node* const> constraints,
                                                    HXL3_contradictions& contradictions) {
  std::vector<HXL3_d_node*> found = find_unmet(constraints);
  if (found.size() > HXL3_most_new_constraints) return {};
  std::vector<HXL3_d_node*> doubtful;
  std::ranges::copy_if(found, std::back_inserter(doubtful),
                       [](HXL3_d_node* d) { return may_contradict(*d); });
  contradictions.prove_around(doubtful);
  std::erase_if(found, [](const HXL3_d_node* d) { return d->is_set_aside() || !HXL3_is_new_constraint(*d); });
  return found;
}

bool HXL3_join_new_parts(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions) {
  const std::vector<HXL3_d_node*> unmet = find_unmet(constraints);
  const bool are_new =
      unmet.size() <= HXL3_most_new_constraints &&
      std::ranges::all_of(unmet, [](const HXL3_d_node* d) { return HXL3_is_new_constraint(*d); });
  return (are_new && HXL3_join_new_parts(unmet, HXL3_effort::descent)) ||
         HXL3_join_new_parts(HXL3_find_new_constraints(unmet, contradictions));
}

bool HXL3_join_new_parts(std::vector<HXL3_d_node*> constraints, HXL3_effort effort) {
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
  if (std::ranges::all_of(components, &new_parts::join) &&
      std::ranges::any_of(components, &new_parts::have_moved) &&
      std::ranges::all_of(constraints, &HXL3_d_node::is_satisfied))
    return true;
  for (const new_parts& each : components) each.go_back();
  return false;
}
