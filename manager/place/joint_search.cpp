#include "place/joint_search.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <span>

#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "foundation/thresholds.h"
#include "foundation/undoable.h"
#include "linked/trial.h"
#include "place/basin_hopping.h"
#include "place/closed_form_starts.h"
#include "place/common_contact.h"
#include "place/constraint_sides.h"
#include "place/incremental_placement.h"
#include "place/joint_solver.h"
#include "place/local_subdiagram.h"
#include "place/motion_reduction.h"
#include "place/parallel_directions.h"
#include "place/place_body.h"
#include "place/shift_across.h"
#include "place/side_assignment.h"
#include "place/start_descents.h"

namespace {

using problem = HXL3_joint_problem;

// --- What is known of a problem ---

// So few bodies mostly find a solution all at once, wherever they were drawn.
constexpr std::size_t found_at_once = 3;

bool always(const problem&) { return true; }
bool is_one_body(const problem& p) { return p.linked.bodies.size() == 1; }
bool are_many(const problem& p) { return p.linked.bodies.size() > HXL3_few_bodies; }
bool is_thorough(const problem& p) { return p.effort == HXL3_effort::thorough; }
bool starts_at_step(const problem& p) { return p.start == HXL3_start::step; }

// As drawn. Of the constraints on a few bodies more than half are seldom wrong, and on many bodies more than
// a quarter.
bool do_most_hold(const HXL3_linked_bodies& linked) {
  const HXL3_as_drawn view;
  const auto unmet = std::ranges::count_if(linked.constraints, std::not_fn(&HXL3_d_node::is_satisfied));
  return (linked.bodies.size() > HXL3_few_bodies ? 4 : 2) * unmet <= std::ssize(linked.constraints);
}

// --- The budget of restarts ---

// What a descent costs, against that of two points. On curves and surfaces, each step searches for the
// nearest places.
std::size_t cost_of_descent(const HXL3_linked_bodies& linked) {
  constexpr int for_parameters = 50;
  std::size_t cost = 1;
  for (const HXL3_d_node* d : linked.constraints) {
    const int count = d->g_node_1()->geometry->n_parameters() + d->g_node_2()->geometry->n_parameters();
    cost += 1 + for_parameters * count * count;
  }
  return cost;
}

// More restarts hardly find more solutions.
std::size_t useful_restarts(const problem& p) {
  constexpr std::size_t for_each_body = 10, some = 40, most = 100;
  if (p.linked.bodies.size() <= found_at_once) return do_most_hold(p.linked) ? some : most;
  // Where all but one constraint hold, most problems have a solution. From the start of the step, they are
  // searched for incrementally later.
  return starts_at_step(p) ? for_each_body : std::min(for_each_body * p.linked.bodies.size(), most);
}

std::size_t restarts_for(const problem& p) {
  constexpr std::size_t least = 2, most_cost = 8000;  // of 1,000 tangled assemblies, that misses 10 solutions
  if (!is_thorough(p)) return p.restarts;
  return std::clamp(most_cost / cost_of_descent(p.linked), least, useful_restarts(p));
}

// --- The strategies ---

enum class outcome {
  unsolved,    // the next strategy is tried
  solved,      // and there may be nearer solutions
  nearest,     // solved, and no nearer solution is looked for
  infeasible,  // proven, or so likely that no other strategy is worth its time
};
outcome solved_if(bool is_solved) { return is_solved ? outcome::solved : outcome::unsolved; }

outcome shift_across(HXL3_joint_solver& solver) {
  return HXL3_shift_across(solver.linked) ? outcome::nearest : outcome::unsolved;
}

// As in an outward order. A body without freedom may have several solutions, of which this needn't be the
// nearest. A body that turns about a fixed member can't come.
outcome place_beside_other(HXL3_joint_solver& solver) {
  HXL3_g_node& body = *solver.linked.bodies.back();
  if (HXL3_has_fixed_member(&body)) return outcome::unsolved;
  HXL3_trial beside(solver.linked);
  const bool is_solved = HXL3_place_body(body, solver.linked.constraints, true) == HXL3_placed::there &&
                         HXL3_freedoms_left(body, solver.linked.constraints, solver.size) > 0;
  return beside.keep(is_solved) ? outcome::nearest : outcome::unsolved;
}

outcome descend(HXL3_joint_solver& solver) { return solved_if(HXL3_descend_from_start(solver)); }

outcome descend_only(HXL3_joint_solver& solver) {
  return HXL3_descend_from_start(solver) ? outcome::solved : outcome::infeasible;
}

outcome prove_contradiction(HXL3_joint_solver& solver) {
  return solver.problem.is_infeasible() ? outcome::infeasible : outcome::unsolved;
}

outcome prove_wrong_length(HXL3_joint_solver& solver) {
  return solver.problem.is_one_length_wrong() ? outcome::infeasible : outcome::unsolved;
}

outcome solve_in_closed_form(HXL3_joint_solver& solver) {
  HXL3_g_node& body = *solver.linked.bodies.front();
  HXL3_trial solution(solver.linked);
  solver.go_to_start();
  if (!solution.keep(HXL3_solve_from_several_starts(body, solver.linked.constraints)))
    return outcome::unsolved;
  HXL3_flip_back(body, solver.linked.constraints);
  // A descent follows the sides as drawn farther than closed forms do.
  if (!solver.start_sides.find_changed().empty())
    solver.find_nearer([&solver] { return HXL3_descend_from_start(solver); }, HXL3_clearly_less);
  return outcome::nearest;
}

outcome solve_directions_first(HXL3_joint_solver& solver) {
  solver.go_to_start();
  switch (HXL3_solve_parallel_directions(solver.linked, solver.problem.may_flip_planes)) {
    case HXL3_directions_end::infeasible: return outcome::infeasible;
    case HXL3_directions_end::unknown: return outcome::unsolved;
    case HXL3_directions_end::solved: break;
  }
  solver.let_members_follow();
  solver.read_sides();
  return solved_if(solver.descend());
}

outcome hop_basins(HXL3_joint_solver& solver) {
  return solved_if(HXL3_hop_basins(solver, restarts_for(solver.problem)));
}

// --- Their order, and when each applies ---

struct strategy {
  const char* name;
  bool (*applies)(const problem&);
  outcome (*run)(HXL3_joint_solver&);
};

bool is_thorough_from_step(const problem& p) {
  return is_thorough(p) && starts_at_step(p) && p.linked.variables.empty();
}
bool are_two_bodies(const problem& p) {
  const auto joins_both = [](HXL3_d_node* d) { return HXL3_free_bodies_at(*d).size() == 2; };
  return is_thorough_from_step(p) && p.linked.bodies.size() == 2 &&
         std::ranges::all_of(p.linked.constraints, joins_both);
}
// What keeps many bodies from a solution near by is sooner found among a few constraints.
bool do_most_of_many_hold(const problem& p) {
  return starts_at_step(p) && are_many(p) && HXL3_have_sides(p.linked.constraints) && do_most_hold(p.linked);
}
bool has_proof(const problem& p) { return bool(p.is_infeasible); }
bool is_one_body_in_thorough_search(const problem& p) { return is_one_body(p) && is_thorough(p); }
bool may_one_length_be_wrong(const problem& p) {
  return p.is_one_length_wrong && p.linked.bodies.size() > HXL3_few && do_most_hold(p.linked);
}
bool is_worth_restarts(const problem& p) {
  const bool is_left_to_incremental_search =
      is_thorough(p) && starts_at_step(p) && HXL3_were_mostly_drawn_off(p.linked);
  return p.effort != HXL3_effort::descent && !is_left_to_incremental_search;
}

// All bodies at once.
constexpr strategy simultaneous[] = {
    {"shifts across planes", is_thorough_from_step, shift_across},
    {"two bodies", are_two_bodies, place_beside_other},
    {"descent only", do_most_of_many_hold, descend_only},
    {"contradiction", has_proof, prove_contradiction},
    {"closed form", is_one_body_in_thorough_search, solve_in_closed_form},
    {"parallel directions", always, solve_directions_first},
    {"descent", always, descend},
    {"wrong length", may_one_length_be_wrong, prove_wrong_length},
    {"basin hopping", is_worth_restarts, hop_basins},
};

// One part of the problem after the other.
constexpr strategy incremental[] = {
    {"consistent part", are_many,
     [](auto& solver) { return solved_if(HXL3_complete_consistent_part(solver)); }},
    {"side assignment", are_many, [](auto& solver) { return solved_if(HXL3_assign_sides(solver)); }},
    {"incremental placement", always,
     [](auto& solver) { return solved_if(HXL3_place_incrementally(solver)); }},
};

outcome run(std::span<const strategy> strategies, HXL3_joint_solver& solver) {
  for (const strategy& each : strategies) {
    if (!each.applies(solver.problem)) continue;
    const outcome found = each.run(solver);
    if (found == outcome::unsolved) continue;
    HXL3_note_strategy(each.name, found != outcome::infeasible);
    return found;
  }
  HXL3_note_strategy("all strategies tried", false);
  return outcome::unsolved;
}

}  // namespace

bool HXL3_were_mostly_drawn_off(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() > found_at_once && linked.variables.empty() &&
         HXL3_have_sides(linked.constraints) && !do_most_hold(linked);
}

bool HXL3_search_joint_place(const HXL3_joint_problem& problem) {
  HXL3_trial search(problem.linked);
  HXL3_joint_solver solver(problem);
  const outcome found = problem.is_incremental ? run(incremental, solver) : run(simultaneous, solver);
  const bool is_solved = found == outcome::solved || found == outcome::nearest;
  if (is_solved && !problem.is_any_enough) {
    if (found == outcome::solved) HXL3_reduce_motion(solver);
    HXL3_refine_common_contacts(problem.linked.bodies, problem.linked.constraints);
  }
  search.keep(is_solved || problem.is_incremental);
  return is_solved;
}

void HXL3_note_strategy(const char* name, bool is_solved) {
  if (HXL3_resolution_statistics* statistics = HXL3_current_globals().statistics; statistics && is_solved)
    ++statistics->solved_by[name];
}
