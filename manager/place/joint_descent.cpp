/*
 * Moves several linked bodies together towards a common solution of their constraints. Each
 * descent states the constraints anew from the present alignments, iterates on one system, records
 * how far each constraint is off, and commits where it ended unless that is undefined. Places and
 * sides kept at construction allow a return to the start between descents.
 */
#include "place/joint_descent.h"

#include <algorithm>
#include <cmath>

#include "linked/linked_nodes.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/minimisation.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"
#include "place/turned_over.h"

bool HXL3_has_sides(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_SYMMETRIC)) return d.g_node_1()->geometry->has_direction();
  return d.is_dimension(HXL3_TANGENT) || (d.is_dimension(HXL3_DISTANCE) && !HXL3_is_about_points(d));
}

// Starting from here, the scale must also cover the longest value asked for: bodies of size 10
// with a longest value of 50 get a reach of 50.
HXL3_joint_descent::HXL3_joint_descent(const HXL3_linked_bodies& linked, from where)
    : linked_(linked),
      size_(linked.size()),
      is_from_here_(where == from::here),
      places_(linked),
      sides_(linked.constraints),
      reach_(is_from_here_ ? std::max(size_, linked.longest_asked()) : size_) {
  for (HXL3_g_node* body : linked.bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) held_members_.state_held_members(*set);
}

HXL3_iteration_end HXL3_joint_descent::briefly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  return HXL3_descend(system, normal, HXL3_briefly);
}
HXL3_iteration_end HXL3_joint_descent::hastily(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  return HXL3_descend(system, normal, HXL3_hastily);
}
HXL3_iteration_end HXL3_joint_descent::thoroughly(HXL3_equation_system& system,
                                                  HXL3_normal_equations& normal) {
  return HXL3_descend(system, normal);
}

bool HXL3_joint_descent::get_there() {
  // The thorough iteration goes on from where the first one ended, and is spent only when that is
  // close.
  return descend(true) || (is_nearly_there() && descend(true, thoroughly));
}

void HXL3_joint_descent::go_back() {  // with the sides that were chosen
  if (is_from_here_)
    places_.put_back();
  else
    places_.undo_step();
  for (HXL3_g_node* body : linked_.bodies)
    if (!is_from_here_ && body->move_record) body->apply_move_record();
  let_members_follow();
}

void HXL3_joint_descent::go_to_start() {
  sides_.restore();
  go_back();
}

void HXL3_joint_descent::read_sides() {
  for (HXL3_d_node* d : linked_.constraints) HXL3_read_sides(*d);
}

bool HXL3_joint_descent::descend(bool with_sides, const iteration& iterate) {
  HXL3_stated_constraints stated;
  for (HXL3_d_node* d : linked_.constraints) {
    if (d == left_out_) continue;
    const HXL3_alignment sense = HXL3_current_alignment(*d->g_node_1(), *d->g_node_2(), HXL3_PARALLEL);
    // Where the side is open, only directions are asked for, so that nothing ties the bodies to
    // one side yet.
    if (!HXL3_has_sides(*d) || (with_sides && !open_.contains(d)))
      stated.state(*d, sense, flat_.contains(d));
    else
      stated.state_directions(*d, sense, flat_.contains(d));
  }
  // No list of radii means those of all bodies, while an empty list means none.
  if (!linked_.radii)
    for (HXL3_g_node* body : linked_.bodies) stated.state_radii(*body);
  for (HXL3_r_node* r : linked_.radii.value_or(std::vector<HXL3_r_node*>()))
    if (std::ranges::count(linked_.bodies, HXL3_free_body_of(r->g_node())) > 0) stated.state_as_it_is(*r);
  for (HXL3_e_node* e : linked_.equations) stated.state_as_it_is(*e);
  HXL3_iteration_end end;
  {
    HXL3_equation_system system(reach_);
    // Held bodies get no unknown, so the others must adapt to them.
    for (HXL3_g_node* body : linked_.bodies)
      if (std::ranges::count(held_, body) == 0) system.add_unknown(*body);
    for (HXL3_variable_g_node* variable : linked_.numbers) system.add_unknown(*variable);
    HXL3_add_rows(system, stated.nodes());
    HXL3_add_rows(system, held_members_.nodes());
    HXL3_normal_equations normal(system);
    end = iterate(system, normal);
    if (end == HXL3_iteration_end::solved && !HXL3_keep_radii(system, normal))
      end = HXL3_iteration_end::stuck;
    errors_.clear();
    misfit_ = 0.0;
    // Residuals of 3 and -4 from one constraint add 25 to the misfit and leave 4 as its error.
    // Rows of held members count only for the misfit.
    for (const HXL3_equation_system::equation& equation : system.equations()) {
      misfit_ += equation.residual * equation.residual;
      HXL3_v_node& statement = equation.row->constraint();
      if (std::ranges::count(held_members_.nodes(), &statement) > 0) continue;
      double& error = errors_[stated.original(statement)];
      error = std::max(error, std::abs(equation.residual));
    }
    // A stuck descent still moves the bodies, so the next one can go on from there.
    if (end != HXL3_iteration_end::undefined) system.commit();
  }
  let_members_follow();
  if (!open_.empty()) return end == HXL3_iteration_end::solved;
  // Solved equations aren't enough, since the bodies may have turned over to reach the values.
  // Without sides, and with none open, the answer is false even if solved.
  return with_sides && end == HXL3_iteration_end::solved && linked_.hold() &&
         !HXL3_have_turned_over_for_value(linked_.constraints, may_loose_turn_);
}
