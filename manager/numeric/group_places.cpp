/*
 * Writes the solved values of a group back to its nodes: first the movers, then the help
 * parameters, so that help points are made from geometry that has already been moved.
 */
#include "numeric/group_places.h"

#include "model/help_point.h"
#include "nodes/d_node.h"
#include "nodes/equal_para.h"
#include "nodes/equal_radius.h"
#include "nodes/variable_g_node.h"

namespace {

void commit(const HXL3_group_places::mover& mover) {
  if (HXL3_variable_g_node* variable = mover.node->as_variable_g_node()) {
    variable->set_value(mover.number.value);
  } else if (HXL3_equal_size* group = mover.node->as_equal_size()) {
    group->value = mover.number.value;
    // Whatever isn't an equal_para is cast unchecked to an equal radius, so a further kind of
    // group needs its own branch before this.
    if (!group->as_equal_para()) static_cast<HXL3_equal_radius*>(group)->publish_value();
  } else {
    HXL3_g_node& g_node = *mover.node->as_any_g_node();
    const bool has_number = mover.number.column >= 0;
    // The motion takes the change of radius, not the new one: from 5 to a solved 5.2 it is 0.2. A
    // negative column means that no radius was solved for, and the growth stays 0.
    const double growth = has_number ? mover.number.value - g_node.geometry->radius() : 0.0;
    g_node.apply_motion(mover.body.motion(), growth, true);
  }
}

void commit(const HXL3_group_places::help_place& place) {
  const HXL3_geometry& geometry = *place.end->geometry;
  HXL3_help_point at(geometry);
  if (geometry.n_parameters() == 2)
    at.set_uv(place.parameters[0].value, place.parameters[1].value);
  else
    at.set_parameter(place.parameters[0].value);
  place.dimension->dimension_data()->set_help_parameters_for(geometry, at);
}

}  // namespace

void HXL3_group_places::commit() const {
  // Without the leading colons the name would find this member, which takes no argument, and hide
  // the functions above.
  for (const mover& each : movers) ::commit(each);
  for (const help_place& each : help_places) ::commit(each);
}
