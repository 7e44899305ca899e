/*
 * Turns the constraints of a joint problem into rows of one equation system, lets a given
 * iteration change the unknowns, and then judges the result on the bodies themselves. A descent
 * reads the options and the present alignments afresh, and leaves its residuals behind for the
 * queries, which therefore speak of the last descent only. Between attempts, the bodies can be put
 * back to their start, with or without the sides they had there.
 */
#include "place/joint_solver.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "linked/linked_nodes.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/row_assembly.h"
#include "place/constraint_sides.h"
#include "place/restore_radii.h"
#include "place/turned_over.h"

// Sides and places are recorded here, so construct it before anything moves. The reference random
// may be bound to own_random_, which is declared later: no initializer may draw from it. With a
// size of 10 and a longest asked length of 200, reach_ is 200 for a start from here, else 10.
HXL3_joint_solver::HXL3_joint_solver(const HXL3_joint_problem& of)
    : problem(of),
      linked(of.linked),
      size(linked.size()),
      start_sides(linked.constraints),
      random(of.random ? *of.random : own_random_),
      start_places_(linked),
      reach_(of.start == HXL3_start::here ? std::max(size, linked.longest_asked()) : size) {
  for (HXL3_g_node* body : linked.bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) held_members_.state_held_members(*set);
}

bool HXL3_joint_solver::descend(const HXL3_descent_options& how) {
  return descend([&how](HXL3_subdiagram& system, HXL3_normal_equations& normal) {
    return HXL3_descend(system, normal, how);
  });
}

bool HXL3_joint_solver::descend(const method& iterate) {
  // Declared outside the block, since the rows of the system refer to its nodes.
  HXL3_stated_constraints stated;
  state_constraints(stated);
  HXL3_termination end;
  {
    HXL3_subdiagram system(reach_);
    for (HXL3_g_node* body : linked.bodies)
      if (!options.held.contains(body)) system.add_unknown(*body);
    for (HXL3_variable_g_node* variable : linked.variables) system.add_unknown(*variable);
    HXL3_build_rows(system, stated.nodes());
    HXL3_build_rows(system, held_members_.nodes());
    HXL3_normal_equations normal(system);
    end = iterate(system, normal);
    // Has to come before the residuals are noted and the places committed, so that both include
    // the restored radii.
    if (end == HXL3_termination::solved && !HXL3_restore_radii(system, normal)) end = HXL3_termination::stuck;
    note_residuals(system, stated);
    // A descent that got stuck is committed too: the bodies stay where it ended, and a caller who
    // doesn't want that has to put them back.
    if (end != HXL3_termination::undefined) system.commit();
  }
  let_members_follow();
  if (end != HXL3_termination::solved) return false;
  return !options.open_sides.empty() ||
         (linked.hold() && !HXL3_have_turned_over_for_value(linked.constraints));
}

void HXL3_joint_solver::state_constraints(HXL3_stated_constraints& stated) const {
  for (HXL3_d_node* d : linked.constraints) {
    if (d == options.left_out) continue;
    const HXL3_alignment sense = HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL);
    if (options.open_sides.contains(d))
      stated.make_implied_directions(*d, sense, options.parallel.contains(d));
    else
      stated.state(*d, sense, options.parallel.contains(d));
  }
  // Without a list, the radii of all bodies are stated. An empty list is different: then none are.
  if (!linked.radii)
    for (HXL3_g_node* body : linked.bodies) stated.state_radii(*body);
  for (HXL3_r_node* r : linked.radii.value_or(std::vector<HXL3_r_node*>()))
    if (std::ranges::count(linked.bodies, HXL3_free_body_of(r->g_node())) > 0) stated.state_as_it_is(*r);
  for (HXL3_e_node* e : linked.equations) stated.state_as_it_is(*e);
}

void HXL3_joint_solver::note_residuals(const HXL3_subdiagram& system, const HXL3_stated_constraints& stated) {
  residuals_.clear();
  squared_residuals_ = 0.0;
  for (const HXL3_subdiagram::equation& equation : system.equations()) {
    squared_residuals_ += equation.residual * equation.residual;
    HXL3_v_node& statement = equation.row->constraint();
    // Equations of held members count in the sum of squares, but belong to no constraint of the
    // problem.
    if (std::ranges::count(held_members_.nodes(), &statement) > 0) continue;
    double& residual = residuals_[stated.original(statement)];
    // A constraint may have several equations, and the worst counts: 0.2 and -0.5 give 0.5.
    residual = std::max(residual, std::abs(equation.residual));
  }
}

double HXL3_joint_solver::residual_of(const HXL3_d_node* d) const {
  const auto found = residuals_.find(d);
  // Also 0 for a constraint that was left out, so 0 doesn't prove that it is satisfied.
  return found == residuals_.end() ? 0.0 : found->second;
}

double HXL3_joint_solver::greatest_residual() const {
  double greatest = 0.0;
  for (const auto& [v, residual] : residuals_) greatest = std::max(greatest, residual);
  return greatest;
}

void HXL3_joint_solver::go_to_start() {
  start_sides.restore();
  go_to_start_on_present_sides();
}

void HXL3_joint_solver::go_to_start_on_present_sides() {
  if (problem.start == HXL3_start::here) {
    start_places_.put_back();
  } else {
    start_places_.undo_step();
    for (HXL3_g_node* body : linked.bodies)
      if (body->move_record) body->apply_move_record();
  }
  let_members_follow();
}

void HXL3_joint_solver::read_sides() {
  for (HXL3_d_node* d : linked.constraints) HXL3_read_sides(*d);
}

std::vector<HXL3_d_node*> HXL3_joint_solver::constraints_with_sides() const {
  std::vector<HXL3_d_node*> found;
  std::ranges::copy_if(linked.constraints, std::back_inserter(found),
                       [](const HXL3_d_node* d) { return HXL3_has_sides(*d); });
  return found;
}

std::vector<HXL3_d_node*> HXL3_joint_solver::constraints_on(const HXL3_g_node& body) const {
  std::vector<HXL3_d_node*> found;
  std::ranges::copy_if(linked.constraints, std::back_inserter(found), [&body](HXL3_d_node* d) {
    return std::ranges::count(HXL3_free_bodies_at(*d), &body) > 0;
  });
  return found;
}
