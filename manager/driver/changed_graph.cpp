#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "decompose/body_graph.h"
#include "driver/idimension_system.h"
#include "driver/later_start.h"
#include "driver/newcomers.h"
#include "foundation/node_walk.h"
#include "judge/contradictions.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "order/outward_order.h"
#include "preproc/preproc.h"

// A constraint comes or goes, a part is fixed, or a new one is brought in. Where all were placed in
// an order, the others needn't be evaluated for it: those that the change may concern are open, and find
// their places anew beside them.

bool HXL3_local_evaluation::is_rest_known() const { return is_rest_known(system_.state); }

bool HXL3_local_evaluation::is_rest_known(HXL3_driver_state reached) const {
  if (!node_lists_.changes.are_known() || outward_order_.has_changed_much()) return false;
  return reached == HXL3_driver_state::changed ||
         (reached == HXL3_driver_state::computed && system_.mode == HXL3_EVALUATE_STANDARD &&
          outward_order_.is_known() && !system_.p3_set && !system_.drag.goes_on());
}

bool HXL3_local_evaluation::keeps_rest() {
  system_.drag.end();
  if (!is_rest_known()) {
    system_.evaluation.reset();
    return false;
  }
  system_.chirality.mirror_places.clear();
  system_.state = HXL3_driver_state::changed;
  return true;
}

void HXL3_local_evaluation::open_around(HXL3_g_node& g) {
  HXL3_for_each_d_node_at(g, [this](HXL3_d_node& d) { outward_order_.open_around(d); });
}

void HXL3_local_evaluation::open(HXL3_basic_g_node& node) {
  HXL3_g_node* const body = HXL3_free_body_of(node);
  if (body) outward_order_.open({&body, 1});
}

void HXL3_local_evaluation::open_for_new(HXL3_d_node& d) { outward_order_.open_around(d); }

// Its constraints go with it.
void HXL3_local_evaluation::open_for_erasing(HXL3_g_node& g) {
  keeps_rest();
  open_around(g);
  for (HXL3_hr_node& entry : g.radius_entries) {
    open(g);
    node_lists_.changes.leave_out(entry.r_node);
  }
}

namespace {

// Its members, too, and the constraints there.
HXL3_model_part part_around(const std::vector<HXL3_g_node*>& bodies) {
  HXL3_model_part part;
  std::unordered_set<const HXL3_d_node*> seen;
  const auto enter = [&](HXL3_d_node& d) {
    if (seen.insert(&d).second) part.constraints.push_back(&d);
  };
  HXL3_for_each_moving({bodies, {}}, [&](HXL3_g_node& node) {
    part.nodes.push_back(&node);
    HXL3_for_each_d_node_at(node, enter);
  });
  return part;
}

void start_anew(const HXL3_model_part& part) {
  for (HXL3_g_node* node : part.nodes)
    if (!node->as_set_g_node()) node->reset();
  for (HXL3_g_node* node : part.nodes)
    if (node->as_set_g_node()) node->reset();
  HXL3_preproc& preproc = HXL3_current_preproc() = {};
  for (HXL3_d_node* d : part.constraints) preproc.planes.note(*d);
  for (HXL3_d_node* d : part.constraints)
    if (d->between_known)
      d->refresh_between_known();
    else
      d->reset();
  for (HXL3_g_node* node : part.nodes)
    for (HXL3_hr_node& entry : node->radius_entries)
      if (!entry.r_node.between_known) entry.r_node.reset();
}

// Who has come with those that are open, or made way for them.
void add_others_moved(HXL3_node_lists& lists, std::vector<HXL3_g_node*>& moved) {
  std::unordered_set<const HXL3_g_node*> known(moved.begin(), moved.end());
  HXL3_for_each_g_node(lists, [&](HXL3_basic_g_node& node) {
    const HXL3_g_node* const g = node.as_any_g_node();
    HXL3_g_node* const body = g && g->geometry->has_changed() ? HXL3_free_body_of(node) : nullptr;
    if (body && known.insert(body).second) moved.push_back(body);
  });
}

}  // namespace

// New geometry that nothing is asked of goes with its rigid set. So that needn't be placed again, nor what
// hangs on it; only how the geometry can move is told.
void HXL3_local_evaluation::take_in_members() {
  if (!is_rest_known()) return;
  std::erase_if(unjudged_, [this](const HXL3_g_node* body) { return !outward_order_.has_place(*body); });
  for (HXL3_basic_g_node& node : HXL3_removable(node_lists_.unknown_g_nodes)) {
    HXL3_g_node* g = node.as_g_node();
    HXL3_g_node* body = g && g->set_entry ? HXL3_free_body_of(*g) : nullptr;
    if (!body || !outward_order_.has_place(*body) || !g->h_nodes.is_empty() || !g->symmetries.empty() ||
        !g->radius_entries.is_empty() || g->is_itself_fixed)
      continue;
    present_step_.bring(*g);
    g->reset();
    g->move_to_list(&node_lists_.resolved_g_nodes);
    unjudged_.push_back(body);
  }
  if (unjudged_.empty()) return;
  const bool are_others_known =
      node_lists_.unknown_g_nodes.is_empty() && outward_order_.open_bodies().empty();
  if (system_.state == HXL3_driver_state::changed && are_others_known)
    system_.state = HXL3_driver_state::computed;
}

bool HXL3_local_evaluation::has_new_graph() const {
  return is_rest_known() &&
         (system_.state == HXL3_driver_state::changed || !node_lists_.unknown_g_nodes.is_empty());
}

// Those that may no longer have their places, beside the others.
std::optional<HXL3_linked_bodies> HXL3_local_evaluation::place_open(const HXL3_changes& changes) {
  for (HXL3_v_node* v : changes.constraints()) {
    if (HXL3_d_node* d = v->as_d_node()) outward_order_.open_around(*d);
    if (HXL3_r_node* r = v->as_r_node()) open(r->g_node());
  }
  for (HXL3_basic_g_node* node : changes.geometry()) {
    open(*node);
    if (HXL3_g_node* g = node->as_any_g_node()) open_around(*g);
  }
  for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) open(node);

  const std::vector<HXL3_g_node*> bodies = outward_order_.open_bodies();
  HXL3_model_part part = part_around(bodies);
  if (!goes_with_model(part)) return {};

  for (HXL3_g_node* body : bodies) present_step_.bring_body(*body);
  start_anew(part);
  for (const HXL3_g_node* node : part.nodes) node->geometry->add_to_size(node_lists_.bounding_box);
  system_.evaluation.adapt_tolerance();
  // All that hang together may come for a new mate, or make way.
  if (std::ranges::any_of(part.constraints, [](const HXL3_d_node* d) { return HXL3_is_new_mate(*d); }))
    present_step_.bring_all(node_lists_);
  HXL3_later_start start(node_lists_);
  const bool have_come = HXL3_let_newcomers_come(part.constraints, contradictions_);
  have_come_in_vain_ = !have_come && contradictions_.is_empty();
  std::erase_if(part.constraints, &HXL3_d_node::is_set_aside);  // what can't hold
  std::vector<HXL3_g_node*> moved = bodies;
  if (have_come) {
    add_others_moved(node_lists_, moved);
    start.go_on();
    start_anew(part);
  }
  if (!outward_order_.place_open(part)) return {};
  node_lists_.unknown_g_nodes.move_all_to(node_lists_.resolved_g_nodes);
  system_.state = HXL3_driver_state::computed;
  return HXL3_linked_bodies{std::move(moved), part.constraints};
}

// It is neither measured against what could still move nor driven by numbers.
bool HXL3_local_evaluation::goes_with_model(const HXL3_model_part& part) const {
  const std::unordered_set<const HXL3_g_node*> own(part.nodes.begin(), part.nodes.end());
  const auto is_known = [&own](HXL3_g_node* third) {
    return !third || own.contains(third) || !HXL3_free_body_of(*third);
  };
  const auto has_number = [](const HXL3_g_node* node) {
    for (const HXL3_hr_node& entry : node->radius_entries)
      if (!can_be_judged_alone(entry.r_node)) return true;
    return false;
  };
  return std::ranges::none_of(part.nodes, has_number) &&
         std::ranges::all_of(part.constraints, [&](HXL3_d_node* d) {
           return (d->between_known || can_be_judged_alone(*d)) && is_known(d->angle_axis()) &&
                  is_known(d->symmetry_plane());
         });
}
