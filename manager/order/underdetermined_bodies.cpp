#include <algorithm>
#include <utility>
#include <vector>

#include "decompose/place_by_super_sets.h"
#include "decompose/super_sets.h"
#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "order/plan_builder.h"
#include "order/plan_execution.h"
#include "order/underdetermined_order.h"
#include "place/place_group.h"
#include "place/shift_across.h"
#include "place/shift_onto_planes.h"
#include "values/rigid_motion.h"

namespace {

// --- The strategies for a component of which much is coupled, in their order ---

struct large_component {
  const HXL3_linked_bodies& linked;
  const std::vector<HXL3_super_set> super_sets;
  // Hundreds of bodies may have a solution close to where they were drawn, unless a change has just shown
  // that they have none.
  const bool may_fit_as_drawn;
};

// Each one takes a tenth of the time of the later ones for the structure that is named here.
constexpr HXL3_strategy<large_component, bool> strategies[] = {
    // Strips of triangles that form a larger triangle, and were drawn far off.
    {"component: super sets one by one", HXL3_always,
     [](large_component& c) { return HXL3_place_one_by_one_in_super_sets(c.linked, c.super_sets); }},
    // A net of a thousand points, drawn off by a tenth of its bars.
    {"component: all bodies", [](const large_component& c) { return c.may_fit_as_drawn; },
     [](large_component& c) { return HXL3_place_many(c.linked); }},
    // Two rigid heaps of a hundred points, joined by six bars.
    {"component: super sets", HXL3_always,
     [](large_component& c) { return HXL3_place_by_super_sets(c.linked, c.super_sets); }},
};

class component_solver {
 public:
  component_solver(HXL3_plan_builder& builder, const std::vector<HXL3_planned_step>& planned)
      : builder_(builder), plan_(builder.plan), steps_(add(planned)) {
    for (const HXL3_planned_step& each : planned) largest_step_ = std::max(largest_step_, each.bodies.size());
  }

  void run() {
    if (!solve()) return builder_.remove_steps_from(steps_.number);
    return_rigidly();
    plan_.mark_placed(steps_.bodies);
  }

 private:
  HXL3_construction_step add(const std::vector<HXL3_planned_step>& planned) {
    const int first = plan_.step_count();
    for (int last_block = -1, first_of_block = -1; const HXL3_planned_step& each : planned) {
      if (std::exchange(last_block, each.block) != each.block) first_of_block = plan_.step_count();
      builder_.add_step(each.bodies, each.kind, first_of_block);
    }
    return plan_.steps(first, plan_.step_count());
  }

  // If much of the component is coupled, it is first solved as a whole. Then most steps are satisfied
  // already.
  bool solve() {
    if (has_large_step() && !solve_large_step() && is_mostly_coupled()) return false;
    return solve_step_by_step() && !may_mirror_otherwise();
  }

  // Around a smaller core, bodies are placed one by one.
  bool has_large_step() const {
    constexpr std::size_t least_share = 10;  // a tenth of the steps: the core of a wide roof is smaller
    return largest_step_ > HXL3_few &&
           least_share * largest_step_ > static_cast<std::size_t>(steps_.end - steps_.number);
  }
  // Hundreds of coupled bodies without a simultaneous solution have none step by step either.
  bool is_mostly_coupled() const {
    return steps_.bodies.size() > HXL3_many && largest_step_ + HXL3_few >= steps_.bodies.size();
  }

  bool solve_large_step() const {
    const HXL3_linked_bodies linked = linked_in_model_order();
    if (linked.hold()) return true;
    std::vector<int> numbers;
    for (const HXL3_g_node* body : linked.bodies) numbers.push_back(body->tag);
    large_component component{
        linked, HXL3_find_super_sets(builder_.graph, numbers, builder_.solver.size),
        steps_.bodies.size() > HXL3_many && std::ranges::count(steps_.bodies, plan_.unsolved) == 0};
    return HXL3_run_strategies(strategies, component);
  }
  // Thousands of bodies are read faster in this order, since they mostly lie in memory so.
  HXL3_linked_bodies linked_in_model_order() const {
    const HXL3_body_graph& graph = builder_.graph;
    std::vector<char> is_here(graph.count());
    for (const HXL3_g_node* body : steps_.bodies) is_here[body->tag] = true;
    HXL3_linked_bodies linked;
    linked.bodies.reserve(steps_.bodies.size());
    for (int body = 0; body < graph.count(); ++body) {
      if (!is_here[body]) continue;
      linked.bodies.push_back(graph.bodies[body]);
      const auto has_it = [&](int other) { return other != graph.none && other < body && is_here[other]; };
      for (const HXL3_body_graph::edge& each : graph.edges_at(body))
        if (!has_it(each.other) && !has_it(each.third)) linked.constraints.push_back(each.constraint);
    }
    return linked;
  }

  // If a step has no solution, all bodies are placed together.
  bool solve_step_by_step() const {
    constexpr HXL3_strategy<const component_solver, bool> together[] = {
        {"component: translations", HXL3_always, [](const component_solver& c) { return c.shift_all(); }},
        {"component: close by", [](const component_solver& c) { return c.steps_.bodies.size() > HXL3_many; },
         [](const component_solver& c) { return c.place_close_by(); }},
    };
    const int unsolved = HXL3_solve_new_steps(plan_, builder_.solver, steps_);
    return unsolved == HXL3_construction_plan::none ||
           (plan_.step(unsolved).bodies.size() < steps_.bodies.size() &&
            HXL3_run_strategies(together, *this));
  }
  // Displacements may add up over the steps until a body has no place. Then translations of all bodies are
  // solved for simultaneously. If rotations are needed, the joint search finds the least motion.
  bool shift_all() const {
    const HXL3_linked_bodies linked = plan_.linked_in(steps_);
    HXL3_trial together(linked);
    together.before.places.undo_step();
    return together.keep(HXL3_shift_onto_planes(linked.bodies, linked.constraints) ||
                         HXL3_shift_across(linked) || HXL3_shift_parallel_bodies(linked));
  }
  // A net of hundreds of points can be placed point by point, since each new one has up to three distances.
  // But the last points miss theirs by more than the net was drawn off. Together, they go to a solution close
  // by.
  bool place_close_by() const {
    const HXL3_linked_bodies linked = linked_in_model_order();
    HXL3_trial together(linked);
    together.before.places.undo_step();
    return together.keep(HXL3_place_many(linked));
  }
  // A free symmetry plane can lie between two bodies or across them. If bodies have moved far, the joint
  // search chooses.
  bool may_mirror_otherwise() const {
    const double size = builder_.solver.size;
    return std::ranges::any_of(steps_.constraints,
                               [](HXL3_d_node* d) { return HXL3_body_graph::has_free_plane(*d); }) &&
           plan_.linked_in(steps_).greatest_motion(size) > HXL3_noticeable * size;
  }

  // If a large core has rotated a little, distant bodies have moved far. So the component returns rigidly to
  // where it was drawn, as near as possible, unless it is joined to other geometry or several bodies have
  // stayed.
  void return_rigidly() const {
    const auto has_stayed = [](const HXL3_g_node* body) {
      return body->geometry->current_transform().is_identity();
    };
    if (largest_step_ <= HXL3_few || std::ranges::count_if(steps_.bodies, has_stayed) > 1 ||
        plan_.linked_in(steps_).are_joined_to_others())
      return;
    std::vector<HXL3_point_pair> places;
    places.reserve(steps_.bodies.size());
    for (HXL3_g_node* body : steps_.bodies) {
      const HXL3_vec_3d now = body->centroid();
      places.push_back({now, body->geometry->current_transform().inverse().apply_to_point(now)});
    }
    HXL3_move_rigidly(steps_.bodies, HXL3_rigid_fit(places));
  }

  HXL3_plan_builder& builder_;
  HXL3_construction_plan& plan_;
  const HXL3_construction_step steps_;  // of the component, as one
  std::size_t largest_step_ = 0;        // bodies
};

}  // namespace

void HXL3_place_underdetermined_bodies(HXL3_plan_builder& builder) {
  if (builder.are_all_placed()) return;
  for (const auto& planned :
       HXL3_order_underdetermined_bodies(builder.graph, builder.is_placed, builder.solver.size))
    component_solver(builder, planned).run();
}
