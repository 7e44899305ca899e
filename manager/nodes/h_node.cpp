#include "nodes/h_node.h"

#include "nodes/d_node.h"
#include "nodes/g_node.h"
#include "nodes/p_node.h"

HXL3_h_node::HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node)
    : HXL3_node(&g_node.h_nodes), d_node_(dimension), given_g_node_(&g_node) {
  ++g_node.h_count;
}

void HXL3_h_node::destroy() {
  leave_order();
  // The parameter nodes of a geometry know the halves of its copies too.
  if (HXL3_g_node* original = owner()->as_basic_g_node()->as_any_g_node())
    for (HXL3_p_node& parameter : original->p_nodes) parameter.clear_h_node(*this);
  HXL3_node::destroy();
}

// --- State: always the place in the lists of a geometry node that goes with it ---

void HXL3_h_node::leave_order() {
  if (state_ == HXL3_h_state::open) --owner()->h_count;
  if (state_ == HXL3_h_state::pending) owner()->release_pending(*this);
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
    case HXL3_h_state::used:
      move_to_list(&g_node.h_nodes);
      move_to_back();
      break;
    case HXL3_h_state::set_aside: move_to_list(&g_node.set_aside_h_nodes); break;
    case HXL3_h_state::minimum: move_to_list(&g_node.minimum_h_nodes); break;
  }
}

void HXL3_h_node::set_state_0() {
  if (state_ == HXL3_h_state::pending || state_ == HXL3_h_state::used) enter(*owner(), HXL3_h_state::open);
}

void HXL3_h_node::set_state_1() {
  if (state_ == HXL3_h_state::open) enter(*owner(), HXL3_h_state::pending);
}

void HXL3_h_node::set_state_2() {
  if (state_ == HXL3_h_state::open || state_ == HXL3_h_state::pending) enter(*owner(), HXL3_h_state::used);
}

void HXL3_h_node::set_aside() {
  if (state_ != HXL3_h_state::set_aside) enter(*owner(), HXL3_h_state::set_aside);
}

void HXL3_h_node::restore_set_aside() {
  if (state_ == HXL3_h_state::set_aside) enter(*owner(), HXL3_h_state::open);
}

void HXL3_h_node::set_minimum() {
  if (state_ != HXL3_h_state::minimum) enter(*owner(), HXL3_h_state::minimum);
}

void HXL3_h_node::restore_minimum() {
  if (state_ == HXL3_h_state::minimum) enter(*owner(), HXL3_h_state::open);
}

void HXL3_h_node::move_to_g_node(HXL3_g_node& target) {
  if (state_ != HXL3_h_state::minimum && owner() != &target) enter(target, state_);
}

// --- The order of the halves in a geometry node: open, pending, used ---

void HXL3_g_node::insert_pending(HXL3_h_node& half) {
  half.move_to_list(&h_nodes);
  if (!first_pending && h_count == 0) {
    half.move_to_front();
  } else {
    half.move_to_back();
    HXL3_node* last = first_pending ? first_pending : h_nodes.first();
    for (int i = 1; !first_pending && i < h_count; ++i) last = last->next();
    half.move_to_list(&h_nodes, last->next());
  }
  if (!first_pending) first_pending = &half;
}

void HXL3_g_node::release_pending(const HXL3_h_node& half) {
  if (first_pending != &half) return;
  auto* next = static_cast<HXL3_h_node*>(half.next());
  first_pending = next != &half && next->state() == HXL3_h_state::pending ? next : nullptr;
}

bool HXL3_g_node::check_h_nodes() const {
  if (!h_nodes.check()) return false;
  int open = 0;
  const HXL3_h_node* pending = nullptr;
  HXL3_h_state last = HXL3_h_state::open;
  for (const HXL3_h_node& half : h_nodes) {
    const HXL3_h_state state = half.state();
    if (state < last || state > HXL3_h_state::used) return false;
    open += state == HXL3_h_state::open;
    if (state == HXL3_h_state::pending && !pending) pending = &half;
    last = state;
  }
  return open == h_count && pending == first_pending;
}

// --- Where it leads ---

HXL3_g_node* HXL3_h_node::g_node_or_set() const { return owner()->set_or_self(); }

HXL3_set_g_node* HXL3_h_node::rigid_set() const { return owner()->rigid_set(); }

bool HXL3_h_node::reaches_through_parallel(const HXL3_g_node& target) const {
  const HXL3_g_node& other = *partner()->owner();
  const bool keeps_direction = d_node_.is_dimension(HXL3_PARALLEL) || d_node_.is_dimension(HXL3_PERPENDICULAR);
  return &other == &target || (keeps_direction && other.is_parallel(target));
}
