#include "foundation/cycle_factor.h"
#include "nodes/set_g_node.h"
#include "resolve/perturbation.h"

// Geometry is moved off special positions before the freedoms of a solution are analysed.

void HXL3_g_node::move_generic(double scale, bool with_radius) {
  const HXL3_move_record move = HXL3_perturbation_transform(geometry->position(), scale, with_radius);
  geometry->apply_current(move.transform);
  if (with_radius && geometry->has_radius()) geometry->add_to_value(move.radius_change);
}

void HXL3_g_node::apply_motion(const HXL3_transform_3d& motion, double radius_change, bool) {
  geometry->apply_current(motion);
  if (geometry->has_radius()) geometry->add_to_value(radius_change);
}
