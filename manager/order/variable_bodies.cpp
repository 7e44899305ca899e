/*
 * Places bodies that are linked to undetermined variables together with these variables, one
 * connected component at a time. What the plan already contains counts as known, as do determined
 * variables. Each solved component with bodies becomes one coupled step of the plan, which also
 * holds its constraints, variables and equations. Components without variables are left out.
 */
#include <algorithm>

#include "linked/linked_nodes.h"
#include "nodes/quantities/variable_g_node.h"
#include "order/plan_builder.h"
#include "place/place_group.h"

bool HXL3_place_bodies_with_variables(HXL3_plan_builder& builder, const HXL3_node_lists& lists) {
  HXL3_construction_plan& plan = builder.plan;
  const auto is_known = [&plan](HXL3_basic_g_node& node) {
    const HXL3_g_node* body = node.as_any_g_node();
    return body ? plan.contains(*body) : node.as_variable_g_node()->is_determined;
  };
  for (const HXL3_linked_nodes& nodes : HXL3_find_connected_components(lists, is_known)) {
    const HXL3_linked_bodies component = nodes.as_bodies();
    if (component.variables.empty()) continue;
    plan.is_mobility_local = false;
    // The group is placed jointly only if solving beside a neighbour fails. On a false result,
    // components solved earlier stay in the plan.
    if (std::ranges::any_of(component.bodies, HXL3_has_fixed_member) ||
        (!builder.solver.solve_beside_neighbour(component) &&
         HXL3_place_group(component, builder.solver.size) != HXL3_placed::there))
      return false;
    for (HXL3_variable_g_node* variable : component.variables)
      variable->solve_state = HXL3_solve_state::placed;
    if (component.bodies.empty()) continue;
    plan.begin_step(HXL3_step_kind::coupled, plan.step_count());
    for (HXL3_g_node* body : component.bodies) plan.add(*body);
    for (HXL3_d_node* d : component.constraints) plan.add(*d);
    plan.add({component.variables, component.equations});
    plan.mark_placed(component.bodies);
  }
  return true;
}
