/*
 * Follows the changes since the last evaluation along an outward order that is already known,
 * instead of resolving the graph again. follow_changes moves the bodies, checks that constraints
 * solved before are still met, judges what may have gained or lost freedoms, and fills the news
 * that tell then passes to the application. Nodes can enter the present step as late as when they
 * are first touched, so they have to be brought before they are moved or judged. Where the order
 * isn't enough, the answer is impossible or leaves_others; where judging locally isn't enough, the
 * whole model is judged.
 */
#include "driver/small_step.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "drag/drag_data.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/tolerance.h"
#include "foundation/undoable.h"
#include "judge/contradictions.h"
#include "judge/verdicts.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/outward_order.h"
#include "order/told_numbers.h"

// Between two evaluations of a session the application mostly changes a value or two, or nothing at all. What
// that doesn't concern stays where it is and keeps its status, and the application hears nothing of it.

bool HXL3_local_evaluation::is_all_known(HXL3_evaluate_mode asked) const {
  const bool has_order =
      !node_lists_.resolved_g_nodes.is_empty() || !node_lists_.unresolved_g_nodes.is_empty();
  // Beside a contradiction, all may still be there that was told before.
  const auto has_new = [this] {
    for (const HXL3_basic_g_node& node : node_lists_.unknown_g_nodes)
      if (node.status.current == HXL3_G_UNKNOWN) return true;
    return false;
  };
  // Unknown nodes don't rule it out by themselves. If nothing has changed and none of them still
  // has the status unknown, they were left over by an evaluation that has judged them.
  const bool is_graph_known =
      node_lists_.unknown_g_nodes.is_empty() ? has_order : node_lists_.changes.are_none() && !has_new();
  return system_.state == HXL3_driver_state::computed && system_.evaluate_mode() == asked && is_graph_known &&
         HXL3_current_globals().undo_enabled;
}

void HXL3_local_evaluation::expect_any_change() {
  node_lists_.changes.lose_sight();
  system_.chirality.mirror_places.clear();
}

namespace {

void start_history(HXL3_basic_g_node& node) {
  node.accept_status();
  if (HXL3_g_node* g = node.as_any_g_node()) g->geometry->reset();
  if (HXL3_variable_g_node* variable = node.as_variable_g_node()) variable->start_from_here();
}
void start_history(HXL3_v_node& constraint) {
  constraint.reported.accept();
  HXL3_d_node* d = constraint.as_d_node();
  if (!d || !d->dimension_data()) return;
  for (const HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()})
    d->dimension_data()->reset_help_point_for(*end->geometry);
}

}  // namespace

void HXL3_present_step::bring(HXL3_basic_g_node& node) { bring_node(node); }
// Its ends are compared with where they were.
void HXL3_present_step::bring(HXL3_v_node& constraint) {
  bring_node(constraint);
  // The template argument enters the ends as basic nodes, just as the overload for nodes does. So
  // an end that was brought before as a node is recognized and not opened twice.
  if (const HXL3_d_node* d = constraint.as_d_node())
    for (HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()}) bring_node<HXL3_basic_g_node>(*end);
}

template <typename Node>
void HXL3_present_step::bring_node(Node& node) {
  // Entered in opened_ even if its history is started below, which takes the place of opening the
  // step. So a second call for the same node does neither.
  const bool has_to_open = is_open_late_ && opened_.insert(&node).second;
  if (is_history_late_ && begun_.insert(&node).second)
    start_history(node);
  else if (has_to_open)
    HXL3_open_step(node);
}

void HXL3_present_step::bring_body(HXL3_g_node& body) {
  // Takes in whatever moves with the body, and the constraints at it. Bringing a constraint also
  // brings its given ends, so the neighbours across it are in the step too.
  HXL3_for_each_moving({{&body}, {}}, [this](HXL3_g_node& node) {
    bring(node);
    for (const HXL3_h_node& half : node.h_nodes) bring(half.d_node());
  });
}

void HXL3_present_step::bring_all(HXL3_node_lists& lists) {
  if (!is_open_late_) return;
  const auto bring = [this](auto& node) {
    // Skips what was brought one by one before. To start or open that again now would take the
    // present state for the former one, though it may have moved since.
    if (is_history_late_ && !begun_.contains(&node))
      start_history(node);
    else if (!opened_.contains(&node))
      HXL3_open_step(node);
  };
  HXL3_for_each_g_node(lists, [&](HXL3_basic_g_node& node) { bring(node); });
  HXL3_for_each_v_node(lists, [&](HXL3_v_node& node) { bring(node); });
  forget();
}

// Where only values have changed, an evaluation finds the same as a re-evaluation.
bool HXL3_local_evaluation::may_follow_changes(HXL3_evaluate_mode asked) const {
  const HXL3_changes& changes = node_lists_.changes;
  // An empty list of changed geometry proves nothing when the changes aren't known, so both are
  // asked.
  const bool has_only_values = changes.are_known() && changes.geometry().empty();
  return is_all_known(asked) && (has_only_values || outward_order_.covers(changes));
}

void HXL3_local_evaluation::report_statuses(const HXL3_linked_nodes& part) {
  constexpr HXL3_undo_mode since = HXL3_UNDO_TO_PREVIOUS;
  for (HXL3_basic_g_node* node : part.nodes) {
    node->report_status(since);
    // A part lists a rigid set as one node; its own members get their statuses reported through
    // it.
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_g_node* member : set->own_members()) member->report_status(since);
  }
  for (HXL3_v_node* v : part.constraints) v->report_status(since);
}

namespace {

// What the application has moved across known geometry belongs there now. Others go along with it.
void read_sides_anew(HXL3_basic_g_node& node) {
  HXL3_g_node* g = node.as_any_g_node();
  if (!g || !g->is_put_there || !HXL3_free_body_of(*g)) return;
  // With one free body, no second one takes part in the constraint. Between two free bodies the
  // record stays as it is.
  for (const HXL3_h_node& half : g->h_nodes)
    if (HXL3_free_bodies_at(half.d_node()).size() == 1) half.d_node().update_record();
}

// With those whose geometry has changed or that are held to such, though they needn't move for it.
HXL3_linked_bodies concerned_by(const HXL3_changes& changes, const HXL3_linked_bodies& moved) {
  // Goes one constraint far from the changed geometry: neighbours of neighbours aren't added. Ends
  // without a free body are skipped, and the set keeps a body from being entered twice.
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

// What touches a point is held there, and what looks along an axis can't go round it.
bool takes_more_at_this_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  double value = 0.0;
  // The order of the conditions matters: stated_value has to fill in the value before
  // brings_together reads it. Equations have no such value and answer false.
  return d && d->stated_value(value) && d->brings_together(value);
}

}  // namespace

HXL3_local_evaluation::small_step HXL3_local_evaluation::follow_changes(news& found,
                                                                        HXL3_g_node_span staying) {
  const HXL3_timer timer("HXL3_idimension_system::follow_changes");
  // Works on a copy, because the led bodies and the constraints driven by numbers are noted in it
  // below. The changes in the node lists don't get these additions.
  HXL3_changes changes = node_lists_.changes;
  std::vector<HXL3_mirror_places> led = system_.chirality.mirror_places;
  std::erase_if(led, [](const HXL3_mirror_places& each) { return !each.is_to_move(); });
  // Has to be read before the led bodies are noted, as they would make the changes look like the
  // application's own.
  const bool is_only_led = changes.are_none();
  for (const HXL3_mirror_places& each : led) changes.note(*each.node);
  if (changes.are_none()) {
    system_.was_undone = false;
    present_step_.open();
    return small_step::done;
  }
  system_.chirality.mirror_places.clear();
  const bool is_contradictory = !contradictions_.is_empty();
  if (is_contradictory && !is_only_led) return small_step::impossible;  // it may end with these changes
  if (!outward_order_.is_known()) return small_step::leaves_others;
  // The order knows a merged body by what leads to it from outside, not by what holds its parts to each
  // other.
  const auto has_left_others = [](HXL3_basic_g_node* node) {
    const HXL3_g_node* g = node->as_any_g_node();
    return g && HXL3_is_merged(*g);
  };
  if (std::ranges::any_of(changes.geometry(), has_left_others)) return small_step::impossible;
  // Asked before tell_numbers_anew adds the constraints that changed numbers drive. The answer is
  // used only after all has moved, to tell whether changes remain that the order doesn't cover.
  const bool is_all = outward_order_.covers(changes);

  HXL3_set_phase(1);
  system_.was_undone = false;
  present_step_.open();
  system_.prepare_kind = HXL3_prepare_kind::incremental;
  const auto prepare = [this](HXL3_basic_g_node& node) {
    node.as_any_g_node() ? present_step_.bring_body(*node.as_any_g_node()) : present_step_.bring(node);
  };
  // Each led body is brought before its motion, so that the step begins at the place it leaves.
  // From here on, another answer than done can leave bodies moved: nothing in this method puts
  // them back.
  for (HXL3_mirror_places& each : led) {
    prepare(*each.node);
    each.node->apply_motion(each.motion(), 0.0, true);
    each.present = each.chosen;
  }
  // Comes after the led bodies have moved and before the others follow, since the sides are to be
  // those of the places that the application chose.
  for (HXL3_basic_g_node* node : changes.geometry()) read_sides_anew(*node);
  const auto told = tell_numbers_anew(changes);
  if (!told) return small_step::impossible;
  std::optional<HXL3_linked_bodies> moved = outward_order_.follow(changes, prepare);
  // Only constraints that were reported as solved count here. One that was already unsolved, or
  // that lies between known geometry, doesn't stop the step.
  const auto is_missed = [](const HXL3_d_node* d) {
    return !d->between_known && d->reported.current == HXL3_D_SOLVED && !d->is_met_as_given();
  };
  if (!moved || std::ranges::any_of(moved->constraints, is_missed)) return small_step::impossible;
  moved->numbers.insert(moved->numbers.end(), told->numbers.begin(), told->numbers.end());
  // The order may not have listed a led body among the moved ones. Added with its constraints, it
  // is output with the others and its neighbours count as concerned.
  for (const HXL3_mirror_places& each : led) {
    if (std::ranges::find(moved->bodies, each.node) != moved->bodies.end()) continue;
    moved->bodies.push_back(each.node);
    for (HXL3_h_node& half : each.node->h_nodes) moved->constraints.push_back(&half.d_node());
  }
  if (is_only_led && led.size() == 1) system_.chirality.mirror_places = led;  // else there may be others now
  // An underdefined body could have stayed where it is. If it contains one of the nodes that are
  // to stay and has moved all the same, the order has chosen the wrong body to move.
  const auto should_stay = [&](const HXL3_g_node* body) {
    const auto goes_along = [body](HXL3_g_node* node) { return node && HXL3_free_body_of(*node) == body; };
    return body->status.current == HXL3_G_UNDER_DEFINED && std::ranges::any_of(staying, goes_along);
  };
  if (std::ranges::any_of(moved->bodies, should_stay)) return small_step::impossible;
  if (!is_all || outward_order_.carries_others(*moved)) return small_step::leaves_others;
  // What was only held by touching others may come free, and of a rigid set that can move, other members may
  // stay now.
  const auto may_come_free = [this](const HXL3_g_node* body) {
    return (body->status.current == HXL3_G_WELL_DEFINED || body->type == HXL3_g_node_type::set) &&
           !outward_order_.holds(*body);
  };
  const HXL3_linked_bodies concerned = concerned_by(changes, *moved);
  const bool are_freedoms_known = std::ranges::none_of(concerned.bodies, may_come_free) &&
                                  std::ranges::none_of(changes.constraints(), takes_more_at_this_value);
  // Three outcomes: an empty list when no freedoms can have changed, so that no statuses are told;
  // a list of the parts judged around the moved bodies; or none, and then everything is judged.
  std::optional<std::vector<HXL3_linked_nodes>> judged;
  if (are_freedoms_known)
    judged.emplace();
  else if (!are_statuses_undone_ && !is_contradictory && outward_order_.is_complete())
    judged = judge_around(concerned);
  // The exchange stands first so that the flag is reset in any case. Behind another condition it
  // could be skipped, and would then force the next step to judge everything.
  if (std::exchange(are_statuses_undone_, false) || is_contradictory || !judged) {
    judge_all_anew();
    found.concerns_all = true;
    return small_step::done;
  }
  found.judged = std::move(*judged);
  found.moved = std::move(*moved);
  return small_step::done;
}

// Where equations have changed, or come and go. Answers all numbers that hang together with them, and notes
// what those drive that have changed. None when others are told now than before.
std::optional<HXL3_tied_numbers> HXL3_local_evaluation::tell_numbers_anew(HXL3_changes& changes) {
  std::vector<HXL3_e_node*> changed;
  bool are_all_tied = true;
  const auto add_all_on = [&](HXL3_basic_g_node& node) {
    HXL3_variable_g_node* number = node.as_variable_g_node();
    if (!number) return;
    // A number without a single equation can't be found from equations, so the size before and
    // after tells whether this one has any. Nodes that aren't numbers don't matter here.
    const std::size_t before = changed.size();
    for (const HXL3_cf_node& link : number->links)
      if (HXL3_e_node* e = link.partner.as_e_node()) changed.push_back(e);
    are_all_tied &= changed.size() > before;
  };
  for (HXL3_v_node* v : changes.constraints())
    if (HXL3_e_node* e = v->as_e_node()) changed.push_back(e);
  for (HXL3_basic_g_node* node : changes.geometry()) add_all_on(*node);
  for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) add_all_on(node);
  if (!are_all_tied) return {};
  // An empty result means that there is nothing to tell, and the step goes on. No result at all,
  // as in the next line, makes follow_changes give up.
  if (changed.empty()) return HXL3_tied_numbers();
  if (!outward_order_.is_complete()) return {};
  HXL3_tied_numbers tied = HXL3_find_tied_numbers(changed);
  std::vector<std::pair<bool, double>> before;  // whether it was told, and which number
  // Brought and remembered before the mark is removed, because the search below sets the marks and
  // values anew and the loop after it compares both with the former ones.
  for (HXL3_variable_g_node* number : tied.numbers) {
    present_step_.bring(*number);
    before.emplace_back(number->is_told, number->value());
    number->is_told = false;
  }
  if (!HXL3_find_told_numbers(tied.equations)) return {};
  const bool is_same_graph =
      system_.state == HXL3_driver_state::computed && node_lists_.unknown_g_nodes.is_empty();
  for (std::size_t i = 0; i < tied.numbers.size(); ++i) {
    HXL3_variable_g_node& number = *tied.numbers[i];
    const bool is_told = number.is_told, was_told = before[i].first,
               is_new = number.list() == &node_lists_.unknown_g_nodes;
    // In an unchanged graph each number must be told exactly if it was before. Otherwise each must
    // be told now, and have been told before or be new: an old number that becomes told for the
    // first time gives no result either.
    if (is_same_graph ? is_told != was_told : !is_told || !(was_told || is_new)) return {};
    HXL3_v_node* driven = number.main_node();
    // Compared exactly, without a tolerance. If a number goes from 10 to 12, its dimension is
    // noted as changed and the bodies follow it; if it stays 10, nothing is noted.
    if (!driven || number.value() == before[i].second) continue;
    if (HXL3_nodes_at(*driven).size() == 1) return {};  // known geometry can't follow
    changes.note(*driven);
  }
  return tied;
}

void HXL3_local_evaluation::tell(const news& found) {
  // The whole model was judged in this case, so the parts and moved bodies in the news were left
  // empty.
  if (found.concerns_all) return system_.evaluation.output_results();
  HXL3_set_phase(1);
  output_moved(found.moved);
  for (const HXL3_linked_nodes& part : found.judged) report_statuses(part);
  HXL3_set_phase(0);
  node_lists_.changes.watch();
  system_.output_statistics();
}

void HXL3_local_evaluation::output_moved(const HXL3_linked_bodies& moved) {
  // The two loops can't be merged: all help points must have moved before the first one is output.
  for (HXL3_d_node* d : moved.constraints) d->move_help_points();
  for (HXL3_d_node* d : moved.constraints) d->output_help_points();
  HXL3_for_each_moving(moved, [](HXL3_g_node& node) { node.output_to_application(); });
  for (HXL3_variable_g_node* number : moved.numbers) number->output_to_application();
}

bool HXL3_local_evaluation::can_be_judged_alone(HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  const auto is_evaluated = [](const HXL3_g_node* end) { return end->has_type(HXL3_kinds_seen::evaluated); };
  return !v.as_e_node() && (!v.variable_link || v.variable_node()->is_told) &&
         (!d || (!is_evaluated(d->given_g_node_1()) && !is_evaluated(d->given_g_node_2())));
}

// All that can still move, and hangs together with something that has moved.
std::optional<std::vector<HXL3_linked_nodes>> HXL3_local_evaluation::judge_around(
    const HXL3_linked_bodies& moved) {
  // The search ends at nodes that the order knows, so a part contains what can still move and is
  // linked to a moved body through others that can.
  const auto is_held = [this](HXL3_basic_g_node& node) { return outward_order_.knows(node); };
  std::vector<HXL3_linked_nodes> parts = HXL3_find_linked_nodes(moved.bodies, is_held);
  // All parts are checked before the first is touched. When there is no result, nothing has been
  // brought, settled or judged, and the caller can turn to the whole model.
  for (const HXL3_linked_nodes& part : parts)
    if (!std::ranges::all_of(part.constraints, [](HXL3_v_node* v) { return can_be_judged_alone(*v); }))
      return {};
  for (const HXL3_linked_nodes& part : parts) {
    for (HXL3_basic_g_node* node : part.nodes) {
      HXL3_g_node& body = *node->as_any_g_node();
      // Bodies and constraints enter the step before HXL3_judge gives them new statuses, as the
      // report compares these with the previous ones.
      present_step_.bring_body(body);
      outward_order_.settle(body);
    }
    for (HXL3_v_node* v : part.constraints) present_step_.bring(*v);
    HXL3_judge(part, node_lists_, contradictions_);
  }
  return parts;
}

void HXL3_local_evaluation::judge_all_anew() {
  // Everything has to be in the step before any status changes. Reasons are sought before judging,
  // and only where contradictions exist.
  present_step_.bring_all(node_lists_);
  outward_order_.settle();
  if (!contradictions_.is_empty()) system_.evaluation.find_reasons();
  system_.evaluation.judge();
}

void HXL3_local_evaluation::judge_led(const HXL3_linked_bodies& led) {
  if (led.bodies.empty()) return;
  HXL3_set_phase(1);
  // When the surroundings can't be judged alone, the whole model is judged and output instead of
  // the parts.
  if (const auto judged = judge_around(led)) {
    for (const HXL3_linked_nodes& part : *judged) report_statuses(part);
    HXL3_set_phase(0);
  } else {
    judge_all_anew();
    system_.evaluation.output_results();
  }
}
