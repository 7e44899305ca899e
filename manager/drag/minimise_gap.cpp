// A hand out of reach: the mechanism comes as near to it as the constraints allow, within a trust region.

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "drag/projection.h"
#include "foundation/thresholds.h"
#include "numeric/minimisation.h"
#include "numeric/reach_goals.h"

namespace {

// Whether the constraints transmit the pull of the hand to the last level that moves, and so to the next one.
bool strains_last_level(const HXL3_projection& p) {
  const std::vector<double> strains = HXL3_constraint_forces(p.system);
  const double most = HXL3_nearly_parallel * HXL3_distance_to_goals(p.system);
  return std::ranges::any_of(p.mechanism().last_level(), [&](HXL3_g_node* body) {
    return std::ranges::any_of(p.body_of(*body),
                               [&](const HXL3_body::freedom& f) { return strains[f.column] >= most; });
  });
}

// The least reduction of the gap that is worth a further step: a user doesn't see less.
double least_gain(const HXL3_projection& p) { return 1e-3 * p.trail().hand_motion(); }

// Moves as close to the hand as the unknowns that aren't held allow. Returns to the start if that leads too
// far, or if the bodies hardly move. Returns whether they have moved.
bool approach_hand(HXL3_projection& p, const std::vector<char>& held, double longest_step, int most_steps) {
  constexpr double noticeable = 1e-3;  // of the longest step
  double gap = HXL3_distance_to_goals(p.system), last_gap = std::numeric_limits<double>::infinity();
  for (int i = 0; i < most_steps && last_gap - gap > least_gain(p); ++i) {
    if (HXL3_step_towards_goals(p.system, p.normal, longest_step, held) != HXL3_goal_step::closer) break;
    if (p.greatest_motion() < noticeable * longest_step || !p.can_be_followed()) {
      p.system.restore(p.start);
      return false;
    }
    last_gap = std::exchange(gap, HXL3_distance_to_goals(p.system));
  }
  return std::isfinite(last_gap);
}

// The trust region would turn the spindle of a vice by little, and its jaw would stay behind.
void turn_gears(HXL3_projection& p, double longest_step) {
  constexpr int most_steps = 100;  // by up to a radian each
  approach_hand(p, p.held_unknowns(), std::max(longest_step, p.system.length_per_radian()), most_steps);
}

// The trust region would also turn bodies that can slide on each other. So these first slide. Returns whether
// they have.
bool slide_to_hand(HXL3_projection& p, double longest_step) {
  constexpr int most_steps = 10;
  const std::vector<char> held = p.all_but_translations();
  const bool could_turn = held != p.held_unknowns();
  return could_turn && approach_hand(p, held, longest_step, most_steps);
}

// From the place nearest to the hand: exactly to the hand, if it is there. Otherwise free radii change if
// that leads to the hand.
void finish(HXL3_projection& p, const std::vector<char>& held) {
  if (HXL3_distance_to_goals(p.system) <= HXL3_linear_resolution()) {
    HXL3_reach_goals(p.system, p.normal, held);
  } else if (std::ranges::count(p.system.unknown_kinds(), HXL3_unknown_kind::radius) > 0) {
    HXL3_subdiagram_state nearest;
    p.system.save(nearest);
    p.system.restore(p.start);
    if (!HXL3_reach_goals(p.system, p.normal) && !HXL3_reach_goals_in_steps(p.system, p.normal))
      p.system.restore(nearest);
  }
}

}  // namespace

// Free radii are held at first, since circles would shrink to nothing for a smaller gap.
HXL3_projection::outcome HXL3_minimise_gap(HXL3_projection& p) {
  constexpr int most_iterations = 30;  // a stretched chain of thousands of bodies continues in the next step
  constexpr double least_radius = 0.02;  // of the trust region, in sizes, also while the hand rests
  const auto must_others_move = [&p] { return !p.mechanism().do_all_move() && strains_last_level(p); };
  const std::vector<char> held = p.held_unknowns();
  if (must_others_move() || (!p.mechanism().do_all_move() && p.is_singular()))
    return HXL3_step_end::too_few_bodies;

  // Otherwise the application undoes the step.
  const bool has_to_arrive = p.problem.settings.option == HXL3_DRAG_SPECIFIC;
  HXL3_step_end end = HXL3_step_end::nearest;
  const double longest_step = std::max(p.trail().hand_motion(), least_radius * p.mechanism().size());
  const bool may_turn = p.rotation != HXL3_dragged_rotation::none,
             are_geared = !p.mechanism().geared_bodies().empty();
  if (may_turn && are_geared) turn_gears(p, longest_step);
  const bool have_slid = may_turn && !are_geared && slide_to_hand(p, longest_step);
  const double gap_left = HXL3_distance_to_goals(p.system);
  HXL3_subdiagram_state slid;
  if (have_slid) p.system.save(slid);
  HXL3_minimise(p.system, longest_step, held, [&, iterations = 0]() mutable {
    const bool is_underway = !has_to_arrive && (++iterations == most_iterations || !p.can_be_followed());
    end = is_underway ? HXL3_step_end::underway : HXL3_step_end::nearest;
    return !is_underway;
  });
  // Bodies turn only if that leads closer. Otherwise a ball on a rail would slowly turn while it is led
  // along.
  if (have_slid && gap_left - HXL3_distance_to_goals(p.system) < least_gain(p)) {
    p.system.restore(slid);
    end = HXL3_step_end::nearest;
  }
  if (must_others_move()) {
    p.system.restore(p.start);
    return HXL3_step_end::too_few_bodies;
  }
  finish(p, held);
  return end;
}
