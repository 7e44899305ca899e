#include "place/joint_search.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numbers>
#include <optional>
#include <span>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "closed_forms/closed_form.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/linked_nodes.h"
#include "linked/stated_constraints.h"
#include "linked/trial.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/minimisation.h"
#include "numeric/row_assembly.h"
#include "place/common_contact.h"
#include "place/least_motion.h"
#include "place/lined_up_places.h"
#include "place/mirror_images.h"
#include "place/place_body.h"
#include "place/shift_across.h"
#include "place/standing_bodies.h"
#include "place/turned_over.h"
#include "preproc/certain_ties.h"
#include "preproc/same_bodies.h"

namespace {

constexpr std::size_t few_bodies = 8;  // each of them can be asked by itself

// A distance that can be kept on either side, or a mirror image that may look either way.
bool has_sides(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_SYMMETRIC)) return d.g_node_1()->geometry->has_direction();
  return d.is_dimension(HXL3_TANGENT) || (d.is_dimension(HXL3_DISTANCE) && !HXL3_is_about_points(d));
}

// Axes are at a distance where they lie side by side, but also where they cross; and a circle from a plane
// where it lies flat, but also where it stands upright, and from an axis beside its own, but also across.
bool may_lie_flat(const HXL3_d_node& d) {
  using enum HXL3_g_node_type;
  constexpr std::uint32_t beside_circle = HXL3_axial_kinds | HXL3_kind_bit(plane);
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!d.is_dimension(HXL3_TANGENT) && !d.is_dimension(HXL3_DISTANCE)) return false;
  return (end1.has_type(HXL3_axial_kinds) && end2.has_type(HXL3_axial_kinds)) ||
         (end1.type == circle && end2.has_type(beside_circle)) ||
         (end1.has_type(beside_circle) && end2.type == circle);
}

bool has_turned_over(const HXL3_d_node& d) {
  const double drawn = HXL3_drawn_way(d);
  return drawn != 0.0 &&
         drawn * HXL3_direction_cosine(*d.g_node_1()->geometry, *d.g_node_2()->geometry) <= 0.0;
}

// How long it takes, against that of two points. Where it ends on curves and surfaces, it looks for the
// nearest places of all.
std::size_t cost_of(const HXL3_d_node& d) {
  constexpr int for_parameters = 100;
  const int count = d.g_node_1()->geometry->n_parameters() + d.g_node_2()->geometry->n_parameters();
  return 1 + for_parameters * count * count;
}

bool have_sides(const HXL3_linked_bodies& linked) {
  return !std::ranges::all_of(linked.constraints, [](HXL3_d_node* d) { return HXL3_is_about_points(*d); });
}

bool is_new(const HXL3_g_node* body) { return body->status.is_new(); }

// All but half of a few, or a quarter of many: so much is seldom wrong.
bool do_most_fit(const HXL3_linked_bodies& linked) {
  const HXL3_as_drawn view;
  const auto unmet = std::ranges::count_if(linked.constraints, std::not_fn(&HXL3_d_node::is_met_as_given));
  return (linked.bodies.size() > few_bodies ? 4 : 2) * unmet <= std::ssize(linked.constraints);
}

}  // namespace

bool HXL3_was_much_drawn_off(const HXL3_linked_bodies& linked) {
  constexpr std::size_t few = 3;
  return linked.bodies.size() > few && linked.numbers.empty() && have_sides(linked) && !do_most_fit(linked);
}

namespace {

class joint_search {
 public:
  enum class from { start, here };

  joint_search(const HXL3_linked_bodies& linked, from where, HXL3_look descents, bool may_turn_over,
               const std::function<bool()>& is_in_vain = {}, const std::function<bool()>& is_one_wrong = {})
      : linked_(linked),
        is_in_vain_(is_in_vain),
        is_one_wrong_(is_one_wrong),
        size_(linked.size()),
        reach_(where == from::here ? std::max(size_, linked.longest_asked()) : size_),
        is_from_here_(where == from::here),
        is_far_(where == from::start && HXL3_was_much_drawn_off(linked)),
        may_turn_over_(may_turn_over),
        descents_(descents),
        places_(linked),
        sides_(linked.constraints) {
    for (HXL3_g_node* body : linked.bodies)
      if (HXL3_set_g_node* set = body->as_set_g_node()) held_members_.state_held_members(*set);
  }

  bool has_place() { return find_place(); }  // stays there
  bool find_any() {
    if (find_place()) return true;
    go_to_start();
    places_.put_back();
    return false;
  }
  bool find_near(std::span<HXL3_v_node* const> others = {}) {
    if (!find_any()) return false;
    come_near(others);
    HXL3_meet_in_one_place(linked_.bodies, linked_.constraints);
    return true;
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
    const bool are_few = linked_.bodies.size() <= few_bodies;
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
  using iteration = std::function<HXL3_iteration_end(HXL3_equation_system&, HXL3_normal_equations&)>;
  using bodies_left = std::unordered_set<const HXL3_g_node*>;

  // By shifts alone, if these are enough.
  static HXL3_iteration_end evenly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
    std::vector<char> kept(system.column_count());
    std::ranges::transform(system.column_kinds(), kept.begin(), [](HXL3_column_kind kind) {
      return kind == HXL3_column_kind::turn || kind == HXL3_column_kind::size;
    });
    return HXL3_meet(system, normal, kept) ? HXL3_iteration_end::solved : HXL3_descend(system, normal);
  }
  static HXL3_iteration_end briefly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
    return HXL3_descend(system, normal, HXL3_briefly);
  }
  static HXL3_iteration_end hastily(HXL3_equation_system& system, HXL3_normal_equations& normal) {
    return HXL3_descend(system, normal, HXL3_hastily);
  }
  static HXL3_iteration_end thoroughly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
    return HXL3_descend(system, normal);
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
    return hop(std::clamp(enough / cost, least, useful_hops())) || go_through_mirror_places();
  }
  std::ptrdiff_t count_unmet() const {
    return std::ranges::count_if(linked_.constraints, std::not_fn(HXL3_does_hold));
  }
  // Where most of a few held as they were drawn, another place for all is sooner found or nowhere.
  std::size_t useful_hops() const {
    constexpr std::size_t some = 10, for_few = 40, most = 100;
    if (linked_.bodies.size() > few_bodies) return some;
    return do_most_fit(linked_) ? for_few : most;
  }
  // Where some stand right as they were drawn, those that don't belong beside them. A search of its own: in
  // vain, it leaves nothing behind.
  bool find_beside_standing() const {
    if (linked_.bodies.size() <= few_bodies) return false;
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
    return may_stay_.contains(body) && body->geometry->step_motion().is_identity();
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
      if (linked_.bodies.size() <= few_bodies || is_in_vain) return false;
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
      const bool may_stay = !own.empty() && stays(body) && std::ranges::all_of(own, HXL3_does_hold);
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
    if (all.bodies.size() <= few_bodies) return find(all, most_hops_);
    constexpr std::size_t hops_again = 2;
    const std::ptrdiff_t times = times_without_place(*next.bodies.front());
    return find(near_to(next, all, few_bodies), times > 1 ? hops_again : most_hops_) ||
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
  // With all its ties, or if some may be left out with all but one, or as many as hold beside the others.
  bool place_beside(HXL3_linked_bodies& some, const HXL3_linked_bodies& next, bool may_leave_out) {
    HXL3_linked_bodies all = some;
    add(next, all);
    if (next.hold() || find(next, most_hops_) || find_together(next, all)) {
      some = std::move(all);
      return true;
    }
    earlier_.insert(earlier_.end(), 2, next.bodies.front());
    if (!may_leave_out) return false;
    for (HXL3_d_node* left_out : next.constraints) {
      if (all.bodies.size() > few_bodies) break;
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
  void come_near(std::span<HXL3_v_node* const> others = {}) {
    keep_upright();
    if (!std::ranges::all_of(others, HXL3_does_hold)) return;
    look_back();
    look_for_nearer();
    come_back();
    look_across();
  }
  // What is loose may turn over for a value, but mostly there is another place where it needn't.
  void keep_upright() {
    if (!HXL3_have_turned_over_for_value(linked_.constraints, false)) return;
    HXL3_trial upright(linked_);
    may_loose_turn_ = false;
    may_loose_turn_ = !upright.keep(descend_as_drawn() || hop(HXL3_few));
  }
  // A single body often has several places, and the first that is found needn't be the nearest.
  void look_for_nearer() {
    constexpr std::size_t hops = 5;
    if (!may_be_nearer()) return;
    for (int i = 0; i < 2; ++i) try_another([this] { return descend_as_drawn() || hop(hops); });
  }
  // That is mostly close to where it was drawn, but on the other side of one of those that hold it.
  void look_across() {
    if (!may_be_nearer()) return;
    for (const HXL3_d_node* d : find_sided()) try_another([this, d] { return descend_from_across(*d); });
  }
  bool may_be_nearer() const {
    return linked_.bodies.size() == 1 && has_hopped_ && descents_ == HXL3_look::all;
  }
  void try_another(const auto& find) {
    const double gone = way_gone();
    HXL3_trial other(linked_);
    other.keep(find() && way_gone() < gone && !HXL3_have_turned_over_for_value(linked_.constraints, false));
  }
  bool descend_from_across(const HXL3_d_node& d) {
    HXL3_g_node& body = *linked_.bodies.front();
    go_to_start();
    lay_leaning_flat();
    body.geometry->apply_current(HXL3_transform_3d::translation_by(way_across(d, body)));
    let_members_follow();
    read_sides();
    const bool is_found = get_there();
    flat_.clear();
    return is_found;
  }
  void look_back() {
    for (HXL3_g_node* body : linked_.bodies) HXL3_look_back(*body, linked_.constraints);
  }
  // Mostly only a side was missing, and from the start there is a nearer place on that. What has hopped may
  // touch others on more other sides than it has to: these contacts return one by one.
  void come_back() {
    constexpr std::size_t many = 40;
    switch (find_common()) {
      case common::place: break;
      case common::motion: let_one_stay(); break;
      case common::none:
        come_back_together();
        let_stay();
        look_back();
    }
    if (!has_hopped_ || linked_.constraints.size() > many) return;
    for (const HXL3_d_node* d : sides_.find_changed())
      if (d->is_dimension(HXL3_TANGENT))
        come_nearer([this, d] {
          go_back();
          sides_.restore_of(d);
        });
  }
  // On these sides. What holds them may leave them none but their places, or one motion as a whole.
  enum class common { place, motion, none };
  common find_common() const {
    if (are_many() || !linked_.numbers.empty()) return common::none;
    const HXL3_same_bodies same(linked_.constraints, size_);
    const HXL3_g_node* const leader = same.leader_of(linked_.bodies.front());
    if (!std::ranges::all_of(linked_.bodies,
                             [&](HXL3_g_node* body) { return same.leader_of(body) == leader; }))
      return common::none;
    if (!leader) return common::place;
    if (std::ranges::any_of(linked_.bodies, HXL3_has_fixed_member)) return common::none;
    const auto is_own = [this](HXL3_g_node* end) {
      return !end || std::ranges::count(linked_.bodies, HXL3_free_body_of(*end)) > 0;
    };
    const bool are_free = std::ranges::all_of(linked_.constraints, [&is_own](const HXL3_d_node* d) {
      return std::ranges::all_of(HXL3_ends_of(*d), is_own);
    });
    return are_free ? common::motion : common::none;
  }
  // The one for which the others go least.
  void let_one_stay() {
    const auto way_beside = [this](const HXL3_g_node* standing) {
      const HXL3_transform_3d back = standing->geometry->step_motion().inverse();
      double way = 0.0;
      for (HXL3_g_node* body : linked_.bodies)
        way += HXL3_way_by(back * body->geometry->step_motion(), *body, size_);
      return way;
    };
    const HXL3_g_node* const standing = *std::ranges::min_element(linked_.bodies, {}, way_beside);
    if (way_beside(standing) >= (1.0 - HXL3_hardly_any) * way_gone()) return;
    const HXL3_transform_3d back = standing->geometry->step_motion().inverse();
    for (HXL3_g_node* body : linked_.bodies) body->geometry->apply_current(back);
    let_members_follow();
  }
  // With many this takes long: not where nobody would see it, nor by the same way again. Who had to hop got
  // stuck on that, and only other sides would change it.
  void come_back_together() {
    if (are_many() && linked_.greatest_motion(size_) < HXL3_noticeable * size_) return;
    const bool is_same_way = are_many() && (has_come_straight_ || (has_hopped_ && !has_choices_));
    if (!is_same_way && come_nearer([this] { go_back(); })) return;
    if (!is_same_way || has_choices_) come_nearer([this] { linked_.slide_back(); });
  }
  // Where one can go alone, the others stay; of several it is the youngest. Who can stay, stays, and who
  // can't may still belong close to there: the others find together from where they are.
  void let_stay() {
    if (linked_.bodies.size() > few_bodies) return;
    std::vector<HXL3_g_node*> youngest_first = linked_.bodies;
    std::ranges::sort(youngest_first, std::greater(), &HXL3_g_node::number);
    for (HXL3_g_node* body : youngest_first) {
      std::ranges::copy_if(linked_.bodies, std::back_inserter(held_),
                           [body](const HXL3_g_node* other) { return other != body; });
      come_nearer([this] { let_held_return(); }, briefly);
      held_.clear();
    }
    for (HXL3_g_node* body : linked_.bodies) {
      held_.push_back(body);
      if (come_nearer([this] { let_held_return(); }, briefly)) continue;
      const auto return_free = [this] {
        let_held_return();
        held_.pop_back();
      };
      has_hopped_ ? void(come_nearer(return_free, briefly)) : held_.pop_back();
    }
    held_.clear();
  }
  void let_held_return() {
    HXL3_linked_bodies others{.constraints = linked_.constraints, .numbers = linked_.numbers};
    std::ranges::copy_if(linked_.bodies, std::back_inserter(others.bodies),
                         [this](HXL3_g_node* body) { return std::ranges::count(held_, body) == 0; });
    const HXL3_kept_places reached(others);
    go_back();
    reached.put_back();
    let_members_follow();
    read_sides();
  }
  bool come_nearer(auto go, const iteration& iterate = HXL3_move_least) {
    const double gone = way_gone();
    HXL3_trial nearer(linked_);
    go();
    return nearer.keep(descend(true, are_many() ? iteration(briefly) : iterate) &&
                       way_gone() < (1.0 - HXL3_hardly_any) * gone);
  }
  bool are_many() const { return linked_.bodies.size() > HXL3_many; }
  // Of all together: where one can go alone, the others stay.
  double way_gone() const {
    double way = 0.0;
    for (HXL3_g_node* body : linked_.bodies) way += HXL3_way_by(body->geometry->step_motion(), *body, size_);
    return way;
  }
  bool descend_in_line() {
    const bool is_start = std::ranges::all_of(
        linked_.bodies, [](HXL3_g_node* body) { return body->geometry->step_motion().is_identity(); });
    let_members_follow();
    read_sides();
    const bool is_found = descend(true);
    has_come_straight_ = is_found && is_start;
    return is_found;
  }
  // What holds by a hair only comes close in short steps. Where a valley folds back, what is missing grows as
  // the square of the way aside.
  bool is_nearly_there() const { return std::sqrt(misfit_) < HXL3_noticeable * HXL3_noticeable * size_; }
  bool get_there() { return descend(true) || (is_nearly_there() && descend(true, thoroughly)); }
  // Where all but hold and no step leads on, they have come to where a valley folds back. A little aside of
  // the start, the way down mostly passes that.
  bool descend_from_aside() {
    constexpr int often = 8;
    for (int i = 1; i <= often; ++i) {
      go_to_start();
      for (HXL3_g_node* body : linked_.bodies)
        body->geometry->apply_current(
            HXL3_transform_3d::translation_by(i * HXL3_noticeable * size_ * any_way()));
      let_members_follow();
      if (descend(true)) return true;
    }
    return false;
  }
  // Where it gets stuck, it goes on without the distances that may be on the wrong side. Then these are read
  // off anew.
  bool descend_as_drawn() {
    go_to_start();
    has_come_straight_ = get_there();
    const bool is_close = !has_come_straight_ && is_nearly_there() && !are_many();
    // Aside, axes that lean only a little may find a place far off, where they cross.
    if (is_close) has_come_straight_ = descend_with_leaning_flat() || descend_from_aside();
    if (has_come_straight_) return true;
    if (!has_choices_) return false;
    descend(false);
    read_sides();
    return get_there() || (!is_close && descend_with_leaning_flat());
  }

  // Where many get stuck on their way, a few of them were mostly drawn behind what they are held from, and
  // pull at all others. So all that has no side comes to hold first. Then the others join in, and each takes
  // the side on which it can hold beside those before it. What finds none comes again: then these may also
  // change theirs.
  bool take_sides_one_by_one() {
    std::vector<HXL3_d_node*> left = find_sided();
    if (linked_.bodies.size() <= few_bodies || left.empty()) return false;
    go_to_start();
    lay_leaning_flat();
    open_.insert(left.begin(), left.end());
    bool is_first = true, leads_on = get_there();
    while (leads_on && !left.empty()) {
      const std::vector<HXL3_d_node*> next = std::exchange(left, {});
      join(next, left, !is_first);
      leads_on = std::exchange(is_first, false) || left.size() < next.size();
    }
    open_.clear();
    flat_.clear();
    return leads_on;
  }
  // All at once, or else one half after the other.
  void join(std::span<HXL3_d_node* const> next, std::vector<HXL3_d_node*>& left, bool may_others_cross) {
    for (HXL3_d_node* d : next) open_.erase(d);
    const bool is_single = next.size() == 1;
    if (hold_on_present_sides(next) || (is_single && find_other_side(*next.front())) ||
        (is_single && may_others_cross && find_other_side_of_pulling()))
      return;
    open_.insert(next.begin(), next.end());
    if (is_single) return left.push_back(next.front());
    join(next.first(next.size() / 2), left, may_others_cross);
    join(next.subspan(next.size() / 2), left, may_others_cross);
  }
  bool hold_on_present_sides(std::span<HXL3_d_node* const> next) {
    HXL3_trial together(linked_);
    for (HXL3_d_node* d : next) HXL3_read_sides(*d);
    return together.keep(get_there());
  }
  bool find_other_side_of_pulling() {
    HXL3_trial others(linked_);
    descend(true);
    return others.keep(std::ranges::any_of(
        find_pulling(), [this](HXL3_d_node* d) { return !open_.contains(d) && find_other_side(*d); }));
  }
  // Across, or with its axes side by side where they crossed, and the other way round.
  bool find_other_side(HXL3_d_node& d) {
    const auto lay_or_lift = [&] {
      if (!flat_.insert(&d).second) flat_.erase(&d);
    };
    const auto find = [&](bool is_across) {
      HXL3_trial other(linked_);
      return other.keep((!is_across || change_side(d)) && get_there());
    };
    if (find(true)) return true;
    if (!may_lie_flat(d)) return false;
    lay_or_lift();
    if (find(false) || find(true)) return true;
    lay_or_lift();
    return false;
  }
  std::vector<HXL3_d_node*> find_sided() const {
    std::vector<HXL3_d_node*> found;
    std::ranges::copy_if(linked_.constraints, std::back_inserter(found),
                         [](const HXL3_d_node* d) { return has_sides(*d); });
    return found;
  }
  // Those with sides that pull most where the last descent got stuck.
  std::vector<HXL3_d_node*> find_pulling() {
    constexpr std::size_t most = 8;
    std::vector<HXL3_d_node*> found = find_sided();
    std::ranges::sort(found, std::greater(), [this](HXL3_d_node* d) { return errors_[d]; });
    found.resize(std::min(found.size(), most));
    return found;
  }
  // Nobody is moved for it: the others lead there. False where it has no other side, or somebody has asked
  // for this one.
  bool change_side(HXL3_d_node& d) const {
    const HXL3_kept_places here(linked_);
    HXL3_kept_sides side;
    side.keep(d);
    HXL3_g_node& body = *HXL3_free_bodies_at(d).front();
    body.geometry->apply_current(HXL3_transform_3d::translation_by(way_across(d, body)));
    HXL3_let_members_follow(linked_.bodies);
    HXL3_read_sides(d);
    here.put_back();
    return !side.find_changed().empty();
  }

  // --- From where one of them is somewhere else ---

  // What is known may hold one of them alone, and leave it a few places, of which a throw hits only some.
  bool go_through_mirror_places() {
    if (linked_.bodies.size() < 2 || linked_.bodies.size() > few_bodies) return false;
    return std::ranges::any_of(linked_.bodies,
                               [this](HXL3_g_node* body) { return find_from_mirror_place_of(*body); });
  }
  // Who can follows it there, and all find together from there. What may also grow has no such places.
  bool find_from_mirror_place_of(HXL3_g_node& body) {
    std::vector<HXL3_d_node*> known = constraints_on(body);
    std::erase_if(known, [](HXL3_d_node* d) { return HXL3_free_bodies_at(*d).size() > 1; });
    if (known.empty() || body.as_set_g_node() || HXL3_may_have_any_radius(body)) return false;
    go_to_start();
    if (HXL3_place_body(body, known) != HXL3_placed::there) return false;
    const HXL3_geometry_change here = body.geometry->current_change();
    return std::ranges::any_of(HXL3_find_mirror_images(body, known), [&](const HXL3_transform_3d& motion) {
      go_to_start();
      body.geometry->set_change(here);
      body.geometry->apply_current(motion);
      for (HXL3_g_node* other : linked_.bodies)
        if (other != &body) HXL3_place_in_closed_form(*other, constraints_on(*other), false);
      let_members_follow();
      read_sides();
      return descend(true, hastily);
    });
  }

  // Where all get stuck, one of those that are pulled at mostly lies on a wrong side or looks the wrong way.
  // It goes somewhere else, and all find together from there. What has led closer is kept (the basin hopping
  // of Wales and Doye 1997).
  bool hop(std::size_t most) {
    constexpr double far = 10.0;  // what is off by an angle seems to hold ever better, the farther off it is
    // Who comes back to the same valley so often has seen them all. A hasty descent ends somewhere in it, and
    // only what is closer than all before is followed to its end.
    constexpr double same = 0.1;
    constexpr int often = 10;
    int times_back = 0;
    double least = misfit_;
    HXL3_kept_places closest(linked_);
    std::vector<HXL3_g_node*> pulled = find_pulled();
    has_hopped_ = true;
    for (std::size_t i = 1; i <= most && !pulled.empty(); ++i) {
      // Other places may lie behind the start, or where two are somewhere else.
      const bool is_from_start = i % 8 >= 5;
      is_from_start ? go_to_start() : closest.put_back();
      HXL3_g_node& body = *any_of(pulled);
      i % 2 == 0 ? throw_somewhere(body) : turn_over(body);
      if (is_from_start) throw_somewhere(*any_of(pulled));
      let_members_follow();
      lay_some_flat();
      if (i % 2 == 1) descend_without(any_of(constraints_on(body)));
      read_sides();
      if (descend(true, hastily)) return true;
      if (std::abs(misfit_ - least) < same * least && ++times_back == often) break;
      if (misfit_ >= least || linked_.greatest_motion(size_) > far * size_) continue;
      least = misfit_;
      if (descend(true, thoroughly)) return true;
      times_back = 0;
      closest = HXL3_kept_places(linked_);
      pulled = find_pulled();
    }
    flat_.clear();
    return false;
  }
  // One of them may forbid the way, and not the place.
  void descend_without(const HXL3_d_node* left_out) {
    read_sides();
    left_out_ = left_out;
    descend(true, hastily);
    left_out_ = nullptr;
  }
  // Where the last descent got stuck. The more constraints pull at one, the more often it is there.
  std::vector<HXL3_g_node*> find_pulled() {
    const double clearly = linked_.bodies.size() > HXL3_few ? HXL3_clearly_less : 1e-3;
    double greatest = 0.0;
    for (const auto& [v, error] : errors_) greatest = std::max(greatest, error);
    std::vector<HXL3_g_node*> found;
    for (HXL3_d_node* d : linked_.constraints)
      if (errors_[d] >= clearly * greatest)
        for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
          if (std::ranges::count(linked_.bodies, body) > 0) found.push_back(body);
    return found;
  }
  void throw_somewhere(HXL3_g_node& body) {
    constexpr double beside = 0.3;
    const double angle = std::numbers::pi * any();
    const HXL3_dir_3d axis = unit(any_way());
    if (body.type != HXL3_g_node_type::point && body.type != HXL3_g_node_type::sphere)
      turn(body, axis, angle);
    body.geometry->apply_current(HXL3_transform_3d::translation_by(beside * size_ * any_way()));
    go_across(body);
  }
  // A point that three others hold has a second place, behind these.
  std::optional<HXL3_vec_3d> way_behind_neighbours(const HXL3_g_node& body) const {
    if (body.type != HXL3_g_node_type::point) return {};
    std::vector<HXL3_vec_3d> others;
    HXL3_vec_3d sum;
    for (const HXL3_d_node* d : constraints_on(body)) {
      const HXL3_geometry& other = *ends_from(*d, body).second;
      if (!d->is_dimension(HXL3_DISTANCE) || !HXL3_is_about_points(*d)) return {};
      others.push_back(other.position());
      sum += other.position();
    }
    if (others.size() < 3) return {};
    const HXL3_vec_3d middle = 1.0 / static_cast<double>(others.size()) * sum;
    HXL3_vec_3d normal;  // of the polygon
    for (const HXL3_vec_3d& a : others)
      for (const HXL3_vec_3d& b : others) {
        const HXL3_vec_3d across = cross(a - middle, b - middle);
        normal += dot(across, normal) < 0.0 ? -1.0 * across : across;
      }
    HXL3_dir_3d along;
    if (normalise(normal, along) == 0.0) return {};
    return 2.0 * dot(middle - body.geometry->position(), along) * along;
  }
  // One of the directions that it shares with others looks the other way then, or goes to the other side of
  // that to which it is at an angle.
  void turn_over(HXL3_g_node& body) {
    if (const std::optional<HXL3_vec_3d> way = way_behind_neighbours(body))
      return body.geometry->apply_current(HXL3_transform_3d::translation_by(*way));
    const auto [own, other] = ends_from(*any_of(constraints_on(body)), body);
    if (own->has_direction()) {
      const bool is_across = other->has_direction() && !HXL3_directions_parallel(*own, *other) && any() > 0.0;
      turn(body, is_across ? other->direction() : unit(cross(own->direction(), any_way())), std::numbers::pi);
    }
    go_across(body);
  }
  // Of what it is held from, or not.
  void go_across(HXL3_g_node& body) {
    for (const HXL3_d_node* d : constraints_on(body))
      if (any() > 0.0) body.geometry->apply_current(HXL3_transform_3d::translation_by(way_across(*d, body)));
  }
  // Axes that were drawn nearly side by side cross far away, so they pull the wrong way.
  bool descend_with_leaning_flat() {
    const HXL3_kept_places reached(linked_);
    go_to_start();
    lay_leaning_flat();
    if (flat_.empty()) return reached.put_back(), false;
    const bool is_found = get_there();
    flat_.clear();
    return is_found;
  }
  void lay_leaning_flat() {
    for (HXL3_d_node* d : linked_.constraints) {
      const HXL3_geometry &g1 = *d->g_node_1()->geometry, &g2 = *d->g_node_2()->geometry;
      if (may_lie_flat(*d) && length(cross(g1.direction(), g2.direction())) < HXL3_leaning_a_little)
        flat_.insert(d);
    }
  }
  void lay_some_flat() {
    flat_.clear();
    for (HXL3_d_node* d : linked_.constraints)
      if (may_lie_flat(*d) && any() > 0.0) flat_.insert(d);
  }
  static void turn(HXL3_g_node& body, const HXL3_dir_3d& axis, double angle) {
    body.geometry->apply_current(
        HXL3_transform_3d::rotation_about(body.centroid(), axis, std::sin(angle), std::cos(angle)));
  }
  std::vector<HXL3_d_node*> constraints_on(const HXL3_g_node& body) const {
    std::vector<HXL3_d_node*> found;
    std::ranges::copy_if(linked_.constraints, std::back_inserter(found), [&body](HXL3_d_node* d) {
      return std::ranges::count(HXL3_free_bodies_at(*d), &body) > 0;
    });
    return found;
  }
  double any() { return 2.0 * random_.uniform() - 1.0; }
  HXL3_vec_3d any_way() { return HXL3_vec_3d{any(), any(), any()}; }
  template <typename T>
  const T& any_of(const std::vector<T>& some) {
    return some[static_cast<std::size_t>(random_.uniform() * static_cast<double>(some.size()))];
  }

  // That of the body first.
  static std::pair<const HXL3_geometry*, const HXL3_geometry*> ends_from(const HXL3_d_node& d,
                                                                         const HXL3_g_node& body) {
    const HXL3_geometry *end1 = d.g_node_1()->geometry.get(), *end2 = d.g_node_2()->geometry.get();
    return HXL3_free_body_of(*d.g_node_1()) == &body ? std::pair(end1, end2) : std::pair(end2, end1);
  }
  // To the other side of what it is held from: of a plane to its back, and out of what is round or into it.
  static HXL3_vec_3d way_across(const HXL3_d_node& d, HXL3_g_node& body) {
    const auto [own, other] = ends_from(d, body);
    const HXL3_vec_3d way = own->is_plane()
                                ? other->position() - own->closest_point_to(other->position(), true)
                                : other->closest_point_to(own->position(), true) - own->position();
    const double around = own->radius_or_none() + other->radius_or_none(), apart = length(way);
    if (own->is_plane() || other->is_plane() || around == 0.0) return 2.0 * way;
    return apart < around ? -2.0 * around * unit_or(way, HXL3_dir_3d::x_axis()) : way;
  }

  // --- Where everything starts ---

  void go_to_start() {
    sides_.restore();
    go_back();
  }
  void go_back() {  // with the sides that were chosen
    if (is_from_here_)
      places_.put_back();
    else
      places_.undo_step();
    for (HXL3_g_node* body : linked_.bodies)
      if (!is_from_here_ && body->move_record) body->apply_move_record();
    let_members_follow();
  }
  void let_members_follow() { HXL3_let_members_follow(linked_.bodies); }
  void read_sides() {
    for (HXL3_d_node* d : linked_.constraints) HXL3_read_sides(*d);
  }

  bool descend(bool with_sides, const iteration& iterate = briefly) {
    HXL3_stated_constraints stated;
    for (HXL3_d_node* d : linked_.constraints) {
      if (d == left_out_) continue;
      const HXL3_alignment sense = HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL);
      if (!has_sides(*d) || (with_sides && !open_.contains(d)))
        stated.state(*d, sense, flat_.contains(d));
      else
        stated.state_directions(*d, sense, flat_.contains(d));
    }
    if (!linked_.radii)
      for (HXL3_g_node* body : linked_.bodies) stated.state_radii(*body);
    for (HXL3_r_node* r : linked_.radii.value_or(std::vector<HXL3_r_node*>()))
      if (std::ranges::count(linked_.bodies, HXL3_free_body_of(r->g_node())) > 0) stated.state_as_it_is(*r);
    for (HXL3_e_node* e : linked_.equations) stated.state_as_it_is(*e);
    HXL3_iteration_end end;
    {
      HXL3_equation_system system(reach_);
      for (HXL3_g_node* body : linked_.bodies)
        if (std::ranges::count(held_, body) == 0) system.add_unknown(*body);
      for (HXL3_variable_g_node* variable : linked_.numbers) system.add_unknown(*variable);
      HXL3_add_rows(system, stated.nodes());
      HXL3_add_rows(system, held_members_.nodes());
      HXL3_normal_equations normal(system);
      end = iterate(system, normal);
      if (end == HXL3_iteration_end::solved && !HXL3_keep_radii(system, normal))
        end = HXL3_iteration_end::stuck;
      errors_.clear();
      misfit_ = 0.0;
      for (const HXL3_equation_system::equation& equation : system.equations()) {
        misfit_ += equation.residual * equation.residual;
        HXL3_v_node& statement = equation.row->constraint();
        if (std::ranges::count(held_members_.nodes(), &statement) > 0) continue;
        double& error = errors_[stated.original(statement)];
        error = std::max(error, std::abs(equation.residual));
      }
      if (end != HXL3_iteration_end::undefined) system.commit();
    }
    let_members_follow();
    if (!open_.empty()) return end == HXL3_iteration_end::solved;
    return with_sides && end == HXL3_iteration_end::solved && linked_.hold() &&
           std::ranges::none_of(linked_.constraints, [this](HXL3_d_node* d) { return turns_over(*d); }) &&
           !HXL3_have_turned_over_for_value(linked_.constraints, may_loose_turn_);
  }
  // Parts that come in for the first time may have been drawn anyhow.
  bool turns_over(HXL3_d_node& d) const {
    return has_turned_over(d) && (!may_turn_over_ || std::ranges::none_of(HXL3_free_bodies_at(d), is_new));
  }

  const HXL3_linked_bodies& linked_;
  const std::function<bool()> is_in_vain_, is_one_wrong_;
  const double size_;
  const double reach_;  // by which turns are compared with shifts: what has to go far shouldn't turn for it
  const bool is_from_here_, is_far_, may_turn_over_;
  const HXL3_look descents_;
  const HXL3_kept_places places_;
  HXL3_kept_sides sides_;
  const bool has_choices_ = have_sides(linked_);
  std::unordered_set<HXL3_d_node*> open_;                  // their sides, while others take theirs
  std::unordered_set<HXL3_d_node*> flat_;                  // said to be so
  HXL3_stated_constraints held_members_;                   // of free sets, which can only turn about them
  std::unordered_map<const HXL3_v_node*, double> errors_;  // where the last descent has ended
  double misfit_ = 0.0;
  bool has_come_straight_ = false, has_hopped_ = false, may_loose_turn_ = true;
  const HXL3_d_node* left_out_ = nullptr;     // of a descent
  std::vector<HXL3_g_node*> held_;            // while others move
  std::vector<HXL3_g_node*> earlier_;         // each time counts as a tie
  bodies_left standing_;                      // right as they were drawn
  bodies_left may_stay_;                      // there, since nobody needed them elsewhere
  static constexpr std::size_t few_hops = 1;  // where they may be in vain
  std::size_t most_hops_ = 10;
  HXL3_random random_;
};

}  // namespace

bool HXL3_do_most_of_many_fit(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() > few_bodies && have_sides(linked) && do_most_fit(linked);
}

bool HXL3_search_joint_place(const HXL3_linked_bodies& linked, const std::function<bool()>& is_in_vain,
                             const std::function<bool()>& is_one_wrong) {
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
