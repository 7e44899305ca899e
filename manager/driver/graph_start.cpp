#include <algorithm>
#include <ranges>
#include <span>
#include <vector>

#include "decompose/body_graph.h"
#include "driver/idimension_system.h"
#include "nodes/body_axes.h"
#include "nodes/each_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"

// The state of the graph with which a placement begins, and its end: internal nodes are destroyed, and no
// step of the construction plan is left.

void HXL3_evaluation::reset() {
  system_.last_solution.lose_track_of_changes();
  free_determined_sets();
  if (system_.state == HXL3_driver_state::reset) return;
  if (!plan_.is_complete) {  // then the next evaluation reads everything again
    node_lists_.geometry_answers.invalidate_all();
    node_lists_.dimension_answers.invalidate_all();
  }
  system_.last_solution.take_changed_freedoms();
  system_.drag.forget();
  clear_graph();
  system_.state = HXL3_driver_state::reset;
}

void HXL3_evaluation::start_over() {
  free_determined_sets();
  clear_graph();
  initialise_graph();
}

namespace {

bool has_internal(const auto& nodes) {
  for (const auto& node : nodes)
    if (node.is_internal()) return true;
  return false;
}

// Ending one may end others.
template <typename List>
void destroy_internal(List& nodes) {
  if (!has_internal(nodes)) return;
  List rest;
  nodes.move_all_to(rest);
  while (auto* node = rest.first()) node->is_internal() ? node->destroy() : node->move_to_list(&nodes);
}

}  // namespace

void HXL3_evaluation::clear_graph() {
  plan_.clear();
  destroy_internal(node_lists_.d_nodes);
  destroy_internal(node_lists_.r_nodes);
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known) d.restore_set_aside();

  HXL3_g_node_list all(&node_lists_);
  node_lists_.resolved_g_nodes.move_all_to(all);
  node_lists_.unknown_g_nodes.move_all_to(all);
  while (HXL3_basic_g_node* node = all.first()) {
    node->move_to_list(&node_lists_.unknown_g_nodes);
    if (node != system_.p3_set) node->erase_auxiliary();
  }
}

void HXL3_evaluation::free_determined_sets() {
  for (HXL3_set_g_node* set : node_lists_.determined_sets) set->is_itself_fixed = false;
  node_lists_.determined_sets.clear();
}

namespace {

// Faces of parts and drawings show how a model lies. So it has the same solution however it stands in space.
HXL3_main_axes find_reference_axes(const HXL3_node_lists& lists) {
  using kind = HXL3_g_node_type;
  constexpr std::uint32_t face = HXL3_kind_bit(kind::plane), part = HXL3_kind_bit(kind::set),
                          drawn = face | HXL3_kind_bit(kind::point) | HXL3_kind_bit(kind::line) |
                                  HXL3_kind_bit(kind::circle);
  const bool has_faces_of_parts = lists.seen.has_geometry(face) && lists.seen.has_geometry(part);
  const bool is_drawing = !lists.seen.has_geometry(~drawn);
  return has_faces_of_parts || is_drawing ? HXL3_axes_of_model() : HXL3_main_axes();
}

}  // namespace

void HXL3_evaluation::initialise_graph() {
  const HXL3_timer timer("HXL3_idimension_system::initialise_graph");
  system_.statistics = {};
  if (system_.p3_set) system_.p3_set->move_to_back();
  node_lists_.reference_axes = find_reference_axes(node_lists_);
  node_lists_.bounding_box.start_again(node_lists_.reference_axes);
  initialise(node_lists_.unknown_g_nodes, node_lists_.d_nodes, node_lists_.r_nodes, node_lists_.e_nodes);
  present_step_.forget();
}

void HXL3_evaluation::initialise_part(const HXL3_model_part& part) {
  // With their ends outside of the part, before these are returned to where their sides are read.
  for (HXL3_d_node* d : part.constraints) present_step_.bring(*d);
  std::vector<HXL3_r_node*> radii;
  for (HXL3_g_node* node : part.nodes)
    for (HXL3_hr_node& entry : node->radius_entries) radii.push_back(&entry.r_node);
  const auto nodes_of = [](const auto& pointers) {
    return std::views::transform(
        pointers, [](auto* each) -> auto& { return *each; });
  };
  initialise(nodes_of(part.nodes), nodes_of(part.constraints), nodes_of(radii), std::span<HXL3_e_node>());
}

// Geometry first, since constraints ask whether it is known. Each node enters the present step as it is
// reached: a large model isn't fetched from memory once more.
void HXL3_evaluation::initialise(auto&& geometry, auto&& constraints, auto&& radii, auto&& equations) {
  std::vector<HXL3_set_g_node*> sets;
  std::vector<HXL3_variable_g_node*> variables;
  for (HXL3_basic_g_node& node : geometry) {
    present_step_.bring(node);
    if (HXL3_set_g_node* set = node.as_set_g_node()) sets.push_back(set);
    if (HXL3_variable_g_node* variable = node.as_variable_g_node()) variables.push_back(variable);
    HXL3_g_node* g = node.as_g_node();
    if (!g) continue;
    g->reset();
    for (HXL3_p_node& parameter : g->p_nodes)
      if (parameter.is_fixed()) parameter.hold_parameter();
    g->geometry->add_to_size(node_lists_.bounding_box);
  }
  for (HXL3_set_g_node* set : sets) set->reset();

  {
    // Sides are those from before the application's own solves have moved geometry within its set.
    const HXL3_undo_set_motions before;
    system_.preproc = {};
    for (HXL3_d_node& d : constraints) {
      present_step_.bring(d);
      system_.preproc.planes.note(d);
    }
    for (HXL3_d_node& d : constraints)
      if (d.between_known)
        d.refresh_between_known();
      else
        d.reset();
    for (HXL3_r_node& r : radii) {
      present_step_.bring(r);
      if (!r.between_known) r.reset();
    }
    for (HXL3_variable_g_node* variable : variables) variable->reset();
    for (HXL3_e_node& e : equations) {
      present_step_.bring(e);
      e.reset();
    }
  }
  for (HXL3_set_g_node* set : node_lists_.determined_sets)
    if (!set->is_itself_fixed) set->toggle_fixed();
  node_lists_.reference_axes = find_reference_axes(node_lists_);
  adapt_tolerance();
}

// Rounding errors grow with the distance from the origin. But constraints that hold within the resolution
// must hold as well where digits are lost far away.
void HXL3_evaluation::adapt_tolerance() {
  HXL3_globals& settings = HXL3_current_globals();
  settings.reset_numeric_length_tolerance();
  const double farthest = node_lists_.bounding_box.greatest_coordinate();
  constexpr double roundings = 5.0;  // that add up in a measured length
  if (farthest > settings.linear_resolution)
    settings.numeric_length_tolerance =
        std::min(roundings * HXL3_singular * farthest, settings.linear_resolution);
}
