/*
 * Finds constraints that can't hold together, chooses what to give up, and keeps that out of the
 * way while the rest is placed. The two searches, find_more and find_beside_placed, end in take_up
 * or open_ring, which note reasons in blamed_, geometry that stays in left_ and constraints to
 * drop in out_. find_more passes over what is in left_ and out_, so calling it again finds further
 * contradictions. take_out acts on these records and put_back undoes it, while forget drops the
 * records too.
 */
#include "numeric/bodies/contradictions.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "foundation/undoable.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/joint_search.h"
#include "numeric/bodies/mobility.h"
#include "numeric/bodies/plane_rings.h"

namespace {

bool contains(const auto& nodes, const auto* node) { return std::ranges::find(nodes, node) != nodes.end(); }

bool has_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return !d || !d->is_logical();
}

// Of the constraints on each node.
std::unordered_map<const HXL3_basic_g_node*, int> count_ties(const std::vector<HXL3_v_node*>& constraints) {
  std::unordered_map<const HXL3_basic_g_node*, int> counts;
  for (HXL3_v_node* v : constraints)
    for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v)) ++counts[node];
  return counts;
}

// Those that the constraints join.
void keep_joined(HXL3_linked_nodes& linked) {
  const auto counts = count_ties(linked.constraints);
  std::erase_if(linked.nodes, [&counts](HXL3_basic_g_node* node) { return !counts.contains(node); });
}

// What the others contradict each other without has no part in it. There may be more of that than a balance
// of pulls can tell apart.
void leave_out_innocent(HXL3_linked_nodes& contradicting) {
  constexpr std::size_t most = 60;  // each is left out by itself
  if (contradicting.constraints.size() > most || (std::ranges::all_of(contradicting.constraints, has_value) &&
                                                  HXL3_mobility(contradicting).freedoms_taken_twice() == 1))
    return;
  // Of several contradictions, that which is closest to what is known.
  std::ranges::stable_sort(contradicting.constraints, std::greater(),
                           [](HXL3_v_node* v) { return HXL3_nodes_at(*v).size(); });
  // Tries the group without one constraint at a time. If the rest no longer contradicts, that one
  // is needed. Otherwise the group shrinks to what still contradicts. With D, A, B, C, where the
  // last three contradict, leaving out D finds A, B and C; then each of these proves needed, and i
  // runs to 3.
  for (std::size_t i = 0; i < contradicting.constraints.size();) {
    HXL3_linked_nodes others = contradicting;
    others.constraints.erase(others.constraints.begin() + i);
    std::vector<HXL3_v_node*> left = HXL3_mobility(others).find_contradicting();
    if (left.empty()) {
      ++i;
      continue;
    }
    std::erase_if(contradicting.constraints, [&](HXL3_v_node* v) { return !contains(left, v); });
    i = 0;
  }
  keep_joined(contradicting);
}

bool is_said_by(const std::vector<HXL3_v_node*>& some, HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  if (!d) return false;
  // The ends are put in pointer order, so a constraint from a to b matches one from b to a. Given
  // a list, minmax returns copies, not references into it.
  const auto ends_of = [](const HXL3_d_node& joining) {
    return std::minmax({joining.given_g_node_1(), joining.given_g_node_2()});
  };
  const std::pair<HXL3_g_node*, HXL3_g_node*> ends = ends_of(*d);
  return std::ranges::any_of(some, [&](HXL3_v_node* each) {
    const HXL3_d_node* other = each->as_d_node();
    return other && ends_of(*other) == ends && HXL3_say_the_same(*d, *other);
  });
}

void leave_out_repeated(std::vector<HXL3_v_node*>& constraints) {
  std::vector<HXL3_v_node*> once;
  for (HXL3_v_node* v : constraints)
    if (!is_said_by(once, *v)) once.push_back(v);
  constraints = std::move(once);
}

// They have no sides, and nothing turns round.
bool is_about_points(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  if (!d || d->variable_link) return false;
  const auto is_point = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::point; };
  const int points = int{is_point(d->given_g_node_1())} + int{is_point(d->given_g_node_2())};
  return points == 2 || (points == 1 && d->is_dimension(HXL3_COINCIDENT));
}

// One of them says only what the others say, too, or there is no value that could be changed.
bool is_one_too_many(const HXL3_linked_nodes& contradicting) {
  // Points alone are judged by a test of their own. take_up turns the answer into over_defined or
  // inconsistent_dimensions.
  if (std::ranges::all_of(contradicting.constraints, is_about_points))
    return HXL3_mobility(contradicting).are_points_held_twice();
  return std::ranges::none_of(contradicting.constraints, has_value) ||
         HXL3_mobility(contradicting).freedoms_taken_twice() > 0;
}

// Of what the worst of them joins, as it was drawn, that on which the fewest others hang.
HXL3_basic_g_node& who_stays(const HXL3_linked_nodes& contradicting, const HXL3_linked_nodes& linked) {
  HXL3_v_node* worst = nullptr;
  {
    const HXL3_phase_scope as_drawn(0);
    worst = HXL3_mobility(contradicting).find_worst();
  }
  const auto counts = count_ties(linked.constraints);
  const auto by_ties = [&counts](HXL3_basic_g_node* node) {
    // The smallest stays: first what as_any_g_node gives a geometry for, then what has the fewest
    // constraints in the whole linked group, then the highest number. Of two with 2 constraints
    // each, numbered 4 and 9, -9 is less than -4, so 9 stays.
    return std::tuple(node->as_any_g_node() == nullptr, counts.at(node), -node->number);
  };
  std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*worst);
  std::erase_if(joined, [&](HXL3_basic_g_node* node) { return !contains(contradicting.nodes, node); });
  return **std::ranges::min_element(joined.empty() ? contradicting.nodes : joined, {}, by_ties);
}

// For a few it is soon found out.
bool has_other_place(const std::vector<HXL3_v_node*>& contradicting) {
  constexpr std::size_t most = 30;
  // Above 30 the answer is no without a search, and find_beside_placed then takes the
  // contradiction up.
  if (contradicting.size() > most) return false;
  HXL3_linked_bodies few;
  for (HXL3_v_node* v : contradicting)
    if (HXL3_d_node* d = v->as_d_node()) {
      few.constraints.push_back(d);
      for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
        if (!contains(few.bodies, body)) few.bodies.push_back(body);
    }
  return HXL3_has_joint_place(few);
}

}  // namespace

HXL3_solve_state HXL3_contradictions::reason_of(const HXL3_v_node& v) const {
  const auto found = std::ranges::find(blamed_, &v, &blamed::node);
  if (found != blamed_.end()) return found->reason;
  return HXL3_solve_state::solved;
}

HXL3_solve_state HXL3_contradictions::reason_of(const HXL3_basic_g_node& node) const {
  const auto found = std::ranges::find(blamed_, &node, &blamed::node);
  return found != blamed_.end() ? found->reason : HXL3_solve_state::solved;
}

bool HXL3_contradictions::is_left(const HXL3_basic_g_node& node) const { return contains(left_, &node); }
// Also while that is fixed.
bool HXL3_contradictions::touches_left(HXL3_v_node& v) const {
  if (const HXL3_d_node* d = v.as_d_node())
    return std::ranges::any_of(HXL3_ends_of(*d),
                               [this](HXL3_g_node* end) { return end && is_left(*end->set_or_self()); });
  return std::ranges::any_of(HXL3_nodes_at(v), [this](auto* node) { return is_left(*node); });
}
bool HXL3_contradictions::is_out(const HXL3_v_node& v) const { return contains(out_, &v); }

bool HXL3_contradictions::find_more(const HXL3_node_lists& lists) {
  bool do_all_hold = true;
  HXL3_for_each_v_node(lists, [&](HXL3_v_node& v) {
    do_all_hold &= v.between_known || v.is_internal() || is_out(v) || HXL3_does_hold(&v);
  });
  if (do_all_hold) return false;
  bool has_found = false;
  for (HXL3_linked_nodes& linked : HXL3_find_linked_nodes(lists)) {
    // With what stays gone from the nodes and what is out gone from the constraints, the mobility
    // sees the group as take_out will leave it.
    std::erase_if(linked.nodes, [this](HXL3_basic_g_node* node) { return is_left(*node); });
    std::erase_if(linked.constraints, [this](HXL3_v_node* v) { return v->is_internal() || is_out(*v); });
    if (std::ranges::all_of(linked.constraints, HXL3_does_hold)) continue;
    std::vector<HXL3_v_node*> contradicting = HXL3_mobility(linked).find_contradicting();
    // No short circuit here: each group that doesn't hold gets its turn, even after one was found.
    has_found |= take_up(std::move(contradicting), linked);
  }
  return has_found;
}

bool HXL3_contradictions::find_beside_placed(const HXL3_lost_bodies& lost) {
  if (lost.bodies.empty()) return false;
  const auto leads_there = [&lost](HXL3_v_node* v) {
    return std::ranges::any_of(lost.bodies, [v](auto* body) { return contains(HXL3_nodes_at(*v), body); });
  };
  const HXL3_linked_nodes& around = lost.around;
  // An impossible ring is looked for first. It is opened only where a constraint outside the ring
  // needs the body, too; the first such ring ends the search.
  for (HXL3_basic_g_node* body : lost.bodies) {
    const std::vector<HXL3_d_node*> ring =
        HXL3_find_impossible_ring(*body->as_any_g_node(), around.constraints);
    const auto needs_place = [&](HXL3_v_node* v) {
      return contains(HXL3_nodes_at(*v), body) && !contains(ring, v);
    };
    if (ring.empty() || std::ranges::none_of(around.constraints, needs_place)) continue;
    open_ring(ring);
    return true;
  }
  // Without such a ring, this goes on for points alone. The balance is found from the lost bodies
  // and the constraints at them, then handed to the mobility of everything around.
  HXL3_linked_nodes alone{lost.bodies, {}};
  std::ranges::copy_if(around.constraints, std::back_inserter(alone.constraints), leads_there);
  if (!std::ranges::all_of(alone.constraints, is_about_points)) return false;
  const HXL3_group_places balanced = HXL3_mobility(alone).find_balance();
  std::vector<HXL3_v_node*> contradicting = HXL3_mobility(around).find_contradicting(balanced);
  // take_up comes last since it changes the records: before that, the contradiction must be of
  // points alone, and has_other_place must have found nothing.
  return !contradicting.empty() && std::ranges::all_of(contradicting, is_about_points) &&
         !has_other_place(contradicting) && take_up(std::move(contradicting), around);
}

// Others need the body elsewhere. Without one of the distances, that which is furthest from how it was drawn,
// they can all hold. If it stayed where it was, perhaps askew, its neighbours had no place.
void HXL3_contradictions::open_ring(const std::vector<HXL3_d_node*>& ring) {
  // Stays the choice if no distance in the ring has a stated value. The ring can't be empty here.
  HXL3_d_node* worst = ring.front();
  double most = -1.0;
  const HXL3_phase_scope as_drawn(0);
  for (HXL3_d_node* d : ring) {
    blamed_.push_back({d, HXL3_solve_state::over_defined});
    double value = 0.0;
    if (!d->is_dimension(HXL3_DISTANCE) || !d->stated_value(value)) continue;
    const HXL3_geometry &first = *d->given_g_node_1()->geometry, &second = *d->given_g_node_2()->geometry;
    // Measured along the direction of the first geometry. The side doesn't count: drawn at -12
    // with 10 stated, the error is 2. As most starts at -1, even a distance with no error replaces
    // the default.
    const double drawn = dot(second.position() - first.position(), first.direction());
    const double error = std::abs(std::abs(drawn) - std::abs(value));
    if (error > most) worst = d, most = error;
  }
  out_.push_back(worst);
}

bool HXL3_contradictions::take_up(std::vector<HXL3_v_node*> contradicting, const HXL3_linked_nodes& linked) {
  HXL3_linked_nodes few{linked.nodes, std::move(contradicting)};
  // Repeats go first, as two that say the same could stand in for each other when
  // leave_out_innocent tries them singly.
  leave_out_repeated(few.constraints);
  keep_joined(few);
  leave_out_innocent(few);
  if (few.constraints.empty()) return false;
  // What stays of another contradiction may leave no place for its neighbours.
  const std::size_t out_before = out_.size();
  std::ranges::copy_if(few.constraints, std::back_inserter(out_),
                       [this](HXL3_v_node* v) { return touches_left(*v); });
  // Dropping what touches geometry that already stays is enough for this turn: nothing is blamed
  // and nothing new stays.
  if (out_.size() > out_before) return true;
  HXL3_basic_g_node& stays = who_stays(few, linked);
  const HXL3_solve_state reason =
      is_one_too_many(few) ? HXL3_solve_state::over_defined : HXL3_solve_state::inconsistent_dimensions;
  // Repeats come back only after the reason and the geometry that stays are settled, since they
  // would count as constraints too many. From here they are blamed like those they repeat, and
  // dropped where they join what stays.
  for (HXL3_v_node* v : linked.constraints)
    if (!contains(few.constraints, v) && is_said_by(few.constraints, *v)) few.constraints.push_back(v);
  for (const HXL3_v_node* v : few.constraints) blamed_.push_back({v, reason});
  blamed_.push_back({&stays, reason});
  leave(stays, linked, few.constraints);
  return true;
}

// What holds it to known geometry can't be kept either.
void HXL3_contradictions::leave(HXL3_basic_g_node& node, const HXL3_linked_nodes& linked,
                                const std::vector<HXL3_v_node*>& contradicting) {
  // Comes first, so that is_left is true of this node in the test below.
  left_.push_back(&node);
  for (HXL3_v_node* v : linked.constraints) {
    const std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*v);
    if (!contains(joined, &node)) continue;
    // With P to Q, Q to R and R to P contradicting and P staying, P to Q and R to P go out, while
    // Q to R is kept. A constraint outside the contradiction goes out too if everything it joins
    // stays.
    const bool is_alone = std::ranges::all_of(joined, [this](auto* other) { return is_left(*other); });
    if (is_alone || contains(contradicting, v)) out_.push_back(v);
  }
}

void HXL3_contradictions::take_out(HXL3_node_lists& lists) {
  (void)lists;
  // fixed_ notes just those that were free, so put_back releases no geometry that was fixed
  // before.
  for (HXL3_basic_g_node* node : left_)
    if (HXL3_g_node* g = node->as_any_g_node(); g && g->raw_level == HXL3_level::free) {
      g->toggle_fixed();
      fixed_.push_back(g);
    }
  // A constraint that is neither a d node nor an r node stays in its list. It remains in out_, so
  // find_more still passes over it.
  for (HXL3_v_node* v : out_)
    if (HXL3_d_node* d = v->as_d_node()) {
      d->set_aside(HXL3_solve_state::not_changed);
      d->move_to_list(&constraints_out_);
    } else if (HXL3_r_node* r = v->as_r_node()) {
      r->set_aside(HXL3_solve_state::not_changed);
      r->move_to_list(&radii_out_);
    }
}

// The records stay, so reason_of still answers and take_out can be called again.
void HXL3_contradictions::put_back(HXL3_node_lists& lists) {
  for (HXL3_g_node* g : fixed_) g->release_fixed();
  fixed_.clear();
  for (HXL3_d_node& d : constraints_out_) d.restore_set_aside();
  for (HXL3_r_node& r : radii_out_) r.restore_set_aside();
  constraints_out_.move_all_to(lists.d_nodes);
  radii_out_.move_all_to(lists.r_nodes);
}

void HXL3_contradictions::forget(HXL3_node_lists& lists) {
  put_back(lists);
  blamed_.clear();
  left_.clear();
  out_.clear();
}
