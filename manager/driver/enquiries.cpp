#include <cmath>
#include <optional>

#include "driver/idimension_system.h"
#include "foundation/undoable.h"
#include "linked/mobility.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/subdiagram_geometry_entry.h"

// --- Statuses, as the last evaluation left them ---

namespace {

// With the coarsest option, which may have been chosen since, all kinds of inconsistency have the first one.
template <typename Status>
Status as_asked(Status status, Status first, Status last) {
  const bool is_coarse = HXL3_current_globals().op_status_option == HXL3_OP_STATUS_240;
  return is_coarse && status >= first && status <= last ? first : status;
}

}  // namespace

HXL3_g_node_status HXL3_enquiries::status_g(const HXL3_basic_g_node* node) const {
  if (!node) return HXL3_G_UNKNOWN;
  return as_asked(node->status.current, HXL3_G_NOT_CONSISTENT, HXL3_G_NOT_CONSISTENT_UNKNOWN);
}

HXL3_d_node_status HXL3_enquiries::status_d(const HXL3_v_node* node) const {
  if (!node) return HXL3_D_UNKNOWN;
  return as_asked(node->reported.current, HXL3_D_NOT_CONSISTENT, HXL3_D_NOT_CONSISTENT_UNKNOWN);
}

HXL3_g_node_status HXL3_enquiries::status_p(const HXL3_p_node* p) const {
  return p ? p->status() : HXL3_G_UNKNOWN;
}

int HXL3_enquiries::underdefined_status_g(const HXL3_g_node* g) const {
  return g ? g->under_status.current : HXL3_G_UNKNOWN;
}

// --- What has moved ---

int HXL3_enquiries::enquire_transform2(HXL3_g_node* g, double (*matrix)[4], double* radius_change) {
  if (!g) return 0;
  present_step_.bring(*g);
  HXL3_geometry_change change = g->geometry->last_change();
  if (g->geometry_entry) change = g->geometry_entry->change() * change;
  const bool has_moved = !change.motion.is_identity(true);
  if (matrix) (has_moved ? change.motion : HXL3_transform_3d{}).to_4x4(matrix);
  // In P3 mode radii are held.
  const double growth = g->geometry->has_radius() && !system_.p3_set ? change.value : 0.0;
  const bool has_grown = std::abs(growth) >= HXL3_current_globals().numeric_length_tolerance;
  if (radius_change) *radius_change = growth;
  return (has_moved ? 1 : 0) | (has_grown ? 2 : 0);
}

// --- Freedoms ---

namespace {

// Also after an undo, which takes back what was reported.
bool is_placed(HXL3_basic_g_node& node) { return node.is_auxiliary() || node.is_placed() || node.is_fixed(); }

bool is_well_defined(HXL3_basic_g_node& node) { return node.solve_state == HXL3_solve_state::determined; }

// A body that counts with six freedoms may still have motions that map its geometry onto itself, such as the
// rotation of a line about itself.
int symmetries_of(HXL3_basic_g_node& node) {
  HXL3_set_g_node* set = node.as_set_g_node();
  return set && set->geometry->dof_of_set_is_6() ? HXL3_rigid_freedoms_of_geometries(set->own_members()) : 0;
}

// By the constraints from all geometry, where it is now. None when something couldn't be placed. What is well
// defined has none left: where geometry only touches, it would seem to give way.
std::optional<int> freedoms_taken(HXL3_node_lists& lists) {
  int taken = 0;
  for (const HXL3_g_node_list* list : lists.g_node_lists())
    for (HXL3_basic_g_node& node : *list) {
      if (!is_placed(node)) return {};
    }
  for (const HXL3_linked_nodes& linked : HXL3_find_connected_components(lists))
    for (HXL3_basic_g_node* node : linked.nodes)
      taken += HXL3_freedoms_of(*node) - (is_well_defined(*node) ? symmetries_of(*node) : 0);
  for (HXL3_linked_nodes& linked : HXL3_find_connected_components(lists, is_well_defined)) {
    linked.stay_on_sides();
    HXL3_mobility mobility(linked);
    if (!mobility.is_defined()) return {};
    taken -= mobility.freedoms_left();
  }
  return taken;
}

}  // namespace

HXL3_consbal_status HXL3_enquiries::constraint_balance(int* freedoms, int* constrained, int* rigid_freedoms) {
  const HXL3_timer timer("HXL3_idimension_system::constraint_balance");
  const auto write = [](int* output, int number) {
    if (output) *output = number;
  };
  HXL3_node_lists& lists = node_lists_;
  const bool is_empty = lists.unknown_g_nodes.is_empty() && lists.resolved_g_nodes.is_empty() &&
                        lists.d_nodes.is_empty() && lists.e_nodes.is_empty();
  if (is_empty || !system_.is_computed()) {
    for (int* output : {freedoms, constrained, rigid_freedoms}) write(output, 0);
    return is_empty ? HXL3_CONSBAL_COMPLETED : HXL3_CONSBAL_NOT_EVALUATED;
  }
  int all = 0;
  for (const HXL3_g_node_list* list : lists.g_node_lists()) all += HXL3_freedoms_of(*list);
  write(freedoms, all);
  write(rigid_freedoms, HXL3_count_rigid_freedoms(lists));
  const std::optional<int> taken = freedoms_taken(lists);
  if (!taken) return HXL3_CONSBAL_INCOMPLETE;
  write(constrained, *taken);
  return HXL3_CONSBAL_COMPLETED;
}

double HXL3_enquiries::enquire_value(HXL3_variable_g_node* v) const { return v ? v->value() : 0.0; }

// --- Where a dimension ends, on the geometry as the application has it ---

namespace {

// Before an evaluation, the application knows the help points. After it, an undo moves them from where that
// has left them.
void refresh_ends(HXL3_d_node& d, HXL3_driver_state state) {
  for (HXL3_g_node* end : {d.g_node_1(), d.g_node_2()}) end->update_dependants();
  if (state < HXL3_driver_state::computed) d.update_from_application();
}

}  // namespace

void HXL3_enquiries::enquire_help_point(HXL3_g_node* g, HXL3_d_node* d, double* point) {
  if (!g || !d || !point) return;
  refresh_ends(*d, system_.state);
  const HXL3_as_drawn view;
  const HXL3_dimension_data* data = d->dimension_data();
  const bool is_kept = data && data->has_help_point_for(*g->geometry);
  const HXL3_vec_3d at = is_kept ? data->help_point_position(*g->geometry) : d->help_point_position(*g);
  point[0] = at.x;
  point[1] = at.y;
  point[2] = at.z;
}

double HXL3_enquiries::enquire_help_parameter(HXL3_g_node* g, HXL3_d_node* d) {
  double parameter = 0.0;
  if (!g || !d || !d->dimension_data()) return parameter;
  const HXL3_as_drawn view;
  d->dimension_data()->help_parameters_for(*g->geometry, parameter);
  return parameter;
}

void HXL3_enquiries::enquire_help_parameters(HXL3_g_node* g, HXL3_d_node* d, double* first, double* second) {
  if (!g || !d || !d->dimension_data()) return;
  refresh_ends(*d, system_.state);
  const HXL3_as_drawn view;
  double u = 0.0, v = 0.0;
  d->dimension_data()->help_uv_parameters_for(*g->geometry, u, v);
  if (first) *first = u;
  if (second) *second = v;
}
