#include <algorithm>
#include <queue>
#include <utility>

#include "decompose/place_by_super_sets.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/outward_order.h"
#include "order/value_steps.h"
#include "place/local_change.h"
#include "place/open_sides.h"
#include "place/place_group.h"
#include "place/shift_across.h"
#include "values/turn_and_shift.h"

// How what stands in the order finds its place, at first and after a change.

namespace {

constexpr std::size_t most_unmet = 3;  // that are corrected where they are
constexpr std::uint32_t centred = HXL3_kind_bit(HXL3_g_node_type::point) |
                                  HXL3_kind_bit(HXL3_g_node_type::circle) |
                                  HXL3_kind_bit(HXL3_g_node_type::sphere);

// Where a group is. Most bodies are placed alone, and need no list.
class kept_group {
 public:
  explicit kept_group(const auto& group)
      : first_(*group.front().body), place_of_first_(first_.geometry->current_change()) {
    for (const auto& each : group.subspan(1))
      others_.emplace_back(each.body, each.body->geometry->current_change());
  }
  void put_back() const {
    HXL3_put(first_, place_of_first_);
    for (const auto& [body, place] : others_) HXL3_put(*body, place);
  }

 private:
  HXL3_g_node& first_;
  const HXL3_geometry_change place_of_first_;
  std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>> others_;
};

}  // namespace

HXL3_placed HXL3_outward_order::place(std::span<const step> group, bool had_place) {
  const kept_group before(group);
  const std::span<HXL3_d_node* const> held = held_by(group.front());
  // Who is held finds the same place from here, where there is no other.
  const auto may_have_others = [](const HXL3_d_node* d) {
    return !d->is_concentric() && !d->fixes_direction();
  };
  if ((group.front().is_loose() || std::ranges::any_of(held, may_have_others)) && go_along(group, held)) {
    if (place_from_here(group, had_place) == HXL3_placed::there) return HXL3_placed::there;
    before.put_back();
  }
  if (group.front().is_loose() || had_place) take_along(group);
  const HXL3_placed found = place_from_here(group, had_place);
  if (found != HXL3_placed::there || do_all_rest_) before.put_back();
  return found;
}

HXL3_placed HXL3_outward_order::place_from_here(std::span<const step> group, bool had_place) {
  const step& first = group.front();
  if (group.size() == 1 && !numbers_of(first))
    return HXL3_place_body(*first.body, held_by(first), first.is_loose());
  const HXL3_linked_bodies linked = linked_in(group);
  HXL3_assume_open_sides(linked.constraints);
  if (had_place && place_by_super_sets(number_of(first), linked)) return HXL3_placed::there;
  return HXL3_place_group(linked, linked.size(), first.is_loose());
}

// Only super sets in which something has changed are placed anew, and the others move as wholes. They are
// found once a change asks for them.
bool HXL3_outward_order::place_by_super_sets(int first, const HXL3_linked_bodies& group) {
  if (group.bodies.size() <= HXL3_few || !group.numbers.empty()) return false;
  const auto [super_sets, are_new] = super_sets_.try_emplace(first);
  if (are_new) super_sets->second = HXL3_find_super_sets(group, size_);
  return HXL3_place_by_super_sets(group, super_sets->second);
}

// Where those that hold it and have moved share one motion, it goes with them if most of its constraints hold
// there, and more than here. What hangs on a point swings.
bool HXL3_outward_order::go_along(std::span<const step> group, std::span<HXL3_d_node* const> held) const {
  HXL3_g_node& first = *group.front().body;
  const auto motion_of = [this](const step& placed) {
    const bool may_lead = placed.last_pass == pass_ && placed.body->type != HXL3_g_node_type::point;
    return may_lead ? last_motion_of(*placed.body) : HXL3_transform_3d();
  };
  const auto stands = [&](const step& each) { return motion_of(each).is_identity(HXL3_strict); };
  if (!std::ranges::all_of(group, stands)) return false;
  const bool has_gone = first.geometry->has_changed();
  const HXL3_g_node* last = nullptr;
  std::optional<HXL3_transform_3d> motion;
  bool do_others_stay = false;  // then it may as well
  for (const HXL3_d_node* d : held)
    for (HXL3_g_node* end : d->ends()) {
      const HXL3_g_node* holder = HXL3_free_body_of(*end);
      if (holder == &first) continue;
      const HXL3_transform_3d* const within = has_gone ? nullptr : HXL3_motion_within_set(*end);
      if (holder && holder == last && !within) continue;
      const int at = holder ? step_of(*holder) : none;
      if (at != none && &steps_[at] >= group.data() && &steps_[at] < group.data() + group.size()) continue;
      HXL3_transform_3d own = at == none ? HXL3_transform_3d() : motion_of(steps_[at]);
      if (within) own = own * *within;
      if (own.is_identity(HXL3_strict)) {
        do_others_stay = true;
        continue;
      }
      if (motion && !(own * motion->inverse()).is_identity()) return false;
      motion = own;
      if (!within) last = holder;
    }
  if (!motion) return false;
  if (std::ranges::all_of(held, &HXL3_d_node::is_purely_angular)) {  // then it turns where it is
    const HXL3_vec_3d middle = first.centroid();
    motion->place_point(middle, middle);
  }
  const auto count_unmet = [&](std::ptrdiff_t most) {
    std::ptrdiff_t count = 0;
    for (auto d = held.begin(); d != held.end() && count <= most; ++d) count += !(*d)->is_satisfied();
    return count;
  };
  const kept_group before(group);
  carry(group, *motion);
  const std::ptrdiff_t most = (std::ssize(held) - 1) / 2, unmet = count_unmet(most);
  before.put_back();
  const bool hangs_there = group.front().is_loose() && !do_others_stay && unmet == 0;
  if (unmet > most || (!hangs_there && count_unmet(unmet) <= unmet)) return false;
  carry(group, *motion);
  return true;
}

// In this pass over the bodies.
HXL3_transform_3d HXL3_outward_order::last_motion_of(const HXL3_g_node& body) const {
  const HXL3_transform_3d motion = body.geometry->current_transform();
  const auto before = before_pass_.find(&body);
  return before == before_pass_.end() ? motion : motion * before->second;
}

void HXL3_outward_order::carry(std::span<const step> group, const HXL3_transform_3d& motion) {
  for (const step& each : group) {
    each.body->geometry->apply_current(motion);
    if (HXL3_set_g_node* set = each.body->as_set_g_node()) set->rebase_free_members();
  }
}

// Those that hold it may all have gone the same long way, such as the end of a girder whose first bar grows.
// From where it was drawn, it would be led to the other side of them.
void HXL3_outward_order::take_along(std::span<const step> group) const {
  constexpr double far = 0.5;    // of how far they are apart
  constexpr double alike = 0.3;  // of the way
  const bool is_loose = group.front().is_loose();
  const auto is_own = [&](const HXL3_g_node* body) {
    const int at = body ? step_of(*body) : none;
    return at != none && &steps_[at] >= group.data() && &steps_[at] < group.data() + group.size();
  };
  struct held_place {
    HXL3_vec_3d before, now;
  };
  std::vector<held_place> places;
  for (const HXL3_d_node* d : held_by(group.front())) {
    HXL3_g_node *end = d->g_node_1(), *other = d->g_node_2();
    if (!is_own(HXL3_free_body_of(*end))) std::swap(end, other);
    const HXL3_g_node* by = HXL3_free_body_of(*other);
    if (!by || is_own(by)) continue;
    if (!is_loose && !by->has_type(centred)) return;
    const HXL3_vec_3d now = other->geometry->position();
    const HXL3_vec_3d before = last_motion_of(*by).inverse().apply_to_point(now);
    if (distance(now, before) <= far * distance(end->geometry->position(), before)) return;
    places.push_back({before, now});
  }
  if (places.size() < 2) return;
  const held_place& first = places.front();
  const HXL3_vec_3d way = first.now - first.before;
  std::vector<HXL3_direction_pair> turns;
  for (const held_place& each : std::span(places).subspan(1)) {
    const HXL3_vec_3d from = each.before - first.before, to = each.now - first.now;
    if (is_loose && length(to - from) > alike * length(way)) return;
    if (!is_loose && !is_zero(from) && !is_zero(to)) turns.push_back({unit(from), unit(to)});
  }
  const HXL3_rotation turn = HXL3_find_rotation(turns);
  carry(group, {turn, first.now - turn * first.before});
}

// Where a core turns a little, those far out swing far. So the whole goes back as near as it can to where it
// was drawn, if it hangs on nothing else, and nobody stayed but the one to whom the others came.
void HXL3_outward_order::return_as_one(std::span<const step> part) const {
  const auto stays = [](const step& each) { return each.body->geometry->current_transform().is_identity(); };
  const int first = number_of(part.front()), last = number_of(part.back());
  const auto is_elsewhere = [&](HXL3_g_node* end) {
    const HXL3_g_node* body = end ? HXL3_free_body_of(*end) : nullptr;
    const int at = body ? step_of(*body) : none;
    return end && (at < first || at > last);
  };
  std::size_t core = 0;
  for (const step& each : part) core = std::max<std::size_t>(core, each.number_in_group + 1);
  if (core <= HXL3_few || std::ranges::count_if(part, stays) > 1) return;
  std::vector<HXL3_moved_place> places;
  places.reserve(part.size());
  for (const step& each : part) {
    for (const HXL3_d_node* d : held_by(each))
      if (std::ranges::any_of(HXL3_ends_of(*d), is_elsewhere)) return;
    const HXL3_vec_3d now = each.body->centroid();
    places.push_back({now, each.body->geometry->current_transform().inverse().apply_to_point(now)});
  }
  carry(part, HXL3_rigid_fit(places));
}

// What is almost as it should be changes in a few places only.
std::optional<std::vector<HXL3_g_node*>> HXL3_outward_order::correct_nearby(
    const std::vector<const step*>& some, const preparation& prepare) {
  std::vector<HXL3_d_node*> unmet;
  for (const step* each : some) {
    if (numbers_of(*each)) return {};  // they may change instead
    for (const HXL3_hr_node& entry : each->body->radius_entries)
      if (!entry.r_node.is_satisfied()) return {};
    for (HXL3_d_node* d : held_by(*each))
      if (!d->is_satisfied()) unmet.push_back(d);
    if (unmet.size() > most_unmet) return {};
  }
  if (unmet.empty()) return {};
  const int ring = some.front()->ring;
  const auto is_loose = [&](HXL3_g_node& body) {
    const int found = step_of(body);
    if (found == none || steps_[found].ring != ring) return false;
    prepare(body);
    return true;
  };
  const auto is_in_ring = [&](HXL3_d_node& d) {  // and doesn't lead on to what hangs there
    return std::ranges::none_of(HXL3_free_bodies_at(d), [&](const HXL3_g_node* body) {
      const int found = step_of(*body);
      return found != none && steps_[found].ring > ring;
    });
  };
  return HXL3_correct_nearby(unmet, is_loose, is_in_ring, size_);
}

// What is left to hold within the resolution adds up along a long row, until one of them fits nowhere. All
// before it in the ring then give way by as little.
bool HXL3_outward_order::place_with_earlier(std::span<const step> group, int& last_settled) const {
  const int ring = group.front().ring;
  if (ring == none || number_of(group.front()) - ring < static_cast<int>(HXL3_many)) return false;
  const step* const first = &steps_[ring];
  const int last = number_of(group.back());
  std::vector<HXL3_d_node*> unmet;
  std::ranges::copy_if(held_by(group.front()), std::back_inserter(unmet),
                       [](HXL3_d_node* d) { return !d->is_satisfied(); });
  const auto may_move = [&](HXL3_g_node& body) {
    const int at = step_of(body);
    return at >= ring && at <= last;
  };
  const auto counts = [&](HXL3_d_node& d) {
    return std::ranges::all_of(HXL3_free_bodies_at(d), [&](HXL3_g_node* body) {
      const int at = step_of(*body);
      return at != none && at <= last;
    });
  };
  if (HXL3_correct_nearby(unmet, may_move, counts, size_)) return true;
  if (last_settled != none && last - last_settled < static_cast<int>(HXL3_many)) return false;
  last_settled = last;  // which takes long
  return HXL3_settle_group(linked_in({first, group.data() + group.size()}));
}

// Places what doesn't hold, from inside to outside, until all that hangs on it is in place again.
class HXL3_outward_order::follower {
 public:
  follower(HXL3_outward_order& order, preparation prepare) : order_(order), prepare_(std::move(prepare)) {}
  ~follower() {
    while (!waiting_.empty()) take_next();
  }

  void look_at(const HXL3_changes& changes) {
    if (!changes.are_known()) look_at_all(order_.steps_);
    for (HXL3_v_node* v : changes.constraints()) {
      look_at(*v);
      if (const HXL3_e_node* e = v->as_e_node())
        for (const HXL3_cf_node* link : e->links())
          if (HXL3_v_node* driven = link->variable().main_node()) look_at(*driven);
    }
    for (HXL3_basic_g_node* node : changes.geometry())
      if (HXL3_g_node* g = node->as_any_g_node()) {
        HXL3_for_each_d_node_at(*g, [this](HXL3_d_node& d) { look_at(d, none); });
        look_at_own(*g);
      }
  }
  void look_at_moved() {
    for (const HXL3_g_node* body : moved.bodies) {
      const int at = order_.step_of(*body);
      if (at == none) continue;
      wait_for(order_.group_of(*body));
      look_beyond({&order_.steps_[at], 1});
    }
  }
  void look_at_all(std::span<const step> part) {
    are_all_waiting_ = true;
    for (const step& each : part)
      if (each.body && each.number_in_group == 0) wait_for(order_.number_of(each));
  }

  // Answers the first one that finds no place.
  const step* place_all() {
    while (!waiting_.empty()) {
      const std::span<const step> ring = order_.ring_at(waiting_.top());
      if (ring.front().is_loose() && ring.size() > 1 && correct(ring)) continue;
      while (is_next_in(ring))
        if (const step* lost = place_next()) return lost;
    }
    return nullptr;
  }

  HXL3_linked_bodies moved;  // with all constraints on them

 private:
  // A constraint is kept by the last of the bodies that it joins.
  void look_at(HXL3_d_node& d, int after) {
    int last = none;
    for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) last = std::max(last, order_.group_of(*body));
    if (last > after) wait_for(last);
  }
  void look_at(HXL3_v_node& v) {
    if (HXL3_d_node* d = v.as_d_node()) look_at(*d, none);
    if (HXL3_r_node* r = v.as_r_node()) look_at_own(r->g_node());
  }
  void look_at_own(const HXL3_g_node& g) {
    if (const int own = order_.group_of(g); own != none) wait_for(own);
  }
  void look_beyond(std::span<const step> group) {
    if (are_all_waiting_) return;
    for (const step& each : group)
      HXL3_for_each_d_node_on(*each.body,
                              [&](HXL3_d_node& d) { look_at(d, order_.number_of(group.front())); });
  }

  void wait_for(int first) {
    if (!std::exchange(order_.steps_[first].is_waiting, true)) waiting_.push(first);
  }
  std::span<const step> take_next() {
    const int next = waiting_.top();
    waiting_.pop();
    order_.steps_[next].is_waiting = false;
    return order_.group_at(next);
  }
  bool is_next_in(std::span<const step> ring) const {
    return !waiting_.empty() && &order_.steps_[waiting_.top()] >= ring.data() &&
           &order_.steps_[waiting_.top()] < ring.data() + ring.size();
  }

  bool is_held(std::span<const step> group) const {
    for (const step& each : group)
      for (const HXL3_hr_node& entry : each.body->radius_entries)
        if (!entry.r_node.is_satisfied()) return false;
    const HXL3_tied_numbers* with = order_.numbers_of(group.front());
    return std::ranges::all_of(order_.held_by(group.front()), &HXL3_d_node::is_satisfied) &&
           (!with || std::ranges::all_of(with->equations, &HXL3_e_node::is_satisfied));
  }

  // What hangs on others that have moved goes along. The rest is corrected where it is, if it isn't much.
  bool correct(std::span<const step> ring) {
    std::vector<const step*> unmet;
    while (is_next_in(ring) && unmet.size() <= most_unmet) {
      const std::span<const step> group = take_next();
      const bool was_held = is_held(group);
      if (was_held && !(group.size() == 1 && group.front().is_loose())) continue;
      begin_with(group);
      const bool has_moved = order_.go_along(group, order_.held_by(group.front()));
      if (has_moved) look_beyond(group);
      if (was_held && !has_moved) continue;
      if (!has_moved || !is_held(group)) unmet.push_back(&group.front());
    }
    if (unmet.empty()) return true;
    const auto corrected =
        order_.correct_nearby(unmet, [this](HXL3_basic_g_node& node) { begin_with(node); });
    if (corrected)
      for (const HXL3_g_node* body : *corrected) look_beyond({&order_.steps_[order_.step_of(*body)], 1});
    else if (are_all_waiting_)
      look_at_all(ring);
    else
      for (const step* each : unmet) wait_for(order_.number_of(*each));
    return corrected.has_value();
  }
  const step* place_next() {
    const std::span<const step> group = take_next();
    if (is_held(group)) {
      if (group.size() != 1 || !group.front().is_loose()) return nullptr;
      begin_with(group);
      if (order_.go_along(group, order_.held_by(group.front()))) look_beyond(group);
      return nullptr;
    }
    const std::span<const step> placed = with_few_before(group);
    begin_with(placed);
    if (placed.size() > group.size() ? order_.place_many_at_once(placed) : place(group)) {
      look_beyond(placed);
      return nullptr;
    }
    if (!are_all_waiting_ && group.size() > HXL3_many) order_.stuck_ = group.front().body;
    return &group.front();
  }
  bool place(std::span<const step> group) {
    return order_.place(group, !are_all_waiting_) == HXL3_placed::there ||
           (are_all_waiting_ && order_.place_with_earlier(group, last_settled_));
  }

  // Of hundreds that hold each other, a few were placed first. These have to give way as well.
  std::span<const step> with_few_before(std::span<const step> group) const {
    if (are_all_waiting_ || group.size() <= HXL3_many) return group;
    const std::span<const step> ring = order_.ring_at(order_.number_of(group.front()));
    return ring.size() <= group.size() + HXL3_few ? ring : group;
  }

  void begin_with(std::span<const step> group) {
    for (const step& each : group) begin_with(*each.body);
    if (const HXL3_tied_numbers* with = order_.numbers_of(group.front()))
      for (HXL3_variable_g_node* number : with->numbers) {
        prepare_(*number);
        moved.numbers.push_back(number);
      }
  }
  void begin_with(HXL3_basic_g_node& node) {
    HXL3_g_node& body = *node.as_any_g_node();
    if (std::exchange(order_.steps_[order_.step_of(body)].last_pass, order_.pass_) == order_.pass_) return;
    prepare_(body);
    moved.bodies.push_back(&body);
    HXL3_for_each_d_node_on(body, [this](HXL3_d_node& d) { moved.constraints.push_back(&d); });
  }

  struct comes_later {
    const HXL3_outward_order& order;
    bool operator()(int a, int b) const {
      return std::pair(order.steps_[a].is_loose(), a) > std::pair(order.steps_[b].is_loose(), b);
    }
  };

  HXL3_outward_order& order_;
  const preparation prepare_;
  bool are_all_waiting_ = false;  // that haven't been placed yet
  int last_settled_ = none;       // with all before it
  std::priority_queue<int, std::vector<int>, comes_later> waiting_{comes_later{order_}};
};

namespace {

// One of two that are tied now lies in quite another direction from the other.
bool has_passed_others(const HXL3_linked_bodies& moved) {
  constexpr double far_round = 0.87;  // cosine
  const auto place_before = [](HXL3_g_node& end) {
    const HXL3_g_node* body = HXL3_free_body_of(end);
    const HXL3_transform_3d* const within = HXL3_motion_within_set(end);
    const HXL3_vec_3d now = end.geometry->position();
    const HXL3_vec_3d in_body =
        body ? body->geometry->current_transform().inverse().apply_to_point(now) : now;
    return within ? within->inverse().apply_to_point(in_body) : in_body;
  };
  return std::ranges::any_of(moved.constraints, [&](const HXL3_d_node* d) {
    HXL3_g_node &end1 = *d->g_node_1(), &end2 = *d->g_node_2();
    if (!end1.has_type(centred) || !end2.has_type(centred)) return false;
    const HXL3_vec_3d before = place_before(end2) - place_before(end1),
                      now = end2.geometry->position() - end1.geometry->position();
    return dot(before, now) < far_round * length(before) * length(now) - HXL3_linear_resolution();
  });
}

}  // namespace

// From where all were, in steps that get longer. What others hold goes on as in the last one.
bool HXL3_outward_order::lead(follower& concerned, HXL3_value_steps& values, const HXL3_changes& changes) {
  bool is_placed = true;
  for (double last = 0.0, part = 0.0; part < 1.0 && is_placed;) {
    const double next = values.part_after(part);
    std::unordered_map<const HXL3_g_node*, HXL3_transform_3d> before;
    for (HXL3_g_node* body : concerned.moved.bodies) {
      const HXL3_transform_3d motion = last_motion_of(*body);
      before[body] = body->geometry->current_transform().inverse();
      const int at = step_of(*body);
      if (part == 0.0 || at == none || steps_[at].is_loose()) continue;
      const HXL3_vec_3d now = body->centroid();
      const HXL3_vec_3d gone = now - motion.inverse().apply_to_point(now);
      const double farther = (next - part) / (part - last);
      carry({&steps_[at], 1}, HXL3_transform_3d::translation_by(farther * gone));
    }
    before_pass_ = std::move(before);
    values.go_to(next);
    concerned.look_at(changes);
    concerned.look_at_moved();
    is_placed = !concerned.place_all();
    last = std::exchange(part, next);
  }
  before_pass_.clear();
  values.go_to(1.0);
  return is_placed;
}

std::optional<HXL3_linked_bodies> HXL3_outward_order::follow(const HXL3_changes& changes,
                                                             const preparation& prepare) {
  ++pass_;
  stuck_ = nullptr;
  follower concerned(*this, prepare);
  HXL3_value_steps values(changes);
  const HXL3_linked_bodies& moved = concerned.moved;
  concerned.look_at(changes);
  const bool is_placed = !concerned.place_all();
  const bool may_be_led = values.are_any() && moved.bodies.size() <= HXL3_many;
  if (may_be_led && (!is_placed || has_passed_others(moved))) {
    const HXL3_kept_places reached(moved);
    const auto return_all = [&moved] {
      for (HXL3_g_node* body : moved.bodies) HXL3_put(*body, {});
    };
    return_all();
    if (!lead(concerned, values, changes)) {
      return_all();
      reached.put_back();
      if (!is_placed) return {};
    }
  } else if (!is_placed) {
    return {};
  }
  // What drives nothing, and the radius of what can't grow.
  for (HXL3_v_node* v : changes.constraints())
    if (!v->as_d_node() && !v->is_satisfied()) return {};
  return std::move(concerned.moved);
}

const HXL3_outward_order::step* HXL3_outward_order::place_all(std::span<const step> part) {
  follower all(*this, {});
  all.look_at_all(part);
  return all.place_all();
}
