/*
 * Ties a target radius to one geometry node through a link node. Satisfaction is judged by
 * comparing the stored target with the radius that the geometry has now, and both creation and
 * destruction invalidate the answers kept for that geometry.
 */
#include "nodes/quantities/r_node.h"

#include "foundation/tolerance.h"
#include "model/frustum.h"
#include "nodes/g_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_r_node::HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list, void* application_pointer)
    : HXL3_v_node(list, false), radius_link_(new HXL3_hr_node(*this, g_node)) {
  data_ = std::make_unique<HXL3_dimension_data>(application_pointer, nullptr);
  HXL3_current_graph().geometry_answers.invalidate(
      g_node);  // the geometry node queries its radius dimensions
}

void HXL3_r_node::destroy() {
  // Destroying the variable can call back into its main constraint, so it runs while this node is
  // still whole.
  if (variable_link) variable_node()->destroy();
  HXL3_frustum::HXL3_erased_node(HXL3_R_NODE, this, application_pointer());
  // g_node() reads through radius_link_, so this has to come before the link is destroyed.
  HXL3_current_graph().geometry_answers.invalidate(g_node());
  radius_link_->destroy();
  HXL3_v_node::destroy();
}

// --- Its geometry ---

bool HXL3_r_node::is_between_known() const {
  // With a variable the radius is itself an unknown, even on fixed geometry.
  return !variable_link && (g_node().is_fixed() || g_node().rigid_set());
}

HXL3_set_g_node* HXL3_r_node::common_rigid_set() const { return g_node().rigid_set(); }

// --- Its value ---

bool HXL3_r_node::measure(double& value) const {
  value = g_node().geometry->radius();
  return true;
}

bool HXL3_r_node::is_satisfied() const {
  return is_set_aside() || HXL3_equal_lengths(data_->value(), g_node().geometry->radius());
}
