/*
 * Lets a group that is solved numerically stand in the graph as one node, and takes its members
 * and constraints out. The numerical node owns the subdiagram and gets its position from the dense
 * solver. mark_nodes hands over the unknowns first, then marks the constraints solved and detaches
 * them, and then requeues what depends on them, using the methods that plain and star dimensions
 * supply below.
 */
#include "graph/resolve/subdiagram.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "nodes/star_nodes.h"

HXL3_numerical_g_node::HXL3_numerical_g_node(std::unique_ptr<HXL3_subdiagram> group, HXL3_g_node_list& list)
    : HXL3_g_node(nullptr, &list, HXL3_g_node_type::none), subdiagram(std::move(group)) {
  // The group must have at least one node, since the first one gives the component number.
  set_component_number(subdiagram->g_nodes().front()->component_number());
  solve_state = HXL3_solve_state::solved;
}
HXL3_numerical_g_node::~HXL3_numerical_g_node() = default;

bool HXL3_numerical_g_node::compute_position(bool) {
  const bool is_solved = subdiagram->solve_dense();
  // The trial is dropped after a failure too; entries are prepared only for a solved group.
  subdiagram->forget_trial();
  if (!is_solved) return false;
  subdiagram->prepare_entries(rank);
  return true;
}

// The members of a set were handed over with it, and have moved with it.
void HXL3_numerical_g_node::mark_not_changed() {
  discard_change();
  for (HXL3_basic_g_node* node : subdiagram->g_nodes()) {
    node->discard_change();
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_si_node& entry : set->member_list)
        if (entry.member.freedom_status.code == goes_along) entry.member.discard_change();
  }
}

// --- Taking a group out of the graph ---

void HXL3_subdiagram::mark_nodes(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown) {
  if (!freedoms_) attempt();
  const auto take = [&resolved](HXL3_basic_g_node& node) {
    node.hand_over_geometry();
    node.move_to_list(&resolved);
  };
  for (HXL3_basic_g_node* node : unknowns_) {
    // Members are taken before their set; loose ones and those already solved stay where they are.
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_si_node& entry : HXL3_live_entries(set->member_list))
        if (!entry.loose && entry.member.solve_state != HXL3_solve_state::solved) take(entry.member);
    take(*node);
  }

  std::vector<HXL3_v_node*> used;
  for (HXL3_v_node* constraint : constraints_) {
    const HXL3_d_node* d = constraint->as_d_node();
    // Renormalised dimensions within a set are left out, while a constraint that is no d node
    // takes part in any case.
    if (!d || !d->is_renormalised() || !d->is_within_set()) used.push_back(constraint);
  }
  for (HXL3_v_node* constraint : used) {
    constraint->mark_solved_numerically();
    constraint->leave_subdiagram(*this);
  }
  // A separate loop, so that a node requeued by one constraint doesn't meet another of them that
  // is still to be solved or detached.
  for (HXL3_v_node* constraint : used) {
    constraint->hand_over(unknown);
    constraint->hand_over_outside_end(*this, unknown);
  }
  for (HXL3_basic_g_node* node : unknowns_)
    if (HXL3_g_node* g = node->as_g_node()) g->requeue_pending_neighbours(unknown);
}

// --- The geometry of such a group, which needs no placing of its own ---

void HXL3_g_node::hand_over_geometry() {
  HXL3_basic_g_node::hand_over_geometry();
  freedom_status.code = goes_along;
  for (HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    // This relies on used half edges standing behind the others in the list.
    if (half.state() == HXL3_h_state::used) break;
    if (d.is_within_set()) d.mark_solved();
  }
}

// --- Its constraints, which leave the graph with it ---

HXL3_h_node* HXL3_d_node::half_outside(const HXL3_subdiagram& subdiagram) const {
  for (HXL3_h_node* half : {&h_node_1(), &h_node_2()})
    if (!subdiagram.contains(*half->g_node_or_set())) return half;
  return nullptr;
}

void HXL3_d_node::leave_subdiagram(HXL3_subdiagram& subdiagram) {
  if (HXL3_h_node* half = half_outside(subdiagram)) half->set_used();
}

void HXL3_d_node::hand_over(HXL3_g_node_list& list) {
  if (!variable_link) requeue_linked(list);
}

void HXL3_d_node::hand_over_outside_end(HXL3_subdiagram& subdiagram, HXL3_g_node_list& list) {
  if (HXL3_h_node* half = half_outside(subdiagram)) half->owner()->requeue_with_relatives(list);
}

void HXL3_star_d_node::mark_solved_numerically() {
  for (HXL3_h_node& half : HXL3_open_h_nodes(star())) half.d_node().mark_solved();
}

void HXL3_star_d_node::leave_subdiagram(HXL3_subdiagram& subdiagram) {
  // Half edges stop being open as they are set used, hence the removable form of the walk.
  for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(star()))) {
    if (!subdiagram.contains(*half.partner()->g_node_or_set())) half.partner()->set_used();
    half.set_used();
  }
}

void HXL3_star_d_node::hand_over_outside_end(HXL3_subdiagram& subdiagram, HXL3_g_node_list& list) {
  HXL3_star_node& hub = star();
  // A hub outside the group is settled by it all the same, and goes to the resolved nodes before
  // the ends of its arms are requeued.
  if (!subdiagram.contains(hub)) {
    hub.solve_state = HXL3_solve_state::solved;
    hub.move_to_list(&HXL3_current_graph().resolved_g_nodes);
  }
  // leave_subdiagram has set the open arms used by now, so the walk must cover all half edges.
  for (HXL3_h_node& half : hub.h_nodes)
    if (!subdiagram.contains(*half.partner()->g_node_or_set()))
      half.partner()->owner()->requeue_with_relatives(list);
}
