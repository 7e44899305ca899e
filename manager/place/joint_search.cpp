#include "place/joint_search.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <limits>

#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "foundation/undoable.h"
#include "linked/trial.h"
#include "place/basin_hopping.h"
#include "place/closed_form_starts.h"
#include "place/common_contact.h"
#include "place/constraint_sides.h"
#include "place/incremental_placement.h"
#include "place/joint_solver.h"
#include "place/motion_reduction.h"
#include "place/parallel_directions.h"
#include "place/place_body.h"
#include "place/shift_across.h"
#include "place/side_assignment.h"
#include "place/start_descents.h"

namespace {

using solver = HXL3_joint_solver;

// --- What is known of a problem ---

// A simultaneous search mostly solves so few bodies, wherever they were drawn.
constexpr std::size_t found_at_once = 3;

bool is_one_body(const solver& s) { return s.linked.bodies.size() == 1; }
bool are_not_few(const solver& s) { return s.linked.bodies.size() > HXL3_few_bodies; }
bool is_thorough(const solver& s) { return s.problem.effort == HXL3_effort::thorough; }
bool starts_at_step(const solver& s) { return s.problem.start == HXL3_start::step; }

// As drawn. Models that were drawn in place, with some wrong parts, have at most half of the constraints on a
// few bodies unsatisfied, and a quarter of those on many.
bool do_most_hold(const HXL3_linked_bodies& linked) {
  const HXL3_as_drawn view;
  const auto unsatisfied = std::ranges::count_if(linked.constraints, std::not_fn(&HXL3_d_node::is_satisfied));
  return (linked.bodies.size() > HXL3_few_bodies ? 4 : 2) * unsatisfied <= std::ssize(linked.constraints);
}

// --- The budget of restarts ---

// The time of a descent, in units of a constraint between points. On curves and surfaces, each step searches
// for the closest points, whose time grows with the square of the number of parameters.
std::size_t cost_of_descent(const HXL3_linked_bodies& linked) {
  constexpr int for_parameters = 50;
  std::size_t cost = 1;
  for (const HXL3_d_node* d : linked.constraints) {
    const int count = d->g_node_1()->geometry->n_parameters() + d->g_node_2()->geometry->n_parameters();
    cost += 1 + for_parameters * count * count;
  }
  return cost;
}

// The number after which further restarts hardly find a solution.
std::size_t useful_restarts(const solver& s) {
  constexpr std::size_t for_each_body = 10, some = 40, most = 100;
  if (s.linked.bodies.size() <= found_at_once) return do_most_hold(s.linked) ? some : most;
  // A search from the start of the step is followed by an incremental one, and needs fewer restarts.
  return starts_at_step(s) ? for_each_body : std::min(for_each_body * s.linked.bodies.size(), most);
}

std::size_t restarts_for(const solver& s) {
  // Of 1,000 tangled assemblies with a solution, 10 aren't solved within this cost.
  constexpr std::size_t least = 2, most_cost = 8000;
  if (!is_thorough(s)) return s.problem.restarts;
  return std::clamp(most_cost / cost_of_descent(s.linked), least, useful_restarts(s));
}

// Whether rounding errors are smaller than the resolution. If a body is too far away for that, or its
// position is NaN, hardly any search ends at a solution: a circle at 1e15 beside a free-form surface took
// minutes.
bool is_precise(const solver& s) {
  return std::numeric_limits<double>::epsilon() * s.linked.size() < HXL3_linear_resolution();
}

// --- The strategies ---

enum class outcome {
  unsolved,    // the first value, so the next strategy is tried
  solved,      // and there may be nearer solutions
  nearest,     // solved, and no nearer solution is looked for
  infeasible,  // proven
};
outcome solved_if(bool is_solved) { return is_solved ? outcome::solved : outcome::unsolved; }

outcome descend(solver& s) { return solved_if(HXL3_descend_from_start(s)); }

outcome prove_contradiction(solver& s) {
  return s.problem.is_infeasible() ? outcome::infeasible : outcome::unsolved;
}

outcome solve_in_closed_form(solver& s) {
  HXL3_g_node& body = *s.linked.bodies.front();
  HXL3_trial solution(s.linked);
  s.go_to_start();
  if (!solution.keep(HXL3_solve_from_several_starts(body, s.linked.constraints))) return outcome::unsolved;
  HXL3_flip_back(body, s.linked.constraints);
  // A descent follows the sides as drawn farther than closed forms do.
  if (!s.start_sides.find_changed().empty())
    s.find_nearer([&s] { return HXL3_descend_from_start(s); }, HXL3_clearly_less);
  return outcome::nearest;
}

outcome solve_directions_first(solver& s) {
  s.go_to_start();
  switch (HXL3_solve_parallel_directions(s.linked, s.problem.may_flip_planes)) {
    case HXL3_directions_end::infeasible: return outcome::infeasible;
    case HXL3_directions_end::unknown: return outcome::unsolved;
    case HXL3_directions_end::solved: break;
  }
  s.let_members_follow();
  s.read_sides();
  // Here, boxes are parallel to each other. A descent may find a nearer solution, in which they are oblique.
  if (s.linked.axes_of_faces() && s.linked.hold()) return outcome::nearest;
  if (HXL3_shift_parallel_bodies(s.linked)) return outcome::nearest;
  return solved_if(s.descend());
}

outcome hop_basins(solver& s) { return solved_if(HXL3_hop_basins(s, restarts_for(s))); }

// --- Their order, and when each applies ---

bool has_proof(const solver& s) { return bool(s.problem.is_infeasible); }
bool is_one_body_in_thorough_search(const solver& s) { return is_one_body(s) && is_thorough(s); }
bool is_worth_restarts(const solver& s) {
  const bool is_left_to_incremental_search =
      is_thorough(s) && starts_at_step(s) && HXL3_were_mostly_drawn_off(s.linked);
  return s.problem.effort != HXL3_effort::descent && !is_left_to_incremental_search && is_precise(s);
}

// All bodies at once.
constexpr HXL3_strategy<solver, outcome> simultaneous[] = {
    // Only saves the time of a search in vain: chain_too_short in bench/contradiction_bench.cpp.
    {"contradiction", has_proof, prove_contradiction},
    {"closed form", is_one_body_in_thorough_search, solve_in_closed_form},
    {"parallel directions", HXL3_always, solve_directions_first},
    {"descent", HXL3_always, descend},
    {"basin hopping", is_worth_restarts, hop_basins},
};

// One part of the problem after the other.
constexpr HXL3_strategy<solver, outcome> incremental[] = {
    {"consistent part", are_not_few, [](solver& s) { return solved_if(HXL3_complete_consistent_part(s)); }},
    {"side assignment", are_not_few, [](solver& s) { return solved_if(HXL3_assign_sides(s)); }},
    {"incremental placement", is_precise, [](solver& s) { return solved_if(HXL3_place_incrementally(s)); }},
};

outcome run(const auto& strategies, solver& s) {
  const outcome found =
      HXL3_run_strategies(strategies, s, [](outcome end) { return end != outcome::infeasible; });
  if (found == outcome::unsolved) HXL3_note_strategy("all strategies tried", false);
  return found;
}

}  // namespace

bool HXL3_were_mostly_drawn_off(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() > found_at_once && linked.variables.empty() &&
         HXL3_have_sides(linked.constraints) && !do_most_hold(linked);
}

bool HXL3_search_joint_place(const HXL3_joint_problem& problem) {
  HXL3_trial search(problem.linked);
  solver s(problem);
  const outcome found = problem.is_incremental ? run(incremental, s) : run(simultaneous, s);
  const bool is_solved = found == outcome::solved || found == outcome::nearest;
  if (is_solved && !problem.is_any_enough) {
    if (found == outcome::solved) HXL3_reduce_motion(s);
    HXL3_refine_common_contacts(problem.linked.bodies, problem.linked.constraints);
  }
  search.keep(is_solved || problem.is_incremental);
  return is_solved;
}
