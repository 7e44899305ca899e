#pragma once

#include "foundation/mark.h"
#include "foundation/node.h"
#include "foundation/stack.h"
#include "search/steps_ahead.h"

class HXL3_basic_g_node;
class HXL3_cf_node;
class HXL3_e_node;
class HXL3_equal_size;
class HXL3_g_node;
class HXL3_h_node;
class HXL3_set_g_node;
class HXL3_v_node;
class HXL3_variable_g_node;

// A visitor of the walk over all that is linked to a geometry in any way (HXL3_g_node::walk_connected):
// through its dimensions, its rigid set, its copies, and the variables and equal-size groups that its
// dimensions take part in. The walk asks the visitor at every node and at every link whether to go on;
// visitors do their work while being asked.
//
// A visitor serves one question, which may take walks from several nodes. Every node is visited once. It
// stays marked as long as the visitor lives, which must not be longer than the node.
class HXL3_all_connected_data {
 public:
  HXL3_all_connected_data() = default;
  virtual ~HXL3_all_connected_data() {
    for (HXL3_node* node : entered_) node->clear_mark(mark_);
  }

  // For walk_connected and walk_links. A node that is met on the way has to wait its turn.
  void walk_to(HXL3_basic_g_node& node, const HXL3_h_node* arrival = nullptr);
  // Marks the node; false when the walk has been there.
  bool enter(HXL3_node& node) {
    if (has_entered(node)) return false;
    node.set_mark(mark_);
    entered_.append(&node);
    return true;
  }
  bool has_entered(const HXL3_node& node) const { return node.is_marked(mark_); }

  // Of a rigid set the walk passes over loose members, and those whose entry has retired, unless this is set.
  bool with_all_members = false;

  // --- Nodes, once for each: false stops the walk there ---

  virtual bool visit(HXL3_g_node&) { return true; }
  virtual bool visit_owner(HXL3_variable_g_node&) { return true; }
  virtual bool visit_equation(HXL3_e_node&) { return true; }
  virtual bool visit_equal_group(HXL3_equal_size&, HXL3_v_node& /*arrival*/) { return false; }

  // --- Links from a geometry node: false doesn't follow them ---

  virtual bool cross_edge(HXL3_h_node&) { return true; }
  virtual bool cross_inside_set() { return false; }  // a dimension between two members of one rigid set
  // Where a renormalised dimension leads; null: nowhere.
  virtual HXL3_g_node* edge_target(HXL3_h_node&) { return nullptr; }
  virtual bool cross_to_rigid_set(HXL3_set_g_node&) { return false; }

  // --- Between a geometry node and its copies ---

  virtual bool cross_to_outer(HXL3_g_node&) { return true; }    // from a split copy to its parent
  virtual bool cross_to_member(HXL3_g_node&) { return true; }   // from its parent to this split copy
  virtual bool cross_to_linked(HXL3_g_node&) { return false; }  // to the angular copy of this node
  virtual bool cross_from_angular(HXL3_g_node&) { return false; }
  virtual bool cross_to_attached(HXL3_g_node&) { return false; }  // to the radial copy, or from it

  // --- Links of values ---

  virtual bool cross_relation(HXL3_cf_node&) { return false; }  // to the variable that drives a value
  virtual bool cross_use(HXL3_cf_node&) { return false; }       // from a variable to what it drives
  virtual bool cross_equal_member(HXL3_equal_size&, HXL3_v_node& /*member*/) { return false; }

 private:
  bool shows(HXL3_basic_g_node& node);

  struct step {
    HXL3_basic_g_node* node;  // a geometry or a variable
    const HXL3_h_node* arrival;
  };

  const HXL3_mark mark_;
  HXL3_steps_ahead<step> ahead_;
  bool is_walking_ = false;
  HXL3_ptr_array<HXL3_node> entered_;
};
