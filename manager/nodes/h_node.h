#pragma once

#include "foundation/node.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_p_node;
class HXL3_set_g_node;

// What has become of a constraint, seen from one of its ends. A geometry node keeps its halves in this order.
enum class HXL3_h_state : std::int32_t {
  open,       // places this geometry, unless the other end is taken out of the graph before it
  pending,    // others say as much: only checked once this geometry is placed
  used,       // the other end was taken out: it is placed after this one, and sees to the constraint
  set_aside,  // redundant; in a list of its own
};

// One half of an edge: it ties a dimension to the geometry node in whose list it hangs. It is part of the
// dimension, and ends with it.
class HXL3_h_node : public HXL3_node {
 public:
  HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node, HXL3_h_node& partner);
  void destroy() override;

  HXL3_h_state state() const { return state_; }
  bool is_open() const { return state_ == HXL3_h_state::open; }
  HXL3_h_node* partner() const { return &partner_; }
  HXL3_d_node& d_node() const { return d_node_; }
  HXL3_g_node* owner() const { return list_owner<HXL3_g_node>(); }  // where the half hangs now
  HXL3_g_node* given_g_node() const { return given_g_node_; }       // where it was made; never changes
  HXL3_g_node* g_node_or_set() const;
  HXL3_set_g_node* rigid_set() const;

  // These do nothing in any other state than those named.
  void set_open();     // pending or used to open
  void set_pending();  // open to pending
  void set_used();     // open or pending to used
  void set_aside();
  void restore_set_aside();
  void move_to_g_node(HXL3_g_node& target);  // keeps its state there

  HXL3_p_node* p_node = nullptr;  // the parameter node that refers to this half

 private:
  void leave_order();
  void enter(HXL3_g_node& g_node, HXL3_h_state state);

  HXL3_h_state state_ = HXL3_h_state::open;
  HXL3_h_node& partner_;
  HXL3_d_node& d_node_;
  HXL3_g_node* given_g_node_;
};

// Walks the open halves, which stand first in the list: see HXL3_open_h_nodes (g_node.h).
class HXL3_h_node_iterator : public HXL3_node_iterator<HXL3_h_node> {
 public:
  using HXL3_node_iterator::HXL3_node_iterator;

  HXL3_h_node_iterator& operator++() {
    HXL3_node_iterator::operator++();
    return *this;
  }
  bool operator==(std::default_sentinel_t end) const {
    return HXL3_node_iterator::operator==(end) || !(*this)->is_open();
  }
};
