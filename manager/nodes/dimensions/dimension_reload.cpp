#include <cmath>

#include "model/frustum.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"

// Only a node knows which questions make sense for its dimension; the others are never put to the
// application.
void HXL3_dimension_data::reload_cache() {
  if (is_internal_ || (node_ && node_->between_known) || type_ == HXL3_EQUAL_PARAMETER) return;

  const bool has_value = HXL3_dimension_type::of(type_).has_value;
  if (type_ == HXL3_ANGLE) {
    request_.value = HXL3_frustum::HXL3_dimension_value(application_pointer_);
    HXL3_g_node* axis = HXL3_frustum::HXL3_angle_axis(application_pointer_);
    request_.angle_axis = axis ? axis->reference() : nullptr;
  } else if (has_value) {
    const bool is_minimum = node_ && node_->is_minimum();
    request_.value = is_minimum ? 0.0 : std::abs(HXL3_frustum::HXL3_dimension_value(application_pointer_));
  }
  for (HXL3_dimension_end& end : ends_)
    if (end.geometry) reload_end(end);
  if (!node_) return;

  // Directions may be parallel by other constraints that come and go. Meanwhile the last answer stands.
  if (type_ == HXL3_SYMMETRIC || node_->fixes_direction() || node_->implies_parallel())
    request_.alignment = HXL3_frustum::HXL3_dimension_align(application_pointer_);
  if (node_->has_surface_orientation())
    request_.surface_orientation = HXL3_frustum::HXL3_dimension_surface_orientation(application_pointer_);
  request_.rigidity = has_value && !node_->variable_link
                          ? HXL3_frustum::HXL3_dimension_rigid(application_pointer_)
                          : HXL3_DIMENSION_NON_RIGID;
  if (is_rigid()) HXL3_current_graph().seen.has_rigid_value = true;
}
