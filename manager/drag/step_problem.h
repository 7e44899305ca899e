#pragma once

#include "interface/enumerations.h"

class HXL3_drag_trail;
class HXL3_dragged_mechanism;
class HXL3_hand;

struct HXL3_drag_settings {
  HXL3_drag_mode mode = HXL3_DRAG_MINIMUM_MOVE;  // what the other bodies do
  HXL3_drag_option option = HXL3_DRAG_POSSIBLE;  // whether the dragged geometry must arrive at the hand

  bool operator==(const HXL3_drag_settings&) const = default;
};

// The problem of a step: the mechanism shall come as near to the hand as its constraints allow, close to
// where it is.
struct HXL3_step_problem {
  HXL3_drag_settings settings;
  const HXL3_hand& hand;
  HXL3_dragged_mechanism& mechanism;
  const HXL3_drag_trail& trail;
};

enum class HXL3_step_end {
  nearest,         // as near to the hand as the constraints allow
  underway,        // on the way there; the next step continues
  too_few_bodies,  // further bodies have to make way
  contradiction,   // constraints don't hold, and nothing has moved
};

struct HXL3_step_result {
  HXL3_step_end end = HXL3_step_end::nearest;
  double gap = 0.0;            // between the hand and what is dragged
  bool is_determined = false;  // constraints and hand leave no freedom

  bool is_placed() const { return end == HXL3_step_end::nearest || end == HXL3_step_end::underway; }
};

// Draws the mechanism to the hand and projects it onto its constraints.
HXL3_step_result HXL3_project_onto_constraints(const HXL3_step_problem& problem);

// Returns the bodies towards where they were when the drag began, as far as constraints and hand leave
// freedoms. None moves farther than `longest_motion`.
void HXL3_slide_home(const HXL3_step_problem& problem, double longest_motion, bool is_held_by_hand);
// Moves the bodies to the configuration that is closest to where the drag began, among those that constraints
// and hand allow. A part on a hinge rotates rather than moving its base.
void HXL3_approach_start(const HXL3_step_problem& problem);
