#include "place/joint_search.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <span>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "foundation/undoable.h"
#include "linked/kept_places.h"
#include "linked/trial.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/minimisation.h"
#include "place/all_around.h"
#include "place/common_contact.h"
#include "place/lined_up_places.h"
#include "place/nearer_places.h"
#include "place/standing_bodies.h"

namespace {

constexpr std::size_t found_at_once = 3;  // so many bodies mostly find each other from where they were drawn

// How long it takes, against that of two points. Where it ends on curves and surfaces, it looks for the
// nearest places of all.
std::size_t cost_of(const HXL3_d_node& d) {
  constexpr int for_parameters = 50;
  const int count = d.g_node_1()->geometry->n_parameters() + d.g_node_2()->geometry->n_parameters();
  return 1 + for_parameters * count * count;
}

bool have_sides(const HXL3_linked_bodies& linked) {
  return !std::ranges::all_of(linked.constraints, [](HXL3_d_node* d) { return HXL3_is_about_points(*d); });
}

// As they were drawn: all but half of a few, or a quarter of many. So much is seldom wrong.
bool do_most_fit(const HXL3_linked_bodies& linked) {
  const HXL3_as_drawn view;
  const auto unmet = std::ranges::count_if(linked.constraints, std::not_fn(&HXL3_d_node::is_satisfied));
  return (linked.bodies.size() > HXL3_few_bodies ? 4 : 2) * unmet <= std::ssize(linked.constraints);
}

}  // namespace

bool HXL3_was_much_drawn_off(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() > found_at_once && linked.numbers.empty() && have_sides(linked) &&
         !do_most_fit(linked);
}

namespace {

class joint_search : HXL3_nearer_places {
 public:
  using HXL3_nearer_places::from;

  joint_search(const HXL3_linked_bodies& linked, from where, HXL3_look descents, bool may_turn_over,
               const std::function<bool()>& is_in_vain = {}, const std::function<bool()>& is_one_wrong = {})
      : HXL3_nearer_places(linked, where, descents, have_sides(linked)),
        is_in_vain_(is_in_vain),
        is_one_wrong_(is_one_wrong),
        is_far_(where == from::start && HXL3_was_much_drawn_off(linked)),
        may_turn_over_(may_turn_over) {}

  bool has_place() { return find_place(); }  // stays there
  bool find_any() {
    if (find_place()) return true;
    go_to_start();
    places_.put_back();
    return false;
  }
  bool find_near(std::span<HXL3_v_node* const> others = {}) {
    is_any_enough_ = !others.empty();
    if (!is_from_here_ && comes_from_all_around()) {
      look_back();
      if (!sides_.find_changed().empty()) find_nearer_as_drawn();
    } else {
      if (!find_any()) return false;
      come_near(others);
    }
    HXL3_meet_in_one_place(linked_.bodies, linked_.constraints);
    return true;
  }
  // Equations may know a place on the sides as drawn.
  void find_nearer_as_drawn() {
    const double gone = linked_.greatest_motion(size_);
    HXL3_trial as_drawn(linked_);
    go_to_start();
    as_drawn.keep(descend_as_drawn() && linked_.greatest_motion(size_) < HXL3_clearly_less * gone);
  }
  // From the start straight to where all hold: nobody stays for the others, so none goes as far.
  void share() {
    const double farthest = linked_.greatest_motion(size_);
    HXL3_trial shared(linked_);
    go_to_start();
    std::ranges::copy_if(linked_.bodies, std::back_inserter(held_),
                         [](const HXL3_g_node* body) { return body->move_record != nullptr; });
    shared.keep(descend(true, evenly) && linked_.greatest_motion(size_) < farthest);
  }
  // Of many, most are close to where they belong. Else one body after the other finds its place. Who finds
  // none comes earlier next time, and of a few each looks longer. At last some ties needn't hold.
  bool place_one_by_one() {
    if (!is_far_) return false;
    if (find_beside_standing()) return true;
    if (take_sides_one_by_one()) return come_near(), true;
    const HXL3_kept_state sides_taken(linked_);
    const std::ptrdiff_t left_out = count_unmet();
    const bool are_few = linked_.bodies.size() <= HXL3_few_bodies;
    const std::size_t first = most_hops_;
    for (int i = 0; i < (are_few ? 4 : 2); ++i) {
      if (place_beside_each_other(false)) return true;
      if (are_few) most_hops_ *= 2;
    }
    most_hops_ = first;
    earlier_.clear();
    if (place_beside_each_other(true)) return true;
    if (count_unmet() > left_out) sides_taken.put_back();
    return false;
  }

 private:
  using bodies_left = std::unordered_set<const HXL3_g_node*>;

  // By shifts alone, if these are enough.
  static HXL3_iteration_end evenly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
    std::vector<char> kept(system.column_count());
    std::ranges::transform(system.column_kinds(), kept.begin(), [](HXL3_column_kind kind) {
      return kind == HXL3_column_kind::turn || kind == HXL3_column_kind::size;
    });
    return HXL3_meet(system, normal, kept) ? HXL3_iteration_end::solved : HXL3_descend(system, normal);
  }

  bool find_place() {
    if (!is_from_here_ && HXL3_do_most_of_many_fit(linked_)) return descend_as_drawn();
    go_to_start();
    switch (HXL3_go_into_line(linked_, may_turn_over_)) {
      case HXL3_line_up_end::impossible: return false;
      case HXL3_line_up_end::lined_up:
        if (descend_in_line()) return true;
        break;
      case HXL3_line_up_end::unknown: break;
    }
    if (is_in_vain_ && is_in_vain_()) return false;
    if (descend_as_drawn()) return true;
    if (descents_ == HXL3_look::here) return false;
    if (descents_ == HXL3_look::first) return hop(most_hops_);
    if (is_far_) return false;  // they seldom find each other all at once
    if (is_one_wrong_ && linked_.bodies.size() > HXL3_few && do_most_fit(linked_) && is_one_wrong_())
      return false;
    constexpr std::size_t least = 2, enough = 8000;
    std::size_t cost = 1;  // of each
    for (const HXL3_d_node* d : linked_.constraints) cost += cost_of(*d);
    // That a place is there is sooner found in closed form, but throws mostly lead to a nearer one.
    if (is_any_enough_ && comes_from_all_around()) return true;
    return hop(std::clamp(enough / cost, least, useful_hops())) ||
           (is_from_here_ && !is_any_enough_ && comes_from_all_around());
  }
  bool comes_from_all_around() {
    if (linked_.bodies.size() != 1 || (is_in_vain_ && is_in_vain_())) return false;
    HXL3_trial from_start(linked_);
    go_to_start();
    return from_start.keep(HXL3_place_from_all_around(*linked_.bodies.front(), linked_.constraints));
  }
  std::ptrdiff_t count_unmet() const {
    return std::ranges::count_if(linked_.constraints, std::not_fn(&HXL3_v_node::is_satisfied));
  }
  // More seldom find a place from where they were drawn. From where all but one constraint hold, most do, if
  // each of them is tried often enough.
  std::size_t useful_hops() const {
    constexpr std::size_t for_each = 10, some = 40, most = 100;
    if (linked_.bodies.size() <= found_at_once) return do_most_fit(linked_) ? some : most;
    return is_from_here_ ? std::min(for_each * linked_.bodies.size(), most) : for_each;
  }
  // Where some stand right as they were drawn, those that don't belong beside them. A search of its own: in
  // vain, it leaves nothing behind.
  bool find_beside_standing() const {
    if (linked_.bodies.size() <= HXL3_few_bodies) return false;
    HXL3_trial beside_standing(linked_);
    joint_search search(linked_, from::start, descents_, may_turn_over_);
    return beside_standing.keep(search.place_beside_standing());
  }
  bool place_beside_standing() {
    go_to_start();
    HXL3_linked_bodies standing = HXL3_find_standing_bodies(linked_);
    if (standing.bodies.empty()) return false;
    standing_.insert(standing.bodies.begin(), standing.bodies.end());
    may_stay_.insert(linked_.bodies.begin(), linked_.bodies.end());
    return place_beside_each_other(false, std::move(standing));
  }
  bool stays(const HXL3_g_node* body) const {
    return may_stay_.contains(body) && body->geometry->current_transform().is_identity();
  }
  bool place_beside_each_other(bool may_leave_out, HXL3_linked_bodies some = {}) {
    constexpr std::ptrdiff_t most_times = 5;  // who finds none so often mostly contradicts others
    // Beside those that stand ever more soon find theirs, or hardly any will.
    constexpr std::size_t most_without_more = 10;
    const std::size_t most_times_back = standing_.empty() ? linked_.bodies.size() : most_without_more;
    go_to_start();
    some.radii = linked_.radii;
    bodies_left left(linked_.bodies.begin(), linked_.bodies.end());
    for (HXL3_g_node* body : some.bodies) left.erase(body);
    std::size_t fewest_left = left.size();
    for (std::size_t times_back = 0; !left.empty();) {
      const HXL3_linked_bodies next = take_next(left);
      if (place_beside(some, next, may_leave_out)) continue;
      HXL3_g_node& body = *next.bodies.front();
      if (!standing_.empty() && left.size() < fewest_left) {
        fewest_left = left.size();
        times_back = 0;
      }
      const bool is_in_vain = times_back++ == most_times_back || times_without_place(body) > most_times;
      if (linked_.bodies.size() <= HXL3_few_bodies || is_in_vain) return false;
      take_back_around(body, some, left);
    }
    if (!linked_.hold()) return false;
    come_near();
    return true;
  }
  std::ptrdiff_t times_without_place(const HXL3_g_node& body) const {
    return std::ranges::count(earlier_, &body) / 2;  // which then has it twice
  }
  // The more often it has found no place, the more of those around it lose theirs, and then come after it.
  void take_back_around(HXL3_g_node& body, HXL3_linked_bodies& some, bodies_left& left) {
    const auto is_left = [&left](HXL3_g_node* each) { return left.contains(each); };
    left.insert(&body);
    std::vector<HXL3_g_node*> around{&body};
    for (std::ptrdiff_t way = times_without_place(body); way > 0; --way)
      for (const HXL3_g_node* each : std::vector(around))
        for (HXL3_d_node* d : constraints_on(*each))
          for (HXL3_g_node* other : HXL3_free_bodies_at(*d))
            if (std::ranges::count(some.bodies, other) > 0 && left.insert(other).second)
              around.push_back(other);
    for (const HXL3_g_node* each : around) may_stay_.erase(each);
    std::erase_if(some.bodies, is_left);
    std::erase_if(some.constraints, [&is_left](HXL3_d_node* d) {
      return std::ranges::any_of(HXL3_free_bodies_at(*d), is_left);
    });
  }
  // Who has most ties to those that have a place, alone with these; before them, who may stay beside these.
  HXL3_linked_bodies take_next(bodies_left& left) const {
    std::unordered_map<HXL3_g_node*, std::vector<HXL3_d_node*>> ties;
    for (HXL3_d_node* d : linked_.constraints) {
      HXL3_bodies_there open;
      std::ranges::copy_if(HXL3_free_bodies_at(*d), std::back_inserter(open),
                           [&left](HXL3_g_node* body) { return left.contains(body); });
      if (!open.empty() && std::ranges::count(open, open.front()) == std::ssize(open))
        ties[open.front()].push_back(d);
    }
    const auto rank = [&](HXL3_g_node* body) {
      const std::vector<HXL3_d_node*>& own = ties[body];
      const bool may_stay =
          !own.empty() && stays(body) && std::ranges::all_of(own, &HXL3_v_node::is_satisfied);
      return std::tuple(left.contains(body), may_stay,
                        own.empty() ? 0 : own.size() + std::ranges::count(earlier_, body));
    };
    HXL3_g_node* const next = *std::ranges::max_element(linked_.bodies, {}, rank);
    left.erase(next);
    return {.bodies = {next}, .constraints = ties[next], .radii = linked_.radii};
  }
  void add(const HXL3_linked_bodies& next, HXL3_linked_bodies& some) const {
    some.add(next);
    some.radii = linked_.radii;
  }
  // Of many, those that hang closest to the next one give way. If they have done so in vain before, it mostly
  // contradicts them, and looks less long.
  bool find_together(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all) {
    if (find_beside_staying(next, all)) return true;
    if (all.bodies.size() <= HXL3_few_bodies) return find(all, most_hops_);
    constexpr std::size_t hops_again = 2;
    const std::ptrdiff_t times = times_without_place(*next.bodies.front());
    return find(near_to(next, all, HXL3_few_bodies), times > 1 ? hops_again : most_hops_) ||
           (times == 0 && find(near_to(next, all, HXL3_few), few_hops));
  }
  // All that hang together between those that stay, from where they were drawn; or else with all that have
  // come to these.
  bool find_beside_staying(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all) {
    return !may_stay_.empty() &&
           (find_between(next, all, [this](const HXL3_g_node* body) { return stays(body); }) ||
            find_between(next, all, [this](const HXL3_g_node* body) { return standing_.contains(body); }));
  }
  bool find_between(const HXL3_linked_bodies& next, HXL3_linked_bodies all, const auto& stays) {
    std::erase_if(all.bodies, stays);
    const HXL3_linked_bodies between = near_to(next, all, HXL3_few);
    if (between.bodies.size() == 1) return false;
    HXL3_trial together(between);
    together.before.places.undo_step();
    for (const HXL3_d_node* d : between.constraints) sides_.restore_of(d);
    return together.keep(find(between, most_hops_));
  }
  static HXL3_linked_bodies near_to(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all,
                                    std::size_t most) {
    HXL3_linked_bodies near{.bodies = next.bodies, .radii = all.radii};
    std::unordered_set<const HXL3_d_node*> seen;
    for (std::size_t i = 0; i < near.bodies.size(); ++i)
      for (HXL3_d_node* d : all.constraints) {
        const HXL3_bodies_there joined = HXL3_free_bodies_at(*d);
        if (std::ranges::count(joined, near.bodies[i]) == 0 || !seen.insert(d).second) continue;
        near.constraints.push_back(d);
        for (HXL3_g_node* body : joined)
          if (near.bodies.size() < most && std::ranges::count(near.bodies, body) == 0 &&
              std::ranges::count(all.bodies, body) > 0)
            near.bodies.push_back(body);
      }
    return near;
  }
  // Alone it then only has a place where the others happen to stand right for it: mostly these have to move.
  static bool is_held_too_often(const HXL3_linked_bodies& next) {
    int taken = 0;
    for (const HXL3_d_node* d : next.constraints) taken += d->dof();
    return taken > next.bodies.front()->free_dof();
  }
  // With all its ties, or if some may be left out with all but one, or as many as hold beside the others.
  bool place_beside(HXL3_linked_bodies& some, const HXL3_linked_bodies& next, bool may_leave_out) {
    HXL3_linked_bodies all = some;
    add(next, all);
    const std::size_t hops_alone = is_held_too_often(next) ? few_hops : most_hops_;
    if (next.hold() || find(next, hops_alone) || find_together(next, all)) {
      some = std::move(all);
      return true;
    }
    earlier_.insert(earlier_.end(), 2, next.bodies.front());
    if (!may_leave_out) return false;
    for (HXL3_d_node* left_out : next.constraints) {
      if (all.bodies.size() > HXL3_few_bodies) break;
      HXL3_linked_bodies most = all;
      std::erase(most.constraints, left_out);
      if (!find(most, few_hops)) continue;
      some = std::move(most);
      return true;
    }
    add(place_with_most_ties(next), some);
    return true;
  }
  // It keeps one after the other if it can, whichever comes first. More than the best has could only hold
  // without all that have been first.
  HXL3_linked_bodies place_with_most_ties(const HXL3_linked_bodies& next) {
    const std::vector<HXL3_d_node*>& ties = next.constraints;
    HXL3_linked_bodies best{.bodies = next.bodies, .radii = next.radii};
    for (std::size_t first = 0; first + best.constraints.size() < ties.size(); ++first) {
      HXL3_trial trial(next);
      HXL3_linked_bodies now{.bodies = next.bodies, .radii = next.radii};
      for (std::size_t i = 0; i < ties.size(); ++i) {
        now.constraints.push_back(ties[(first + i) % ties.size()]);
        if (!now.hold() && !find(now, few_hops)) now.constraints.pop_back();
      }
      if (trial.keep(now.constraints.size() > best.constraints.size())) best = std::move(now);
    }
    return best;
  }
  bool find(const HXL3_linked_bodies& some, std::size_t hops) {
    joint_search search(some, from::here, HXL3_look::first, may_turn_over_);
    search.random_ = random_;
    search.most_hops_ = hops;
    const bool is_found = some.bodies.size() == 1 ? search.find_near() : search.find_any();
    random_ = search.random_;
    return is_found;
  }
  const std::function<bool()> is_in_vain_, is_one_wrong_;
  const bool is_far_, may_turn_over_;
  bool is_any_enough_ = false;
  std::vector<HXL3_g_node*> earlier_;         // each time counts as a tie
  bodies_left standing_;                      // right as they were drawn
  bodies_left may_stay_;                      // there, since nobody needed them elsewhere
  static constexpr std::size_t few_hops = 1;  // where they may be in vain
  std::size_t most_hops_ = 10;
};

}  // namespace

bool HXL3_do_most_of_many_fit(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() > HXL3_few_bodies && have_sides(linked) && do_most_fit(linked);
}

bool HXL3_search_joint_place(const HXL3_linked_bodies& linked, const std::function<bool()>& is_in_vain,
                             const std::function<bool()>& is_one_wrong) {
  const HXL3_timer timer("HXL3_search_joint_place");
  return joint_search(linked, joint_search::from::start, HXL3_look::all, true, is_in_vain, is_one_wrong)
      .find_near();
}

void HXL3_share_movement(const HXL3_linked_bodies& linked) {
  joint_search(linked, joint_search::from::start, HXL3_look::here, false).share();
}

bool HXL3_place_one_by_one(const HXL3_linked_bodies& linked) {
  return joint_search(linked, joint_search::from::start, HXL3_look::first, true).place_one_by_one();
}

bool HXL3_have_joint_place(const HXL3_linked_bodies& linked) {
  return joint_search(linked, joint_search::from::here, HXL3_look::here, false).has_place();
}

bool HXL3_find_joint_place(const HXL3_linked_bodies& linked, HXL3_look descents,
                           std::span<HXL3_v_node* const> others) {
  return joint_search(linked, joint_search::from::here, descents, false).find_near(others);
}
