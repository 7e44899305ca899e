#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/changed_placement.h"
#include "driver/idimension_system.h"
#include "driver/model_placement.h"
#include "judge/contradictions.h"
#include "judge/verdicts.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"

// The last stages of an evaluation: statuses, and the report to the application.

// --- Statuses ---

void HXL3_evaluation::judge(HXL3_evaluated& found) {
  const HXL3_timer timer("HXL3_idimension_system::compute");
  if (!found.is_whole_model) {
    if (judge_part(found)) return;
    present_step_.bring_all(node_lists_);
    plan_.mark_all_placed();
    found.is_whole_model = true;
  }
  HXL3_reshape_dependent_geometry(node_lists_);
  HXL3_judge(node_lists_, contradictions_);
}

namespace {

// The moved bodies, the bodies whose geometry has changed, and all bodies that constraints join to these.
HXL3_linked_bodies concerned_by(const HXL3_changes& changes, const HXL3_linked_bodies& moved) {
  HXL3_linked_bodies all = moved;
  std::unordered_set<const HXL3_g_node*> seen(moved.bodies.begin(), moved.bodies.end());
  const auto enter = [&](HXL3_g_node* body) {
    if (body && seen.insert(body).second) all.bodies.push_back(body);
  };
  for (HXL3_basic_g_node* node : changes.geometry()) {
    enter(HXL3_free_body_of(*node));
    if (HXL3_g_node* g = node->as_any_g_node())
      for (const HXL3_h_node& half : g->h_nodes)
        std::ranges::for_each(HXL3_free_bodies_at(half.d_node()), enter);
  }
  return all;
}

// A distance of zero to a point takes three freedoms instead of one, and an angle of zero takes two.
bool takes_more_at_this_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  double value = 0.0;
  return d && d->stated_value(value) && d->brings_together(value);
}

}  // namespace

// False when the freedoms of all bodies have to be found again.
bool HXL3_evaluation::judge_part(HXL3_evaluated& found) {
  const std::vector<HXL3_g_node*> known_to_change = system_.last_solution.take_changed_freedoms();
  if (!found.changes.are_known()) return false;
  HXL3_linked_bodies concerned = concerned_by(found.changes, found.moved);
  // A changed value can free a body that was only held where it touched other bodies, and lock a linkage that
  // could only move with its former proportions. And other members of a movable rigid set may stay in place
  // now.
  const auto may_move_otherwise = [this](const HXL3_g_node* body) {
    return !plan_.determines(*body) &&
           (body->status.current == HXL3_G_WELL_DEFINED || body->type == HXL3_g_node_type::set ||
            plan_.step_placing(*body).bodies.size() > 1);
  };
  if (!found.has_new_plan && known_to_change.empty() &&
      std::ranges::none_of(concerned.bodies, may_move_otherwise) &&
      std::ranges::none_of(found.changes.constraints(), takes_more_at_this_value))
    return true;
  concerned.bodies.insert(concerned.bodies.end(), known_to_change.begin(), known_to_change.end());
  return plan_.is_complete && judge_around(concerned, found);
}

// Judges the concerned bodies, and all bodies whose freedoms may have changed with theirs. In a new graph
// these are all bodies of the connected component that can move.
bool HXL3_evaluation::judge_around(const HXL3_linked_bodies& concerned, HXL3_evaluated& found) {
  const auto is_held = [this](HXL3_basic_g_node& node) { return plan_.determines(node); };
  const auto hanging = found.has_new_plan ? std::nullopt : plan_.find_changed_mobility(concerned.bodies);
  const auto is_judged = [&](HXL3_basic_g_node* node) {
    const HXL3_g_node* body = node->as_any_g_node();
    return !body || is_held(*node) || hanging->contains(body);
  };
  const auto does_count = [&](HXL3_v_node* v) {
    return (!hanging || std::ranges::all_of(HXL3_nodes_at(*v), is_judged)) && v->is_satisfied();
  };
  std::vector<HXL3_linked_nodes> parts =
      HXL3_find_connected_components(concerned.bodies, is_held, does_count);
  std::unordered_set<const void*> known;
  for (const HXL3_linked_nodes& part : parts) {
    if (!std::ranges::all_of(part.constraints, [](HXL3_v_node* v) { return HXL3_has_local_effect(*v); }))
      return false;
    known.insert(part.nodes.begin(), part.nodes.end());
    known.insert(part.constraints.begin(), part.constraints.end());
  }
  HXL3_linked_nodes held, alone, variables;
  const auto add = [&known](auto& to, auto* node) {
    if (known.insert(node).second) to.push_back(node);
  };
  for (HXL3_g_node* body : concerned.bodies)
    add(is_held(*body) ? held.nodes : alone.nodes, static_cast<HXL3_basic_g_node*>(body));
  for (HXL3_d_node* d : concerned.constraints)
    if (!d->between_known) add(held.constraints, static_cast<HXL3_v_node*>(d));
  HXL3_for_each_moving(concerned, [&](HXL3_g_node& node) {
    for (HXL3_hr_node& entry : node.radius_entries)
      if (!entry.r_node.between_known) add(held.constraints, static_cast<HXL3_v_node*>(&entry.r_node));
  });
  for (HXL3_variable_g_node* variable : concerned.variables)
    add(variables.nodes, static_cast<HXL3_basic_g_node*>(variable));
  for (HXL3_e_node* e : concerned.equations) add(variables.constraints, static_cast<HXL3_v_node*>(e));
  for (HXL3_linked_nodes* part : {&held, &alone, &variables}) parts.push_back(std::move(*part));

  for (const HXL3_linked_nodes& part : parts) {
    for (HXL3_basic_g_node* node : part.nodes) {
      present_step_.bring_body(*node);
      if (HXL3_g_node* const body = node->as_any_g_node()) plan_.mark_placed({&body, 1});
    }
    for (HXL3_v_node* v : part.constraints) present_step_.bring(*v);
    HXL3_judge(part, node_lists_, contradictions_);
  }
  found.judged = std::move(parts);
  return true;
}

// --- The report ---

namespace {

void report_statuses(const HXL3_linked_nodes& part) {
  constexpr HXL3_undo_mode since = HXL3_UNDO_TO_PREVIOUS;
  for (HXL3_basic_g_node* node : part.nodes) {
    node->report_status(since);
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_si_node& entry : set->member_list) entry.member.report_status(since);
  }
  for (HXL3_v_node* v : part.constraints) v->report_status(since);
}

}  // namespace

void HXL3_evaluation::report(const HXL3_evaluated& found) {
  if (found.is_whole_model) {
    node_lists_.unknown_g_nodes.move_all_to(node_lists_.resolved_g_nodes);
    if (node_lists_.seen.has_help_points())
      for (HXL3_d_node& d : node_lists_.d_nodes) d.move_help_points();
    report_all(HXL3_UNDO_TO_PREVIOUS);
  } else {
    HXL3_linked_bodies moved = found.moved;
    // Only the application knows whether its curves and surfaces have changed. Constraints may end at other
    // points of them now.
    if (node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated))
      for (HXL3_d_node& d : node_lists_.d_nodes)
        if (!d.is_internal() && HXL3_ends_on_evaluated(d)) moved.constraints.push_back(&d);
    report_moved(moved);
    for (const HXL3_linked_nodes& part : found.judged) report_statuses(part);
    system_.output_statistics();
  }
  node_lists_.changes.start_tracking();
  system_.state = HXL3_driver_state::computed;
}

// All help points are moved before any is reported: an undo only takes back how a help point has moved since
// its last report.
void HXL3_evaluation::report_moved(const HXL3_linked_bodies& moved) {
  for (HXL3_d_node* d : moved.constraints) d->move_help_points();
  for (HXL3_d_node* d : moved.constraints) d->output_help_points();
  HXL3_for_each_moving(moved, [](HXL3_g_node& node) { node.output_to_application(); });
  for (HXL3_variable_g_node* variable : moved.variables) variable->output_to_application();
}

// First the help points, then the places of the geometry, then the statuses.
void HXL3_evaluation::report_all(HXL3_undo_mode since) {
  if (node_lists_.seen.has_help_points())
    for (HXL3_d_node& d : node_lists_.d_nodes) d.output_help_points();
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.output_to_application(); });
  HXL3_for_each_g_node(node_lists_, [since](HXL3_basic_g_node& node) { node.report_status(since); });
  HXL3_for_each_v_node(node_lists_, [since](HXL3_v_node& v) {
    if (!v.between_known) v.report_status(since);
  });
  system_.output_statistics();
}
