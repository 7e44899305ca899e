#include "resolve/dependent_geometry.h"

#include <algorithm>

#include "model/frustum.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"

namespace {

bool is_settled_with_dependants(const HXL3_g_node& node) {
  return (node.is_first_of_dependence() || node.solve_state == HXL3_solve_state::solved) &&
         HXL3_dependants_settled(node);
}

}  // namespace

bool HXL3_dependants_settled(const HXL3_g_node& node) {
  return std::ranges::all_of(node.children,
                             [](const HXL3_g_node* copy) { return is_settled_with_dependants(*copy); });
}

// --- Its shape ---

void HXL3_g_node::rebuild_geometry() {
  HXL3_frustum::HXL3_parametric_regenerate(application_pointer());
  update_dependants();
}

namespace {

void reload_dimensions(const HXL3_g_node& node) {
  for (const HXL3_h_node& half : node.h_nodes)
    if (HXL3_dimension_data* data = half.d_node().dimension_data()) data->reload_cache();
  for (const HXL3_g_node* copy : node.children) reload_dimensions(*copy);
}

}  // namespace

// Meanwhile the application asks where the geometry has gone that the shape follows. For what was split, the
// copies that the constraints hang on know.
void HXL3_g_node::reset_subtree(bool with_dimensions) {
  HXL3_ptr_array<HXL3_g_node>& moved = HXL3_current_graph().pending_g_nodes;
  for (const HXL3_h_node& half : h_nodes)
    if (half.d_node().is_dependence()) moved.append(half.partner()->owner());
  rebuild_geometry();
  moved.clear();
  geometry->clear_change();
  if (with_dimensions) reload_dimensions(*this);
}
