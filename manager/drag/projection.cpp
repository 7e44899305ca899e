#include "drag/projection.h"

#include <algorithm>
#include <cmath>

#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "numeric/convergence.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/reach_goals.h"

// The gap between the hand and what it drags is minimised under the constraints, as nonlinear least squares.
// Each step starts from the present configuration. From that at the start of the drag, an arm would flip
// over.

// --- How far the bodies have moved from the start ---

double HXL3_projection::greatest_motion() const {
  double greatest = 0.0;
  for (HXL3_g_node* body : bodies())
    greatest = std::max(greatest, body_of(*body).place().motion_length(system.length_per_radian()));
  return greatest;
}

// `greatest_motion` measures all rotations with the longest arm of the mechanism. Beside a long rack, each
// quick rotation of a small wheel would count as a jump, so the points of the body itself have to go far as
// well.
bool HXL3_projection::has_jumped(double limit) const {
  constexpr double quickly = 5.0;  // times the motion of the hand
  const double far = std::min(limit, quickly * trail().hand_motion());
  return greatest_motion() > limit && std::ranges::any_of(bodies(), [&](HXL3_g_node* body) {
           return body_of(*body).place().motion_length(mechanism().arm_of(*body)) > far;
         });
}

// If the hand moves through the middle of a circle, the nearest point of the circle changes to the other
// side. The mechanism goes there over several steps of the hand. And a body that is held close to its axis of
// rotation would turn far for a small gain. But gears lead bodies as far as their ratios require.
bool HXL3_projection::can_be_followed() {
  constexpr double quickly = 4.0;  // times the motion of the hand, which may pass close to a shaft's axis
  const auto motion_of = [this](HXL3_g_node* body, const HXL3_body_places& at_start) {
    return at_start.motion_length(body_of(*body).place().motion());
  };
  double greatest_led = 0.0;  // the greatest motion of a body that the hand or a gear leads
  for (HXL3_g_node* body : mechanism().dragged()) {
    const HXL3_vec_3d place = problem.hand.place_held(*body);
    const HXL3_vec_3d displacement = body_of(*body).move_point(place) - place;
    if (length(problem.hand.visible_part(displacement)) > quickly * trail().hand_motion()) return false;
    greatest_led = std::max(greatest_led, length(displacement));
  }
  for (HXL3_g_node* body : mechanism().geared_bodies())
    greatest_led = std::max(greatest_led, motion_of(body, HXL3_body_places(*body)));
  if (start_places.empty())
    for (HXL3_g_node* body : bodies()) start_places.emplace_back(*body);
  for (std::size_t i = 0; i < start_places.size(); ++i)
    if (motion_of(bodies()[i], start_places[i]) >
        greatest_led + trail().longest_motion(std::max(mechanism().size(), start_places[i].size())))
      return false;
  return true;
}

// --- Unknowns that keep their values ---

std::vector<char> HXL3_projection::held_unknowns(bool may_dragged_turn) const {
  std::vector<char> held(system.unknown_count());
  std::ranges::transform(system.unknown_kinds(), held.begin(),
                         [](HXL3_unknown_kind kind) { return kind == HXL3_unknown_kind::radius; });
  const auto hold_rotation = [&](HXL3_g_node& body) {
    for (const HXL3_body::freedom& f : body_of(body)) held[f.column] = f.is_turn();
  };
  if (!may_dragged_turn)
    std::ranges::for_each(mechanism().dragged(), [&](HXL3_g_node* each) { hold_rotation(*each); });
  if (mechanism().is_base_upright())
    for (std::size_t i = 0; i < bodies().size(); ++i)
      if (mechanism().supports()[i] == HXL3_dragged_mechanism::support::base) hold_rotation(*bodies()[i]);
  return held;
}

std::vector<char> HXL3_projection::all_but_translations(bool may_dragged_turn) const {
  std::vector<char> held = held_unknowns(may_dragged_turn);
  for (std::size_t i = 0; i < held.size(); ++i)
    held[i] |= system.unknown_kinds()[i] == HXL3_unknown_kind::rotation;
  if (may_dragged_turn)
    for (HXL3_g_node* body : mechanism().dragged())
      for (const HXL3_body::freedom& f : body_of(*body)) held[f.column] = false;
  for (HXL3_g_node* body : mechanism().curve_shaping_bodies())
    for (const HXL3_body::freedom& f : body_of(*body)) held[f.column] = true;
  return held;
}

// --- Motions ---

void HXL3_projection::move_all(const HXL3_vec_3d& turn,
                               const std::function<HXL3_vec_3d(const HXL3_body&)>& translation_of) const {
  std::vector<double> step(system.unknown_count());
  const double size = system.length_per_radian();
  for (HXL3_g_node* body : bodies()) {
    const HXL3_body& moved = body_of(*body);
    const HXL3_vec_3d translation = translation_of(moved);
    for (const HXL3_body::freedom& f : moved)
      step[f.column] = f.is_turn() ? size * size * dot(turn, f.axis) : dot(translation, f.axis);
  }
  system.limit_step(step);
  system.take_step(step.data());
}

bool HXL3_projection::is_singular() {
  if (trail().gap_before() > HXL3_linear_resolution()) return false;
  const HXL3_goal_step end =
      HXL3_step_towards_goals(system, normal, HXL3_noticeable * mechanism().longest_arm());
  system.restore(start);
  return end == HXL3_goal_step::diverged;
}

namespace {

// --- The strategies, in their order ---

// A step of the hand can't close a gap that was longer than the step.
bool may_be_in_reach(const HXL3_projection& p) { return p.trail().gap_before() <= p.trail().hand_motion(); }
// The last step has reached the hand, and Newton's method has found no solution for this one.
bool is_reach_lost(const HXL3_projection& p) {
  return may_be_in_reach(p) && !std::isfinite(p.motion_to_hand) && p.mechanism().do_all_move() &&
         p.trail().gap_before() <= HXL3_linear_resolution();
}

constexpr HXL3_strategy<HXL3_projection, HXL3_projection::outcome> strategies[] = {
    {"drag: on a hinge", HXL3_can_open_on_hinge, HXL3_open_on_hinge},
    {"drag: Newton's method", may_be_in_reach, HXL3_reach_hand},
    {"drag: continuation", is_reach_lost, HXL3_reach_hand_in_steps},
    {"drag: all turned alike", is_reach_lost, HXL3_turn_all_alike},
    {"drag: trust region", HXL3_always, HXL3_minimise_gap},
};

HXL3_step_end run_strategies(HXL3_projection& p) {
  const HXL3_projection::outcome end = HXL3_run_strategies(
      strategies, p,
      [](const HXL3_projection::outcome& found) { return found != HXL3_step_end::too_few_bodies; });
  return end.value_or(HXL3_step_end::nearest);
}

// --- One goal of the hand ---

// A free radius follows the constraints, but mustn't vanish.
void add_round(HXL3_subdiagram& system, HXL3_g_node& body) {
  HXL3_scalar_unknown& radius = system.add_unknown(body).number;
  const double at_start = radius.value - body.geometry->growth_since_start();
  radius.range.low = std::max(radius.range.low, std::min(radius.value, HXL3_small_fraction * at_start));
}

// A value may have changed since the last step.
bool satisfy_constraints(HXL3_subdiagram& system) {
  if (!system.evaluate()) return false;
  if (HXL3_greatest_error(system) > 1.0) {
    HXL3_normal_equations normal(system);
    if (HXL3_descend(system, normal) != HXL3_termination::solved) return false;
  }
  HXL3_accept_rounding(system);
  return true;
}

// None, and nothing has moved, if further axes have to stay parallel.
std::optional<HXL3_step_result> try_goal(const HXL3_step_problem& problem, const HXL3_hand_goal& goal,
                                         bool may_axes_slip) {
  HXL3_dragged_mechanism& mechanism = problem.mechanism;
  HXL3_step_result result{.gap = problem.trail.gap_before()};
  bool have_axes_slipped = false;
  const auto add = [&mechanism](HXL3_subdiagram& system, HXL3_g_node& body) {
    const bool is_dragged = mechanism.is_dragged(body);
    if (!is_dragged && HXL3_may_have_any_radius(body))
      add_round(system, body);
    else
      mechanism.add_body(system, body, is_dragged && body.geometry->n_rotation_dof() > 0);
  };
  mechanism.solve(add, [&](HXL3_subdiagram& system) {
    goal.add_rows(system);
    if (!satisfy_constraints(system)) {
      // There may be a solution in which the axes aren't parallel.
      result.end = mechanism.has_held_axes() ? HXL3_step_end::too_few_bodies : HXL3_step_end::contradiction;
      return false;
    }
    const double gap = HXL3_distance_to_goals(system);
    HXL3_projection p{problem, goal.rotation, system};
    system.save(p.start);
    std::ranges::transform(system.unknown_kinds(), p.normal.weights().begin(), [](HXL3_unknown_kind kind) {
      // Contacts slide easily, or a belt would go round with its wheel.
      return kind == HXL3_unknown_kind::parameter ? 1e-3 : 1.0;
    });
    result = {run_strategies(p), HXL3_distance_to_goals(system), p.is_determined};
    const bool is_stuck = result.end != HXL3_step_end::too_few_bodies &&
                          result.gap > HXL3_linear_resolution() &&
                          result.gap >= (1.0 - HXL3_negligible) * gap;
    have_axes_slipped = !may_axes_slip && mechanism.hold_slipped_axes(system, is_stuck);
    return !have_axes_slipped;
  });
  if (have_axes_slipped) return {};
  return result;
}

}  // namespace

HXL3_step_result HXL3_project_onto_constraints(const HXL3_step_problem& problem) {
  HXL3_step_result result;
  for (const HXL3_hand_goal& goal : problem.hand.goals()) {
    problem.mechanism.release_axes();
    std::optional<HXL3_step_result> found;
    while (!found) found = try_goal(problem, goal, false);
    // Other constraints may keep the axes from becoming parallel. Then they only come close to it.
    if (!found->is_placed() && problem.mechanism.has_held_axes() && problem.mechanism.do_all_move()) {
      problem.mechanism.release_axes();
      found = try_goal(problem, goal, true);
    }
    result = *found;
    // The session tries again with the bodies that have to make way for this goal.
    if (result.end == HXL3_step_end::too_few_bodies && !problem.mechanism.do_all_move()) break;
  }
  return result;
}
