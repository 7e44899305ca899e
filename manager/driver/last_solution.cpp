/*
 * Decides whether the construction plan outlives a change of the model, and which bodies need a
 * new step. Before a change, keep_plan either enters the state changed or resets the system; then
 * the invalidate functions name the bodies concerned. Bodies whose freedoms may differ gather in
 * one list until they are taken. take_in_members can lead the state back to computed.
 */
#include "driver/last_solution.h"

#include <utility>

#include "driver/idimension_system.h"
#include "foundation/node_walk.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "order/construction_plan.h"

// A new node waits in unknown_g_nodes although the state is still computed. An empty model has
// nothing to reuse.
bool HXL3_last_solution::has_same_graph() const {
  return system_.state == HXL3_driver_state::computed && node_lists_.unknown_g_nodes.is_empty() &&
         !node_lists_.resolved_g_nodes.is_empty();
}

bool HXL3_last_solution::has_new_graph() const {
  return is_plan_valid() &&
         (system_.state == HXL3_driver_state::changed || !node_lists_.unknown_g_nodes.is_empty());
}

bool HXL3_last_solution::is_plan_valid() const { return is_plan_valid(system_.state); }

// The state changed needs fewer checks, since keep_plan enters it only from a state that has
// passed them.
bool HXL3_last_solution::is_plan_valid(HXL3_driver_state reached) const {
  if (!node_lists_.changes.are_known() || plan_.has_many_lost_steps()) return false;
  return reached == HXL3_driver_state::changed ||
         (reached == HXL3_driver_state::computed && system_.mode == HXL3_EVALUATE_STANDARD &&
          plan_.is_complete && !system_.p3_set);
}

// --- Before a change ---

bool HXL3_last_solution::keep_plan() {
  system_.drag.end();
  if (!is_plan_valid()) {
    system_.evaluation.reset();
    return false;
  }
  // On the other path, reset clears these through lose_track_of_changes.
  system_.chirality.mirror_places.clear();
  system_.state = HXL3_driver_state::changed;
  return true;
}

void HXL3_last_solution::lose_track_of_changes() {
  node_lists_.changes.stop_tracking();
  system_.chirality.mirror_places.clear();
}

void HXL3_last_solution::invalidate(HXL3_basic_g_node& node) {
  HXL3_g_node* const body = HXL3_free_body_of(node);
  if (body) plan_.invalidate({&body, 1});
}

void HXL3_last_solution::invalidate_around(HXL3_g_node& g) {
  HXL3_for_each_d_node_at(g, [this](HXL3_d_node& d) { plan_.invalidate_around(d); });
}

// Its constraints go with it.
void HXL3_last_solution::invalidate_for_erasing(HXL3_g_node& g) {
  keep_plan();
  invalidate_around(g);
  for (HXL3_hr_node& entry : g.radius_entries) {
    invalidate(g);
    node_lists_.changes.remove(entry.r_node);
  }
}

// --- Freedoms ---

void HXL3_last_solution::note_changed_freedoms(const std::vector<HXL3_g_node*>& bodies) {
  changed_freedoms_.insert(changed_freedoms_.end(), bodies.begin(), bodies.end());
}

std::vector<HXL3_g_node*> HXL3_last_solution::take_changed_freedoms() {
  return std::exchange(changed_freedoms_, {});
}

void HXL3_last_solution::take_in_members() {
  if (!is_plan_valid()) return;
  // Bodies that have lost their step since they were noted get a new one anyway.
  std::erase_if(changed_freedoms_, [this](const HXL3_g_node* body) { return !plan_.contains(*body); });
  for (HXL3_basic_g_node& node : HXL3_removable(node_lists_.unknown_g_nodes)) {
    HXL3_g_node* g = node.as_g_node();
    HXL3_g_node* body = g && g->set_entry ? HXL3_free_body_of(*g) : nullptr;
    if (!body || !plan_.contains(*body) || !g->h_nodes.is_empty() || !g->symmetries.empty() ||
        !g->radius_entries.is_empty() || g->is_itself_fixed)
      continue;
    present_step_.bring(*g);
    g->reset();
    g->move_to_list(&node_lists_.resolved_g_nodes);
    changed_freedoms_.push_back(body);
  }
  if (changed_freedoms_.empty()) return;
  // With one loose point added to a placed set, the loop has emptied unknown_g_nodes. If no body
  // is invalid either, the state returns to computed and has_same_graph holds.
  const bool are_others_known = node_lists_.unknown_g_nodes.is_empty() && plan_.invalid_bodies().empty();
  if (system_.state == HXL3_driver_state::changed && are_others_known)
    system_.state = HXL3_driver_state::computed;
}
