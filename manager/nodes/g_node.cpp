/*
 * Creates the graph's geometry nodes, hands out references to them, and destroys them with what
 * depends on them. The constructor for the application's geometry picks a class by kind and
 * delegates to the one that takes a finished geometry, then reads the data. Destruction goes from
 * the dependants to the node itself, and its loops rely on each destroyed entry leaving its list.
 */
#include "nodes/g_node.h"

#include <utility>

#include "model/evaluated_geometry.h"
#include "model/frustum.h"
#include "model/spline_curve.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"

// --- Construction ---

namespace {

// Creates an object of the class that represents the kind.
std::unique_ptr<HXL3_geometry> make_geometry(void* application_pointer, HXL3_g_node_type type) {
  // A kind with a class of its own needs a case here; otherwise it becomes a plain HXL3_geometry
  // that just carries the type.
  switch (type) {
    case HXL3_g_node_type::ellipse: return std::make_unique<HXL3_ellipse>(application_pointer);
    case HXL3_g_node_type::torus: return std::make_unique<HXL3_torus>(application_pointer);
    case HXL3_g_node_type::cone: return std::make_unique<HXL3_cone>(application_pointer);
    case HXL3_g_node_type::parametric_curve:
      return std::make_unique<HXL3_parametric_curve>(application_pointer);
    case HXL3_g_node_type::spline_curve: return std::make_unique<HXL3_spline_curve>(application_pointer);
    case HXL3_g_node_type::sweep_surface: return std::make_unique<HXL3_sweep_surface>(application_pointer);
    case HXL3_g_node_type::parametric_surface:
      return std::make_unique<HXL3_para_surface>(application_pointer);
    default: return std::make_unique<HXL3_geometry>(application_pointer, type);
  }
}

}  // namespace

HXL3_g_node::HXL3_g_node(HXL3_g_node_list* list, std::unique_ptr<HXL3_geometry> made)
    : HXL3_basic_g_node(list), geometry(std::move(made)) {
  // The type comes from the geometry, which may be solved as another kind than the one that was
  // asked for.
  type = geometry->solving_kind();
  // HXL3_sets_of skips its loop for kinds that were never noted, so each new node has to be
  // recorded.
  if (HXL3_node_lists* graph = HXL3_current_globals().graph) graph->seen.note_geometry(type);
}

HXL3_g_node::HXL3_g_node(void* application_pointer, HXL3_g_node_list* list, HXL3_g_node_type kind)
    : HXL3_g_node(list, make_geometry(application_pointer, kind)) {
  const auto read = [this] {
    geometry->update_cache();
    return false;
  };
  // Without an answer index the data is read at once; otherwise the read is handed to the graph's
  // recorded answers.
  if (answer_index < 0)
    read();
  else
    HXL3_current_graph().geometry_answers.record(*this, read);
}

HXL3_g_node::~HXL3_g_node() {
  // Holders share the pointer's storage, not the node, so they find null from here on.
  if (reference_) *reference_ = nullptr;
}

std::shared_ptr<HXL3_g_node* const> HXL3_g_node::reference() {
  if (!reference_) reference_ = std::make_shared<HXL3_g_node*>(this);
  // The node keeps one share itself, which is why is_referred_to asks for a use count above one.
  return reference_;
}

bool HXL3_g_node::is_first_of_dependence() const {
  // A geometry without parameters can't be the dependent one, which saves the walk over its
  // constraints. Below, only the first end of a dependence counts.
  if (n_parameters() == 0) return false;
  for (const HXL3_h_node& half_edge : h_nodes)
    if (half_edge.d_node().is_dependence() && half_edge.d_node().g_node_1() == this) return true;
  return false;
}

bool HXL3_g_node::can_bend() {
  const HXL3_spline_g_node* spline = as_spline_g_node();
  return is_first_of_dependence() || (spline && spline->is_shape_driven());
}

// --- Destruction ---

namespace {

// Destroying one entry may destroy others, so the first entry is looked up again each time.
template <typename List, typename Destroy>
void destroy_all(const List& entries, Destroy destroy) {
  while (auto* entry = entries.first()) destroy(*entry);
}

void destroy_constraint(HXL3_h_node& half_edge) { half_edge.d_node().destroy(); }

}  // namespace

void HXL3_g_node::destroy() {
  // The list is emptied before the loop, so that changes to point_of_splines while a spline is
  // destroyed can't disturb the iteration.
  for (HXL3_spline_g_node* spline : std::exchange(point_of_splines, {})) spline->destroy();
  if (set_entry) rigid_set()->remove_member(*this);
  // Constraints that are set aside are in a list of their own and would otherwise keep half-edges
  // on a node that is gone.
  destroy_all(set_aside_h_nodes, destroy_constraint);
  destroy_all(h_nodes, destroy_constraint);
  while (!symmetries.empty()) symmetries.back()->destroy();
  destroy_all(p_nodes, [](HXL3_p_node& parameter) { parameter.destroy(); });
  // The whole radius node goes, not just its entry for this geometry.
  destroy_all(radius_entries, [](HXL3_hr_node& entry) { entry.r_node.destroy(); });

  // Only geometry that the application knows is reported. This needs the application pointer from
  // the geometry, so it precedes the destruction in the base class.
  if (!is_auxiliary()) HXL3_frustum::HXL3_erased_node(HXL3_G_NODE, this, application_pointer());
  HXL3_basic_g_node::destroy();
}
