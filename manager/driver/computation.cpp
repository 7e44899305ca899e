#include <algorithm>
#include <functional>
#include <vector>

#include "driver/chirality.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/cycle_factor.h"
#include "foundation/undoable.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "numeric/bodies/definitions.h"
#include "numeric/bodies/joint_placement.h"
#include "numeric/bodies/outward_order.h"

// The last stage of an evaluation. All nodes are placed twice: first from a start that is a little off, in
// the second copy of every undoable value, then from where they are. What ends up in the same place is well
// defined.

namespace {

// Where something had no place, nobody knows yet how well the others will be defined.
bool have_all_places(const HXL3_node_lists& lists) {
  for (const HXL3_g_node_list* list : {&lists.unresolved_g_nodes, &lists.resolved_g_nodes})
    for (const HXL3_basic_g_node& node : *list)
      if (node.status.current >= HXL3_G_OVER_DEFINED && node.status.current <= HXL3_G_NOT_CHANGED)
        return false;
  return true;
}

// Without a trial there is only one placement. How well a geometry is defined hardly depends on the values.
void keep_definitions(const HXL3_node_lists& lists) {
  for (const HXL3_g_node_list* list : {&lists.unresolved_g_nodes, &lists.resolved_g_nodes})
    for (HXL3_basic_g_node& node : *list)
      if (node.is_defined() && node.status.current == HXL3_G_WELL_DEFINED)
        node.solve_state = HXL3_solve_state::well_defined;
}

// The shape of such a curve or surface follows from the other geometry, and so does how well it is defined.
void settle_dependence(HXL3_g_node& g) {
  g.solve_state = HXL3_solve_state::well_defined;
  g.under_status.current = HXL3_G_UNKNOWN;
  if (g.level() == HXL3_level::fixed) return;
  for (const HXL3_h_node& half : g.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    if (d.is_dependence() && d.g_node_1() == &g &&
        d.g_node_2()->as_basic_g_node()->solve_state == HXL3_solve_state::under_defined)
      g.solve_state = HXL3_solve_state::under_defined;
  }
}

}  // namespace

void HXL3_idimension_system::compute(bool full) {
  place_geometries(full);
  hand_out();
}

void HXL3_idimension_system::hand_out() {
  finish_outward();
  output_results();
  state = HXL3_driver_state::computed;
}

void HXL3_idimension_system::place_geometries(bool full) {
  const HXL3_timer timer("HXL3_idimension_system::place_geometries");
  HXL3_set_phase(1);
  for (HXL3_basic_g_node& node : node_lists.unresolved_g_nodes) node.mark_unsolved();

  const bool is_full = full || prepare_kind == HXL3_prepare_kind::full || !have_all_places(node_lists);
  are_definitions_new_ = is_full;
  if (is_full) {
    HXL3_set_phase(2);
    start_pass(pass::trial);
    perturb();
    settle(pass::trial);
    HXL3_set_phase(1);
    start_pass(pass::real);
  }
  settle(pass::real);
  apply_soft_references();
  if (!is_full) return keep_definitions(node_lists);
  settle_definitions();
  HXL3_settle_doubtful_definitions(node_lists);
  HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_g_node();
    if (g && g->is_defined() && g->is_first_of_dependence()) settle_dependence(*g);
  });
}

// --- A pass ---

void HXL3_idimension_system::hold_determined_sets() {
  for (HXL3_set_g_node* set : node_lists.determined_sets)
    if (set->raw_level == HXL3_level::free) set->toggle_fixed();
}

// False when bodies that were merged no longer fit together.
bool HXL3_idimension_system::start_pass(pass which) {
  statistics_.reset_per_evaluation();
  hold_determined_sets();
  HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) { node.start_step(); });
  outward_order_->hold_places();
  if (which == pass::real)
    for (HXL3_basic_g_node& node : node_lists.resolved_g_nodes) node.promote_final_state();
  HXL3_for_each_v_node(node_lists, [](HXL3_v_node& node) { node.start_step(); });
  bool do_bodies_fit = true;
  for (const HXL3_g_node_list* list : node_lists.g_node_lists())
    for (HXL3_set_g_node& set : HXL3_sets_of(*list)) do_bodies_fit &= set.fit_merged_sets();
  follow_originals();
  return do_bodies_fit;
}

// Copies follow members of bodies that were merged, and geometry that the manager derived from others is
// measured again, the oldest first. A move keeps what it was asked to move where it is.
void HXL3_idimension_system::follow_originals() {
  std::vector<HXL3_g_node*> derived;
  HXL3_for_each_g_node(node_lists, [&](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    const HXL3_g_node* original = node.as_basic_g_node()->as_any_g_node();
    if (!g || !original) return;
    if (g->geometry->internal_geometry()) derived.push_back(g);
    if (g != original && original->home_set() && original->home_set()->outer_set)
      g->geometry->set_transform(original->geometry->current_transform());
  });
  if (prepare_kind == HXL3_prepare_kind::move) return;
  std::ranges::sort(derived, {}, &HXL3_g_node::number);
  for (HXL3_g_node* g : derived) g->geometry->refresh_internal_geometry();
}

namespace {

// Elsewhere it doesn't matter where a dimension ends.
bool has_help_points(const HXL3_node_lists& lists) {
  return lists.seen.has_geometry(HXL3_kinds_seen::round | HXL3_kinds_seen::evaluated);
}

}  // namespace

// Moves everything that is free a little off, each by another amount.
void HXL3_idimension_system::perturb() {
  std::vector<HXL3_basic_g_node*> nodes;
  for (HXL3_basic_g_node& node : node_lists.resolved_g_nodes) nodes.push_back(&node);
  for (HXL3_set_g_node& set : HXL3_sets_of(node_lists.unresolved_g_nodes)) nodes.push_back(&set);

  HXL3_cycle_factor factor;
  for (HXL3_basic_g_node* node : nodes)
    if (node->perturb(factor)) factor.advance();

  if (!has_help_points(node_lists)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    HXL3_dimension_data* data = d.dimension_data();
    if (!data) continue;
    for (const HXL3_g_node* end : {d.g_node_1(), d.g_node_2()})
      if (data->nudge_help_point_for(*end->geometry, factor.value())) factor.advance();
  }
}

// --- Placing ---

// Places all nodes, the last one taken out first, and then at once what hasn't found together.
void HXL3_idimension_system::settle(pass which) {
  const bool is_real = which == pass::real;
  HXL3_set_phase(is_real ? 1 : 2);
  const HXL3_g_node_list &resolved = node_lists.resolved_g_nodes, &unresolved = node_lists.unresolved_g_nodes;
  for (HXL3_basic_g_node& node : resolved) node.hold_dimensions();
  for (HXL3_basic_g_node& node : resolved) settle_node(node, is_real);
  for (const HXL3_g_node_list* list : {&resolved, &unresolved})
    for (HXL3_set_g_node& set : HXL3_sets_of(*list)) set.rebase_free_members();

  bool has_moved_more = HXL3_place_failed_together(node_lists, !is_real);
  if (!is_place_chosen_) has_moved_more |= HXL3_bring_together_near(node_lists, !is_real);
  if (!is_real) {
    for (const HXL3_g_node_list* list : {&resolved, &unresolved})
      for (HXL3_basic_g_node& node : *list) {
        node.defined_before = node.is_defined();
        node.is_pinned &= node.defined_before && !has_moved_more;
      }
    return;
  }
  if (has_moved_more) HXL3_note_mirror_solutions(node_lists);
  for (const HXL3_g_node_list* list : {&resolved, &unresolved})
    for (HXL3_basic_g_node& node : *list)
      if (HXL3_g_node* g = node.as_any_g_node()) g->settle_set_aside_dimensions();
}

void HXL3_idimension_system::settle_node(HXL3_basic_g_node& node, bool real_pass) {
  HXL3_placement outcome = HXL3_placement::unchanged;
  if (node.solve_state != HXL3_solve_state::unsolved) {
    outcome = node.compute_position(real_pass, mode != HXL3_driver_mode::no_propagation);
  }
  if (outcome == HXL3_placement::placed) {
    // Until the two passes are compared. A verdict on what the node depends on may have reached it.
    if (node.solve_state >= HXL3_solve_state::solved) node.solve_state = HXL3_solve_state::under_defined;
    return;
  }
  // What a failed node was placed from keeps its place: it has met its own constraints.
  const bool has_failed = outcome < HXL3_placement::unchanged;
  node.mark_not_changed(real_pass || has_failed);
  if (outcome == HXL3_placement::failed) node.settle_failure();
}

// --- Verdicts ---

void HXL3_idimension_system::settle_definitions() {
  // A constraint that no stage has taken up leaves its ends in doubt.
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (d.between_known || d.status() != HXL3_solve_state::unsolved) continue;
    d.g_node_1()->solve_state = HXL3_solve_state::unsolved;
    d.g_node_2()->solve_state = HXL3_solve_state::unsolved;
  }

  std::vector<HXL3_basic_g_node*> nodes;
  for (const HXL3_g_node_list* list : {&node_lists.unresolved_g_nodes, &node_lists.resolved_g_nodes})
    for (HXL3_basic_g_node& node : *list) nodes.push_back(&node);
  for (HXL3_basic_g_node* node : nodes) {
    if (node->is_defined()) node->settle_definition();
    node->is_pinned = false;
  }
  for (HXL3_basic_g_node* node : nodes) {
    if (HXL3_g_node* g = node->as_any_g_node())
      for (HXL3_p_node& parameter : g->p_nodes) parameter.check_under_defined();
    if (HXL3_set_g_node* set = node->as_set_g_node()) set->collect_member_changes();
  }
}

namespace {

bool is_between_known(const HXL3_v_node& v) {
  return v.status() == HXL3_solve_state::between_fixed || v.status() == HXL3_solve_state::between_set_members;
}

// What was left out because others imply it shares the verdict on them. What was derived from others is told
// apart: it says less than they do, and may well hold where they don't.
void pass_on_to_implied(const HXL3_node_lists& lists) {
  std::vector<HXL3_v_node*> failed;
  HXL3_for_each_v_node(lists, [&](HXL3_v_node& v) {
    if (v.reported.current != HXL3_D_SOLVED && !is_between_known(v)) failed.push_back(&v);
  });
  while (!failed.empty()) {
    const HXL3_v_node& implying = *failed.back();
    failed.pop_back();
    for (HXL3_v_node* implied : implying.implies) {
      const HXL3_d_node* d = implied->as_d_node();
      const HXL3_d_node_status known = implied->reported.current;
      if (!d || !d->derived_from.empty() || d->is_set_aside() || !d->ends_not_open() ||
          HXL3_graver_status(known, implying.reported.current) == known)
        continue;
      implied->set_reported_status(implying.reported.current);
      failed.push_back(implied);
    }
  }
}

template <typename Step>
void for_each_placed(const HXL3_node_lists& lists, Step step) {
  for (HXL3_basic_g_node& node : lists.unresolved_g_nodes) step(node);
  for (HXL3_basic_g_node& node : lists.resolved_g_nodes) step(node);
}

// Copies of a geometry end up where the geometry does.
void follow_basic_node(HXL3_basic_g_node& node) {
  HXL3_g_node* copy = node.as_any_g_node();
  const HXL3_g_node* original = node.as_basic_g_node()->as_any_g_node();
  if (!copy || !original || copy == original) return;
  copy->geometry->set_transform(original->geometry->current_transform());
  if (copy->geometry->has_radius()) copy->geometry->move_radius_to(original->geometry->radius());
}

}  // namespace

void HXL3_idimension_system::derive_statuses() {
  HXL3_for_each_v_node(node_lists, [](HXL3_v_node& v) { v.set_reported_status(v.reported_status_of()); });
  for_each_placed(node_lists,
                  [](HXL3_basic_g_node& node) { node.status.current = node.status_from_state(); });
  // After the short road nothing stands for anything else, and nothing has parameters.
  const bool has_evaluated = node_lists.seen.has_geometry(HXL3_kinds_seen::evaluated);
  if (outward_order_->is_complete() && !has_evaluated) return;

  // What the manager made for itself speaks for what it was made from.
  HXL3_for_each_v_node(node_lists, [](HXL3_v_node& v) { v.merge_reported_status(v.reported.current); });
  for_each_placed(node_lists, [](HXL3_basic_g_node& node) { node.offer_status(node.status_from_state()); });
  pass_on_to_implied(node_lists);
  if (has_evaluated)
    for_each_placed(node_lists, [](HXL3_basic_g_node& node) {
      if (HXL3_g_node* g = node.as_any_g_node()) g->update_p_node_statuses();
    });
  HXL3_clear_what_holds(node_lists);
  for_each_placed(node_lists, follow_basic_node);
}

// --- Results ---

void HXL3_idimension_system::output_results() {
  derive_statuses();
  if (node_lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::spline_curve)))
    HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) {
      if (HXL3_spline_g_node* spline = node.as_spline_g_node()) spline->rebuild_geometry();
    });

  // Solved is what holds, whatever the stages have said.
  const auto check = [this](auto& v, auto holds) {
    if (v.is_internal() || v.reported.current != HXL3_D_SOLVED || std::invoke(holds, v)) return;
    const bool is_coarse = HXL3_current_globals().op_status_option == HXL3_OP_STATUS_240;
    v.reported.current = is_coarse ? HXL3_D_NOT_CONSISTENT : HXL3_D_NOT_CONSISTENT_UNKNOWN;
  };
  for (HXL3_r_node& r : node_lists.r_nodes) check(r, &HXL3_r_node::is_met);
  for (HXL3_e_node& e : node_lists.e_nodes) check(e, &HXL3_e_node::is_satisfied);
  for (HXL3_d_node& d : node_lists.d_nodes) {
    check(d, &HXL3_d_node::is_met_as_given);
    d.move_help_points();
  }
  HXL3_set_phase(1);
  output_statuses(was_undone ? HXL3_UNDO_TO_INITIAL : HXL3_UNDO_TO_PREVIOUS);
  node_lists.changes.watch();
  moved_last_.reset();
}

// First where dimensions end, then where geometry is, then what became of each.
void HXL3_idimension_system::output_statuses(HXL3_undo_mode since) {
  if (has_help_points(node_lists))
    for (HXL3_d_node& d : node_lists.d_nodes) d.output_help_points();
  HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) { node.output_to_application(); });
  HXL3_for_each_g_node(node_lists, [since](HXL3_basic_g_node& node) { node.report_status(since); });
  HXL3_for_each_v_node(node_lists, [since](HXL3_v_node& v) {
    if (!v.between_known) v.report_status(since);
  });
  HXL3_set_phase(0);
  output_statistics();
}

void HXL3_idimension_system::output_statistics() const {
  if (!report_statistics) return;
  const auto& [closed_form, held_by_set, numerical_size, small_groups, markers, groups, largest] =
      statistics_;
  report_statistics(closed_form, held_by_set, markers, numerical_size, groups + small_groups, largest);
}
