#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "decompose/body_graph.h"
#include "order/step_solver.h"

// What the strategies of planning share: the graph of the bodies, and the plan as far as it has grown. In the
// graph, bodies are numbers.
class HXL3_plan_builder {
 public:
  static constexpr int none = HXL3_body_graph::none;

  HXL3_plan_builder(HXL3_construction_plan& grown, HXL3_body_graph of_bodies);

  // Adds the constraints between these bodies, and to known geometry and placed bodies.
  HXL3_construction_step add_step(std::span<const int> bodies, HXL3_step_kind kind, int block = none);
  void remove_steps_from(int first);

  bool is_unplaced(int body) const { return body != none && !is_placed[body]; }
  bool is_known(const HXL3_body_graph::edge& each) const {  // all ends except the body with this edge
    return !is_unplaced(each.other) && !is_unplaced(each.third);
  }
  std::size_t placed_count() const { return plan.body_count() - first_body_; }
  bool are_all_placed() const { return placed_count() == graph.bodies.size(); }
  bool do_redundant_hold() const {
    return graph.do_redundant_hold() && (!other_graph || other_graph->do_redundant_hold());
  }

  HXL3_construction_plan& plan;
  HXL3_body_graph graph;
  // If there are mirror images: while the originals are placed, the graph with images, and then that without.
  std::optional<HXL3_body_graph> other_graph;
  HXL3_step_solver solver;
  std::vector<char> is_placed;

 private:
  const std::size_t first_body_;
};

// --- The strategies, in their order. Each places bodies that earlier ones haven't placed ---

// From known geometry outwards, bodies whose constraints to it leave them no freedom. Most assemblies have
// only such bodies, and need no other analysis of their graph.
void HXL3_place_determined_bodies(HXL3_plan_builder& builder);

// Bodies that can still move, one connected component after the other. A component without a solution gets no
// steps.
void HXL3_place_underdetermined_bodies(HXL3_plan_builder& builder);
// The same for a symmetric model: mirror images are set aside, and placed after their originals.
void HXL3_place_underdetermined_bodies_and_images(HXL3_plan_builder& builder);

// Variables that only geometry determines, such as gaps that are to be equal, with the bodies that depend on
// them. Each connected component is one step. False when one has no solution.
bool HXL3_place_bodies_with_variables(HXL3_plan_builder& builder, const HXL3_node_lists& lists);
