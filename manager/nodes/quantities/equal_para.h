#pragma once

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_size.h"

// Places on one curve or surface that have the same parameter: t of a curve, u or v of a surface. The members
// are dimensions between that geometry and the geometry that is in contact there; each names the parameter
// node of the place.
class HXL3_equal_para : public HXL3_equal_size {
 public:
  HXL3_equal_para(HXL3_g_node_list& list, int index) : HXL3_equal_size(list), parameter_index(index) {}

  HXL3_equal_para* as_equal_para() override { return this; }

  bool common_value(double& common) const override;
  void refresh_value() override;  // from a parameter that is fixed, if any

  void resolve_group(HXL3_g_node_list* list) override;
  bool compute_position(bool propagate) override;
  void hand_over_geometry() override;

  const int parameter_index;  // 0: t or u, 1: v

 private:
  double parameter_of(const HXL3_hes_node& entry) const;
  void set_parameter(const HXL3_hes_node& entry);  // to the common value

  bool is_solved_numerically_ = false;
};

// A parameter as a member of a group: a dimension between the geometry that carries the parameter node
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

  void set_aside() override;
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

  HXL3_p_node& p_node_;
  HXL3_hes_node* const entry_;
};

// Ready for the evaluation that runs. Null when the group's parameters are of another kind: a curve's don't
// go with a surface's.
HXL3_equal_para_d_node* HXL3_make_equal_para_d_node(HXL3_p_node& p_node, HXL3_equal_para& group,
                                                    HXL3_node_list& list);
