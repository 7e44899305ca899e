#include "numeric/bodies/joint_placement.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/r_node.h"
#include "nodes/star_nodes.h"
#include "numeric/bodies/joint_search.h"
#include "numeric/bodies/linked_bodies.h"
#include "numeric/bodies/mobility.h"

namespace {

using body_set = std::unordered_set<const HXL3_g_node*>;

// The stages have spread their verdicts to all that was made for these bodies.
void mark_placed(const HXL3_node_lists& lists, const body_set& placed, const body_set& incomparable,
                 bool does_all_hold) {
  const auto is_placed = [&placed](HXL3_basic_g_node& node) {
    return placed.contains(HXL3_free_body_of(node));
  };
  for (const HXL3_g_node_list* list : {&lists.resolved_g_nodes, &lists.unresolved_g_nodes})
    for (HXL3_basic_g_node& node : *list)
      if (is_placed(node)) {
        node.solve_state = HXL3_solve_state::under_defined;
        node.defined_before &= !incomparable.contains(HXL3_free_body_of(node));
      }
  const auto is_settled = [&](const HXL3_d_node& d) {
    return is_placed(*d.given_g_node_1()) || is_placed(*d.given_g_node_2()) ||
           (does_all_hold && d.is_internal());  // what was derived from others has no say then
  };
  for (HXL3_d_node& d : lists.d_nodes)
    if (!d.between_known && is_settled(d)) {
      d.set_status(HXL3_solve_state::solved);
      if (HXL3_star_node* star = d.symmetry_star()) {
        star->solve_state = HXL3_solve_state::under_defined;
        for (HXL3_d_node* arm : {star->arm_1, star->arm_2, star->plane_arm})
          arm->set_status(HXL3_solve_state::solved);
      }
    }
  for (HXL3_r_node& r : lists.r_nodes)
    if (!r.between_known && placed.contains(&r.given_g_node())) r.set_status(HXL3_solve_state::solved);
}

bool is_bad(HXL3_solve_state state) {
  return state < HXL3_solve_state::between_fixed || (state >= HXL3_solve_state::inconsistent_unknown &&
                                                     state <= HXL3_solve_state::inconsistent_dimensions);
}

bool is_anyone_blamed(const HXL3_linked_bodies& linked) {
  return std::ranges::any_of(linked.constraints, [](const HXL3_d_node* d) { return is_bad(d->status()); });
}

// What was replaced by a simpler constraint is set aside as well.
bool has_its_verdict(const HXL3_d_node* d) {
  return d->is_set_aside() && d->status() == HXL3_solve_state::over_defined;
}

// How a contradiction is told doesn't depend on the stage that came upon it: a constraint is one too many if
// the others say the same, with another value, or if there is no value to change. Else it is only the values
// that don't fit.
void name_contradiction(const HXL3_linked_bodies& linked, const HXL3_constraint_set& contradicting,
                        const HXL3_node_lists& lists) {
  constexpr std::size_t most = 100;  // each is looked at by itself
  HXL3_linked_nodes involved;
  std::vector<HXL3_v_node*> repeated;
  int asked = 0;
  const auto is_said_already = [&involved](HXL3_d_node* d) {
    return std::ranges::any_of(involved.constraints,
                               [d](HXL3_v_node* v) { return HXL3_say_the_same(*d, *v->as_d_node()); });
  };
  for (HXL3_d_node* d : linked.constraints) {
    if (!contradicting.contains(d) || has_its_verdict(d)) continue;
    if (is_said_already(d)) {
      repeated.push_back(d);
      continue;
    }
    const std::vector<HXL3_g_node*> bodies = HXL3_free_bodies_at(*d);
    asked += HXL3_mobility({{bodies.begin(), bodies.end()}, {d}}).freedoms_taken();
    involved.constraints.push_back(d);
    for (HXL3_g_node* body : bodies)
      if (std::ranges::find(involved.nodes, body) == involved.nodes.end()) involved.nodes.push_back(body);
    if (involved.constraints.size() > most) return;
  }
  if (involved.nodes.empty()) return;
  const auto has_value = [](HXL3_v_node* v) { return !v->as_d_node()->is_logical(); };
  const bool is_one_too_many = std::ranges::none_of(involved.constraints, has_value) ||
                               HXL3_mobility(involved).freedoms_taken() < asked;
  const auto verdict =
      is_one_too_many ? HXL3_solve_state::over_defined : HXL3_solve_state::inconsistent_dimensions;
  // Of what holds a body, the stages only tell that it wasn't solved.
  const bool is_blamed = std::ranges::any_of(involved.constraints, is_bad, &HXL3_v_node::status);
  for (const auto* constraints : {&involved.constraints, &repeated})
    for (HXL3_v_node* v : *constraints)
      if (!is_blamed || is_bad(v->status())) v->set_status(verdict);
  for (const HXL3_g_node_list* list : {&lists.resolved_g_nodes, &lists.unresolved_g_nodes})
    for (HXL3_basic_g_node& node : *list) {
      const HXL3_g_node* body = HXL3_free_body_of(node);
      const bool is_left =
          is_bad(node.solve_state) || (body == &node && node.solve_state == HXL3_solve_state::not_changed);
      if (is_left && std::ranges::find(involved.nodes, body) != involved.nodes.end())
        node.solve_state = verdict;
    }
}

// The stages blame all that hangs on what they couldn't place. What takes no part in the contradiction is
// told by whether it holds as things stand.
void clear_of_blame(const HXL3_linked_bodies& linked, const HXL3_constraint_set& contradicting,
                    const HXL3_node_lists& lists) {
  const auto is_blamed = [](const HXL3_v_node* v) {
    return v->status() < HXL3_solve_state::between_fixed ||
           (v->status() > HXL3_solve_state::between_set_members &&
            v->status() < HXL3_solve_state::not_changed);
  };
  const auto is_in_doubt = [&](const HXL3_v_node* v) {
    return is_blamed(v) || v->status() == HXL3_solve_state::not_changed;
  };
  const auto takes_part = [&](const HXL3_v_node* v) { return contradicting.contains(v); };
  if (std::ranges::none_of(contradicting, is_blamed)) return;

  std::unordered_map<const HXL3_g_node*, HXL3_solve_state> bodies;
  const auto lower = [&](HXL3_d_node& d, HXL3_solve_state state) {
    for (HXL3_g_node* body : HXL3_free_bodies_at(d)) {
      HXL3_solve_state& of_body = bodies.try_emplace(body, HXL3_solve_state::under_defined).first->second;
      of_body = std::min(of_body, state);
    }
  };
  for (HXL3_d_node* d : linked.constraints) {
    if (takes_part(d) || has_its_verdict(d)) {
      lower(*d, HXL3_solve_state::over_defined);
      continue;
    }
    const bool does_hold = d->is_met_as_given();
    lower(*d, does_hold ? HXL3_solve_state::under_defined : HXL3_solve_state::not_changed);
    if (is_in_doubt(d)) d->set_status(does_hold ? HXL3_solve_state::solved : HXL3_solve_state::not_changed);
    for (HXL3_v_node* implying : d->implied_by) implying->implies.remove(d);
    d->implied_by.clear();
  }
  for (const HXL3_g_node_list* list : {&lists.resolved_g_nodes, &lists.unresolved_g_nodes})
    for (HXL3_basic_g_node& node : *list) {
      const auto found = bodies.find(HXL3_free_body_of(node));
      if (found != bodies.end() && found->second != HXL3_solve_state::over_defined &&
          node.solve_state < found->second)
        node.solve_state = found->second;
    }
  for (HXL3_d_node& d : lists.d_nodes)
    if (d.is_internal() && is_in_doubt(&d) && std::ranges::none_of(d.derived_from, takes_part) &&
        std::ranges::any_of(HXL3_free_bodies_at(d), [&](HXL3_g_node* body) { return bodies.contains(body); }))
      d.set_status(HXL3_solve_state::solved);
}

// What was set aside has its verdict. The others may well hold without it.
void place_rest(const HXL3_linked_bodies& linked) {
  HXL3_linked_bodies rest = linked;
  std::erase_if(rest.constraints, has_its_verdict);
  if (rest.constraints.size() < linked.constraints.size() && !rest.hold())
    HXL3_search_joint_place(rest, false);
}

}  // namespace

bool HXL3_place_failed_together(const HXL3_node_lists& lists, bool is_trial) {
  body_set placed, incomparable;
  bool does_all_hold = true;
  // Answers what contradicts itself; none when all have found their places.
  const auto place = [&](const HXL3_linked_bodies& linked) -> std::optional<HXL3_constraint_set> {
    if (is_trial || !linked.hold()) {  // the trial has to start off a place that holds, too
      std::optional<HXL3_constraint_set> contradicting = HXL3_search_joint_place(linked, is_trial);
      if (contradicting) return contradicting;
    }
    placed.insert(linked.bodies.begin(), linked.bodies.end());
    // What the trial could place among others that it couldn't says nothing about how well it is defined.
    if (!std::ranges::all_of(linked.bodies, &HXL3_g_node::defined_before))
      incomparable.insert(linked.bodies.begin(), linked.bodies.end());
    return {};
  };
  const auto blame = [&](const HXL3_linked_bodies& linked, const HXL3_constraint_set& contradicting) {
    if (!is_trial) clear_of_blame(linked, contradicting, lists);
  };
  const std::vector<HXL3_linked_bodies> failed = HXL3_find_failed_bodies(lists);
  for (const HXL3_linked_bodies& linked : failed) {
    const bool is_left = !linked.can_be_placed() && (is_trial || !linked.hold());
    const std::optional<HXL3_constraint_set> contradicting = is_left ? std::nullopt : place(linked);
    does_all_hold &= !is_left && !contradicting;
    if (!contradicting) continue;
    if (!is_trial) place_rest(linked);
    const std::vector<HXL3_linked_bodies> parts = HXL3_find_parts(linked);
    std::vector<std::pair<const HXL3_linked_bodies*, HXL3_constraint_set>> contradicted;
    for (const HXL3_linked_bodies& part : parts)
      if (std::optional<HXL3_constraint_set> in_part = place(part))
        contradicted.emplace_back(&part, *in_part);
    if (contradicted.size() == parts.size()) {
      blame(linked, *contradicting);
      if (!is_trial) name_contradiction(linked, *contradicting, lists);
    } else {
      HXL3_constraint_set in_parts;
      for (const auto& [part, in_part] : contradicted) in_parts.insert(in_part.begin(), in_part.end());
      blame(linked, in_parts);  // what holds the body that they share is in none of them
      for (const auto& [part, in_part] : contradicted)
        if (!is_trial && !is_anyone_blamed(*part)) name_contradiction(*part, in_part, lists);
    }
  }
  if (!placed.empty()) mark_placed(lists, placed, incomparable, does_all_hold);
  return !failed.empty();
}

namespace {

// Points have nothing that could turn away from the others.
bool has_directions(const HXL3_linked_bodies& linked) {
  return std::ranges::any_of(linked.bodies, [](HXL3_g_node* body) {
    return body->as_set_g_node() || body->geometry->has_direction();
  });
}

// Elsewhere a dimension may end at more than one place.
bool has_evaluated_ends(const HXL3_linked_bodies& linked) {
  return std::ranges::any_of(linked.constraints, [](const HXL3_d_node* d) {
    return d->given_g_node_1()->n_parameters() > 0 || d->given_g_node_2()->n_parameters() > 0;
  });
}

}  // namespace

bool HXL3_bring_together_near(const HXL3_node_lists& lists, bool is_trial) {
  constexpr std::size_t most_bodies = 300;
  body_set placed;
  for (const HXL3_linked_bodies& linked : HXL3_find_moved_bodies(lists))
    if (linked.bodies.size() <= most_bodies && has_directions(linked) && linked.can_be_placed() &&
        !has_evaluated_ends(linked) && linked.hold() && HXL3_search_nearer_place(linked, is_trial))
      placed.insert(linked.bodies.begin(), linked.bodies.end());
  if (!placed.empty()) mark_placed(lists, placed, {}, false);
  return !placed.empty();
}
