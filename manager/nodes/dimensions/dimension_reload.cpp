/*
 * Refreshes the cached request of a dimension from the application and reports whether something
 * differs from the previous read. The value and the angle axis need no node, but alignment,
 * surface orientation and rigidity are reached only with one. If a new value brings the ends
 * together, their present separation is recorded before the old value is overwritten.
 */
#include <cmath>
#include <utility>

#include "foundation/thresholds.h"
#include "model/frustum.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"

void HXL3_dimension_data::record_separation() {
  HXL3_g_node &end1 = *node_->g_node_1(), &end2 = *node_->g_node_2();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  const bool is_angle = type_ == HXL3_ANGLE;
  // The length of a cross product shrinks to zero for parallel and for opposed directions, so it
  // serves angles as the offset serves distances.
  const HXL3_vec_3d offset = is_angle ? cross(g1.direction(), g2.direction()) : HXL3_offset_between(g1, g2);
  // An offset too short to show a direction leaves the earlier record in place.
  if (length(offset) > (is_angle ? HXL3_nearly_parallel : HXL3_linear_resolution()))
    last_separation_ = separation{offset, {HXL3_orientation_record(end1), HXL3_orientation_record(end2)}};
}

// If the directions can become parallel by other constraints, the alignment is queried as well.
bool HXL3_dimension_data::has_alignment() const {
  if (!node_) return false;
  return type_ == HXL3_SYMMETRIC ||
         (!node_->joins_points() && (node_->fixes_direction() || node_->can_become_parallel()));
}

// Which queries apply depends on the kinds of geometry at the node. Others are never sent to the application.
bool HXL3_dimension_data::reload_cache() {
  if (is_internal_ || (node_ && node_->between_known) || type_ == HXL3_EQUAL_PARAMETER) return false;

  bool is_changed = false;
  // The exchange runs even if a change was already found, because `|=` doesn't short-circuit.
  // Every field is therefore stored.
  const auto read = [&is_changed](auto& field, auto now) { is_changed |= std::exchange(field, now) != now; };
  const auto read_value = [this, &read](double now) {
    if (node_ && now != request_.value && node_->brings_together(now)) record_separation();
    // then the application only returns the solved value
    const bool is_driven = node_ && node_->variable_link;
    // Stored without reporting a change.
    if (is_driven)
      request_.value = now;
    else
      read(request_.value, now);
  };
  const bool has_value = HXL3_dimension_type::of(type_).has_value;
  const bool has_sign = type_ != HXL3_DISTANCE && type_ != HXL3_RADIUS;
  if (has_value) {
    const double value = HXL3_frustum::HXL3_dimension_value(application_pointer_);
    // A distance or radius of -5 is cached as 5, so a flipped sign alone is no change.
    read_value(has_sign ? value : std::abs(value));
  }
  if (type_ == HXL3_ANGLE) {
    HXL3_g_node* axis = HXL3_frustum::HXL3_angle_axis(application_pointer_);
    is_changed |= axis != angle_axis();
    request_.angle_axis = axis ? axis->reference() : nullptr;
  }
  for (HXL3_dimension_end& end : ends_)
    if (end.geometry) is_changed |= reload_half_space(end);
  for (HXL3_dimension_end& end : ends_)
    if (end.geometry) is_changed |= reload_end(end);
  if (!node_) return is_changed;

  if (has_alignment()) read(request_.alignment, HXL3_frustum::HXL3_dimension_align(application_pointer_));
  if (node_->has_surface_orientation())
    read(request_.surface_orientation,
         HXL3_frustum::HXL3_dimension_surface_orientation(application_pointer_));
  // Without a value, or with a variable that supplies it, the result is non-rigid and the
  // application isn't asked.
  read(request_.rigidity, has_value && !node_->variable_link
                              ? HXL3_frustum::HXL3_dimension_rigid(application_pointer_)
                              : HXL3_DIMENSION_NON_RIGID);
  return is_changed;
}
