#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "drag/drag_data.h"
#include "foundation/thresholds.h"
#include "linked/kept_sides.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/dependent_geometries.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "values/nearest_places.h"
#include "values/ray_3d.h"

namespace {

// That moves it: itself, or who leads it.
HXL3_body& body_of(HXL3_subdiagram& system, HXL3_g_node& node) { return system.entry(node).carrier->body; }

// Turns each by the same angle about its pivot, and shifts that.
void move_all(HXL3_subdiagram& system, std::span<HXL3_g_node* const> bodies, const HXL3_vec_3d& turn,
              const auto& shift_of) {
  std::vector<double> step(system.unknown_count());
  const double size = system.length_per_radian();
  for (HXL3_g_node* body : bodies) {
    const HXL3_body& moved = body_of(system, *body);
    const HXL3_vec_3d shift = shift_of(moved);
    for (const HXL3_body::freedom& f : moved)
      step[f.column] = f.is_turn() ? size * size * dot(turn, f.axis) : dot(shift, f.axis);
  }
  system.limit_step(step);
  system.take_step(step.data());
}

// The variables drive the statements of their constraints, too, as long as it lives.
class driven_statements {
 public:
  explicit driven_statements(const HXL3_stated_constraints& stated) : nodes_(stated.nodes()) {
    for (HXL3_v_node* node : nodes_) {
      const HXL3_v_node* original = stated.original(*node);
      HXL3_d_node* d = node->as_d_node();
      if (d && d->source() == original) d->variable_link = original->variable_link;
    }
  }
  ~driven_statements() {
    for (HXL3_v_node* node : nodes_) node->variable_link = nullptr;
  }
  driven_statements(const driven_statements&) = delete;
  driven_statements& operator=(const driven_statements&) = delete;

 private:
  const std::vector<HXL3_v_node*>& nodes_;
};

// Measured anew, an angle could have lost the turns that equations count. The hand also leads it past
// nothing.
void add_variable(HXL3_subdiagram& system, HXL3_variable_g_node& variable) {
  HXL3_scalar_unknown& number = system.add_unknown(variable).number;
  if (!variable.is_angle()) return;
  number.range = HXL3_scalar_unknown().range;
  number.start = number.value =
      variable.value() + std::remainder(number.value - variable.value(), 2.0 * std::numbers::pi);
}

// Its radius follows the others, but not to nothing.
void add_round(HXL3_subdiagram& system, HXL3_g_node& body) {
  HXL3_scalar_unknown& radius = system.add_unknown(body).number;
  const double at_start = radius.value - body.geometry->growth_since_start();
  radius.range.low = std::max(radius.range.low, std::min(radius.value, HXL3_slight * at_start));
}

// What is said twice, each time a little rounded, can't hold any better than where it was last evaluated, and
// mustn't stop the hand.
void accept_rounding(HXL3_subdiagram& system) {
  const double error = HXL3_greatest_error(system);
  if (error > HXL3_rounding_error() && error <= 1.0) system.accept_errors();
}

// Where a value has changed since the last step.
bool hold_again(HXL3_subdiagram& system) {
  if (!system.evaluate()) return false;
  if (HXL3_greatest_error(system) > 1.0) {
    HXL3_normal_equations normal(system);
    if (HXL3_descend(system, normal) != HXL3_termination::solved) return false;
  }
  accept_rounding(system);
  return true;
}

// Axes that lean ever so little have their distance where they cross, and there alone: what touched is apart
// for all to see.
bool cross_far_off(const HXL3_ray_3d& first, const HXL3_ray_3d& second, double size) {
  constexpr double far = 10.0, rounding = 1e-14;
  const HXL3_vec_3d across = cross(first.direction, second.direction);
  const double lean = length(across);
  if (lean <= rounding) return false;
  const double aside = std::abs(dot(second.point - first.point, cross(first.direction, across))) / lean;
  return aside > size * std::max(HXL3_hardly_any, far * lean);
}

// Along which two touch once they have moved so: their axes, or the ruling of a sweep that is next to the
// other one's, and that first. None for others.
using straight_lines = std::optional<std::array<HXL3_ray_3d, 2>>;
straight_lines find_straight_lines(const HXL3_d_node& d, const std::array<HXL3_transform_3d, 2>& motions) {
  const auto& ends = d.ends();
  const auto is_sweep = [&ends](int end) { return ends[end]->type == HXL3_g_node_type::sweep_surface; };
  const auto is_axis = [&ends](int end) { return ends[end]->has_type(HXL3_axial_kinds); };
  const int first = is_sweep(1) ? 1 : 0, second = 1 - first;
  if (!is_axis(second) || !(is_axis(first) || is_sweep(first))) return std::nullopt;
  std::array<HXL3_ray_3d, 2> lines;
  for (const int end : {first, second}) {
    const HXL3_ray_3d before(*ends[end]->geometry);
    lines[end == second] = {motions[end].apply_to_point(before.point),
                            unit(motions[end].apply_to_vector(before.direction))};
  }
  if (is_sweep(first)) {
    HXL3_moving_pair pair(HXL3_new_geo_3d(*ends[first]->geometry),
                          HXL3_new_geo_3d(*ends[second]->geometry, true));
    pair.move(0, motions[first], 0.0);
    pair.move(1, motions[second], 0.0);
    lines[0].point = pair.nearest_places().first;
  }
  return lines;
}

}  // namespace

// All change as little as they can from where they are now: drawn to where they began, an arm would flip over
// on the way.
void HXL3_drag_data::pull(const pulls& add_pulls, turning how) {
  side_by_side_.clear();
  turning_ = how;
  while (!try_pull(add_pulls)) {
  }
}

void HXL3_drag_data::state_constraints(HXL3_stated_constraints& stated) const {
  for (HXL3_d_node* d : felt_) {
    stated.state(*d, HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL),
                 std::ranges::count(side_by_side_, d) > 0 || HXL3_lies_within_other(*d));
  }
  for (HXL3_g_node* body : moving_.bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) stated.state_held_members(*set);
}

// Those that are led have their leader before them.
void HXL3_drag_data::add_body(HXL3_subdiagram& system, HXL3_g_node& body, bool as_set) const {
  HXL3_g_node& leader = *led_.representative_of(&body);
  if (&leader != &body)
    system.add_follower(body, leader);
  else
    system.add_mover(body, as_set || led_.leads(body) ? HXL3_g_node_type::set : body.type);
}

void HXL3_drag_data::commit(HXL3_subdiagram& system) const {
  system.commit();
  led_.follow(moving_.bodies, system);
}

// False, and nothing has moved, when what lay side by side has slipped apart, or kept the others from moving.
bool HXL3_drag_data::try_pull(const pulls& add_pulls) {
  HXL3_stated_constraints stated;
  state_constraints(stated);
  {
    const driven_statements driven(stated);
    HXL3_subdiagram system(2.0 * std::numbers::pi * arm_);
    for (HXL3_g_node* body : moving_.bodies) {
      const bool turns_with_hand = is_dragged(*body) && body->geometry->n_rotation_dof() > 0;
      if (may_grow(*body))
        add_round(system, *body);
      else
        add_body(system, *body, turns_with_hand);
    }
    for (HXL3_variable_g_node* variable : variables_) add_variable(system, *variable);
    HXL3_build_rows(system, stated.nodes());
    HXL3_build_rows(system, equations_);
    add_pulls(system);
    if (!hold_again(system)) {
      has_contradiction_ = side_by_side_.empty();  // else they may just have no place as parallel ones
      is_enough_ = false;
      return true;
    }
    const double at_start = HXL3_distance_to_goals(system);
    goes_on_ = false;
    go_close_by(system);
    const double left = left_ = HXL3_distance_to_goals(system);
    const bool can_all_move = is_enough_ || moving_.bodies.size() == linked_.bodies.size();
    const bool is_stuck =
        can_all_move && left > HXL3_linear_resolution() && left >= (1.0 - HXL3_hardly_any) * at_start;
    if (have_slipped_apart(system, is_stuck)) return false;
    commit(system);
  }
  HXL3_let_members_follow(moving_.bodies);
  HXL3_update_dependent_geometries(moving_.constraints);
  return true;
}

// What hangs loosely on the dragged geometry slides back to where it was when the drag began, while the hand
// comes closer to there. No point goes farther for that than the hand has, nor than what follows it. So a
// body may be still on its way when the hand is back, and goes on with the next steps.
void HXL3_drag_data::settle() {
  if (settings.mode == HXL3_DRAG_MAXIMUM_MOVE || !can_settle_ || !trail_.leads_home(hand())) return;
  slide_home(std::min(trail_.way(), trail_.way_from_last(moving_)), true);
}

std::array<HXL3_vec_3d, 2> HXL3_drag_data::arrows_of(HXL3_g_node& body) const {
  const double length = felt_reach_of(body);
  return {length * HXL3_dir_3d::x_axis(), length * HXL3_dir_3d::y_axis()};
}

// What a hand only shifts doesn't turn for the others.
void HXL3_drag_data::hold_directions(HXL3_subdiagram& system) const {
  for (std::size_t i = 0; i < moving_.bodies.size(); ++i) {
    HXL3_g_node& body = *moving_.bodies[i];
    if (!is_dragged(body) || !may_slide_at_hand(body) || body.geometry->n_rotation_dof() == 0 ||
        !trail_.way_home(i, body).rotation_is_identity())
      continue;
    for (const HXL3_vec_3d& arrow : arrows_of(body))
      system.add_row<HXL3_held_row<HXL3_arrow_goal_row>>(body, arrow, arrow);
  }
}

void HXL3_drag_data::draw_home(HXL3_subdiagram& system, std::size_t i) const {
  HXL3_g_node& body = *moving_.bodies[i];
  const HXL3_transform_3d home = trail_.way_home(i, body);
  const HXL3_vec_3d place = is_dragged(body) ? place_at_hand(body) : body.centroid();
  system.add_row<HXL3_point_goal_row>(body, place, home.apply_to_point(place));
  if (body.geometry->n_rotation_dof() == 0) return;
  for (const HXL3_vec_3d& arrow : arrows_of(body))
    system.add_row<HXL3_arrow_goal_row>(body, arrow, home.apply_to_vector(arrow));
}

void HXL3_drag_data::slide_home(double longest_way, bool is_at_hand) {
  HXL3_stated_constraints stated;
  state_constraints(stated);
  {
    const driven_statements driven(stated);
    HXL3_subdiagram system(2.0 * std::numbers::pi * arm_);
    const auto stays = [&](const HXL3_g_node* body) {
      return is_at_hand && is_dragged(*body) && !may_slide_at_hand(*body);
    };
    for (HXL3_g_node* body : moving_.bodies)
      if (!stays(led_.representative_of(body))) add_body(system, *body, false);
    for (HXL3_variable_g_node* variable : variables_) add_variable(system, *variable);
    HXL3_build_rows(system, stated.nodes());
    HXL3_build_rows(system, equations_);
    if (is_at_hand) {
      hold_at_hand(system);
      hold_directions(system);
    }
    if (system.unknown_count() == 0 || !system.evaluate()) return;
    accept_rounding(system);
    // What shapes a curve would bend it for the others, so these only follow.
    const std::vector<HXL3_g_node*> shaping = shaping_bodies();
    for (std::size_t i = 0; i < moving_.bodies.size(); ++i)
      if (HXL3_g_node* body = moving_.bodies[i];
          !stays(body) && (shaping.empty() || std::ranges::count(shaping, body) > 0))
        draw_home(system, i);
    HXL3_normal_equations normal(system);
    if (HXL3_distance_to_goals(system) <= HXL3_linear_resolution()) return;
    const HXL3_goal_step end = HXL3_step_towards_goals(system, normal, longest_way);
    can_settle_ = end != HXL3_goal_step::blocked;
    if (end != HXL3_goal_step::closer) return;
    commit(system);
  }
  HXL3_let_members_follow(moving_.bodies);
  HXL3_update_dependent_geometries(moving_.constraints);
}

// From now on those are said to be parallel. So are all that are, where nothing gives way to the hand: as
// soon as one leant, its distance would be another one.
bool HXL3_drag_data::have_slipped_apart(HXL3_subdiagram& system, bool is_stuck) {
  const auto motion_of = [&system](HXL3_g_node* end) {
    HXL3_g_node* body = HXL3_free_body_of(*end);
    return body ? body_of(system, *body).place().motion() : HXL3_transform_3d();
  };
  const auto cross_far = [this](const std::array<HXL3_ray_3d, 2>& lines) {
    return cross_far_off(lines[0], lines[1], size_);
  };
  const std::size_t count = side_by_side_.size();
  for (HXL3_d_node* d : felt_) {
    const bool may_touch = d->is_dimension(HXL3_TANGENT) || d->is_dimension(HXL3_DISTANCE);
    if (!may_touch || std::ranges::count(side_by_side_, d) > 0) continue;
    const straight_lines before = find_straight_lines(*d, {});
    if (!before) continue;
    const bool are_parallel = parallel((*before)[0].direction, (*before)[1].direction);
    if (is_stuck
            ? are_parallel
            : cross_far(*find_straight_lines(*d, {motion_of(d->g_node_1()), motion_of(d->g_node_2())})) &&
                  (are_parallel || !cross_far(*before)))
      side_by_side_.push_back(d);
  }
  return side_by_side_.size() > count;
}

void HXL3_drag_data::go_close_by(HXL3_subdiagram& system) {
  // Where geometry touches may change for nothing, or what touches a wheel would go round with it.
  constexpr double for_nothing = 1e-3;
  HXL3_normal_equations normal(system);
  std::ranges::transform(system.unknown_kinds(), normal.weights().begin(), [](HXL3_unknown_kind kind) {
    return kind == HXL3_unknown_kind::parameter ? for_nothing : 1.0;
  });
  HXL3_subdiagram_state start;
  system.save(start);
  const bool can_be_there = trail_.left() <= trail_.way();
  if (!can_be_there || !reach_hand(system, normal))
    come_near(system, normal);
  else if (settings.mode == HXL3_DRAG_MAXIMUM_MOVE)
    bring_along(system, normal, start);
}

// By shifts alone, if these are enough; and what is shifted by hand only turns where nobody can make way. But
// rather than going far, such as along a flat wedge, all may turn, or others join in.
bool HXL3_drag_data::reach_hand(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  constexpr double far = 5.0;
  const auto way = [&system, this] {
    double longest = 0.0;
    for (HXL3_g_node* body : moving_.bodies)
      longest = std::max(longest, body_of(system, *body).place().way(system.length_per_radian()));
    return longest;
  };
  std::vector<std::vector<char>> kept{kept_at_first(system)};
  if (turning_ != turning::free) kept.push_back(kept_columns(system, false));
  if (turning_ != turning::none) kept.push_back(kept_columns(system, true));

  HXL3_subdiagram_state start, found;
  system.save(start);
  double shortest = std::numeric_limits<double>::infinity();
  bool had_to_turn = false;
  for (std::size_t i = 0; i < kept.size() && shortest > far * trail_.way(); ++i) {
    if (HXL3_reach_goals(system, normal, kept[i]) && far * way() < shortest) {
      shortest = way();
      had_to_turn = turning_ == turning::if_needed && i + 1 == kept.size();
      system.save(found);
    }
    system.restore(start);
  }
  const bool can_more_move = moving_.bodies.size() < linked_.bodies.size(),
             is_there = std::isfinite(shortest);
  if (!is_there) {
    if (can_more_move || trail_.left() > HXL3_linear_resolution()) return false;
    if (HXL3_reach_goals_in_steps(system, normal, kept.back())) return true;
    begin_alike(system, normal, kept.back());
    if (HXL3_reach_goals(system, normal, kept.back()) && way() <= trail_.longest_way(size_)) return true;
    system.restore(start);
    return false;
  }
  if (!can_more_move && shortest > trail_.longest_way(size_)) return false;  // there may be a place near by
  is_enough_ = !can_more_move ||
               (shortest <= far * trail_.way() && (!had_to_turn || moving_.bodies.size() >= HXL3_few));
  if (is_enough_) system.restore(found);
  return true;
}

// Cranks that are drawn in line with the rods between them can only turn together. So each begins as the
// dragged one would if the others didn't hold it.
void HXL3_drag_data::begin_alike(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                 std::span<const char> kept) const {
  std::vector<double> step(system.unknown_count());
  system.evaluate();
  normal.read_with_goals(system);
  std::ranges::copy(kept, normal.held().begin());
  normal.solve(HXL3_damping, step);
  HXL3_vec_3d shift, turn;
  for (const HXL3_body::freedom& f : body_of(system, *moving_.bodies.front()))
    (f.is_turn() ? turn : shift) += step[f.column] * f.axis;
  move_all(system, moving_.bodies, turn, [&shift](const HXL3_body&) { return shift; });
}

// Out of reach, they are taken as near as they get. Circles would shrink to nothing for that, so they only
// grow where that leads to the hand. Where it strains those that stand still so far, these have to join in
// before.
void HXL3_drag_data::come_near(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  constexpr int most_steps = 30;  // at once: they go on with the hand
  HXL3_subdiagram_state start, nearest;
  system.save(start);
  const bool can_all_move = moving_.bodies.size() == linked_.bodies.size();
  const bool has_to_arrive = settings.option == HXL3_DRAG_SPECIFIC;  // applications undo a step that doesn't
  const std::vector<char> kept = kept_columns(system, turning_ != turning::none);
  is_enough_ = can_all_move || !(strains_others(system) || is_caught(system, normal));
  if (is_enough_) {
    HXL3_minimise(system, std::max(trail_.way(), 0.02 * size_), kept, [&, steps = 0]() mutable {
      goes_on_ = !has_to_arrive && (++steps == most_steps || !can_be_followed(system));
      return !goes_on_;
    });
    is_enough_ = can_all_move || !strains_others(system);
  }
  if (!is_enough_) return system.restore(start);
  if (HXL3_distance_to_goals(system) <= HXL3_linear_resolution()) {
    HXL3_reach_goals(system, normal, kept);  // exactly
  } else if (std::ranges::count(system.unknown_kinds(), HXL3_unknown_kind::radius) > 0) {
    system.save(nearest);
    system.restore(start);
    if (!HXL3_reach_goals(system, normal) && !HXL3_reach_goals_in_steps(system, normal))
      system.restore(nearest);
  }
}

// Where the nearest place ceases to be one, such as the side of a circle that a hand leaves through the
// middle, the next one may be far off. So they go on to there step by step, for all to see. Held close to the
// axis about which it turns, a body would spin far for a hand that comes hardly nearer by it.
bool HXL3_drag_data::can_be_followed(HXL3_subdiagram& system) const {
  constexpr double quickly = 4.0;  // so many times as fast as the hand
  double gone = 0.0;
  for (HXL3_g_node* body : dragged_bodies_) {
    const HXL3_vec_3d place = place_at_hand(*body);
    const HXL3_vec_3d way = body_of(system, *body).move_point(place) - place;
    if (length(seen_from_hand(way)) > quickly * trail_.way()) return false;
    gone = std::max(gone, length(way));
  }
  return std::ranges::all_of(moving_.bodies, [&](HXL3_g_node* body) {
    const double own_size = 2.0 * felt_reach_of(*body);
    return HXL3_way_by(body_of(system, *body).place().motion(), *body, own_size) <=
           gone + trail_.longest_way(std::max(size_, own_size));
  });
}

// Whether it would give in to the hand, but is held as soon as it begins: in line with what stands still, or
// with what leads on to that.
bool HXL3_drag_data::is_caught(HXL3_subdiagram& system, HXL3_normal_equations& normal) const {
  if (trail_.left() > HXL3_linear_resolution()) return false;
  HXL3_subdiagram_state start;
  system.save(start);
  const HXL3_goal_step end = HXL3_step_towards_goals(system, normal, HXL3_noticeable * arm_);
  system.restore(start);
  return end == HXL3_goal_step::diverged;
}

// Whether the pull of the hand goes through what moves to what stands still.
bool HXL3_drag_data::strains_others(HXL3_subdiagram& system) const {
  const std::vector<double> strains = HXL3_constraint_forces(system);
  const double most = HXL3_hardly_crossing * HXL3_distance_to_goals(system);
  const auto is_strained = [&](const HXL3_body::freedom& f) { return strains[f.column] >= most; };
  const int farthest = levels_[moving_.bodies.size() - 1];
  for (std::size_t i = moving_.bodies.size(); i-- > 0 && levels_[i] == farthest;)
    if (std::ranges::any_of(body_of(system, *moving_.bodies[i]), is_strained)) return true;
  return false;
}

// Nothing grows without need. What has been turned by hand stays so.
std::vector<char> HXL3_drag_data::kept_columns(HXL3_subdiagram& system, bool may_turn) const {
  std::vector<char> kept(system.unknown_count());
  std::ranges::transform(system.unknown_kinds(), kept.begin(),
                         [](HXL3_unknown_kind kind) { return kind == HXL3_unknown_kind::radius; });
  if (may_turn) return kept;
  for (HXL3_g_node* body : dragged_bodies_)
    for (const HXL3_body::freedom& f : body_of(system, *body)) kept[f.column] = f.is_turn();
  return kept;
}

// Everything is shifted, if that is enough, or else turned; and what shapes a curve stays.
std::vector<char> HXL3_drag_data::kept_at_first(HXL3_subdiagram& system) const {
  std::vector<char> kept = kept_columns(system, false);
  for (std::size_t i = 0; i < kept.size(); ++i)
    kept[i] |= system.unknown_kinds()[i] == HXL3_unknown_kind::rotation;
  for (HXL3_g_node* body : shaping_bodies())
    for (const HXL3_body::freedom& f : body_of(system, *body)) kept[f.column] = true;
  return kept;
}

// Those by which a curve bends, but for what is dragged.
std::vector<HXL3_g_node*> HXL3_drag_data::shaping_bodies() const {
  std::vector<HXL3_g_node*> shaping;
  for (const HXL3_d_node* d : moving_.constraints)
    if (HXL3_g_node* body = d->is_dependence() ? HXL3_free_body_of(*d->g_node_2()) : nullptr;
        body && !is_dragged(*body))
      shaping.push_back(body);
  return shaping;
}

// To where the motion of the dragged geometry takes the others, as far as they can.
void HXL3_drag_data::bring_along(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                 const HXL3_subdiagram_state& start) const {
  const HXL3_transform_3d motion = body_of(system, *moving_.bodies.front()).place().motion();
  HXL3_subdiagram_state met;
  system.save(met);
  system.restore(start);
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
  move_all(system, moving_.bodies, -std::atan2(turn.sine, turn.cosine) * turn.axis,
           [&motion](const HXL3_body& body) { return motion.apply_to_point(body.pivot()) - body.pivot(); });
  if (!HXL3_reach_goals(system, normal)) system.restore(met);
}

// What is dragged itself doesn't grow towards the hand.
bool HXL3_drag_data::may_grow(HXL3_g_node& body) const {
  return !is_dragged(body) && HXL3_may_have_any_radius(body);
}
