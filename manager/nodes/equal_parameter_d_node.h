#pragma once

#include "nodes/d_node.h"
#include "nodes/equal_para.h"

// Says that two parameter nodes on one curve or surface are at the same parameters. It only speaks for them:
// at the start of an evaluation it puts their parameters into groups, t or u and v each into its own, and the
// groups are solved.
class HXL3_equal_parameter_d_node : public HXL3_d_node {
 public:
  // Without an application pointer it is the manager's own.
  HXL3_equal_parameter_d_node(HXL3_p_node& first, HXL3_p_node& second, HXL3_node_list& list,
                              void* application_pointer = nullptr);
  void destroy() override;

  void reset() override;
  void clean_up() override;
  void set_reported_status(HXL3_d_node_status s) override;  // or rather what has become of the group
  HXL3_satisfaction check_satisfied(HXL3_g_node* g1 = nullptr, HXL3_g_node* g2 = nullptr) const override;

  // The geometry that they share, and the other two ends.
  int g_nodes(int room, HXL3_g_node** nodes, void** pointers) override;
  int p_nodes(int room, HXL3_p_node** nodes, void** pointers) override;

 private:
  HXL3_p_node& first_;
  HXL3_p_node& second_;
  HXL3_d_node* member_ = nullptr;  // by which t or u of the first is in its group; during an evaluation
};

// Ties the places where two dimensions meet a geometry, or copies of it, to each other.
HXL3_equal_parameter_d_node& HXL3_make_equal_parameter(HXL3_d_node& d1, HXL3_g_node& g1, HXL3_d_node& d2,
                                                       HXL3_g_node& g2, HXL3_node_list& list);

// A parameter as a member of such a group: a dimension between the geometry that carries the parameter node
// and the one that is in contact there.
class HXL3_equal_para_d_node : public HXL3_d_node {
 public:
  HXL3_equal_para_d_node(HXL3_p_node& p_node, HXL3_equal_para& group, HXL3_node_list& list);
  void destroy() override;

  HXL3_equal_para_d_node* as_equal_para_d_node() override { return this; }
  HXL3_p_node* member_p_node() const override { return &p_node_; }
  int parameter_index() const override { return group().parameter_index; }
  HXL3_hes_node* equality_link() const override { return entry_; }

  bool required_value(double&, bool) const override { return false; }
  HXL3_satisfaction check_satisfied(HXL3_g_node* g1 = nullptr, HXL3_g_node* g2 = nullptr) const override;

  // --- Its place in the graph while solving ---

  void retire();  // another member takes its place; the last one that is left in the group retires too
  void set_aside(HXL3_solve_state state) override;
  void note_solved() override;
  void mark_solved_numerically() override;
  void requeue_linked(HXL3_g_node_list& list) override { group().resolve_group(&list); }
  void hand_over(HXL3_g_node_list& list) override;

  // The member that the others follow is left out of the graph, unless its geometry is about to be placed.
  void reopen_paired_member() override;
  void use_last_member() override;
  void reopen_last_member() override;

 private:
  HXL3_equal_para& group() const { return *entry_->group().as_equal_para(); }
  void settle_in_group();

  HXL3_p_node& p_node_;
  HXL3_hes_node* const entry_;
};

// Ready for the evaluation that runs. Null when the group's parameters are of another kind: a curve's don't
// go with a surface's.
HXL3_equal_para_d_node* HXL3_make_equal_para_d_node(HXL3_p_node& p_node, HXL3_equal_para& group,
                                                    HXL3_node_list& list);
