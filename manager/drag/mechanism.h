#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <span>
#include <unordered_set>
#include <vector>

#include "drag/dragged_super_sets.h"
#include "interface/enumerations.h"
#include "linked/linked_bodies.h"

class HXL3_subdiagram;
class HXL3_v_node;

// The dragged bodies, and all bodies that constraints connect with them, up to bodies that can't move. The
// level of a body is the number of constraints between it and the dragged ones. Only the first levels move,
// until constraints require further ones. So the time of a step depends on the moving bodies, not on the
// whole model.
class HXL3_dragged_mechanism {
 public:
  // The axis of a rotation doesn't move, unless it is dragged itself.
  void find(std::span<HXL3_g_node* const> dragged_geometry, HXL3_g_node* axis, bool drags_fixed);
  // Lets further levels move. Returns the added bodies and constraints.
  HXL3_linked_bodies add_levels(HXL3_drag_mode mode);
  void move_only(std::size_t count);  // the first bodies, which are whole levels
  // The application may have changed values since the last step. If constraints at rest no longer hold, all
  // levels move. If those within a super set don't, its bodies move separately.
  void follow_changes_at_rest();
  void follow_changes_in_super_sets();

  const std::vector<HXL3_g_node*>& dragged() const { return dragged_; }
  bool is_dragged(const HXL3_g_node& body) const;
  const HXL3_linked_bodies& moving() const { return moving_; }  // with the variables of all constraints
  bool do_all_move() const { return moving_.bodies.size() == linked_.bodies.size(); }
  std::span<HXL3_g_node* const> last_level() const;  // of the moving bodies
  bool is_small_assembly() const;                    // of few bodies, which are all rigid sets
  // The role of a body when the dragged part turns on a hinge, as the lid of a chest does.
  enum class support {
    none,     // the dragged part, and bodies that go along with it
    carrier,  // between the hinge and the base
    base,     // stands on fixed geometry. If nothing does, the oldest part: most assemblies begin with it
  };
  // By moving body. Empty if the dragged part isn't on a hinge, or if its base can't be translated.
  std::span<const support> supports() const {
    return do_all_move() ? std::span<const support>(supports_) : std::span<const support>();
  }
  std::size_t base() const { return std::ranges::find(supports_, support::base) - supports_.begin(); }
  // A base that can be translated in two directions doesn't rotate. A column in its sleeve may have to.
  bool is_base_upright() const { return !supports().empty() && is_base_upright_; }
  HXL3_g_node* leader_of(HXL3_g_node* body) const { return super_sets_.leader_of(body); }
  std::vector<HXL3_g_node*> curve_shaping_bodies() const;  // without dragged ones
  std::vector<HXL3_g_node*> geared_bodies() const;         // whose angle or distance is a term of an equation

  double size() const { return size_; }
  double longest_arm() const { return longest_arm_; }  // from the centre of a body to its farthest member
  double arm_of(HXL3_g_node& body) const;              // by which its rotation counts as a length

  // --- Its system of equations ---

  // Builds the system of all moving bodies and their constraints. `add` adds each body, `work` adds goals and
  // solves the system. Unless `work` returns false, the bodies then move to the solution.
  void solve(const std::function<void(HXL3_subdiagram&, HXL3_g_node&)>& add,
             const std::function<bool(HXL3_subdiagram&)>& work) const;
  void add_body(HXL3_subdiagram& system, HXL3_g_node& body, bool as_set) const;
  // Axes that aren't exactly parallel are measured where they cross, seen along their common normal. If a
  // solution tilts parallel axes slightly, they cross far outside of the mechanism, and cylinders that
  // touched are visibly apart. Such axes have to stay parallel in this step. If the mechanism is stuck, all
  // parallel axes have to: none of them could tilt without changing its distance. False if no further axes
  // are held.
  bool hold_slipped_axes(HXL3_subdiagram& system, bool is_stuck);
  void release_axes() { parallel_axes_.clear(); }
  bool has_held_axes() const { return !parallel_axes_.empty(); }

 private:
  void find_linked(HXL3_g_node* axis, bool drags_fixed);
  void find_constraints();
  void find_always_parallel();
  HXL3_linked_bodies add_bodies(std::size_t count);  // up to that one
  void find_supports();
  int count_common_translations() const;

  std::vector<HXL3_g_node*> dragged_;
  HXL3_linked_bodies linked_;                   // by level
  std::vector<int> levels_;                     // of the linked bodies
  std::vector<std::size_t> constraint_counts_;  // on each linked body and all before it
  HXL3_linked_bodies moving_;                   // the first of the linked bodies
  // On moving bodies, except redundant ones and those within super sets.
  std::vector<HXL3_d_node*> constraints_;
  std::vector<HXL3_d_node*> parallel_axes_;  // constraints whose axes are held parallel
  // Distances between axes that other constraints keep parallel.
  std::unordered_set<const HXL3_d_node*> always_parallel_;
  std::vector<HXL3_v_node*> equations_;  // between the variables
  HXL3_dragged_super_sets super_sets_;
  double size_ = 0.0, longest_arm_ = 0.0;
  std::vector<support> supports_;
  bool is_base_upright_ = false;
};

// Redundant constraints with rounded values can't hold any better than at the last evaluation. Accepts these
// errors, so that they don't stop the drag.
void HXL3_accept_rounding(HXL3_subdiagram& system);
