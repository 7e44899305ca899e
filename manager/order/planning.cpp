/*
 * Builds a construction plan and places its bodies along the way, either from an empty plan or by
 * appending steps to an existing one. A builder joins the plan to a graph of the bodies and marks
 * which of these are placed. Determined bodies are placed first, then underdetermined ones, and
 * bodies with variables last. Success needs a place for every body and redundant constraints that
 * hold.
 */
#include "order/planning.h"

#include <algorithm>
#include <utility>

#include "foundation/timer.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/plan_builder.h"

HXL3_plan_builder::HXL3_plan_builder(HXL3_construction_plan& grown, HXL3_body_graph of_bodies)
    : plan(grown),
      graph(std::move(of_bodies)),
      solver(grown),
      is_placed(graph.bodies.size()),
      first_body_(grown.body_count()) {}

// `bodies` holds indexes into the graph. A body is marked as placed after its own edges are read
// and before those of the next one, and edges that aren't known are left out.
HXL3_construction_step HXL3_plan_builder::add_step(std::span<const int> bodies, HXL3_step_kind kind,
                                                   int block) {
  plan.begin_step(kind, block);
  for (const int body : bodies) {
    plan.add(*graph.bodies[body]);
    for (const HXL3_body_graph::edge& each : graph.edges_at(body))
      if (is_known(each)) plan.add(*each.constraint);
    is_placed[body] = true;
  }
  return plan.step(plan.step_count() - 1);
}

void HXL3_plan_builder::remove_steps_from(int first) {
  while (plan.step_count() > first) {
    // The tag must be the body's index in the graph. Marks are cleared first because the list of
    // bodies belongs to the step about to go. With 5 steps and `first` 3, step 4 goes, then step
    // 3.
    for (const HXL3_g_node* body : plan.step(plan.step_count() - 1).bodies) is_placed[body->tag] = false;
    plan.remove_last_step();
  }
}

namespace {

// Whether the steps from the first one on restrict no earlier body outside their blocks.
bool is_mobility_local(const HXL3_construction_plan& plan, int first) {
  const auto may_take_freedoms = [](HXL3_g_node* body) {
    return HXL3_may_have_any_radius(*body) || HXL3_has_fixed_member(body);
  };
  // Only an earlier step that was left underdetermined counts, since a determined one has no
  // freedom to lose.
  const auto joins_earlier = [&](HXL3_d_node* d) {
    return std::ranges::any_of(HXL3_free_bodies_at(*d), [&](const HXL3_g_node* body) {
      const int at = plan.step_of(*body);
      return at != plan.none && at < first && !plan.step(at).is_determined();
    });
  };
  for (int i = first; i < plan.step_count(); ++i) {
    const HXL3_construction_step step = plan.step(i);
    if (!step.is_determined() && std::ranges::any_of(step.bodies, may_take_freedoms)) return false;
    // With `first` 0 no step is earlier, so the search through the constraints is skipped.
    if (first > 0 && std::ranges::any_of(step.constraints, joins_earlier)) return false;
  }
  return true;
}

}  // namespace

bool HXL3_place_by_new_plan(HXL3_construction_plan& plan, const HXL3_node_lists& lists) {
  const HXL3_timer timer("HXL3_place_by_new_plan");
  plan.clear();
  const bool has_variables = lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable));
  std::vector<HXL3_e_node*> equations;
  for (HXL3_e_node& e : lists.e_nodes) equations.push_back(&e);
  // Variables are settled before any step is added, so a failure here leaves the plan empty.
  if (has_variables && !HXL3_propagate_equations(equations)) return false;

  HXL3_plan_builder builder(plan, HXL3_body_graph(lists));
  HXL3_place_determined_bodies(builder);
  HXL3_place_underdetermined_bodies_and_images(builder);
  plan.is_mobility_local = !builder.other_graph && is_mobility_local(plan, 0);
  plan.unsolved = nullptr;
  plan.is_complete = (!has_variables || HXL3_place_bodies_with_variables(builder, lists)) &&
                     builder.are_all_placed() && builder.do_redundant_hold();
  if (plan.is_complete) return true;
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (const HXL3_g_node* body = HXL3_free_body_of(node); body && !plan.contains(*body)) node.start_step();
  return false;
}

bool HXL3_extend_plan(HXL3_construction_plan& plan, const HXL3_model_part& part) {
  if (plan.has_many_lost_steps()) return false;
  // Must be read before the builder adds steps: if the plan has 7, the new ones start at index 7.
  const int first = plan.step_count();
  HXL3_plan_builder builder(plan, HXL3_body_graph(part));
  HXL3_place_determined_bodies(builder);
  HXL3_place_underdetermined_bodies(builder);
  // Only the new steps are tested, and a plan that wasn't local stays that way.
  plan.is_mobility_local = plan.is_mobility_local && is_mobility_local(plan, first);
  plan.end_invalid();
  return builder.are_all_placed() && builder.do_redundant_hold();
}
