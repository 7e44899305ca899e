/*
 * Moves bodies, or groups that older constraints already join, until newly added constraints hold.
 * The constraints that count as new are picked first, then the linked bodies without a place
 * around them are found and each such set is brought together in turn. A helper class splits a set
 * into groups and tells which of them come, and in which order. Who has moved and where it was
 * before is kept in lists shared by the methods, and a failure at any stage ends with the kept
 * places put back.
 */
#include "driver/newcomers.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <numeric>
#include <set>
#include <tuple>
#include <unordered_map>

#include "judge/certain_contradiction.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "place/joint_search.h"
#include "place/local_change.h"
#include "place/place_body.h"
#include "place/single_body.h"

namespace {

bool was_there(const HXL3_g_node* body) { return body->status.current != HXL3_G_UNKNOWN; }
bool has_place(HXL3_basic_g_node& node) { return node.status.current == HXL3_G_WELL_DEFINED; }

// What has hung together before, without what is new. Both ends of that are in different groups: so two
// groups that were mated already are still told apart, by the newest constraints between them.
class mated_groups {
 public:
  mated_groups(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> new_ones)
      : bodies_(all.bodies), groups_(all.bodies.size() + 1) {
    std::unordered_map<const HXL3_g_node*, int> numbers;
    // Bodies count from 1, since index 0 stands for whatever is fixed or has its place. Three
    // bodies thus need four entries in each vector.
    for (const HXL3_g_node* body : bodies_) numbers.emplace(body, static_cast<int>(numbers.size()) + 1);
    std::iota(groups_.begin(), groups_.end(), 0);
    new_ties_.resize(groups_.size());
    mated_since_.resize(groups_.size(), never);
    for (HXL3_d_node* d : all.constraints) {
      // The binary search needs the new constraints sorted by number, which come() sees to.
      tie& added = ties_.emplace_back(
          tie{d, std::ranges::binary_search(new_ones, d->number, {}, &HXL3_d_node::number), {}});
      for (HXL3_g_node* end : HXL3_ends_of(*d)) {
        if (!end) continue;
        const auto found = numbers.find(HXL3_free_body_of(*end));
        added.ends.push_back(found == numbers.end() ? standing : found->second);
      }
    }
    // The next loop keeps indices into the ties, so their order has to be final before it. Oldest
    // first also means that the older constraints join first below, and a newer one is left
    // between two groups where a join is refused.
    std::ranges::sort(ties_, {}, [](const tie& each) { return each.constraint->number; });
    for (int i = 0; i < std::ssize(ties_); ++i)
      for (const int end : ties_[i].ends)
        if (ties_[i].is_new)
          new_ties_[end].push_back(i);
        else
          mated_since_[end] = std::min(mated_since_[end], ties_[i].constraint->number);
    // A fixed body with a new constraint to something that stands is refused by join() and stays a
    // group of its own.
    for (int i = 1; i < std::ssize(groups_); ++i)
      if (HXL3_has_fixed_member(*bodies_[i - 1])) join(standing, i);
    for (const tie& each : ties_)
      if (!each.is_new)
        for (const int end : each.ends) join(each.ends.front(), end);
  }

  // The last one that was mated of those at a new constraint, if the older ones leave it no freedom.
  HXL3_linked_bodies last_held() const {
    // The oldest constraint of a body tells since when it is mated. With old ones 3 and 7 at one
    // body and 5 at another, the second is the last, as 5 is later than 3.
    int last = standing;
    for (const tie& each : ties_)
      if (each.is_new)
        for (const int end : each.ends)
          if (end != standing && mated_since_[end] != never &&
              (last == standing || mated_since_[end] > mated_since_[last]))
            last = end;
    if (last == standing) return {};
    HXL3_linked_bodies found{{bodies_[last - 1]}, {}};
    std::vector<HXL3_d_node*> old;
    for (const tie& each : ties_) {
      if (std::ranges::count(each.ends, last) == 0) continue;
      found.constraints.push_back(each.constraint);
      if (!each.is_new) old.push_back(each.constraint);
    }
    HXL3_g_node& body = *found.bodies.front();
    // Only the old constraints count for this test. The new ones are in the result as well,
    // because the body has to meet them too.
    const bool is_held = HXL3_single_body(body, old, found.size()).freedoms_taken() >= body.geometry->n_dof();
    return is_held ? found : HXL3_linked_bodies();
  }

  // Those that come after the one that stands, each with what ties it to those before it, and what holds it
  // already. None where nothing has stood or hung together before.
  std::vector<HXL3_linked_bodies> in_order() {
    struct group {
      HXL3_linked_bodies linked;
      std::int32_t mated_since = never, number = never;
      bool stands = false;
    };
    // One slot for each index. Those that aren't the last of their group get no bodies or
    // constraints, so they sort behind the others and are dropped at the end.
    std::vector<group> found(groups_.size());
    found[group_of(standing)].stands = true;
    for (int i = 1; i < std::ssize(groups_); ++i) {
      group& own = found[group_of(i)];
      own.linked.bodies.push_back(bodies_[i - 1]);
      own.mated_since = std::min(own.mated_since, mated_since_[i]);
      own.number = std::min(own.number, bodies_[i - 1]->number);
    }
    const auto has_several = [](const group& each) { return each.linked.bodies.size() > 1; };
    if (std::ranges::none_of(bodies_, was_there) && std::ranges::none_of(found, has_several)) return {};
    std::vector<int> order(found.size()), place(found.size());
    std::iota(order.begin(), order.end(), 0);
    // What stands gets rank 0, then more bodies go before fewer, then the earlier mated, then the
    // lower number. Groups of 1, 3 and 1 bodies, mated since 5, 8 and 2, take ranks 3, 1 and 2.
    std::ranges::sort(order, {}, [&found](int i) {
      const group& each = found[i];
      return std::tuple(!each.stands, -std::ssize(each.linked.bodies), each.mated_since, each.number);
    });
    for (int i = 0; i < std::ssize(order); ++i) place[order[i]] = i;
    for (const tie& each : ties_) {
      std::set<int> joined;
      for (const int end : each.ends) joined.insert(place[group_of(end)]);
      if (joined.size() == 1) continue;
      // A new constraint concerns the later group alone: between ranks 1 and 2 it goes to 2, and 1
      // isn't called for it. An old one between groups goes to each of them, since whichever comes
      // has to keep it.
      if (each.is_new) joined = {*joined.rbegin()};
      for (const int at : joined) found[order[at]].linked.constraints.push_back(each.constraint);
    }
    std::vector<HXL3_linked_bodies> coming;
    for (const int i : order)
      if (!found[i].stands && !found[i].linked.constraints.empty())
        coming.push_back(std::move(found[i].linked));
    return coming;
  }

 private:
  static constexpr int standing = 0;  // what is fixed, or has its place
  // A body without old constraints keeps this value. Its group sorts behind mated ones of the same
  // size, and last_held() passes it over.
  static constexpr std::int32_t never = std::numeric_limits<std::int32_t>::max();
  struct tie {
    HXL3_d_node* constraint;
    bool is_new;
    std::vector<int> ends;
  };

  // Each step also shortens the way: with 3 leading to 2 and 2 to 1, asking for 3 makes it lead to
  // 1 directly.
  int group_of(int body) {
    while (groups_[body] != body) body = groups_[body] = groups_[groups_[body]];
    return body;
  }
  // Unless something new leads from one to the other.
  void join(int a, int b) {
    a = group_of(a), b = group_of(b);
    // The shorter list of new constraints is the one searched and copied.
    if (new_ties_[a].size() < new_ties_[b].size()) std::swap(a, b);
    const auto leads_across = [&](int number) {
      return std::ranges::any_of(ties_[number].ends, [&](int end) { return group_of(end) == a; });
    };
    if (a == b || std::ranges::any_of(new_ties_[b], leads_across)) return;
    groups_[b] = a;
    // Without these, a later join would miss that a new constraint of the absorbed group leads
    // across.
    new_ties_[a].insert(new_ties_[a].end(), new_ties_[b].begin(), new_ties_[b].end());
  }

  // Refers to the caller's vector, which has to outlive this object.
  const std::vector<HXL3_g_node*>& bodies_;
  std::vector<int> groups_;  // each body leads to another one of its group, or is the last
  std::vector<tie> ties_;    // the oldest first
  std::vector<std::vector<int>> new_ties_;
  std::vector<std::int32_t> mated_since_;
};

// Where nobody has been told of anything yet, a value between two that hold to each other by other
// constraints has changed since these were mated.
bool is_changed_value(HXL3_d_node* d) {
  double value = 0.0;
  const std::vector<HXL3_g_node*> ends = HXL3_free_bodies_at(*d);
  if (ends.empty() || !d->stated_value(value) || d->brings_together(value) ||
      std::ranges::any_of(ends, was_there))
    return false;
  const HXL3_g_node *first = d->given_g_node_1()->set_or_self(), *second = d->given_g_node_2()->set_or_self();
  bool is_mated = false;
  // Looking through one of the bodies is enough, since another constraint between the same two has
  // an end there too. It may name them in either order.
  HXL3_for_each_in_body(*ends.front(), [&](const HXL3_g_node& g) {
    HXL3_for_each_d_node_at(g, [&](const HXL3_d_node& other) {
      const HXL3_g_node *a = other.given_g_node_1()->set_or_self(),
                        *b = other.given_g_node_2()->set_or_self();
      is_mated |= &other != d && ((a == first && b == second) || (a == second && b == first)) &&
                  other.is_met_as_given();
    });
  });
  return is_mated;
}

}  // namespace

// One that is met already counts only if a body at it has had a status before. Between bodies that
// were never told one, nobody has to come for it.
bool HXL3_newcomers::is_new(HXL3_d_node& d) {
  return !d.between_known && d.reported.current == HXL3_D_UNKNOWN &&
         (!d.is_met_as_given() || std::ranges::any_of(HXL3_free_bodies_at(d), was_there));
}

bool HXL3_newcomers::come(std::span<HXL3_d_node* const> some) {
  std::vector<HXL3_d_node*> added;
  std::ranges::copy_if(some, std::back_inserter(added),
                       [](HXL3_d_node* d) { return is_new(*d) && !is_changed_value(d); });
  std::ranges::sort(added, {}, &HXL3_d_node::number);
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* d : added)
    std::ranges::copy_if(HXL3_free_bodies_at(*d), std::back_inserter(ends),
                         [](HXL3_g_node* body) { return !has_place(*body); });
  const auto all = HXL3_find_linked_nodes(ends, has_place);
  // The first set that fails ends this, and go_back() then also takes back what earlier sets have
  // moved.
  const bool have_come = std::ranges::all_of(
      all, [&](const HXL3_linked_nodes& each) { return bring_together(each.with_numbers(), added); });
  // That all sets were handled isn't enough: somebody must have moved, and each added constraint
  // must hold now that all have their final places.
  if (have_come && !moved_.empty() && std::ranges::all_of(added, &HXL3_d_node::is_met_as_given)) return true;
  go_back();
  return false;
}

// The kept places stay in their list, so a later call puts them back once more.
void HXL3_newcomers::go_back() {
  for (const HXL3_kept_places& each : drawn_) each.put_back();
  sides_.restore();
  moved_.clear();
}

bool HXL3_newcomers::are_in(const HXL3_linked_bodies& linked) const {
  return std::ranges::find_first_of(linked.bodies, moved_) != linked.bodies.end();
}

bool HXL3_newcomers::bring_together(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> added) {
  const auto follows_shape = [](const HXL3_d_node* d) { return d->is_dependence(); };
  // Refused before anything has moved.
  if (!all.can_be_placed() || !all.numbers.empty() || std::ranges::any_of(all.constraints, follows_shape))
    return false;
  mated_groups groups(all, added);
  // One that others hold to one place may have come on the wrong side of them.
  if (const HXL3_linked_bodies last = groups.last_held(); !last.bodies.empty()) {
    // If this one body is enough, the others aren't touched. Otherwise it returns first, so that
    // the groups below start from where they were drawn.
    if (bring(last) && std::ranges::all_of(last.constraints, &HXL3_d_node::is_met_as_given)) return true;
    go_back();
  }
  if (!std::ranges::all_of(groups.in_order(), [this](const HXL3_linked_bodies& each) { return bring(each); }))
    return false;
  let_others_give_way(all, added);
  return true;
}

// Who comes may have to go far along those that stand, where all would fit close by if these moved a little.
void HXL3_newcomers::let_others_give_way(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> added) {
  // If the first solution went 40 at most, the second is taken only below 10.
  constexpr double much_nearer = 0.25;
  const double size = all.size(), gone = all.greatest_motion(size);
  if (moved_.empty()) return;
  // Has to be kept before the return to the start below, as the end of this method comes back to
  // it when the second try isn't much nearer.
  const HXL3_kept_places reached(all);
  HXL3_kept_sides reached_sides;
  for (HXL3_d_node* d : all.constraints) reached_sides.keep(*d);
  for (const HXL3_kept_places& each : drawn_) each.put_back();
  sides_.restore();
  const HXL3_kept_places drawn(all);
  std::vector<HXL3_d_node*> unmet;
  std::ranges::copy_if(added, std::back_inserter(unmet),
                       [](const HXL3_d_node* d) { return !d->is_met_as_given(); });
  // Also bodies that stood during the first try may move here, unless something in them is fixed.
  const auto may_move = [&all](HXL3_g_node& body) {
    return std::ranges::count(all.bodies, &body) > 0 && !HXL3_has_fixed_member(body);
  };
  const auto moved = HXL3_correct_nearby(
      unmet, may_move, [](HXL3_d_node&) { return true; }, size);
  if (moved && all.greatest_motion(size) < much_nearer * gone) {
    moved_ = *moved;
    // The correction may have moved bodies that bring() didn't touch, so go_back() needs their
    // starts as well.
    drawn_.push_back(drawn);
    return;
  }
  reached.put_back();
  reached_sides.restore();
}

// Also true where it may stay.
bool HXL3_newcomers::bring(const HXL3_linked_bodies& group) {
  const auto joins_others = [](HXL3_d_node* d) { return HXL3_free_bodies_at(*d).size() > 1; };
  // A single body whose constraints reach no other free body is left as it is, even if they don't
  // hold yet.
  const bool is_alone = group.bodies.size() == 1 && std::ranges::none_of(group.constraints, joins_others);
  if (is_alone || group.hold()) return true;
  const auto is_held = [](HXL3_g_node* body) { return HXL3_has_fixed_member(*body); };
  // Tested after hold(), so a group with a fixed member still passes when it needs no motion.
  if (std::ranges::any_of(group.bodies, is_held)) return false;  // only the graph keeps what is fixed
  // Noted before the placing, so that an attempt that fails can be taken back too.
  moved_.insert(moved_.end(), group.bodies.begin(), group.bodies.end());
  drawn_.emplace_back(group);
  for (HXL3_d_node* d : group.constraints) sides_.keep(*d);
  if (group.bodies.size() > 1) return HXL3_place_as_one(group.bodies, group.constraints);
  // The joint search is the second resort, tried only when no contradiction is certain.
  return HXL3_place_body(*group.bodies.front(), group.constraints, true) == HXL3_placed::there ||
         (!HXL3_certainly_contradict(group) && HXL3_find_joint_place(group, HXL3_look::all));
}
