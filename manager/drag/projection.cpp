#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "drag/hand.h"
#include "drag/mechanism.h"
#include "drag/step_problem.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "linked/body_places.h"
#include "nodes/g_node.h"
#include "numeric/convergence.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/reach_goals.h"
#include "numeric/subdiagram.h"
#include "values/motion_space.h"

// The gap between the hand and what it drags is minimised under the constraints, as nonlinear least squares.
// Each step starts from the present configuration. From that at the start of the drag, an arm would flip
// over.

namespace {

// A free radius follows the constraints, but mustn't vanish.
void add_round(HXL3_subdiagram& system, HXL3_g_node& body) {
  HXL3_scalar_unknown& radius = system.add_unknown(body).number;
  const double at_start = radius.value - body.geometry->growth_since_start();
  radius.range.low = std::max(radius.range.low, std::min(radius.value, HXL3_small_fraction * at_start));
}

// One system of equations with the target of the hand.
struct projection {
  const HXL3_step_problem& problem;
  const HXL3_dragged_rotation rotation;
  HXL3_subdiagram& system;
  HXL3_normal_equations normal{system};
  HXL3_subdiagram_state start = {};  // before the first strategy
  // The longest way of a body to where Newton's method has led: infinite where it hasn't converged.
  double way_to_hand = std::numeric_limits<double>::infinity();
  bool is_determined = false;                 // there
  std::vector<HXL3_body_places> places = {};  // of the bodies at the start, once they are needed

  const HXL3_dragged_mechanism& mechanism() const { return problem.mechanism; }
  const HXL3_drag_trail& trail() const { return problem.trail; }
  const std::vector<HXL3_g_node*>& bodies() const { return mechanism().moving().bodies; }
  // The body that carries the geometry: its own, or the leader of its super set.
  const HXL3_body& body_of(HXL3_g_node& node) const { return system.entry(node).carrier->body; }

  double longest_way() const {
    double longest = 0.0;
    for (HXL3_g_node* body : bodies())
      longest = std::max(longest, body_of(*body).place().way(system.length_per_radian()));
    return longest;
  }
  // Whether a body has gone farther than the limit, and so to another solution branch. `longest_way` measures
  // all rotations with the longest arm of the mechanism. Beside a long rack, each quick rotation of a small
  // wheel would count as a jump, so the points of the body itself have to go far as well.
  bool has_jumped(double limit) const {
    constexpr double quickly = 5.0;  // times the motion of the hand
    const double far = std::min(limit, quickly * trail().hand_motion());
    return longest_way() > limit && std::ranges::any_of(bodies(), [&](HXL3_g_node* body) {
             return body_of(*body).place().way(mechanism().arm_of(*body)) > far;
           });
  }

  // Unknowns that keep their values: radii, and the rotations of dragged bodies unless these may turn.
  std::vector<char> held_unknowns(bool may_dragged_turn) const {
    std::vector<char> held(system.unknown_count());
    std::ranges::transform(system.unknown_kinds(), held.begin(),
                           [](HXL3_unknown_kind kind) { return kind == HXL3_unknown_kind::radius; });
    if (may_dragged_turn) return held;
    for (HXL3_g_node* body : mechanism().dragged())
      for (const HXL3_body::freedom& f : body_of(*body)) held[f.column] = f.is_turn();
    return held;
  }
  std::vector<char> held_unknowns() const { return held_unknowns(rotation != HXL3_dragged_rotation::none); }
  // All but translations, and also the translations of bodies that shape a curve.
  std::vector<char> all_but_translations(bool may_dragged_turn = false) const {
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

  // Rotates all bodies alike, each about its pivot, and translates that.
  void move_all(const HXL3_vec_3d& turn, const auto& shift_of) const {
    std::vector<double> step(system.unknown_count());
    const double size = system.length_per_radian();
    for (HXL3_g_node* body : bodies()) {
      const HXL3_body& moved = body_of(*body);
      const HXL3_vec_3d shift = shift_of(moved);
      for (const HXL3_body::freedom& f : moved)
        step[f.column] = f.is_turn() ? size * size * dot(turn, f.axis) : dot(shift, f.axis);
    }
    system.limit_step(step);
    system.take_step(step.data());
  }
};

// None if the next strategy is to be tried.
using outcome = std::optional<HXL3_step_end>;

// --- To the hand itself, by Newton's method ---

// In maximum move, all bodies first move like the dragged one, and then to the nearest solution.
outcome arrive(projection& p) {
  if (p.problem.settings.mode != HXL3_DRAG_MAXIMUM_MOVE) return HXL3_step_end::nearest;
  const HXL3_transform_3d motion = p.body_of(*p.bodies().front()).place().motion();
  HXL3_subdiagram_state met;
  p.system.save(met);
  p.system.restore(p.start);
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
  p.move_all(-std::atan2(turn.sine, turn.cosine) * turn.axis,
             [&motion](const HXL3_body& body) { return motion.apply_to_point(body.pivot()) - body.pivot(); });
  if (!HXL3_reach_goals(p.system, p.normal)) p.system.restore(met);
  return HXL3_step_end::nearest;
}

// By translations alone, if these are enough. A body that the hand only translates is rotated last, first
// alone: a chest stays straight when its lid is drawn up. If translations lead far, rotations are tried as
// well, and then further bodies.
outcome meet_hand(projection& p) {
  // Times the motion of the hand. A block on a flat wedge tilts rather than sliding so far.
  constexpr double far = 5.0;
  const double hand_motion = p.trail().hand_motion();
  std::vector<std::vector<char>> held{p.all_but_translations()};
  if (p.rotation != HXL3_dragged_rotation::free) held.push_back(p.held_unknowns(false));
  if (p.rotation == HXL3_dragged_rotation::if_needed) held.push_back(p.all_but_translations(true));
  if (p.rotation != HXL3_dragged_rotation::none) held.push_back(p.held_unknowns(true));

  // No hand keeps exactly to a groove. A ball in it slides along, and turns only for what is left.
  const bool may_slide_near = p.rotation == HXL3_dragged_rotation::free && p.mechanism().do_all_move() &&
                              p.bodies().size() == p.mechanism().dragged().size() &&
                              held.front() != held.back();

  HXL3_subdiagram_state found;
  bool had_to_turn = false;
  for (std::size_t i = 0; i < held.size() && p.way_to_hand > far * hand_motion; ++i) {
    if (HXL3_reach_goals(p.system, p.normal, held[i]) && far * p.longest_way() < p.way_to_hand) {
      p.way_to_hand = p.longest_way();
      p.is_determined = std::ranges::count(p.normal.held(), true) == 0 && p.normal.determine_all_unknowns();
      had_to_turn = p.rotation == HXL3_dragged_rotation::if_needed && i > 1;
      p.system.save(found);
    }
    p.system.restore(p.start);
    if (may_slide_near && !std::isfinite(p.way_to_hand))
      HXL3_step_towards_goals(p.system, p.normal, hand_motion, held.front());
  }
  p.system.restore(p.start);
  if (!std::isfinite(p.way_to_hand)) return {};
  if (!p.mechanism().do_all_move() &&
      (p.way_to_hand > far * hand_motion || (had_to_turn && p.bodies().size() < HXL3_few)))
    return HXL3_step_end::too_few_bodies;
  p.system.restore(found);
  if (!p.mechanism().do_all_move() || !p.has_jumped(p.trail().longest_motion(p.mechanism().size())))
    return arrive(p);
  p.system.restore(p.start);
  return {};
}

// If the path bends so much that Newton's method doesn't converge, it is followed in short steps. These may
// lead to another solution branch, where the boom of a digger jumped, so the motion is limited.
outcome continue_to_hand(projection& p) {
  const bool are_geared = !p.mechanism().geared_bodies().empty();
  if (HXL3_reach_goals_in_steps(p.system, p.normal, p.held_unknowns(), are_geared) &&
      !p.has_jumped(p.trail().longest_swing(p.mechanism().size())))
    return arrive(p);
  p.system.restore(p.start);
  return {};
}

// Whether the mechanism can only move to first order, as a chain in line with bodies that don't move yet.
bool is_singular(projection& p) {
  if (p.trail().gap_before() > HXL3_linear_resolution()) return false;
  const HXL3_goal_step end =
      HXL3_step_towards_goals(p.system, p.normal, HXL3_noticeable * p.mechanism().longest_arm());
  p.system.restore(p.start);
  return end == HXL3_goal_step::diverged;
}

// Cranks that are drawn in line with the rods between them are singular: they can only turn together. So all
// bodies first move like the dragged one in a least-squares step. If the hand is beside the circle of its
// crank, the next strategy continues from there.
outcome turn_all_alike(projection& p) {
  if (!is_singular(p)) return {};
  const std::vector<char> held = p.held_unknowns();
  std::vector<double> step(p.system.unknown_count());
  const double gap = HXL3_distance_to_goals(p.system);
  p.normal.read(p.system.all_equations());
  std::ranges::copy(held, p.normal.held().begin());
  p.normal.solve(HXL3_damping, step);
  HXL3_vec_3d shift, turn;
  for (const HXL3_body::freedom& f : p.body_of(*p.bodies().front()))
    (f.is_turn() ? turn : shift) += step[f.column] * f.axis;
  p.move_all(turn, [&shift](const HXL3_body&) { return shift; });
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

// --- Out of reach: as near as the constraints allow, within a trust region ---

// Whether the constraints transmit the pull of the hand to the last level that moves, and so to the next one.
bool strains_last_level(const projection& p) {
  const std::vector<double> strains = HXL3_constraint_forces(p.system);
  const double most = HXL3_nearly_parallel * HXL3_distance_to_goals(p.system);
  return std::ranges::any_of(p.mechanism().last_level(), [&](HXL3_g_node* body) {
    return std::ranges::any_of(p.body_of(*body),
                               [&](const HXL3_body::freedom& f) { return strains[f.column] >= most; });
  });
}

// Whether a user could follow the motion. If the hand moves through the middle of a circle, the nearest point
// of the circle changes to the other side. The mechanism goes there over several steps of the hand. And a
// body that is held close to its axis of rotation would turn far for a small gain. But gears lead bodies as
// far as their ratios require.
bool can_be_followed(projection& p) {
  constexpr double quickly = 4.0;  // times the motion of the hand, which may pass close to a shaft's axis
  const auto way_of = [&p](HXL3_g_node* body, const HXL3_body_places& places) {
    return places.way_by(p.body_of(*body).place().motion());
  };
  double way_led = 0.0;
  for (HXL3_g_node* body : p.mechanism().dragged()) {
    const HXL3_vec_3d place = p.problem.hand.place_held(*body);
    const HXL3_vec_3d way = p.body_of(*body).move_point(place) - place;
    if (length(p.problem.hand.visible_part(way)) > quickly * p.trail().hand_motion()) return false;
    way_led = std::max(way_led, length(way));
  }
  for (HXL3_g_node* body : p.mechanism().geared_bodies())
    way_led = std::max(way_led, way_of(body, HXL3_body_places(*body)));
  if (p.places.empty())
    for (HXL3_g_node* body : p.bodies()) p.places.emplace_back(*body);
  for (std::size_t i = 0; i < p.places.size(); ++i)
    if (way_of(p.bodies()[i], p.places[i]) >
        way_led + p.trail().longest_motion(std::max(p.mechanism().size(), p.places[i].size())))
      return false;
  return true;
}

// Bodies that can slide on each other would turn as well. So they first slide as near as they come, unless
// that leads too far.
void slide_to_hand(projection& p, double longest_step) {
  constexpr double worthwhile = 1e-3;  // of the gap, or of the longest step
  constexpr int most_steps = 10;
  const std::vector<char> held = p.all_but_translations();
  if (held == p.held_unknowns()) return;  // nothing could turn
  double gap = HXL3_distance_to_goals(p.system), last_gap = std::numeric_limits<double>::infinity();
  for (int i = 0; i < most_steps && gap < (1.0 - worthwhile) * last_gap; ++i) {
    if (HXL3_step_towards_goals(p.system, p.normal, longest_step, held) != HXL3_goal_step::closer) break;
    const bool can_slide = p.longest_way() >= worthwhile * longest_step;
    if (!can_slide || !can_be_followed(p)) return p.system.restore(p.start);
    last_gap = std::exchange(gap, HXL3_distance_to_goals(p.system));
  }
}

// Free radii are held, since circles would shrink to nothing for a smaller gap. They change only if that
// leads to the hand.
outcome minimise_gap(projection& p) {
  // A stretched chain of thousands of bodies needs more, and continues in the next step.
  constexpr int most_iterations = 30;
  constexpr double least_radius = 0.02;  // of the trust region, in sizes, also while the hand rests
  const auto must_others_move = [&p] { return !p.mechanism().do_all_move() && strains_last_level(p); };
  const std::vector<char> held = p.held_unknowns();
  if (must_others_move() || (!p.mechanism().do_all_move() && is_singular(p)))
    return HXL3_step_end::too_few_bodies;

  // Otherwise the application undoes the step.
  const bool has_to_arrive = p.problem.settings.option == HXL3_DRAG_SPECIFIC;
  HXL3_step_end end = HXL3_step_end::nearest;
  const double longest_step = std::max(p.trail().hand_motion(), least_radius * p.mechanism().size());
  if (p.rotation != HXL3_dragged_rotation::none) slide_to_hand(p, longest_step);
  HXL3_minimise(p.system, longest_step, held, [&, iterations = 0]() mutable {
    const bool is_underway = !has_to_arrive && (++iterations == most_iterations || !can_be_followed(p));
    end = is_underway ? HXL3_step_end::underway : HXL3_step_end::nearest;
    return !is_underway;
  });
  if (must_others_move()) {
    p.system.restore(p.start);
    return HXL3_step_end::too_few_bodies;
  }
  if (HXL3_distance_to_goals(p.system) <= HXL3_linear_resolution()) {
    HXL3_reach_goals(p.system, p.normal, held);  // exactly
  } else if (std::ranges::count(p.system.unknown_kinds(), HXL3_unknown_kind::radius) > 0) {
    HXL3_subdiagram_state nearest;
    p.system.save(nearest);
    p.system.restore(p.start);
    if (!HXL3_reach_goals(p.system, p.normal) && !HXL3_reach_goals_in_steps(p.system, p.normal))
      p.system.restore(nearest);
  }
  return end;
}

// --- A part on a hinge ---

// Whether fixed geometry lets all bodies be translated together, as a floor does.
bool can_be_pushed_away(const projection& p) {
  std::vector<HXL3_vec_3d> translations(p.system.unknown_count());
  for (HXL3_g_node* body : p.bodies())
    for (const HXL3_body::freedom& f : p.body_of(*body))
      if (!f.is_turn()) translations[f.column] = f.axis;
  HXL3_motion_space open = HXL3_motion_space::of_free_body().translations();
  p.system.evaluate();
  for (const HXL3_subdiagram::equation& each : p.system.equations()) {
    HXL3_vec_3d gradient;  // by the translation of all bodies
    for (std::size_t i = 0; i < each.columns.size(); ++i)
      gradient += each.derivatives[i] * translations[each.columns[i]];
    if (length(gradient) > HXL3_negligible) open.remove_direction({{}, gradient});
    if (open.is_empty()) return false;
  }
  // A rod that hangs on a fixed point can only begin such a translation.
  return std::ranges::any_of(open.basis(), [&p](const HXL3_small_motion& each) {
    const HXL3_vec_3d far = HXL3_small_fraction * p.mechanism().size() * each.translation;
    p.move_all({}, [&far](const HXL3_body&) { return far; });
    const bool can_go_on = p.system.evaluate() && HXL3_greatest_error(p.system) <= 1.0;
    p.system.restore(p.start);
    return can_go_on;
  });
}

bool could_open_or_be_pushed(const projection& p) {
  return !p.mechanism().supports().empty() && p.mechanism().do_all_move() &&
         p.problem.settings.mode == HXL3_DRAG_MINIMUM_MOVE &&
         HXL3_distance_to_goals(p.system) > HXL3_linear_resolution() && can_be_pushed_away(p);
}

// A chest that stands free would slide away with its lid, since no hand keeps exactly to the arc of the lid.
// So the lid opens as far as that leads closer to the hand, while all that supports it is where it was when
// the drag began. The arms of a lamp follow while its foot rests. The base is only translated for what is
// left, or turned joints help. So the same place is reached in one step as in ten.
outcome open_on_hinge(projection& p) {
  using support = HXL3_dragged_mechanism::support;
  const std::vector<support>& supports = p.mechanism().supports();
  const auto holding = [&](support first, bool may_be_translated) {
    std::vector<char> held = p.held_unknowns();
    for (std::size_t i = 0; i < supports.size(); ++i)
      if (supports[i] >= first)
        for (const HXL3_body::freedom& f : p.body_of(*p.bodies()[i]))
          held[f.column] |= f.is_turn() || !may_be_translated;
    return held;
  };
  // Ends after a slight step, since the next one would be as much smaller again. A step that leads no closer
  // is taken back, and a shorter one follows.
  const auto approach = [&p](const std::vector<char>& held) {
    constexpr int most_iterations = 30;
    constexpr double slight = 1e-4;  // of the longest step. The first ones may be short as well
    HXL3_g_node& dragged = *p.mechanism().dragged().front();
    const HXL3_vec_3d held_place = p.problem.hand.place_held(dragged);
    const auto place = [&] { return p.body_of(dragged).move_point(held_place); };
    HXL3_minimise(p.system, p.trail().longest_motion(p.mechanism().size()), held,
                  [&, i = 0, last = place(), longest = 0.0]() mutable {
                    const HXL3_vec_3d before = std::exchange(last, place());
                    const double way = distance(before, last);
                    longest = std::max(longest, way);
                    return ++i < most_iterations && (way == 0.0 || way > slight * longest);
                  });
    return HXL3_distance_to_goals(p.system) <= HXL3_linear_resolution();
  };
  const std::size_t base = std::ranges::find(supports, support::base) - supports.begin();
  const HXL3_vec_3d place = p.bodies()[base]->centroid();
  const HXL3_vec_3d way_home = p.trail().motion_home(base, *p.bodies()[base]).apply_to_point(place) - place;
  p.move_all({}, [&way_home](const HXL3_body&) { return way_home; });

  if (!approach(holding(support::carrier, false)) && std::ranges::count(supports, support::carrier) > 0)
    approach(holding(support::base, false));
  const std::vector<char> base_upright = holding(support::base, true);
  if (!HXL3_reach_goals(p.system, p.normal, p.all_but_translations()) &&
      !HXL3_reach_goals(p.system, p.normal, base_upright))
    approach(base_upright);
  if (can_be_followed(p)) return HXL3_step_end::nearest;
  p.system.restore(p.start);
  return {};
}

// --- The strategies, in their order ---

// A step of the hand can't close a gap that was longer than the step.
bool may_be_in_reach(const projection& p) { return p.trail().gap_before() <= p.trail().hand_motion(); }
// The hand was reached by the last step, and Newton's method has found no way for this one.
bool is_reach_lost(const projection& p) {
  return may_be_in_reach(p) && !std::isfinite(p.way_to_hand) && p.mechanism().do_all_move() &&
         p.trail().gap_before() <= HXL3_linear_resolution();
}

constexpr HXL3_strategy<projection, outcome> strategies[] = {
    {"drag: on a hinge", could_open_or_be_pushed, open_on_hinge},
    {"drag: Newton's method", may_be_in_reach, meet_hand},
    {"drag: continuation", is_reach_lost, continue_to_hand},
    {"drag: all turned alike", is_reach_lost, turn_all_alike},
    {"drag: trust region", HXL3_always, minimise_gap},
};

HXL3_step_end run_strategies(projection& p) {
  const outcome end = HXL3_run_strategies(
      strategies, p, [](const outcome& found) { return found != HXL3_step_end::too_few_bodies; });
  return end.value_or(HXL3_step_end::nearest);
}

// --- One goal of the hand ---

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
std::optional<HXL3_step_result> try_goal(const HXL3_step_problem& problem, const HXL3_hand_goal& goal) {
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
    projection p{problem, goal.rotation, system};
    system.save(p.start);
    std::ranges::transform(system.unknown_kinds(), p.normal.weights().begin(), [](HXL3_unknown_kind kind) {
      // Contacts slide easily, or a belt would go round with its wheel.
      return kind == HXL3_unknown_kind::parameter ? 1e-3 : 1.0;
    });
    result = {run_strategies(p), HXL3_distance_to_goals(system), p.is_determined};
    const bool is_stuck = result.end != HXL3_step_end::too_few_bodies &&
                          result.gap > HXL3_linear_resolution() &&
                          result.gap >= (1.0 - HXL3_negligible) * gap;
    have_axes_slipped = mechanism.hold_slipped_axes(system, is_stuck);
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
    while (!found) found = try_goal(problem, goal);
    result = *found;
    // The session tries again with the bodies that have to make way for this goal.
    if (result.end == HXL3_step_end::too_few_bodies && !problem.mechanism.do_all_move()) break;
  }
  return result;
}
