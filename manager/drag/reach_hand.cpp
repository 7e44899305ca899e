// Newton's method to a solution in which the hand is reached exactly.

#include <algorithm>
#include <cmath>
#include <vector>

#include "drag/projection.h"
#include "foundation/thresholds.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/reach_goals.h"

using outcome = HXL3_projection::outcome;

namespace {

// In maximum move, all bodies first move like the dragged one, and then to the nearest solution.
outcome arrive(HXL3_projection& p) {
  if (p.problem.settings.mode != HXL3_DRAG_MAXIMUM_MOVE) return HXL3_step_end::nearest;
  const HXL3_transform_3d motion = p.body_of(*p.bodies().front()).place().motion();
  HXL3_subdiagram_state found;
  p.system.save(found);
  p.system.restore(p.start);
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
  p.move_all(-std::atan2(turn.sine, turn.cosine) * turn.axis,
             [&motion](const HXL3_body& body) { return motion.apply_to_point(body.pivot()) - body.pivot(); });
  if (!HXL3_reach_goals(p.system, p.normal)) p.system.restore(found);
  return HXL3_step_end::nearest;
}

}  // namespace

// By translations alone, if these are enough. A body that the hand only translates is rotated last, first
// alone: a chest stays straight when its lid is drawn up. If translations lead far, rotations are tried as
// well, and then further bodies.
outcome HXL3_reach_hand(HXL3_projection& p) {
  // Times the motion of the hand. A block on a flat wedge tilts rather than sliding so far.
  constexpr double far = 5.0;
  const double hand_motion = p.trail().hand_motion();
  struct attempt {
    std::vector<char> held;  // unknowns that keep their values
    bool may_dragged_turn = false;
  };
  std::vector<attempt> attempts{{p.all_but_translations()}};
  if (p.rotation != HXL3_dragged_rotation::free) attempts.push_back({p.held_unknowns(false)});
  if (p.rotation == HXL3_dragged_rotation::if_needed)
    attempts.push_back({p.all_but_translations(true), true});
  if (p.rotation != HXL3_dragged_rotation::none) attempts.push_back({p.held_unknowns(true), true});

  // A hand doesn't keep exactly to a groove, so a ball in it can't reach the hand by translations alone. It
  // first slides as near as it can, and only turns to close the remaining gap.
  const bool may_slide_near = p.rotation == HXL3_dragged_rotation::free && p.mechanism().do_all_move() &&
                              p.bodies().size() == p.mechanism().dragged().size() &&
                              attempts.front().held != attempts.back().held;

  HXL3_subdiagram_state found;
  bool had_to_turn = false;
  for (const auto& [held, may_dragged_turn] : attempts) {
    if (p.motion_to_hand <= far * hand_motion) break;
    if (HXL3_reach_goals(p.system, p.normal, held) && far * p.greatest_motion() < p.motion_to_hand) {
      p.motion_to_hand = p.greatest_motion();
      p.is_determined = std::ranges::count(p.normal.held(), true) == 0 && p.normal.determine_all_unknowns();
      had_to_turn = p.rotation == HXL3_dragged_rotation::if_needed && may_dragged_turn;
      p.system.save(found);
    }
    p.system.restore(p.start);
    if (may_slide_near && !std::isfinite(p.motion_to_hand))
      HXL3_step_towards_goals(p.system, p.normal, hand_motion, attempts.front().held);
  }
  p.system.restore(p.start);
  if (!std::isfinite(p.motion_to_hand)) return {};
  if (!p.mechanism().do_all_move() &&
      (p.motion_to_hand > far * hand_motion || (had_to_turn && p.bodies().size() < HXL3_few)))
    return HXL3_step_end::too_few_bodies;
  p.system.restore(found);
  if (!p.mechanism().do_all_move() || !p.has_jumped(p.trail().longest_motion(p.mechanism().size())))
    return arrive(p);
  p.system.restore(p.start);
  return {};
}

// If the path bends so much that Newton's method doesn't converge, it is followed in short steps. These may
// lead to another solution branch, where the boom of a digger jumped, so the motion is limited.
outcome HXL3_reach_hand_in_steps(HXL3_projection& p) {
  const bool are_geared = !p.mechanism().geared_bodies().empty();
  if (HXL3_reach_goals_in_steps(p.system, p.normal, p.held_unknowns(), are_geared) &&
      !p.has_jumped(p.trail().longest_swing(p.mechanism().size())))
    return arrive(p);
  p.system.restore(p.start);
  return {};
}

// Cranks that are drawn in line with the rods between them are singular: they can only turn together. So all
// bodies first move like the dragged one in a least-squares step. If the hand is beside the circle of its
// crank, the next strategy continues from there.
outcome HXL3_turn_all_alike(HXL3_projection& p) {
  if (!p.is_singular()) return {};
  const std::vector<char> held = p.held_unknowns();
  std::vector<double> step(p.system.unknown_count());
  const double gap = HXL3_distance_to_goals(p.system);
  p.normal.read(p.system.all_equations());
  std::ranges::copy(held, p.normal.held().begin());
  p.normal.solve(HXL3_damping, step);
  HXL3_vec_3d translation, turn;
  for (const HXL3_body::freedom& f : p.body_of(*p.bodies().front()))
    (f.is_turn() ? turn : translation) += step[f.column] * f.axis;
  p.move_all(turn, [&translation](const HXL3_body&) { return translation; });
  const bool is_reached = HXL3_reach_goals(p.system, p.normal, held);
  const auto is_closer = [&] {
    return HXL3_descend(p.system, p.normal, HXL3_briefly.holding(held)) == HXL3_termination::solved &&
           HXL3_distance_to_goals(p.system) < HXL3_clearly_less * gap;
  };
  if ((is_reached || is_closer()) && !p.has_jumped(p.trail().longest_motion(p.mechanism().size())))
    return is_reached ? arrive(p) : outcome();
  p.system.restore(p.start);
  return {};
}
