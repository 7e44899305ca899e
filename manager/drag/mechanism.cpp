/*
 * Determines which bodies a drag may move and how many of them move at present, and sets up the
 * equations that move them. A search from the dragged bodies lists linked bodies and constraints
 * in linked_, nearest first. The bodies and constraints of moving_ are the beginning of these
 * lists, while its variables are complete from the start. So the search has to come first, then
 * levels are added as needed. Whatever changes moving_ or the super sets must also renew
 * constraints_, from which each solve takes its equations.
 */
#include "drag/mechanism.h"

#include <algorithm>
#include <iterator>
#include <numbers>
#include <unordered_set>

#include "foundation/thresholds.h"
#include "linked/kept_sides.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/dependent_geometries.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/subdiagram.h"
#include "preproc/parallel_registry.h"
#include "preproc/preproc.h"

namespace {

// The members of a body may be determined, such as a side that lies on a table, and still let it slide.
bool moves_about_members(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  return set && set->geometry->dof_of_set_is_6() && HXL3_rigid_freedoms_of_geometries(set->own_members()) > 0;
}

// The farthest member position from the centroid of a set. Single geometry has no arm, so callers
// that need a length above zero must supply one.
double own_arm_of(HXL3_g_node& body) {
  const HXL3_set_g_node* set = body.as_set_g_node();
  if (!set) return 0.0;
  double arm = 0.0;
  const HXL3_vec_3d centre = set->centroid();
  for (const HXL3_si_node& entry : set->member_list)
    arm = std::max(arm, distance(centre, entry.member.geometry->position()));
  return arm;
}

// Includes constraints that are set aside because of a conflict.
void for_each_constraint_on(HXL3_g_node& body, auto step) {
  HXL3_for_each_in_body(body, [&step](const HXL3_g_node& node) {
    HXL3_for_each_d_node_at(node, step);
    for (const HXL3_h_node& half : node.set_aside_h_nodes) step(half.d_node());
  });
}

}  // namespace

// --- What may move ---

bool HXL3_dragged_mechanism::is_dragged(const HXL3_g_node& body) const {
  return std::ranges::count(dragged_, &body) > 0;
}

void HXL3_dragged_mechanism::find(std::span<HXL3_g_node* const> dragged_geometry, HXL3_g_node* axis,
                                  bool drags_fixed) {
  // Dragging a face drags its whole body. Several faces of one body enter it only once.
  for (HXL3_g_node* node : dragged_geometry)
    if (!is_dragged(*node->set_or_self())) dragged_.push_back(node->set_or_self());
  find_linked(axis, drags_fixed);
  // Super sets are only sought without variables. As equations are reached only through variables,
  // equations_ is still empty when the search is repeated, and needn't be cleared there.
  if (linked_.variables.empty()) super_sets_.find(linked_);
  if (!super_sets_.are_none()) find_linked(axis, drags_fixed);  // a super set has one level
  moving_.variables = linked_.variables;
  find_always_parallel();

  size_ = linked_.size();
  // A follower turns about its leader, so its distance from that adds to its arm. If it is 300
  // away and has an arm of 50 itself, it counts with 350.
  for (HXL3_g_node* body : linked_.bodies)
    longest_arm_ =
        std::max(longest_arm_,
                 distance(body->centroid(), super_sets_.leader_of(body)->centroid()) + own_arm_of(*body));
  const bool are_all_points = HXL3_is_zero_length(longest_arm_);
  // Keeps the arm above zero, since the system and the arms of single bodies are scaled by it.
  if (are_all_points) longest_arm_ = HXL3_small_fraction * size_;
}

// A breadth-first search. Unsatisfied constraints are left out, or nothing would move.
void HXL3_dragged_mechanism::find_linked(HXL3_g_node* axis, bool drags_fixed) {
  linked_ = {};
  levels_.clear();
  constraint_counts_.clear();
  // The axis stays unless it is dragged itself. Determined bodies take part only if fixed geometry
  // is dragged, or if they are dragged and can still slide about their members.
  const auto can_move = [&](HXL3_g_node* body) {
    if (axis && axis->set_or_self() == body && !is_dragged(*body)) return false;
    return drags_fixed || body->solve_state != HXL3_solve_state::determined ||
           (is_dragged(*body) && moves_about_members(*body));
  };
  const auto holds_on_some_side = [](HXL3_d_node& d) {
    if (d.is_satisfied()) return true;
    HXL3_read_sides(d);
    return d.is_satisfied();
  };
  const auto counts = [&](HXL3_d_node& d) {
    return (drags_fixed || !d.between_known) && HXL3_is_asked(d) && holds_on_some_side(d);
  };

  // Everything is marked before its own links are followed, so closed loops of constraints come to
  // an end.
  std::unordered_set<const HXL3_basic_g_node*> reached;
  std::unordered_set<const HXL3_v_node*> entered;
  const auto enter = [&](HXL3_g_node* body, int level) {
    // A body that was reached before must not get as far as led_by: that would make it the leader,
    // although the present leader has to precede its followers in the list.
    if (!can_move(body) || reached.contains(body)) return;
    for (HXL3_g_node* each : super_sets_.led_by(body)) {
      reached.insert(each);
      linked_.bodies.push_back(each);
      levels_.push_back(level);
    }
  };
  // Variables of radii are left out, and so are the equations that could be reached only through
  // them.
  const auto enter_variable = [&](HXL3_variable_g_node& variable) {
    HXL3_v_node* main = variable.main_node();
    const bool is_radius = main && main->as_r_node();
    if (!is_radius && reached.insert(&variable).second) linked_.variables.push_back(&variable);
  };
  const auto enter_equation = [&](HXL3_e_node& equation) {
    if (!entered.insert(&equation).second) return;
    equations_.push_back(&equation);
    for (const HXL3_cf_node* term : equation.links()) enter_variable(term->variable());
  };
  const auto enter_constraint = [&](HXL3_d_node& d, int level) {
    if (!entered.insert(&d).second) return;
    HXL3_read_sides(d);  // the evaluation may have led to other sides than it was drawn on
    linked_.constraints.push_back(&d);
    if (HXL3_variable_g_node* variable = d.variable_node()) enter_variable(*variable);
    // Bodies that were reached earlier keep their lower level. So levels_ never decreases along
    // the list, which the selection of whole levels relies on.
    for (HXL3_g_node* body : HXL3_free_bodies_at(d)) enter(body, level + 1);
  };
  for (HXL3_g_node* body : dragged_) enter(body, 0);
  std::size_t next_variable = 0;
  // The list grows during the loop, hence the index and the repeated look at its size.
  for (std::size_t i = 0; i < linked_.bodies.size(); ++i) {
    for_each_constraint_on(*linked_.bodies[i], [&](HXL3_d_node& d) {
      if (counts(d)) enter_constraint(d, levels_[i]);
    });
    // The position is kept from one body to the next, so each variable is followed once, including
    // those that its equations add.
    for (; next_variable < linked_.variables.size(); ++next_variable)
      for (const HXL3_cf_node& link : linked_.variables[next_variable]->links) {
        // A driven dimension enters without the test that other constraints must pass.
        if (HXL3_d_node* driven = link.partner.as_d_node()) enter_constraint(*driven, levels_[i]);
        if (HXL3_e_node* equation = link.partner.as_e_node()) enter_equation(*equation);
      }
    // The number of constraints that the bodies up to this one have brought in. If the first
    // brings 2 and the second 1 more, the entries are 2 and 3, and moving both bodies takes the
    // first 3 constraints.
    constraint_counts_.push_back(linked_.constraints.size());
  }
}

// --- What moves ---

// Twice as many bodies as before, rounded up to whole levels. All bodies if there are equations between
// variables, which may relate distant bodies, or curves that depend on all points that shape them. All bodies
// also if a small assembly supports a part on a hinge: they share the motion.
HXL3_linked_bodies HXL3_dragged_mechanism::add_levels(HXL3_drag_mode mode) {
  const std::size_t all = linked_.bodies.size(), before = moving_.bodies.size();
  const bool is_by_need =
      mode == HXL3_DRAG_MINIMUM_MOVE && linked_.variables.empty() &&
      std::ranges::none_of(linked_.constraints, [](const HXL3_d_node* d) { return d->is_dependence(); });
  // Supports can only be sought while all bodies move. So all are added on trial, and taken back
  // if there are none.
  if (is_by_need && before == 0 && is_small_assembly()) {
    const HXL3_linked_bodies added = add_bodies(all);
    find_supports();
    if (!supports_.empty()) return added;
    move_only(0);
  }
  // With the levels 0, 1, 1, 1, 2, 2 and one body moving, the count is 2 at first. The loop then
  // raises it to 4, where level 1 ends.
  std::size_t count = is_by_need ? std::min(std::max<std::size_t>(1, 2 * before), all) : all;
  while (count > 0 && count < all && levels_[count] == levels_[count - 1]) ++count;
  const HXL3_linked_bodies added = add_bodies(count);
  if (mode == HXL3_DRAG_MINIMUM_MOVE && do_all_move()) find_supports();
  return added;
}

// The count must not be less than the number of bodies that move already. Only what is new is
// returned, for the caller to announce.
HXL3_linked_bodies HXL3_dragged_mechanism::add_bodies(std::size_t count) {
  HXL3_linked_bodies added;
  added.bodies.assign(linked_.bodies.begin() + moving_.bodies.size(), linked_.bodies.begin() + count);
  added.constraints.assign(linked_.constraints.begin() + moving_.constraints.size(),
                           linked_.constraints.begin() + (count > 0 ? constraint_counts_[count - 1] : 0));
  moving_.add(added);
  find_constraints();
  return added;
}

// Followers don't count, because a super set moves as one body however many parts it has.
bool HXL3_dragged_mechanism::is_small_assembly() const {
  const auto is_rigid_set = [](const HXL3_g_node* body) { return body->type == HXL3_g_node_type::set; };
  const auto is_led = [this](HXL3_g_node* body) { return super_sets_.leader_of(body) != body; };
  return linked_.variables.empty() && std::ranges::all_of(linked_.bodies, is_rigid_set) &&
         linked_.bodies.size() - std::ranges::count_if(linked_.bodies, is_led) <= HXL3_few;
}

// Goes either way: it lets bodies rest again, or restores a greater number that moved before.
// Variables aren't affected.
void HXL3_dragged_mechanism::move_only(std::size_t count) {
  if (count == moving_.bodies.size()) return;
  const std::size_t constraints = count > 0 ? constraint_counts_[count - 1] : 0;
  moving_.bodies.assign(linked_.bodies.begin(), linked_.bodies.begin() + count);
  moving_.constraints.assign(linked_.constraints.begin(), linked_.constraints.begin() + constraints);
  find_constraints();
}

// Redundant constraints are left out. They may be as inexact as the resolution, such as the second bearing of
// a shaft, and no motion would keep this error exactly.
void HXL3_dragged_mechanism::find_constraints() {
  // Constraints within a super set need no equation, since its bodies keep their places relative
  // to each other. Redundancy is judged in the whole linked mechanism, not just in the part that
  // moves.
  constraints_.clear();
  const HXL3_implied implied = HXL3_current_preproc().find_implied(linked_);
  std::ranges::copy_if(moving_.constraints, std::back_inserter(constraints_), [&](const HXL3_d_node* d) {
    return !super_sets_.is_within_one(*d) && !implied.contains(d);
  });
}

// Coplanar faces keep the axes of two bodies parallel, for example. An angle of 0 doesn't count, since the
// application may change its value.
void HXL3_dragged_mechanism::find_always_parallel() {
  const auto is_between_axes = [](const HXL3_d_node* d) {
    return d->is_dimension(HXL3_DISTANCE) && d->g_node_1()->has_type(HXL3_axial_kinds) &&
           d->g_node_2()->has_type(HXL3_axial_kinds);
  };
  if (std::ranges::none_of(linked_.constraints, is_between_axes)) return;
  std::vector<HXL3_feature_relation> relations;
  HXL3_for_each_feature_relation(linked_, [&relations](const HXL3_feature_relation& each) {
    if (!each.by->is_dimension(HXL3_ANGLE)) relations.push_back(each);
  });
  HXL3_parallel_registry directions;
  if (!directions.find(relations)) return;
  // Axes with the same direction number are parallel because of other constraints than angles.
  // Their distance is then measured as that of parallel axes in every solve.
  for (const HXL3_feature_relation& each : relations)
    if (is_between_axes(each.by) && directions.number_of(each.ends[0]) == directions.number_of(each.ends[1]))
      always_parallel_.insert(each.by);
}

void HXL3_dragged_mechanism::follow_changes_at_rest() {
  // The constraints that no moving body has brought in yet. All are updated before the test,
  // because one that has become unsatisfied needs bodies that are still at rest. Then everything
  // moves, as relaxation adds all levels at once.
  const std::span at_rest = std::span(linked_.constraints).subspan(moving_.constraints.size());
  for (HXL3_d_node* d : at_rest) d->update_from_application();
  const HXL3_changes& changes = HXL3_current_graph().changes;
  if (changes.are_none() || std::ranges::all_of(at_rest, &HXL3_d_node::is_satisfied)) return;
  while (!do_all_move()) add_levels(HXL3_DRAG_RELAXATION);
}

void HXL3_dragged_mechanism::follow_changes_in_super_sets() {
  const auto has_changed = [this](HXL3_d_node* d) {
    return super_sets_.is_within_one(*d) && !d->is_satisfied();
  };
  if (super_sets_.are_none() || HXL3_current_graph().changes.are_none() ||
      std::ranges::none_of(moving_.constraints, has_changed))
    return;
  // The changed constraint had no equation while its bodies moved as one. Without super sets each
  // body has its own unknowns, and the constraint is taken up again. This lasts for the rest of
  // the drag.
  super_sets_.clear();
  find_constraints();
}

// At least one body must be moving. The span points into moving_.bodies, so it is invalid once
// bodies are added or taken away.
std::span<HXL3_g_node* const> HXL3_dragged_mechanism::last_level() const {
  const std::size_t count = moving_.bodies.size();
  const auto first = std::ranges::find(levels_, levels_[count - 1]) - levels_.begin();
  return std::span(moving_.bodies).subspan(first);
}

// A body that shapes several curves appears once for each of them.
std::vector<HXL3_g_node*> HXL3_dragged_mechanism::curve_shaping_bodies() const {
  std::vector<HXL3_g_node*> shaping;
  for (const HXL3_d_node* d : moving_.constraints)
    if (HXL3_g_node* body = d->is_dependence() ? HXL3_free_body_of(*d->g_node_2()) : nullptr;
        body && !is_dragged(*body))
      shaping.push_back(body);
  return shaping;
}

// Bodies whose dimensions are related by equations between variables. Here too a body may appear
// repeatedly.
std::vector<HXL3_g_node*> HXL3_dragged_mechanism::geared_bodies() const {
  std::vector<HXL3_g_node*> geared;
  for (const HXL3_variable_g_node* variable : moving_.variables)
    if (HXL3_d_node* d = variable->main_dimension(); d && variable->linked_equations(0, nullptr, nullptr) > 0)
      std::ranges::copy(HXL3_free_bodies_at(*d), std::back_inserter(geared));
  return geared;
}

double HXL3_dragged_mechanism::arm_of(HXL3_g_node& body) const {
  // The lower bound gives points and very small bodies an arm as well, so that their rotation
  // still counts as some length.
  return std::max(own_arm_of(body), HXL3_small_fraction * longest_arm_);
}

// --- Its system of equations ---

namespace {

// An unsigned angle is measured from 0 to π. A hand can turn a body past these bounds, and the equations must
// hold for the measured angle.
void add_variable(HXL3_subdiagram& system, HXL3_variable_g_node& variable) {
  HXL3_scalar_unknown& number = system.add_unknown(variable).number;
  if (!variable.is_angle() || variable.main_node()->is_planar_angle()) return;
  // If a body turns on to π + 0.1, the unsigned angle measures π - 0.1. So the number is reflected
  // at its bounds.
  number.range = {0.0, std::numbers::pi, false};
  number.is_reflected = true;
}

}  // namespace

// The first callback chooses the unknowns of each body, the second solves. If that returns false,
// the geometry stays as it is, so a system can also be set up just to examine it.
void HXL3_dragged_mechanism::solve(const std::function<void(HXL3_subdiagram&, HXL3_g_node&)>& add,
                                   const std::function<bool(HXL3_subdiagram&)>& work) const {
  HXL3_stated_constraints stated;
  for (HXL3_d_node* d : constraints_) {
    stated.state(*d, HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL),
                 std::ranges::count(parallel_axes_, d) > 0 || HXL3_lies_within_other(*d));
    if (always_parallel_.contains(d)) stated.measure_as_parallel(*d);
  }
  for (HXL3_g_node* body : moving_.bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) stated.state_held_members(*set);
  {
    // The length is the path of the farthest point in a full turn: about 628 for an arm of 100.
    HXL3_subdiagram system(2.0 * std::numbers::pi * longest_arm_);
    for (HXL3_g_node* body : moving_.bodies) add(system, *body);
    for (HXL3_variable_g_node* variable : moving_.variables) add_variable(system, *variable);
    HXL3_build_rows(system, stated.nodes());
    HXL3_build_rows(system, equations_);
    if (!work(system)) return;
    system.commit();
    // Followers have no unknowns of their own and take their motion from the system, so this must
    // happen before the system is destroyed. Members and dependent curves come last, as they
    // follow the new places of the bodies.
    super_sets_.move_followers(moving_.bodies, system);
  }
  HXL3_let_members_follow(moving_.bodies);
  HXL3_update_dependent_geometries(moving_.constraints);
}

// The leader of a super set is added before its other bodies.
void HXL3_dragged_mechanism::add_body(HXL3_subdiagram& system, HXL3_g_node& body, bool as_set) const {
  HXL3_g_node& leader = *super_sets_.leader_of(&body);
  if (&leader != &body)
    system.add_follower(body, leader);
  else
    system.add_mover(body, as_set || super_sets_.is_leader(body) ? HXL3_g_node_type::set : body.type);
}

// Lets small errors stand, so that a solve doesn't move bodies merely to remove them. If the
// greatest error is 1.5, nothing is accepted, and the equations still have to be solved.
void HXL3_accept_rounding(HXL3_subdiagram& system) {
  const double error = HXL3_greatest_error(system);
  if (error > HXL3_rounding_error() && error <= 1.0) system.accept_errors();
}
