/*
 * Manages the parameters of the point where a dimension touches a curve or surface: creating a
 * node for them, holding them during an evaluation and reporting their status. The node hangs on a
 * half-edge of its dimension, and both sides point to each other. hold_parameter() fixes the help
 * point and, unless the ends are already known to each other, adds one parameter dimension per
 * parameter; release_parameter() undoes the fixing and removes internal nodes. The status is
 * derived from that of the dimension.
 */
#include "nodes/quantities/p_node.h"

#include <ranges>

#include "model/frustum.h"
#include "nodes/caller_arrays.h"
#include "nodes/dimensions/parameter_d_node.h"
#include "nodes/g_node.h"
#include "nodes/node_lists.h"

HXL3_p_node::HXL3_p_node(HXL3_g_node& g_node, HXL3_h_node& half_edge, void* application_pointer,
                         bool internal, const HXL3_help_point* start)
    : HXL3_node(&g_node.p_nodes),
      h_node_(&half_edge),
      application_pointer_(application_pointer),
      is_internal_(internal) {
  half_edge.p_node = this;
  // The start point is built on this node's geometry and placed near the given one, which need not
  // outlive the call.
  if (start) start_.emplace(*g_node.geometry).place_near(*start);
}

// Ties go first, and the loop relies on each of them leaving the list when destroyed. The
// half-edges then lose their pointers to this node, and the application is told while the node
// still exists.
void HXL3_p_node::destroy() {
  while (!ties.empty()) ties.back()->destroy();
  if (HXL3_d_node* dimension = d_node()) dimension->unfix_help_point(g_node());
  for (HXL3_h_node* half_edge : {h_node_, parameter_links_[0], parameter_links_[1]})
    if (half_edge) half_edge->p_node = nullptr;
  if (!is_internal()) HXL3_frustum::HXL3_erased_node(HXL3_P_NODE, this, application_pointer());
  HXL3_node::destroy();
}

// The reverse of what destroy() does: here the half-edge goes and the node stays, so its pointers
// are cleared.
void HXL3_p_node::clear_h_node(const HXL3_h_node& half_edge) {
  if (h_node_ == &half_edge) h_node_ = nullptr;
  for (HXL3_h_node*& link : parameter_links_)
    if (link == &half_edge) link = nullptr;
}

bool HXL3_p_node::is_internal() const {
  // A node with a start point counts as internal however it was created, and so does one whose
  // dimension is internal.
  return is_internal_ || start_ || (d_node() && d_node()->is_internal());
}

int HXL3_p_node::n_parameters() const { return g_node().n_parameters(); }

// --- Fixed or free ---

void HXL3_p_node::toggle_fixed() {
  is_fixed_ = !is_fixed_;
  // Both statuses are set alike, so that report_status() doesn't show the switch as a change made
  // by the evaluation.
  previous_status_ = status_ = is_fixed_ ? HXL3_G_FIXED : HXL3_G_UNKNOWN;
}

void HXL3_p_node::hold_parameter() {
  HXL3_d_node* dimension = d_node();
  if (!dimension) return;
  dimension->fix_help_point(g_node());
  reapply_help_point();
  if (dimension->between_known) return;
  // Two parameter dimensions for a surface, one for a curve. Those that are present are kept, so a
  // repeated call adds no duplicates.
  for (int index = 0; index < n_parameters(); ++index)
    // it exists if the evaluation has been restarted
    if (!parameter_links_[index]) make_parameter_d_node(index);
  dimension->has_fixed_p_node = true;
}

void HXL3_p_node::make_parameter_d_node(int index) {
  HXL3_node_list& list = HXL3_current_graph().d_nodes;
  auto* dimension = new HXL3_parameter_d_node(*this, index, g_node(), other_g_node(), list);
  parameter_links_[index] = &dimension->h_node_1();
  // The half-edge points back here, so that destroy() and clear_h_node() can cut the link from
  // either side.
  parameter_links_[index]->p_node = this;
  dimension->reset();
}

void HXL3_p_node::release_parameter() {
  if (HXL3_d_node* dimension = d_node()) {
    dimension->has_fixed_p_node = false;
    dimension->unfix_help_point(g_node());
  }
  // An internal node is gone after this, so callers must not use it any more.
  if (is_internal()) destroy();
}

void HXL3_p_node::reapply_help_point() {
  if (!start_ || !d_node()) return;
  HXL3_dimension_data& data = *d_node()->dimension_data();
  const HXL3_geometry& geometry = *g_node().geometry;
  // hold_parameter() has just fixed the help point where it was; it is released, moved to the
  // start parameters and fixed again.
  data.unfix_help_point_for(geometry);
  data.set_help_parameters_for(geometry, *start_);
  data.fix_help_point_for(geometry);
}

// Needs a dimension. For a curve, index 0 gives its parameter, and v stays 0.
double HXL3_p_node::parameter_value(int index) const {
  const HXL3_dimension_data& data = *d_node()->dimension_data();
  const HXL3_geometry& geometry = *g_node().geometry;
  double u = 0.0;
  double v = 0.0;
  if (n_parameters() == 2)
    data.help_uv_parameters_for(geometry, u, v);
  else
    data.help_parameters_for(geometry, u);
  return index == 0 ? u : v;
}

// --- Status ---

// The status follows from that of the dimension.
void HXL3_p_node::update_status(bool can_slide) {
  // Saved before the early return, so that a status that stays as it is gets reported with equal
  // old and new values.
  previous_status_ = status_;
  const HXL3_d_node* d = d_node();
  if (is_fixed_ || !d || (d->between_known && d->common_rigid_set())) return;
  switch (d->reported.current) {
    // Without a result from the dimension, the earlier status remains.
    case HXL3_D_UNKNOWN: break;
    case HXL3_D_SOLVED: status_ = can_slide ? HXL3_G_UNDER_DEFINED : HXL3_G_WELL_DEFINED; break;
    case HXL3_D_OVER_DEFINED: status_ = HXL3_G_OVER_DEFINED; break;
    case HXL3_D_NOT_CONSISTENT: status_ = HXL3_G_NOT_CONSISTENT; break;
    case HXL3_D_NOT_CONSISTENT_DIMENSIONS: status_ = HXL3_G_NOT_CONSISTENT_DIMENSIONS; break;
    default: status_ = HXL3_G_NOT_CHANGED; break;
  }
}

void HXL3_p_node::report_status() const {
  if (application_pointer_) HXL3_frustum::HXL3_p_status(previous_status_, status_, application_pointer_);
}

// --- Lists for the application ---

int HXL3_p_node::dimensions(int room, HXL3_d_node** nodes, void** pointers) const {
  HXL3_caller_arrays<HXL3_d_node> found(room, nodes, pointers);
  if (d_node()) found.add(*d_node());
  for (HXL3_d_node* tie : std::views::reverse(ties))  // the newest first, like in all lists
    if (!tie->is_internal()) found.add(*tie);
  return found.count();
}

// --- The parameter nodes of a geometry node ---

HXL3_p_node* HXL3_g_node::find_p_node(const HXL3_d_node& dimension) {
  if (dimension.dimension_type() == HXL3_SHARED_PARAMETER) {
    // A shared-parameter dimension is built with the geometry that carries the parameter as its
    // first end; from the other end there is no parameter node to find.
    if (dimension.g_node_1() != this) return nullptr;
    return dimension.parameter_p_node();
  }
  for (const HXL3_h_node* half_edge : {&dimension.h_node_1(), &dimension.h_node_2()})
    if (half_edge->p_node && &half_edge->p_node->g_node() == this) return half_edge->p_node;
  return nullptr;
}

namespace {

// The half-edge of a dimension whose help point on the geometry has parameters.
HXL3_h_node* half_edge_with_parameters(const HXL3_g_node& node, const HXL3_d_node& dimension) {
  const HXL3_dimension_data* data = dimension.dimension_data();
  if (!data || dimension.type_class() != HXL3_DISTANCE_LIKE || node.n_parameters() == 0 ||
      !data->has_help_point_for(*node.geometry))
    return nullptr;
  for (HXL3_h_node* half_edge : {&dimension.h_node_1(), &dimension.h_node_2()})
    if (half_edge->owner() == &node) return half_edge;
  return nullptr;
}

}  // namespace

HXL3_p_node* HXL3_g_node::make_p_node(HXL3_d_node& dimension, void* application_pointer, bool internal,
                                      const HXL3_help_point* start) {
  // A dimension gets one parameter node per geometry. The existing one is returned as it is, and
  // the pointer, the internal flag and the start point of this call are ignored.
  if (HXL3_p_node* existing = find_p_node(dimension)) return existing;
  HXL3_h_node* half_edge = half_edge_with_parameters(*this, dimension);
  // Null if the dimension has no help point with parameters on this geometry. Otherwise the new
  // node enters the geometry's list by itself.
  return half_edge ? new HXL3_p_node(*this, *half_edge, application_pointer, internal, start) : nullptr;
}

HXL3_p_node* HXL3_g_node::add_p_node(HXL3_d_node& dimension, void* application_pointer) {
  return make_p_node(dimension, application_pointer, false, nullptr);
}

HXL3_p_node* HXL3_g_node::add_internal_p_node(HXL3_d_node& dimension, const HXL3_help_point* start) {
  return make_p_node(dimension, nullptr, true, start);
}
