#include <algorithm>
#include <queue>
#include <utility>

#include "linked/joined_bodies.h"
#include "linked/kept_places.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/outward_order.h"
#include "place/local_change.h"
#include "place/open_sides.h"
#include "place/place_group.h"
#include "place/shift_across.h"

// How what stands in the order finds its place, at first and after a change.

namespace {

void move_to(HXL3_g_node& body, const HXL3_geometry_change& place) {
  body.geometry->set_change(place);
  if (HXL3_set_g_node* set = body.as_set_g_node()) set->rebase_free_members();
}

// Of all together, in radians.
double turn_between(const std::vector<HXL3_geometry_change>& from,
                    const std::vector<HXL3_geometry_change>& to) {
  double sum = 0.0;
  for (std::size_t i = 0; i < to.size(); ++i) {
    const HXL3_rotation &a = from[i].motion.rotation, &b = to[i].motion.rotation;
    const double cosine =
        0.5 * (dot(a.row[0], b.row[0]) + dot(a.row[1], b.row[1]) + dot(a.row[2], b.row[2]) - 1.0);
    sum += std::acos(std::clamp(cosine, -1.0, 1.0));
  }
  return sum;
}

}  // namespace

// What hangs on it would then be nearer to where it is held the other way round.
bool HXL3_outward_order::turns_over(const HXL3_transform_3d& motion) {
  const auto& [x, y, z] = motion.rotation.row;
  return x.x + y.y + z.z < 1.0;
}

HXL3_placed HXL3_outward_order::place(std::span<const step> group, bool may_be_loose) {
  if (const HXL3_transform_3d motion = motion_of_holder(group); !motion.is_identity(HXL3_strict)) {
    // From where it was, an angle would lead it to the other side. But it may have been drawn beside the
    // place to which the other belongs.
    const auto count_met = [this, &group] {
      return std::ranges::count_if(held_by(group.front()), &HXL3_d_node::is_met_as_given);
    };
    const std::vector<HXL3_geometry_change> before = places_of(group);
    const auto met_there = count_met();
    carry(group, motion);
    if (count_met() > met_there && place_from_here(group, may_be_loose) == HXL3_placed::there)
      return HXL3_placed::there;
    move_all_to(group, before);
  }
  if (may_be_loose) take_along(group);
  return place_from_here(group, may_be_loose);
}

HXL3_placed HXL3_outward_order::place_from_here(std::span<const step> group, bool may_be_loose) {
  const step& first = group.front();
  return group.size() == 1 && !numbers_of(first)
             ? HXL3_place_body(*first.body, held_by(first), may_be_loose, [this] { return is_in_vain(); })
             : place_as_group(group, may_be_loose);
}

HXL3_placed HXL3_outward_order::place_as_group(std::span<const step> group, bool may_be_loose) {
  const HXL3_linked_bodies linked = linked_in(group);
  HXL3_assume_open_sides(linked.constraints);
  return HXL3_place_group(linked, linked.size(), may_be_loose);
}

// Of the body that alone holds the group, when that can only go along, or would be held the other way round.
HXL3_transform_3d HXL3_outward_order::motion_of_holder(std::span<const step> group) const {
  int left = 0;
  for (const step& each : group) left += each.body->geometry->n_dof();
  const HXL3_g_node* holder = nullptr;
  for (HXL3_d_node* d : held_by(group.front())) {
    left -= HXL3_joined_bodies::freedoms_taken(*d);
    for (HXL3_g_node* end : HXL3_ends_of(*d)) {
      if (!end) continue;
      const HXL3_g_node* body = HXL3_free_body_of(*end);
      if (std::ranges::count(group, body, &step::body) > 0) continue;
      if (!body || (holder && holder != body)) return {};
      holder = body;
    }
  }
  if (!holder) return {};
  const HXL3_transform_3d motion = holder->geometry->step_motion();
  return left <= 0 || turns_over(motion) ? motion : HXL3_transform_3d();
}

// Unless it has moved already.
void HXL3_outward_order::carry(std::span<const step> group, const HXL3_transform_3d& motion) {
  const auto has_moved = [](const step& each) {
    return !each.body->geometry->step_motion().is_identity(HXL3_strict);
  };
  if (std::ranges::any_of(group, has_moved)) return;
  for (const step& each : group) {
    each.body->geometry->apply_current(motion);
    if (HXL3_set_g_node* set = each.body->as_set_g_node()) set->rebase_free_members();
  }
}

// Those that hold it may all have gone the same long way, such as the end of a strip that turns a little.
// From where it was drawn, it would be led to the other side of them.
void HXL3_outward_order::take_along(std::span<const step> group) const {
  constexpr double far = 0.5;    // of how far they are apart
  constexpr double alike = 0.3;  // of the way
  const auto is_held_by = [this](const HXL3_g_node& a, const HXL3_g_node& b) {
    return std::ranges::any_of(
        held_by(a), [&b](HXL3_d_node* d) { return std::ranges::count(HXL3_free_bodies_at(*d), &b) > 0; });
  };
  const auto is_own = [&](const HXL3_g_node* body) {
    const int at = body ? step_of(*body) : none;
    return at != none && &steps_[at] >= group.data() && &steps_[at] < group.data() + group.size();
  };
  HXL3_vec_3d way;
  int count = 0;
  const HXL3_g_node* last = nullptr;
  bool are_joined = false;  // two that are loose to each other, as in a net, give way
  for (const HXL3_d_node* d : held_by(group.front())) {
    HXL3_g_node *end = d->given_g_node_1(), *other = d->given_g_node_2();
    if (!is_own(HXL3_free_body_of(*end))) std::swap(end, other);
    const HXL3_g_node* by = HXL3_free_body_of(*other);
    if (!by || is_own(by)) continue;
    const HXL3_vec_3d now = other->geometry->position();
    const HXL3_vec_3d before = by->geometry->step_motion().inverse().apply_to_point(now), gone = now - before;
    if (length(gone) <= far * length(end->geometry->position() - before)) return;
    if (count++ == 0) way = gone;
    are_joined |= last && (is_held_by(*last, *by) || is_held_by(*by, *last));
    last = by;
    if (length(gone - way) > alike * length(way)) return;
  }
  if (count >= (are_joined ? 2 : 3)) carry(group, HXL3_transform_3d::translation_by(way));
}

// For one of many, it is worth another try.
bool HXL3_outward_order::place_loose_group(std::span<const step> group, bool is_among_many) {
  const HXL3_geometry_change before = group.front().body->geometry->current_change();
  if (place(group, true) == HXL3_placed::there) return true;
  if (group.size() > 1 || !is_among_many) return false;
  move_to(*group.front().body, before);
  return place_as_group(group, true) == HXL3_placed::there;
}

// One after the other, each has to make up for what those before it have done. Where some turn or hold each
// other, that may lead far, and together they needn't go there.
bool HXL3_outward_order::may_be_nearer(const HXL3_linked_bodies& linked) const {
  constexpr double clearly = 0.01;
  const auto is_in_group = [this](const HXL3_g_node* body) { return group_at(group_of(*body)).size() > 1; };
  const bool can_lead_far =
      linked.change_since_start().turned > clearly || std::ranges::any_of(linked.bodies, is_in_group);
  return can_lead_far && linked.greatest_motion(size_) > clearly * size_;
}

void HXL3_outward_order::bring_nearer(const HXL3_linked_bodies& linked) const {
  constexpr std::size_t most_bodies = 300;
  constexpr double nearer = 0.5, clearly = 0.01;
  if (linked.bodies.size() == 1 || linked.bodies.size() > most_bodies || !may_be_nearer(linked)) return;
  const double gone = linked.greatest_motion(size_);
  const bool has_turned = linked.change_since_start().turned > clearly;
  const HXL3_kept_places reached(linked);
  for (HXL3_g_node* body : linked.bodies)
    HXL3_for_each_in_body(*body, [](HXL3_g_node& node) { node.start_step(); });
  if (has_turned && HXL3_shift_across(linked, gone)) return;
  if (HXL3_place_group(linked, size_, true) != HXL3_placed::there ||
      linked.greatest_motion(size_) >= nearer * gone)
    reached.put_back();
}

// With all others that can move with them. Answers those of these that have moved.
std::vector<HXL3_g_node*> HXL3_outward_order::bring_nearer_around(const HXL3_linked_bodies& led,
                                                                  const preparation& prepare) const {
  if (!may_be_nearer(led)) return {};
  const auto is_known = [this](HXL3_basic_g_node& node) { return knows(node); };
  std::vector<HXL3_g_node*> others;
  for (const HXL3_linked_nodes& part : HXL3_find_linked_nodes(led.bodies, is_known)) {
    const HXL3_linked_bodies linked = part.with_numbers();
    if (!linked.numbers.empty()) continue;
    const std::size_t known = others.size();
    std::ranges::copy_if(linked.bodies, std::back_inserter(others), [&led](const HXL3_g_node* body) {
      return std::ranges::count(led.bodies, body) == 0;
    });
    for (HXL3_g_node* body : std::span(others).subspan(known)) prepare(*body);
    bring_nearer(linked);
  }
  std::erase_if(
      others, [](const HXL3_g_node* body) { return body->geometry->step_motion().is_identity(HXL3_strict); });
  return others;
}

// What is almost as it should be changes in a few places only.
std::optional<std::vector<HXL3_g_node*>> HXL3_outward_order::correct_nearby(
    const std::vector<const step*>& some, const preparation& prepare) {
  constexpr std::size_t most_unmet = 3;
  std::vector<HXL3_d_node*> unmet;
  for (const step* each : some) {
    if (numbers_of(*each)) return {};  // they may change instead
    for (const HXL3_hr_node& entry : each->body->radius_entries)
      if (!entry.r_node.is_met()) return {};
    for (HXL3_d_node* d : held_by(*each))
      if (!d->is_met_as_given()) unmet.push_back(d);
    if (unmet.size() > most_unmet) return {};
  }
  if (unmet.empty()) return {};
  // Several may tell each other's sides, as bodies are placed.
  if (unmet.size() > 1 && std::ranges::any_of(unmet, HXL3_has_open_side)) return {};
  HXL3_assume_open_sides(unmet);
  const auto is_loose = [&](HXL3_g_node& body) {
    const int found = step_of(body);
    if (found == none || !steps_[found].is_loose) return false;
    prepare(body);
    return true;
  };
  // What the application has moved stays there if the others can follow.
  bool has_held = false;
  const auto follows = [&](HXL3_g_node& body) {
    if (!is_loose(body)) return false;
    bool is_put_there = false;
    HXL3_for_each_in_body(body, [&](const HXL3_g_node& node) { is_put_there |= node.is_put_there; });
    has_held |= is_put_there;
    return !is_put_there;
  };
  const question ask = [this] { return is_in_vain(); };
  auto moved = HXL3_correct_nearby(unmet, follows, size_, ask);
  return moved || !has_held ? moved : HXL3_correct_nearby(unmet, is_loose, size_, ask);
}

// From one solution to the next. Where steps that are long pass by the nearest one, legs fold up or cross.
HXL3_placed HXL3_outward_order::place_after_change(std::span<const step> group) {
  constexpr double far = 0.2, clearly_nearer = 0.9;
  if (group.size() == 1 || numbers_of(group.front())) return place(group, false);
  const std::vector<HXL3_geometry_change> before = places_of(group);
  const HXL3_placed found = place(group, false);
  const std::vector<HXL3_geometry_change> reached = places_of(group);
  const double turned = turn_between(before, reached);
  if (found == HXL3_placed::there && turned < far) return found;
  move_all_to(group, before);
  const HXL3_linked_bodies linked = linked_in(group);
  if (HXL3_lead_group(linked, linked.size()) == HXL3_placed::there &&
      (found != HXL3_placed::there || turn_between(before, places_of(group)) < clearly_nearer * turned))
    return HXL3_placed::there;
  move_all_to(group, reached);
  return found;
}

// The steps that a change concerns, in their order, until what they hold is in place again.
class HXL3_outward_order::follower {
 public:
  follower(HXL3_outward_order& order, const preparation& prepare) : order_(order), prepare_(prepare) {}

  void look_at(const HXL3_changes& changes) {
    if (!changes.are_known())
      for (int i = 0; i < std::ssize(order_.steps_); ++i)
        if (order_.steps_[i].body && order_.steps_[i].number_in_group == 0) waiting_.push(i);
    for (HXL3_v_node* v : changes.constraints()) {
      look_at(*v);
      if (const HXL3_e_node* e = v->as_e_node())
        for (const HXL3_cf_node* link : e->links())
          if (HXL3_v_node* driven = link->variable().main_node()) look_at(*driven);
    }
    for (HXL3_basic_g_node* node : changes.geometry())
      if (HXL3_g_node* g = node->as_any_g_node()) {
        look_at_all_on(*g);
        look_at_own(*g);
      }
  }

  // None when one can't be placed.
  std::optional<HXL3_linked_bodies> place_all() {
    bool is_corrected = false;
    while (!waiting_.empty()) {
      const int next = waiting_.top();
      const std::span<const step> group = order_.group_at(next);
      const bool is_loose = group.front().is_loose;
      if (is_loose && !turns_over(order_.motion_of_holder(group)) && !std::exchange(is_corrected, true) &&
          correct_rest())
        break;
      while (!waiting_.empty() && waiting_.top() == next) waiting_.pop();
      if (std::ranges::all_of(group, [this](const step& each) { return is_held(each); })) continue;
      if (!place(group)) return {};
      for (const step& each : group) {
        if (is_loose) led_.bodies.push_back(each.body);
        note_moved(*each.body);
        HXL3_for_each_in_body(*each.body, [&](const HXL3_g_node& g) { look_at_all_on(g, next); });
      }
    }
    for (HXL3_g_node* body : order_.bring_nearer_around(led_, prepare_)) note_moved(*body);
    return std::move(moved_);
  }

 private:
  // A constraint is kept by the last of the bodies that it joins.
  void look_at(HXL3_d_node& d, int after) {
    int last = none;
    for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) last = std::max(last, order_.group_of(*body));
    if (last > after) waiting_.push(last);
  }
  void look_at(HXL3_v_node& v) {
    if (HXL3_d_node* d = v.as_d_node()) look_at(*d, none);
    if (HXL3_r_node* r = v.as_r_node()) look_at_own(r->given_g_node());
  }
  void look_at_own(const HXL3_g_node& g) {
    if (const int own = order_.group_of(g); own != none) waiting_.push(own);
  }
  void look_at_all_on(const HXL3_g_node& g, int after = none) {
    HXL3_for_each_d_node_at(g, [this, after](HXL3_d_node& d) { look_at(d, after); });
  }

  bool is_held(const step& placed) const {
    for (const HXL3_hr_node& entry : placed.body->radius_entries)
      if (!entry.r_node.is_met()) return false;
    const HXL3_tied_numbers* with = order_.numbers_of(placed);
    return std::ranges::all_of(order_.held_by(placed), &HXL3_d_node::is_met_as_given) &&
           (!with || std::ranges::all_of(with->equations, &HXL3_e_node::is_satisfied));
  }

  // All that are left, at once.
  bool correct_rest() {
    std::vector<const step*> others;
    for (auto left = waiting_; !left.empty(); left.pop()) others.push_back(&order_.steps_[left.top()]);
    others.erase(std::ranges::unique(others).begin(), others.end());
    const auto found = order_.correct_nearby(others, prepare_);
    if (found)
      for (HXL3_g_node* body : *found) note_moved(*body);
    return found.has_value();
  }
  bool place(std::span<const step> group) {
    for (const step& each : group) prepare_(*each.body);
    if (const HXL3_tied_numbers* with = order_.numbers_of(group.front()))
      for (HXL3_variable_g_node* number : with->numbers) {
        prepare_(*number);
        moved_.numbers.push_back(number);
      }
    return group.front().is_loose ? order_.place_loose_group(group, true)
                                  : order_.place_after_change(group) == HXL3_placed::there;
  }
  void note_moved(HXL3_g_node& body) {
    moved_.bodies.push_back(&body);
    HXL3_for_each_in_body(body, [this](const HXL3_g_node& g) {
      for (const HXL3_h_node& half : g.h_nodes) moved_.constraints.push_back(&half.d_node());
      moved_.constraints.insert(moved_.constraints.end(), g.symmetries.begin(), g.symmetries.end());
    });
  }

  struct comes_later {
    const HXL3_outward_order& order;
    bool operator()(int a, int b) const {
      return std::pair(order.steps_[a].is_loose, a) > std::pair(order.steps_[b].is_loose, b);
    }
  };

  HXL3_outward_order& order_;
  const preparation& prepare_;
  std::priority_queue<int, std::vector<int>, comes_later> waiting_{comes_later{order_}};
  HXL3_linked_bodies moved_;
  HXL3_linked_bodies led_;  // of these, the loose ones: one after the other
};

std::optional<HXL3_linked_bodies> HXL3_outward_order::follow(const HXL3_changes& changes,
                                                             const preparation& prepare) {
  follower concerned(*this, prepare);
  concerned.look_at(changes);
  std::optional<HXL3_linked_bodies> moved = concerned.place_all();
  // What drives nothing, and the radius of what can't grow.
  for (HXL3_v_node* v : changes.constraints()) {
    if (const HXL3_e_node* e = v->as_e_node(); e && !e->is_satisfied()) return {};
    if (const HXL3_r_node* r = v->as_r_node(); r && !r->is_met_as_given()) return {};
  }
  return moved;
}

std::vector<HXL3_geometry_change> HXL3_outward_order::places_of(std::span<const step> part) {
  std::vector<HXL3_geometry_change> places;
  for (const step& each : part) places.push_back(each.body->geometry->current_change());
  return places;
}

void HXL3_outward_order::move_all_to(std::span<const step> part,
                                     const std::vector<HXL3_geometry_change>& places) {
  for (std::size_t i = 0; i < part.size(); ++i) move_to(*part[i].body, places[i]);
}
