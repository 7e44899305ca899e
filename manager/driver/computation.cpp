/*
 * Closes an evaluation: compute() has the nodes judged, remembers the free bodies for the way
 * back, writes out places and statuses, and leaves the system in the state computed. The other
 * methods serve the stages before that, by holding determined sets, starting a pass, and gathering
 * the bodies and constraints still to be solved. Shapes that follow other geometry are brought up
 * to date before a joint placement, a search for reasons and the judgement, so that none of these
 * sees an outdated shape.
 */
#include <vector>

#include "driver/chirality.h"
#include "driver/idimension_system.h"
#include "foundation/thresholds.h"
#include "judge/contradictions.h"
#include "judge/verdicts.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/set_g_node.h"
#include "order/joint_placement.h"
#include "order/outward_order.h"

// The last stage of an evaluation. All nodes are placed, then it is judged what became of them, and the
// application hears it.

void HXL3_evaluation::compute() {
  const HXL3_timer timer("HXL3_idimension_system::compute");
  judge();
  system_.way_back.remember(free_bodies());
  system_.way_back.note_new_order();
  output_results();
}

bool HXL3_evaluation::place_together(const HXL3_known_nodes& do_stand, bool one_by_one,
                                     HXL3_contradictions* contradictions) {
  const HXL3_timer timer("HXL3_idimension_system::place_together");
  update_dependent_geometries();
  return HXL3_place_failed_together(node_lists_, do_stand, one_by_one, contradictions);
}

std::vector<HXL3_g_node*> HXL3_evaluation::free_bodies() const {
  std::vector<HXL3_g_node*> bodies;
  bodies.reserve(HXL3_few);
  HXL3_for_each_g_node(node_lists_, [&bodies](HXL3_basic_g_node& node) {
    // A node whose free body is another node is passed over, so a body is listed once, by itself.
    if (HXL3_g_node* body = HXL3_free_body_of(node); body == &node) bodies.push_back(body);
  });
  return bodies;
}

HXL3_linked_bodies HXL3_evaluation::all_free() const {
  HXL3_linked_bodies all{free_bodies()};
  // Constraints between known nodes and internal ones are left out, so the list holds just what
  // can still bear on the free bodies.
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known && !d.is_internal()) all.constraints.push_back(&d);
  return all;
}

void HXL3_evaluation::hold_determined_sets() {
  for (HXL3_set_g_node* set : node_lists_.determined_sets)
    if (!set->is_itself_fixed) set->toggle_fixed();
}

void HXL3_evaluation::start_pass() {
  hold_determined_sets();
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.start_step(); });
  if (node_lists_.seen.has_help_points())
    HXL3_for_each_v_node(node_lists_, [](HXL3_v_node& node) { node.start_step(); });
}

// What a shape follows may have been placed after it.
void HXL3_evaluation::update_dependent_geometries() {
  if (!node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    // The reset takes in the whole subtree, so it is enough to start it at the first node of each
    // dependence.
    if (HXL3_g_node* g = node.as_g_node(); g && g->is_first_of_dependence()) g->reset_subtree(true);
  });
}

// --- Verdicts ---

void HXL3_evaluation::find_reasons() {
  update_dependent_geometries();
  contradictions_.find_reasons();
}

void HXL3_evaluation::judge() {
  update_dependent_geometries();
  HXL3_judge(node_lists_, contradictions_);
  contradictions_.remember();
}

// --- Results ---

void HXL3_evaluation::output_results() {
  // What was still unknown is listed with the resolved nodes from here on.
  node_lists_.unknown_g_nodes.move_all_to(node_lists_.resolved_g_nodes);
  if (node_lists_.seen.has_help_points())
    for (HXL3_d_node& d : node_lists_.d_nodes) d.move_help_points();
  output_statuses(HXL3_UNDO_TO_PREVIOUS);
  node_lists_.changes.watch();
  system_.state = HXL3_driver_state::computed;
}

// First where dimensions end, then where geometry is, then what became of each.
void HXL3_evaluation::output_statuses(HXL3_undo_mode since) {
  if (node_lists_.seen.has_help_points())
    for (HXL3_d_node& d : node_lists_.d_nodes) d.output_help_points();
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.output_to_application(); });
  HXL3_for_each_g_node(node_lists_, [since](HXL3_basic_g_node& node) { node.report_status(since); });
  HXL3_for_each_v_node(node_lists_, [since](HXL3_v_node& v) {
    if (!v.between_known) v.report_status(since);
  });
  system_.output_statistics();
}
