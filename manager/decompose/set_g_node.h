#pragma once

#include "nodes/entry_nodes.h"
#include "nodes/g_node.h"
#include "nodes/relation_classes.h"

class HXL3_minimum_d_node;

// A minimum distance in the list of a set, one of whose members it ties to another set.
class HXL3_smd_node : public HXL3_ap_node {
 public:
  HXL3_smd_node(HXL3_node_list& list, HXL3_minimum_d_node& entered)
      : HXL3_ap_node(list), dimension(entered) {}

  HXL3_minimum_d_node& dimension;
};

// A rigid set: geometry that moves as one body. The graph places the set once, and its members follow; to the
// other nodes it is a geometry like any other.
class HXL3_set_g_node : public HXL3_g_node {
 public:
  HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list);
  // One that the application doesn't know.
  HXL3_set_g_node(std::unique_ptr<HXL3_internal_geometry> made_up, HXL3_g_node_list& list);
  void destroy() override;  // the members stay, and stand alone

  HXL3_set_g_node* as_set_g_node() override { return this; }
  HXL3_g_node* as_g_node() override { return nullptr; }

  // Takes the node from the set that holds it now. False when that is this set already.
  bool add_member(HXL3_g_node& node);
  bool remove_member(HXL3_g_node& node);
  bool has_dragged_member() const;
  // Minimum distances that tie members to another set.
  void add_member_dimension(HXL3_minimum_d_node& dimension);
  void remove_member_dimension(HXL3_minimum_d_node& dimension);  // if it was added
  void clear_internal_geometry();                                // with the relation classes
  void walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) override;  // to the members

  // Moves the members as the set has moved. False when the set has no motion for this member.
  virtual bool member_transform(HXL3_g_node& member, HXL3_transform_3d& motion);

  // --- An evaluation (driver/) ---

  void reset() override;
  void settle_definition() override;
  void enable_undo() override;
  void erase_auxiliary() override;
  bool is_known(bool fixed_only) const override;  // some member that has to be placed is
  void after_fix_change() override;
  int component_number() const override;
  void set_tag(int value) override;
  void spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) override;
  void apply_motion(const HXL3_transform_3d& motion, double radius_change, bool own_members_only,
                    bool skip_geometry) override;
  int list_connected(int room, HXL3_g_node** nodes, void** pointers) override;  // its members

  // What super sets and sub sets do at the end of a pass; a plain set has nothing to do.
  virtual void realign_copies() {}  // of members, after the originals have moved
  virtual void apply_transform_to_merged_sets() {}
  virtual void refine_mate_states() {}
  virtual void update_status(bool /*is_step*/) {}
  void collect_member_changes();  // a set moves when one of its members does
  virtual void set_perturb_flag() { perturb_flag = true; }

  // Puts split copies in the place of fixed members. False when one of them leaves the set no freedom.
  bool split_fixed_members(HXL3_g_node_list& list);

  HXL3_typed_list<HXL3_si_node, HXL3_set_g_node> member_list{this};
  HXL3_typed_list<HXL3_smd_node, HXL3_set_g_node> dimension_list{this};
  int joining_dimension_count = 0;                 // of those that still join two sets
  bool subsets_made = false;                       // a sub set was cut from it
  HXL3_g_node_list direction_list;                 // the geometry that the set made up for itself
  HXL3_relation_registries local_relations{this};  // between the members and that geometry
  HXL3_set_g_node* outer_set = nullptr;            // the super set that this one was merged into
  bool perturb_flag = true;                        // may still be moved to a general position
};

// The members that have yet to be placed with the set.
inline auto HXL3_members_to_place(const HXL3_set_g_node& set) {
  return HXL3_views(HXL3_live_entries(set.member_list), [](HXL3_si_node& entry) {
    return entry.loose || entry.member.is_solved_state() ? nullptr : &entry.member;
  });
}
