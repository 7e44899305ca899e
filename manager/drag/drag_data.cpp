#include "drag/drag_data.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <numbers>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "linked/kept_sides.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/dependent_shapes.h"
#include "numeric/equation_system.h"
#include "numeric/iteration.h"
#include "numeric/minimisation.h"
#include "numeric/normal_equations.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/pull_rows.h"
#include "values/cir_3d.h"

namespace {

constexpr HXL3_dir_3d world_axes[] = {HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(), HXL3_dir_3d::z_axis()};

HXL3_vec_3d centre_of(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  return set ? set->centroid() : body.geometry->position();
}

template <typename Node>
bool contains(const std::vector<Node*>& nodes, const Node* node) {
  return std::ranges::find(nodes, node) != nodes.end();
}

// A side that stands on a table is where it has to be, but the body may still slide there.
bool moves_about_members(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  return set && set->geometry->dof_of_set_is_6() && HXL3_freedoms_left(set->own_members()) > 0;
}

// How far a body extends around its centre.
double own_reach_of(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  if (!set) return 0.0;
  double reach = 0.0;
  const HXL3_vec_3d centre = set->centroid();
  for (const HXL3_si_node& entry : set->member_list)
    reach = std::max(reach, distance(centre, entry.member.geometry->position()));
  return reach;
}

// Fixed geometry that is dragged itself goes where the hand takes it, and is fixed there. What is held to a
// fixed body stays with it.
class let_go {
 public:
  explicit let_go(const std::vector<HXL3_g_node*>& nodes) {
    for (HXL3_g_node* node : nodes) {
      release(*node);
      HXL3_set_g_node* const home = node->home_set();
      if (HXL3_set_g_node* set = home && home->raw_level == HXL3_level::fixed ? home : node->as_set_g_node())
        release_whole(*set);
    }
  }
  ~let_go() {
    for (HXL3_g_node* node : released_) node->raw_level = HXL3_level::fixed;
  }
  bool has_any() const { return !released_.empty(); }
  let_go(const let_go&) = delete;
  let_go& operator=(const let_go&) = delete;

 private:
  void release_whole(HXL3_set_g_node& set) {
    release(set);
    for (HXL3_si_node& entry : set.member_list) release(entry.member);
  }
  void release(HXL3_g_node& node) {
    if (node.raw_level != HXL3_level::fixed) return;
    node.raw_level = HXL3_level::free;
    released_.push_back(&node);
  }

  std::vector<HXL3_g_node*> released_;
};

// What hangs on each body. Where the graph has moved the ends of constraints, all have to be looked through.
class constraint_finder {
 public:
  using filter = std::function<bool(HXL3_d_node&)>;

  constraint_finder(const HXL3_node_lists& lists, bool are_in_place, filter counts)
      : are_in_place_(are_in_place), counts_(std::move(counts)) {
    if (are_in_place) return;
    for (HXL3_d_node& d : lists.d_nodes)
      if (counts_(d))
        for (const HXL3_g_node* body : HXL3_free_bodies_at(d)) found_[body].push_back(&d);
  }
  const std::vector<HXL3_d_node*>& on(HXL3_g_node& body) {
    std::vector<HXL3_d_node*>& found = found_[&body];
    if (!are_in_place_) return found;
    const auto add_all_at = [&](const HXL3_g_node& node) {
      for (const auto* halves : {&node.h_nodes, &node.set_aside_h_nodes})
        for (const HXL3_h_node& half : *halves)
          if (counts_(half.d_node())) found.push_back(&half.d_node());
      std::ranges::copy_if(node.symmetries, std::back_inserter(found),
                           [this](HXL3_d_node* d) { return counts_(*d); });
    };
    add_all_at(body);
    if (const HXL3_set_g_node* set = body.as_set_g_node())
      for (const HXL3_si_node& entry : set->member_list) add_all_at(entry.member);
    return found;
  }

 private:
  const bool are_in_place_;
  const filter counts_;
  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_d_node*>> found_;
};

}  // namespace

// --- What may move ---

HXL3_g_node& HXL3_drag_data::body_of(HXL3_g_node& node) {
  HXL3_set_g_node* set = node.as_set_g_node() ? node.as_set_g_node()->outer_set : node.rigid_set();
  return set ? *set : node;
}

HXL3_drag_data::HXL3_drag_data(std::span<HXL3_g_node* const> dragged, HXL3_drag_manner asked)
    : manner(asked), dragged_(dragged.begin(), dragged.end()) {}

bool HXL3_drag_data::is_dragged(const HXL3_g_node& body) const { return contains(dragged_bodies_, &body); }

// All that hangs together with the dragged geometry, up to what can't move. What doesn't hold now is left
// out, or nothing would move.
void HXL3_drag_data::take_hold(const HXL3_node_lists& lists, bool are_constraints_in_place) {
  for (HXL3_g_node* node : dragged_)
    if (!is_dragged(body_of(*node))) dragged_bodies_.push_back(&body_of(*node));
  const let_go free_to_move(moves_fixed ? dragged_ : std::vector<HXL3_g_node*>{});
  const bool drags_fixed = free_to_move.has_any();
  const auto can_move = [this, drags_fixed](HXL3_g_node* body) {
    if (stays(*body)) return false;
    return drags_fixed || body->solve_state != HXL3_solve_state::held ||
           (is_dragged(*body) && moves_about_members(*body));
  };
  constraint_finder constraints(lists, are_constraints_in_place, [drags_fixed](HXL3_d_node& d) {
    return (drags_fixed || !d.between_known) && HXL3_is_asked(d) && HXL3_is_met_here(d);
  });

  std::unordered_set<const HXL3_g_node*> reached;
  std::unordered_set<const HXL3_d_node*> entered;
  const auto enter = [&](HXL3_g_node* body, int steps_away) {
    if (!can_move(body) || !reached.insert(body).second) return;
    linked_.bodies.push_back(body);
    steps_away_.push_back(steps_away);
  };
  const auto enter_constraint = [&](HXL3_d_node& d, int steps_away) {
    if (!entered.insert(&d).second) return;
    HXL3_read_sides(d);  // the evaluation may have led to others than it was drawn on
    linked_.constraints.push_back(&d);
    if (HXL3_variable_g_node* variable = d.variable_node()) enter_variable(*variable);
    for (HXL3_g_node* body : HXL3_free_bodies_at(d)) enter(body, steps_away + 1);
  };
  for (HXL3_g_node* body : dragged_bodies_) enter(body, 0);
  std::size_t next_variable = 0;
  for (std::size_t i = 0; i < linked_.bodies.size(); ++i) {
    for (HXL3_d_node* d : constraints.on(*linked_.bodies[i])) enter_constraint(*d, steps_away_[i]);
    for (; next_variable < variables_.size(); ++next_variable)
      for (const HXL3_cf_node& link : variables_[next_variable]->links)
        if (HXL3_d_node* driven = link.partner.as_d_node()) enter_constraint(*driven, steps_away_[i]);
    constraint_counts_.push_back(linked_.constraints.size());
  }
  size_ = linked_.size();
  for (HXL3_g_node* body : linked_.bodies) arm_ = std::max(arm_, own_reach_of(*body));
  if (HXL3_is_zero_length(arm_)) arm_ = 0.1 * size_;
  add_next_bodies();
}

// --- Who gives way ---

HXL3_linked_bodies HXL3_drag_data::take_more() {
  if (!is_enough_ && moving_.bodies.size() < linked_.bodies.size()) return add_next_bodies();
  if (!moving_.bodies.empty()) trail_.add(hand(), moving_.bodies);
  return {};
}

// Also where it hangs on what has stood still so far.
void HXL3_drag_data::take_what_has_changed() {
  const std::span all(linked_.constraints);
  const auto has_changed = [](HXL3_d_node* d) {
    d->update_from_application();
    return !d->is_met_as_given();
  };
  if (std::ranges::count_if(all.subspan(moving_.constraints.size()), has_changed) == 0) return;
  while (moving_.bodies.size() < linked_.bodies.size()) add_next_bodies();
}

// All that are as far away join in together. Equations may tie any of them.
HXL3_linked_bodies HXL3_drag_data::add_next_bodies() {
  constexpr std::size_t few = 16;
  const std::size_t all = linked_.bodies.size(), before = moving_.bodies.size();
  std::size_t count = variables_.empty() ? std::min(std::max(few, 2 * before), all) : all;
  while (count > 0 && count < all && steps_away_[count] == steps_away_[count - 1]) ++count;
  HXL3_linked_bodies next;
  next.bodies.assign(linked_.bodies.begin() + before, linked_.bodies.begin() + count);
  next.constraints.assign(linked_.constraints.begin() + moving_.constraints.size(),
                          linked_.constraints.begin() + (count > 0 ? constraint_counts_[count - 1] : 0));
  moving_.add(next);
  return next;
}

void HXL3_drag_data::enter_variable(HXL3_variable_g_node& variable) {
  HXL3_v_node* main = variable.main_node();
  const bool is_radius = main && main->as_r_node();
  if (is_radius || std::ranges::count(variables_, &variable) > 0) return;
  variables_.push_back(&variable);
  for (const HXL3_cf_node& link : variable.links) {
    HXL3_e_node* equation = link.partner.as_e_node();
    if (!equation || std::ranges::count(equations_, equation) > 0) continue;
    equations_.push_back(equation);
    for (const HXL3_cf_node* term : equation->links()) enter_variable(term->variable());
  }
}

// --- A step ---

void HXL3_drag_data::follow_hand() {
  has_contradiction_ = false;
  is_enough_ = manner.mode != HXL3_DRAG_MAXIMUM_MOVE;
  const let_go free_to_move(moves_fixed ? dragged_ : std::vector<HXL3_g_node*>{});
  const HXL3_whole_bodies whole(moving_);
  if (moving_.bodies.empty()) return;
  way_back_ = trail_.go_on(hand_at_start(), hand(), moving_.bodies);
  go_to_hand();
}

namespace {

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

// Coincident circles do, radii included.
bool become_one(const HXL3_d_node& d) {
  return d.is_dimension(HXL3_COINCIDENT) &&
         d.given_g_node_1()->geometry->declared_kind() == d.given_g_node_2()->geometry->declared_kind();
}

// Measured anew, an angle could have lost the turns that equations count.
void add_variable(HXL3_equation_system& system, HXL3_variable_g_node& variable) {
  HXL3_solved_number& number = system.add_unknown(variable).number;
  if (variable.is_angle())
    number.start = number.value =
        variable.value() + std::remainder(number.value - variable.value(), 2.0 * std::numbers::pi);
}

// Its radius follows the others, but not to nothing.
void add_round(HXL3_equation_system& system, HXL3_g_node& body) {
  constexpr double least_part = 0.1;
  HXL3_solved_number& radius = system.add_unknown(body).number;
  const double at_start = radius.value - body.geometry->growth_since_start();
  radius.range.low = std::max(radius.range.low, std::min(radius.value, least_part * at_start));
}

// What is said twice, each time a little rounded, can't hold any better than where it was last evaluated, and
// mustn't stop the hand.
void accept_rounding(HXL3_equation_system& system) {
  const double error = HXL3_greatest_error(system);
  if (error > HXL3_rounding_error() && error <= 1.0) system.accept_errors();
}

// Where a value has changed since the last step.
bool hold_again(HXL3_equation_system& system) {
  if (!system.evaluate()) return false;
  if (HXL3_greatest_error(system) > 1.0) {
    HXL3_normal_equations normal(system);
    if (HXL3_iterate(system, normal) != HXL3_iteration_end::solved) return false;
  }
  accept_rounding(system);
  return true;
}

// Axes that lean ever so little have their distance where they cross, and there alone: what touched is apart
// for all to see.
bool cross_far_off(const HXL3_ray_3d& first, const HXL3_ray_3d& second, double size) {
  constexpr double far = 10.0, hardly = 1e-6, rounding = 1e-14;
  const HXL3_vec_3d across = cross(first.direction, second.direction);
  const double lean = length(across);
  if (lean <= rounding) return false;
  const double aside = std::abs(dot(second.point - first.point, cross(first.direction, across))) / lean;
  return aside > size * std::max(hardly, far * lean);
}

}  // namespace

// A hand that has come back leads all others back, too. Else they change as little as they can from where
// they are now: drawn to where they began, an arm would flip over on the way.
void HXL3_drag_data::pull(const pulls& add_pulls, const revision& revise) {
  side_by_side_.clear();
  while (!try_pull(add_pulls, revise)) {
  }
  way_back_ = {};
}

// False, and nothing has moved, when what lay side by side has slipped apart, or kept the others from moving.
bool HXL3_drag_data::try_pull(const pulls& add_pulls, const revision& revise) {
  constexpr double hardly = 1e-6;
  HXL3_forgotten_senses as_they_are;
  for (const HXL3_d_node* d : moving_.constraints)
    for (const HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()})
      as_they_are.forget(*end->geometry);
  HXL3_stated_constraints stated;
  for (HXL3_d_node* d : moving_.constraints) {
    stated.state(*d, HXL3_current_alignment(*d->given_g_node_1(), *d->given_g_node_2(), HXL3_PARALLEL),
                 contains(side_by_side_, d) || HXL3_lies_within_other(*d));
    if (d->symmetry_plane() || become_one(*d)) stated.state_equal_radii(*d);
  }
  {  // also beside a contradiction, where the evaluation has held the whole set
    const let_go free_to_move(moves_fixed ? dragged_ : std::vector<HXL3_g_node*>{});
    for (HXL3_g_node* body : moving_.bodies)
      if (HXL3_set_g_node* set = body->as_set_g_node()) stated.state_held_members(*set);
  }
  {
    const driven_statements driven(stated);
    HXL3_equation_system system(2.0 * std::numbers::pi * arm_);
    for (HXL3_g_node* body : moving_.bodies) {
      const bool turns_with_hand = is_dragged(*body) && body->geometry->n_rotation_dof() > 0;
      if (may_grow(*body))
        add_round(system, *body);
      else
        system.add_mover(*body, turns_with_hand ? HXL3_g_node_type::set : body->type);
    }
    for (HXL3_variable_g_node* variable : variables_) add_variable(system, *variable);
    HXL3_add_rows(system, stated.nodes());
    HXL3_add_rows(system, equations_);
    add_pulls(system);
    if (!hold_again(system)) {
      has_contradiction_ = side_by_side_.empty();  // else they may just have no place as parallel ones
      is_enough_ = false;
      return true;
    }
    const double at_start = HXL3_distance_left(system);
    const HXL3_group_places start = go_close_by(system);
    if (revise) revise(system, start);
    const double left = left_ = HXL3_distance_left(system);
    const bool can_all_move = is_enough_ || moving_.bodies.size() == linked_.bodies.size();
    const bool is_stuck =
        can_all_move && left > HXL3_linear_resolution() && left >= (1.0 - hardly) * at_start;
    if (have_slipped_apart(system, is_stuck)) return false;
    system.commit();
  }
  HXL3_let_members_follow(moving_.bodies);
  HXL3_follow_shapes(moving_.constraints);
  return true;
}

// From now on those are said to be parallel. So are all that are, where nothing gives way to the hand: as
// soon as one leant, its distance would be another one.
bool HXL3_drag_data::have_slipped_apart(HXL3_equation_system& system, bool is_stuck) {
  const auto axis_of = [&system](HXL3_g_node& end) {
    HXL3_g_node* body = HXL3_free_body_of(end);
    const HXL3_ray_3d before(*end.geometry);
    if (!body) return before;
    const HXL3_transform_3d motion = system.entry(*body).body.place().motion();
    return HXL3_ray_3d(motion.apply_to_point(before.point), unit(motion.apply_to_vector(before.direction)));
  };
  const std::size_t count = side_by_side_.size();
  for (HXL3_d_node* d : moving_.constraints) {
    HXL3_g_node &end1 = *d->given_g_node_1(), &end2 = *d->given_g_node_2();
    const bool joins_axes = (d->is_dimension(HXL3_TANGENT) || d->is_dimension(HXL3_DISTANCE)) &&
                            end1.has_type(HXL3_axial_kinds) && end2.has_type(HXL3_axial_kinds);
    if (!joins_axes || contains(side_by_side_, d)) continue;
    const HXL3_ray_3d axis1(*end1.geometry), axis2(*end2.geometry);
    if (is_stuck ? parallel(axis1.direction, axis2.direction)
                 : cross_far_off(axis_of(end1), axis_of(end2), size_) && !cross_far_off(axis1, axis2, size_))
      side_by_side_.push_back(d);
  }
  return side_by_side_.size() > count;
}

namespace {

std::vector<char> columns_of(const HXL3_equation_system& system, auto is_asked) {
  std::vector<char> found(system.column_count());
  std::ranges::transform(system.column_kinds(), found.begin(), is_asked);
  return found;
}

bool is_size(HXL3_column_kind kind) { return kind == HXL3_column_kind::size; }

}  // namespace

HXL3_group_places HXL3_drag_data::go_close_by(HXL3_equation_system& system) {
  HXL3_normal_equations normal(system);
  weigh(system, normal.weights());
  const bool is_led_back = lead_back(system, normal);
  HXL3_group_places start;
  system.save(start);
  const bool can_be_there = left_ <= trail_.way();
  if (!can_be_there || !reach_hand(system, normal))
    come_near(system, normal);
  else if (manner.mode == HXL3_DRAG_MAXIMUM_MOVE && !is_led_back)
    bring_along(system, normal, start);
  return start;
}

// By shifts alone, if these are enough. But rather than sliding far off on a flat wedge, it is turned a
// little.
bool HXL3_drag_data::reach_hand(HXL3_equation_system& system, HXL3_normal_equations& normal) const {
  constexpr double far = 10.0;
  const auto way = [&system, this] {
    double longest = 0.0;
    for (HXL3_g_node* body : moving_.bodies)
      longest = std::max(longest, system.entry(*body).body.place().way(system.length_per_radian()));
    return longest;
  };
  const std::vector<char> sizes = columns_of(system, is_size);
  HXL3_group_places start, shifted;
  system.save(start);
  if (!HXL3_meet(system, normal, kept_at_first(system))) return HXL3_meet_in_parts(system, normal, sizes);
  const double shift = way();
  if (shift <= far * trail_.way()) return true;
  system.save(shifted);
  system.restore(start);
  if (!HXL3_meet(system, normal, sizes) || far * way() > shift) system.restore(shifted);
  return true;
}

// Out of reach, they are taken as near as they get. Circles would shrink to nothing for that, so they only
// grow where that leads to the hand. Where it strains those that stand still so far, these have to join in
// before.
void HXL3_drag_data::come_near(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  HXL3_group_places start, nearest;
  system.save(start);
  const bool can_all_move = moving_.bodies.size() == linked_.bodies.size();
  const std::vector<char> sizes = columns_of(system, is_size);
  is_enough_ = can_all_move || !strains_others(system);
  if (is_enough_) {
    HXL3_minimise(system, 3.0 * trail_.way(), sizes);
    is_enough_ = can_all_move || !strains_others(system);
  }
  if (!is_enough_) return system.restore(start);
  if (HXL3_distance_left(system) <= HXL3_linear_resolution()) {
    HXL3_meet(system, normal, sizes);  // exactly
  } else if (std::ranges::count(sizes, true) > 0) {
    system.save(nearest);
    system.restore(start);
    if (!HXL3_meet(system, normal)) system.restore(nearest);
  }
}

// Whether the pull of the hand goes through what moves to what stands still.
bool HXL3_drag_data::strains_others(HXL3_equation_system& system) const {
  constexpr double slight = 1e-3;
  const std::vector<double> strains = HXL3_strains(system);
  const double most = slight * HXL3_distance_left(system);
  const auto is_strained = [&](const HXL3_body::freedom& f) { return strains[f.column] >= most; };
  const int farthest = steps_away_[moving_.bodies.size() - 1];
  for (std::size_t i = moving_.bodies.size(); i-- > 0 && steps_away_[i] == farthest;)
    if (std::ranges::any_of(system.entry(*moving_.bodies[i]).body, is_strained)) return true;
  return false;
}

// What is further away gives way last. Where geometry touches may change for nothing, or what touches a wheel
// would go round with it.
void HXL3_drag_data::weigh(HXL3_equation_system& system, std::span<double> weights) const {
  static constexpr double by_steps[] = {0.5, 1.0, 2.0, 3.0, 4.0}, for_nothing = 1e-3;
  std::ranges::transform(system.column_kinds(), weights.begin(), [](HXL3_column_kind kind) {
    return kind == HXL3_column_kind::place ? for_nothing : 1.0;
  });
  if (manner.mode != HXL3_DRAG_MINIMUM_MOVE) return;
  for (std::size_t i = 0; i < moving_.bodies.size(); ++i) {
    HXL3_subdiagram_geometry_entry& entry = system.entry(*moving_.bodies[i]);
    const double weight = by_steps[std::min(steps_away_[i], 4)];
    for (const HXL3_body::freedom& f : entry.body) weights[f.column] = weight;
    if (entry.number.column >= 0) weights[entry.number.column] = weight;
  }
}

// Everything is shifted, if that is enough, or else turned: nothing grows without need, and what shapes a
// curve stays.
std::vector<char> HXL3_drag_data::kept_at_first(HXL3_equation_system& system) const {
  std::vector<char> kept = columns_of(
      system, [](HXL3_column_kind kind) { return kind == HXL3_column_kind::turn || is_size(kind); });
  for (const HXL3_d_node* d : moving_.constraints) {
    HXL3_g_node* shaping = d->is_dependence() ? HXL3_free_body_of(*d->given_g_node_2()) : nullptr;
    if (!shaping || is_dragged(*shaping)) continue;
    for (const HXL3_body::freedom& f : system.entry(*shaping).body) kept[f.column] = true;
  }
  return kept;
}

namespace {

// A step in the columns of a body that moves it so, seen from where it is now. Answers its length.
double add_motion(std::span<double> step, HXL3_subdiagram_geometry_entry& entry,
                  const HXL3_transform_3d& motion, double length_per_radian) {
  const HXL3_vec_3d shift = motion.apply_to_point(entry.body.pivot()) - entry.body.pivot();
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(motion.rotation);
  const HXL3_vec_3d arc = -length_per_radian * std::atan2(turn.sine, turn.cosine) * turn.axis;
  for (const HXL3_body::freedom& f : entry.body)
    step[f.column] = f.is_turn() ? length_per_radian * dot(arc, f.axis) : dot(shift, f.axis);
  return std::max(length(shift), length(arc));
}

}  // namespace

// As far as the hand takes back its way, all others do.
bool HXL3_drag_data::lead_back(HXL3_equation_system& system, HXL3_normal_equations& normal) const {
  if (!way_back_.to) return false;
  HXL3_group_places start;
  system.save(start);
  std::vector<double> step(system.column_count());
  for (std::size_t i = 0; i < moving_.bodies.size(); ++i) {
    const HXL3_geometry& geometry = *moving_.bodies[i]->geometry;
    HXL3_subdiagram_geometry_entry& entry = system.entry(*moving_.bodies[i]);
    const std::vector<HXL3_geometry_change>& changes = way_back_.to->changes;
    const HXL3_geometry_change then = i < changes.size() ? changes[i] : HXL3_geometry_change{};
    add_motion(step, entry, then.motion * geometry.motion_since_start().inverse(),
               system.length_per_radian());
    if (entry.number.column >= 0) step[entry.number.column] = then.value - geometry.growth_since_start();
  }
  for (double& column : step) column *= way_back_.part;
  system.shorten_to_limit(step);
  system.take_step(step.data());
  // What was accepted where it comes from would keep it from getting home.
  if (system.evaluate()) accept_rounding(system);
  if (HXL3_hold_close_by(system, normal)) return true;
  system.restore(start);
  if (system.evaluate()) accept_rounding(system);
  return false;
}

// To where the motion of the dragged geometry takes the others, as far as they can.
void HXL3_drag_data::bring_along(HXL3_equation_system& system, HXL3_normal_equations& normal,
                                 const HXL3_group_places& start) const {
  const HXL3_transform_3d motion = system.entry(*moving_.bodies.front()).body.place().motion();
  HXL3_group_places met;
  system.save(met);
  system.restore(start);
  std::vector<double> step(system.column_count());
  for (HXL3_g_node* body : moving_.bodies)
    add_motion(step, system.entry(*body), motion, system.length_per_radian());
  system.shorten_to_limit(step);
  system.take_step(step.data());
  if (!HXL3_meet(system, normal)) system.restore(met);
}

// What is dragged itself doesn't grow towards the hand.
bool HXL3_drag_data::may_grow(HXL3_g_node& body) const {
  return !is_dragged(body) && HXL3_may_have_any_radius(body);
}

// A body that can't tell how far it reaches has some say, too.
double HXL3_drag_data::felt_reach_of(HXL3_g_node& body) const {
  return std::max(own_reach_of(body), 0.1 * arm_);
}

// From where it was when the drag began.
void HXL3_drag_data::draw_centre(HXL3_equation_system& system, HXL3_g_node& body,
                                 const HXL3_transform_3d& motion) {
  const HXL3_vec_3d centre = centre_of(body);
  const HXL3_vec_3d at_start = body.geometry->motion_since_start().inverse().apply_to_point(centre);
  system.add_row<HXL3_point_pull_row>(body, centre, motion.apply_to_point(at_start));
}

void HXL3_drag_data::draw_directions(HXL3_equation_system& system, HXL3_g_node& body,
                                     const HXL3_transform_3d& motion) const {
  if (body.geometry->n_rotation_dof() == 0) return;
  const HXL3_transform_3d to_start = body.geometry->motion_since_start().inverse();
  const double length = felt_reach_of(body) / std::sqrt(3.0);
  for (const HXL3_dir_3d& axis : world_axes)
    system.add_row<HXL3_arrow_pull_row>(body, length * axis,
                                        length * motion.apply_to_vector(to_start.apply_to_vector(axis)));
}

// --- By a motion ---

bool HXL3_drag_explicit_data::goes_on_with(const HXL3_drag_data& next) {
  const auto* by_motion = dynamic_cast<const HXL3_drag_explicit_data*>(&next);
  if (!by_motion || dragged_ != by_motion->dragged_ || axis != by_motion->axis) return false;
  motion = by_motion->motion;
  return true;
}

bool HXL3_drag_explicit_data::stays(const HXL3_g_node& body) const {
  return axis && &body_of(*axis) == &body && !is_dragged(body);
}

// A turn comes first: asked to turn about an axis far off, a door turns as much on its hinges. Pushed without
// one, it swings as far as it has to.
void HXL3_drag_explicit_data::go_to_hand() {
  const bool turns = std::ranges::any_of(dragged_bodies_, [this](const HXL3_g_node* body) {
    return !motion_of_hand(*body).rotation_is_identity();
  });
  if (turns)
    pull([this](HXL3_equation_system& system) {
      for (HXL3_g_node* body : dragged_bodies_) draw_directions(system, *body, motion_of_hand(*body));
    });
  std::vector<HXL3_kept_turn_row*> turns_kept;
  const auto draw = [&](HXL3_equation_system& system) {
    turns_kept.clear();
    for (HXL3_g_node* body : dragged_bodies_) {
      turns_kept.push_back(&system.add_row<HXL3_kept_turn_row>(*body));
      if (turns && body->geometry->n_rotation_dof() > 0) turns_kept.back()->hold();
    }
    for (HXL3_g_node* body : dragged_bodies_) draw_centre(system, *body, motion_of_hand(*body));
  };
  pull(draw, [&](HXL3_equation_system& system, const HXL3_group_places& start) {
    if (!turns) spare_turns(system, start, turns_kept);
  });
}

// A shaft that is pushed along its bearing, and a little aside, doesn't spin to bring its centre there.
void HXL3_drag_explicit_data::spare_turns(HXL3_equation_system& system, const HXL3_group_places& start,
                                          std::span<HXL3_kept_turn_row* const> turns_kept) {
  const auto motion_of = [&system](HXL3_g_node* body) { return system.entry(*body).body.place().motion(); };
  std::vector<HXL3_transform_3d> found, before;
  HXL3_group_places with_turns;
  system.save(with_turns);
  std::ranges::transform(dragged_bodies_, std::back_inserter(found), motion_of);
  system.restore(start);
  std::ranges::transform(dragged_bodies_, std::back_inserter(before), motion_of);

  std::vector<std::size_t> turned;
  bool do_wind = false;  // forwards, as on a thread
  for (std::size_t i = 0; i < dragged_bodies_.size(); ++i) {
    const HXL3_transform_3d step = found[i] * before[i].inverse();
    const HXL3_axis_angle turn = HXL3_rotation_axis_angle(step.rotation);
    const HXL3_vec_3d centre = before[i].apply_to_point(centre_of(*dragged_bodies_[i]));
    const HXL3_vec_3d shift = step.apply_to_point(centre) - centre;
    const double arc = felt_reach_of(*dragged_bodies_[i]) * std::abs(std::atan2(turn.sine, turn.cosine));
    if (HXL3_is_zero_length(arc) || length(cross(shift, turn.axis)) > 0.1 * arc) continue;
    turned.push_back(i);
    do_wind |= std::abs(dot(shift, turn.axis)) > 0.1 * way_of_hand();
    turns_kept[i]->hold();
  }
  // Where all were led back to, not everything holds yet.
  if (turned.empty() || !hold_again(system)) return system.restore(with_turns);
  go_close_by(system);
  // Without turning a nut doesn't come along at all. A gear that is held beside its axle would only spin.
  const auto comes_along = [&](std::size_t i) {
    HXL3_g_node* body = dragged_bodies_[i];
    const HXL3_vec_3d centre = centre_of(*body);
    const double shift = distance(motion_of(body).apply_to_point(centre), before[i].apply_to_point(centre));
    return contains(only_shifted_, body) || shift > 0.1 * way_of_hand();
  };
  if (do_wind && !std::ranges::all_of(turned, comes_along)) return system.restore(with_turns);
  for (const std::size_t i : turned)
    if (comes_along(i) && !contains(only_shifted_, dragged_bodies_[i]))
      only_shifted_.push_back(dragged_bodies_[i]);
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::hand() const {
  return places_by([this](const HXL3_g_node& body) { return motion_of_hand(body); });
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::hand_at_start() const {
  return places_by([](const HXL3_g_node&) { return HXL3_transform_3d{}; });
}

HXL3_drag_trail::hand HXL3_drag_explicit_data::places_by(auto motion_of) const {
  HXL3_drag_trail::hand places;
  for (HXL3_g_node* body : dragged_bodies_) {
    const HXL3_transform_3d by = motion_of(*body), to_start = body->geometry->motion_since_start().inverse();
    places.push_back(by.apply_to_point(to_start.apply_to_point(centre_of(*body))));
    for (const HXL3_dir_3d& along : world_axes)
      places.push_back(by.apply_to_vector(felt_reach_of(*body) * along));
  }
  return places;
}

HXL3_transform_3d HXL3_drag_explicit_data::motion_of_hand(const HXL3_g_node& body) const {
  for (HXL3_g_node* node : dragged_)
    if (node->move_record && &body_of(*node) == &body) return node->move_record->transform;
  return motion;
}

bool HXL3_drag_explicit_data::has_arrived() const {
  return std::ranges::all_of(dragged_bodies_, [this](HXL3_g_node* body) {
    const HXL3_vec_3d centre = centre_of(*body);
    const HXL3_transform_3d missing = motion_of_hand(*body) * body->geometry->motion_since_start().inverse();
    const auto is_there = [&missing](const HXL3_vec_3d& point) {
      return coincident(missing.apply_to_point(point), point);
    };
    return is_there(centre) && (body->geometry->n_rotation_dof() == 0 ||
                                std::ranges::all_of(world_axes, [&](const HXL3_dir_3d& along) {
                                  return is_there(centre + felt_reach_of(*body) * along);
                                }));
  });
}

// --- By a ray ---

bool HXL3_drag_ray_data::goes_on_with(const HXL3_drag_data& next) {
  const auto* by_ray = dynamic_cast<const HXL3_drag_ray_data*>(&next);
  if (!by_ray || dragged_ != by_ray->dragged_) return false;
  ray = by_ray->ray;
  return true;
}

void HXL3_drag_ray_data::take_hold(const HXL3_node_lists& lists, bool are_constraints_in_place) {
  HXL3_drag_data::take_hold(lists, are_constraints_in_place);
  first_ray_ = ray;
  for (HXL3_g_node* node : dragged_) {
    const HXL3_transform_3d to_start = body_of(*node).geometry->motion_since_start().inverse();
    const bool is_set = node->as_set_g_node() != nullptr;
    places_.push_back(is_set ? ray.point : to_start.apply_to_point(node->geometry->position()));
  }
}

HXL3_ray_3d HXL3_drag_ray_data::ray_of(std::size_t i) const {
  if (i == 0 || dragged_[i]->as_set_g_node()) return ray;
  const HXL3_transform_3d moved = HXL3_transform_3d::align(first_ray_.point, first_ray_.direction,
                                                           ray.project(first_ray_.point), ray.direction);
  return {moved.apply_to_point(places_[i]), ray.direction};
}

HXL3_vec_3d HXL3_drag_ray_data::place_now(std::size_t i) const {
  return body_of(*dragged_[i]).geometry->motion_since_start().apply_to_point(places_[i]);
}

void HXL3_drag_ray_data::go_to_hand() {
  const auto draw = [this](HXL3_equation_system& system) {
    for (std::size_t i = 0; i < dragged_.size(); ++i) {
      HXL3_g_node& node = *dragged_[i];
      if (node.type == HXL3_g_node_type::line || node.type == HXL3_g_node_type::circle)
        system.add_row<HXL3_curve_to_ray_row>(node, ray_of(i));
      else
        system.add_row<HXL3_point_to_ray_row>(body_of(node), place_now(i), ray_of(i));
    }
  };
  pull(draw);
}

HXL3_drag_trail::hand HXL3_drag_ray_data::hand() const { return {ray.project(places_.front())}; }

HXL3_drag_trail::hand HXL3_drag_ray_data::hand_at_start() const { return {places_.front()}; }

bool HXL3_drag_ray_data::has_arrived() const {
  for (std::size_t i = 0; i < dragged_.size(); ++i) {
    const HXL3_geometry& geometry = *dragged_[i]->geometry;
    const HXL3_ray_3d to = ray_of(i);
    double distance = to.distance_to_point(place_now(i));
    if (geometry.solving_kind() == HXL3_g_node_type::line)
      distance = to.distance_to_line(HXL3_ray_3d(geometry));
    else if (geometry.solving_kind() == HXL3_g_node_type::circle)
      distance = to.distance_to_point(HXL3_cir_3d(geometry).nearest_to_line(to));
    if (!HXL3_is_zero_length(distance)) return false;
  }
  return true;
}
