#pragma once

#include <vector>

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"

// A rigid set: geometry that moves as one rigid body. Only the set is solved for, and its members move with
// it.
class HXL3_set_g_node : public HXL3_g_node {
 public:
  HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list);
  explicit HXL3_set_g_node(HXL3_g_node_list& list);  // internal, unknown to the application
  void destroy() override;                           // its members stay, without a set

  // --- Its members ---

  // Removes the node from its present set first. Returns false if it is already in this one.
  bool add_member(HXL3_g_node& node);
  bool remove_member(HXL3_g_node& node);
  std::vector<HXL3_g_node*> own_members() const;
  HXL3_vec_3d centroid() const override;  // mean position of the members
  int list_connected(int room, HXL3_g_node** nodes, void** pointers) override;  // the members

  int dof_count() const;  // number of independent rigid motions that move any member

  // --- An evaluation (driver/) ---

  void reset() override;
  void after_fix_change() override;

  void collect_member_changes();  // updates the solve state of the set from that of its members

  // --- Moving ---

  void rebase_free_members();  // moves the members by the motion of the set

  HXL3_typed_list<HXL3_si_node, HXL3_set_g_node> member_list{this};
};

inline HXL3_set_g_node* HXL3_basic_g_node::as_set_g_node() {
  return type == HXL3_g_node_type::set ? static_cast<HXL3_set_g_node*>(this) : nullptr;
}

// Calls `step` for the body, and for the members of a rigid set.
void HXL3_for_each_in_body(HXL3_g_node& body, auto step) {
  step(body);
  if (const HXL3_set_g_node* set = body.as_set_g_node())
    for (HXL3_si_node& entry : set->member_list) step(entry.member);
}
