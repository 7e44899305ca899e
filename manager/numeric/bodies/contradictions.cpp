#include "numeric/bodies/contradictions.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

#include "foundation/undoable.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/mobility.h"

namespace {

bool contains(const auto& nodes, const auto* node) { return std::ranges::find(nodes, node) != nodes.end(); }

bool has_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return !d || !d->is_logical();
}

bool is_joined_by(const std::vector<HXL3_v_node*>& some, const HXL3_basic_g_node& node) {
  return std::ranges::any_of(some, [&node](HXL3_v_node* v) { return contains(HXL3_nodes_at(*v), &node); });
}

// What the others contradict each other without has no part in it. There may be more of that than a balance
// of pulls can tell apart.
void leave_out_innocent(HXL3_linked_nodes& contradicting) {
  constexpr std::size_t most = 60;  // each is left out by itself
  if (contradicting.constraints.size() > most || (std::ranges::all_of(contradicting.constraints, has_value) &&
                                                  HXL3_mobility(contradicting).freedoms_taken_twice() == 1))
    return;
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
  std::erase_if(contradicting.nodes,
                [&](HXL3_basic_g_node* node) { return !is_joined_by(contradicting.constraints, *node); });
}

bool is_said_by(const std::vector<HXL3_v_node*>& some, HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  return d && std::ranges::any_of(some, [d](HXL3_v_node* other) {
           return other->as_d_node() && HXL3_say_the_same(*d, *other->as_d_node());
         });
}

void leave_out_repeated(std::vector<HXL3_v_node*>& constraints) {
  std::vector<HXL3_v_node*> once;
  for (HXL3_v_node* v : constraints)
    if (!is_said_by(once, *v)) once.push_back(v);
  constraints = std::move(once);
}

// One of them says only what the others say, too, or there is no value that could be changed.
bool is_one_too_many(const HXL3_linked_nodes& contradicting) {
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
  const auto by_ties = [&linked](HXL3_basic_g_node* node) {
    const auto is_tied = [node](HXL3_v_node* v) { return contains(HXL3_nodes_at(*v), node); };
    return std::tuple(node->as_any_g_node() == nullptr, std::ranges::count_if(linked.constraints, is_tied),
                      -node->number);
  };
  std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*worst);
  std::erase_if(joined, [&](HXL3_basic_g_node* node) { return !contains(contradicting.nodes, node); });
  return **std::ranges::min_element(joined.empty() ? contradicting.nodes : joined, {}, by_ties);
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
bool HXL3_contradictions::is_out(const HXL3_v_node& v) const { return contains(out_, &v); }

bool HXL3_contradictions::find_more(const HXL3_node_lists& lists) {
  bool do_all_hold = true;
  HXL3_for_each_v_node(lists, [&](HXL3_v_node& v) {
    do_all_hold &= v.between_known || v.is_internal() || is_out(v) || HXL3_does_hold(&v);
  });
  if (do_all_hold) return false;
  bool has_found = false;
  for (HXL3_linked_nodes& linked : HXL3_find_linked_nodes(lists)) {
    std::erase_if(linked.nodes, [this](HXL3_basic_g_node* node) { return is_left(*node); });
    std::erase_if(linked.constraints, [this](HXL3_v_node* v) { return is_out(*v); });
    if (!std::ranges::all_of(linked.constraints, HXL3_does_hold)) has_found |= find_in(linked);
  }
  return has_found;
}

bool HXL3_contradictions::find_in(const HXL3_linked_nodes& linked) {
  HXL3_linked_nodes few{{}, HXL3_mobility(linked).find_contradicting()};
  leave_out_repeated(few.constraints);
  for (HXL3_basic_g_node* node : linked.nodes)
    if (is_joined_by(few.constraints, *node)) few.nodes.push_back(node);
  leave_out_innocent(few);
  if (few.constraints.empty()) return false;
  // What stays of another contradiction may leave no place for its neighbours.
  const std::size_t out_before = out_.size();
  std::ranges::copy_if(few.constraints, std::back_inserter(out_), [this](HXL3_v_node* v) {
    return std::ranges::any_of(HXL3_nodes_at(*v), [this](auto* node) { return is_left(*node); });
  });
  if (out_.size() > out_before) return true;
  HXL3_basic_g_node& stays = who_stays(few, linked);
  const HXL3_solve_state reason =
      is_one_too_many(few) ? HXL3_solve_state::over_defined : HXL3_solve_state::inconsistent_dimensions;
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
  left_.push_back(&node);
  for (HXL3_v_node* v : linked.constraints) {
    const std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*v);
    if (!contains(joined, &node)) continue;
    const bool is_alone = std::ranges::all_of(joined, [this](auto* other) { return is_left(*other); });
    if (is_alone || contains(contradicting, v)) out_.push_back(v);
  }
}

void HXL3_contradictions::take_out(HXL3_node_lists& lists) {
  (void)lists;
  for (HXL3_basic_g_node* node : left_)
    if (HXL3_g_node* g = node->as_any_g_node(); g && g->raw_level == HXL3_level::free) {
      g->toggle_fixed();
      fixed_.push_back(g);
    }
  for (HXL3_v_node* v : out_)
    if (HXL3_d_node* d = v->as_d_node()) {
      d->set_aside(HXL3_solve_state::not_changed);
      d->move_to_list(&constraints_out_);
    } else if (HXL3_r_node* r = v->as_r_node()) {
      r->set_aside(HXL3_solve_state::not_changed);
      r->move_to_list(&radii_out_);
    }
}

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
