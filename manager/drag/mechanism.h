#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <vector>

#include "drag/dragged_super_sets.h"
#include "interface/enumerations.h"
#include "linked/linked_bodies.h"

class HXL3_subdiagram;
class HXL3_v_node;

// The dragged bodies with all that constraints join to them, up to what can't move. The level of a body is
// the number of constraints between it and the dragged ones. Only the first levels move, as long as these
// can make way: so a step costs only what moves.
class HXL3_dragged_mechanism {
 public:
  // The axis of a rotation stays, unless it is dragged itself.
  void find(std::span<HXL3_g_node* const> dragged_geometry, HXL3_g_node* axis, bool drags_fixed);
  // More levels. Answers what has been added.
  HXL3_linked_bodies add_levels(HXL3_drag_mode mode);
  // The application may have changed values since the last step: then all levels move, and super sets may
  // fall apart.
  void follow_changes_at_rest();
  void follow_changes_in_super_sets();

  const std::vector<HXL3_g_node*>& dragged() const { return dragged_; }
  bool is_dragged(const HXL3_g_node& body) const;
  const HXL3_linked_bodies& moving() const { return moving_; }  // with the variables of all constraints
  bool do_all_move() const { return moving_.bodies.size() == linked_.bodies.size(); }
  std::span<HXL3_g_node* const> last_level() const;  // of those that move
  HXL3_g_node* leader_of(HXL3_g_node* body) const { return super_sets_.leader_of(body); }
  std::vector<HXL3_g_node*> curve_shaping_bodies() const;  // without dragged ones

  double size() const { return size_; }
  double longest_arm() const { return longest_arm_; }  // from the centre of a body to its farthest member
  double arm_of(HXL3_g_node& body) const;              // by which its rotation counts as a length

  // --- Its system of equations ---

  // Builds the system of the constraints on all moving bodies. The work adds its goals and solves it. Then
  // the bodies go where that has led, unless it answers false.
  void solve(const std::function<void(HXL3_subdiagram&, HXL3_g_node&)>& add,
             const std::function<bool(HXL3_subdiagram&)>& work) const;
  void add_body(HXL3_subdiagram& system, HXL3_g_node& body, bool as_set) const;
  // Axes that lean against each other, however little, have their distance where they cross, and there alone.
  // Where the system makes parallel axes lean so, what touched is apart for all to see. Then these have to
  // stay parallel in this step; and so have all where the mechanism is stuck, since none could lean without
  // changing its distance. False where there are no further ones.
  bool hold_slipped_axes(HXL3_subdiagram& system, bool is_stuck);
  void release_axes() { parallel_axes_.clear(); }
  bool has_held_axes() const { return !parallel_axes_.empty(); }

 private:
  void find_linked(HXL3_g_node* axis, bool drags_fixed);
  void enter_variable(HXL3_variable_g_node& variable);
  void find_constraints();

  std::vector<HXL3_g_node*> dragged_;
  HXL3_linked_bodies linked_;                   // by level
  std::vector<int> levels_;                     // of these bodies
  std::vector<std::size_t> constraint_counts_;  // on each of them and all before it
  HXL3_linked_bodies moving_;                   // the first of them
  std::vector<HXL3_d_node*> constraints_;       // on these, but for those within super sets
  std::vector<HXL3_d_node*> parallel_axes_;     // of these constraints
  std::vector<HXL3_v_node*> equations_;         // between the variables
  HXL3_dragged_super_sets super_sets_;
  double size_ = 0.0, longest_arm_ = 0.0;
};

// What is said twice, each time a little rounded, can't hold any better than where it was last evaluated. It
// mustn't stop the hand.
void HXL3_accept_rounding(HXL3_subdiagram& system);
