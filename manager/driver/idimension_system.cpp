/*
 * Sets up a system and takes it down. The constructor makes the system current by writing its
 * graph, timers and statistics into the globals, and the destructor clears these again once the
 * nodes are gone. The driver parts hold references into the system, so they share one graph, plan
 * and present step.
 */
#include "driver/idimension_system.h"

#include "driver/dimension_system.h"
#include "foundation/node_walk.h"
#include "judge/contradictions.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"

// --- Life ---

HXL3_idimension_system::HXL3_idimension_system(double linear_resolution, double model_size)
    : plan(std::make_unique<HXL3_construction_plan>()),
      contradictions(std::make_unique<HXL3_contradictions>(node_lists)) {
  node_lists.preproc = &preproc;
  HXL3_globals& globals = HXL3_current_globals();
  globals.driver = this;
  globals.graph = &node_lists;
  globals.timer_registry = &timer_registry_;
  globals.statistics = &statistics;
  globals.set_resolution(linear_resolution, model_size);
  globals.reset_numeric_length_tolerance();
}

HXL3_idimension_system::~HXL3_idimension_system() {
  // This moves resolved geometry back to unknown_g_nodes, so below only that list of geometry
  // needs to be emptied.
  evaluation.reset();
  node_lists.geometry_answers.clear();
  node_lists.dimension_answers.clear();
  // Sets first: their members then stand alone.
  for (HXL3_set_g_node& set : HXL3_removable(HXL3_sets_of(node_lists.unknown_g_nodes))) set.destroy();
  node_lists.unknown_g_nodes.destroy_nodes();
  node_lists.d_nodes.destroy_nodes();
  node_lists.r_nodes.destroy_nodes();
  node_lists.e_nodes.destroy_nodes();

  HXL3_globals& globals = HXL3_current_globals();
  globals.driver = nullptr;
  globals.graph = nullptr;
  globals.timer_registry = nullptr;
  globals.statistics = nullptr;
}

void HXL3_idimension_system::output_statistics() const {
  if (!report_statistics) return;
  // A copy, or each call would add the plan's counts once more.
  HXL3_resolution_statistics all = statistics;
  plan->add_to(all);
  constexpr int parts = 0;  // see HXL3_profiler
  report_statistics(all.alone, all.held_by_set, parts, all.in_groups, all.groups, all.largest_group);
}

// Binds what the plan and contradictions point to, so the class must declare both before its
// parts: members are built in that order.
HXL3_driver_part::HXL3_driver_part(HXL3_idimension_system& system)
    : system_(system),
      node_lists_(system.node_lists),
      plan_(*system.plan),
      contradictions_(*system.contradictions),
      present_step_(system.present_step) {}
