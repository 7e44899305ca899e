#pragma once

#include <span>

#include "decompose/set_g_node.h"

class HXL3_rigid_mate;

// Rigid sets that their constraints hold rigidly to one another. For one evaluation it holds the members of
// them all and moves as one body; each set merged into it keeps a motion of its own, and a rigid mate that
// says how it was fitted to the others.
class HXL3_super_set : public HXL3_set_g_node {
 public:
  HXL3_super_set(HXL3_set_g_node& first, HXL3_g_node_list& list);
  // Takes only those members of the set from which these edges lead to others.
  HXL3_super_set(std::span<HXL3_graph_h_node* const> ends, HXL3_set_g_node& base, HXL3_g_node_list& list);
  ~HXL3_super_set() override;
  void destroy() override;

  HXL3_super_set* as_super_set() override { return this; }
  int dof_count() const override;
  int member_dof_excess() const override;
  void walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) override;

  // --- Building it (make_super_sets.h) ---

  void merge_set(HXL3_set_g_node& set, HXL3_rigid_mate* mate);  // another super set ends with that
  // Hands what hangs on these edges to the target, and dissolves the rest.
  void split_super_set(HXL3_set_g_node& target, std::span<HXL3_graph_h_node* const> ends);
  void dissolve();                          // all members go home
  void attach_copies_to_mates();            // copies of members move with the sets of the originals
  HXL3_set_g_node* representative() const;  // the merged set that the others were fitted to

  // --- An evaluation ---

  void enable_undo() override;
  void erase_auxiliary() override;
  void apply_transform_to_merged_sets() override;
  void refine_mate_states() override;
  void update_status(bool is_step) override;

  // --- Moving ---

  bool member_transform(HXL3_g_node& member, HXL3_transform_3d& motion) override;
  void prepare_perturbation() override;
  bool perturb(HXL3_cycle_factor& factor) override;
  void set_perturb_flag() override;
  void clear_perturb_flag() override;

  HXL3_typed_list<HXL3_rigid_mate, HXL3_super_set> mate_list{this};  // one for each merged set
};
