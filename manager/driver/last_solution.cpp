#include "driver/last_solution.h"

#include <utility>

#include "driver/idimension_system.h"
#include "foundation/node_walk.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "order/construction_plan.h"

bool HXL3_last_solution::is_graph_known() const {
  return system_.state == HXL3_driver_state::computed && node_lists_.unknown_g_nodes.is_empty() &&
         !node_lists_.resolved_g_nodes.is_empty();
}

bool HXL3_last_solution::has_new_graph() const {
  return is_rest_known() &&
         (system_.state == HXL3_driver_state::changed || !node_lists_.unknown_g_nodes.is_empty());
}

bool HXL3_last_solution::is_rest_known() const { return is_rest_known(system_.state); }

bool HXL3_last_solution::is_rest_known(HXL3_driver_state reached) const {
  if (!node_lists_.changes.are_known() || plan_.is_mostly_invalid()) return false;
  return reached == HXL3_driver_state::changed ||
         (reached == HXL3_driver_state::computed && system_.mode == HXL3_EVALUATE_STANDARD &&
          plan_.is_complete && !system_.p3_set);
}

// --- Before a change ---

bool HXL3_last_solution::keeps_rest() {
  system_.drag.end();
  if (!is_rest_known()) {
    system_.evaluation.reset();
    return false;
  }
  system_.chirality.mirror_places.clear();
  system_.state = HXL3_driver_state::changed;
  return true;
}

void HXL3_last_solution::expect_any_change() {
  node_lists_.changes.lose_sight();
  system_.chirality.mirror_places.clear();
}

void HXL3_last_solution::open(HXL3_basic_g_node& node) {
  HXL3_g_node* const body = HXL3_free_body_of(node);
  if (body) plan_.invalidate({&body, 1});
}

void HXL3_last_solution::open_around(HXL3_g_node& g) {
  HXL3_for_each_d_node_at(g, [this](HXL3_d_node& d) { plan_.invalidate_around(d); });
}

void HXL3_last_solution::open_for_new(HXL3_d_node& d) { plan_.invalidate_around(d); }

// Its constraints go with it.
void HXL3_last_solution::open_for_erasing(HXL3_g_node& g) {
  keeps_rest();
  open_around(g);
  for (HXL3_hr_node& entry : g.radius_entries) {
    open(g);
    node_lists_.changes.leave_out(entry.r_node);
  }
}

// --- Freedoms ---

void HXL3_last_solution::judge_later(const std::vector<HXL3_g_node*>& bodies) {
  unjudged_.insert(unjudged_.end(), bodies.begin(), bodies.end());
}

std::vector<HXL3_g_node*> HXL3_last_solution::take_unjudged() { return std::exchange(unjudged_, {}); }

// New geometry without constraints goes with its rigid set, which needn't be placed again. But the geometry
// may move where the other members stay.
void HXL3_last_solution::take_in_members() {
  if (!is_rest_known()) return;
  std::erase_if(unjudged_, [this](const HXL3_g_node* body) { return !plan_.contains(*body); });
  for (HXL3_basic_g_node& node : HXL3_removable(node_lists_.unknown_g_nodes)) {
    HXL3_g_node* g = node.as_g_node();
    HXL3_g_node* body = g && g->set_entry ? HXL3_free_body_of(*g) : nullptr;
    if (!body || !plan_.contains(*body) || !g->h_nodes.is_empty() || !g->symmetries.empty() ||
        !g->radius_entries.is_empty() || g->is_itself_fixed)
      continue;
    present_step_.bring(*g);
    g->reset();
    g->move_to_list(&node_lists_.resolved_g_nodes);
    unjudged_.push_back(body);
  }
  if (unjudged_.empty()) return;
  const bool are_others_known = node_lists_.unknown_g_nodes.is_empty() && plan_.invalid_bodies().empty();
  if (system_.state == HXL3_driver_state::changed && are_others_known)
    system_.state = HXL3_driver_state::computed;
}
