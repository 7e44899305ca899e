#pragma once

#include "foundation/stack.h"
#include "nodes/h_node.h"

// Geometry that open constraints hold together, and the constraints that lead out of the group. Closed-form
// resolution places such a group as one.
//
//   HXL3_identity_tree tree;
//   if (tree.grow(node) && !tree.known_node) ...
//
// A tree can grow from several nodes one after the other, and then holds what was found from all of them.
class HXL3_tree {
 public:
  virtual ~HXL3_tree() = default;
  virtual void reset();  // to an empty one

  bool any_reached_renormalised() const;  // a member with a renormalised dimension inside its rigid set

  HXL3_ptr_array<HXL3_g_node> member_list;
  HXL3_ptr_array<HXL3_h_node> open_list;  // the halves, on members, of the constraints that lead out
  HXL3_ptr_array<HXL3_h_node>
      pending_list;                   // the same of constraints that are only checked (HXL3_h_state::pending)
  HXL3_g_node* known_node = nullptr;  // the last known member that was met
  bool in_set = false;                // a member lies in a rigid set

 protected:
  template <typename LeadsOut>
  void add_member(HXL3_g_node& node, LeadsOut leads_out);
};

// The geometry that constraints make identical to a node.
class HXL3_identity_tree : public HXL3_tree {
 public:
  explicit HXL3_identity_tree(bool follows_links = false) : follows_links_(follows_links) {}
  void reset() override;

  bool grow(HXL3_g_node& start);  // false when two ways lead to one node: a constraint too many

  // The two halves of growing, for walks with a rule of their own.
  bool crosses(const HXL3_h_node& half);
  void add(HXL3_g_node& node);

  // With follows_links the tree also crosses HXL3_IDENTITY dimensions; the last one of them.
  HXL3_d_node* identity_link = nullptr;
  bool joins_same_centre = false;  // a constraint that leads out says again what the classes know

 private:
  const bool follows_links_;
  HXL3_ptr_array<const HXL3_h_node> links_ahead_;  // that the tree can cross, or has crossed
};

// The geometry that constraints make parallel to a node, with the other angular constraints on it.
class HXL3_parallel_tree : public HXL3_tree {
 public:
  void reset() override;

  void add(HXL3_g_node& node, const HXL3_g_node& start);

  int angular_count = 0;          // of the rotations that the open constraints leading out remove
  bool outside_position = false;  // a free member with another centre than the start is held in place
};

// What the trees cross. They ask about open halves only.
bool HXL3_joins_identical(const HXL3_h_node& half);
bool HXL3_joins_parallel(const HXL3_h_node& half);
