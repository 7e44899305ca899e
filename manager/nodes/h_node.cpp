#include "nodes/h_node.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/quantities/p_node.h"

HXL3_h_node::HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node, HXL3_h_node& partner)
    : HXL3_node(&g_node.h_nodes), partner_(partner), d_node_(dimension), given_g_node_(&g_node) {
  ++g_node.h_count;
}

void HXL3_h_node::destroy() {
  leave_order();
  if (p_node) p_node->clear_h_node(*this);
  unlink();
}

// --- State: always the place in the lists of a geometry node that goes with it ---

void HXL3_h_node::leave_order() {
  if (state_ == HXL3_h_state::open) --owner()->h_count;
  if (state_ == HXL3_h_state::pending || state_ == HXL3_h_state::used) owner()->release_closed(*this);
}

void HXL3_h_node::enter(HXL3_g_node& g_node, HXL3_h_state state) {
  leave_order();
  state_ = state;
  switch (state) {
    case HXL3_h_state::open:
      move_to_list(&g_node.h_nodes);
      move_to_front();
      ++g_node.h_count;
      break;
    case HXL3_h_state::pending: g_node.insert_pending(*this); break;
    case HXL3_h_state::used: g_node.insert_used(*this); break;
    case HXL3_h_state::set_aside: move_to_list(&g_node.set_aside_h_nodes); break;
  }
}

void HXL3_h_node::set_open() {
  if (state_ == HXL3_h_state::pending || state_ == HXL3_h_state::used) enter(*owner(), HXL3_h_state::open);
}

void HXL3_h_node::set_pending() {
  if (state_ == HXL3_h_state::open) enter(*owner(), HXL3_h_state::pending);
}

void HXL3_h_node::set_used() {
  if (state_ == HXL3_h_state::open || state_ == HXL3_h_state::pending) enter(*owner(), HXL3_h_state::used);
}

void HXL3_h_node::set_aside() {
  if (state_ != HXL3_h_state::set_aside) enter(*owner(), HXL3_h_state::set_aside);
}

void HXL3_h_node::restore_set_aside() {
  if (state_ == HXL3_h_state::set_aside) enter(*owner(), HXL3_h_state::open);
}

void HXL3_h_node::move_to_g_node(HXL3_g_node& target) {
  if (owner() != &target) enter(target, state_);
}

// --- The order of the halves in a geometry node: open, pending, used ---

// Behind the first pending one, or else where the open ones end. In a ring the first node also stands behind
// the last one, so a place before it is the end of the list.
void HXL3_g_node::insert_pending(HXL3_h_node& half) {
  const HXL3_h_node* const first = first_pending();
  HXL3_node* const before = first ? first->next() : first_closed_;
  if (!first) first_closed_ = &half;
  half.move_to_list(&h_nodes);
  if (!first && h_count == 0) return half.move_to_front();
  half.move_to_back();
  if (before && before != h_nodes.first()) half.move_to_list(&h_nodes, before);
}

void HXL3_g_node::insert_used(HXL3_h_node& half) {
  half.move_to_list(&h_nodes);
  half.move_to_back();
  if (!first_closed_) first_closed_ = &half;
}

void HXL3_g_node::release_closed(const HXL3_h_node& half) {
  if (first_closed_ != &half) return;
  first_closed_ = half.next() == h_nodes.first() ? nullptr : static_cast<HXL3_h_node*>(half.next());
}

// --- Where it leads ---

HXL3_g_node* HXL3_h_node::g_node_or_set() const { return owner()->set_or_self(); }

HXL3_set_g_node* HXL3_h_node::rigid_set() const { return owner()->rigid_set(); }
