#pragma once

#include "nodes/ap_node.h"
#include "nodes/basic_g_node.h"

class HXL3_hes_node;
class HXL3_v_node;

// Values that constraints make equal are not solved pair by pair: all that must be equal belongs to one
// group, a vertex of the graph whose own quantity is the common value.
//
// A member that is settled retires from the group. When only one is left, that one is free to have the value
// that it has, and the others follow it: like every node that is taken out of the graph last, it is placed
// first.
class HXL3_equal_size : public HXL3_basic_g_node {
 public:
  void destroy() override;  // with the members

  HXL3_equal_size* as_equal_size() override { return this; }
  bool is_auxiliary() const override { return true; }
  int component_number() const override;

  // --- Members ---

  int member_count() const { return members.live_count; }  // of those that aren't settled
  void merge(HXL3_equal_size& other);                      // takes over its members, and destroys it
  HXL3_v_node* single_free_member() const;  // the one that the others follow; null until all are settled
  void visit_members(HXL3_all_connected_data& visitor, HXL3_v_node& arrival);  // the member it comes from

  // --- The common value ---

  virtual bool common_value(double& common) const = 0;
  virtual void set_class(std::int32_t /*radius_class*/) {}

  double value = 0.0;  // while it is solved for

  // --- Resolution ---

  // When one member is left, it is settled; what can be placed now goes into the list, if there is one.
  virtual void resolve_group(HXL3_g_node_list* list) = 0;
  HXL3_resolvability mark_resolved(bool nearest_first) override;
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                   HXL3_node_list& dimensions) override;
  bool compute_position(bool propagate) override;
  void mark_not_changed() override {}

  HXL3_typed_list<HXL3_hes_node, HXL3_equal_size> members{this};

 protected:
  explicit HXL3_equal_size(HXL3_g_node_list& list);

  const HXL3_hes_node& value_source() const;  // the entry of the member that has the common value
};

// The entry of a member, a radius or a dimension, in the list of its group.
class HXL3_hes_node : public HXL3_ap_node {
 public:
  HXL3_hes_node(HXL3_v_node& member_node, HXL3_equal_size& group)
      : HXL3_ap_node(group.members), member(member_node) {}

  HXL3_equal_size& group() const { return *list_owner<HXL3_equal_size>(); }

  HXL3_v_node& member;
};
