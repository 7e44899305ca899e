#pragma once

#include <vector>

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"

// A rigid set: geometry that moves as one body. The set is placed once, and its members follow.
class HXL3_set_g_node : public HXL3_g_node {
 public:
  HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list);
  explicit HXL3_set_g_node(HXL3_g_node_list& list);  // that the application doesn't know
  void destroy() override;                           // the members stay, and stand alone

  HXL3_set_g_node* as_set_g_node() override { return this; }
  HXL3_g_node* as_g_node() override { return nullptr; }

  // --- Its members ---

  // Takes the node from the set that holds it now. False when that is this set already.
  bool add_member(HXL3_g_node& node);
  bool remove_member(HXL3_g_node& node);
  std::vector<HXL3_g_node*> own_members() const;
  HXL3_vec_3d centroid() const override;                                        // of their positions
  int list_connected(int room, HXL3_g_node** nodes, void** pointers) override;  // the members

  int dof_count() const;  // the rigid motions that move any of them

  // --- An evaluation (driver/) ---

  void reset() override;
  void after_fix_change() override;

  void collect_member_changes();  // a set moves when one of its members does

  // --- Moving ---

  void rebase_free_members();  // to where the set has moved them, however they were placed

  HXL3_typed_list<HXL3_si_node, HXL3_set_g_node> member_list{this};
};

// It and, when it is a set, its members.
void HXL3_for_each_in_body(HXL3_g_node& body, auto step) {
  step(body);
  if (const HXL3_set_g_node* set = body.as_set_g_node())
    for (HXL3_si_node& entry : set->member_list) step(entry.member);
}
