#include <vector>

#include "driver/chirality.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "judge/contradictions.h"
#include "judge/verdicts.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/set_g_node.h"
#include "order/joint_placement.h"
#include "order/outward_order.h"

// The last stage of an evaluation. All nodes are placed, then it is judged what became of them, and the
// application hears it.

void HXL3_evaluation::compute() {
  place_geometries();
  hand_out();
}

void HXL3_evaluation::hand_out() {
  finish_outward();
  judge();
  std::vector<HXL3_g_node*> bodies;
  HXL3_for_each_g_node(node_lists_, [&bodies](HXL3_basic_g_node& node) {
    if (HXL3_g_node* body = HXL3_free_body_of(node); body == &node) bodies.push_back(body);
  });
  system_.way_back.remember(bodies);
  output_results();
  system_.chirality.is_place_chosen = false;  // it is there
}

void HXL3_evaluation::place_geometries() {
  const HXL3_timer timer("HXL3_idimension_system::place_geometries");
  for (HXL3_basic_g_node& node : node_lists_.unresolved_g_nodes)
    node.solve_state = HXL3_solve_state::unsolved;
  if (system_.prepare_kind != HXL3_prepare_kind::incremental) start_pass();
  settle();
  apply_soft_references();
}

void HXL3_evaluation::hold_determined_sets() {
  for (HXL3_set_g_node* set : node_lists_.determined_sets)
    if (set->raw_level == HXL3_level::free) set->toggle_fixed();
}

// False when bodies that were merged no longer fit together.
bool HXL3_evaluation::start_pass() {
  system_.statistics.reset_per_evaluation();
  hold_determined_sets();
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.start_step(); });
  outward_order_.hold_places();
  for (HXL3_basic_g_node& node : node_lists_.resolved_g_nodes)
    if (node.is_taken_out()) node.solve_state = HXL3_solve_state::solved;
  HXL3_for_each_v_node(node_lists_, [](HXL3_v_node& node) { node.start_step(); });
  bool do_bodies_fit = true;
  for (const HXL3_g_node_list* list : node_lists_.g_node_lists())
    for (HXL3_set_g_node& set : HXL3_sets_of(*list)) do_bodies_fit &= set.fit_merged_sets();
  follow_originals();
  return do_bodies_fit;
}

// Copies follow members of bodies that were merged.
void HXL3_evaluation::follow_originals() {
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    const HXL3_g_node* original = node.as_basic_g_node()->as_any_g_node();
    if (g && original && g != original && original->home_set() && original->home_set()->outer_set)
      g->geometry->set_transform(original->geometry->current_transform());
  });
}

namespace {

// Elsewhere it doesn't matter where a dimension ends.
bool has_help_points(const HXL3_node_lists& lists) {
  return lists.seen.has_geometry(HXL3_kinds_seen::round | HXL3_kinds_seen::evaluated);
}

}  // namespace

// --- Placing ---

// Places all nodes, the last one taken out first, and then at once what hasn't found together.
void HXL3_evaluation::settle() {
  const HXL3_g_node_list &resolved = node_lists_.resolved_g_nodes,
                         &unresolved = node_lists_.unresolved_g_nodes;
  for (HXL3_basic_g_node& node : resolved) node.hold_dimensions();
  for (HXL3_basic_g_node& node : resolved) settle_node(node);
  for (const HXL3_g_node_list* list : {&resolved, &unresolved})
    for (HXL3_set_g_node& set : HXL3_sets_of(*list)) set.rebase_free_members();
  follow_shapes();

  if (HXL3_place_failed_together(node_lists_)) HXL3_note_mirror_solutions(node_lists_);
}

// What a shape follows may have been placed after it.
void HXL3_evaluation::follow_shapes() {
  if (!node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    if (HXL3_g_node* g = node.as_g_node(); g && g->is_first_of_dependence()) g->reset_subtree(true);
  });
}

void HXL3_evaluation::settle_node(HXL3_basic_g_node& node) {
  if (node.is_taken_out() && node.compute_position(system_.mode != HXL3_driver_mode::no_propagation))
    node.solve_state = HXL3_solve_state::placed;
  else
    node.mark_not_changed();
}

// --- Verdicts ---

namespace {

template <typename Step>
void for_each_placed(const HXL3_node_lists& lists, Step step) {
  for (HXL3_basic_g_node& node : lists.unresolved_g_nodes) step(node);
  for (HXL3_basic_g_node& node : lists.resolved_g_nodes) step(node);
}

// Copies of a geometry end up where the geometry does.
void follow_basic_node(HXL3_basic_g_node& node) {
  HXL3_g_node* copy = node.as_any_g_node();
  const HXL3_g_node* original = node.as_basic_g_node()->as_any_g_node();
  if (!copy || !original || copy == original) return;
  copy->geometry->set_transform(original->geometry->current_transform());
  if (copy->geometry->has_radius()) copy->geometry->move_radius_to(original->geometry->radius());
}

// What the graph has inferred of directions, centres and senses depends on the way that an evaluation took.
// As long as this lives, only places count.
class places_alone {
 public:
  places_alone(HXL3_node_lists& lists, bool are_placed_outward) {
    if (are_placed_outward) return;  // then nothing is inferred
    for_each_placed(lists, follow_basic_node);
    HXL3_for_each_g_node(lists, [this](HXL3_basic_g_node& node) {
      HXL3_g_node* g = node.as_any_g_node();
      if (!g) return;
      HXL3_geometry& geometry = *g->geometry;
      inferred_.push_back({&geometry, geometry.relations(), geometry.geometry_mark()});
      geometry.relations() = {};
      geometry.set_geometry_mark(0);
    });
  }
  ~places_alone() {
    for (const auto& [geometry, relations, mark] : inferred_) {
      geometry->relations() = relations;
      geometry->set_geometry_mark(mark);
    }
  }
  places_alone(const places_alone&) = delete;
  places_alone& operator=(const places_alone&) = delete;

 private:
  struct inferred {
    HXL3_geometry* geometry;
    HXL3_relation_numbers relations;
    std::int32_t mark;
  };
  std::vector<inferred> inferred_;
};

}  // namespace

void HXL3_evaluation::find_reasons() {
  finish_outward();
  follow_shapes();
  const places_alone only(node_lists_, outward_order_.is_complete());
  contradictions_.find_reasons();
}

void HXL3_evaluation::judge() {
  follow_shapes();
  const places_alone only(node_lists_, outward_order_.is_complete());
  HXL3_judge(node_lists_, contradictions_);
  contradictions_.remember();
}

// --- Results ---

void HXL3_evaluation::output_results() {
  for (HXL3_d_node& d : node_lists_.d_nodes) d.move_help_points();
  output_statuses(system_.was_undone ? HXL3_UNDO_TO_INITIAL : HXL3_UNDO_TO_PREVIOUS);
  node_lists_.changes.watch();
  if (!outward_order_.is_complete()) ask_all_again();  // the graph leads to other questions
  system_.state = HXL3_driver_state::computed;
}

// First where dimensions end, then where geometry is, then what became of each.
void HXL3_evaluation::output_statuses(HXL3_undo_mode since) {
  if (has_help_points(node_lists_))
    for (HXL3_d_node& d : node_lists_.d_nodes) d.output_help_points();
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.output_to_application(); });
  HXL3_for_each_g_node(node_lists_, [since](HXL3_basic_g_node& node) { node.report_status(since); });
  HXL3_for_each_v_node(node_lists_, [since](HXL3_v_node& v) {
    if (!v.between_known) v.report_status(since);
  });
  system_.output_statistics();
}
