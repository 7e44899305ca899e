#include "driver/small_step.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/undoable.h"
#include "nodes/each_node.h"
#include "numeric/bodies/contradictions.h"
#include "numeric/bodies/linked_nodes.h"
#include "numeric/bodies/outward_order.h"
#include "numeric/bodies/verdicts.h"

// Between two evaluations of a session the application mostly changes a value or two, or nothing at all. What
// that doesn't concern stays where it is and keeps its status, and the application hears nothing of it.

bool HXL3_idimension_system::is_all_known(HXL3_evaluate_mode asked) const {
  const bool has_order = !node_lists.resolved_g_nodes.is_empty() || !node_lists.unresolved_g_nodes.is_empty();
  return state == HXL3_driver_state::computed && evaluate_mode() == asked && has_order &&
         node_lists.unknown_g_nodes.is_empty() && HXL3_current_globals().undo_enabled;
}

void HXL3_idimension_system::expect_any_change() {
  node_lists.changes.lose_sight();
  last_answers_.clear();
  mirror_places_.clear();
  moved_last_.reset();
}

// An undo takes back what comes now.
void HXL3_idimension_system::close_last_step() {
  HXL3_set_phase(1);
  was_undone = false;
  moved_last_ ? HXL3_open_steps(*moved_last_) : HXL3_open_steps(node_lists);
  moved_last_.emplace();
  is_history_short_ = false;
  HXL3_set_phase(0);
}

// An undo to the initial state leads back to here.
void HXL3_idimension_system::begin_history() {
  HXL3_set_phase(1);
  const auto begin = [](HXL3_basic_g_node& node) {
    node.accept_status();
    if (HXL3_g_node* g = node.as_any_g_node()) g->geometry->reset();
  };
  const auto begin_constraint = [](HXL3_d_node& d) {
    d.reported.accept();
    for (const HXL3_g_node* end : {d.given_g_node_1(), d.given_g_node_2()})
      if (d.dimension_data()) d.dimension_data()->reset_help_point_for(*end->geometry);
  };
  if (moved_last_ && is_history_short_) {
    HXL3_for_each_moving(*moved_last_, begin);
    for (HXL3_d_node* d : moved_last_->constraints) begin_constraint(*d);
  } else {
    HXL3_for_each_g_node(node_lists, begin);
    for (HXL3_d_node& d : node_lists.d_nodes) begin_constraint(d);
    for (HXL3_r_node& r : node_lists.r_nodes) r.reported.accept();
  }
  moved_last_.emplace();
  HXL3_set_phase(0);
}

// Where only values have changed, an evaluation finds the same as a re-evaluation.
bool HXL3_idimension_system::evaluate_changes(HXL3_evaluate_mode asked) {
  const HXL3_changes& changes = node_lists.changes;
  const bool has_only_values = changes.are_known() && changes.geometry().empty();
  if (!is_all_known(asked) || (!has_only_values && !outward_order_->covers(changes))) return false;
  begin_history();
  const bool is_done = place_as_before(asked);
  is_history_short_ = moved_last_.has_value();
  return is_done;
}

namespace {

void report_statuses(const HXL3_linked_nodes& part) {
  constexpr HXL3_undo_mode since = HXL3_UNDO_TO_PREVIOUS;
  for (HXL3_basic_g_node* node : part.nodes) {
    node->report_status(since);
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_g_node* member : set->own_members()) member->report_status(since);
  }
  for (HXL3_v_node* v : part.constraints) v->report_status(since);
}

}  // namespace

HXL3_idimension_system::small_step HXL3_idimension_system::follow_changes(g_node_span staying) {
  const HXL3_timer timer("HXL3_idimension_system::follow_changes");
  HXL3_changes changes = node_lists.changes;
  std::vector<HXL3_mirror_places> led = mirror_places_;
  std::erase_if(led, [](const HXL3_mirror_places& each) { return !each.is_to_move(); });
  const bool is_only_led = changes.are_none();
  for (const HXL3_mirror_places& each : led) changes.note(*each.node);
  if (changes.are_none()) {
    close_last_step();
    return small_step::done;
  }
  mirror_places_.clear();
  const bool is_contradictory = !contradictions_->is_empty();
  if (is_contradictory && !is_only_led) return small_step::impossible;  // it may end with these changes
  if (!outward_order_->is_known()) return small_step::leaves_others;
  const bool is_all = outward_order_->covers(changes);

  close_last_step();
  HXL3_set_phase(1);
  prepare_kind = HXL3_prepare_kind::incremental;
  for (HXL3_mirror_places& each : led) {
    each.node->apply_motion(each.motion(), 0.0, true);
    each.present = each.chosen;
  }
  moved_last_ = outward_order_->follow(changes);
  if (!moved_last_) return small_step::impossible;
  for (const HXL3_mirror_places& each : led) {
    if (std::ranges::find(moved_last_->bodies, each.node) != moved_last_->bodies.end()) continue;
    moved_last_->bodies.push_back(each.node);
    for (HXL3_h_node& half : each.node->h_nodes) moved_last_->constraints.push_back(&half.d_node());
  }
  if (is_only_led && led.size() == 1) mirror_places_ = led;  // else there may be others now
  const auto should_stay = [&](const HXL3_g_node* body) {
    const auto goes_along = [body](HXL3_g_node* node) { return node && HXL3_free_body_of(*node) == body; };
    return body->status.current == HXL3_G_UNDER_DEFINED && std::ranges::any_of(staying, goes_along);
  };
  if (std::ranges::any_of(moved_last_->bodies, should_stay)) {
    moved_last_.reset();
    return small_step::impossible;
  }
  if (!is_all || outward_order_->carries_others(*moved_last_)) {
    moved_last_.reset();
    return small_step::leaves_others;
  }
  // What was only held by touching others may come free.
  const auto may_come_free = [this](const HXL3_g_node* body) {
    return body->status.current == HXL3_G_WELL_DEFINED && !outward_order_->holds(*body);
  };
  const bool are_free_again = std::ranges::any_of(moved_last_->bodies, may_come_free);
  const bool are_bodies_alone =
      outward_order_->is_complete() && !node_lists.seen.has_geometry(HXL3_kinds_seen::evaluated);
  if (std::exchange(are_statuses_undone_, false) || is_contradictory ||
      (are_free_again && !are_bodies_alone)) {
    outward_order_->settle();
    judge();
    output_results();
    return small_step::done;
  }
  std::vector<HXL3_linked_nodes> judged;
  if (are_free_again) judged = judge_around(*moved_last_);
  for (HXL3_d_node* d : moved_last_->constraints) d->move_help_points();
  for (HXL3_d_node* d : moved_last_->constraints) d->output_help_points();
  HXL3_for_each_moving(*moved_last_, [this](HXL3_g_node& node) {
    node.output_to_application();
    last_answers_.forget(node.number);
  });
  for (const HXL3_linked_nodes& part : judged) report_statuses(part);
  HXL3_set_phase(0);
  node_lists.changes.watch();
  output_statistics();
  return small_step::done;
}

// All that hangs together with something that has moved.
std::vector<HXL3_linked_nodes> HXL3_idimension_system::judge_around(HXL3_linked_bodies& moved) {
  const std::unordered_set<const HXL3_basic_g_node*> bodies(moved.bodies.begin(), moved.bodies.end());
  const auto has_moved = [&bodies](const HXL3_basic_g_node* node) { return bodies.contains(node); };
  std::vector<HXL3_linked_nodes> parts = HXL3_find_linked_nodes(node_lists);
  std::erase_if(parts,
                [&](const HXL3_linked_nodes& part) { return std::ranges::none_of(part.nodes, has_moved); });
  for (const HXL3_linked_nodes& part : parts) {
    for (HXL3_basic_g_node* node : part.nodes) {
      HXL3_g_node& body = *node->as_any_g_node();
      outward_order_->settle(body);
      if (!has_moved(node)) moved.bodies.push_back(&body);
    }
    for (HXL3_v_node* v : part.constraints)
      if (HXL3_d_node* d = v->as_d_node()) moved.constraints.push_back(d);
    HXL3_judge(part, node_lists, *contradictions_);
  }
  return parts;
}
