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
#include "judge/common_solution.h"
#include "judge/conflict_proofs.h"
#include "judge/contradictions.h"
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

// Whether those of the constraints that hold leave it no freedom.
bool is_held(const HXL3_linked_bodies& alone) {
  std::vector<HXL3_d_node*> holding;
  std::ranges::copy_if(alone.constraints, std::back_inserter(holding), &HXL3_d_node::is_satisfied);
  return HXL3_freedoms_left(*alone.bodies.front(), holding, alone.size()) == 0;
}

// A part of which only one face is held has that in its place, but can still slide.
bool has_place(HXL3_basic_g_node& node) {
  if (node.status.current != HXL3_G_WELL_DEFINED) return false;
  HXL3_set_g_node* const set = node.as_set_g_node();
  return !set || is_held(with_constraints(*set));
}

// Who only looks the same way can be anywhere.
bool joins_bodies(HXL3_d_node& d) { return d.is_satisfied() && !d.is_purely_angular(); }

// Bodies that hang together by what holds, as long as some mates don't. Between those that such a mate has
// still to bring together, the newest constraints don't count: these tell them apart.
class groups_apart {
 public:
  groups_apart(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> unmet) : unmet_(unmet) {
    for (HXL3_g_node* body : all.bodies)
      if (HXL3_eq_elt& own = bodies_[body]; HXL3_has_fixed_member(body)) HXL3_eq_elt::join(standing_, own);
    for (HXL3_d_node* d : all.constraints)
      if (joins_bodies(*d))
        for (HXL3_g_node* end : HXL3_ends_of(*d))
          if (end) join(*group_of(*d->g_node_1()), *group_of(*end));

    std::unordered_map<const HXL3_eq_elt*, std::vector<HXL3_g_node*>> found;
    for (HXL3_g_node* body : all.bodies)
      if (const HXL3_eq_elt* group = bodies_.at(body).find(); group != standing_.find())
        found[group].push_back(body);
    for (auto& [group, bodies] : found) in_order_.push_back(std::move(bodies));
    std::ranges::sort(in_order_, {}, [](const std::vector<HXL3_g_node*>& group) {
      return std::pair(-static_cast<std::ptrdiff_t>(group.size()), group.front()->number);
    });
    for (std::size_t i = 0; i < in_order_.size(); ++i) ranks_[group_of(*in_order_[i].front())] = i + 1;
  }

  // Who moves least readily comes first: the larger groups, and of these the older ones. What is fixed or has
  // its place is in none.
  const std::vector<std::vector<HXL3_g_node*>>& in_order() const { return in_order_; }
  std::size_t rank_of(HXL3_g_node& end) {  // 0 for what is in none
    const auto found = ranks_.find(group_of(end));
    return found == ranks_.end() ? 0 : found->second;
  }

 private:
  HXL3_eq_elt* group_of(HXL3_g_node& end) {
    const auto found = bodies_.find(HXL3_free_body_of(end));
    return found == bodies_.end() ? standing_.find() : found->second.find();
  }
  void join(HXL3_eq_elt& a, HXL3_eq_elt& b) {
    const auto is_between = [&](HXL3_d_node* mate) {
      const auto leads_to = [&](const HXL3_eq_elt& group) {
        return std::ranges::any_of(HXL3_ends_of(*mate),
                                   [&](HXL3_g_node* end) { return end && group_of(*end) == &group; });
      };
      return leads_to(a) && leads_to(b);
    };
    if (&a != &b && std::ranges::none_of(unmet_, is_between)) HXL3_eq_elt::join(a, b);
  }

  std::span<HXL3_d_node* const> unmet_;
  HXL3_eq_elt standing_;  // what is fixed or has its place
  std::unordered_map<const HXL3_g_node*, HXL3_eq_elt> bodies_;
  std::vector<std::vector<HXL3_g_node*>> in_order_;
  std::unordered_map<const HXL3_eq_elt*, std::size_t> ranks_;
};

HXL3_linked_bodies youngest_at(HXL3_d_node& mate, const HXL3_linked_bodies& all) {
  HXL3_g_node* youngest = nullptr;
  for (HXL3_g_node* body : HXL3_free_bodies_at(mate))
    if (std::ranges::count(all.bodies, body) > 0 && (!youngest || body->number > youngest->number))
      youngest = body;
  return with_constraints(*youngest);
}

std::vector<HXL3_d_node*> find_unmet(std::span<HXL3_d_node* const> constraints) {
  std::vector<HXL3_d_node*> unmet;
  std::ranges::copy_if(constraints, std::back_inserter(unmet),
                       [](const HXL3_d_node* d) { return !d->between_known && !d->is_satisfied(); });
  return unmet;
}

// That is soon told of one body, as if all others stood. Where there are few constraints, or half of them end
// there, what contradicts the mate is as soon found.
bool may_contradict(HXL3_d_node& mate) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(mate);
  if (joined.empty()) return false;  // a number has to give way
  const auto count_on = [](HXL3_g_node* body) {
    std::size_t count = 0;
    HXL3_for_each_d_node_on(*body, [&count](const HXL3_d_node& d) { count += !d.between_known; });
    return count;
  };
  if (std::ranges::count(joined, 1, count_on) > 0) return false;  // that hangs by it
  const std::size_t here = count_on(joined.back()), few = std::max(2 * here, HXL3_most_examined);
  std::size_t all = 0;
  for (auto d = HXL3_current_graph().d_nodes.begin(); d != std::default_sentinel && all <= few; ++d) ++all;
  return here > HXL3_most_examined || all <= few ||
         HXL3_are_proven_infeasible(with_constraints(*joined.back()));
}

// Among bodies that hang together, or are to.
class newcomers {
 public:
  newcomers(HXL3_linked_bodies all, HXL3_effort effort) : all_(std::move(all)), effort_(effort) {
    std::ranges::sort(all_.bodies, {}, &HXL3_g_node::number);
    std::ranges::sort(all_.constraints, {}, &HXL3_d_node::number);
  }

  bool come_for(std::span<HXL3_d_node* const> mates) {
    if (std::ranges::any_of(all_.constraints, &HXL3_d_node::is_dependence) ||
        std::ranges::any_of(all_.bodies, &HXL3_g_node::can_bend))
      return false;
    mates_.assign(mates.begin(), mates.end());
    const double drawn_size = all_.size();
    for (std::size_t i = 0; i < mates.size(); ++i) {
      std::vector<HXL3_d_node*> unmet;
      std::ranges::copy_if(mates, std::back_inserter(unmet), std::not_fn(&HXL3_d_node::is_satisfied));
      if (unmet.empty()) break;
      if (!bring_next(unmet)) return false;
    }
    if (all_.bodies.size() > 1 && all_.can_be_placed()) let_others_give_way(mates, drawn_size);
    return true;
  }
  void go_back() const {
    for (const HXL3_kept_state& each : drawn_ | std::views::reverse) each.put_back();
  }
  bool joins(const HXL3_d_node* mate) const { return std::ranges::count(all_.constraints, mate) > 0; }
  bool have_come() const { return !drawn_.empty(); }

 private:
  // One group after the other comes to all that stand by then. Only who can't keep what ties it to all of
  // them comes to one, and the others follow. Who is held already may only have come to the wrong side, but
  // mostly its mate is wrong: nobody is placed for that at first sight, nor for what contradicts itself.
  bool bring_next(std::span<HXL3_d_node* const> unmet) {
    for (HXL3_d_node* mate : unmet) {
      const HXL3_linked_bodies mated = youngest_at(*mate, all_);
      const bool is_youngest_held = is_held(mated);
      if (effort_ == HXL3_effort::descent && (is_youngest_held || HXL3_are_proven_infeasible(mated)))
        return false;
      if (is_youngest_held && bring(mated)) return true;
    }
    groups_apart groups(all_, unmet);
    for (std::size_t coming = 1; coming <= groups.in_order().size(); ++coming) {
      if (bring(tied_to(groups, coming, 0, coming))) return true;
      for (std::size_t other = 0; coming > 1 && other < coming; ++other)
        if (bring(tied_to(groups, coming, other, other + 1))) return true;
    }
    if (effort_ == HXL3_effort::descent) return false;
    // Where all is asked of one part that was only drawn somewhere, it may have to turn over.
    for (std::size_t coming = groups.in_order().size(); coming > 0; --coming) {
      const HXL3_linked_bodies group = tied_to(groups, coming, 0, groups.in_order().size() + 1);
      const auto is_asked_of_it = [&group](HXL3_d_node* mate) {
        return std::ranges::count(group.constraints, mate) > 0;
      };
      if (group.bodies.size() == 1 && std::ranges::all_of(unmet, is_asked_of_it) &&
          std::ranges::none_of(group.constraints, [](HXL3_d_node* d) { return joins_bodies(*d); }) &&
          bring(group, [this](const HXL3_linked_bodies& one) {
            return HXL3_search_joint_place({.linked = one, .effort = effort_});
          }))
        return true;
    }
    return false;
  }
  // The group with what ties it to some others, if that doesn't hold yet.
  HXL3_linked_bodies tied_to(groups_apart& groups, std::size_t coming, std::size_t first, std::size_t end) {
    HXL3_linked_bodies found{groups.in_order()[coming - 1], {}};
    std::ranges::copy_if(all_.constraints, std::back_inserter(found.constraints), [&](HXL3_d_node* d) {
      bool is_own = false, leads_there = false;
      for (HXL3_g_node* node : HXL3_ends_of(*d)) {
        if (!node) continue;
        const std::size_t rank = groups.rank_of(*node);
        if (rank != coming && (rank < first || rank >= end)) return false;
        (rank == coming ? is_own : leads_there) = true;
      }
      return is_own && leads_there;
    });
    const bool is_there = std::ranges::all_of(found.constraints, &HXL3_d_node::is_satisfied);
    return is_there ? HXL3_linked_bodies() : found;
  }

  bool bring(const HXL3_linked_bodies& group) {
    return bring(group, [this](const HXL3_linked_bodies& all) { return place(all); });
  }
  bool bring(const HXL3_linked_bodies& group, auto place) {
    if (group.bodies.empty() || !group.can_be_placed() ||
        std::ranges::any_of(group.bodies, HXL3_has_fixed_member))
      return false;
    HXL3_trial coming(group);
    if (!coming.keep(place(group))) return false;
    drawn_.push_back(coming.before);
    were_joined_ |= std::ranges::any_of(group.constraints, [](const HXL3_d_node* d) { return d->has_held; });
    return true;
  }

  bool place(const HXL3_linked_bodies& group) const {
    const bool is_one = group.bodies.size() == 1;
    const auto place_by = [&](std::span<HXL3_d_node* const> constraints) {
      return is_one ? HXL3_place_body(*group.bodies.front(), constraints, true) == HXL3_placed::there
                    : HXL3_place_as_one(group.bodies, constraints);
    };
    if (place_by(group.constraints)) return true;
    // It may have been led to the wrong side. What holds as it was drawn stays on its own.
    std::vector<HXL3_d_node*> mates;
    HXL3_kept_sides sides;
    for (HXL3_d_node* d : group.constraints) {
      if (HXL3_is_new_mate(*d)) mates.push_back(d);
      if (d->has_held || std::ranges::count(mates_, d) > 0) sides.keep(*d);
    }
    return mates.size() < group.constraints.size() && place_by(mates) && sides.update() &&
           place_by(group.constraints);
  }

  // Who comes may have to go far along those that stand, where all would fit close by if these moved a
  // little. Where nobody has stood before, that is worth nothing if these can all go as one.
  void let_others_give_way(std::span<HXL3_d_node* const> mates, double drawn_size) {
    const bool has_nobody_stood =
        std::ranges::all_of(all_.bodies, [](const HXL3_g_node* body) { return body->status.is_new(); });
    if (!were_joined_ && !(has_nobody_stood && hang_on_known())) return;
    // Who was drawn far off, or has gone far, makes the model no larger.
    const double size = std::min(drawn_size, all_.size()), gone = all_.greatest_motion(size);
    if (gone < HXL3_slight * size) return;
    HXL3_trial together(all_);
    go_back();
    const HXL3_kept_state drawn(all_);
    std::vector<HXL3_d_node*> unmet;
    std::ranges::copy_if(mates, std::back_inserter(unmet), std::not_fn(&HXL3_d_node::is_satisfied));
    const auto may_move = [this](HXL3_g_node& body) {
      return std::ranges::count(all_.bodies, &body) > 0 && !HXL3_has_fixed_member(&body);
    };
    const auto counts = [](HXL3_d_node&) { return true; };
    const double most = HXL3_clearly_less * gone;
    if (together.keep(HXL3_correct_nearby(unmet, may_move, counts, size, most) &&
                      all_.greatest_motion(size) < most))
      drawn_ = {drawn};
  }

  bool hang_on_known() const {
    const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
    return std::ranges::any_of(all_.constraints, [&is_known](const HXL3_d_node* d) {
      return std::ranges::any_of(HXL3_ends_of(*d), is_known);
    });
  }

  HXL3_linked_bodies all_;
  const HXL3_effort effort_;
  std::vector<HXL3_d_node*> mates_;  // that didn't hold as all were drawn
  std::vector<HXL3_kept_state> drawn_;
  bool were_joined_ = false;  // those who have come, to others
};

}  // namespace

bool HXL3_is_new_mate(const HXL3_d_node& d) { return !d.between_known && !d.has_held && !d.is_satisfied(); }

std::vector<HXL3_d_node*> HXL3_find_new_mates(std::span<HXL3_d_node* const> constraints,
                                              HXL3_contradictions& contradictions) {
  std::vector<HXL3_d_node*> mates = find_unmet(constraints);
  if (mates.size() > HXL3_most_new_mates) return {};
  std::vector<HXL3_d_node*> doubtful;
  std::ranges::copy_if(mates, std::back_inserter(doubtful),
                       [](HXL3_d_node* d) { return may_contradict(*d); });
  contradictions.prove_around(doubtful);
  std::erase_if(mates, [](const HXL3_d_node* d) { return d->is_set_aside() || !HXL3_is_new_mate(*d); });
  return mates;
}

bool HXL3_let_newcomers_come(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions) {
  const std::vector<HXL3_d_node*> unmet = find_unmet(constraints);
  const bool are_new = unmet.size() <= HXL3_most_new_mates &&
                       std::ranges::all_of(unmet, [](const HXL3_d_node* d) { return HXL3_is_new_mate(*d); });
  return (are_new && HXL3_let_newcomers_come(unmet, HXL3_effort::descent)) ||
         HXL3_let_newcomers_come(HXL3_find_new_mates(unmet, contradictions));
}

bool HXL3_let_newcomers_come(std::vector<HXL3_d_node*> mates, HXL3_effort effort) {
  std::ranges::sort(mates, {}, &HXL3_d_node::number);
  std::unordered_map<HXL3_basic_g_node*, bool> standing;  // asked of each once: it takes long
  const auto stands = [&standing](HXL3_basic_g_node& node) {
    const auto [found, is_new] = standing.try_emplace(&node);
    if (is_new) found->second = has_place(node);
    return found->second;
  };
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* mate : mates)
    std::ranges::copy_if(HXL3_free_bodies_at(*mate), std::back_inserter(ends),
                         [&stands](HXL3_g_node* body) { return !stands(*body); });
  std::vector<newcomers> groups;
  for (const HXL3_linked_nodes& linked : HXL3_find_connected_components(ends, stands))
    groups.emplace_back(linked.with_numbers(), effort);
  const bool have_come = std::ranges::all_of(groups, [&mates](newcomers& each) {
    std::vector<HXL3_d_node*> own;
    std::ranges::copy_if(mates, std::back_inserter(own),
                         [&each](const HXL3_d_node* d) { return each.joins(d); });
    return each.come_for(own);
  });
  if (have_come && std::ranges::any_of(groups, &newcomers::have_come) &&
      std::ranges::all_of(mates, &HXL3_d_node::is_satisfied))
    return true;
  for (const newcomers& each : groups) each.go_back();
  return false;
}
