// The end of a drag shall depend neither on the path of the hand nor on the length of its steps. So of all
// configurations in which the hand holds the dragged body at its present place, the mechanism takes the one
// that is closest to where the drag began.

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "drag/step_problem.h"
#include "drag/trail.h"
#include "nodes/g_node.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/reach_goals.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"

namespace {

using support = HXL3_dragged_mechanism::support;

// Which bodies are drawn back to their start.
enum class stage {
  all,           // if the dragged part isn't on a hinge
  base,          // if it is: the parts between base and hand only count a little
  all_but_base,  // after that, while the base rests
};

// How a body is drawn back.
struct home_goal {
  double weight = 1.0;           // of its distance from the start; 0 if that doesn't count
  double rotation_weight = 1.0;  // further weight of its rotation
  bool may_move = true, may_rotate = true;
};

home_goal goal_of(const HXL3_step_problem& problem, std::size_t i, stage now) {
  // With a greater weight, a chest would slide away while its lid opens. With a smaller one, a part would
  // turn far to spare its base a little of the way.
  constexpr double slight = 0.1;
  constexpr double upright = 10.0;
  constexpr double dragged = 0.5;  // so the head of a lamp turns more than its arms
  const HXL3_dragged_mechanism& mechanism = problem.mechanism;
  const HXL3_g_node& body = *mechanism.moving().bodies[i];
  const bool has_rotated = !problem.trail.motion_home(i, body).rotation_is_identity();
  if (now == stage::all) return {.may_rotate = has_rotated};
  const support kind = mechanism.supports()[i];
  if (now == stage::all_but_base)
    return {.weight = kind == support::carrier ? 1.0 : dragged, .may_move = kind != support::base};
  if (kind == support::base)
    return {.rotation_weight = upright, .may_rotate = has_rotated && !mechanism.is_base_upright()};
  return {.weight = kind == support::carrier || mechanism.is_dragged(body) ? slight : 0.0};
}

void add_home_goal(HXL3_subdiagram& system, const HXL3_step_problem& problem, std::size_t i,
                   const home_goal& goal) {
  const HXL3_dragged_mechanism& mechanism = problem.mechanism;
  HXL3_g_node& body = *mechanism.moving().bodies[i];
  const HXL3_transform_3d home = problem.trail.motion_home(i, body);
  const HXL3_vec_3d place = mechanism.is_dragged(body) ? problem.hand.place_held(body) : body.centroid();
  system.add_row<HXL3_point_goal_row>(body, place, home.apply_to_point(place), goal.weight);
  if (!goal.may_rotate) return;
  const double length = goal.weight * goal.rotation_weight * mechanism.size();
  for (const HXL3_dir_3d& axis : {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()})
    system.add_row<HXL3_arrow_goal_row>(body, length * axis, home.apply_to_vector(length * axis));
}

// Where another solution branch is closer to the start, the bodies go there over several steps of the hand.
void draw_to_start(const HXL3_step_problem& problem, stage now) {
  constexpr double most = 4.0, least = 1e-2;  // of a step, and of an iteration, in motions of the hand
  const HXL3_dragged_mechanism& mechanism = problem.mechanism;
  const std::vector<HXL3_g_node*>& bodies = mechanism.moving().bodies;
  const double hand_motion = problem.trail.hand_motion();
  const auto add = [&mechanism](HXL3_subdiagram& system, HXL3_g_node& body) {
    mechanism.add_body(system, body, false);
  };
  mechanism.solve(add, [&](HXL3_subdiagram& system) {
    problem.hand.add_held_rows(system);
    if (system.unknown_count() == 0 || !system.evaluate()) return false;
    const auto body_of = [&system](HXL3_g_node* body) -> const HXL3_body& {
      return system.entry(*body).carrier->body;
    };
    std::vector<char> held(system.unknown_count());
    for (std::size_t i = 0; i < bodies.size(); ++i) {
      const home_goal goal = goal_of(problem, i, now);
      for (const HXL3_body::freedom& f : body_of(bodies[i]))
        held[f.column] |= !goal.may_move || (f.is_turn() && !goal.may_rotate);
    }
    HXL3_normal_equations normal(system);
    HXL3_reach_goals(system, normal, held);  // none yet: otherwise small errors would add up in a long drag
    HXL3_accept_rounding(system);
    for (std::size_t i = 0; i < bodies.size(); ++i)
      if (const home_goal goal = goal_of(problem, i, now); goal.weight > 0.0 && goal.may_move)
        add_home_goal(system, problem, i, goal);
    HXL3_minimise(system, std::min(0.1 * mechanism.size(), hand_motion), held, [&, last = 0.0]() mutable {
      double longest = 0.0;
      for (HXL3_g_node* body : bodies)
        longest = std::max(longest, body_of(body).place().motion_length(mechanism.arm_of(*body)));
      return longest < most * hand_motion &&
             std::abs(longest - std::exchange(last, longest)) > least * hand_motion;
    });
    return true;
  });
}

}  // namespace

void HXL3_approach_start(const HXL3_step_problem& problem) {
  const HXL3_dragged_mechanism& mechanism = problem.mechanism;
  if (HXL3_is_zero_length(problem.trail.hand_motion())) return;
  if (mechanism.supports().empty()) return draw_to_start(problem, stage::all);
  const std::size_t base = mechanism.base();
  if (!problem.trail.motion_home(base, *mechanism.moving().bodies[base]).is_identity())
    draw_to_start(problem, stage::base);
  draw_to_start(problem, stage::all_but_base);
}
