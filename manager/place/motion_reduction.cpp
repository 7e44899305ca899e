#include "place/motion_reduction.h"

#include <algorithm>
#include <functional>
#include <unordered_set>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "nodes/set_g_node.h"
#include "numeric/reach_goals.h"
#include "place/basin_hopping.h"
#include "place/constraint_sides.h"
#include "place/joint_solver.h"
#include "place/least_motion.h"
#include "place/place_body.h"
#include "place/start_descents.h"
#include "place/turned_over.h"
#include "preproc/same_bodies.h"

namespace {

class motion_reduction {
 public:
  explicit motion_reduction(HXL3_joint_solver& solver) : solver_(solver), linked_(solver.linked) {}

  void run() {
    if (!std::ranges::all_of(solver_.problem.others, &HXL3_v_node::is_satisfied)) return;
    turn_back();
    restart();
    if (!are_rigid()) {
      return_all();
      linked_.bodies.size() > HXL3_few_bodies ? return_each() : return_most();
      turn_back();
    }
    descend_from_other_sides();
  }

 private:
  using body_set = std::unordered_set<const HXL3_g_node*>;

  bool is_upright() const { return !HXL3_have_turned_over_for_value(linked_.constraints, false); }

  // Directions that a search has reversed return, if all constraints are satisfied with them as well.
  void turn_back() {
    for (HXL3_g_node* body : linked_.bodies) HXL3_flip_back(*body, linked_.constraints);
  }

  // --- A single body often has several solutions. A restart may have found any of them ---

  bool may_be_any_solution() const {
    return linked_.bodies.size() == 1 && solver_.has_restarted &&
           solver_.problem.effort == HXL3_effort::thorough;
  }
  void restart() {
    // After a single time, a cylinder at a cone and a point was twice as far from the start.
    constexpr int times = 2;
    constexpr std::size_t restarts = 5;  // from 1 to 30, random models have the same solutions
    if (!may_be_any_solution()) return;
    for (int i = 0; i < times; ++i)
      solver_.find_nearer([this] {
        return (HXL3_descend_from_start(solver_) || HXL3_hop_basins(solver_, restarts)) && is_upright();
      });
  }
  // The nearest solution is mostly close to the start, on the other side of one constraint.
  void descend_from_other_sides() {
    if (!may_be_any_solution()) return;
    for (const HXL3_d_node* d : solver_.constraints_with_sides())
      solver_.find_nearer([this, d] { return descend_from_across(*d) && is_upright(); });
  }
  bool descend_from_across(const HXL3_d_node& d) {
    HXL3_g_node& body = *linked_.bodies.front();
    solver_.go_to_start();
    HXL3_take_leaning_as_parallel(solver_);
    body.geometry->apply_current(HXL3_transform_3d::translation_by(HXL3_translation_across(d, body)));
    solver_.let_members_follow();
    solver_.read_sides();
    const bool is_solved = solver_.solve();
    solver_.options.parallel.clear();
    return is_solved;
  }

  // --- On the sides of the solution, bodies return to the start ---

  // Whether the constraints leave the bodies no freedom, except as one free body.
  bool are_rigid() const {
    if (solver_.are_many() || !linked_.variables.empty()) return false;
    const HXL3_same_bodies same(linked_.constraints, solver_.size);
    const HXL3_g_node* const leader = same.representative_of(linked_.bodies.front());
    const auto is_led = [&](HXL3_g_node* body) { return same.representative_of(body) == leader; };
    if (!std::ranges::all_of(linked_.bodies, is_led)) return false;
    return !leader || !linked_.are_joined_to_others();
  }

  // A descent of hundreds of bodies takes long. So they don't return for an invisible motion, or if the same
  // descent would lead here again.
  void return_all() {
    if (solver_.are_many() && linked_.greatest_motion(solver_.size) < HXL3_noticeable * solver_.size) return;
    const bool have_sides = HXL3_have_sides(linked_.constraints);
    const bool would_end_here = solver_.are_many() && solver_.start_sides.find_changed().empty();
    const auto descend = [this] { return solver_.are_many() ? solver_.descend() : move_least(); };
    const auto return_and_descend = [&] {
      solver_.go_to_start_on_present_sides();
      return descend();
    };
    if (!would_end_here && solver_.find_nearer(return_and_descend)) return;
    if (would_end_here && !have_sides) return;
    solver_.find_nearer([&] {
      linked_.slide_back();
      return descend();
    });
  }

  // As many of a few bodies as possible return: first all but one, preferably the youngest, and then one
  // after the other. A body that can't stay at its start may still have a place close to it.
  void return_most() {
    std::vector<HXL3_g_node*> youngest_first = linked_.bodies;
    std::ranges::sort(youngest_first, std::greater(), &HXL3_g_node::number);
    for (const HXL3_g_node* body : youngest_first) {
      body_set others(linked_.bodies.begin(), linked_.bodies.end());
      others.erase(body);
      descend_with_returned(others, others);
    }
    body_set staying;
    for (const HXL3_g_node* body : linked_.bodies) {
      body_set returned = staying;
      returned.insert(body);
      if (descend_with_returned(returned, returned))
        staying = std::move(returned);
      else if (solver_.has_restarted)
        descend_with_returned(returned, staying);
    }
  }
  bool descend_with_returned(const body_set& returned, const body_set& held) {
    return solver_.find_nearer([&] {
      HXL3_linked_bodies others{.constraints = linked_.constraints, .variables = linked_.variables};
      for (HXL3_g_node* body : linked_.bodies)
        if (!returned.contains(body)) others.bodies.push_back(body);
      const HXL3_kept_places reached(others);
      solver_.go_to_start_on_present_sides();
      reached.put_back();
      solver_.let_members_follow();
      solver_.read_sides();
      if (!can_hold_beside(held)) return false;
      solver_.options.held = held;
      const bool is_solved = solver_.descend();
      solver_.options.held.clear();
      return is_solved;
    });
  }
  // Constraints between held bodies don't change in a descent, so they have to be satisfied before.
  bool can_hold_beside(const body_set& held) const {
    const auto is_held = [&held](const HXL3_g_node* body) { return held.contains(body); };
    return held.empty() || !linked_.variables.empty() ||
           std::ranges::all_of(linked_.constraints, [&is_held](HXL3_d_node* d) {
             return !std::ranges::all_of(HXL3_free_bodies_at(*d), is_held) || d->is_satisfied();
           });
  }

  // Of more bodies, each one returns while all other bodies stay, such as a bolt that has spun in the search.
  void return_each() {
    if (solver_.are_many() || solver_.problem.start == HXL3_start::here || !linked_.variables.empty() ||
        std::ranges::any_of(linked_.bodies, &HXL3_g_node::can_bend))
      return;
    for (HXL3_g_node* body : linked_.bodies) {
      const HXL3_linked_bodies alone{{body}, solver_.constraints_on(*body)};
      if (body->move_record || HXL3_total_motion(alone.bodies, solver_.size) <= HXL3_linear_resolution())
        continue;
      HXL3_find_nearer(alone, solver_.size, [&] {
        HXL3_put(*body, {});
        return HXL3_place_body(*body, alone.constraints, true) == HXL3_placed::there;
      });
    }
  }

  bool move_least() {
    return solver_.descend([](auto& system, auto& normal) { return HXL3_move_least(system, normal); });
  }

  HXL3_joint_solver& solver_;
  const HXL3_linked_bodies& linked_;
};

// By translations alone, if there is such a solution.
HXL3_termination move_evenly(HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  std::vector<char> kept(system.unknown_count());
  std::ranges::transform(system.unknown_kinds(), kept.begin(), [](HXL3_unknown_kind kind) {
    return kind == HXL3_unknown_kind::rotation || kind == HXL3_unknown_kind::radius;
  });
  return HXL3_reach_goals(system, normal, kept) ? HXL3_termination::solved : HXL3_descend(system, normal);
}

}  // namespace

void HXL3_reduce_motion(HXL3_joint_solver& solver) { motion_reduction(solver).run(); }

void HXL3_share_motion(const HXL3_linked_bodies& linked) {
  const HXL3_joint_problem problem{.linked = linked, .start = HXL3_start::step};
  HXL3_joint_solver solver(problem);
  const double farthest = linked.greatest_motion(solver.size);
  HXL3_trial shared(linked);
  solver.go_to_start();
  for (const HXL3_g_node* body : linked.bodies)
    if (body->move_record) solver.options.held.insert(body);
  shared.keep(solver.descend(move_evenly) && linked.greatest_motion(solver.size) < farthest);
}
