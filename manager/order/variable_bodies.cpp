#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/quantities/variable_g_node.h"
#include "order/plan_builder.h"
#include "place/joint_search.h"
#include "place/place_group.h"

namespace {

// If all constraints were satisfied before, the bodies first move rigidly with one neighbour: with the one
// that leaves most constraints satisfied. From their old places, lengths that have to be equal can all
// converge to zero.
bool solve_beside_neighbour(const HXL3_linked_bodies& component, const HXL3_construction_plan& plan,
                            double size) {
  if (!std::ranges::all_of(component.constraints, &HXL3_d_node::was_satisfied)) return false;
  std::vector<HXL3_g_node*> neighbours;
  for (const HXL3_d_node* d : component.constraints)
    for (HXL3_g_node* end : d->ends()) {
      HXL3_g_node* const body = HXL3_free_body_of(*end);
      if (body && plan.contains(*body) && body->geometry->has_changed() && neighbours.size() < HXL3_few &&
          std::ranges::count(neighbours, body) == 0)
        neighbours.push_back(body);
    }
  const auto count_unsatisfied = [&] {
    return std::ranges::count_if(component.constraints, std::not_fn(&HXL3_d_node::is_satisfied));
  };
  HXL3_trial trial(component);
  std::pair fewest(count_unsatisfied(), 0.0);  // if several are equal, the neighbour that has moved farthest
  const HXL3_g_node* best = nullptr;
  for (HXL3_g_node* neighbour : neighbours) {
    const HXL3_transform_3d motion = neighbour->geometry->current_transform();
    HXL3_move_rigidly(component.bodies, motion);
    const std::pair unsatisfied(count_unsatisfied(), -HXL3_way_by(motion, *neighbour, size));
    if (unsatisfied < fewest) fewest = unsatisfied, best = neighbour;
    trial.before.put_back();
  }
  if (!best) return false;
  HXL3_move_rigidly(component.bodies, best->geometry->current_transform());
  return trial.keep(
      component.hold() ||
      HXL3_search_joint_place({.linked = component, .effort = HXL3_effort::descent, .is_any_enough = true}));
}

}  // namespace

bool HXL3_place_bodies_with_variables(HXL3_construction_plan& plan, const HXL3_node_lists& lists) {
  const double size = HXL3_characteristic_length(lists.bounding_box);
  const auto is_known = [&plan](HXL3_basic_g_node& node) {
    const HXL3_g_node* body = node.as_any_g_node();
    return body ? plan.contains(*body) : node.as_variable_g_node()->is_determined;
  };
  for (const HXL3_linked_nodes& nodes : HXL3_find_connected_components(lists, is_known)) {
    const HXL3_linked_bodies component = nodes.as_bodies();
    if (component.variables.empty()) continue;
    plan.is_mobility_local = false;
    if (std::ranges::any_of(component.bodies, HXL3_has_fixed_member) ||
        (!solve_beside_neighbour(component, plan, size) &&
         HXL3_place_group(component, size) != HXL3_placed::there))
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
