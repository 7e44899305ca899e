#include "foundation/node_walk.h"
#include "model/copy_geometry.h"
#include "model/frustum.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

// --- From one evaluation to the next ---

void HXL3_g_node::reset() {
  HXL3_basic_g_node::reset();
  geometry->read_discontinuities();
  geometry->clear_change();
}

void HXL3_g_node::start_step() {
  geometry->clear_change();
  if (move_record) apply_move_record();
  for (HXL3_p_node& parameter : p_nodes) parameter.reapply_help_point();
}

namespace {

// Only the application knows the shape. Whether it has changed can only be seen by its constraints.
bool has_unknown_shape(const HXL3_geometry& g) {
  return g.declared_kind() == HXL3_g_node_type::parametric_curve ||
         g.declared_kind() == HXL3_g_node_type::parametric_surface ||
         g.declared_kind() == HXL3_g_node_type::sweep_surface;
}

}  // namespace

bool HXL3_g_node::query_application() {
  const bool has_changed_data = geometry->update_cache() && !has_unknown_shape(*geometry);
  if (has_changed_data) HXL3_current_graph().changes.add(*this);
  const auto within =
      application_pointer() ? HXL3_frustum::HXL3_motion_within_set(application_pointer()) : std::nullopt;
  if (within) HXL3_current_graph().motions_within_sets.emplace(this, *within);
  was_moved_by_application = has_changed_data && !within && !status.is_new();
  for (HXL3_hr_node& entry : radius_entries) entry.r_node.update_from_application();
  return was_moved_by_application || within;  // the flag has to be reset at the next refresh
}

void HXL3_g_node::erase_auxiliary() {
  if (is_temporary()) return destroy();
  for (HXL3_p_node& parameter : HXL3_removable(p_nodes)) parameter.release_parameter();
}

// --- Status ---

void HXL3_g_node::accept_status() {
  HXL3_basic_g_node::accept_status();
  under_status.accept();
}

void HXL3_g_node::swap_status(HXL3_undo_mode which) {
  HXL3_basic_g_node::swap_status(which);
  under_status.swap(which);
  for (HXL3_p_node& parameter : p_nodes) parameter.swap_status();
}

void HXL3_g_node::report_status(HXL3_undo_mode since) {
  if (is_auxiliary()) return;
  geometry->report_status(status.before(since), status.current);
  geometry->report_underdefined_status(under_status.before(since), under_status.current);
}

namespace {

// A rigid set with a fixed line may translate along this line, and a set with a fixed point may rotate about
// it. The fixed member itself is mapped onto itself, and isn't moved.
bool has_moved_along_itself(HXL3_geometry& geometry) {
  if (geometry.current_transform().is_identity()) return false;
  HXL3_copy_geometry before(geometry);
  before.clear_change();
  return HXL3_lies_on(before, false, geometry, false);
}

}  // namespace

// The positions of internal geometry are updated too.
void HXL3_g_node::output_to_application() {
  const HXL3_set_g_node* const set = is_itself_fixed ? rigid_set() : nullptr;
  if (set && !set->is_itself_fixed && has_moved_along_itself(*geometry)) geometry->clear_change();
  if (!geometry->has_changed()) return geometry->output_to_application();
  const bool is_resized = geometry->has_radius() && geometry->current_value() != 0.0;
  geometry->output_to_application();
  HXL3_answer_cache& answers = HXL3_current_graph().geometry_answers;
  if (is_resized)
    answers.invalidate(*this);
  else
    answers.expect_position(*this, geometry->source_data());
}

// --- Undo ---

void HXL3_g_node::undo_to_initial() { geometry->undo(); }

void HXL3_g_node::undo_to_previous() {
  geometry->merge();
  under_status.swap(HXL3_UNDO_TO_PREVIOUS);
  HXL3_basic_g_node::undo_to_previous();
}

void HXL3_g_node::save_as_previous() {
  geometry->commit();
  under_status.save_as_previous();
  HXL3_basic_g_node::save_as_previous();
}

// --- Fixed or free ---

void HXL3_g_node::toggle_fixed() {
  is_itself_fixed = !is_itself_fixed;
  if (!is_itself_fixed && !is_auxiliary()) solve_state = HXL3_solve_state::unsolved;
}

void HXL3_g_node::after_fix_change() {
  const bool is_now_fixed = is_fixed();
  const bool has_changed = is_now_fixed != (status.current == HXL3_G_FIXED);
  if (has_changed) {
    const HXL3_g_node_status present = is_now_fixed ? HXL3_G_FIXED : HXL3_G_UNKNOWN;
    geometry->report_status(status.current, present);
    geometry->report_underdefined_status(under_status.current, HXL3_G_UNKNOWN);
    status.current = present;
    under_status.current = HXL3_G_UNKNOWN;
  }
  if (has_changed || is_now_fixed) accept_status();  // an undo doesn't reverse it
  // The constraints are collected first, since an update can move them to another list.
  std::vector<HXL3_v_node*> constraints;
  for (const h_node_list* half_edges : {&h_nodes, &set_aside_h_nodes})
    for (HXL3_h_node& half_edge : *half_edges) {
      constraints.push_back(&half_edge.d_node());
      // Equal parameters also depend on the geometry at the other end of each parameter node's dimension.
      if (const HXL3_p_node* place = half_edge.partner()->p_node)
        constraints.insert(constraints.end(), place->ties.begin(), place->ties.end());
    }
  constraints.insert(constraints.end(), symmetries.begin(), symmetries.end());
  for (HXL3_hr_node& entry : radius_entries) constraints.push_back(&entry.r_node);
  for (HXL3_v_node* constraint : constraints) constraint->update_internal_status();
}

bool HXL3_g_node::radius_free() {
  if (!geometry->has_radius()) return false;
  return !rigid_set() && !is_fixed();
}

// --- HXL3_move_and_evaluate ---

void HXL3_g_node::apply_move_record() {
  geometry->clear_change();
  geometry->set_transform(move_record->transform);
  apply_asked_radius();
}

void HXL3_g_node::apply_asked_radius() {
  const double change = move_record->radius_change;
  const bool is_negative = geometry->radius() - geometry->current_value() + change < 0.0;
  if (geometry->has_radius() && !rigid_set() && !is_negative) geometry->set_value(change);
}

// --- Moving ---

HXL3_vec_3d HXL3_g_node::invariant_part(const HXL3_vec_3d& shift, const HXL3_dir_3d& own_direction) {
  if (as_set_g_node() || geometry->n_position_dof() == 3) return {};
  const HXL3_vec_3d along = dot(shift, own_direction) * own_direction;
  return geometry->is_plane() ? shift - along : along;
}

void HXL3_g_node::apply_motion(const HXL3_transform_3d& motion, double radius_change) {
  geometry->apply_current(motion);
  if (geometry->has_radius()) geometry->add_to_value(radius_change);
}

// --- Shapes that depend on other geometry ---

void HXL3_g_node::rebuild_geometry() {
  HXL3_frustum::HXL3_parametric_regenerate(application_pointer());
  update_dependants();
}

namespace {

void reload_dimensions(const HXL3_g_node& node) {
  for (const HXL3_h_node& half_edge : node.h_nodes)
    if (HXL3_dimension_data* data = half_edge.d_node().dimension_data()) data->reload_cache();
}

}  // namespace

void HXL3_g_node::rebuild_shape(bool with_dimensions) {
  rebuild_geometry();
  geometry->clear_change();
  if (with_dimensions) reload_dimensions(*this);
}
