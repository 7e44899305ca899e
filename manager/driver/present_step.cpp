/*
 * Lets nodes enter the present step when they are about to change, by comparing the step they last
 * entered with the present number. Entering usually saves the state as the previous one and clears
 * the change. The first entry in a new history instead accepts the status and makes the present
 * place the start. Opening a step touches no node, so whatever is changed has to be brought in
 * before.
 */
#include "driver/present_step.h"

#include "nodes/quantities/variable_g_node.h"

namespace {

// Ends the last step of a node. The next one starts from where it is now.
void open_step(HXL3_basic_g_node& node) {
  node.save_as_previous();
  HXL3_g_node* g = node.as_any_g_node();
  if (g) return g->geometry->clear_change();
  node.start_step();
}
void open_step(HXL3_v_node& constraint) {
  constraint.save_as_previous();
  if (HXL3_dimension_data* data = constraint.dimension_data()) data->reset_help_points();
}

void start_from_here(HXL3_basic_g_node& node) {
  if (HXL3_g_node* g = node.as_any_g_node()) g->geometry->reset();
  if (HXL3_variable_g_node* variable = node.as_variable_g_node()) variable->start_from_here();
}
void start_from_here(HXL3_v_node& constraint) {
  HXL3_d_node* d = HXL3_current_graph().seen.has_help_points() ? constraint.as_d_node() : nullptr;
  if (!d || !d->dimension_data()) return;
  for (const HXL3_g_node* end : {d->g_node_1(), d->g_node_2()})
    d->dimension_data()->reset_help_point_for(*end->geometry);
}

void accept_status(HXL3_basic_g_node& node) { node.accept_status(); }
void accept_status(HXL3_v_node& constraint) { constraint.reported.accept(); }

}  // namespace

void HXL3_present_step::bring(HXL3_basic_g_node& node) { bring_node(node); }
// Its ends are compared with where they were.
void HXL3_present_step::bring(HXL3_v_node& constraint) {
  bring_node(constraint);
  if (const HXL3_d_node* d = constraint.as_d_node())
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) bring_node<HXL3_basic_g_node>(*end);
}

template <typename Node>
void HXL3_present_step::bring_node(Node& node) {
  if (!is_open_late_ || node.last_step == step_) return;
  // With a history since step 5 and a present step 7, a node last in at 3 starts anew, one at 6
  // only opens a step, and one at 7 has returned above.
  if (is_history_late_ && node.last_step < first_step_)
    accept_status(node), start_from_here(node);
  else
    open_step(node);
  node.last_step = step_;
}

void HXL3_present_step::bring_body(HXL3_basic_g_node& node) {
  HXL3_g_node* body = node.as_any_g_node();
  if (!body) return bring(node);
  HXL3_for_each_moving({{body}, {}}, [this](HXL3_g_node& each) {
    bring(each);
    // A constraint between two members is reached from both, but its step number lets it enter
    // once.
    for (const HXL3_h_node& half : each.h_nodes) bring(half.d_node());
  });
}

void HXL3_present_step::bring_all(HXL3_node_lists& lists) {
  if (!is_open_late_) return;
  HXL3_for_each_g_node(lists, [this](HXL3_basic_g_node& node) { bring_node(node); });
  HXL3_for_each_v_node(lists, [this](HXL3_v_node& node) { bring_node(node); });
  forget();
}

void HXL3_present_step::open_after_undo(HXL3_node_lists& lists) {
  open();
  bring_all(lists);
  // Set after all have entered, so that bring_all() still judges them by the old history.
  first_step_ = step_;
  HXL3_for_each_g_node(lists, [](HXL3_basic_g_node& node) { start_from_here(node); });
  HXL3_for_each_v_node(lists, [](HXL3_v_node& node) { start_from_here(node); });
}
