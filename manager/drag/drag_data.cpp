#include "drag/drag_data.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

namespace {

// A side that stands on a table is where it has to be, but the body may still slide there.
bool moves_about_members(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  return set && set->geometry->dof_of_set_is_6() && HXL3_rigid_freedoms_of_geometries(set->own_members()) > 0;
}

// How far a body extends around its centre.
double own_reach_of(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  if (!set) return 0.0;
  double reach = 0.0;
  const HXL3_vec_3d centre = set->centroid();
  for (const HXL3_si_node& entry : set->member_list)
    reach = std::max(reach, distance(centre, entry.member.geometry->position()));
  return reach;
}

// Fixed geometry that is dragged itself goes where the hand takes it, and is fixed there, and so does a fixed
// body. What is held to one stays with it. Other fixed members of a dragged body stay where they are: about a
// curve or a surface it can't even turn.
class let_go {
 public:
  explicit let_go(const std::vector<HXL3_g_node*>& nodes) {
    for (HXL3_g_node* node : nodes)
      if (!node->as_set_g_node()) release(*node);
    const auto holds_all = [](const HXL3_g_node* member) {
      return member->is_itself_fixed && member->geometry->n_dof() == 6;
    };
    for (HXL3_g_node* node : nodes) {
      HXL3_set_g_node* set = node->as_set_g_node() ? node->as_set_g_node() : node->rigid_set();
      if (set && std::ranges::none_of(set->own_members(), holds_all)) release(*set);
    }
  }
  ~let_go() {
    for (HXL3_g_node* node : released_) node->is_itself_fixed = true;
  }
  bool has_any() const { return !released_.empty(); }
  let_go(const let_go&) = delete;
  let_go& operator=(const let_go&) = delete;

 private:
  void release(HXL3_g_node& node) {
    if (!node.is_itself_fixed) return;
    node.is_itself_fixed = false;
    released_.push_back(&node);
  }

  std::vector<HXL3_g_node*> released_;
};

// Skew axes may have become so nearly parallel that their distance is measured side by side. Whatever else
// doesn't hold after a step is only rounded.
bool have_lost_distance(const HXL3_d_node* d) {
  return (d->is_dimension(HXL3_DISTANCE) || d->is_dimension(HXL3_TANGENT)) &&
         d->g_node_1()->geometry->has_axis() && d->g_node_2()->geometry->has_axis() && !d->is_satisfied();
}

// Also by constraints that are left out of a contradiction.
void for_each_constraint_on(HXL3_g_node& body, auto step) {
  HXL3_for_each_in_body(body, [&step](const HXL3_g_node& node) {
    HXL3_for_each_d_node_at(node, step);
    for (const HXL3_h_node& half : node.set_aside_h_nodes) step(half.d_node());
  });
}

}  // namespace

// --- What may move ---

HXL3_drag_data::HXL3_drag_data(std::span<HXL3_g_node* const> dragged, HXL3_drag_settings asked)
    : settings(asked), dragged_(dragged.begin(), dragged.end()) {}

bool HXL3_drag_data::is_dragged(const HXL3_g_node& body) const {
  return std::ranges::count(dragged_bodies_, &body) > 0;
}

void HXL3_drag_data::take_hold() {
  for (HXL3_g_node* node : dragged_)
    if (!is_dragged(*node->set_or_self())) dragged_bodies_.push_back(node->set_or_self());
  const let_go free_to_move(moves_fixed ? dragged_ : std::vector<HXL3_g_node*>{});
  const bool drags_fixed = free_to_move.has_any();
  find_linked(drags_fixed);
  if (variables_.empty()) led_.find(linked_);
  if (!led_.are_none()) find_linked(drags_fixed);  // those that go as one join in together
  size_ = linked_.size();
  for (HXL3_g_node* body : linked_.bodies)
    arm_ = std::max(
        arm_, distance(body->centroid(), led_.representative_of(body)->centroid()) + own_reach_of(*body));
  if (HXL3_is_zero_length(arm_)) arm_ = 0.1 * size_;
  add_next_bodies();
}

// All that hangs together with the dragged geometry, up to what can't move. What doesn't hold now is left
// out, or nothing would move.
void HXL3_drag_data::find_linked(bool drags_fixed) {
  linked_ = {};
  levels_.clear();
  constraint_counts_.clear();
  const auto can_move = [this, drags_fixed](HXL3_g_node* body) {
    if (stays(*body)) return false;
    return drags_fixed || body->solve_state != HXL3_solve_state::held ||
           (is_dragged(*body) && moves_about_members(*body));
  };
  const auto holds_on_some_side = [](HXL3_d_node& d) {
    if (d.is_satisfied()) return true;
    HXL3_read_sides(d);
    return d.is_satisfied();
  };
  const auto counts = [&](HXL3_d_node& d) {
    return (drags_fixed || !d.between_known) && HXL3_is_asked(d) && holds_on_some_side(d);
  };

  std::unordered_set<const HXL3_g_node*> reached;
  std::unordered_set<const HXL3_d_node*> entered;
  const auto enter = [&](HXL3_g_node* body, int level) {
    if (!can_move(body) || reached.contains(body)) return;
    for (HXL3_g_node* each : led_.led_by(body)) {
      reached.insert(each);
      linked_.bodies.push_back(each);
      levels_.push_back(level);
    }
  };
  const auto enter_constraint = [&](HXL3_d_node& d, int level) {
    if (!entered.insert(&d).second) return;
    HXL3_read_sides(d);  // the evaluation may have led to others than it was drawn on
    linked_.constraints.push_back(&d);
    if (HXL3_variable_g_node* variable = d.variable_node()) enter_variable(*variable);
    for (HXL3_g_node* body : HXL3_free_bodies_at(d)) enter(body, level + 1);
  };
  for (HXL3_g_node* body : dragged_bodies_) enter(body, 0);
  std::size_t next_variable = 0;
  for (std::size_t i = 0; i < linked_.bodies.size(); ++i) {
    for_each_constraint_on(*linked_.bodies[i], [&](HXL3_d_node& d) {
      if (counts(d)) enter_constraint(d, levels_[i]);
    });
    for (; next_variable < variables_.size(); ++next_variable)
      for (const HXL3_cf_node& link : variables_[next_variable]->links)
        if (HXL3_d_node* driven = link.partner.as_d_node()) enter_constraint(*driven, levels_[i]);
    constraint_counts_.push_back(linked_.constraints.size());
  }
}

// --- Who gives way ---

HXL3_linked_bodies HXL3_drag_data::take_more() {
  if (!is_enough_ && moving_.bodies.size() < linked_.bodies.size()) return add_next_bodies();
  went_on_ = goes_on_;
  if (!moving_.bodies.empty()) trail_.lead_to(hand(), left_, moving_, variables_);
  return {};
}

// Also where it hangs on what has stood still so far.
void HXL3_drag_data::take_what_has_changed() {
  const std::span others = std::span(linked_.constraints).subspan(moving_.constraints.size());
  for (HXL3_d_node* d : others) d->update_from_application();
  const HXL3_changes& changes = HXL3_current_graph().changes;
  if (changes.are_none() || std::ranges::all_of(others, &HXL3_d_node::is_satisfied)) return;
  while (moving_.bodies.size() < linked_.bodies.size()) add_next_bodies();
}

// All that are as far away join in together. Equations may tie any of them, and what lies on a curve hangs on
// all that shape it.
HXL3_linked_bodies HXL3_drag_data::add_next_bodies() {
  const std::size_t all = linked_.bodies.size(), before = moving_.bodies.size();
  const bool is_by_need =
      settings.mode == HXL3_DRAG_MINIMUM_MOVE && variables_.empty() &&
      std::ranges::none_of(linked_.constraints, [](const HXL3_d_node* d) { return d->is_dependence(); });
  std::size_t count = is_by_need ? std::min(std::max<std::size_t>(1, 2 * before), all) : all;
  while (count > 0 && count < all && levels_[count] == levels_[count - 1]) ++count;
  HXL3_linked_bodies next;
  next.bodies.assign(linked_.bodies.begin() + before, linked_.bodies.begin() + count);
  next.constraints.assign(linked_.constraints.begin() + moving_.constraints.size(),
                          linked_.constraints.begin() + (count > 0 ? constraint_counts_[count - 1] : 0));
  moving_.add(next);
  find_felt();
  can_settle_ = true;
  return next;
}

void HXL3_drag_data::find_felt() {
  felt_.clear();
  std::ranges::copy_if(moving_.constraints, std::back_inserter(felt_),
                       [this](const HXL3_d_node* d) { return !led_.are_joined_by(*d); });
}

// Where a value has changed, they no longer go as one.
void HXL3_drag_data::part_changed() {
  const auto has_changed = [this](HXL3_d_node* d) { return led_.are_joined_by(*d) && !d->is_satisfied(); };
  if (led_.are_none() || HXL3_current_graph().changes.are_none() ||
      std::ranges::none_of(moving_.constraints, has_changed))
    return;
  led_.forget();
  find_felt();
}

void HXL3_drag_data::enter_variable(HXL3_variable_g_node& variable) {
  HXL3_v_node* main = variable.main_node();
  const bool is_radius = main && main->as_r_node();
  if (is_radius || std::ranges::count(variables_, &variable) > 0) return;
  variables_.push_back(&variable);
  for (const HXL3_cf_node& link : variable.links) {
    HXL3_e_node* equation = link.partner.as_e_node();
    if (!equation || std::ranges::count(equations_, equation) > 0) continue;
    equations_.push_back(equation);
    for (const HXL3_cf_node* term : equation->links()) enter_variable(term->variable());
  }
}

// --- A step ---

void HXL3_drag_data::follow_hand() {
  has_contradiction_ = false;
  is_enough_ = settings.mode == HXL3_DRAG_MINIMUM_MOVE || moving_.bodies.size() == linked_.bodies.size();
  if (!is_enough_) return;
  const let_go free_to_move(moves_fixed ? dragged_ : std::vector<HXL3_g_node*>{});
  if (moving_.bodies.empty()) return;
  part_changed();
  if (trail_.is_empty()) trail_.lead_to(hand_now(), 0.0, moving_, variables_);
  trail_.go_on(hand(), moving_, variables_, size_);
  const HXL3_kept_places start(moving_with_numbers());
  take_step(start);
  const bool is_cut_short = is_enough_ && !has_contradiction_ && goes_on_ && !comes_back_;
  const bool is_led = !dragged_.front()->move_record;  // else it shall be there at once
  const bool hand_stands = HXL3_is_zero_length(trail_.way());
  const bool are_few = moving_.bodies.size() <= HXL3_few;  // else each part of the way takes long
  if (is_cut_short && !went_on_ && is_led && !hand_stands && are_few) go_in_parts(start);
}

void HXL3_drag_data::take_step(const HXL3_kept_places& start) {
  go_to_hand();
  if (trail_.left() > HXL3_linear_resolution()) come_off_dead_end(start);
  come_back_to_hand(start);
  if (is_enough_ && !has_contradiction_) settle();
  if (!is_enough_ || has_contradiction_ || std::ranges::none_of(moving_.constraints, have_lost_distance))
    return;
  // The next evaluation would move them. So they stay, and the hand goes on alone.
  start.put_back();
  left_ = trail_.left() + trail_.way();
}

struct HXL3_drag_data::outcome {
  HXL3_kept_places places;
  double left;
  bool goes_on;
};

HXL3_drag_data::outcome HXL3_drag_data::reached() const {
  return {HXL3_kept_places(moving_with_numbers()), left_, goes_on_};
}

void HXL3_drag_data::return_to(const outcome& reached) {
  reached.places.put_back();
  left_ = reached.left;
  goes_on_ = reached.goes_on;
  is_enough_ = true;
  has_contradiction_ = false;
}

// Close to where a crank turns over, it goes far for a short step of the hand, and had to stop on its way. If
// it gets to the hand by smaller steps, nothing leaps. But along a flat wedge, these would lead it too far.
void HXL3_drag_data::go_in_parts(const HXL3_kept_places& start) {
  const outcome whole = reached();
  const HXL3_drag_trail trail = trail_;
  start.put_back();
  if (follow_in_parts() && trail.way_from_last(moving_) <= trail.longest_swing(size_)) return;
  trail_ = trail;
  stop_hand_at(1.0);
  if (is_enough_ || has_contradiction_)
    return_to(whole);
  else
    start.put_back();
}

bool HXL3_drag_data::follow_in_parts() {
  constexpr double shorter = 1.0 / 8.0, shortest = shorter * shorter;
  double part = shorter;
  for (double gone = 0.0; gone < 1.0;) {
    stop_hand_at(gone + part);
    trail_.go_on(hand(), moving_, variables_, size_);
    const HXL3_kept_places start(moving_with_numbers());
    take_step(start);
    if (!is_enough_ || has_contradiction_) return false;
    if (goes_on_) {
      if (part == shortest) return false;
      part = shortest;
      start.put_back();
      continue;
    }
    const bool is_led_away = left_ > std::max(trail_.left(), HXL3_linear_resolution());
    if (is_led_away) return false;
    trail_.lead_to(hand(), left_, moving_, variables_);
    gone += part;
  }
  return left_ <= HXL3_linear_resolution();
}

// Where the hand was out of reach, a crank may stand at its dead centre, and an arm is stretched: from there
// two ways lead back. They take the one on whose side they began.
void HXL3_drag_data::come_off_dead_end(const HXL3_kept_places& start) {
  const double left = left_, resolution = HXL3_linear_resolution();
  const bool is_in_reach = left <= resolution;
  if (!is_enough_ || has_contradiction_ || !(is_in_reach || trail_.has_stood())) return;
  const double gone = trail_.way_from_last(moving_);
  const outcome before = reached();
  start.put_back();
  slide_home(trail_.way(), false);
  go_to_hand();
  // What merely stands on has gained nothing by it.
  const double more = before.goes_on ? trail_.way() : resolution;  // what still goes on isn't there yet
  const double most_left = is_in_reach || gone > resolution ? left + more : left - resolution;
  const double longest_way = std::max(trail_.longest_way(size_), gone + more);
  if (!is_enough_ || has_contradiction_ || left_ > most_left || trail_.way_from_last(moving_) > longest_way)
    return_to(before);
}

// Led round beyond its reach, a linkage may hang in another valley when the hand comes back. It leaves that
// the way that it came, step by step, for all to see. What the hand turns is farther from it for that.
void HXL3_drag_data::come_back_to_hand(const HXL3_kept_places& start) {
  constexpr double can_be_seen = 1e-4;  // of the size: less isn't worth a way that may be long
  const bool has_hung = std::exchange(comes_back_, false);
  const double left = left_, least = std::max(HXL3_linear_resolution(), can_be_seen * size_);
  if (!is_enough_ || has_contradiction_ || left <= least || (goes_on_ && !has_hung) ||
      turning_ == turning::none || !trail_.has_led_nearer(hand(), left))
    return;
  const HXL3_linked_bodies all = moving_with_numbers();
  const HXL3_kept_places hanging(all);
  start.put_back();
  const std::optional<double> left_there = trail_.go_back(hand(), all, size_);
  if (!left_there) return hanging.put_back();
  const HXL3_kept_places on_the_way(all);
  go_to_hand();
  if (is_enough_ && !has_contradiction_ && left_ < HXL3_drag_trail::clearly_nearer * left) return;
  on_the_way.put_back();
  left_ = *left_there;
  comes_back_ = is_enough_ = true;
  has_contradiction_ = false;
}

HXL3_linked_bodies HXL3_drag_data::moving_with_numbers() const {
  HXL3_linked_bodies all = moving_;
  all.numbers = variables_;
  return all;
}

// A body that can't tell how far it reaches has some say, too.
double HXL3_drag_data::felt_reach_of(HXL3_g_node& body) const {
  return std::max(own_reach_of(body), 0.1 * arm_);
}
