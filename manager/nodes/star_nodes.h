#pragma once

#include "foundation/index4.h"
#include "nodes/dimensions/d_node.h"

class HXL3_star_d_node;
class HXL3_symmetric_d_node;
struct HXL3_node_lists;

// What a symmetry ties together: the two elements, and the plane that mirrors one onto the other.
struct HXL3_mirrored_g_nodes {
  HXL3_g_node* first;
  HXL3_g_node* second;
  HXL3_g_node* plane;

  bool are_fixed() const;
  HXL3_set_g_node* common_rigid_set() const;
  HXL3_set_g_node* common_home_set() const;
};

// A constraint between three geometries, as the graph knows it: a hub without geometry, and three arms that
// join it to the two elements and to the plane. To the solving stages the arms are ordinary edges that remove
// a known number of freedoms.
//
// The constraint can be taken up in parts. Once others see to its rotations or its translations, the stages
// drop these, and with the last of them the star leaves the graph.
class HXL3_star_node : public HXL3_g_node {
 public:
  void destroy() override;  // with the arms
  HXL3_star_node* as_star_node() override { return this; }

  HXL3_star_d_node* arm_1 = nullptr;
  HXL3_star_d_node* arm_2 = nullptr;
  HXL3_star_d_node* plane_arm = nullptr;

  // The geometry at the arms: where they hang now, and where they were made.
  HXL3_g_node* arm1_g_node() const;
  HXL3_g_node* arm2_g_node() const;
  HXL3_g_node* plane_g_node() const;
  HXL3_g_node* arm1_original_g_node() const;
  HXL3_g_node* arm2_original_g_node() const;
  HXL3_g_node* recorded_plane_g_node() const;
  HXL3_mirrored_g_nodes g_nodes() const { return {arm1_g_node(), arm2_g_node(), plane_g_node()}; }
  HXL3_mirrored_g_nodes original_g_nodes() const {
    return {arm1_original_g_node(), arm2_original_g_node(), recorded_plane_g_node()};
  }
  HXL3_g_node* other_arm_g_node(const HXL3_g_node* element) const;  // none for the plane

  // The freedoms that each arm still removes, see HXL3_index4: rotations and translations.
  int pair_code = 0;
  int pair_rotations() const { return HXL3_split_index4(pair_code).high; }
  int pair_translations() const { return HXL3_split_index4(pair_code).low; }
  int pair_total() const { return pair_rotations() + pair_translations(); }
  bool has_pair_rotation() const { return pair_rotations() > 0; }
  bool has_pair_translation() const { return pair_translations() > 0; }

  void drop_rotations();
  void drop_translations();
  void release_arms();  // sets them aside, with the status that each has
  bool all_arms_set_aside() const;

  // --- Closed-form resolution ---

  HXL3_resolvability mark_resolved(bool nearest_first) override;
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                   HXL3_node_list& dimensions) override;
  bool compute_position(bool propagate) override;
  void retire_arms();                             // a geometry has been resolved with the star
  void requeue_elements(HXL3_g_node_list& list);  // which the star may have held up

 protected:
  explicit HXL3_star_node(HXL3_g_node_list& list);

 private:
  void keep_freedoms(int rotations, int translations);
};

// The star of a symmetry.
class HXL3_symmetry_star : public HXL3_star_node {
 public:
  HXL3_symmetry_star(HXL3_symmetric_d_node& symmetry, HXL3_node_lists& lists);  // with its arms
  void destroy() override;

  bool is_symmetry_star() const override { return true; }
  HXL3_symmetry_star* as_symmetry_star() override { return this; }

  HXL3_symmetric_d_node* symmetric_d_node;  // null once that has ended
};

// An arm of a star. End 1 is an element or the plane, end 2 the star. All arms answer from the star, so they
// always agree.
class HXL3_star_d_node : public HXL3_d_node {
 public:
  void destroy() override;  // the whole star

  bool is_star() const override { return true; }
  HXL3_star_node& star() const { return *g_node_2()->as_star_node(); }
  HXL3_star_node* star_node() override { return &star(); }
  HXL3_g_node* other_arm_g_node(const HXL3_g_node* element) override {
    return star().other_arm_g_node(element);
  }
  HXL3_g_node* star_plane_g_node() override { return star().plane_g_node(); }
  HXL3_g_node* arm1_original_g_node() override { return star().arm1_original_g_node(); }
  HXL3_g_node* arm2_original_g_node() override { return star().arm2_original_g_node(); }

  void compute_dof() const override {}  // the star counts
  int dof() const override { return star().pair_total(); }
  int direction_dof() const override { return star().pair_rotations(); }
  int position_dof() const override { return star().pair_translations(); }

  HXL3_set_g_node* common_rigid_set() const override { return star().g_nodes().common_rigid_set(); }
  bool ends_fixed() const override { return star().g_nodes().are_fixed(); }
  bool is_given_between_fixed_or_set() const override;

  void set_aside() override;
  void requeue_linked(HXL3_g_node_list& list) override { star().requeue_elements(list); }
  void note_solved() override { star().retire_arms(); }
  void mark_solved_numerically() override;
  void leave_subdiagram(HXL3_subdiagram& subdiagram) override;
  void hand_over(HXL3_g_node_list&) override {}
  void hand_over_outside_end(HXL3_subdiagram& subdiagram, HXL3_g_node_list& list) override;

 protected:
  HXL3_star_d_node(std::int32_t type, HXL3_g_node& end, HXL3_star_node& star, HXL3_node_list& list);
};

class HXL3_symmetry_d_node : public HXL3_star_d_node {
 public:
  HXL3_symmetry_d_node(std::int32_t type, HXL3_g_node& end, HXL3_star_node& star, HXL3_node_list& list)
      : HXL3_star_d_node(type, end, star, list) {}

  bool is_symmetry() const override { return true; }
  HXL3_alignment symmetry_sign() const override;
  HXL3_alignment_code alignment_code_for(const HXL3_g_node& end) const override;
  HXL3_satisfaction check_satisfied(HXL3_g_node* g1 = nullptr, HXL3_g_node* g2 = nullptr) const override;
};
