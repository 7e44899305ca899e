#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "foundation/undoable_transform.h"

struct HXL3_linked_bodies;

// The path of a hand since its drag began, and the configuration of the mechanism at each step: where all
// bodies were. Led back along its path, the mechanism returns through the same configurations, though others
// may be as near to the hand.
class HXL3_drag_trail {
 public:
  using hand = std::vector<HXL3_vec_3d>;          // points that move with it
  static constexpr double clearly_nearer = 0.75;  // of a gap: worth a long way back

  bool is_empty() const { return steps_.empty(); }
  std::size_t step_count() const { return steps_.size(); }  // grows unless the hand turns back
  // Records the configuration at the end of a step, and the gap between the hand and what is dragged.
  void end_step(hand now, double gap, const HXL3_linked_bodies& moving);
  // Of the last recorded step:
  void undo_step(const HXL3_linked_bodies& moving);
  double last_motion(const HXL3_linked_bodies& moving) const;  // the longest displacement since it began
  bool has_turned(const HXL3_linked_bodies& moving) const;     // whether any body has, since it began
  // The hand moves from its last target to this one. If it turns back, the mechanism first returns to an
  // earlier configuration, unless it has jumped since then.
  void begin_step(const hand& now, const HXL3_linked_bodies& moving, double size);

  // --- Of the present step ---

  double hand_motion() const { return hand_motion_; }
  double gap_before() const { return gap_before_; }
  // How far a body of a mechanism of that size may go. The end of a stretched arm of length L that is pushed
  // in by s bends it sideways by about sqrt(L s). Anything farther is a jump to another solution branch.
  double longest_motion(double size) const;
  // The same for a body at the end of the mechanism that reaches across all of it, and swings off twice as
  // quickly as a stretched arm.
  double longest_swing(double size) const { return 2.0 * longest_motion(size); }
  double motion_of(const HXL3_linked_bodies& moving) const { return steps_.back().displacement_to(moving); }

  // --- Back along the path ---

  bool leads_home(const hand& now) const;  // the hand comes closer to where the drag began
  HXL3_transform_3d motion_home(std::size_t i, const HXL3_g_node& body) const;  // to there, of moving body i
  bool has_rested() const;  // the mechanism, in the last step
  // Whether it has been clearly nearer to this hand than by the given gap.
  bool was_nearer(const hand& now, double gap) const;
  // Moves the mechanism back along the trail towards that configuration. Returns the remaining gap, or none
  // if there is no way back without a jump.
  std::optional<double> go_back(const hand& now, const HXL3_linked_bodies& moving, double size);

 private:
  struct step {
    hand at = {};
    double gap = 0.0;
    std::vector<double> values = {};                 // of the variables
    std::vector<HXL3_geometry_change> changes = {};  // of the moving bodies since the drag began

    double gap_to(const hand& now) const;            // upper bound of the gap to this hand
    void add_new(const HXL3_linked_bodies& moving);  // bodies that rested until now
    HXL3_geometry_change change_to(std::size_t i, const HXL3_g_node& body) const;  // from where it is
    double displacement_to(const HXL3_linked_bodies& moving) const;  // of the point that moves farthest
    void restore(const HXL3_linked_bodies& moving) const;
  };

  static double displacement_between(const step& a, const step& b, const HXL3_linked_bodies& moving);
  std::vector<step>::const_iterator nearest_to(const hand& now) const;
  void forget_last(std::size_t count) { steps_.erase(steps_.end() - count, steps_.end()); }
  void start_from_last(const hand& now);
  void thin_out();

  std::vector<step> steps_;
  double hand_motion_ = 0.0, gap_before_ = 0.0;
  std::size_t taken_back_ = 0;  // steps at the end of the path, by the present one
};
