#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "drag/step_problem.h"
#include "drag/trail.h"

class HXL3_kept_places;

// A user drags geometry step by step, also fixed geometry. A placement moves free geometry in one step to
// where the application asks.
enum class HXL3_drag_purpose { user, placement };

// A drag, from its first call on. In every step the dragged geometry moves as near to the hand as the
// constraints allow without a jump. The other bodies rest as long as nearer ones can make way (minimum move),
// or all share the motion (relaxation), or they move along with the dragged geometry (maximum move).
class HXL3_drag_session {
 public:
  HXL3_drag_session(std::unique_ptr<HXL3_hand> hand, const HXL3_drag_settings& asked,
                    HXL3_drag_purpose purpose = HXL3_drag_purpose::user)
      : settings(asked), hand_(std::move(hand)), purpose_(purpose) {}

  void take_hold();  // after the first call has evaluated the model: finds the bodies that may move
  bool goes_on_with(const HXL3_hand& next) { return hand_->goes_on_with(next); }
  void follow_changes_at_rest() { mechanism_.follow_changes_at_rest(); }  // before a further step
  using level_listener = std::function<void(const HXL3_linked_bodies&)>;
  void take_step(const level_listener& announce);  // called with further bodies before they move

  bool has_arrived() const { return hand_->has_arrived(); }
  bool has_contradiction() const { return last_.end == HXL3_step_end::contradiction; }
  const std::vector<HXL3_g_node*>& dragged() const { return hand_->dragged(); }
  const HXL3_linked_bodies& moving() const { return mechanism_.moving(); }

  HXL3_drag_settings settings;

 private:
  using result = HXL3_step_result;

  void go_to_target(const level_listener& announce);
  result follow_hand(const HXL3_kept_places& start);
  std::optional<result> leave_dead_centre(const HXL3_kept_places& start, const result& found);
  std::optional<result> go_back(const HXL3_kept_places& start, const result& found);
  void return_to_start(bool is_determined);
  bool has_to_follow_in_parts() const;
  void follow_in_parts(const result& before, std::size_t bodies_before, const level_listener& announce);
  HXL3_step_problem problem() { return {settings, *hand_, mechanism_, trail_}; }

  const std::unique_ptr<HXL3_hand> hand_;
  const HXL3_drag_purpose purpose_;
  HXL3_dragged_mechanism mechanism_;

  // What lasts from one step to the next.
  HXL3_drag_trail trail_;
  result last_;
  bool goes_back_ = false;  // along the trail, out of a local minimum of the gap
};
