#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "closed_forms/symmetry.h"
#include "decompose/body_graph.h"
#include "decompose/place_by_super_sets.h"
#include "decompose/super_sets.h"
#include "foundation/thresholds.h"
#include "foundation/timer.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "order/loose_order.h"
#include "order/outward_order.h"
#include "place/joint_search.h"
#include "place/place_group.h"
#include "place/shift_across.h"
#include "place/shift_onto_planes.h"
#include "preproc/joint.h"
#include "preproc/preproc.h"

// How the order is found, from known geometry outwards, and then among what can still move.

// What is known of the model while the order is found.
class HXL3_outward_order::search {
 public:
  search(HXL3_outward_order& order, HXL3_body_graph model)
      : order_(order),
        first_step_(order.steps_.size()),
        model_(std::move(model)),
        is_placed_(model_.bodies.size()),
        is_queued_(is_placed_) {
    missing_.reserve(model_.bodies.size());
    ready_.reserve(model_.bodies.size());
    almost_held_.reserve(model_.bodies.size());
    order_.steps_.reserve(model_.bodies.size());
    order_.constraints_.reserve(3 * model_.bodies.size());
    for (const HXL3_g_node* body : model_.bodies) missing_.push_back(body->geometry->n_dof());
    for (int i = 0; i < model_.count(); ++i)
      for (const joint& each : model_.joints_of(i))
        if (each.other == none) relieve(i, *each.constraint);
  }

  // Of what is left, those that are seen in a mirror come after all others, as long as one original has its
  // place. Else both halves hold each other.
  void set_images_aside() {
    if (order_.steps_.size() - first_step_ + HXL3_few >= model_.bodies.size()) return;
    symmetry_bonds_ = HXL3_current_preproc().symmetry_bonds();
    std::vector<char> are_images(model_.count());
    bool does_any_stand = false;
    image_of_.assign(model_.count(), none);
    for (const auto& [body, as] : symmetry_bonds_) {
      const int original = HXL3_free_body_of(*as.original) ? as.original->tag : none;
      const bool has_place = original == none || is_placed_[original];
      does_any_stand |= has_place;
      if (is_placed_[body->tag]) continue;
      are_images[body->tag] = true;
      has_place ? images_of_placed_.push_back(body->tag) : void(image_of_[original] = body->tag);
    }
    if (!does_any_stand) return;
    std::ranges::sort(images_of_placed_);
    whole_.emplace(model_);
    for (int i = 0; i < model_.count(); ++i) is_placed_[i] |= are_images[i];
    model_.leave_out_joints_of(are_images);
    first_original_ = order_.steps_.size();
  }
  bool has_images() const { return whole_.has_value(); }
  // Group by group, as their originals were.
  void place_images() {
    if (!whole_) return;
    std::swap(model_, *whole_);
    do_images_hold_ = true;  // where they are, and then they stay
    const auto set_free = [this](int image) {
      is_placed_[image] = false;
      do_images_hold_ &= std::ranges::all_of(
          model_.joints_of(image), [](const joint& each) { return each.constraint->is_satisfied(); });
    };
    std::ranges::for_each(images_of_placed_, set_free);
    for (const int image : image_of_)
      if (image != none) set_free(image);
    for (const int each : images_of_placed_)
      if (!place_images({{each}, false, none})) return;
    int ring = none, first = none;
    for (std::size_t at = first_original_, end = order_.steps_.size(); at < end;) {
      const std::span<const step> group = order_.group_at(static_cast<int>(at));
      at += group.size();
      std::vector<int> images;
      for (const step& each : group)
        if (const int image = image_of_[each.body->tag]; image != none) images.push_back(image);
      if (images.empty()) continue;
      if (const int next = group.front().ring; std::exchange(ring, next) != next)
        first = next == none ? none : static_cast<int>(order_.steps_.size());
      if (!place_images({images, group.front().follows, first})) return;
    }
  }

  // Each by itself, as soon as those before it hold it, and else two that they almost hold, as in a triangle.
  // What is left and hangs together may hold each other.
  void place_held() {
    order_.do_all_rest_ = do_all_hold();
    std::size_t next = 0;
    do {
      for (; next < ready_.size(); ++next) {
        const int number = ready_[next];
        is_queued_[number] = false;
        if (!is_open(number)) continue;
        const HXL3_placed found = place({&number, 1});
        if (found == HXL3_placed::lost) model_.leave_out(number);
        if (found == HXL3_placed::loose) almost_held_.push_back(number);
      }
    } while (place_pair());
    place_rest_together();
    order_.do_all_rest_ = false;
  }

  void place_loose() {
    if (is_complete()) return;
    for (const auto& part : HXL3_order_loose_bodies(model_, is_placed_, order_.size_)) {
      const std::size_t before = order_.steps_.size();
      enter(part);
      const auto placed = std::span(order_.steps_).subspan(before);
      const bool are_held = !has_great_group(part) || place_great_group(placed);
      if ((!are_held && is_one_core(part, placed.size())) || !order_.place_loose(placed)) {
        take_back(before);
        continue;
      }
      order_.return_as_one(placed);
      for (const step& each : placed) order_.settle(each);
    }
  }

  // Much of it holds each other, and may be rigid in parts. Around a small core, the others find their places
  // one by one.
  static bool has_great_group(const std::vector<HXL3_loose_group>& part) {
    constexpr std::size_t least_share = 10;  // a tenth
    return std::ranges::any_of(part, [&part](const HXL3_loose_group& each) {
      return each.bodies.size() > HXL3_few && least_share * each.bodies.size() > part.size();
    });
  }
  // Hundreds that found no place together find none beside the few others.
  static bool is_one_core(const std::vector<HXL3_loose_group>& part, std::size_t count) {
    return count > HXL3_many && std::ranges::any_of(part, [count](const HXL3_loose_group& each) {
             return each.bodies.size() + HXL3_few >= count;
           });
  }
  // In the order of the model, as they mostly lie in memory: thousands are looked through sooner so than in
  // that of the steps.
  HXL3_linked_bodies linked_in(std::span<const step> part) const {
    std::vector<char> are_among(model_.count());
    for (const step& each : part) are_among[each.body->tag] = true;
    HXL3_linked_bodies linked;
    linked.bodies.reserve(part.size());
    for (int body = 0; body < model_.count(); ++body) {
      if (!are_among[body]) continue;
      linked.bodies.push_back(model_.bodies[body]);
      const auto has_it = [&](int other) { return other != none && other < body && are_among[other]; };
      for (const joint& each : model_.joints_of(body))
        if (!has_it(each.other) && !has_it(each.third)) linked.constraints.push_back(each.constraint);
    }
    return linked;
  }
  // A few super sets in which one body comes after the other take the least.
  bool place_great_group(std::span<const step> part) const {
    const HXL3_linked_bodies linked = linked_in(part);
    if (linked.hold()) return true;
    std::vector<int> numbers;
    for (const HXL3_g_node* body : linked.bodies) numbers.push_back(body->tag);
    const auto super_sets = HXL3_find_super_sets(model_, numbers, order_.size_);
    const bool are_many =
        part.size() > HXL3_many && std::ranges::count(part, order_.stuck_, &step::body) == 0;
    return HXL3_place_one_by_one_in_super_sets(linked, super_sets) || (are_many && HXL3_place_many(linked)) ||
           HXL3_place_by_super_sets(linked, super_sets);
  }

  bool is_complete() const {
    return order_.steps_.size() - first_step_ == model_.bodies.size() && model_.do_implied_hold() &&
           (!whole_ || whole_->do_implied_hold());
  }

 private:
  static constexpr int none = HXL3_body_graph::none;
  using joint = HXL3_body_graph::joint;

  bool is_without_place(int body) const { return body != none && !is_placed_[body]; }
  bool is_known(const joint& each) const {
    return !is_without_place(each.other) && !is_without_place(each.third);
  }
  // The only one that it waits for; none when there are two, or when all have their places.
  int awaited_by(const joint& each) const {
    const bool waits_for_other = is_without_place(each.other);
    if (waits_for_other == is_without_place(each.third)) return none;
    return waits_for_other ? each.other : each.third;
  }

  bool do_all_hold() const {
    const auto is_met = [](const joint& each) { return each.constraint->is_satisfied(); };
    for (int i = 0; i < model_.count(); ++i) {
      if (!std::ranges::all_of(model_.joints_of(i), is_met)) return false;
      for (const HXL3_hr_node& entry : model_.bodies[i]->radius_entries)
        if (!entry.r_node.is_satisfied()) return false;
    }
    return true;
  }

  bool is_open(int body) const { return !is_placed_[body] && !model_.is_left_out(body); }

  void relieve(int body, const HXL3_d_node& by) {
    missing_[body] -= HXL3_freedoms_taken(by);
    if (missing_[body] > 0)
      almost_held_.push_back(body);
    else if (!std::exchange(is_queued_[body], true))
      ready_.push_back(body);
  }

  // What is loose waits until more of its neighbours are known.
  HXL3_placed place(std::span<const int> group) {
    const std::span<const step> entered = enter(group);
    const HXL3_placed found = order_.place(entered);
    if (found != HXL3_placed::there) {
      take_back(order_.steps_.size() - group.size());
      return found;
    }
    for (const step& each : entered) order_.settle(each);
    for (const int number : group)
      for (const joint& each : model_.joints_of(number))
        if (const int other = awaited_by(each); other != none) relieve(other, *each.constraint);
    return found;
  }
  bool place_pair() {
    while (trials_left_ > 0 && !almost_held_.empty()) {
      const int body = almost_held_.back();
      almost_held_.pop_back();
      if (!is_open(body)) continue;
      // Best is one that is almost held as well.
      for (const bool is_almost_held : {true, false})
        for (const joint& each : model_.joints_of(body)) {
          const int other = awaited_by(each);
          if (other == none || !is_open(other) || (missing_[other] <= 0) != is_almost_held) continue;
          const int missing = std::max(missing_[body], 0) + std::max(missing_[other], 0);
          if (missing > HXL3_freedoms_taken(*each.constraint)) continue;
          const int pair[] = {body, other};
          if (place(pair) == HXL3_placed::there) {
            trials_left_ += most_in_vain;
            return true;
          }
          if (--trials_left_ == 0) return false;
        }
    }
    return false;
  }

  // Then nobody has to ask in which order they come, nor whether they can still move.
  void place_rest_together() {
    std::vector<char> is_seen = is_placed_;
    std::vector<int> group;
    group.reserve(HXL3_few);
    for (int first = 0; first < model_.count(); ++first) {
      if (std::exchange(is_seen[first], true)) continue;
      group.assign({first});
      for (std::size_t next = 0; next < group.size(); ++next)
        for (const joint& each : model_.joints_of(group[next]))
          for (const int other : {each.other, each.third})
            if (other != none && !std::exchange(is_seen[other], true)) group.push_back(other);
      if (group.size() > 1 && group.size() <= HXL3_many && !can_many_move_as_one(group) &&
          may_hold_each_other(group) &&
          (!model_.leave_out_implied(group, is_placed_) || may_hold_each_other(group)) &&
          place(group) == HXL3_placed::lost && group.size() > HXL3_few && are_points(group))
        model_.leave_out(first);  // in short steps many would take the same way again, and in vain
    }
  }
  bool are_points(const std::vector<int>& group) const {
    return std::ranges::all_of(
        group, [this](int body) { return model_.bodies[body]->type == HXL3_g_node_type::point; });
  }
  // As on a sheet, however they hold each other there. One known geometry mostly takes three freedoms at
  // most.
  bool can_many_move_as_one(const std::vector<int>& group) const {
    constexpr int most = 3, of_all = 6;
    if (group.size() <= HXL3_few) return false;
    std::map<const HXL3_g_node*, int> left;  // that each known geometry may still take
    int taken = 0;
    for (const int body : group)
      for (const joint& each : model_.joints_of(body)) {
        if (!is_known(each)) continue;
        for (HXL3_g_node* end : each.constraint->ends())
          if (HXL3_free_body_of(*end) != model_.bodies[body]) {
            int& more = left.try_emplace(end, most).first->second;
            const int by_it = std::min(more, HXL3_freedoms_taken(*each.constraint));
            more -= by_it;
            taken += by_it;
          }
        if (taken >= of_all) return false;
      }
    return true;
  }
  // What hangs on known geometry by less than a point needs has no place of its own. All that is asked
  // between two of them counts together: faces and axes often say the same of a direction.
  bool may_hold_each_other(const std::vector<int>& group) const {
    constexpr int least = 3;
    int taken_by_known = 0;
    for (const int body : group)
      for (const joint& each : model_.joints_of(body))
        if (is_known(each)) taken_by_known += HXL3_freedoms_taken(*each.constraint);
    if (taken_by_known < least) return false;
    int missing = 0;
    for (const int body : group) {
      if (model_.is_left_out(body)) return false;
      missing += model_.bodies[body]->geometry->n_dof() - freedoms_taken(body);
    }
    return missing <= 0;
  }
  // By those before it, and by what is known.
  int freedoms_taken(int body) const {
    HXL3_g_node& g = *model_.bodies[body];
    const bool is_set = g.type == HXL3_g_node_type::set;
    int taken = 0;
    std::map<int, std::vector<HXL3_d_node*>> asked;  // by each neighbour
    for (const joint& each : model_.joints_of(body)) {
      const int other = is_known(each) ? none : std::max(each.other, each.third);
      if (other > body) continue;
      if (is_set)
        asked[other].push_back(each.constraint);
      else
        taken += HXL3_freedoms_taken(*each.constraint);
    }
    // Where no joint tells it, their sum is close enough: equations would take longer than that saves.
    const HXL3_vec_3d centre = is_set ? g.centroid() : HXL3_vec_3d();
    for (const auto& [other, by] : asked)
      if (const auto left = by.size() > 1 ? HXL3_find_joint(g, by, centre, order_.size_) : std::nullopt)
        taken += 6 - left->freedoms();
      else
        for (const HXL3_d_node* d : by) taken += HXL3_freedoms_taken(*d);
    return taken;
  }

  // To where they are seen; and where they don't hold there, as any others.
  bool place_images(const HXL3_loose_group& group) {
    const std::span<const step> entered = enter(group.bodies);
    for (step& each : std::span(order_.steps_).last(entered.size())) each.ring = group.ring;
    order_.steps_.back().follows = group.follows;
    const HXL3_linked_bodies linked = order_.linked_in(entered);
    const auto go_as_seen = [&] {
      HXL3_trial seen(linked);
      if (!do_images_hold_)
        for (HXL3_g_node* body : linked.bodies) {
          const auto [original, mirror] = symmetry_bonds_.at(body);
          HXL3_go_to_image(*body, *original, *mirror);
        }
      if (!linked.hold()) return seen.keep(HXL3_place_group(linked, order_.size_) == HXL3_placed::there);
      for (HXL3_g_node* body : linked.bodies) HXL3_look_back(*body, linked.constraints);
      for (HXL3_d_node* d : linked.constraints) d->remember_met();
      return seen.keep(true);
    };
    if (!go_as_seen() && order_.place(entered) != HXL3_placed::there) return false;
    for (const step& each : entered) order_.settle(each);
    return true;
  }

  void enter(const std::vector<HXL3_loose_group>& part) {
    for (int ring = none, first = none; const HXL3_loose_group& group : part) {
      if (std::exchange(ring, group.ring) != group.ring) first = static_cast<int>(order_.steps_.size());
      enter(group.bodies);
      order_.steps_.back().follows = group.follows;
      for (step& each : std::span(order_.steps_).last(group.bodies.size())) each.ring = first;
    }
  }
  std::span<const step> enter(std::span<const int> group) {
    std::vector<HXL3_d_node*>& constraints = order_.constraints_;
    const auto first = static_cast<std::uint32_t>(constraints.size());
    for (const int number : group) {
      for (const joint& each : model_.joints_of(number))
        if (is_known(each)) constraints.push_back(each.constraint);
      is_placed_[number] = true;
    }
    const auto last = static_cast<std::uint32_t>(constraints.size());
    for (int i = 0; i < std::ssize(group); ++i) {
      HXL3_g_node& body = *model_.bodies[group[i]];
      body.rank = first_rank - static_cast<std::int32_t>(order_.steps_.size());
      order_.steps_.push_back({&body, i == 0 ? first : last, last, i, order_.pass_});
    }
    return std::span(order_.steps_).last(group.size());
  }
  void take_back(std::size_t count) {
    for (std::vector<step>& steps = order_.steps_; steps.size() > count; steps.pop_back()) {
      is_placed_[steps.back().body->tag] = false;
      order_.constraints_.resize(steps.back().first);
    }
  }

  HXL3_outward_order& order_;
  const std::size_t first_step_;  // of those that are found
  HXL3_body_graph model_;
  HXL3_symmetry_bonds symmetry_bonds_;
  std::optional<HXL3_body_graph> whole_;  // the model with these, while they are left out
  std::vector<int> image_of_, images_of_placed_;
  std::size_t first_original_ = 0;
  bool do_images_hold_ = false;
  std::vector<char> is_placed_, is_queued_;
  std::vector<int> missing_;  // the freedoms that known geometry doesn't take; at most as many
  std::vector<int> ready_;
  std::vector<int> almost_held_;
  static constexpr int most_in_vain = 3;  // for each pair that is held: else it takes longer than it saves
  int trials_left_ = most_in_vain;
};

bool HXL3_outward_order::place(const HXL3_node_lists& lists) {
  const HXL3_timer timer("HXL3_outward_order::place");
  forget();
  ++pass_;
  size_ = HXL3_size_of(lists.bounding_box);
  const bool has_numbers = lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable));
  if (has_numbers && !HXL3_find_told_numbers(lists)) return false;
  search found(*this, HXL3_body_graph(lists));
  found.place_held();
  number_steps();
  found.set_images_aside();
  found.place_loose();
  found.place_images();
  stuck_ = nullptr;
  can_all_follow_ = !found.has_images() && can_all_follow(steps_);
  is_known_ = (!has_numbers || place_with_numbers(lists)) && found.is_complete();
  if (is_known_) return true;
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (const HXL3_g_node* body = HXL3_free_body_of(node); body && !has_place(*body)) node.start_step();
  return false;
}

bool HXL3_outward_order::place_open(const HXL3_model_part& part) {
  if (has_changed_much()) return false;
  const std::size_t first = steps_.size();
  ++pass_;
  size_ = HXL3_size_of(HXL3_current_graph().bounding_box);
  search found(*this, HXL3_body_graph(part));
  found.place_held();
  number_steps(first);
  found.place_loose();
  const auto placed = std::span(steps_).subspan(first);
  can_all_follow_ &= can_all_follow(placed) && std::ranges::none_of(placed, [&](const step& each) {
                       return hangs_on_loose_before(each, first);
                     });
  open_.clear();
  return found.is_complete();
}

// Where hundreds hold each other, most fit close to where they are, and all find there together in a few
// steps.
bool HXL3_outward_order::place_many_at_once(std::span<const step> part) const {
  return part.size() > HXL3_many && HXL3_place_many(linked_in(part));
}

bool HXL3_outward_order::place_loose(std::span<const step> part) {
  number_steps(number_of(part.front()));
  const HXL3_linked_bodies linked = linked_in(part);
  if (const step* first = place_all(part)) {
    const std::span<const step> group = group_at(number_of(*first));
    if (group.size() == part.size() || !place_all_from_start(linked)) return false;
  }
  // Whether a mirror then stands between or across what it mirrors is chosen where all are placed at once.
  return std::ranges::none_of(linked.constraints,
                              [](HXL3_d_node* d) { return HXL3_body_graph::has_free_mirror(*d); }) ||
         linked.greatest_motion(size_) <= HXL3_noticeable * size_;
}

// A group whose constraints have held moves rigidly with the placed body on which most of them hold then, and
// is solved from there. From its old place, lengths that equations make equal can all converge to zero.
bool HXL3_outward_order::place_along_with_holder(const HXL3_linked_bodies& part) const {
  if (!std::ranges::all_of(part.constraints, &HXL3_d_node::has_held)) return false;
  std::vector<HXL3_g_node*> holders;
  for (const HXL3_d_node* d : part.constraints)
    for (HXL3_g_node* end : d->ends()) {
      HXL3_g_node* const holder = HXL3_free_body_of(*end);
      const bool has_gone = holder && step_of(*holder) != none && holder->geometry->has_changed();
      if (has_gone && holders.size() < HXL3_few && std::ranges::count(holders, holder) == 0)
        holders.push_back(holder);
    }
  const auto go_with = [&](const HXL3_g_node* holder) {
    for (HXL3_g_node* body : part.bodies) body->geometry->apply_current(last_motion_of(*holder));
    HXL3_let_members_follow(part.bodies);
  };
  const auto count_unmet = [&] {
    return std::ranges::count_if(part.constraints, std::not_fn(&HXL3_d_node::is_satisfied));
  };
  HXL3_trial carried(part);
  std::pair fewest(count_unmet(), 0.0);  // of equals the one that has moved farthest
  const HXL3_g_node* best = nullptr;
  for (HXL3_g_node* holder : holders) {
    go_with(holder);
    const std::pair unmet(count_unmet(), -HXL3_way_by(last_motion_of(*holder), *holder, size_));
    if (unmet < fewest) fewest = unmet, best = holder;
    carried.before.put_back();
  }
  if (!best) return false;
  go_with(best);
  return carried.keep(
      part.hold() ||
      HXL3_search_joint_place({.linked = part, .effort = HXL3_effort::descent, .is_any_enough = true}));
}

// What hangs together by numbers that only geometry can tell. False when some are left.
bool HXL3_outward_order::place_with_numbers(const HXL3_node_lists& lists) {
  const auto is_known = [this](HXL3_basic_g_node& node) {
    const HXL3_g_node* body = node.as_any_g_node();
    return body ? step_of(*body) != none : node.as_variable_g_node()->is_told;
  };
  for (const HXL3_linked_nodes& linked : HXL3_find_connected_components(lists, is_known)) {
    const HXL3_linked_bodies part = linked.with_numbers();
    if (part.numbers.empty()) continue;
    can_all_follow_ = false;
    if (std::ranges::any_of(part.bodies, HXL3_has_fixed_member) ||
        (!place_along_with_holder(part) && HXL3_place_group(part, size_) != HXL3_placed::there))
      return false;
    for (HXL3_variable_g_node* number : part.numbers) number->solve_state = HXL3_solve_state::placed;
    const std::size_t first = steps_.size();
    const auto first_constraint = static_cast<std::uint32_t>(constraints_.size());
    constraints_.insert(constraints_.end(), part.constraints.begin(), part.constraints.end());
    const auto last = static_cast<std::uint32_t>(constraints_.size());
    for (int i = 0; i < std::ssize(part.bodies); ++i) {
      steps_.push_back(
          {part.bodies[i], i == 0 ? first_constraint : last, last, i, pass_, static_cast<int>(first)});
      settle(steps_.back());
    }
    if (!part.bodies.empty()) numbers_[static_cast<int>(first)] = {part.numbers, part.equations};
    number_steps(first);
  }
  return true;
}

// What those before have done to one of them may add up until it finds no place any more. Together they
// needn't go there. What doesn't just lie on planes is mostly left to a joint search, which finds how the
// least moves.
bool HXL3_outward_order::place_all_from_start(const HXL3_linked_bodies& linked) {
  HXL3_trial together(linked);
  together.before.places.undo_step();
  return together.keep(HXL3_shift_onto_planes(linked.bodies, linked.constraints) ||
                       HXL3_shift_across(linked));
}
