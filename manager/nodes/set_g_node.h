#pragma once

#include <vector>

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/relation_classes.h"

class HXL3_rigid_mate;
struct HXL3_merged_place;

// A rigid set: geometry that moves as one body. The graph places the set once, and its members follow; to the
// other nodes it is a geometry like any other.
class HXL3_set_g_node : public HXL3_g_node {
 public:
  HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list);
  // One that the application doesn't know.
  HXL3_set_g_node(std::unique_ptr<HXL3_internal_geometry> made_up, HXL3_g_node_list& list);
  ~HXL3_set_g_node() override;
  void destroy() override;  // the members stay, and stand alone

  HXL3_set_g_node* as_set_g_node() override { return this; }
  HXL3_g_node* as_g_node() override { return nullptr; }

  // --- Its members ---

  // Takes the node from the set that holds it now. False when that is this set already.
  bool add_member(HXL3_g_node& node);
  bool remove_member(HXL3_g_node& node);
  std::vector<HXL3_g_node*> own_members() const;  // what moves with it: also the members of merged sets
  HXL3_vec_3d centroid() const;                   // of the positions
  HXL3_vec_3d mean_direction() const;             // of those that have one, not normalised
  // The halves by which live members are tied to other sets, or to the given one; answers how many there are.
  int collect_leaving_half_edges(HXL3_ptr_array<HXL3_h_node>* leaving = nullptr,
                                 const HXL3_set_g_node* other = nullptr) const;
  int count_members_with_outside_dimensions() const;
  void walk_on(HXL3_all_connected_data& visitor, const HXL3_h_node* arrival) override;  // to the members
  int list_connected(int room, HXL3_g_node** nodes, void** pointers) override;          // the members

  int dof_count() const;  // the rigid motions that move any of them

  // --- Super sets: other sets that are held to this one go with it (merged_sets.cpp) ---

  void move_whole(const HXL3_transform_3d& motion);  // with what was merged into it
  // Moves the other set like that, and takes over all members.
  void merge_set(HXL3_set_g_node& other, HXL3_rigid_mate mate, const HXL3_transform_3d& motion);
  bool fit_merged_sets();   // anew, at the start of a pass; false when constraints don't allow that any more
  void keep_merged_sets();  // they move with it from where they stand now
  void release_merged_sets();

  // --- What the members say about one another, made explicit for the preprocessor ---

  void build_internal_relations();
  void build_internal_geometry();  // for directions that follow from those of the members
  // Constraints for all that. Those that only concern the set's own geometry go to the second list.
  void add_internal_constraints(HXL3_typed_list<HXL3_d_node>& list, HXL3_typed_list<HXL3_d_node>& internal);
  // Enters new geometry in the set's relation classes.
  void add_internal_node_relations(HXL3_g_node& node, bool is_new_direction = false,
                                   bool skip_perpendicular = false);
  void prune_internal_geometry();  // that nothing outside the set refers to
  void clear_internal_geometry();  // with the relation classes

  // --- An evaluation (driver/) ---

  void reset() override;
  void erase_auxiliary() override;
  bool is_known() const override;  // some member that has to be placed is
  void after_fix_change() override;
  int component_number() const override;
  void set_tag(int value) override;
  void spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) override;

  void collect_member_changes();  // a set moves when one of its members does

  // --- Its place in the order (graph/resolve/) ---

  HXL3_resolvability mark_resolved(bool nearest_first) override;
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                   HXL3_node_list& dimensions) override;
  bool compute_position(bool propagate) override;
  void requeue_with_relatives(HXL3_g_node_list& list) override;  // its members
  void close_resolution() override {}                            // it keeps its state

  void split_fixed_members(HXL3_g_node_list& list);

  // --- Moving ---

  void apply_motion(const HXL3_transform_3d& motion, double radius_change, bool own_members_only) override;
  HXL3_transform_3d member_transform(HXL3_g_node& member) const;  // how the set has moved it
  void rebase_free_members();  // to where the set has moved them, however they were placed

  HXL3_typed_list<HXL3_si_node, HXL3_set_g_node> member_list{this};
  HXL3_g_node_list direction_list;                  // the geometry that the set made up for itself
  HXL3_relation_registries local_relations{this};   // between the members and that geometry
  HXL3_set_g_node* outer_set = nullptr;             // that this one was merged into
  std::unique_ptr<HXL3_merged_place> merged_place;  // while it has an outer set
  std::vector<HXL3_set_g_node*> merged_sets;        // into this one, in the order in which they are fitted
};

// It and, when it is a set, its members.
void HXL3_for_each_in_body(HXL3_g_node& body, auto step) {
  step(body);
  if (const HXL3_set_g_node* set = body.as_set_g_node())
    for (HXL3_si_node& entry : set->member_list) step(entry.member);
}

// Whether others were merged with its rigid set.
bool HXL3_is_merged(const HXL3_g_node& member);

// The members that have yet to be placed with the set.
inline auto HXL3_members_to_place(const HXL3_set_g_node& set) {
  return HXL3_views(HXL3_live_entries(set.member_list), [](HXL3_si_node& entry) {
    return entry.loose || entry.member.is_taken_out() ? nullptr : &entry.member;
  });
}
